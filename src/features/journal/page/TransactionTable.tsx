import { useTranslation } from "react-i18next";
import type { Account } from "../../../core/accounts/records";
import { formatDate } from "../../../core/format/dates";
import type { Transaction } from "../../../core/journal/records";
import { type DisplayCurrency, useDisplayCurrency } from "../../../core/valuation/hooks";
import { SortableHeader } from "../../../ui/SortableHeader";
import { Cell, ListRow, RowList, RowOpener, Table, TableHeader, TableRow } from "../../../ui/Table";
import { useIsNarrowScreen } from "../../../ui/useIsNarrowScreen";
import { TableGap, useVirtualRows } from "../../../ui/VirtualRows";
import { EntryAmount, EntryQuantity, EntryType } from "../EntryFigures";
import { txFee, txInstrumentName, txPriceLabel, txSignedQuantity, txTicker } from "../entryCells";
import { type JournalSort, nextSort, type SortKey } from "../sortEntries";
import { TRANSACTION_TYPE_LOOKS } from "../transactionTypes";

interface TransactionTableProps {
  entries: Transaction[];
  accounts: Account[];
  sort: JournalSort;
  onSort: (sort: JournalSort) => void;
  onOpen: (entry: Transaction) => void;
}

/** What gives way first when the table has little room. */
const ROOMY = "@max-5xl:hidden";
const MIDDLING = "@max-3xl:hidden";

interface Column {
  key: SortKey;
  labelKey: string;
  numeric?: true;
  titleKey?: string;
  className?: string;
}

const COLUMNS: readonly Column[] = [
  { key: "date", labelKey: "thDate" },
  { key: "type", labelKey: "thType" },
  { key: "account", labelKey: "thAccount", className: MIDDLING },
  { key: "ticker", labelKey: "thTitle" },
  { key: "quantity", labelKey: "thQuantity", numeric: true, className: MIDDLING },
  { key: "price", labelKey: "thPrice", numeric: true, className: ROOMY },
  { key: "fee", labelKey: "thFee", numeric: true, titleKey: "thFeeTitle", className: ROOMY },
  { key: "amount", labelKey: "thAmount", numeric: true },
];

export function TransactionTable(props: TransactionTableProps) {
  const labels = new Map(props.accounts.map((account) => [account.id, account.label]));
  const { format } = useDisplayCurrency();
  const List = useIsNarrowScreen() ? EntryList : EntryTable;
  return <List {...props} labelOf={(id) => labels.get(id) ?? id} format={format} />;
}

interface EntriesProps extends TransactionTableProps {
  labelOf: (accountId: string) => string;
  format: DisplayCurrency["format"];
}

function EntryTable({ entries, sort, onSort, onOpen, labelOf, format }: EntriesProps) {
  const { t } = useTranslation();
  const { list, rows, before, after, measure } = useVirtualRows<HTMLTableSectionElement>({
    count: entries.length,
    estimate: 57,
  });
  return (
    <Table>
      <TableHeader>
        {COLUMNS.map(({ key, labelKey, numeric, titleKey, className }) => (
          <SortableHeader
            key={key}
            active={sort.key === key}
            dir={sort.dir}
            align={numeric ? "right" : "left"}
            title={titleKey && t(`transactions.${titleKey}`)}
            className={className}
            onClick={() => onSort(nextSort(sort, key))}
          >
            {t(`transactions.${labelKey}`)}
          </SortableHeader>
        ))}
      </TableHeader>
      <tbody ref={list}>
        <TableGap height={before} columns={COLUMNS.length} />
        {rows.map(({ index }) => {
          const entry = entries[index];
          if (!entry) return null;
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
              <Cell className={`max-w-40 truncate ${MIDDLING}`}>{labelOf(entry.accountId)}</Cell>
              <Cell className="max-w-56 @max-3xl:max-w-32 @max-lg:max-w-24">
                <p className="font-mono">{txTicker(entry) ?? "—"}</p>
                <p className="truncate text-sm text-muted">{txInstrumentName(entry)}</p>
              </Cell>
              <Cell numeric className={MIDDLING}>
                <EntryQuantity entry={entry} />
              </Cell>
              <Cell numeric className={ROOMY}>
                {txPriceLabel(entry) ?? "—"}
              </Cell>
              <Cell numeric className={ROOMY}>
                {txFee(entry) ? format(txFee(entry) ?? 0) : "—"}
              </Cell>
              <Cell numeric>
                <EntryAmount entry={entry} />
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
function EntryList({ entries, onOpen, labelOf }: EntriesProps) {
  const { t } = useTranslation();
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
        const { icon: Icon, color } = TRANSACTION_TYPE_LOOKS[entry.type];
        return (
          <ListRow
            key={entry.id}
            icon={<Icon aria-hidden size={18} className={`shrink-0 ${color}`} />}
            title={[t(`transactions.type.${entry.type}`), txTicker(entry)]
              .filter(Boolean)
              .join(" · ")}
            value={<EntryAmount entry={entry} />}
            detail={`${formatDate(entry.date.slice(0, 10))} · ${labelOf(entry.accountId)}`}
            valueDetail={txSignedQuantity(entry) && <EntryQuantity entry={entry} />}
            onOpen={() => onOpen(entry)}
          />
        );
      })}
      {after > 0 && <li aria-hidden style={{ height: after }} />}
    </RowList>
  );
}
