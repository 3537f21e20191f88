/*
 * Creates an investment account, creates a wealth item, or leads on to the dialog for a loan,
 * depending on what is chosen in one shared form. The choices and fields report partial changes to
 * update, which merges them and clears the last refusal. From that form each render derives the
 * values that are fit to save, so leftovers of an earlier choice don't reach the stores. On
 * submit, kind is looked at first: a liability opens CreditDialog, another kind goes to the wealth
 * store, and otherwise the portfolio store is asked, which may refuse.
 */
import { ArrowRight, Plus } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { useNavigate } from "react-router";
import { useStore } from "zustand";
import { ALL_TITULAIRES, DEFAULT_TITULAIRE_ID } from "../../../core/accounts/records";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { alertSaveFailure } from "../../../core/requests/saveFailure";
import { isTaxedByAge } from "../../../core/tax/holdingPeriods";
import { isCashCategory } from "../../../core/wealth/categories";
import { wealthStore } from "../../../core/wealth/wealthStore";
import { DialogFrame } from "../../../ui/DialogFrame";
import { Notice } from "../../../ui/Notice";
import { useSubmitOnce } from "../../../ui/useSubmitOnce";
import { OwnerSelect } from "../../household/OwnerSelect";
import { CreditDialog } from "../../networth/CreditDialog";
import { isOpeningDayUsable } from "../OpeningDayField";
import { AccountChoices } from "./AccountChoices";
import { AccountFormFields } from "./AccountFormFields";
import {
  type AccountForm,
  defaultLabelKey,
  EMPTY_ACCOUNT_FORM,
  eurOnlyReason,
  hasBroker,
  investmentAccountChoices,
  readBalance,
} from "./accountForm";

interface CreateAccountDialogProps {
  open: boolean;
  onClose: () => void;
  /** Given the id of a new investment account; anything else opens its own page. */
  onCreated?: ((accountId: string) => void) | undefined;
  /** Leaves out what can't hold securities. */
  investmentsOnly?: boolean | undefined;
}

/** Opens everything that the user can hold or owe. */
export function CreateAccountDialog({ open, ...props }: CreateAccountDialogProps) {
  const activeId = useStore(portfolioStore, (state) => state.activeTitulaireId);
  // The view of all holders isn't an owner, so the default holder stands in for it.
  const ownerId = activeId === ALL_TITULAIRES ? DEFAULT_TITULAIRE_ID : activeId;
  // Each opening, and each other holder, starts from an empty form.
  return open ? <OpenDialog key={ownerId} defaultOwnerId={ownerId} {...props} /> : null;
}

interface OpenDialogProps extends Omit<CreateAccountDialogProps, "open"> {
  defaultOwnerId: string;
}

