import type { Account } from "../../../core/accounts/records";
import { envelopeOfAccountType, positionsOfAccount } from "../../../core/accounts/rules";
import { isTrade } from "../../../core/journal/families";
import type { UnreadOfFile } from "../../../core/journal/importing/unreadRows";
import type { TradeEntry, Transaction } from "../../../core/journal/records";
import type { ToldJournal } from "../../../core/journal/storedJournal";
import { holdingsIf } from "../../../core/portfolio/entering/factsAfter";
import {
  type CountingChoices,
  type ImportOutcome,
  lowestCashAfterImport,
  withImportedRows,
} from "../../../core/portfolio/entering/importingRows";
import { linesCountedByJournal } from "../../../core/portfolio/entering/listedLines";
import type { Typed } from "../../../core/portfolio/facts";
import { hasShares } from "../../../core/portfolio/lines/lines";
import {
  findUnnamed,
  type SameLines,
  type UnnamedLine,
  withSameLines,
} from "../../../core/portfolio/lines/renamedLines";
import {
  linesNotListed,
  matchSnapshot,
  type SnapshotLine,
} from "../../../core/portfolio/lines/snapshotImport";
import type { Position } from "../../../core/portfolio/records";
import type { ImportedTransaction, ParseResult } from "../records";
import { forAccount } from "../toolbox/ids";
import type { SearchedPart } from "./searchMarket";
import { type Designations, withDesignations, withStoredDesignations } from "./spinoffs";
import { unreadOfFile } from "./unreadOfFile";
import { withdrawnFrom, withoutEditedRows } from "./withdrawnFrom";

/** What an account gets of a file: the preview shows it, and the import writes it. */
export interface AccountImport {
  accountId: string;
  kind: ParseResult["kind"];
  broker: Pick<ParseResult, "brokerId" | "brokerDisplayName">;
  entries: readonly ImportedTransaction[];
  unread: UnreadOfFile;
  /** What an earlier import has brought by mistake. */
  withdrawn: readonly ImportedTransaction[];
  snapshot: readonly SnapshotLine[];
}

const isPartlyRead = ({ errors, warnings }: ParseResult) =>
  errors.length > 0 || warnings.some(({ isMissed }) => isMissed);

/** With what earlier imports have found out of the same rows. */
function entriesFor(
  account: Account,
  result: ParseResult,
  designations: Designations,
  journal: ToldJournal["transactions"],
): ImportedTransaction[] {
  const { transactions, meta } = result;
  const isOfPartialFile = isPartlyRead(result);
  const entries = withDesignations(transactions, designations)
    .map((entry) => forAccount(entry, account.id))
    .map((entry) => (isOfPartialFile ? { ...entry, isOfPartialFile } : entry));
  const ids = new Map(transactions.map(({ id }, index) => [id, entries[index]?.id ?? ""]));
  const undesignated = (meta?.scissionsAReaffecter ?? [])
    .filter(({ transactionId }) => !designations.has(transactionId))
    .map((record) => ({ ...record, transactionId: ids.get(record.transactionId) ?? "" }));
  return withStoredDesignations(entries, undesignated, journal);
}

export function importForAccount(
  { result: read, snapshot }: SearchedPart,
  account: Account,
  designations: Designations,
  { transactions: journal }: ToldJournal,
): AccountImport {
  const result = withoutEditedRows(read, account, journal);
  const { kind, brokerId, brokerDisplayName } = result;
  const own = (line: Position): Position => ({
    ...line,
    compte: envelopeOfAccountType(account.type),
    compteId: account.id,
  });
  return {
    accountId: account.id,
    kind,
    broker: { brokerId, brokerDisplayName },
    entries: entriesFor(account, result, designations, journal),
    unread: unreadOfFile(result, account.id),
    withdrawn: withdrawnFrom(result, account, journal),
    snapshot: snapshot.map(({ given, line }) => ({ given: own(given), line: own(line) })),
  };
}

export interface ImportChoices extends CountingChoices {
  /** What typed lines are called in the file. */
  same?: SameLines;
}

