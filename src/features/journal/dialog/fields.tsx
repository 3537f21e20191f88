import type { ComponentProps, ReactNode } from "react";
import { useTranslation } from "react-i18next";
import {
  CURRENCY_CODES,
  CURRENCY_SYMBOLS,
  TX_CURRENCIES,
} from "../../../core/reference/currencies";
import { isMetalTicker } from "../../../core/reference/metals";
import { AmountInput } from "../../../ui/AmountInput";
import { Field, TextInput } from "../../../ui/Field";
import { Select } from "../../../ui/Select";
import type { ManualTxForm } from "../form/formFields";
import type { ManualTxErrors } from "../form/validateManualTx";

/** The texts of the dialog lie under this key. */
export const TEXTS = "txDialogs.addTransaction";

/** What every sub-form is given. */
export interface TxFieldsProps {
  form: ManualTxForm;
  /** Only of fields that the user has been in, or all once he tried to save. */
  errors: ManualTxErrors;
  change: (changes: Partial<ManualTxForm>) => void;
}

interface FormFieldProps extends TxFieldsProps {
  field: keyof ManualTxForm;
  /** Under the dialog's texts. */
  labelKey: string;
  hint?: ReactNode;
  required?: boolean;
  placeholder?: string;
  className?: string;
}

/** Metal is stored in grams, and counted as the user keeps it: a field of it says which. */
function metalUnit(field: keyof ManualTxForm, { type, ticker, metalPreset }: ManualTxForm) {
  if (!isMetalTicker(ticker) || !(field === "quantity" || field === "priceLocal")) return undefined;
  const isOfPieces = metalPreset !== "" && (type === "BUY" || type === "SELL");
  return `metal.${field}.${isOfPieces ? "piece" : "gram"}`;
}

interface NumberFieldProps extends FormFieldProps {
  /** It is what the user has opened the dialog for, wherever it stands. */
  isAsked?: boolean;
}

export function NumberField({ field, form, errors, change, isAsked, ...texts }: NumberFieldProps) {
  const { t } = useTranslation();
  const { labelKey, hint, required, placeholder, className } = texts;
  const unit = metalUnit(field, form);
  return (
    <Field
      label={t(`${TEXTS}.${labelKey}`)}
      hint={hint}
      error={errors[field]}
      required={required}
      {...(className && { className })}
    >
      <AmountInput
        value={form[field]}
        onChange={(text) => change({ [field]: text })}
        placeholder={placeholder}
        unit={unit && t(`${TEXTS}.${unit}`)}
        {...(isAsked && { "data-asks": true, "data-autofocus": true })}
      />
    </Field>
  );
}

/** A ticker or an ISIN, in capitals as it is typed. */
export function CodeField({
  field,
  form,
  errors,
  change,
  maxLength,
  ...texts
}: FormFieldProps & { maxLength?: number }) {
  const { t } = useTranslation();
  const { labelKey, hint, placeholder } = texts;
  return (
    <Field label={t(`${TEXTS}.${labelKey}`)} hint={hint} error={errors[field]}>
      <TextInput
        value={form[field]}
        onChange={(event) => change({ [field]: event.target.value.toUpperCase() })}
        placeholder={placeholder}
        maxLength={maxLength}
        spellCheck={false}
        autoComplete="off"
      />
    </Field>
  );
}

/** A currency outside the list, as an imported entry may have, is offered too. */
export function CurrencyField({
  field,
  form,
  errors,
  change,
  labelKey,
}: FormFieldProps & { field: "deviseInstrument" | "fromDevise" | "toDevise" }) {
  const { t } = useTranslation();
  const codes = new Set<string>([...TX_CURRENCIES, ...CURRENCY_CODES, form[field]]);
  return (
    <Field label={t(`${TEXTS}.${labelKey}`)} error={errors[field]} required>
      <Select value={form[field]} onChange={(event) => change({ [field]: event.target.value })}>
        {[...codes].map((code) => (
          <option key={code} value={code}>
            {CURRENCY_SYMBOLS[code] ? `${code} (${CURRENCY_SYMBOLS[code]})` : code}
          </option>
        ))}
      </Select>
    </Field>
  );
}

/** Two columns where there is room. */
export function FieldGrid(native: Pick<ComponentProps<"div">, "children" | "onBlur">) {
  return <div className="grid gap-4 sm:grid-cols-2" {...native} />;
}