function OpenDialog({
  defaultOwnerId,
  onClose,
  onCreated,
  investmentsOnly = false,
}: OpenDialogProps) {
  const { t, i18n } = useTranslation();
  const navigate = useNavigate();
  const accounts = useStore(portfolioStore, (state) => state.accounts);
  const titulaires = useStore(portfolioStore, (state) => state.titulaires);
  const [ownerId, setOwnerId] = useState(defaultOwnerId);
  // Kept as typed. The rest of the component reads form instead, where a type that the holder
  // can't have is taken out.
  const [typedForm, setForm] = useState<AccountForm>(EMPTY_ACCOUNT_FORM);
  const [refusal, setRefusal] = useState("");
  const [isCreditOpen, setIsCreditOpen] = useState(false);

  // Computed anew for the selected owner, since the limit on PEA types applies to each holder
  // separately.
  const investments = investmentAccountChoices(accounts, titulaires, ownerId, i18n.language);
  // Another holder may already have the account that was chosen for the first one.
  const isTaken = investments.some(({ type, disabled }) => disabled && type === typedForm.type);
  // If "pea" is chosen for one holder and the owner is switched to one who already has an active
  // PEA, type becomes undefined and the submit button is disabled. Switching back straight away
  // restores the choice, as typedForm still holds it.
  const form = isTaken ? { ...typedForm, type: undefined } : typedForm;
  const { type, kind } = form;
  // An empty text gives 0 and an unreadable one gives null, which disables submitting. For an
  // investment it is 0 whatever text was left from another kind, so a hidden field can't block the
  // button.
  const balance = readBalance(form);
  // A day typed for one type is ignored once the chosen type isn't taxed by age. Otherwise an
  // unusable day in a field no longer shown would keep the button disabled.
  const openedOn = type && isTaxedByAge(type) ? form.openedOn : "";
  // A name of spaces counts as none: the account then takes the translated name of its type or
  // category.
  const label = form.label.trim() || t(defaultLabelKey(form));
  // The records outside the portfolio leave the default holder unnamed.
  const itemOwner = ownerId === DEFAULT_TITULAIRE_ID ? undefined : ownerId;

  const update = (change: Partial<AccountForm>) => {
    // Merges into form rather than typedForm, so the first edit after a type was taken out makes
    // that removal permanent.
    setForm({ ...form, ...change });
    setRefusal("");
  };

  // Broker and currency are checked against the type once more, because the form may still hold
  // values from an earlier choice: a broker typed for "cto" isn't sent for "crypto".
  const createInvestment = async () => {
    if (!type) return;
    const result = await portfolioStore.getState().addAccount({
      type,
      label,
      broker: hasBroker(type) ? form.broker : undefined,
      currency: eurOnlyReason(type) ? "EUR" : form.currency,
      ownerId,
      openedOn,
    });
    // A refusal is an answer of the store and not an exception, so it is shown in the dialog,
    // which stays open with everything typed.
    if (!result.ok) {
      setRefusal(result.error);
      return;
    }
    onClose();
    onCreated?.(result.id);
  };
  const createWealthItem = async () => {
    // The button is already disabled for a null balance, and a liability takes another path; the
    // check narrows the types for the call below.
    if (!kind || kind === "liability" || balance === null) return;
    const item = await wealthStore.getState().addWealthItem({
      label,
      category: kind,
      value: balance,
      devise: form.currency,
      ...(itemOwner && { ownerId: itemOwner }),
    });
    onClose();
    // A cash item opens on its own page, which needs the id just returned; the others lead to the
    // list of accounts.
    navigate(isCashCategory(kind) ? `/comptes-courants/${item.id}` : "/comptes");
  };
  const { submit: submitCreateAccount, busy } = useSubmitOnce(async () => {
    setRefusal("");
    try {
      // Nothing is saved for a liability at this point. This dialog stays mounted but invisible
      // under the loan's dialog, which receives the same onClose and so ends both.
      if (kind === "liability") setIsCreditOpen(true);
      else await (kind ? createWealthItem() : createInvestment());
    } catch (error) {
      await alertSaveFailure(error);
    }
  });

  return (
    <>
      <DialogFrame
        open
        onClose={onClose}
        title={t("dialogs.createAccount.title")}
        description={!investmentsOnly && t("dialogs.createAccount.description")}
        onSubmit={submitCreateAccount}
        submitLabel={
          kind === "liability" ? (
            <>
              {t("dialogs.createAccount.continue")}
              <ArrowRight aria-hidden size={16} />
            </>
          ) : (
            <>
              <Plus aria-hidden size={16} />
              {t("dialogs.createAccount.submit")}
            </>
          )
        }
        submitDisabled={!(type || kind) || balance === null || !isOpeningDayUsable(openedOn)}
        busy={busy}
        // The loan's dialog takes its place until both close.
        className={isCreditOpen ? "invisible" : undefined}
      >
        <div className="space-y-5">
          <OwnerSelect
            label={t("dialogs.createAccount.ownerField")}
            hint={t("dialogs.createAccount.ownerFieldHint")}
            value={ownerId}
            onChange={(newOwnerId) => {
              // The select may report no owner, which stands for the default holder here. The
              // refusal is cleared because it was given for the previous owner.
              setOwnerId(newOwnerId ?? DEFAULT_TITULAIRE_ID);
              setRefusal("");
            }}
          />
          <AccountChoices
            investments={investments}
            investmentsOnly={investmentsOnly}
            form={form}
            onChoose={update}
          />
          <AccountFormFields form={form} update={update} />
          {refusal && <Notice tone="error">{refusal}</Notice>}
        </div>
      </DialogFrame>
      {isCreditOpen && <CreditDialog onClose={onClose} defaultOwnerId={itemOwner} />}
    </>
  );
}
