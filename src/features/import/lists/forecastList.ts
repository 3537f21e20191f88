import type { Account } from "../../../core/accounts/records";
import {
  findAccount,
  hasKnownCash,
  hasKnownContributions,
  positionsOfAccount,
} from "../../../core/accounts/rules";
import { dayKey } from "../../../core/format/calendar";
import { sum } from "../../../core/format/numbers";
import { parseAmount } from "../../../core/format/parseAmount";
import { dayOfEntry } from "../../../core/journal/reading/told";
import type { JournalEntry } from "../../../core/journal/records";
import { isRounding } from "../../../core/journal/sharesBefore";
import { transactionStore } from "../../../core/journal/transactionStore";
import {
  type AccountAmounts,
  cashOfToday,
  contributionsOfToday,
  withAmounts,
} from "../../../core/portfolio/accounts/changedAccounts";
import { deriveAccountsFromJournal } from "../../../core/portfolio/accounts/derivedAccounts";
import { holdingsIf } from "../../../core/portfolio/entering/factsAfter";
import type { Facts, Holdings } from "../../../core/portfolio/facts";
import { linesToldByJournal } from "../../../core/portfolio/holdings/linesInJournal";
import { toldWithList, withSnapshot } from "../../../core/portfolio/lines/enteringSnapshot";
import { dayOfLine, hasShares, nameOfLine, positionKey } from "../../../core/portfolio/lines/lines";
import { isOneSum } from "../../../core/portfolio/lines/playSaid";
import {
  findUnnamed,
  type SameLines,
  type UnnamedLine,
  withSameLines,
} from "../../../core/portfolio/lines/renamedLines";
import {
  linesNotListed,
  matchSnapshot,
  pricedByList,
  type SnapshotLine,
} from "../../../core/portfolio/lines/snapshotImport";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import type { Position } from "../../../core/portfolio/records";
import { eurRateOf } from "../../../core/reference/currencies";
import { findSecurity } from "../../../core/reference/securities";
import { changingAll, type DocumentChange } from "../../../core/storage/changeTogether";
import { deriveEffectivePositions } from "../../../core/valuation/effectivePositions";

/** What is held in one account, as a broker or an insurer lists it. */
export interface AccountList {
  accountId: string;
  snapshot: readonly SnapshotLine[];
  /** Those that it names too, and that the user doesn't import. */
  others?: readonly Position[];
}

/** What the user says of it. */
export interface ListChoices {
  /** What typed lines are called there. */
  same?: SameLines | undefined;
  /** All that he has paid into the account, as typed; nothing for what his lines have cost. */
  paidIn?: string | undefined;
  /** Its cash, as typed; nothing where that is still what is known. */
  cash?: string | undefined;
  /** Sold, or switched to others: the keys of lines that go with the import, and of those that it leaves out. */
  gone?: readonly string[] | undefined;
}

/** What he typed and nobody can read must not pass for nothing. */
export const isReadable = ({ paidIn = "", cash = "" }: ListChoices) =>
  [paidIn, cash].every((typed) => typed.trim() === "" || parseAmount(typed) !== null);

/** Its positions, each with the line of the account that it is. */
export function matchedSnapshot(
  { accountId, snapshot }: AccountList,
  { same, gone = [] }: ListChoices,
  positions: readonly Position[],
) {
  const held = positionsOfAccount(positions, accountId).filter(hasShares);
  const unnamed = findUnnamed(held, snapshot, same);
  const isTaken = ({ line }: SnapshotLine) => !gone.includes(positionKey(line));
  return { unnamed, snapshot: withSameLines(snapshot, unnamed).filter(isTaken) };
}

export interface ReplacedLine {
  stored: Position;
  /** What it shows then, with the payments made since. */
  line: Position;
  /** What the list says. */
  listed: Position;
}

/** What was typed since the list was made holds: the line's number, or the value of a sum. */
export function isKept({ stored, line, listed }: ReplacedLine): boolean {
  const figure = isOneSum(line) ? "coursManuel" : "quantite";
  return line[figure] === stored[figure] && listed[figure] !== line[figure];
}

