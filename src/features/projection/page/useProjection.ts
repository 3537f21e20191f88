/*
 * Gathers the page's state and derives everything shown from it, in one chain: positions and
 * perimeter give the capital, the capital with the assumptions and dividends gives the engine's
 * inputs, and the run on these gives the yearly net worth. Each costly step is memoised on the one
 * before, so a change recomputes only what follows from it. The choices live in a reducer, except
 * the perimeter, which has its own state and is also kept in the portfolio's settings. What
 * changes the perimeter must therefore go through choosePerimeter and not through the reducer
 * alone.
 */
import { useDeferredValue, useEffect, useMemo, useReducer, useState } from "react";
import { useStore } from "zustand";
import { ALL_TITULAIRES } from "../../../core/accounts/records";
import { titulaireDisplayName } from "../../../core/accounts/rules";
import { entriesOf } from "../../../core/journal/engine";
import { useFundamentals } from "../../../core/market/fundamentals";
import { openPositionsOfActiveAccounts } from "../../../core/portfolio/accounts/derivedAccounts";
import { useJournal } from "../../../core/portfolio/journal";
import { keepSettings } from "../../../core/portfolio/keepSettings";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import {
  useScopedAccounts,
  useScopedLiabilities,
  useScopedPositions,
  useScopedWealthItems,
} from "../../../core/valuation/hooks";
import { i18n } from "../../../i18n/i18n";
import { computePortfolioDgr, DEFAULT_DGR } from "../../income/dividendGrowth";
import { computePadi } from "../../income/dividends";
import {
  type CapitalBrick,
  type PerimeterOverrides,
  projectionCapitalFromTotal,
  toggleBrickOverride,
} from "../engine/perimeter";
import { runProjection } from "../engine/projection";
import { projectionScenariosStore } from "../scenariosStore";
import { useCapitalPerimeter } from "../useCapitalPerimeter";
import { netWorthByYear, projectionInputs, withoutDividends } from "./figures";
import { initialState, type ProjectionState, reduceProjection } from "./state";

function useHolderLabel(): string | undefined {
  const titulaires = useStore(portfolioStore, (state) => state.titulaires);
  const activeId = useStore(portfolioStore, (state) => state.activeTitulaireId);
  // With a single holder there is nobody to tell apart, so no label is given.
  if (titulaires.length < 2) return undefined;
  if (activeId === ALL_TITULAIRES) return i18n.t("projection.hints.wholeHousehold");
  const active = titulaires.find(({ id }) => id === activeId);
  return active && titulaireDisplayName(active);
}

/** What the portfolio pays today, and how fast that grows. */
function useDividendsOf(positions: ReturnType<typeof useScopedPositions>) {
  const tickers = useMemo(() => [...new Set(positions.map(({ ticker }) => ticker))], [positions]);
  const { data } = useFundamentals(tickers);
  const fxRates = useStore(portfolioStore, (state) => state.fxRates);
  const journal = useJournal();
  return useMemo(() => {
    // Until exchange rates are there the income counts as 0 and the growth takes its default, so
    // the projection can still run.
    if (!fxRates) return { income: 0, growth: DEFAULT_DGR };
    const padi = computePadi(positions, data, fxRates);
    const { dgr } = computePortfolioDgr(padi, entriesOf(journal));
    return { income: Math.round(padi.totalEur), growth: dgr };
  }, [positions, data, fxRates, journal]);
}

