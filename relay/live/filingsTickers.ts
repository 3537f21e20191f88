import { type Fields, fieldsOf, listOf, textOf } from "../../src/core/market/serviceValues";
import type { KnownTickers } from "../filings/routes";
import type { Archive } from "./filingsArchive";
import { type AskIdentifiers, symbolOf } from "./openFigi";

const KEPT_AS = "tickers";

/** By CUSIP, the symbols under which the finance data service knows American listings. */
export function createTickerLookup(askIdentifiers: AskIdentifiers, archive: Archive) {
  const tickers = new Map<string, string | null>();
  let lastJob: Promise<unknown> = archive.read<Record<string, string>>(KEPT_AS).then((kept) => {
    for (const [cusip, ticker] of Object.entries(kept ?? {})) tickers.set(cusip, ticker);
  });

  async function askMissing(cusips: readonly string[]): Promise<void> {
    const missing = cusips.filter((cusip) => !tickers.has(cusip));
    if (missing.length === 0) return;
    const answers = await askIdentifiers(missing.map(questionFor));
    for (const [index, answer] of answers.entries()) {
      tickers.set(missing[index] ?? "", tickerIn(answer));
    }
    // A security without a listing today may have one tomorrow.
    const known = [...tickers].filter(([, ticker]) => ticker !== null);
    await archive.write(KEPT_AS, Object.fromEntries(known));
  }

  return async (cusips: readonly string[]): Promise<KnownTickers> => {
    // In turn: what one filing has asked, the next one knows.
    const job = lastJob.then(() => askMissing(cusips));
    lastJob = job;
    await job;
    return {
      tickers: new Map(cusips.map((cusip) => [cusip, tickers.get(cusip) ?? null])),
      isComplete: cusips.every((cusip) => tickers.has(cusip)),
    };
  };
}

const questionFor = (cusip: string) => ({
  // Numbers of foreign securities begin with the letter of their country.
  idType: /^[A-Z]/.test(cusip) ? "ID_CINS" : "ID_CUSIP",
  idValue: cusip,
  exchCode: "US",
});

function tickerIn({ data }: Fields): string | null {
  const listing = listOf(data)
    .map(fieldsOf)
    .find(({ marketSector }) => marketSector === "Equity");
  return symbolOf(textOf(listing?.ticker) ?? "") || null;
}
