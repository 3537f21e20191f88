import { useMemo, useState } from "react";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { applyPortfolioFilters, type ClosedFilter } from "../positions/filters";

/** What the page lists of the account's lines, and how the user chooses it. */
export function usePositionFilters(lines: readonly ValuedPosition[]) {
  const [secteur, setSecteur] = useState<string>();
  const [devise, setDevise] = useState<string>();
  const [closedFilter, setClosedFilter] = useState<ClosedFilter>("open");

  /** Open or closed as asked; the charts of most accounts show these. */
  const linesByState = useMemo(
    () =>
      lines.filter(
        (line) =>
          closedFilter === "all" || (line.isClosed === true) === (closedFilter === "closed"),
      ),
    [lines, closedFilter],
  );
  const listedLines = useMemo(
    () => applyPortfolioFilters(linesByState, { secteur, devise }),
    [linesByState, secteur, devise],
  );
  const closedCount = lines.filter((line) => line.isClosed).length;
  return {
    linesByState,
    listedLines,
    controls: {
      positions: linesByState,
      filtreSecteur: secteur,
      onChangeSecteur: setSecteur,
      filtreDevise: devise,
      onChangeDevise: setDevise,
      closedFilter,
      onChangeClosedFilter: setClosedFilter,
      openCount: lines.length - closedCount,
      closedCount,
    },
  };
}
