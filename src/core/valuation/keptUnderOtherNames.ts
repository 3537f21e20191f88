import { positionAccountId } from "../accounts/rules";
import { withoutAccents } from "../format/text";
import { replayJournal } from "../journal/engine";
import { SHARE_TOLERANCE } from "../journal/order";
import { wordsOfName } from "../reference/sameSecurity";
import { isIsin, isQuotableTicker } from "../reference/tickerKinds";
import { type Holdings, linesKeptByHand } from "./handKeptShares";
import { securitiesOfJournal } from "./journalSecurities";
import type { MarketSymbols } from "./lineMatching";

const lettersOf = (name: string) =>
  withoutAccents(name)
    .toLowerCase()
    .replace(/[^a-z0-9]/g, "");

/** "L'Oréal" and "L'Oréal S.A." */
function isOneName(one: string, other: string): boolean {
  const [fewer = [], more = []] = [wordsOfName(one), wordsOfName(other)].sort(
    (a, b) => a.length - b.length,
  );
  return fewer.length > 0 && fewer.every((word) => more.includes(word));
}

/**
 * Some brokers' files know a share by its name or ISIN alone. Where the user keeps as many
 * shares of that name by hand, they are the same ones, and would count twice: this tells the
 * symbols of his lines by the journal's tickers.
 */
export function symbolsOfKeptLines(holdings: Holdings): MarketSymbols {
  const lines = linesKeptByHand(holdings);
  if (lines.length === 0) return {};
  const held = replayJournal(holdings.journal).filter(({ isClosed }) => !isClosed);
  const securities = securitiesOfJournal(held);
  const symbols = held.flatMap(({ key, ticker, accountId, quantity }) => {
    const name = securities.get(key)?.instrumentName ?? "";
    if (!isIsin(ticker) && lettersOf(ticker) !== lettersOf(name)) return [];
    const [line, ...others] = lines.filter(
      (kept) =>
        positionAccountId(kept) === accountId &&
        Math.abs(kept.quantite - quantity) < SHARE_TOLERANCE &&
        isQuotableTicker(kept.ticker, kept.type) &&
        isOneName(kept.nom, name),
    );
    return line && others.length === 0 ? [[ticker, line.ticker] as const] : [];
  });
  return Object.fromEntries(symbols);
}
