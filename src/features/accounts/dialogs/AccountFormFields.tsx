/*
 * Shows the fields that suit what was chosen in the form: name, broker, currency and opening day
 * for an investment type, or name, amount and currency for something outside the portfolio.
 * Nothing is stored here: each field reads from the form and reports its edit through update,
 * which the parent merges. What was typed therefore survives a change of type or kind, even while
 * its field is hidden.
 */
import { useTranslation } from "react-i18next";
import type { AccountType } from "../../../core/accounts/records";
import { currentMonth, monthLabel } from "../../../core/format/calendar";
import { getFormatLocale } from "../../../core/format/locale";
import { CURRENCY_SYMBOLS } from "../../../core/reference/currencies";
import { isTaxedByAge } from "../../../core/tax/holdingPeriods";
import { isCashCategory } from "../../../core/wealth/categories";
import type { WealthCategory } from "../../../core/wealth/records";
import { AmountInput } from "../../../ui/AmountInput";
import { Field, TextInput } from "../../../ui/Field";
import { bold, RichText } from "../../../ui/RichText";
import { Select } from "../../../ui/Select";
import { CurrencyOptions } from "../../networth/WealthCurrencySelect";
import { OpeningDayField } from "../OpeningDayField";
import { type AccountForm, defaultLabelKey, eurOnlyReason, hasBroker } from "./accountForm";

interface FormProps {
  form: AccountForm;
  /**
   * Takes only the edited fields; the rest of the form must be kept by whoever implements it.
   */
  update: (change: Partial<AccountForm>) => void;
}

/** What can be said of the account once its kind is chosen. All of it may stay empty. */
export function AccountFormFields({ form, update }: FormProps) {
  const { t } = useTranslation();
  const { type, kind } = form;
  // A liability gets a hint in place of fields. Returning here also narrows kind to a
  // WealthCategory, which WealthFields below requires.
  if (kind === "liability") {
    return <p className="text-sm text-muted">{t("dialogs.createAccount.liabilityHint")}</p>;
  }
  // Before a choice there is nothing to fill in, and defaultLabelKey would have neither a type nor
  // a kind to build its key from.
  if (!type && !kind) return null;
  return (
    <div ref={bringIntoView} className="grid gap-4 border-t border-border pt-5 sm:grid-cols-2">
      <Field
        label={t("dialogs.createAccount.labelField")}
        hint={t("dialogs.createAccount.labelHint")}
        className="sm:col-span-2"
      >
        <TextInput
          data-testid="create-account-label"
          value={form.label}
          placeholder={t(defaultLabelKey(form))}
          onChange={({ target }) => update({ label: target.value })}
        />
      </Field>
      {type && <InvestmentFields type={type} form={form} update={update} />}
      {kind && <WealthFields category={kind} form={form} update={update} />}
    </div>
  );
}

/** On a phone the choices fill the dialog, and the fields would come unseen below them. */
function bringIntoView(fields: HTMLElement | null): void {
  // React calls a ref with the element on mount and with null on unmount, hence the first check;
  // the second covers environments without scrollIntoView, such as jsdom. Being a module-level
  // function, the ref keeps its identity between renders, so the scroll happens when the fields
  // appear and not at each keystroke. With "nearest", fields already in full view don't move.
  fields?.scrollIntoView?.({ block: "nearest" });
}

function InvestmentFields({ type, form, update }: FormProps & { type: AccountType }) {
  const { t } = useTranslation();
  // A reason replaces the currency field by a sentence that explains the fixed EUR. For "pea-pme"
  // it is "peaPme", which completes the translation key; for "cto" it is undefined, and the
  // currency can be chosen.
  const reason = eurOnlyReason(type);
  return (
    <>
      {hasBroker(type) && (
        <Field
          label={t("dialogs.createAccount.brokerField")}
          hint={t("dialogs.createAccount.brokerHint")}
        >
          <TextInput
            data-testid="create-account-broker"
            value={form.broker}
            placeholder={t("dialogs.createAccount.brokerPlaceholder")}
            onChange={({ target }) => update({ broker: target.value })}
          />
        </Field>
      )}
      {reason ? (
        <p className="self-center text-sm text-muted">
          <RichText
            i18nKey="dialogs.createAccount.eurForced"
            values={{ reason: t(`dialogs.createAccount.eurForcedReason.${reason}`) }}
            tags={{ 1: bold }}
          />
        </p>
      ) : (
        <CurrencyField form={form} update={update} hint={t("dialogs.createAccount.currencyHint")} />
      )}
      {isTaxedByAge(type) && (
        <OpeningDayField
          testId="create-account-opening-day"
          label={t("dialogs.createAccount.openingDateField")}
          hint={t("dialogs.renameAccount.openingDateHint")}
          day={form.openedOn}
          onChange={(openedOn) => update({ openedOn })}
        />
      )}
    </>
  );
}

function WealthFields({ category, form, update }: FormProps & { category: WealthCategory }) {
  const { t } = useTranslation();
  // Label first, hint second. The const assertions keep the keys as literal types in a fixed pair,
  // so the indexes 0 and 1 below are known to exist.
  const amountTexts = isCashCategory(category)
    ? ([
        "dialogs.createAccount.initialBalance",
        "dialogs.createAccount.initialBalanceHint",
      ] as const)
    : (["dialogs.createAccount.assetValue", "dialogs.createAccount.assetValueHint"] as const);
  // The amount is labelled with the current month, written in the user's format locale. Its unit
  // is the currency's symbol, or the bare code where the table has none. The text is passed on as
  // typed; readBalance turns it into a number later.
  return (
    <>
      <Field
        label={t(amountTexts[0], { month: monthLabel(currentMonth(), getFormatLocale()) })}
        hint={t(amountTexts[1])}
      >
        <AmountInput
          data-testid="create-account-balance"
          placeholder="0"
          unit={CURRENCY_SYMBOLS[form.currency] ?? form.currency}
          value={form.balanceText}
          onChange={(balanceText) => update({ balanceText })}
        />
      </Field>
      <CurrencyField form={form} update={update} />
    </>
  );
}

/**
 * Shared by both groups of fields. Only the investment side passes a hint.
 */
function CurrencyField({ form, update, hint }: FormProps & { hint?: string }) {
  const { t } = useTranslation();
  return (
    <Field label={t("dialogs.createAccount.currencyField")} hint={hint}>
      <Select
        data-testid="create-account-currency"
        value={form.currency}
        onChange={({ target }) => update({ currency: target.value })}
      >
        <CurrencyOptions />
      </Select>
    </Field>
  );
}
