/*
 * Turns the parsed part of a file into what one account would get, and forecasts the account after
 * the import. `importForAccount` has `entriesFor` prepare the rows, then sets aside the shares
 * that are held already. Its result goes to `forecastImport`, which adds the rows to the journal
 * it is given and works out counts, holdings and missing cash from that. Journal, portfolio and
 * choices all come in as arguments, so a changed answer needs a new call.
 */
import type { Account } from "../../../core/accounts/records";
import { envelopeOfAccountType } from "../../../core/accounts/rules";
import { isTrade } from "../../../core/journal/families";
import { withTimesTakenBack } from "../../../core/journal/importing/rowsTakenBack";
import type { UnreadOfFile } from "../../../core/journal/importing/unreadRows";
import { isArrival } from "../../../core/journal/reading/movedShares";
import type { TradeEntry, Transaction } from "../../../core/journal/records";
import type { ToldJournal, Unsettled } from "../../../core/journal/storedJournal";
import { holdingsIf } from "../../../core/portfolio/entering/factsAfter";
import {
  type CountingChoices,
  type ImportOutcome,
  lowestCashAfterImport,
  withImportedRows,
} from "../../../core/portfolio/entering/importingRows";
import type { Typed } from "../../../core/portfolio/facts";
import {
  type UntoldHolding,
  untoldHoldings,
} from "../../../core/portfolio/holdings/untoldHoldings";
import type { SnapshotLine } from "../../../core/portfolio/lines/snapshotImport";
import type { Position } from "../../../core/portfolio/records";
import { forecastList, type ListChoices, type ListForecast } from "../lists/forecastList";
import type { ImportedTransaction, ParseResult } from "../records";
import { findImporter } from "../registry";
import { forAccount } from "../toolbox/ids";
import { findPerhapsHeld, type PerhapsHeld } from "./perhapsHeld";
import { questionsOfFile } from "./questionsOfFile";
import type { SearchedPart } from "./searchMarket";
import { type Designations, withDesignations, withStoredDesignations } from "./spinoffs";

/** What an account gets of a file: the preview shows it, and the import writes it. */
export interface AccountImport {
  accountId: string;
  kind: ParseResult["kind"];
  broker: Pick<ParseResult, "brokerId" | "brokerDisplayName">;
  entries: readonly ImportedTransaction[];
  unread: UnreadOfFile;
  /** Shares that arrived, and that he holds already, as he has answered: they stay away. */
  heldAlready: readonly HeldAlready[];
  snapshot: readonly SnapshotLine[];
}

export interface HeldAlready {
  questionId: string;
  entry: TradeEntry;
}

/**
 * One error is enough, whereas a warning counts only if it is marked `isMissed`.
 */
const isPartlyRead = ({ errors, warnings }: ParseResult) =>
  errors.length > 0 || warnings.some(({ isMissed }) => isMissed);

/** With what earlier imports have found out of the same rows. */
export function entriesFor(
  account: Account,
  result: ParseResult,
  designations: Designations,
  journal: ToldJournal["transactions"],
): readonly ImportedTransaction[] {
  const { transactions, meta } = result;
  const importer = findImporter(result.brokerId);
  // Spreading `false` adds nothing, so a mark that doesn't apply is absent from the entry rather
  // than stored as `false`.
  const marks = {
    ...(isPartlyRead(result) && { isOfPartialFile: true }),
    ...((importer?.tellsNoPayments || importer?.isForAnyBroker) && { isWithoutPayments: true }),
  };
  const entries = withDesignations(transactions, designations)
    .map((entry) => forAccount(entry, account.id))
    .map((entry) => ({ ...entry, ...marks }));
  // Leads from the id the parser gave to the id the entry has now, after `forAccount`. Old and new
  // are paired by their place in the list, so the steps above must neither drop nor reorder rows.
  const ids = new Map(transactions.map(({ id }, index) => [id, entries[index]?.id ?? ""]));
  // What the user has just designated needs no look into the journal. The remaining records still
  // carry the parser's id and are moved to the account's, as `entries` has no other by now.
  const undesignated = (meta?.scissionsAReaffecter ?? [])
    .filter(({ transactionId }) => !designations.has(transactionId))
    .map((record) => ({ ...record, transactionId: ids.get(record.transactionId) ?? "" }));
  const told = withStoredDesignations(entries, undesignated, journal);
  const isNewestFirst = importer?.isNewestFirst === true;
  return withTimesTakenBack(told, { isNewestFirst });
}