/** A security whose operations the journal tells: its shares in the list, and there on the same day. */
interface CountedSecurity {
  /** Of the list where it names it, else as the account shows it. */
  line: Position;
  listed: number;
  counted: number;
}

export interface ListForecast {
  /** "YYYY-MM-DD": what happened since comes on top of it. */
  day: string;
  /** How many positions the account takes. */
  takenCount: number;
  /** Positions that stay as they are: the journal counts their securities, and as many shares. */
  toldByJournal: readonly Position[];
  /** The journal counts another number: it lacks operations. */
  miscounted: readonly CountedSecurity[];
  /** Lines of the account whose place a position of the list takes. */
  replaced: readonly ReplacedLine[];
  /** Lines that may have another name there. */
  unnamed: readonly UnnamedLine[];
  /** What the account holds and the list lacks. */
  notListed: readonly Position[];
  /** Funds that it doesn't name, and whose money others have taken on: beside these it would count twice. */
  switched: readonly Position[];
  /** What it names and the account lacks, though figures of others are of a later day: it may have been sold since. */
  outdated: readonly Position[];
  /** Where that changes, and nobody has typed it. */
  contributions?: GuessedContributions | undefined;
  /** What the lines have cost more than before, or less, and nobody has said what became of that money. */
  spentEur?: number | undefined;
  /** The account's cash, where that may have paid for them, and its contributions: what is known until then. */
  cashEur?: number | undefined;
  paidInEur?: number | undefined;
}

const dayOfList = ({ snapshot }: Pick<AccountList, "snapshot">) =>
  snapshot[0]?.given.asOf ?? dayKey(new Date());

function miscountedSecurities(
  { accountId, snapshot }: AccountList,
  listed: readonly Position[],
  /** Lines that the list calls otherwise, and updates. */
  renamed: readonly Position[],
  told: readonly JournalEntry[],
  holdings: Holdings,
): CountedSecurity[] {
  const day = dayOfList({ snapshot });
  const journal = holdings.journal.filter((entry) => dayOfEntry(entry) <= day);
  const held = positionsOfAccount(deriveEffectivePositions({ ...holdings, journal }), accountId);
  const counted = linesToldByJournal([...held, ...listed], told, holdings.marketSymbols);
  const left = new Map(
    held.filter((line) => counted.has(line)).map((line) => [nameOfLine(line), line] as const),
  );
  const find = (line: Position) => findSecurity([...left.keys()], nameOfLine(line));
  for (const line of renamed) {
    const match = find(line);
    if (match) left.delete(match);
  }
  const ofList = listed
    .filter((line) => counted.has(line))
    .map((line): CountedSecurity => {
      const match = find(line);
      if (match) left.delete(match);
      return { line, listed: line.quantite, counted: match?.quantite ?? 0 };
    });
  const unlisted = Array.from(left.values(), (line) => ({
    line,
    listed: 0,
    counted: line.quantite,
  }));
  return [...ofList, ...unlisted].filter(
    (one) => !isRounding(one.listed - one.counted, one.counted),
  );
}

/**
 * What counts as paid in, before and after. Where nobody typed that, it is what the lines have cost: more, once
 * money has moved from one fund to another with its gain.
 */
interface GuessedContributions {
  beforeEur: number;
  afterEur: number;
}

function guessedContributions(
  { accountId }: AccountList,
  snapshot: readonly SnapshotLine[],
  facts: Facts,
  holdings: Holdings,
): GuessedContributions | undefined {
  const account = findAccount(facts.accounts, accountId);
  const isGuess = account && !hasKnownContributions(account) && holdings.journal.length > 0;
  // In another currency its rates change them too.
  if (!isGuess || snapshot.some(({ line }) => line.devise !== "EUR")) return undefined;
  const paidInEur = (known: Holdings) =>
    findAccount(deriveAccountsFromJournal(known), accountId)?.apportsNets ?? 0;
  const after = { ...facts, ...withSnapshot(facts, facts.transactions, snapshot) };
  const change = {
    beforeEur: paidInEur(holdings),
    afterEur: paidInEur(holdingsIf(after, accountId)),
  };
  return Math.abs(change.afterEur - change.beforeEur) < 1 ? undefined : change;
}

