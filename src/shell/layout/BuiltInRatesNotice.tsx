/*
 * Warns when an amount on screen may rest on a built-in exchange rate. It collects the currencies
 * in use from settings, positions, wealth items and liabilities, and keeps those whose rate is
 * still built in.
 */
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { formatDate } from "../../core/format/dates";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { FX_SNAPSHOT, isBuiltInRate } from "../../core/reference/currencies";
import { usePositionsWithQuotes } from "../../core/valuation/hooks";
import { liabilitiesStore } from "../../core/wealth/liabilitiesStore";
import { wealthStore } from "../../core/wealth/wealthStore";
import { Notice } from "../../ui/Notice";

/** Amounts at a rate of last spring look like any others: this says so above them. */
export function BuiltInRatesNotice() {
  const { t } = useTranslation();
  const positions = usePositionsWithQuotes();
  const items = useStore(wealthStore, (state) => state.items);
  const liabilities = useStore(liabilitiesStore, (state) => state.liabilities);
  const displayed = useStore(portfolioStore, (state) => state.settings.deviseAffichage);
  const fxRates = useStore(portfolioStore, (state) => state.fxRates);
  const isAsking = useStore(
    portfolioStore,
    ({ loading, backgroundRefreshing }) => loading || backgroundRefreshing,
  );
  // A position can be held in one currency and quoted in another, and either needs a rate. The
  // display currency counts too, since amounts are shown in it.
  const inUse = [
    displayed,
    ...positions.flatMap(({ devise, coursActuelDevise }) => [devise, coursActuelDevise]),
    ...[...items, ...liabilities].map(({ devise }) => devise),
  ];
  // Ten positions in dollars name USD once. The filter returns a new array, so sorting it below
  // touches no store.
  const currencies = [...new Set(inUse)].filter((currency) => isBuiltInRate(currency, fxRates));
  // Silent during a refresh, whose answer may make the warning needless.
  if (currencies.length === 0 || isAsking) return null;
  return (
    <Notice tone="warning" className="mb-6" title={t("portfolio.builtInRates.title")}>
      {t("portfolio.builtInRates.body", {
        currencies: currencies.sort().join(", "),
        date: formatDate(FX_SNAPSHOT.timestamp),
      })}
    </Notice>
  );
}
