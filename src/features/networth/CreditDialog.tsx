/*
 * Creates or edits a loan, or links a loan already known to the account that pays it. One form
 * state feeds the fields, the limits of the sliders and the figures at the bottom, which are
 * recomputed from it at every render. The loan state tells what saving means: with a loan the
 * changed fields are sent, without one a new loan is added. Both ways pass on the first month
 * concerned. A failed save leaves the dialog open with its entries.
 */
import { type ReactNode, useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { currentMonth, dayKey, monthLabel } from "../../core/format/calendar";
import { changedFields } from "../../core/format/changedFields";
import { getFormatLocale } from "../../core/format/locale";
import { formatCurrency, formatPercent } from "../../core/format/numbers";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { CURRENCY_SYMBOLS } from "../../core/reference/currencies";
import { alertSaveFailure } from "../../core/requests/saveFailure";
import { isCashCategory, LIABILITY_TYPES, labelWithOwner } from "../../core/wealth/categories";
import { liabilitiesStore } from "../../core/wealth/liabilitiesStore";
import {
  loanMonthlyInsurance,
  loanMonthlyPayment,
  loanTotalCost,
  remainingPrincipalAt,
} from "../../core/wealth/loans";
import type { Liability, LiabilityType } from "../../core/wealth/records";
import { wealthStore } from "../../core/wealth/wealthStore";
import { AmountInput } from "../../ui/AmountInput";
import { ClampedNumberInput } from "../../ui/ClampedNumberInput";
import { DialogFrame } from "../../ui/DialogFrame";
import { Field, TextInput } from "../../ui/Field";
import { Notice } from "../../ui/Notice";
import { SegmentedSwitch } from "../../ui/SegmentedSwitch";
import { Select } from "../../ui/Select";
import { useSubmitOnce } from "../../ui/useSubmitOnce";
import { OwnerSelect } from "../household/OwnerSelect";
import { addLoan, changeLoan } from "../reconciliation/loans";
import { LoanSliderField } from "./LoanSliderField";
import {
  canSaveLoan,
  hasNewTerms,
  type LoanForm,
  liabilityOf,
  liabilityPatchOf,
  loanFormOf,
  loanTermsOf,
  newLoanForm,
  withStartDay,
} from "./loanForm";
import { WealthCurrencySelect } from "./WealthCurrencySelect";

interface CreditDialogProps {
  /** Without it the dialog creates a loan. */
  existing?: Liability | undefined;
  onClose: () => void;
  /**
   * Fills in the paying account of a new loan, and lends it the currency of that account. Without
   * an existing loan it also brings up the choice among known loans.
   */
  defaultDebitedFromAccountId?: string | undefined;
  /**
   * Reaches new loans only; a loan that is stored keeps its own owner.
   */
  defaultOwnerId?: string | undefined;
  /** The first one whose payment changes; without it the current one. */
  firstMonth?: string | undefined;
}

/**
 * The title and the choice of a known loan depend on the existing prop. Everything else depends on
 * the loan state, which may be filled later by that choice.
 */
export function CreditDialog({
  existing,
  onClose,
  defaultDebitedFromAccountId,
  defaultOwnerId,
  firstMonth = currentMonth(),
}: CreditDialogProps) {
  const { t } = useTranslation();
  // Undefined without a default account or when no item has its id. A new loan then falls back to
  // EUR.
  const payer = useStore(wealthStore, ({ items }) =>
    items.find(({ id }) => id === defaultDebitedFromAccountId),
  );
  // A function, as the blank form is needed twice: on mount, and again when the user goes back
  // from a known loan to a new one.
  const newForm = () =>
    newLoanForm(t("patrimoine.creditType.mortgage"), dayKey(new Date()), {
      devise: payer?.devise ?? "EUR",
      ownerId: defaultOwnerId,
      debitedFromAccountId: defaultDebitedFromAccountId,
    });
  // The stored loan that saving compares with and changes. It starts as the prop and moves when a
  // known loan is chosen; undefined means that saving adds one.
  const [loan, setLoan] = useState(existing);
  // The initializer runs on mount only, so later changes of the props do not overwrite what was
  // typed.
  const [form, setForm] = useState<LoanForm>(() => (loan ? loanFormOf(loan) : newForm()));
  // Works on the latest state, not on that of the render, so several updates within one event add
  // up.
  const update = (change: Partial<LoanForm>) => setForm((current) => ({ ...current, ...change }));

  const { submit, busy } = useSubmitOnce(async () => {
    // Both sides pass through liabilityPatchOf, so like is compared with like. The baseline is
    // rebuilt from the stored loan, not taken from the form as first filled; the account filled in
    // along with a known loan is therefore part of the comparison. Without a loan the result is
    // undefined.
    const patch = loan && changedFields(liabilityPatchOf(loanFormOf(loan)), liabilityPatchOf(form));
    try {
      // There are three outcomes: a loan with changes is changed, no loan at all is added, and a
      // loan without changes falls through both branches and just closes. The second test is what
      // keeps an unchanged loan from being added again.
      if (patch) await changeLoan(loan.id, patch, firstMonth);
      else if (!loan) await addLoan(liabilityOf(form), firstMonth);
      // Reached only once the write has resolved, since a rejection jumps to the alert and keeps
      // the entries.
      onClose();
    } catch (error) {
      await alertSaveFailure(error);
    }
  });

  // The hint on earlier payments compares months as text: a start on 2024-05-10 gives 2024-05,
  // which is before a first month of 2026-01, so it shows. The payment count may go up to 360, or
  // to the stored term if that is longer: a loan of 420 months allows 420.
  return (
    <DialogFrame
      open
      onClose={onClose}
      title={t(existing ? "patrimoine.creditDialog.titleEdit" : "patrimoine.creditDialog.titleAdd")}
      cancelLabel={t("patrimoine.cancel")}
      submitLabel={t("patrimoine.save")}
      submitDisabled={!canSaveLoan(form)}
      onSubmit={submit}
      busy={busy}
    >
      <div className="space-y-4">
        {!existing && defaultDebitedFromAccountId && (
          <KnownLoanSelect
            accountId={defaultDebitedFromAccountId}
            value={loan}
            onChange={(chosen) => {
              // Set in the same event as the form, so that the comparison on saving and the slider
              // limits belong to the loan on display.
              setLoan(chosen);
              // Replaces the form as a whole, and entries made before are lost. The account comes
              // after the spread on purpose: it has to win over the account that the chosen loan
              // was debited from.
              setForm(
                chosen
                  ? { ...loanFormOf(chosen), debitedFromAccountId: defaultDebitedFromAccountId }
                  : newForm(),
              );
            }}
          />
        )}
        <Field label={t("patrimoine.creditDialog.label")}>
          <TextInput
            value={form.label}
            placeholder={t("patrimoine.creditDialog.labelPlaceholder")}
            onChange={({ target }) => update({ label: target.value })}
          />
        </Field>
        <div className="grid gap-4 sm:grid-cols-2">
          <Field label={t("patrimoine.creditDialog.type")}>
            <Select
              value={form.type}
              onChange={({ target }) => update({ type: target.value as LiabilityType })}
            >
              {LIABILITY_TYPES.map((type) => (
                <option key={type} value={type}>
                  {t(`patrimoine.creditType.${type}`)}
                </option>
              ))}
            </Select>
          </Field>
          <WealthCurrencySelect value={form.devise} onChange={(devise) => update({ devise })} />
          <OwnerSelect
            label={t("patrimoine.creditDialog.owner")}
            value={form.ownerId}
            onChange={(ownerId) => update({ ownerId })}
          />
        </div>
        <LoanTermFields form={form} existing={loan} update={update} />
        {loan && hasNewTerms(form, loan) && (
          <Notice>{t("patrimoine.creditDialog.newTerms")}</Notice>
        )}
        <div className="grid gap-4 sm:grid-cols-2">
          <Field label={t("patrimoine.creditDialog.startDate")}>
            <TextInput
              type="date"
              value={form.startDay}
              onChange={({ target }) => setForm((current) => withStartDay(current, target.value))}
            />
          </Field>
          <Field label={t("reconcile.dayOfMonth.label")}>
            <ClampedNumberInput
              integer
              min={1}
              max={31}
              inputMode="numeric"
              value={form.dayOfMonth}
              onChange={(dayOfMonth) => update({ dayOfMonth })}
            />
          </Field>
          <Field label={t("patrimoine.creditDialog.paymentCount")}>
            <ClampedNumberInput
              integer
              min={1}
              max={Math.max(360, loan?.termMonths ?? 0)}
              inputMode="numeric"
              value={form.termMonths}
              onChange={(termMonths) => update({ termMonths })}
            />
          </Field>
        </div>
        <DebitedAccountSelect
          value={form.debitedFromAccountId}
          hint={
            form.startDay.slice(0, 7) < firstMonth &&
            t("patrimoine.creditDialog.earlierPayments", {
              month: monthLabel(firstMonth, getFormatLocale()),
            })
          }
          onChange={(debitedFromAccountId) => update({ debitedFromAccountId })}
        />
        <LoanFigures form={form} />
      </div>
    </DialogFrame>
  );
}

interface KnownLoanSelectProps {
  accountId: string;
  /**
   * Undefined stands for a new loan and is shown as the empty option.
   */
  value: Liability | undefined;
  /**
   * Gets the loan itself, not its id. The empty option matches no loan, so the search yields
   * undefined, which means a new one.
   */
  onChange: (loan: Liability | undefined) => void;
}

/** The loan that an account pays may be known already, from the net worth. */
function KnownLoanSelect({ accountId, value, onChange }: KnownLoanSelectProps) {
  const { t } = useTranslation();
  const titulaires = useStore(portfolioStore, (state) => state.titulaires);
  // Takes the stored list and filters it below. Filtering inside the selector would return a new
  // array at each call, which zustand takes for a change.
  const liabilities = useStore(liabilitiesStore, (state) => state.liabilities);
  // Loans this account pays already are left out. Those paid by another account stay, and so do
  // those without one; choosing such a loan moves it to this account.
  const others = liabilities.filter((loan) => loan.debitedFromAccountId !== accountId);
  // With nothing to choose from the field is absent, and the dialog simply creates a loan. The
  // hooks have to run before this return.
  if (others.length === 0) return null;
  return (
    <Field label={t("patrimoine.creditDialog.which")}>
      <Select
        value={value?.id ?? ""}
        onChange={({ target }) => onChange(others.find(({ id }) => id === target.value))}
      >
        <option value="">{t("patrimoine.creditDialog.newLoan")}</option>
        {others.map((loan) => (
          <option key={loan.id} value={loan.id}>
            {labelWithOwner(loan, titulaires)}
          </option>
        ))}
      </Select>
    </Field>
  );
}

interface LoanTermFieldsProps {
  form: LoanForm;
  /**
   * Serves to widen the slider limits, and is undefined for a new loan.
   */
  existing: Liability | undefined;
  update: (change: Partial<LoanForm>) => void;
}

/**
 * Edits the terms without state of its own: values come from the form, and changes go back through
 * update. The mode decides whether the insurance is set directly or follows from the total
 * payment.
 */
function LoanTermFields({ form, existing, update }: LoanTermFieldsProps) {
  const { t } = useTranslation();
  const inCurrency = (amount: number) => formatCurrency(amount, form.devise);
  const perMonth = t("patrimoine.creditDialog.perMonthShort");
  // A currency without a symbol shows its code.
  const currencySign = CURRENCY_SYMBOLS[form.devise] ?? form.devise;
  // A stored loan outside the usual range keeps its figures.
  const upTo = (max: number, stored: number | undefined) => Math.max(max, stored ?? 0);
  // A stored principal of 1,500,000 raises the limit from 1,000,000 to 1,500,000. The term slider
  // moves in steps of 12, while the payment count further down edits the same termMonths month by
  // month. So 240 reads as 20 years, but 250 leaves a remainder of 10 and reads as 250 months.
  // Switching the mode changes nothing but the mode: the insurance and the typed total both stay
  // in the form.
  return (
    <div className="space-y-2">
      <LoanSliderField
        label={t("patrimoine.creditDialog.principal")}
        displayValue={inCurrency(form.principal)}
        editable
        unit={currencySign}
        min={0}
        max={upTo(1_000_000, existing?.principal)}
        step={1000}
        value={form.principal}
        onChange={(principal) => update({ principal })}
      />
      <LoanSliderField
        label={t("patrimoine.creditDialog.rate")}
        displayValue={formatPercent(form.annualRatePct, false)}
        editable
        unit="%"
        min={0}
        max={upTo(10, existing?.annualRatePct)}
        step={0.05}
        value={form.annualRatePct}
        onChange={(annualRatePct) => update({ annualRatePct })}
      />
      <LoanSliderField
        label={t("patrimoine.creditDialog.term")}
        displayValue={
          form.termMonths % 12 === 0
            ? t("patrimoine.creditDialog.years", { count: form.termMonths / 12 })
            : t("patrimoine.creditDialog.months", { count: form.termMonths })
        }
        min={12}
        max={upTo(360, existing?.termMonths)}
        step={12}
        value={form.termMonths}
        onChange={(termMonths) => update({ termMonths })}
      />
      <SegmentedSwitch
        label={t("patrimoine.creditDialog.monthlyPayment")}
        value={form.mode}
        onChange={(mode) => update({ mode })}
        options={[
          { value: "insurance", label: t("patrimoine.creditDialog.modeInsurance") },
          { value: "payment", label: t("patrimoine.creditDialog.modePayment") },
        ]}
      />
      {form.mode === "insurance" ? (
        <LoanSliderField
          label={t("patrimoine.creditDialog.insurance")}
          displayValue={`${inCurrency(form.insuranceMonthly)}/${perMonth}`}
          min={0}
          max={upTo(300, existing?.insuranceMonthly)}
          step={5}
          value={form.insuranceMonthly}
          onChange={(insuranceMonthly) => update({ insuranceMonthly })}
        />
      ) : (
        <Field
          label={t("patrimoine.creditDialog.totalMonthly")}
          hint={t("patrimoine.creditDialog.derivedInsurance", {
            amount: inCurrency(loanMonthlyInsurance(loanTermsOf(form))),
          })}
        >
          <AmountInput
            placeholder="0"
            unit={currencySign}
            value={form.totalMonthlyText}
            onChange={(totalMonthlyText) => update({ totalMonthlyText })}
          />
        </Field>
      )}
    </div>
  );
}

interface DebitedAccountSelectProps {
  value: string | undefined;
  /** What to know about its months, once an account is chosen. */
  hint: ReactNode;
  /**
   * Gets undefined for the empty option, so the form never holds an empty id.
   */
  onChange: (itemId: string | undefined) => void;
}

/**
 * Offers the cash items as paying accounts, each labelled with its owner.
 */
function DebitedAccountSelect({ value, hint, onChange }: DebitedAccountSelectProps) {
  const { t } = useTranslation();
  const titulaires = useStore(portfolioStore, (state) => state.titulaires);
  const items = useStore(wealthStore, (state) => state.items);
  const cashItems = items.filter((item) => isCashCategory(item.category));
  // Without a cash item the field is hidden. That does not touch the form, which keeps the account
  // it holds.
  if (cashItems.length === 0) return null;
  return (
    <Field label={t("patrimoine.creditDialog.debitedFrom")} hint={value && hint}>
      <Select value={value ?? ""} onChange={({ target }) => onChange(target.value || undefined)}>
        <option value="">{t("patrimoine.creditDialog.debitedFromNone")}</option>
        {cashItems.map((item) => (
          <option key={item.id} value={item.id}>
            {labelWithOwner(item, titulaires)}
          </option>
        ))}
      </Select>
    </Field>
  );
}

/**
 * Previews what the terms amount to while they are being edited. Nothing here is stored.
 */
function LoanFigures({ form }: { form: LoanForm }) {
  const { t } = useTranslation();
  // The same conversion feeds the insurance hint above, so both rest on the same terms.
  const terms = loanTermsOf(form);
  // The names double as React keys and as the last part of the text keys, so renaming one means
  // renaming its text. The remaining principal depends on the start day and on the moment of
  // rendering, the other two on the terms alone.
  const figures = [
    ["monthlyPayment", loanMonthlyPayment(terms)],
    ["totalCost", loanTotalCost(terms)],
    ["remainingToday", remainingPrincipalAt(terms, form.startDay, new Date())],
  ] as const;
  return (
    <dl className="grid gap-2 rounded-xl border border-border bg-background p-4 sm:grid-cols-3 sm:gap-3">
      {figures.map(([name, amount]) => (
        <div key={name} className="min-w-0 max-sm:flex max-sm:justify-between max-sm:gap-3">
          <dt className="text-sm text-muted">{t(`patrimoine.creditDialog.${name}`)}</dt>
          <dd className="font-semibold text-text tabular-nums sm:mt-1">
            {formatCurrency(amount, form.devise)}
          </dd>
        </div>
      ))}
    </dl>
  );
}