/** Whether what is known of its cash and contributions was said before that day, and so without the list. */
function isMoneyOlder(account: Account | undefined, day: string): boolean {
  if (!account) return false;
  const { liquiditesAsOf = "", apportsNetsAsOf = "" } = account;
  return (
    (hasKnownCash(account) && liquiditesAsOf < day) ||
    (hasKnownContributions(account) && apportsNetsAsOf < day)
  );
}

/**
 * A list names no money. Left as they are, cash and contributions would make a gain of what new shares have
 * cost, and a loss of what was sold.
 */
function spentOnLines(
  changes: ReadonlyMap<Position, Position>,
  added: readonly Position[],
  gone: readonly Position[],
  fxRates: Facts["fxRates"],
): number | undefined {
  const eurOf = ({ quantite, devise }: Position, unitCost: number) =>
    quantite * unitCost * (eurRateOf(devise, fxRates) ?? 1);
  const costOf = (line: Position) => eurOf(line, line.prixRevient);
  // What left a fund took its gain along, and has paid for others with it.
  const soldFor = (
    { valorisationManuelle, coursManuel, prixRevient }: Position,
    costEur: number,
  ) =>
    valorisationManuelle && coursManuel && prixRevient > 0
      ? (costEur * coursManuel) / prixRevient
      : costEur;
  // As many shares as before were bought with nothing, whatever the list says of their cost.
  const changed = [...changes].filter(
    ([stored, line]) =>
      isOneSum(line) || !isRounding(line.quantite - stored.quantite, line.quantite),
  );
  const spentEur =
    sum(
      changed.map(([stored, line]) => {
        const spentEur = costOf(line) - costOf(stored);
        return spentEur < 0 ? soldFor(stored, spentEur) : spentEur;
      }),
    ) +
    sum(added.map(costOf)) -
    sum(gone.map((line) => soldFor(line, costOf(line))));
  // Lists tell the cost of a share to the cent.
  const roundingEur = sum(changed.map(([, line]) => eurOf(line, 0.005)));
  return Math.abs(spentEur) < 1 + roundingEur ? undefined : spentEur;
}

const NOTHING: Omit<ListForecast, "day"> = {
  takenCount: 0,
  toldByJournal: [],
  miscounted: [],
  replaced: [],
  unnamed: [],
  notListed: [],
  switched: [],
  outdated: [],
};

const worthOf = ({ quantite, coursManuel, prixRevient }: Position) =>
  quantite * (coursManuel ?? prixRevient);

/** Funds that went as others grew by what they were worth, more or less: prices move meanwhile. */
function switchedLines(
  gone: readonly Position[],
  listed: readonly SnapshotLine[],
  updated: Iterable<Position>,
): readonly Position[] {
  const funds = gone.filter(({ valorisationManuelle }) => valorisationManuelle);
  const grown = sum(listed.map(({ given }) => worthOf(given))) - sum([...updated].map(worthOf));
  return grown >= 0.5 * sum(funds.map(worthOf)) ? funds : [];
}

