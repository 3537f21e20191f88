/*
 * Opens the lazily loaded export dialog for the account the store shows, and keeps the last one so
 * that closing only hides it.
 */
import { useState } from "react";
import { useStore } from "zustand";
import { lazy } from "../../ui/lazy";
import { closeTaxSummary, taxSummaryStore } from "../requests/openers";

const IfuExportDialog = lazy(() =>
  import("./IfuExportDialog").then((module) => ({ default: module.IfuExportDialog })),
);

/** Stays mounted after the first opening, so that an account's dialog keeps its choices. */
export function TaxSummaryHost() {
  const shown = useStore(taxSummaryStore, (state) => state.shown);
  const [last, setLast] = useState(shown);
  // Setting state while rendering ends after one extra pass, since both are then equal.
  if (shown && shown !== last) setLast(shown);
  if (!last) return null;
  return (
    <IfuExportDialog
      key={last.accountId}
      open={shown !== null}
      defaultAccountId={last.accountId}
      onClose={closeTaxSummary}
    />
  );
}
