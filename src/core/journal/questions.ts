import { daysBetween } from "../format/calendar";
import { groupBy } from "../format/groupBy";
import { findSecurity, isSameSecurity, type SecurityName } from "../reference/securities";
import {
  hasKnownSize,
  isMerger,
  isSecurityEntry,
  isSplit,
  isTrade,
  type SecurityEntry,
  securityOf,
} from "./families";
import { sortTransactions } from "./order";
import type { UntoldOrder } from "./orderOfDay";
import { canBring, FORTNIGHT_DAYS } from "./reading/sharesOfSplits";
import { dayOfEntry } from "./reading/told";
import type { Doubt, MergerEntry, SplitEntry, Transaction, UnreadRow } from "./records";
import type { JournalData } from "./storedJournal";
import type { MarketSplit, UntoldSplit } from "./untoldSplits";

/** What only the user can say. */
export interface Question {
  /** The same at each reading: what he has answered isn't asked again. */
  id: string;
  accountId: string;
  /** "YYYY-MM-DD" */
  day: string;
  kind: "unread" | "split" | "splitSize" | "order" | "coinOrFund" | Doubt;
  /** As the journal calls it, where it knows the security. */
  security: SecurityName | undefined;
  /** What the broker's file says, where nobody could read it. */
  reason?: string;
  /** What the market knows, and the journal doesn't. */
  split?: MarketSplit;
  /** Sales and purchases of one day, of which nobody has told the order. */
  order?: UntoldOrder;
  /** The entry that leaves it open, and that can be corrected. */
  entry?: SecurityEntry;
  /** He has said that there is nothing to enter. */
  isDismissed: boolean;
}

/** The one that decides on the tax year. */
const dayOf = ({ date }: { date: string }) => date.slice(0, 10);

/** What was told, as it is stored, and what the market knows beyond it, as far as it was asked. */
export interface Asked extends Pick<JournalData, "transactions" | "unread" | "dismissed"> {
  untoldSplits?: readonly UntoldSplit[];
}

/** The securities of an account, under every name that the journal has for them. */
function namesIn(entries: readonly SecurityEntry[]): SecurityName[] {
  const names = new Map<string, SecurityName>();
  for (const entry of entries) {
    const { ticker, isin, instrumentName, toldAs } = entry;
    const key = [ticker, isin, instrumentName, toldAs].join("\n");
    if (names.has(key)) continue;
    names.set(key, { ...securityOf(entry), ...(toldAs && { otherTickers: [toldAs] }) });
  }
  return [...names.values()];
}

function securityFinder(entries: readonly SecurityEntry[]) {
  const byAccount = groupBy(entries, ({ accountId }) => accountId);
  const namesBy = new Map<string, SecurityName[]>();
  return ({ accountId, ticker, isin, instrumentName: name, deviseInstrument }: UnreadRow) => {
    const wanted = { ticker: ticker ?? isin ?? name ?? "", isin, name };
    if (!wanted.ticker) return undefined;
    const names = namesBy.get(accountId) ?? namesIn(byAccount.get(accountId) ?? []);
    namesBy.set(accountId, names);
    return findSecurity(names, wanted) ?? { ...wanted, devise: deviseInstrument };
  };
}

interface KnownSplit {
  ratio: SplitEntry["ratio"] | undefined;
  accountId: string;
  day: string;
  security: SecurityName;
}

/** Shares that came without money on the days of a split are that split. */
const isOfSplit =
  ({ accountId, sharesAlone, ...row }: UnreadRow, security: SecurityName | undefined) =>
  (split: KnownSplit) =>
    sharesAlone !== undefined &&
    security !== undefined &&
    split.accountId === accountId &&
    Math.abs(daysBetween(split.day, dayOf(row))) <= FORTNIGHT_DAYS &&
    (!split.ratio || canBring(split.ratio, sharesAlone)) &&
    isSameSecurity(split.security, security);

