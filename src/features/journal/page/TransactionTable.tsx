/*
 * Draws journal entries as a table with sortable headings, or as a list where the hook for narrow
 * layouts asks for it. TransactionTable chooses the view and adds the account names and the
 * display currency to its props. Both views draw only the rows that useVirtualRows names and fill
 * the place of the others with gaps. The order lies with the caller: entries are drawn as they
 * come, and a click on a heading only reports the next order through onSort.
 */
import { memo, type Ref } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import type { Account } from "../../../core/accounts/records";
import { formatDate } from "../../../core/format/dates";
import { ownValue } from "../../../core/format/ownValue";
import type { Transaction } from "../../../core/journal/records";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { quotedSymbols } from "../../../core/portfolio/securities/marketSymbols";
import { type DisplayCurrency, useDisplayCurrency } from "../../../core/valuation/hooks";
import { symbolOrIsin } from "../../../core/valuation/shownTicker";
import { SortableHeader, SortButton } from "../../../ui/SortableHeader";
import { Cell, ListRow, RowList, RowOpener, Table, TableHeader, TableRow } from "../../../ui/Table";
import { useShowsRowsAsList } from "../../../ui/useIsNarrowScreen";
import { TableGap, useVirtualRows } from "../../../ui/VirtualRows";
import { EntryAmount, EntryQuantity, EntryType } from "../EntryFigures";
import {
  txFee,
  txInstrumentName,
  txPriceLabel,
  txSignedQuantity,
  txTicker,
  txTypeKey,
} from "../entryCells";
import { type JournalSort, nextSort, type SortKey } from "../sortEntries";
import { TRANSACTION_TYPE_DISPLAY } from "../transactionTypes";

/**
 * The entries have to arrive in the order that sort describes. Here it only marks the active
 * heading and serves to find the next order.
 */
interface TransactionTableProps {
  entries: Transaction[];
  accounts: Account[];
  sort: JournalSort;
  onSort: (sort: JournalSort) => void;
  onOpen: (entry: Transaction) => void;
}

/** Where a figure has no room for a column of its own, it stands under its neighbour. */
const ROOMY = "@max-[44rem]:hidden";
/**
 * Counterpart of ROOMY: at the width where the one hides a column, the other shows the figure
 * below its neighbour. Both need the same limit, or a figure would appear twice or not at all. The
 * class names are written out in full because Tailwind finds them by reading the source text.
 */
const BELOW = "hidden text-muted @max-[44rem]:block";

/**
 * Both keys are looked up under "transactions."; titleKey gives the heading a tooltip. The class
 * goes to the heading only, not to the cells below it.
 */
interface Column {
  key: SortKey;
  labelKey: string;
  numeric?: true;
  titleKey?: string;
  className?: string;
}

/**
 * The cells of TransactionRow follow this order by hand. A column that is ROOMY here needs a ROOMY
 * cell there as well, or headings and cells would no longer line up in a narrow table. The gaps
 * take their number of columns from this list too.
 */
const COLUMNS: readonly Column[] = [
  { key: "date", labelKey: "thDate" },
  { key: "type", labelKey: "thType" },
  { key: "account", labelKey: "thAccount", className: ROOMY },
  { key: "ticker", labelKey: "thTitle" },
  { key: "quantity", labelKey: "thQuantity", numeric: true },
  { key: "price", labelKey: "thPrice", numeric: true, className: ROOMY },
  { key: "fee", labelKey: "thFee", numeric: true, titleKey: "thFeeTitle", className: ROOMY },
  { key: "amount", labelKey: "thAmount", numeric: true },
];

export function TransactionTable(props: TransactionTableProps) {
  // Maps ids to labels once for each render, so that a row needn't search the accounts. An id
  // without an account is shown as it stands.
  const labels = new Map(props.accounts.map((account) => [account.id, account.label]));
  const currency = useDisplayCurrency();
  // Changing between table and list mounts the other view anew. The chosen order survives this
  // because the caller holds it.
  const List = useShowsRowsAsList() ? EntryList : EntryTable;
  return <List {...props} {...currency} labelOf={(id) => labels.get(id) ?? id} />;
}

