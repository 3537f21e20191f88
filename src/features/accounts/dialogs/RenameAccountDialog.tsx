/*
 * Edits an account's name, type, owner, broker, tax rate and opening day. A snapshot taken on
 * opening fills the fields and later serves as the base for comparison, so that the store receives
 * changes and not the whole account. The store can refuse an edit, and the refusal says what it is
 * about, which decides where its message appears. Exceptions while saving go to an alert instead,
 * and the dialog stays open in both cases.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import {
  type Account,
  type AccountType,
  DEFAULT_TITULAIRE_ID,
} from "../../../core/accounts/records";
import {
  ACCOUNT_TYPE_I18N_KEYS,
  accountOwnerId,
  openingDayOf,
  plainBrokerName,
} from "../../../core/accounts/rules";
import { changedFields } from "../../../core/format/changedFields";
import { amountToText, parseAmount } from "../../../core/format/parseAmount";
import type { AccountChanges, AccountRefusal } from "../../../core/portfolio/accounts/editAccount";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { alertSaveFailure } from "../../../core/requests/saveFailure";
import { AmountInput } from "../../../ui/AmountInput";
import { DialogFrame } from "../../../ui/DialogFrame";
import { Field, TextInput } from "../../../ui/Field";
import { Notice } from "../../../ui/Notice";
import { Select } from "../../../ui/Select";
import { useSubmitOnce } from "../../../ui/useSubmitOnce";
import { OwnerSelect } from "../../household/OwnerSelect";
import { isOpeningDayUsable, OpeningDayField } from "../OpeningDayField";

/**
 * The options of the type list, in the order shown. A type left out here can't be selected in this
 * dialog.
 */
const TYPES: AccountType[] = ["pea", "pea-pme", "cto", "av", "per", "pee", "metaux", "crypto"];

interface RenameAccountDialogProps {
  account: Account;
  open: boolean;
  onClose: () => void;
}

export function RenameAccountDialog({ open, ...props }: RenameAccountDialogProps) {
  // The key discards the typed values when another account is passed while the dialog is open;
  // without it, one account's edits could be saved to the other.
  return open ? <OpenDialog key={props.account.id} {...props} /> : null;
}

