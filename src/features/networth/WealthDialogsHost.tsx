/*
 * Mounts a dialog while its store holds something to show, and passes it the function that closes
 * it. The two stores are independent of each other, and each dialog's code is imported
 * dynamically.
 */
import { useStore } from "zustand";
import { lazy } from "../../ui/lazy";
import { closeLoan, closeWealthItem, loanStore, wealthItemStore } from "../requests/openers";

/**
 * The dialog is a named export, so it is handed to `lazy` as the `default` of a module object.
 */
const AssetDialog = lazy(() =>
  import("./AssetDialog").then((module) => ({ default: module.AssetDialog })),
);

const CreditDialog = lazy(() =>
  import("./CreditDialog").then((module) => ({ default: module.CreditDialog })),
);

/** Draws the account's and the loan's dialog for the monthly reconciliation. */
export function WealthDialogsHost() {
  const item = useStore(wealthItemStore, (state) => state.shown);
  const loan = useStore(loanStore, (state) => state.shown);
  return (
    <>
      {item && <AssetDialog existing={item} onClose={closeWealthItem} />}
      {loan && (
        <CreditDialog
          existing={loan.existing}
          defaultDebitedFromAccountId={loan.debitedFromAccountId}
          firstMonth={loan.month}
          onClose={closeLoan}
        />
      )}
    </>
  );
}
