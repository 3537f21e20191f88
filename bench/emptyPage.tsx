/*
 * Renders one card with a constant amount, through the same router, translation, store and dialog
 * libraries that a full page would load. bench/start.ts swaps it in for the real entry script to
 * get a baseline. Translations are awaited before the first render, so the card never starts
 * without its texts.
 */
import "../src/styles/index.css";
import i18next from "i18next";
import { createRoot } from "react-dom/client";
import { initReactI18next, useTranslation } from "react-i18next";
import { HashRouter, Route, Routes } from "react-router";
import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import { DialogHost } from "../src/ui/dialogs/DialogHost";
import { KpiCard } from "../src/ui/KpiCard";
import { ToastHost } from "../src/ui/Toast";

/** The toolkit alone, showing one figure: libraries, kit and the hosts of every page. */
const store = createStore(() => ({ amountEur: 0 }));

function EmptyPage() {
  const { t } = useTranslation();
  const amountEur = useStore(store, (state) => state.amountEur);
  // The value reads "0 €" inside `main`, which fits the pattern of a digit and a euro sign that
  // bench/start.ts watches for.
  return (
    <main>
      <KpiCard label={t("title")} value={t("amount", { amountEur })} />
    </main>
  );
}

await i18next.use(initReactI18next).init({
  lng: "fr",
  resources: { fr: { translation: { title: "Total", amount: "{{amountEur}} €" } } },
});
const root = document.getElementById("root");
if (root) {
  createRoot(root).render(
    <HashRouter>
      <Routes>
        <Route path="*" element={<EmptyPage />} />
      </Routes>
      <DialogHost />
      <ToastHost />
    </HashRouter>,
  );
}
void navigator.serviceWorker.register("./sw.js"); // its next visit comes from the worker too