/** Its positions, each with the line of the account that it is. */
export function matchedSnapshot(
  { accountId, snapshot }: Pick<AccountImport, "accountId" | "snapshot">,
  { same }: ImportChoices,
  positions: readonly Position[],
) {
  const held = positionsOfAccount(positions, accountId).filter(hasShares);
  const unnamed = findUnnamed(held, snapshot, same);
  return { unnamed, snapshot: withSameLines(snapshot, unnamed) };
}

/** What the user is to know before he imports. */
export interface ImportForecast
  extends Pick<ImportOutcome, "overlap" | "besideFigures" | "knownCount" | "deletedCount"> {
  accountId: string;
  /**
   * How many rows or positions the account takes, those among them that it will ask about, and how many
   * it doesn't have yet.
   */
  takenCount: number;
  newCount: number;
  /** What the cash would fall to, where nothing in the file pays for its purchases. */
  missingCashEur: number | undefined;
  /** The account's journal with the rows of the file in it. */
  journal: readonly Transaction[];
  /** Shares from another broker, whose cost nobody has told. */
  arrivals: readonly TradeEntry[];
  /** Positions that stay as they are: the journal counts their securities. */
  toldByJournal: readonly Position[];
  /** Lines of the account whose place a position of the file takes. */
  replaced: readonly ReplacedLine[];
  /** Lines that may have another name in the file. */
  unnamed: readonly UnnamedLine[];
  /** What the account holds and the file's list of positions lacks. */
  notListed: readonly Position[];
}

/** What the account holds already, from the broker before, is no news. */
const pricelessArrivals = (journal: readonly Transaction[]): TradeEntry[] =>
  journal.filter(isTrade).filter((entry) => entry.isReceived && entry.isCostUnknown);

interface ReplacedLine {
  stored: Position;
  /** What it shows then, with the payments made since. */
  line: Position;
}

function replacedLines(
  stored: readonly Position[],
  snapshot: readonly SnapshotLine[],
): ReplacedLine[] {
  const { updates } = matchSnapshot(stored, snapshot);
  return Array.from(updates, ([before, line]) => ({ stored: before, line }));
}

export function forecastImport(
  { accountId, entries, withdrawn, unread, snapshot }: AccountImport,
  choices: ImportChoices,
  journal: ToldJournal,
  portfolio: Typed,
): ImportForecast {
  const outcome = withImportedRows(entries, accountId, choices, journal, portfolio, withdrawn);
  const { overlap, besideFigures, addedCount, knownCount, deletedCount } = outcome;
  const isPaidFor = addedCount === 0 || entries.some(({ type }) => type === "CASH_DEPOSIT");
  const cashEur = isPaidFor
    ? 0
    : lowestCashAfterImport(entries, outcome, accountId, choices, portfolio);
  const { transactions, deleted } = outcome;
  const { journal: after } = holdingsIf({ ...portfolio, transactions, deleted }, accountId);
  const lines = snapshot.map(({ line }) => line);
  // No broker lists the coins that somebody keeps at home.
  const held = positionsOfAccount(portfolio.positions, accountId).filter(
    (line) => hasShares(line) && line.type !== "METAL",
  );
  const told = linesCountedByJournal([...lines, ...held], { ...portfolio, transactions, deleted });
  const matched = matchedSnapshot(
    { accountId, snapshot: snapshot.filter(({ line }) => !told.has(line)) },
    choices,
    portfolio.positions,
  );
  const asked = new Set(matched.unnamed.map(({ stored }) => stored));
  const toldByJournal = lines.filter((line) => told.has(line));
  const positionCount = lines.length - toldByJournal.length;
  return {
    accountId,
    takenCount: entries.length - deletedCount + unread.rows.length + positionCount,
    newCount: addedCount + positionCount,
    overlap,
    besideFigures,
    deletedCount,
    knownCount,
    journal: after,
    arrivals: entries.some((entry) => isTrade(entry) && entry.isReceived)
      ? pricelessArrivals(after)
      : [],
    missingCashEur: cashEur < -0.005 ? cashEur : undefined,
    toldByJournal,
    replaced: replacedLines(portfolio.positions, matched.snapshot),
    unnamed: matched.unnamed,
    notListed: linesNotListed(
      held.filter((line) => !told.has(line) && !asked.has(line)),
      lines,
    ),
  };
}
