import {
  isDividend,
  isSecurityEntry,
  type SecurityEntry,
  securityOf,
} from "../../core/journal/families";
import type { Question } from "../../core/journal/questions";
import type { Transaction } from "../../core/journal/records";
import { securityKey } from "../../core/journal/securityKey";
import { isCoinOrFund } from "../../core/reference/cryptos";
import { type MarketSymbols, symbolOf } from "../../core/reference/securities";

/** A fund is declared with the shares and a coin isn't: until the user says which it is, it counts in no box. */
export const mayBeCoin = (entry: SecurityEntry, marketSymbols: MarketSymbols) =>
  isCoinOrFund(securityOf(entry)) && symbolOf(securityOf(entry), marketSymbols) === undefined;

/** One question for each of them that has brought money. */
export function coinsOrFunds(
  entries: readonly Transaction[],
  marketSymbols: MarketSymbols,
): Question[] {
  const questions = new Map<string, Question>();
  for (const entry of entries) {
    if (!isSecurityEntry(entry) || !(entry.type === "SELL" || isDividend(entry))) continue;
    const { accountId, ticker, date } = entry;
    const id = `coinOrFund:${securityKey(accountId, ticker)}`;
    if (questions.has(id) || !mayBeCoin(entry, marketSymbols)) continue;
    const about = { accountId, day: date.slice(0, 10), security: securityOf(entry) };
    questions.set(id, { id, ...about, kind: "coinOrFund", isDismissed: false });
  }
  return [...questions.values()];
}
