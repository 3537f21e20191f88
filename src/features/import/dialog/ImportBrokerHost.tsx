import { lazy, Suspense } from "react";
import { useNavigate } from "react-router";
import { useStore } from "zustand";
import { brokerImportStore, closeBrokerImport } from "../../../core/requests/openers";

const ImportBrokerDialog = lazy(() =>
  import("./ImportBrokerDialog").then((module) => ({ default: module.ImportBrokerDialog })),
);

export function ImportBrokerHost() {
  const shown = useStore(brokerImportStore, (state) => state.shown);
  const navigate = useNavigate();
  if (!shown) return null;
  const { accountId, file, thenShowJournal = false } = shown;
  return (
    <Suspense>
      <ImportBrokerDialog
        defaultAccountId={accountId}
        receivedFile={file}
        onClose={closeBrokerImport}
        onImported={({ kind }) => {
          if (!thenShowJournal) return;
          closeBrokerImport();
          if (kind !== "transactions") return;
          navigate(accountId ? `/transactions?accountId=${accountId}` : "/transactions");
        }}
      />
    </Suspense>
  );
}
