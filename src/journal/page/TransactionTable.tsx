/*
 * Shows journal entries as a sortable table, or as a compact list on a narrow screen. The parent
 * owns the entries, their order and the sort: a click on a header only reports the next sort, and
 * the rows are drawn in the order they arrive. Both layouts get the same account names and
 * currency format from the component that chooses between them, and both draw only the rows that
 * the virtual list asks for, with gaps in place of the others.
 */
import { useTranslation } from "react-i18next";
import type { Account } from "../../core/accounts/records";
import { mergeClassNames } from "../../core/format/classNames";
import { formatDate } from "../../core/format/dates";
import { formatQuantity } from "../../core/format/numbers";
import type { Transaction } from "../../core/journal/records";
import { type DisplayCurrency, useDisplayCurrency } from "../../core/valuation/hooks";
import { Badge } from "../../shell/ui/Badge";
import { SortableHeader } from "../../shell/ui/SortableHeader";
import {
  Cell,
  ListRow,
  RowList,
  RowOpener,
  Table,
  TableHeader,
  TableRow,
} from "../../shell/ui/Table";
import { useIsNarrowScreen } from "../../shell/ui/useIsNarrowScreen";
import { TableGap, useVirtualRows } from "../../shell/ui/VirtualRows";
import {
  dividendTaxTooltip,
  txAmount,
  txFee,
  txInstrumentName,
  txOrderType,
  txPriceLabel,
  txSignedQuantity,
  txTicker,
} from "../entryCells";
import { TRANSACTION_TYPE_LOOKS } from "../transactionTypes";
import { type JournalSort, nextSort, type SortKey } from "./journalRows";

interface TransactionTableProps {
  /**
   * Drawn in this order; nothing here sorts them, so they must come already arranged according to
   * `sort`.
   */
  entries: Transaction[];
  accounts: Account[];
  sort: JournalSort;
  /**
   * Receives the complete next sort, key and direction, not just the column that was clicked.
   */
  onSort: (sort: JournalSort) => void;
  onOpen: (entry: Transaction) => void;
}

/**
 * The order must match that of the cells in `EntryTable`, which are written out by hand: moving a
 * column here alone would put its header above the wrong values. The length also sets how many
 * columns the gap rows span. Both label keys are completed with the prefix "transactions.".
 */
const COLUMNS: { key: SortKey; labelKey: string; numeric?: true; titleKey?: string }[] = [
  { key: "date", labelKey: "thDate" },
  { key: "type", labelKey: "thType" },
  { key: "account", labelKey: "thAccount" },
  { key: "ticker", labelKey: "thTitle" },
  { key: "quantity", labelKey: "thQuantity", numeric: true },
  { key: "price", labelKey: "thPrice", numeric: true },
  { key: "fee", labelKey: "thFee", numeric: true, titleKey: "thFeeTitle" },
  { key: "amount", labelKey: "thAmount", numeric: true },
];

export function TransactionTable(props: TransactionTableProps) {
  // A map spares a search through the accounts for every row drawn.
  const labels = new Map(props.accounts.map((account) => [account.id, account.label]));
  const { format } = useDisplayCurrency();
  // The two layouts are different components, so crossing the width limit unmounts one and mounts
  // the other, and the virtual list starts afresh.
  const List = useIsNarrowScreen() ? EntryList : EntryTable;
  // An entry whose account is not among `accounts` shows the raw id rather than an empty cell.
  return <List {...props} labelOf={(id) => labels.get(id) ?? id} format={format} />;
}

/**
 * What both layouts receive, so that either can stand in for the other, even though the list
 * ignores the sort.
 */
interface EntriesProps extends TransactionTableProps {
  labelOf: (accountId: string) => string;
  format: DisplayCurrency["format"];
}

