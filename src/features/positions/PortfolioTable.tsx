/*
 * Sorts the positions and hands them to a list on narrow screens or to a table on wider ones. Both
 * get the same lines, order and sort callback, so the order survives a change of layout. It is
 * kept in state and also saved under tableId.
 */
import { useEffect, useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import type { ValuedPosition } from "../../core/valuation/valuation";
import { Card } from "../../ui/Card";
import { useShowsRowsAsList } from "../../ui/useIsNarrowScreen";
import { PositionList } from "./PositionList";
import { PositionTable } from "./PositionTable";
import { loadTableSort, type PositionSortKey, saveTableSort, sortPositions } from "./tableSort";

interface PortfolioTableProps {
  positions: readonly ValuedPosition[];
  showSecteur?: boolean | undefined;
  /** Under which the order is remembered. */
  tableId?: string | undefined;
}

/** Lines that are held, and closed ones greyed. A click opens the line. */
export function PortfolioTable({ positions, showSecteur = false, tableId }: PortfolioTableProps) {
  const { t } = useTranslation();
  const isNarrow = useShowsRowsAsList();
  const [sort, setSort] = useState(() => loadTableSort(tableId));
  // The initial state is read only at mounting; this loads the right order when the same component
  // is given another tableId.
  useEffect(() => setSort(loadTableSort(tableId)), [tableId]);
  const sorted = useMemo(() => sortPositions(positions, sort), [positions, sort]);
  const sortBy = (key: PositionSortKey) => {
    // A new column starts descending; clicking it again gives ascending, and a third time
    // descending.
    const dir = sort.key === key && sort.dir === "desc" ? "asc" : "desc";
    setSort({ key, dir });
    saveTableSort(tableId, { key, dir });
  };
  const lines = { positions: sorted, sort, onSort: sortBy };
  return (
    <Card className="@container overflow-clip">
      {positions.length === 0 ? (
        <p className="p-4 text-center text-muted">{t("portfolioTable.noPositions")}</p>
      ) : isNarrow ? (
        <PositionList {...lines} />
      ) : (
        <PositionTable {...lines} showSecteur={showSecteur} />
      )}
    </Card>
  );
}