function OpenDialog({ account, onClose }: Omit<RenameAccountDialogProps, "open">) {
  const { t } = useTranslation();
  const titulaires = useStore(portfolioStore, (state) => state.titulaires);
  // State without a setter, so the snapshot stays fixed while the dialog is open, even if the
  // account changes in the store. Its keys must match those of typed in the submit callback,
  // because the two objects are compared.
  const [shown] = useState(() => ({
    label: account.label,
    type: account.type,
    ownerId: accountOwnerId(account, titulaires),
    broker: plainBrokerName(account.broker),
    taxRatePct: account.tauxImpositionMoyenPct,
    openedAt: openingDayOf(account) ?? "",
  }));
  const [label, setLabel] = useState(shown.label);
  const [type, setType] = useState(shown.type);
  const [broker, setBroker] = useState(shown.broker);
  // The rate is kept as text while it is edited, so half-typed input isn't reformatted; ratePct
  // below is its parsed form.
  const [taxRate, setTaxRate] = useState(() => amountToText(shown.taxRatePct));
  const [openedOn, setOpenedOn] = useState(shown.openedAt);
  const [ownerId, setOwnerId] = useState(shown.ownerId);
  const [refusal, setRefusal] = useState<AccountRefusal>();

  const typeName = (name: AccountType) => t(ACCOUNT_TYPE_I18N_KEYS[name]);
  // Three outcomes: undefined for a blank field, meaning no rate of one's own; null for text that
  // isn't an amount; otherwise the number.
  const ratePct = taxRate.trim() ? parseAmount(taxRate) : undefined;
  // Blank is allowed, and so are 0 and 100 themselves. "30" gives 30 and can be saved; "120" gives
  // 120, which disables saving and shows the range message. Unreadable text gives null, which
  // disables saving too but doesn't bring up that message.
  const isRateUsable =
    ratePct === undefined || (ratePct !== null && ratePct >= 0 && ratePct <= 100);

  const { submit, busy } = useSubmitOnce(async () => {
    setRefusal(undefined);
    // An untouched label is passed on exactly as it was, so an account stored without a name, or
    // with spaces around it, doesn't count as renamed. An edited one is trimmed, and if nothing
    // remains it takes the name of the selected type: clearing the field with "cto" selected saves
    // the translated name of "cto".
    const name = label === shown.label ? label : label.trim() || typeName(type);
    const typed = {
      label: name,
      type,
      ownerId,
      broker,
      taxRatePct: ratePct,
      openedAt: openedOn,
    };
    // Works on the snapshot and the typed values, not on the live account, so a field left alone
    // here isn't sent back with its old value.
    const changes = changedFields<AccountChanges>(shown, typed);
    try {
      // When there are no changes, the && stops before the store is called, edited is falsy, and
      // the dialog simply closes. Otherwise it closes only if the store answers ok.
      const edited = changes && (await portfolioStore.getState().editAccount(account.id, changes));
      if (!edited || edited.ok) onClose();
      else setRefusal(edited);
    } catch (error) {
      await alertSaveFailure(error);
    }
  });
  // Gives a field the error that concerns it and undefined to the rest. Refusals about "type" and
  // "owner" appear at their fields; one about "account" has no field and is shown in a notice at
  // the end of the form.
  const refusedFor = (subject: AccountRefusal["about"]) =>
    refusal?.about === subject ? refusal.error : undefined;

  return (
    <DialogFrame
      open
      onClose={onClose}
      title={t("dialogs.renameAccount.title")}
      description={t(
        titulaires.length > 1
          ? "dialogs.renameAccount.descriptionWithOwner"
          : "dialogs.renameAccount.description",
      )}
      submitLabel={t("dialogs.common.save")}
      submitDisabled={!isRateUsable || !isOpeningDayUsable(openedOn)}
      onSubmit={submit}
      busy={busy}
    >
      <div className="grid gap-4 sm:grid-cols-2">
        <Field
          label={t("dialogs.renameAccount.labelField")}
          hint={t("dialogs.renameAccount.labelHint")}
          className="sm:col-span-2"
        >
          <TextInput
            data-testid="account-label"
            value={label}
            placeholder={typeName(type)}
            onChange={({ target }) => setLabel(target.value)}
          />
        </Field>
        <Field label={t("dialogs.renameAccount.typeField")} error={refusedFor("type")}>
          <Select
            data-testid="account-type"
            value={type}
            onChange={({ target }) => {
              // The cast holds because the options come from TYPES. Changing the type or the owner
              // clears the refusal, as it may rest on the old combination; edits to other fields
              // leave it until the next submit.
              setType(target.value as AccountType);
              setRefusal(undefined);
            }}
          >
            {TYPES.map((option) => (
              <option key={option} value={option}>
                {typeName(option)}
              </option>
            ))}
          </Select>
        </Field>
        <Field
          label={t("dialogs.renameAccount.brokerField")}
          hint={t("dialogs.renameAccount.brokerHint")}
        >
          <TextInput
            data-testid="account-broker"
            value={broker}
            placeholder={t("dialogs.renameAccount.brokerPlaceholder")}
            onChange={({ target }) => setBroker(target.value)}
          />
        </Field>
        {type !== account.type && (
          <Notice tone="warning" withoutIcon className="sm:col-span-2">
            {t("dialogs.renameAccount.conversionWarning", {
              from: typeName(account.type),
              to: typeName(type),
            })}
          </Notice>
        )}
        <OpeningDayField
          testId="account-created"
          label={t("dialogs.renameAccount.openingDateField")}
          hint={t("dialogs.renameAccount.openingDateHint")}
          day={openedOn}
          onChange={setOpenedOn}
        />
        <Field
          label={t("dialogs.renameAccount.taxRateField")}
          hint={t("dialogs.renameAccount.taxRateHint")}
          error={!isRateUsable && ratePct !== null && t("dialogs.renameAccount.taxRateRefused")}
        >
          <AmountInput
            data-testid="account-tax-rate"
            unit="%"
            value={taxRate}
            placeholder={t("dialogs.renameAccount.taxRatePlaceholder")}
            onChange={setTaxRate}
          />
        </Field>
        <OwnerSelect
          label={t("dialogs.renameAccount.ownerField")}
          hint={t("dialogs.renameAccount.ownerHint")}
          error={refusedFor("owner")}
          value={ownerId}
          onChange={(newOwnerId) => {
            // No owner from the select means the default holder, so the state always has an id to
            // compare with the snapshot.
            setOwnerId(newOwnerId ?? DEFAULT_TITULAIRE_ID);
            setRefusal(undefined);
          }}
          className="sm:col-span-2"
        />
        {refusal?.about === "account" && (
          <Notice tone="error" className="sm:col-span-2">
            {refusal.error}
          </Notice>
        )}
      </div>
    </DialogFrame>
  );
}