interface EntriesProps extends TransactionTableProps, DisplayCurrency {
  labelOf: (accountId: string) => string;
}

function EntryTable(props: EntriesProps) {
  const { entries, sort, onSort, onOpen, labelOf, heading } = props;
  const { t } = useTranslation();
  // The two gaps have the heights before and after, so the body keeps the size of the full list
  // while only some rows exist. Each row gets measure as its ref along with its data-index, and
  // the two belong together.
  const { list, rows, before, after, measure } = useVirtualRows<HTMLTableSectionElement>({
    count: entries.length,
    estimate: 57,
    spare: 4,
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
            {heading(t(`transactions.${labelKey}`))}
          </SortableHeader>
        ))}
      </TableHeader>
      <tbody ref={list}>
        <TableGap height={before} columns={COLUMNS.length} />
        {rows.map(({ index }) => {
          // An index that has no entry draws nothing, so the row below can rely on having one.
          const entry = entries[index];
          if (!entry) return null;
          return (
            <TransactionRow
              key={entry.id}
              ref={measure}
              data-index={index}
              entry={entry}
              accountLabel={labelOf(entry.accountId)}
              onOpen={onOpen}
            />
          );
        })}
        <TableGap height={after} columns={COLUMNS.length} />
      </tbody>
    </Table>
  );
}

/**
 * Memo compares these props one by one, so each has to stay the same while a row is unchanged.
 * This is why a row gets the finished label and not labelOf, which is a new function at each
 * render. It is also why the caller should pass the same onOpen each time.
 */
interface TransactionRowProps {
  entry: Transaction;
  accountLabel: string;
  onOpen: (entry: Transaction) => void;
  ref: Ref<HTMLTableRowElement>;
  "data-index": number;
}

/** Scrolling draws the table again, and leaves the rows alone. */
const TransactionRow = memo(function TransactionRow(props: TransactionRowProps) {
  // What is left in place, the ref and data-index, goes straight to the table row. A prop added
  // later has to be taken out here, or it would end up there as well.
  const { entry, accountLabel, onOpen, ...place } = props;
  const { t } = useTranslation();
  // Read inside the row, because the table's own redraw doesn't reach a row that memo holds back.
  const { format } = useDisplayCurrency();
  const ticker = txTicker(entry);
  const name = txInstrumentName(entry);
  // The selector narrows the store down to the symbol for this entry's ticker, so a row needn't be
  // drawn again for each change in the store.
  const marketSymbol = useStore(portfolioStore, ({ marketSymbols, priceSymbols }) =>
    ownValue(quotedSymbols(marketSymbols, priceSymbols), ticker ?? ""),
  );
  // Decides what the security's cell shows. With a symbol, it stands above the name. With a name
  // but no symbol, the name stands alone; without either, the ticker is shown, or a dash if that
  // is missing too.
  const symbol = ticker && symbolOrIsin({ ticker, marketSymbol });
  // The label, price and fee are each drawn twice, once in a column of their own and once below a
  // neighbour, and the classes let only one of them be seen. A fee that is 0 or missing gives a
  // dash in its column and no line below the amount.
  return (
    <TableRow {...place} title={t("transactions.rowEditTitle")} onOpen={() => onOpen(entry)}>
      <Cell className="whitespace-nowrap">
        <RowOpener onClick={() => onOpen(entry)}>{formatDate(entry.date.slice(0, 10))}</RowOpener>
        <span className={`max-w-20 truncate ${BELOW}`}>{accountLabel}</span>
      </Cell>
      <Cell>
        <EntryType entry={entry} />
      </Cell>
      <Cell className={`max-w-40 truncate @max-5xl:max-w-20 ${ROOMY}`}>{accountLabel}</Cell>
      <Cell className="max-w-48 @max-5xl:max-w-28 @max-lg:max-w-20">
        {name && !symbol ? (
          <p className="truncate">{name}</p>
        ) : (
          <>
            <p className="truncate font-mono">{symbol || ticker || "—"}</p>
            <p className="truncate text-sm text-muted">{name}</p>
          </>
        )}
      </Cell>
      <Cell numeric>
        <EntryQuantity entry={entry} />
        <span className={BELOW}>{txPriceLabel(entry)}</span>
      </Cell>
      <Cell numeric className={ROOMY}>
        {txPriceLabel(entry) ?? "—"}
      </Cell>
      <Cell numeric className={ROOMY}>
        {txFee(entry) ? format(txFee(entry) ?? 0) : "—"}
      </Cell>
      <Cell numeric>
        <EntryAmount entry={entry} />
        {!!txFee(entry) && (
          <span className={BELOW} title={t("transactions.thFeeTitle")}>
            {t("transactions.type.FEE")} {format(txFee(entry) ?? 0)}
          </span>
        )}
      </Cell>
    </TableRow>
  );
});

