/*
 * Starts the application: it loads the stores, carries the settings over into theme, language,
 * number format and tax rates, and draws the routes inside one layout. The settings flow one way,
 * from portfolioStore through selectors into the hooks that App calls before it draws. Theme and
 * interface language wait for _settingsLoaded, while number format and tax rates follow whatever
 * the store holds. The remaining stores start only after the first two have settled and a paint
 * has passed.
 */
import { useEffect, useLayoutEffect } from "react";
import { useTranslation } from "react-i18next";
import { HashRouter, Navigate, Route, Routes } from "react-router";
import { useStore } from "zustand";
import { registerSecretsReader } from "../core/errors/errorJournal";
import { setFormatLocaleOverride } from "../core/format/locale";
import { transactionStore } from "../core/journal/transactionStore";
import { portfolioStore } from "../core/portfolio/portfolioStore";
import { fiscalRatesOf, setFiscalRates } from "../core/tax/fiscalRates";
import { SynthesePage } from "../features/overview/SynthesePage"; // most starts show it
import { switchLanguage } from "../i18n/i18n";
import { applyLanguage, normalizeLanguage } from "../i18n/language";
import { afterPaint } from "../ui/afterPaint";
import { DialogHost } from "../ui/dialogs/DialogHost";
import { lazyPage } from "../ui/lazy";
import { ToastHost } from "../ui/Toast";
import { useIsPrinting } from "../ui/useIsPrinting";
import { ErrorBoundary } from "./ErrorBoundary";
import { AppLayout } from "./layout/AppLayout";
import { PagesOfHoldings } from "./layout/PagesOfHoldings";
import { PwaUpdateToast } from "./pwa/PwaUpdateToast";
import { PendingFileHandler } from "./received/PendingFileHandler";
import { storeWithoutRuledFigures } from "./startup/ruledFigures";
import { applyThemeToDom, watchSystemTheme } from "./theme";

/**
 * The import stands inside a function, so the page's code is asked for when lazyPage calls it and
 * not when this module loads. The page is a named export, hence the mapping to default.
 */
const TransactionsPage = lazyPage(() =>
  import("../features/journal/page/TransactionsPage").then((module) => ({
    default: module.TransactionsPage,
  })),
);

const ComptesPage = lazyPage(() =>
  import("../features/accounts/list/ComptesPage").then((module) => ({
    default: module.ComptesPage,
  })),
);

const AccountDetailRoute = lazyPage(() =>
  import("../features/accounts/detail/AccountDetailRoute").then((module) => ({
    default: module.AccountDetailRoute,
  })),
);

/**
 * It comes from the same module as AccountDetailRoute, and the module loader hands both the same
 * instance, so going from the redirect to the account loads no second copy.
 */
const DefaultAccountRedirect = lazyPage(() =>
  import("../features/accounts/detail/AccountDetailRoute").then((module) => ({
    default: module.DefaultAccountRedirect,
  })),
);

const DecisionsPage = lazyPage(() =>
  import("../features/decisions/DecisionsPage").then((module) => ({
    default: module.DecisionsPage,
  })),
);

const ReconcilePage = lazyPage(() =>
  import("../features/reconciliation/ReconcilePage").then((module) => ({
    default: module.ReconcilePage,
  })),
);

const ProjectionPage = lazyPage(() =>
  import("../features/projection/page/ProjectionPage").then((module) => ({
    default: module.ProjectionPage,
  })),
);

const MarketsPage = lazyPage(() =>
  import("../features/markets/MarketsPage").then((module) => ({ default: module.MarketsPage })),
);

const ParametresPage = lazyPage(() =>
  import("./settings/ParametresPage").then((module) => ({ default: module.ParametresPage })),
);

const UserDocsPage = lazyPage(() =>
  import("../features/docs/manual/UserDocsPage").then((module) => ({
    default: module.UserDocsPage,
  })),
);

// A key that stands in an error text never reaches the journal of errors.
registerSecretsReader(() => {
  // The state is read at each call and not once at registration, so a key that the user enters
  // later is covered too.
  const { apiKeys, apiKeyAnthropic = "" } = portfolioStore.getState().settings;
  return [...Object.values(apiKeys), apiKeyAnthropic];
});

/**
 * The toasts, dialogs and the file handler stand beside the routes, so a change of page doesn't
 * unmount them, yet inside the router and the boundary. FORMER_PATHS is declared further down,
 * which works because it is read at rendering, when the whole module has been evaluated.
 */
