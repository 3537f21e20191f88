/*
 * Holds the two dialogs that add a line to an account, and opens at most one of them. The parent
 * owns the adding value: null closes both, "manual" opens the dialog for lines valued by hand, and
 * any other type opens the dialog for quoted lines with that type chosen. Both save through the
 * same store action and for the same account.
 */
import { useNavigate } from "react-router";
import type { Account } from "../../../core/accounts/records";
import { envelopeOfAccountType } from "../../../core/accounts/rules";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { AddPositionDialog } from "../../positions/AddPositionDialog";
import type { AddedType } from "../../positions/addPositionForm";
import { ManualSupportDialog } from "../../positions/ManualSupportDialog";
import { accountKindOf, DEFAULT_ADDED_TYPES } from "../accountKinds";

/** What is being added: a quoted line of some type, or one that is valued by hand. */
export type Adding = AddedType | "manual" | null;

interface AddLineDialogsProps {
  account: Account;
  adding: Adding;
  onClose: () => void;
}

export function AddLineDialogs({ account, adding, onClose }: AddLineDialogsProps) {
  const navigate = useNavigate();
  const { addPosition } = portfolioStore.getState();
  // Spread into both dialogs, so that a line lands in the same account whichever way it is added.
  const target = { compte: envelopeOfAccountType(account.type), compteId: account.id };
  const isManual = adding === "manual";
  // While the dialog for quoted lines is closed or the manual one is open, its default type falls
  // back on the kind of account.
  return (
    <>
      <AddPositionDialog
        {...target}
        open={adding !== null && !isManual}
        defaultType={
          adding && !isManual ? adding : DEFAULT_ADDED_TYPES[accountKindOf(account.type)]
        }
        onAdd={addPosition}
        onClose={onClose}
        onSwitchToTransaction={() => {
          // Clears the parent's adding value before leaving, so that the dialog doesn't stay open
          // over the transactions page.
          onClose();
          navigate(`/transactions?accountId=${encodeURIComponent(account.id)}`);
        }}
      />
      <ManualSupportDialog
        {...target}
        open={isManual}
        accountCurrency={account.currency}
        onAdd={addPosition}
        onClose={onClose}
      />
    </>
  );
}
