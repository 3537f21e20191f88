import { chunksOf } from "../../src/core/market/chunks";
import { type Fields, fieldsOf, listOf, textOf } from "../../src/core/market/serviceValues";
import { tickerOnMarket } from "../../src/core/reference/exchanges";
import { answerJson } from "../answerText";

const TIMEOUT_MS = 6_000;
/** What it allows to those without a key: ten questions at once, about 25 times a minute. */
const PER_REQUEST = 10;
const PAUSE_MS = 60_000;
const KEPT_MS = 12 * 3_600_000;

/** Answers the questions from the first one on, and only as many as the register takes. */
export type AskIdentifiers = (questions: readonly Fields[]) => Promise<Fields[]>;

/** The open register of financial identifiers: one for all who ask, as it counts them together. */
export function createIdentifierRegister(address: string): AskIdentifiers {
  let pausedUntil = 0;

  async function askAtOnce(questions: readonly Fields[]): Promise<Fields[]> {
    const response = await fetch(address, {
      method: "POST",
      headers: { "content-type": "application/json" },
      body: JSON.stringify(questions),
      signal: AbortSignal.timeout(TIMEOUT_MS),
    });
    if (!response.ok) pausedUntil = Date.now() + PAUSE_MS;
    const answers = listOf(await answerJson(response));
    return response.ok && answers.length === questions.length ? answers.map(fieldsOf) : [];
  }

  return async (questions) => {
    const answers: Fields[] = [];
    for (const asked of chunksOf(questions, PER_REQUEST)) {
      if (Date.now() < pausedUntil) break;
      const answered = await askAtOnce(asked).catch(() => []);
      if (answered.length === 0) break;
      answers.push(...answered);
    }
    return answers;
  };
}

/** An ISIN without an answer is missing, one that is listed nowhere has an empty list. */
export type SymbolsOfIsins = (isins: readonly string[]) => Promise<Map<string, string[]>>;

/** Symbols under which the finance data service may know an ISIN. */
export function createIsinLookup(askIdentifiers: AskIdentifiers): SymbolsOfIsins {
  const known = new Map<string, { symbols: string[]; expiresAt: number }>();

  return async (isins) => {
    const now = Date.now();
    const asked = isins.filter((isin) => (known.get(isin)?.expiresAt ?? 0) <= now);
    const answers = await askIdentifiers(
      asked.map((isin) => ({ idType: "ID_ISIN", idValue: isin })),
    );
    for (const [index, answer] of answers.entries()) {
      const symbols = symbolsIn(answer);
      if (symbols) known.set(asked[index] ?? "", { symbols, expiresAt: now + KEPT_MS });
    }
    return new Map(
      isins.flatMap((isin) => {
        const found = known.get(isin);
        return found ? [[isin, found.symbols]] : [];
      }),
    );
  };
}

/** Nothing when the register had a fault: of an ISIN that it doesn't know, it gives a warning. */
function symbolsIn({ data, warning }: Fields): string[] | undefined {
  if (!Array.isArray(data)) return warning === undefined ? undefined : [];
  const symbols = data.map(fieldsOf).flatMap(({ ticker, exchCode }) => {
    const code = symbolOf(textOf(ticker) ?? "");
    const symbol = tickerOnMarket(code, textOf(exchCode) ?? "");
    return code && symbol ? [symbol] : [];
  });
  return [...new Set(symbols)];
}

/** "BRK/B" is quoted as "BRK-B", and "BP/" as "BP". */
export function symbolOf(registered: string): string {
  return registered.toUpperCase().replace(/\/$/, "").replace("/", "-");
}
