import type { JournalEntry } from "../../../core/journal/records";
import { isIsin } from "../../../core/reference/tickerKinds";
import { i18n } from "../../../i18n/i18n";
import type {
  AboutRow,
  ImportedTransaction,
  ImportMessage,
  ImportMeta,
  ImportSummary,
  ParseResult,
  ReadingNotes,
  SnapshotPosition,
} from "../records";
import { hashedKey, importTransactionId } from "./ids";

type Fields<Entry> = Entry extends unknown ? Omit<Entry, "id" | "accountId" | "source"> : never;

/** A journal entry as a row tells it; whose it is and its id are added here. */
export type DraftEntry = Fields<JournalEntry> & ReadingNotes;

/** What one row of a file gives. A row that belongs to nothing gives nothing. */
export interface RowOutcome {
  entry?: DraftEntry;
  position?: SnapshotPosition;
  /** What makes the row's id: the broker's own reference, or the row's content. */
  key?: string;
  /** The second part of the id, where it isn't the entry's type. */
  idKind?: string;
  warnings?: string[];
  error?: string;
  /** The row tells an operation, and the journal won't have it. */
  isMissed?: true;
  /** What is known of it all the same. */
  about?: AboutRow;
  /** All that the row says, where `key` is made of its line. */
  content?: string | undefined;
  /** Names the row in its messages. */
  reference?: string | undefined;
}

export const refused = (error: string): RowOutcome => ({ error });
/** An operation that nobody can read for sure: the user is asked, where the row says what about. */
export const passedOver = (warning: string, about?: AboutRow): RowOutcome => ({
  warnings: [warning],
  isMissed: true,
  ...(about && { about }),
});
/** A cancelled order, for instance: the file is whole without the row. */
export const withoutOperation = (warning: string): RowOutcome => ({ warnings: [warning] });

/** What is known of a file once all of its rows are read. */
export interface WholeFile {
  /** Told when the file gave anything. */
  notices?: (string | false | undefined)[];
  kind?: ParseResult["kind"];
  /** Rows that turned out to tell an operation which another row tells too. */
  dropped?: ReadonlySet<ImportedTransaction>;
  meta?: ImportMeta;
  accountIdCandidates?: string[];
  brokerDisplayName?: string;
}

interface Target {
  importerId: string;
  displayName: string;
  accountId: string;
}

export function typesAndDates(
  transactions: readonly ImportedTransaction[],
): Pick<ImportSummary, "types" | "dateRange"> {
  const types: ImportSummary["types"] = {};
  let from: string | null = null;
  let to: string | null = null;
  for (const { type, date } of transactions) {
    types[type] = (types[type] ?? 0) + 1;
    if (from === null || date < from) from = date;
    if (to === null || date > to) to = date;
  }
  return { types, dateRange: { from, to } };
}

/** Gathers what the rows of a file give into the result that the import screens read. */
export function createCollector({ importerId, displayName, accountId }: Target) {
  const transactions: ImportedTransaction[] = [];
  const rowOf = new Map<ImportedTransaction, number>();
  const positions: SnapshotPosition[] = [];
  const warnings: ImportMessage[] = [];
  const errors: ImportMessage[] = [];
  const ranks = new Map<string, number>();

  function entryOf(entry: DraftEntry, givenKey: string, kind: string): ImportedTransaction {
    const { hashedContent } = entry;
    const key = hashedContent ? hashedKey(kind, accountId, hashedContent) : givenKey;
    const id = importTransactionId(importerId, kind, accountId, key);
    // Two equal rows are two operations; the first keeps its id, so that older imports are found.
    const rank = (ranks.get(id) ?? 0) + 1;
    ranks.set(id, rank);
    const transaction = Object.assign(entry, {
      id: rank === 1 ? id : `${id}#dup${rank}`,
      accountId,
      source: "broker_import" as const,
    });
    return transaction;
  }

  return {
    /** Answers with the row's transaction, for an importer that has more to say about it. */
    add(
      row: number,
      { entry, position, key = "", idKind, content, ...messages }: RowOutcome,
    ): ImportedTransaction | undefined {
      const { warnings: told = [], error, isMissed, about, reference } = messages;
      const isLeftOut = (row > 0 || about !== undefined) && !entry && !position;
      const message = (reason: string) => ({
        row,
        reason,
        ...(isLeftOut && { isLeftOut }),
        ...(isMissed && { isMissed }),
        ...(about && { about: { ...about, key: content ?? about.key } }),
        ...(reference && { brokerReference: reference }),
      });
      if (position) positions.push(position);
      for (const reason of told) warnings.push(message(reason));
      if (error) errors.push(message(error));
      if (!entry) return undefined;
      const transaction = entryOf(entry, key, idKind ?? entry.type);
      if (content !== undefined) transaction.rowContent = content;
      transactions.push(transaction);
      rowOf.set(transaction, row);
      return transaction;
    },

    /** Whether some security is known by its ISIN alone. */
    hasIsinTickers: () => transactions.some((entry) => "ticker" in entry && isIsin(entry.ticker)),

    finish(
      totalRows: number,
      { notices = [], kind = "transactions", dropped, ...extra }: WholeFile = {},
    ): ParseResult {
      const { meta, accountIdCandidates = [], brokerDisplayName = displayName } = extra;
      const kept = dropped ? transactions.filter((entry) => !dropped.has(entry)) : transactions;
      const parsed = kept.length + positions.length;
      if (parsed + warnings.length + errors.length === 0) {
        errors.push({ row: 0, reason: i18n.t("brokerImport.nothingUsable") });
      }
      const told = notices.flatMap((reason) => (reason ? [{ row: 0, reason }] : []));
      return {
        kind,
        transactions: kept,
        entryRows: kept.map((entry) => rowOf.get(entry) ?? 0),
        ...(kind === "positions_snapshot" && { positions }),
        warnings: [...(parsed > 0 ? told : []), ...warnings],
        errors,
        summary: {
          totalRows,
          parsed,
          skipped: totalRows - parsed,
          ...typesAndDates(kept),
          accountIdCandidates,
        },
        brokerId: importerId,
        brokerDisplayName,
        ...(meta && { meta }),
      };
    },
  };
}

export type Collector = ReturnType<typeof createCollector>;
