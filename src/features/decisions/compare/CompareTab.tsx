/*
 * Holds the state of the comparison page and wires its parts together. The sources are filtered
 * and then sorted into rows, which go to a list or a table depending on the screen, while the
 * selected lines go to the side-by-side card below. Filters, sort and selection live here and are
 * lost when the page is left; the chosen columns come from the stored settings. The children keep
 * none of this themselves: they call back, the state changes, and new props flow down.
 */
import { Columns3, X } from "lucide-react";
import { useCallback, useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import { useNavigate } from "react-router";
import { useStore } from "zustand";
import { keepSettings } from "../../../core/portfolio/keepSettings";
import { positionKey } from "../../../core/portfolio/lines/lines";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { Button } from "../../../ui/Button";
import { Card } from "../../../ui/Card";
import { EmptyState } from "../../../ui/EmptyState";
import { Notice } from "../../../ui/Notice";
import { SearchInput } from "../../../ui/SearchInput";
import { useShowsRowsAsList } from "../../../ui/useIsNarrowScreen";
import { CompareColumnPicker } from "./CompareColumnPicker";
import { CHOSEN, CompareFilterChoices } from "./CompareFilterChoices";
import { CompareList } from "./CompareList";
import { CompareSideBySide } from "./CompareSideBySide";
import { CompareTable } from "./CompareTable";
import { type CompareSort, sortByColumn, visibleColumns } from "./columns";
import { type CompareFilters, compareRows } from "./rows";
import type { CompareData } from "./useCompareData";

const TEXTS = "compareTab";

interface CompareTabProps extends CompareData {
  /**
   * Read on the first render alone, as the initial value of the filter; a later change of this
   * prop has no effect.
   */
  startsWithFavorites: boolean;
}

const FIRST_SORT: CompareSort = { columnId: "valeurEUR", direction: "desc" };

/** Everything that is held or followed, in one table with the columns that the user has chosen. */
export function CompareTab(props: CompareTabProps) {
  const { sources, context, unread, startsWithFavorites } = props;
  const { t } = useTranslation();
  const isNarrow = useShowsRowsAsList();
  const { columns, changeColumns } = useCompareColumns();
  const { selectedKeys, select, clearSelection } = useSelection();
  const [isChoosingColumns, setIsChoosingColumns] = useState(false);
  const [sort, setSort] = useState(FIRST_SORT);
  const [filters, setFilters] = useState<CompareFilters>({
    query: "",
    favoritesOnly: startsWithFavorites,
  });

  // Kept between renders, so that opening the column picker or ticking a row doesn't filter and
  // sort everything again.
  const rows = useMemo(
    () => sortByColumn(compareRows(sources, filters), context, sort),
    [sources, filters, context, sort],
  );
  // Taken from the sources and not from the filtered rows, so a selected line stays in the
  // comparison when a filter hides it from the table. A key whose position no longer exists
  // matches nothing here, which is why the counts below use these lines and not the size of the
  // key set. Sorting them the same way gives both views one order.
  const selectedLines = useMemo(() => {
    const all = [...sources.positions, ...sources.nonHeldFavorites];
    const selected = all.filter((line) => selectedKeys.has(positionKey(line)));
    return sortByColumn(selected, context, sort);
  }, [sources, selectedKeys, context, sort]);

  // Resetting the filters changes two of them at once.
  const change = (changes: Partial<CompareFilters>) =>
    setFilters((current) => ({ ...current, ...changes }));
  // Another column starts with the largest first, and a further click on the same one turns it
  // round. From the first sort, clicking the value gives "asc", clicking it again "desc", and
  // clicking the name then gives the name in "desc".
  const sortBy = (columnId: string) => {
    const isReversed = sort.columnId === columnId && sort.direction === "desc";
    setSort({ columnId, direction: isReversed ? "asc" : "desc" });
  };

  // Must stay below the hooks: React needs the same hooks in the same order at each render, also
  // when the first position arrives or the last one goes.
  if (sources.positions.length === 0) return <NoPositions />;
  // Both take the same props, so the choice can be made here once.
  const List = isNarrow ? CompareList : CompareTable;
  return (
    <div className="space-y-4">
      <div className="flex flex-wrap items-center gap-2">
        <SearchInput
          value={filters.query}
          placeholder={t(`${TEXTS}.filterPlaceholder`)}
          onChange={(query) => change({ query })}
          className="flex-1 max-sm:basis-full sm:min-w-64"
        />
        <Button
          aria-expanded={isChoosingColumns}
          onClick={() => setIsChoosingColumns(!isChoosingColumns)}
          className={`max-sm:order-last ${isChoosingColumns ? CHOSEN : ""}`}
        >
          <Columns3 aria-hidden size={16} />
          {t(`${TEXTS}.columnsBtn`, { count: columns.length })}
        </Button>
        {selectedLines.length > 0 && (
          <Button variant="ghost" onClick={clearSelection} className="max-sm:order-last">
            <X aria-hidden size={16} />
            {t(`${TEXTS}.selectedCount`, { count: selectedLines.length })}
          </Button>
        )}
        <span aria-hidden className="basis-full max-sm:hidden" />
        <CompareFilterChoices filters={filters} sources={sources} onChange={change} />
      </div>
      {isChoosingColumns && (
        <CompareColumnPicker
          shown={columns}
          onChange={changeColumns}
          onClose={() => setIsChoosingColumns(false)}
        />
      )}
      {unread.length > 0 && (
        <Notice tone="warning">{t(`${TEXTS}.figuresMissing`, { count: unread.length })}</Notice>
      )}
      <Card className="overflow-clip">
        {rows.length > 0 ? (
          <List
            rows={rows}
            columns={columns}
            context={context}
            favorites={sources.favorites}
            selectedKeys={selectedKeys}
            onSelect={select}
            sort={sort}
            onSort={sortBy}
          />
        ) : (
          <p className="px-4 py-10 text-center text-muted">
            {filters.query.trim()
              ? t(`${TEXTS}.noMatch`, { query: filters.query })
              : t("portfolioTable.noPositions")}
          </p>
        )}
      </Card>
      {selectedLines.length > 0 && (
        <CompareSideBySide
          lines={selectedLines}
          columns={columns}
          context={context}
          onClose={clearSelection}
        />
      )}
      <p className="text-sm text-muted">{t(`${TEXTS}.footerHint`)}</p>
    </div>
  );
}

function NoPositions() {
  const { t } = useTranslation();
  const navigate = useNavigate();
  return (
    <EmptyState
      icon={<Columns3 size={32} />}
      title={t(`${TEXTS}.emptyPositions`)}
      action={
        <Button variant="primary" onClick={() => navigate("/comptes")}>
          {t("nav.comptes")}
        </Button>
      }
    />
  );
}

/**
 * The columns aren't copied into local state: they change when the stored setting does. The memo
 * returns the same array as long as the setting is the same, which the memoised rows of the list
 * depend on.
 */
function useCompareColumns() {
  const chosenIds = useStore(portfolioStore, (state) => state.settings.compareColumns);
  const columns = useMemo(() => visibleColumns(chosenIds), [chosenIds]);
  // The save isn't waited for, and its result is dropped.
  const changeColumns = (compareColumns: string[]) => void keepSettings({ compareColumns });
  return { columns, changeColumns };
}

/**
 * Remembers keys and not lines, so a selection still holds when the positions are valued anew and
 * their objects replaced.
 */
function useSelection() {
  const [selectedKeys, setSelectedKeys] = useState<ReadonlySet<string>>(new Set());
  // The function stays the same for the life of the page, so the memoised rows aren't redrawn
  // because of it. It therefore has to read the selection through the updater: the variable itself
  // would remain the empty set of the first render.
  const select = useCallback((keys: readonly string[], isSelected: boolean) => {
    setSelectedKeys((current) => {
      // A copy is needed because React skips the redraw when it gets the same set back. Adding a
      // key twice or removing an absent one is harmless, so "select all" may pass keys that are
      // already selected.
      const next = new Set(current);
      for (const key of keys) isSelected ? next.add(key) : next.delete(key);
      return next;
    });
  }, []);
  return { selectedKeys, select, clearSelection: () => setSelectedKeys(new Set()) };
}