function EntryTable({ entries, sort, onSort, onOpen, labelOf, format }: EntriesProps) {
  const { t } = useTranslation();
  // `list` must sit on the element that holds the rows, while `before` and `after` are the heights
  // that stand for the rows left out. Each drawn row hands itself to `measure` and carries its
  // `data-index`, since 57 is only an estimate of its height.
  const { list, rows, before, after, measure } = useVirtualRows<HTMLTableSectionElement>({
    count: entries.length,
    estimate: 57,
  });
  return (
    <Table>
      <TableHeader>
        {COLUMNS.map(({ key, labelKey, numeric, titleKey }) => (
          <SortableHeader
            key={key}
            active={sort.key === key}
            dir={sort.dir}
            align={numeric ? "right" : "left"}
            title={titleKey && t(`transactions.${titleKey}`)}
            onClick={() => onSort(nextSort(sort, key))}
          >
            {t(`transactions.${labelKey}`)}
          </SortableHeader>
        ))}
      </TableHeader>
      <tbody ref={list}>
        <TableGap height={before} columns={COLUMNS.length} />
        {rows.map(({ index }) => {
          // The virtual list gives positions, not entries. A position without an entry is skipped
          // instead of failing on its fields.
          const entry = entries[index];
          if (!entry) return null;
          // Keyed by the entry's id rather than its position, so a row stays tied to its entry
          // when the sort changes. A fee that is missing or zero shows a dash.
          return (
            <TableRow
              key={entry.id}
              ref={measure}
              data-index={index}
              title={t("transactions.rowEditTitle")}
              onOpen={() => onOpen(entry)}
            >
              <Cell className="whitespace-nowrap">
                <RowOpener onClick={() => onOpen(entry)}>
                  {formatDate(entry.date.slice(0, 10))}
                </RowOpener>
              </Cell>
              <Cell>
                <EntryType entry={entry} />
              </Cell>
              <Cell className="max-w-40 truncate">{labelOf(entry.accountId)}</Cell>
              <Cell className="max-w-56">
                <p className="font-mono">{txTicker(entry) ?? "—"}</p>
                <p className="truncate text-sm text-muted">{txInstrumentName(entry)}</p>
              </Cell>
              <Cell numeric>
                <Quantity value={txSignedQuantity(entry)} />
              </Cell>
              <Cell numeric>{txPriceLabel(entry) ?? "—"}</Cell>
              <Cell numeric>{txFee(entry) ? format(txFee(entry) ?? 0) : "—"}</Cell>
              <Cell numeric>
                <Amount entry={entry} format={format} />
              </Cell>
            </TableRow>
          );
        })}
        <TableGap height={after} columns={COLUMNS.length} />
      </tbody>
    </Table>
  );
}

/** On a phone: what happened and its amount, then the day and the account. */
function EntryList({ entries, onOpen, labelOf, format }: EntriesProps) {
  const { t } = useTranslation();
  // No `measure` here, unlike in the table: the rows don't report their real height, so a taller
  // or shorter `ListRow` calls for another estimate.
  const { list, rows, before, after } = useVirtualRows<HTMLUListElement>({
    count: entries.length,
    estimate: 57,
  });
  return (
    <RowList ref={list}>
      {before > 0 && <li aria-hidden style={{ height: before }} />}
      {rows.map(({ index }) => {
        const entry = entries[index];
        if (!entry) return null;
        // Looked up by type without a fallback: a new transaction type needs its look in that
        // table, or the row fails to draw.
        const { icon: Icon, color } = TRANSACTION_TYPE_LOOKS[entry.type];
        return (
          <ListRow
            key={entry.id}
            icon={<Icon aria-hidden size={18} className={`shrink-0 ${color}`} />}
            title={[t(`transactions.type.${entry.type}`), txTicker(entry)]
              .filter(Boolean)
              .join(" · ")}
            value={<Amount entry={entry} format={format} />}
            detail={`${formatDate(entry.date.slice(0, 10))} · ${labelOf(entry.accountId)}`}
            valueDetail={txSignedQuantity(entry) && <Quantity value={txSignedQuantity(entry)} />}
            onOpen={() => onOpen(entry)}
          />
        );
      })}
      {after > 0 && <li aria-hidden style={{ height: after }} />}
    </RowList>
  );
}

function EntryType({ entry }: { entry: Transaction }) {
  const { t } = useTranslation();
  const { icon: Icon, color } = TRANSACTION_TYPE_LOOKS[entry.type];
  // Not every entry has an order type; without one the badge is left out.
  const orderType = txOrderType(entry);
  return (
    <span className="flex items-center gap-2 whitespace-nowrap">
      <Icon aria-hidden size={16} className={`shrink-0 ${color}`} />
      {t(`transactions.type.${entry.type}`)}
      {orderType && (
        <Badge
          variant={orderType === "Limit" ? "blue" : "gray"}
          title={t("transactions.orderTypeTitle", { type: orderType })}
        >
          {orderType}
        </Badge>
      )}
    </span>
  );
}

function Quantity({ value }: { value: number | undefined }) {
  // Only a missing quantity becomes a dash; a zero is written as a number.
  if (value === undefined) return "—";
  return <span className={value < 0 ? "text-loss" : undefined}>{formatQuantity(value)}</span>;
}

/**
 * A gain of 12 gets the gain colour and a plus written here; for a loss of 12 nothing is added, as
 * the formatted number brings its own minus.
 */
function Amount({ entry, format }: { entry: Transaction; format: DisplayCurrency["format"] }) {
  const amountEur = txAmount(entry);
  // Leaves before the taxes are looked up, so an amount of zero carries neither tooltip nor
  // asterisk.
  if (amountEur === 0) return "—";
  // When there is a text, it becomes the tooltip and an asterisk hints at it. The asterisk is
  // hidden from screen readers, which would read it out as part of the amount.
  const taxes = dividendTaxTooltip(entry, "transactions");
  return (
    <span title={taxes} className={mergeClassNames(amountEur > 0 ? "text-gain" : "text-loss")}>
      {amountEur > 0 && "+"}
      {format(amountEur)}
      {taxes && <span aria-hidden>*</span>}
    </span>
  );
}