export function App() {
  useStoreStart();
  useTheme();
  useInterfaceLanguage();
  useFormatLocale();
  useTaxRates();
  return (
    <ErrorBoundary>
      <HashRouter>
        <Routes>
          <Route element={<AppLayout />}>
            <Route index element={<RootRedirect />} />
            <Route path="/synthese" element={<SynthesePage />} />
            <Route element={<PagesOfHoldings />}>
              <Route path="/comptes" element={<ComptesPage />} />
              <Route path="/comptes/:id" element={<AccountDetailRoute />} />
              <Route path="/pea" element={<DefaultAccountRedirect type="pea" />} />
              <Route path="/cto" element={<DefaultAccountRedirect type="cto" />} />
              <Route path="/transactions" element={<TransactionsPage />} />
              <Route path="/projection" element={<ProjectionPage />} />
            </Route>
            <Route path="/comptes-courants/:id" element={<ReconcilePage />} />
            <Route path="/decisions" element={<DecisionsPage />} />
            <Route path="/marches" element={<MarketsPage />} />
            <Route path="/parametres" element={<ParametresPage />} />
            <Route path="/aide" element={<UserDocsPage />} />
            {FORMER_PATHS.map(([path, target]) => (
              <Route key={path} path={path} element={<Navigate to={target} replace />} />
            ))}
            <Route path="*" element={<RootRedirect />} />
          </Route>
        </Routes>
        <PwaUpdateToast />
        <DialogHost />
        <ToastHost />
        <PendingFileHandler />
      </HashRouter>
    </ErrorBoundary>
  );
}

/**
 * Serves both the bare root and any path that no route knows. The replace keeps the back button
 * from landing on the address that redirects.
 */
function RootRedirect() {
  return <Navigate to="/synthese" replace />;
}

/** Bookmarks may still name them. */
const FORMER_PATHS: [path: string, target: string][] = [
  ["/analyse-ia", "/decisions"],
  ["/secteurs", "/decisions"],
  ["/watchlist", "/decisions?tab=comparer&favoris=only"],
  ["/mes-favoris", "/decisions?tab=comparer&favoris=only"],
  ["/decouverte", "/decisions?tab=decouverte"],
];

function useStoreStart() {
  useEffect(() => {
    // Loading can outlast the component. If it is unmounted first, the flag keeps the conversion
    // and the later stores from starting with nobody left to stop them.
    let isMounted = true;
    // Does nothing until the stores have settled. The cleanup reads the variable when it runs, so
    // it calls the real stop function once there is one.
    let stopConverting = () => {};
    const stores = [portfolioStore, transactionStore];
    // allSettled and not all: when one store's init rejects, the start still goes on after the
    // other has finished.
    Promise.allSettled(stores.map((store) => store.getState().init())).then(() => {
      if (!isMounted) return;
      stopConverting = storeWithoutRuledFigures();
      void portfolioStore.getState().bootExitDemoIfPersisted();
      // The first figures don't need them.
      afterPaint(() => {
        void import("./startup/laterStores").then(({ startLaterStores }) => startLaterStores());
      });
    });
    return () => {
      isMounted = false;
      stopConverting();
    };
  }, []);
}

function useTheme() {
  // Each setting has a selector of its own, so a change elsewhere in the store doesn't draw App
  // again.
  const isLoaded = useStore(portfolioStore, (state) => state._settingsLoaded);
  const theme = useStore(portfolioStore, (state) => state.settings.themeMode);
  const accent = useStore(portfolioStore, (state) => state.settings.accentColor);
  const isPrinting = useIsPrinting();
  // A layout effect runs before the browser paints, so no frame shows the old theme. When printing
  // ends, isPrinting changes back and the user's theme is applied again.
  useLayoutEffect(() => {
    // Until then the look that the start page chose stays. Paper is white.
    if (isLoaded) applyThemeToDom(isPrinting ? "white" : theme, accent);
  }, [isLoaded, theme, accent, isPrinting]);
  // The watcher is set up once and gets functions, not values: each call reads the store, so it
  // sees the theme and accent of that moment.
  useEffect(() => {
    const settings = () => portfolioStore.getState().settings;
    watchSystemTheme(
      () => settings().themeMode,
      () => settings().accentColor,
    );
  }, []);
}

function useInterfaceLanguage() {
  const { i18n } = useTranslation();
  const isLoaded = useStore(portfolioStore, (state) => state._settingsLoaded);
  // Normalizing inside the selector means that two stored values with the same normalized language
  // count as no change, and the effect doesn't run again.
  const language = useStore(portfolioStore, (state) => normalizeLanguage(state.settings.langue));
  useEffect(() => {
    // Until the settings are known, the language of the last session stays.
    if (!isLoaded) return;
    applyLanguage(language);
    // When i18n already speaks the language, a resolved promise stands in for the switch, so both
    // cases go on in the same way. The demo accounts are relocalized only after the switch has
    // succeeded, with the new language in place.
    const isSpoken = i18n.language === language;
    const switched = isSpoken ? Promise.resolve() : switchLanguage(language);
    void switched.then(() => portfolioStore.getState().relocalizeDemoAccounts());
  }, [i18n, isLoaded, language]);
}

function useFormatLocale() {
  const locale = useStore(portfolioStore, (state) => state.settings.formatLocale);
  // Set while rendering: an effect would come after the figures were written.
  setFormatLocaleOverride(locale ?? null);
}

function useTaxRates() {
  const expertSettings = useStore(portfolioStore, (state) => state.settings.expertSettings);
  // Runs after the commit and before the paint, and again only when expertSettings is another
  // object.
  useLayoutEffect(() => setFiscalRates(fiscalRatesOf(expertSettings)), [expertSettings]);
}
