/*
 * Feeds four rows of a broker's export into an account that starts empty, against a fixed market
 * instead of the real one. It then prints the stored transactions and the journal of the current
 * holdings, so the result is there to be read and not compared with expected figures.
 */
import { test, vi } from "vitest";
import { transactionStore } from "../core/journal/transactionStore";
import { currentHoldings } from "../testing/holdings";
import { readFile, startWithEmptyAccount } from "../testing/tellApplication";
// Vitest hoists this call above the imports, which is why the factory imports knownMarket itself.
// What knownMarket doesn't override stays as in the original module.
vi.mock(import("../core/market/marketData"), async (importOriginal) => {
  const { knownMarket } = await import("../testing/knownMarket");
  return { ...(await importOriginal()), ...knownMarket };
});
test("x", async () => {
  await startWithEmptyAccount();
  const H="datetime,date,account_type,category,type,asset_class,name,symbol,shares,price,amount,fee,tax,currency,original_amount,original_currency,fx_rate,description,transaction_id,counterparty_name,counterparty_iban,payment_reference,mcc_code\n";
  // A dividend of 40 is paid, taken back and paid anew with 4 of tax. The later two rows keep the
  // first one's date, and only their datetime tells them apart.
  await readFile(H+`2025-02-01T09:00:00.000Z,2025-02-01,DEFAULT,X,DIVIDEND,STOCK,ALPHA,FR00000ALPH1,,,40,,,EUR,,,,,i1,,,,
2025-02-05T09:00:00.000Z,2025-02-01,DEFAULT,X,DIVIDEND,STOCK,ALPHA,FR00000ALPH1,,,-40,,,EUR,,,,,i2,,,,
2025-02-05T09:00:00.000Z,2025-02-01,DEFAULT,X,DIVIDEND,STOCK,ALPHA,FR00000ALPH1,,,40,,-4,EUR,,,,,i3,,,,
2025-03-09T09:00:00.000Z,2025-03-09,DEFAULT,X,BUY,STOCK,ALPHA,FR00000ALPH1,4,20,-80,,,EUR,,,,,i4,,,,`);
  console.warn(JSON.stringify([...transactionStore.getState().transactions.values()],null,1));
  console.warn(JSON.stringify(currentHoldings().journal,null,1));
});
