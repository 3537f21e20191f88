import { i18n } from "../../i18n/i18n";
import { loadJournal } from "../accounts/accountActions";
import {
  buildBuy,
  buildBuyWithDeposit,
  dateOfManualEntry,
  handKeptIds,
  type ManualPurchase,
} from "../journal/manualEntries";
import type { Transaction } from "../journal/records";
import { fetchRateOfDay } from "../market/rateOfDay";
import { eurRateOf } from "../reference/currencies";
import { type HandKeptShares, handKeptSharesBefore } from "../valuation/handKeptShares";
import { changeLine } from "./changeLine";
import { portfolioStore } from "./portfolioStore";

/**
 * Once the journal knows a security it alone says how many shares there are. What the
 * account holds of it by hand must then be in the journal too: answers with the entries to
 * write together with those that the user is adding.
 */
export async function takeInHandKeptShares(added: readonly Transaction[]): Promise<Transaction[]> {
  const journal = await loadJournal();
  const { positions: lines, accounts } = portfolioStore.getState();
  const entries: Transaction[] = [];
  for (const shares of handKeptSharesBefore(added, { lines, journal, accounts })) {
    const purchase = await purchaseOf(shares);
    const makeId = handKeptIds();
    const notes = i18n.t("manualTx.handKeptNote");
    if (purchase.priceLocal > 0) {
      const { deposit, buy } = buildBuyWithDeposit(purchase, makeId);
      entries.push({ ...deposit, notes }, { ...buy, notes });
    } else {
      entries.push({ ...buildBuy(purchase, makeId), notes });
    }
    await moveBefore(shares);
  }
  return entries;
}

async function purchaseOf({ line, entry, day }: HandKeptShares): Promise<ManualPurchase> {
  const currency = "deviseInstrument" in entry ? entry.deviseInstrument : line.devise;
  const rateOf = async (devise: string) => {
    const { fxRates } = portfolioStore.getState();
    const typedRate = "fxRate" in entry && devise === currency ? entry.fxRate : null;
    const rate = (await fetchRateOfDay(devise, day)) ?? typedRate ?? eurRateOf(devise, fxRates);
    if (!rate) throw new Error(i18n.t("manualTx.handKeptNoRate", { devise }));
    return rate;
  };
  const fxRate = await rateOf(currency);
  const isSameCurrency = currency === line.devise;
  const costInCurrency = isSameCurrency ? 1 : (await rateOf(line.devise)) / fxRate;
  return {
    accountId: entry.accountId,
    date: day,
    ticker: entry.ticker,
    isin: line.isin,
    instrumentName: line.nom,
    quantity: line.quantite,
    priceLocal: line.prixRevient * costInCurrency,
    deviseInstrument: currency,
    fxRate,
  };
}

/** A line younger than what the journal says of its security would count as bought afterwards. */
async function moveBefore({ line, entry, day }: HandKeptShares): Promise<void> {
  if ((line.createdAt ?? "") <= entry.date) return;
  await changeLine(line, { createdAt: dateOfManualEntry(day) });
}