/** The page's one record of choices, and all that follows from it. */
export function useProjection() {
  const scopedPositions = useScopedPositions();
  const accounts = useScopedAccounts();
  const wealthItems = useScopedWealthItems();
  const liabilities = useScopedLiabilities();
  const fxRates = useStore(portfolioStore, (state) => state.fxRates);
  const holderId = useStore(portfolioStore, (state) => state.activeTitulaireId);
  const saved = useStore(portfolioStore, (state) => state.settings.projectionPerimetre);
  const positions = useMemo(
    () => openPositionsOfActiveAccounts(scopedPositions, accounts),
    [scopedPositions, accounts],
  );

  const [chosenPerimeter, setChosenPerimeter] = useState<PerimeterOverrides | null>(null);
  // A choice made on this page comes first, then the saved setting, then no overrides at all.
  const overrides = useMemo(() => chosenPerimeter ?? saved ?? {}, [chosenPerimeter, saved]);
  const perimeter = useCapitalPerimeter(positions, accounts, overrides);
  const capitalOfPerimeter = projectionCapitalFromTotal(perimeter.includedEur);
  // initialState runs on the first render only. The proposed withdrawal comes from the capital of
  // that moment and does not follow later changes of the perimeter.
  const [kept, dispatch] = useReducer(reduceProjection, capitalOfPerimeter, initialState);
  // The overrides in use replace the reducer's copy, so a scenario saved from this state holds the
  // perimeter that the capital was computed with.
  const state = useMemo(
    (): ProjectionState => ({ ...kept, perimetreOverrides: overrides }),
    [kept, overrides],
  );
  const change = (changes: Partial<ProjectionState>) => dispatch({ type: "change", changes });

  const [seenHolder, setSeenHolder] = useState(holderId);
  // Set during the render, not in an effect, so React renders again before showing the former
  // holder's capital. The comparison keeps this from looping.
  if (seenHolder !== holderId) {
    setSeenHolder(holderId);
    change({ capitalOverride: null }); // another holder has another capital
  }

  // The page follows the local state at once; saving the setting is not awaited.
  function choosePerimeter(next: PerimeterOverrides): void {
    setChosenPerimeter(next);
    void keepSettings({ projectionPerimetre: { ...next } });
  }

  // A capital of 0 entered by hand is kept, since only null falls back to the perimeter. The two
  // dividend values below follow the same rule.
  const capital = state.capitalOverride ?? capitalOfPerimeter;
  const computed = useDividendsOf(positions);
  const dividends = useMemo(
    () => ({
      income: state.padiManuel ?? computed.income,
      growth: state.dgrManuel ?? computed.growth,
    }),
    [state.padiManuel, state.dgrManuel, computed],
  );
  const inputs = useMemo(
    () => projectionInputs(state, capital, dividends),
    [state, capital, dividends],
  );
  const result = useMemo(() => runProjection(inputs), [inputs]);
  const { bricks } = perimeter;
  const netWorth = useMemo(() => {
    // An item whose brick is included is part of the capital already and would count twice. A home
    // of 200,000 is thus added here only while its brick is left out.
    const included = new Set(bricks.filter(({ inclus }) => inclus).map(({ id }) => id));
    const outside = wealthItems.filter(({ id }) => !included.has(id));
    return netWorthByYear(result, { wealthItems: outside, liabilities, fxRates });
  }, [result, bricks, wealthItems, liabilities, fxRates]);

  useEffect(() => {
    void projectionScenariosStore.getState().init();
  }, []);

  return {
    state,
    change,
    dispatch,
    positions,
    accounts,
    fxRates,
    perimeter,
    capital,
    computed,
    dividends,
    inputs,
    result,
    netWorth,
    /** The simulation follows a slider when the page has time for it. */
    inputsAtRest: useDeferredValue(inputs),
    plain: useMemo(() => withoutDividends(inputs), [inputs]),
    holderLabel: useHolderLabel(),
    toggleBrick: (brick: CapitalBrick) => {
      // Toggled from the overrides in use, saved ones included. The manual capital is then
      // cleared, as it would hide the effect of the toggle.
      choosePerimeter(toggleBrickOverride(overrides, brick));
      change({ capitalOverride: null });
    },
    loadScenarioIntoForm: (id: string | null) => {
      const scenario = projectionScenariosStore.getState().getScenario(id ?? "");
      // With no such scenario only the selection is cleared; the assumptions and the perimeter
      // stay as they are.
      if (!scenario) return change({ scenarioId: null });
      // The reducer's load does not reach the perimeter in use, so it is set here too. This also
      // makes it the saved setting; a scenario without overrides resets it to none.
      choosePerimeter(scenario.perimetreOverrides ?? {});
      dispatch({ type: "load", scenario });
    },
  };
}

/**
 * Follows what the hook returns, so a field removed there shows up as a type error in code that
 * reads it through this type.
 */
export type Projection = ReturnType<typeof useProjection>;
