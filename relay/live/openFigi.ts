import { tickerOnMarket } from "../../src/core/reference/exchanges";
import { answerJson } from "../answerText";
import { isRecord } from "../router";

const TIMEOUT_MS = 4_000;
const MAX_SYMBOLS = 10;

/** The open register of financial identifiers: symbols under which an ISIN may be listed. */
export async function symbolsOfIsin(isin: string, address: string): Promise<string[]> {
  try {
    const response = await fetch(address, {
      method: "POST",
      headers: { "content-type": "application/json" },
      body: JSON.stringify([{ idType: "ID_ISIN", idValue: isin }]),
      signal: AbortSignal.timeout(TIMEOUT_MS),
    });
    const [answer] = (await answerJson(response)) as unknown[];
    const listings = isRecord(answer) && Array.isArray(answer.data) ? answer.data : [];
    const symbols = listings.filter(isRecord).flatMap(({ ticker, exchCode }) => {
      const symbol =
        typeof ticker === "string" && typeof exchCode === "string"
          ? tickerOnMarket(ticker.toUpperCase(), exchCode)
          : undefined;
      return symbol ? [symbol] : [];
    });
    return [...new Set(symbols)].slice(0, MAX_SYMBOLS);
  } catch {
    return []; // the search goes on without its help
  }
}