/**
 * The few orders that get a button above the list. Filtering keeps the sequence and labels of
 * COLUMNS, so a change there shows up here too.
 */
const PHONE_ORDERS = COLUMNS.filter(({ key }) => ["date", "ticker", "amount"].includes(key));

/** On a phone: what happened and its amount, then the day and the account. */
function EntryList({ entries, sort, onSort, onOpen, labelOf, heading }: EntriesProps) {
  const { t } = useTranslation();
  // Unlike the table, the list doesn't ask for measure, so its rows carry neither a ref nor an
  // index.
  const { list, rows, before, after } = useVirtualRows<HTMLUListElement>({
    count: entries.length,
    estimate: 57,
  });
  // With a single entry there is nothing to sort, so the buttons are left out. The gaps are list
  // items because a list may hold no other elements directly, and they are hidden from screen
  // readers.
  return (
    <>
      {entries.length > 1 && (
        <div className="flex flex-wrap justify-between border-b border-border px-1">
          {PHONE_ORDERS.map(({ key, labelKey }) => (
            <div key={key}>
              <SortButton
                active={sort.key === key}
                dir={sort.dir}
                onClick={() => onSort(nextSort(sort, key))}
              >
                {heading(t(`transactions.${labelKey}`))}
              </SortButton>
            </div>
          ))}
        </div>
      )}
      <RowList ref={list}>
        {before > 0 && <li aria-hidden style={{ height: before }} />}
        {rows.map(({ index }) => {
          // As in the table, an index without an entry is passed over.
          const entry = entries[index];
          if (!entry) return null;
          const { icon: Icon, color } = TRANSACTION_TYPE_DISPLAY[entry.type];
          // Title and detail are put together from the parts that exist. Filtering before joining
          // keeps a missing part from leaving a lone separator: an entry that isn't an opening one
          // reads day · account.
          return (
            <ListRow
              key={entry.id}
              icon={<Icon aria-hidden size={18} className={`shrink-0 ${color}`} />}
              title={[t(txTypeKey(entry)), txInstrumentName(entry) || txTicker(entry)]
                .filter(Boolean)
                .join(" · ")}
              value={<EntryAmount entry={entry} />}
              detail={[
                formatDate(entry.date.slice(0, 10)),
                entry.opening && t("transactions.opening"),
                labelOf(entry.accountId),
              ]
                .filter(Boolean)
                .join(" · ")}
              valueDetail={txSignedQuantity(entry) && <EntryQuantity entry={entry} />}
              onOpen={() => onOpen(entry)}
            />
          );
        })}
        {after > 0 && <li aria-hidden style={{ height: after }} />}
      </RowList>
    </>
  );
}
