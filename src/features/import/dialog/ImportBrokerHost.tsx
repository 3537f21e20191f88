import { useTranslation } from "react-i18next";
import { useNavigate } from "react-router";
import { useStore } from "zustand";
import { lazy } from "../../../ui/lazy";
import { showToast } from "../../../ui/Toast";
import { brokerImportStore, closeBrokerImport } from "../../requests/openers";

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
      onImported={({ kind, count, preservedCount }) => {
        if (!thenShowJournal) return;
        closeBrokerImport();
        const isJournal = kind === "transactions";
        showToast({
          title: t(`${TEXTS}.summary${isJournal ? "Transactions" : "Positions"}`, { count }),
          body: preservedCount > 0 && t(`${TEXTS}.preservedEdits`, { count: preservedCount }),
        });
        if (!isJournal) return;
        navigate(accountId ? `/transactions?accountId=${accountId}` : "/transactions");
      }}
    />
  );
}
