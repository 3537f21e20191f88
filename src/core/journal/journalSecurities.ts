import type { JournalPosition } from "./engine";
import { changesShares, isCorrection, isDividend, securityOf } from "./families";
import { securityKey } from "./securityKey";

/** What the journal says of one security in one account, but for how many are held. */
export interface JournalSecurity {
  key: string;
  accountId: string;
  ticker: string;
  /** Nothing when no entry tells it. */
  devise?: string;
  isin?: string;
  isListed?: boolean;
  /** Whether its entries tell how many are held: dividends don't, even those paid in shares. */
  isCounted: boolean;
  name?: string;
  instrumentType?: string;
  otherTickers?: string[];
}

function describe({ key, accountId, ticker, entries }: JournalPosition): JournalSecurity {
  const security: JournalSecurity = { key, accountId, ticker, isCounted: false };
  // Shares that a corporate action brought are named by that row alone.
  const correction = entries.find((entry) => isCorrection(entry) && entry.instrumentName);
  let lastDay = "";
  for (const entry of entries) {
    security.isCounted ||= changesShares(entry) && !isDividend(entry);
    const { devise, isin, isListed } = securityOf(entry);
    if (devise) security.devise ??= devise;
    // Since an exchange or a split it may have another one: the money for a fraction still names the former.
    const day = entry.opening?.day ?? entry.date;
    if (isin && changesShares(entry) && day >= lastDay) {
      security.isin = isin;
      lastDay = day;
    }
    if (isin) security.isin ??= isin;
    if (isListed) security.isListed = true;
    if (entry.toldAs && !security.otherTickers?.includes(entry.toldAs)) {
      security.otherTickers = [...(security.otherTickers ?? []), entry.toldAs];
    }
    if (isCorrection(entry)) continue;
    if (entry.instrumentName) security.name ??= entry.instrumentName;
    if (entry.instrumentType) security.instrumentType ??= entry.instrumentType;
  }
  if (correction?.instrumentName) security.name ??= correction.instrumentName;
  return security;
}

/** By their keys. What two of an account are called, "AI" for instance, belongs to the one that is shown so. */
export function securitiesOfJournal(
  replayed: readonly JournalPosition[],
): Map<string, JournalSecurity> {
  const securities = new Map(replayed.map((position) => [position.key, describe(position)]));
  for (const security of securities.values()) {
    const { accountId, otherTickers } = security;
    const own = otherTickers?.filter((ticker) => !securities.has(securityKey(accountId, ticker)));
    if (own?.length !== otherTickers?.length) security.otherTickers = own ?? [];
  }
  return securities;
}
