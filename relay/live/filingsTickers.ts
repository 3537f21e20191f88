import { fieldsOf, listOf, textOf } from "../../src/core/market/serviceValues";
import { answerJson } from "../answerText";
import type { KnownTickers } from "../filings/routes";
import type { Archive } from "./filingsArchive";

const TIMEOUT_MS = 8_000;
/** What the register of identifiers allows to those without a key. */
const PER_REQUEST = 10;
const PAUSE_MS = 60_000;
const KEPT_AS = "tickers";

/** By CUSIP, the symbols under which the finance data service knows American listings. */
export function createTickerLookup(address: string, archive: Archive) {
  const tickers = new Map<string, string | null>();
  let pausedUntil = 0;
  let lastJob: Promise<unknown> = archive.read<Record<string, string>>(KEPT_AS).then((kept) => {
    for (const [cusip, ticker] of Object.entries(kept ?? {})) tickers.set(cusip, ticker);
  });

  async function askMissing(cusips: readonly string[]): Promise<void> {
    const missing = cusips.filter((cusip) => !tickers.has(cusip));
    if (missing.length === 0) return;
    for (let start = 0; start < missing.length && Date.now() >= pausedUntil; start += PER_REQUEST) {
      const asked = missing.slice(start, start + PER_REQUEST);
      const found = await lookUp(asked, address).catch(() => null);
      if (!found) pausedUntil = Date.now() + PAUSE_MS;
      for (const [index, ticker] of found?.entries() ?? []) tickers.set(asked[index] ?? "", ticker);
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

/** In the order of the questions; null when the register refuses. */
async function lookUp(
  cusips: readonly string[],
  address: string,
): Promise<(string | null)[] | null> {
  const response = await fetch(address, {
    method: "POST",
    headers: { "content-type": "application/json" },
    body: JSON.stringify(
      cusips.map((cusip) => ({
        // Numbers of foreign securities begin with the letter of their country.
        idType: /^[A-Z]/.test(cusip) ? "ID_CINS" : "ID_CUSIP",
        idValue: cusip,
        exchCode: "US",
      })),
    ),
    signal: AbortSignal.timeout(TIMEOUT_MS),
  });
  if (!response.ok) return null;
  const answers = listOf(await answerJson(response));
  if (answers.length !== cusips.length) return null;
  return answers.map((answer) => {
    const listing = listOf(fieldsOf(answer).data)
      .map(fieldsOf)
      .find(({ marketSector }) => marketSector === "Equity");
    return textOf(listing?.ticker)?.replace("/", "-") || null; // "BRK/B" is quoted as "BRK-B"
  });
}
