/*
 * Keeps the filters of the positions list and works out what passes them. Lines are first narrowed
 * to open or closed; that result feeds the lookup of fundamentals, the counts per profile and,
 * with the other filters, the final list. The caller gets both stages, plus a controls object with
 * the current choices and their setters for the filter bar. The memos form a chain, so a change of
 * sector leaves the tickers and the profile counts alone.
 */
import { useMemo, useState } from "react";
import { useStore } from "zustand";
import { type Fundamentals, useFundamentals } from "../../../core/market/fundamentals";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { resolveExpertSettings } from "../../../core/settings/expert";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import {
  applyPortfolioFilters,
  type ClosedFilter,
  type CompanyProfile,
} from "../../positions/filters";
import { classifyJunior } from "../../scoring/juniorClassification";

/** What the page lists of the account's lines, and how the user chooses it. */
export function usePositionFilters(lines: readonly ValuedPosition[]) {
  const [secteur, setSecteur] = useState<string>();
  const [devise, setDevise] = useState<string>();
  const [profil, setProfil] = useState<CompanyProfile>();
  // Closed lines stay out until the user asks for them; the other filters start unset.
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
  // Memoized so that useFundamentals receives the same array until the lines or the open/closed
  // choice change.
  const tickers = useMemo(() => linesByState.map(({ ticker }) => ticker), [linesByState]);
  const { data: fundamentalsByTicker, failed: unread } = useFundamentals(tickers);
  const expertSettings = useStore(portfolioStore, (state) => state.settings.expertSettings);
  // The fundamentals and the classifier travel together, so the list and the counts judge a
  // company by the same data and thresholds. Without the memo the function would be new at each
  // render and both memos below would run every time.
  const profiles = useMemo(() => {
    const { juniorThresholds } = resolveExpertSettings(expertSettings);
    return {
      fundamentalsByTicker,
      classifyJuniorFn: (line: ValuedPosition, known: Fundamentals | undefined) =>
        classifyJunior(line, known, juniorThresholds),
    };
  }, [fundamentalsByTicker, expertSettings]);

  const listedLines = useMemo(
    () => applyPortfolioFilters(linesByState, { secteur, devise, profil, ...profiles }),
    [linesByState, secteur, devise, profil, profiles],
  );
  // Counted without the chosen sector, currency or profile, so each number tells how many lines
  // that profile has among the open or closed ones, not how many remain in the list.
  const countsByProfile = useMemo(() => {
    const count = (profile: CompanyProfile) =>
      applyPortfolioFilters(linesByState, { profil: profile, ...profiles }).length;
    return { mature: count("mature"), junior: count("junior"), etf: count("etf") };
  }, [linesByState, profiles]);
  // Taken from all the lines, so both counts stay put when the open/closed choice changes: 10
  // lines with 3 closed give 7 open under any filter.
  const closedCount = lines.filter((line) => line.isClosed).length;
  return {
    linesByState,
    listedLines,
    fundamentalsByTicker,
    unread,
    controls: {
      positions: linesByState,
      filtreSecteur: secteur,
      onChangeSecteur: setSecteur,
      filtreDevise: devise,
      onChangeDevise: setDevise,
      filtreProfil: profil,
      onChangeProfil: setProfil,
      countsByProfile,
      closedFilter,
      onChangeClosedFilter: setClosedFilter,
      openCount: lines.length - closedCount,
      closedCount,
    },
  };
}