/** All that is asked of these entries, of rows that nobody could read and of untold splits, oldest first. */
export function questionsOf(
  entries: readonly Transaction[],
  { transactions, unread, dismissed, untoldSplits = [] }: Asked,
): Question[] {
  const ofSecurities = entries.filter(isSecurityEntry);
  const securityOfRow = securityFinder(ofSecurities);
  const answered = new Set(Array.from(transactions.values(), ({ answers }) => answers));
  const told = ofSecurities.filter(isSplit).map((entry): KnownSplit => {
    const { accountId, ratio } = entry;
    return { accountId, day: dayOf(entry), ratio, security: securityOf(entry) };
  });
  const untold = new Map(untoldSplits.map((split) => [split, { ...split, ratio: split }]));
  const ofRows = [...unread.values()].flatMap((row): Question[] => {
    const { id, accountId, reason } = row;
    const day = dayOf(row);
    const isDismissed = dismissed.has(id);
    const security = securityOfRow(row);
    const isSame = isOfSplit(row, security);
    // Of one event there is one question: the market knows more of a split, unless the row has its answer.
    if (isDismissed || answered.has(id)) {
      for (const [split, known] of untold) if (isSame(known)) untold.delete(split);
    } else if ([...told, ...untold.values()].some(isSame)) return [];
    return [{ id, accountId, day, kind: "unread", security, reason, isDismissed }];
  });
  const ofEntries = ofSecurities.flatMap((entry): Question[] => {
    const { accountId, doubt, toldBy = entry.id } = entry;
    const kind = isSplit(entry) && !hasKnownSize(entry) ? "splitSize" : doubt;
    if (!kind) return [];
    // Another file may leave another doubt: that is a question of its own.
    const id = `${kind}:${toldBy}`;
    const isDismissed = dismissed.has(id);
    const [day, security] = [dayOf(entry), securityOf(entry)];
    return [{ id, accountId, day, kind, security, entry, isDismissed }];
  });
  const ofMarket = Array.from(untold.keys(), (split): Question => {
    const { id, accountId, day, security } = split;
    return { id, accountId, day, kind: "split", security, split, isDismissed: dismissed.has(id) };
  });
  return [...ofRows, ...ofEntries, ...ofMarket]
    .filter(({ id }) => !answered.has(id))
    .sort((a, b) => (a.day < b.day ? -1 : Number(a.day > b.day)));
}

/** Whether he sold first or bought first, where a year's gain hangs on it: one answer for all such days. */
export function questionOfOrder(order: UntoldOrder): Question {
  const { accountId, trades, gainsEur } = order;
  const [trade] = trades;
  const isOfOne = trades.every(({ ticker }) => ticker === trade?.ticker);
  return {
    id: `order:${accountId}`,
    accountId,
    day: trade ? dayOfEntry(trade) : "",
    kind: "order",
    security: trade && isOfOne ? securityOf(trade) : undefined,
    order,
    isDismissed: gainsEur === undefined,
  };
}

/** The security, and those that its shares became afterwards: their cost hangs on it. */
function tickersSince({ accountId, day, security }: Question, mergers: readonly MergerEntry[]) {
  const tickers = new Set([security?.ticker]);
  const later = mergers.filter((entry) => entry.accountId === accountId && dayOf(entry) >= day);
  const actions = groupBy(later, ({ id, brokerCorporateActionId = id }) => brokerCorporateActionId);
  for (const sides of actions.values()) {
    if (!sides.some(({ ticker, quantity = -1 }) => quantity < 0 && tickers.has(ticker))) continue;
    for (const { ticker, successorTicker = ticker } of sides) {
      tickers.add(ticker).add(successorTicker);
    }
  }
  return tickers;
}

/** Those that the year's figures hang on: of its own days, and of securities that were sold in it. */
export function questionsOfYear(
  questions: readonly Question[],
  entries: readonly Transaction[],
  year: number,
): Question[] {
  if (questions.length === 0) return [];
  const isOfYear = (day: string) => day.startsWith(`${year}-`);
  const sales = entries.filter(isTrade).filter((entry) => {
    return entry.type === "SELL" && isOfYear(entry.date);
  });
  const mergers = sortTransactions(entries.filter(isMerger));
  return questions.filter((question) => {
    const { accountId, day, kind, entry } = question;
    const isOfSales = kind === "boughtSince";
    if (isOfYear(day) && !isOfSales) return true;
    // After the day on which the shares were typed their cost is known.
    const lastDay = (isOfSales && entry?.opening?.day) || "9";
    const later = sales.filter(
      (sale) => sale.accountId === accountId && dayOf(sale) >= day && dayOf(sale) <= lastDay,
    );
    if (later.length === 0) return false;
    const tickers = tickersSince(question, mergers);
    return later.some(({ ticker }) => tickers.has(ticker));
  });
}