export function importForAccount(
  { result, snapshot }: SearchedPart,
  account: Account,
  designations: Designations,
  { transactions: journal, ...unsettled }: Pick<ToldJournal, "transactions"> & Unsettled,
): AccountImport {
  const { kind, brokerId, brokerDisplayName } = result;
  // `heldAlready` leads from a row's place in the file to the id of its question. The same places
  // are looked up in `entries` below, so `entriesFor` has to return as many rows as it got, in the
  // same order, and nothing may be filtered out before both lists are built.
  const { unread, heldAlready } = questionsOfFile(result, account.id, unsettled);
  const entries = entriesFor(account, result, designations, journal);
  // Whatever account the line named before is overwritten, in `given` as well as in `line`, so
  // that the two agree.
  const own = (line: Position): Position => ({
    ...line,
    compte: envelopeOfAccountType(account.type),
    compteId: account.id,
  });
  return {
    accountId: account.id,
    kind,
    broker: { brokerId, brokerDisplayName },
    entries: entries.filter((_, place) => !heldAlready.has(place)),
    unread,
    heldAlready: entries.flatMap((entry, place) => {
      const questionId = heldAlready.get(place);
      return questionId !== undefined && isTrade(entry) ? { questionId, entry } : [];
    }),
    snapshot: snapshot.map(({ given, line }) => ({ given: own(given), line: own(line) })),
  };
}

export interface ImportChoices extends CountingChoices, ListChoices {}

/** What the user is to know before he imports. */
export interface ImportForecast
  extends Pick<ImportOutcome, "overlap" | "besideFigures" | "knownCount" | "deletedCount">,
    PerhapsHeld {
  accountId: string;
  heldAlready: AccountImport["heldAlready"];
  /**
   * How many rows or positions the account takes, those among them that it will ask about, and how many
   * it doesn't have yet.
   */
  takenCount: number;
  /**
   * Unlike `takenCount`, this leaves out the unread rows and the rows that the account knows
   * already.
   */
  newCount: number;
  /** What the cash would fall to, where nothing in the file pays for its purchases. */
  missingCashEur: number | undefined;
  /** The account's journal with the rows of the file in it. */
  journal: readonly Transaction[];
  /** Shares from another broker, whose cost nobody has told. */
  arrivals: readonly TradeEntry[];
  /** Shares that were there before all that the account then knows. */
  untold: readonly UntoldHolding[];
  list: ListForecast;
}

/** What the account holds already, from the broker before, is no news. */
const pricelessArrivals = (journal: readonly Transaction[]): TradeEntry[] =>
  journal.filter(isArrival).filter(({ isCostUnknown }) => isCostUnknown);

/**
 * Stands in for the answer of `findPerhapsHeld`, so that both fields are there for an account
 * without arrivals.
 */
const NOTHING_ARRIVED: PerhapsHeld = { perhapsHeld: [], areArrivalsOnTop: false };

export function forecastImport(
  { accountId, entries, unread, heldAlready, snapshot }: AccountImport,
  choices: ImportChoices,
  journal: ToldJournal,
  portfolio: Typed,
): ImportForecast {
  const outcome = withImportedRows(entries, accountId, choices, journal, portfolio);
  const { overlap, besideFigures, addedCount, knownCount, deletedCount } = outcome;
  // A file that brings nothing new costs nothing, and one with a deposit is taken to tell where
  // its money comes from. In both cases the cash counts as 0 and no shortage is reported.
  const isPaidFor = addedCount === 0 || entries.some(({ type }) => type === "CASH_DEPOSIT");
  const cashEur = isPaidFor
    ? 0
    : lowestCashAfterImport(entries, outcome, accountId, choices, portfolio);
  const { transactions, deleted } = outcome;
  // The portfolio as it would be after the import: its own transactions and deletions give way to
  // those of the outcome. Holdings and list are both worked out from this, not from `portfolio`.
  const facts = { ...portfolio, transactions, deleted };
  const holdings = holdingsIf(facts, accountId);
  const { journal: after } = holdings;
  // Plays the import through again with the other answer about arrivals. It starts from the
  // `journal` before the import, since `transactions` has the rows in it already, and `otherwise`
  // then replaces the first outcome in `facts`.
  const journalIf = (areArrivalsOnTop: boolean) => {
    const otherChoices = { ...choices, areArrivalsOnTop };
    const otherwise = withImportedRows(entries, accountId, otherChoices, journal, portfolio);
    return holdingsIf({ ...facts, ...otherwise }, accountId).journal;
  };
  // Looks at the whole account after the import, so an arrival from an earlier file counts too.
  // Without one there is no need to play the import through again.
  const hasArrivals = [...transactions.values()].some(
    (entry) => entry.accountId === accountId && isArrival(entry),
  );
  const list = forecastList({ accountId, snapshot }, choices, facts);
  // With 10 entries, 2 of them deleted by the user before, 1 unread row and no list, `takenCount`
  // is 10 - 2 + 1 = 9. The cash is reported from half a cent below zero on: -0.004 is taken for
  // rounding and gives `undefined`, -3 stays -3.
  return {
    accountId,
    heldAlready,
    takenCount: entries.length - deletedCount + unread.rows.length + list.takenCount,
    newCount: addedCount + list.takenCount,
    overlap,
    besideFigures,
    deletedCount,
    knownCount,
    journal: after,
    arrivals: pricelessArrivals(after).filter(({ id }) => !journal.transactions.has(id)),
    ...(hasArrivals ? findPerhapsHeld(after, journalIf) : NOTHING_ARRIVED),
    untold: entries.length > 0 ? untoldHoldings(holdings) : [],
    missingCashEur: cashEur < -0.005 ? cashEur : undefined,
    list,
  };
}