/** What a list makes of an account, for the user to know before he imports it. */
export function forecastList(list: AccountList, choices: ListChoices, facts: Facts): ListForecast {
  const { accountId, snapshot, others = [] } = list;
  if (snapshot.length + others.length === 0) return { ...NOTHING, day: dayOfList(list) };
  const { positions } = facts;
  const entries = [...facts.transactions.values()];
  const holdings = holdingsIf(facts, accountId);
  const lines = snapshot.map(({ line }) => line);
  const listed = [...lines, ...others];
  // No broker lists the coins that somebody keeps at home.
  const held = positionsOfAccount(positions, accountId).filter(
    (line) => hasShares(line) && line.type !== "METAL",
  );
  const told = toldWithList(facts, facts.transactions, lines);
  const news = { ...list, snapshot: snapshot.filter(({ line }) => !told.has(line)) };
  const counted = snapshot.filter(({ line }) => told.has(line));
  const matched = matchedSnapshot(news, choices, positions);
  const { updates, rows, news: added } = matchSnapshot(positions, matched.snapshot);
  const isOlder = [...updates.keys()].some((stored) => dayOfLine(stored) > dayOfList(list));
  const all = matchedSnapshot(news, { same: choices.same }, positions);
  const outdated = isOlder ? matchSnapshot(positions, all.snapshot).news : [];
  const asked = new Set(matched.unnamed.map(({ stored }) => positionKey(stored)));
  const renamed = matched.unnamed.flatMap(({ stored, same }) => (same ? stored : []));
  const miscounted = miscountedSecurities(list, listed, renamed, entries, holdings);
  const isMiscounted = (line: Position) => miscounted.some((one) => one.line === line);
  const notListed = linesNotListed(
    held.filter((line) => !told.has(line) && !asked.has(positionKey(line))),
    listed,
  );
  const account = findAccount(deriveAccountsFromJournal(holdings), accountId);
  const bought = added.map(({ line }) => line);
  const gone = [
    ...notListed,
    ...matched.unnamed.flatMap(({ stored, same }) => (same ? [] : stored)),
  ];
  const isAsked = held.length > 0 && isMoneyOlder(account, dayOfList(list));
  const spentEur = isAsked ? spentOnLines(updates, bought, gone, facts.fxRates) : undefined;
  return {
    day: dayOfList(list),
    takenCount: matched.snapshot.length + pricedByList(positions, counted).size,
    toldByJournal: lines.filter((line) => told.has(line) && !isMiscounted(line)),
    miscounted,
    replaced: Array.from(updates, ([stored, line]) => ({
      stored,
      line,
      listed: rows.get(stored) ?? line,
    })),
    unnamed: matched.unnamed,
    notListed,
    switched: switchedLines(gone, matched.snapshot, updates.keys()),
    outdated: outdated.map(({ line }) => line),
    contributions: guessedContributions(list, matched.snapshot, facts, holdings),
    spentEur,
    cashEur: account && hasKnownCash(account) ? account.liquidites : undefined,
    paidInEur: account && hasKnownContributions(account) ? account.apportsNets : undefined,
  };
}

/** What the user says of a list comes after it, in the same change. */
export const completingList = (accountId: string, choices: ListChoices): DocumentChange[] => [
  portfolioStore.changing(({ positions }) => {
    const { gone = [] } = choices;
    if (gone.length === 0) return null;
    return { positions: positions.filter((line) => !gone.includes(positionKey(line))) };
  }),
  keepingMoney(accountId, choices),
];

/** The amounts hold what the list has brought. */
function keepingMoney(accountId: string, { paidIn = "", cash = "" }: ListChoices): DocumentChange {
  const [cashEur, paidInEur] = [parseAmount(cash), parseAmount(paidIn)];
  return changingAll([portfolioStore.document, transactionStore.document], (state, told) => {
    if (cashEur === null && paidInEur === null) return [];
    const withCash = (amountEur: number) => withAmounts(state, accountId, cashOfToday(amountEur));
    let amounts: AccountAmounts = cashEur === null ? state : withCash(cashEur);
    if (paidInEur !== null) {
      const { transactions, deleted } = told;
      const holdings = holdingsIf({ ...state, ...amounts, transactions, deleted }, accountId);
      const typed = findAccount(amounts.accounts, accountId);
      const shown = findAccount(deriveAccountsFromJournal(holdings), accountId);
      // Else typing one of them would say that there was no cash on that day.
      if (typed && shown && !hasKnownCash(typed)) amounts = withCash(shown.liquidites);
      amounts = withAmounts(amounts, accountId, contributionsOfToday(paidInEur));
    }
    const { accounts, liquidites, apportsNets } = amounts;
    return [{ accounts, liquidites, apportsNets }];
  });
}
