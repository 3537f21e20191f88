import { useStore } from "zustand";
import { lazy } from "../../../ui/lazy";
import { closeNewAccount, newAccountStore } from "../../requests/openers";

const CreateAccountDialog = lazy(() =>
  import("./CreateAccountDialog").then((module) => ({ default: module.CreateAccountDialog })),
);

/** Draws the account that another room's dialog asks for, to put securities into it. */
export function CreateAccountHost() {
  const shown = useStore(newAccountStore, (state) => state.shown);
  if (!shown) return null;
  return (
    <CreateAccountDialog
      open
      investmentsOnly
      onClose={closeNewAccount}
      proposedType={shown.type}
      onCreated={shown.onCreated}
    />
  );
}
