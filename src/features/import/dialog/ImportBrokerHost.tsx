/*
 * Puts the import dialog on screen whenever the store holds a request for it, and loads its code
 * only then. If the request asks for the journal afterwards, a finished import closes the dialog,
 * reports in a toast and may navigate to the transactions.
 */
import { useTranslation } from "react-i18next";
import { useNavigate } from "react-router";
import { useStore } from "zustand";
import { lazy } from "../../../ui/lazy";
import { showToast } from "../../../ui/Toast";
import { untoldSharesText } from "../../journal/questions/untoldSharesText";
import { brokerImportStore, closeBrokerImport } from "../../requests/openers";
import { summaryOf } from "./finished";

/**
 * The dialog is a named export, so the loader hands it over as the default one.
 */
const ImportBrokerDialog = lazy(() =>
  import("./ImportBrokerDialog").then((module) => ({ default: module.ImportBrokerDialog })),
);

const TEXTS = "txDialogs.importBroker.done";

export function ImportBrokerHost() {
  const { t } = useTranslation();
  const shown = useStore(brokerImportStore, (state) => state.shown);
  const navigate = useNavigate();
  if (!shown) return null;
  const { accountId, file, thenShowJournal = false } = shown;
  return (
    <ImportBrokerDialog
      defaultAccountId={accountId}
      receivedFile={file}
      onClose={closeBrokerImport}
      onImported={(finished) => {
        // Without that wish the dialog stays open and shows its own summary.
        if (!thenShowJournal) return;
        closeBrokerImport();
        const { kind, preservedCount, accountIds, untold } = finished;
        // Either part is false when it has nothing to tell, and is filtered out before joining, so
        // no stray space remains.
        const kept = preservedCount > 0 && t(`${TEXTS}.preservedEdits`, { count: preservedCount });
        const missing = untold.length > 0 && untoldSharesText(untold);
        showToast({
          title: summaryOf(finished),
          body: [kept, missing].filter(Boolean).join(" "),
        });
        // An import of positions gives the toast but leaves the user on the current page.
        if (kind !== "transactions") return;
        const isOfOne = accountId && accountIds.length === 1; // not always the one he came from
        navigate(isOfOne ? `/transactions?accountId=${accountIds[0]}` : "/transactions");
      }}
    />
  );
}
