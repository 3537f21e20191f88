/*
 * Shows the journal entries of one held security, with a link to the journal page for its ticker.
 * The hook picks the entries out of the journal and counts the incomplete ones; the component
 * draws nothing if there are none, and otherwise hands them to a table or, on a narrow screen, to
 * a list. Both views put the entries in order themselves and report the opened one through onOpen,
 * which is the caller's onEditTransaction. The embedded variant leaves out card, title and badges.
 */
import { History } from "lucide-react";
import { useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import { Link } from "react-router";
import { formatDate } from "../../../core/format/dates";
import { entriesOf } from "../../../core/journal/engine";
import type { Transaction } from "../../../core/journal/records";
import { useJournal } from "../../../core/portfolio/journal";
import { useDisplayCurrency } from "../../../core/valuation/hooks";
import { shownTicker } from "../../../core/valuation/shownTicker";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { Badge } from "../../../ui/Badge";
import { Card } from "../../../ui/Card";
import { fadeHiddenSide } from "../../../ui/fadeHiddenSide";
import { SortableHeader } from "../../../ui/SortableHeader";
import {
  Cell,
  HeaderCell,
  ListRow,
  RowList,
  RowOpener,
  Table,
  TableHeader,
  TableRow,
} from "../../../ui/Table";
import { useIsNarrowScreen } from "../../../ui/useIsNarrowScreen";
import { EntryAmount, EntryQuantity, EntryType } from "../EntryFigures";
import { hasMissingTxData, txPriceLabel, txSignedQuantity, txTicker } from "../entryCells";
import { type JournalSort, nextSort, type SortKey, sortEntries } from "../sortEntries";
import { entriesOfPosition, type HeldSecurity } from "./positionEntries";

/**
 * First part of the translation keys used here. EntryType and EntryAmount receive it too, so they
 * can look up their texts under the same name.
 */
const TEXTS = "positionTxHistory";

/**
 * The count is the length of the list, and the incomplete entries are part of it, not added to it.
 */
interface PositionTransactions {
  transactions: Transaction[];
  count: number;
  /** Entries that the broker's file left incomplete. */
  missingDataCount: number;
}

/**
 * Accepts a missing position and then returns an empty list with counts of 0. A component can
 * therefore call it before it has a position, which matters because hooks may not be called
 * conditionally.
 */
export function usePositionTransactions(
  position: HeldSecurity | null | undefined,
): PositionTransactions {
  const journal = useJournal();
  // Picking the entries replays the whole journal, so the result is kept until the journal or the
  // position changes. Both are compared by identity: a caller that builds a new position object at
  // each render makes the replay run each time.
  return useMemo(() => {
    const transactions = position ? entriesOfPosition(entriesOf(journal), position) : [];
    const missingDataCount = transactions.filter(hasMissingTxData).length;
    return { transactions, count: transactions.length, missingDataCount };
  }, [journal, position]);
}

interface PositionTxHistoryProps {
  position: ValuedPosition;
  onEditTransaction: (entry: Transaction) => void;
  /** Without frame and title, inside a section that brings them. */
  embedded?: boolean | undefined;
}

/**
 * All hooks run before the early return for an empty history, because React needs the same hooks
 * in the same order at each render.
 */
export function PositionTxHistory(props: PositionTxHistoryProps) {
  const { position, onEditTransaction, embedded = false } = props;
  const { t } = useTranslation();
  const { transactions, count, missingDataCount } = usePositionTransactions(position);
  const isNarrow = useIsNarrowScreen();
  const [entry] = transactions;
  if (!entry) return null;
  // The link has to name a ticker that the journal's entries carry, and after a change of ticker
  // this can differ from the one the position shows. The first entry decides, and the position's
  // own ticker steps in if that entry has none.
  const tickerInJournal = txTicker(entry) ?? position.ticker;
  // Table and list are different components, so crossing the width limit mounts the other one
  // anew. An order chosen in the table is lost with it.
  const Entries = isNarrow ? HistoryList : HistoryTable;
  const table = <Entries entries={transactions} onOpen={onEditTransaction} />;
  // The ticker is encoded because a character such as & would otherwise end the parameter early.
  const journalLink = (
    <Link
      to={`/transactions?ticker=${encodeURIComponent(tickerInJournal)}`}
      title={t(`${TEXTS}.viewAllTitle`)}
      className="inline-flex min-h-10 shrink-0 items-center font-medium text-brand hover:underline"
    >
      {t(`${TEXTS}.viewAll`)}
    </Link>
  );
  // The surrounding section brings the heading here, so the number of entries and the hint about
  // missing data aren't shown. The link moves below the entries, beside the hint on editing.
  if (embedded) {
    return (
      <div>
        {table}
        <p className="flex items-center justify-between gap-3 px-4 text-sm text-muted">
          {t(`${TEXTS}.editHint`)}
          {journalLink}
        </p>
      </div>
    );
  }
  return (
    <Card>
      <header className="flex items-start justify-between gap-3 border-b border-border p-4">
        <div>
          <h3 className="flex flex-wrap items-center gap-2 text-lg font-semibold">
            <History aria-hidden size={18} className="text-muted" />
            {t(`${TEXTS}.title`)}
            <Badge variant="gray">{count}</Badge>
            {missingDataCount > 0 && (
              <Badge
                variant="orange"
                title={t(`${TEXTS}.missingTitle`, { count: missingDataCount })}
              >
                {t(`${TEXTS}.missingChip`, { count: missingDataCount })}
              </Badge>
            )}
          </h3>
          <p className="text-sm text-muted">
            {t(`${TEXTS}.headerDesc`, { ticker: shownTicker(position) })}
          </p>
        </div>
        {journalLink}
      </header>
      {table}
    </Card>
  );
}

/**
 * Shared by table and list, so that either can stand in the same place. Neither expects the
 * entries in a particular order.
 */
interface HistoryTableProps {
  entries: readonly Transaction[];
  onOpen: (entry: Transaction) => void;
}

/**
 * The cells of a row are written out by hand in HistoryTable, so a column added or moved here
 * needs the same change there. The numeric flag only sets the alignment; it has no say in how a
 * column is sorted.
 */
const COLUMNS: { key: SortKey; labelKey: string; numeric?: true }[] = [
  { key: "date", labelKey: "thDate" },
  { key: "type", labelKey: "thType" },
  { key: "quantity", labelKey: "thQuantity", numeric: true },
  { key: "price", labelKey: "thPrice", numeric: true },
  { key: "amount", labelKey: "thAmount", numeric: true },
];

function HistoryTable({ entries, onOpen }: HistoryTableProps) {
  const { t } = useTranslation();
  const { heading } = useDisplayCurrency();
  // The order belongs to this table alone and starts with the newest entry. It isn't shared with
  // the journal page and is gone once the table is unmounted.
  const [sort, setSort] = useState<JournalSort>({ key: "date", dir: "desc" });
  // Sorted again only when the entries or the order change, not at each render.
  const sorted = useMemo(() => sortEntries(entries, sort), [entries, sort]);
  // Headings go through heading() and a click on one asks nextSort for the order that follows. A
  // row opens its entry by itself, and the button in its first cell does the same.
  return (
    <div ref={fadeHiddenSide} className="overflow-x-auto">
      <Table>
        <TableHeader>
          {COLUMNS.map(({ key, labelKey, numeric = false }) =>
            // Prices of different currencies have no order.
            key === "price" ? (
              <HeaderCell key={key} numeric>
                {heading(t(`${TEXTS}.${labelKey}`))}
              </HeaderCell>
            ) : (
              <SortableHeader
                key={key}
                active={sort.key === key}
                dir={sort.dir}
                align={numeric ? "right" : "left"}
                onClick={() => setSort(nextSort(sort, key))}
              >
                {heading(t(`${TEXTS}.${labelKey}`))}
              </SortableHeader>
            ),
          )}
        </TableHeader>
        <tbody>
          {sorted.map((entry) => (
            <TableRow
              key={entry.id}
              title={t(`${TEXTS}.rowEditTitle`)}
              onOpen={() => onOpen(entry)}
            >
              <Cell className="whitespace-nowrap">
                <RowOpener onClick={() => onOpen(entry)}>
                  {formatDate(entry.date.slice(0, 10))}
                </RowOpener>
              </Cell>
              <Cell>
                <EntryType entry={entry} texts={TEXTS} />
              </Cell>
              <Cell numeric>
                <EntryQuantity entry={entry} />
              </Cell>
              <Cell numeric>{txPriceLabel(entry) ?? "—"}</Cell>
              <Cell numeric>
                <EntryAmount entry={entry} texts={TEXTS} />
              </Cell>
            </TableRow>
          ))}
        </tbody>
      </Table>
    </div>
  );
}

/** On a phone: what happened and its amount, then the day and the price. */
function HistoryList({ entries, onOpen }: HistoryTableProps) {
  // The list has no headings to click, so its order is fixed. The order object is made inside the
  // callback; as a dependency made anew at each render it would defeat the memo.
  const newestFirst = useMemo(() => sortEntries(entries, { key: "date", dir: "desc" }), [entries]);
  // The quantity is compared with undefined and not merely tested for truth, so an entry with a
  // quantity of 0 still shows it.
  return (
    <RowList>
      {newestFirst.map((entry) => (
        <ListRow
          key={entry.id}
          title={
            <span className="flex gap-2">
              <EntryType entry={entry} texts={TEXTS} />
              {txSignedQuantity(entry) !== undefined && <EntryQuantity entry={entry} />}
            </span>
          }
          value={<EntryAmount entry={entry} texts={TEXTS} />}
          detail={formatDate(entry.date.slice(0, 10))}
          valueDetail={txPriceLabel(entry)}
          onOpen={() => onOpen(entry)}
        />
      ))}
    </RowList>
  );
}
