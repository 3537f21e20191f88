/*
 * Offers the codes of CURRENCY_CODES in a labelled select whose value the caller holds; the
 * options can also be used alone in another select.
 */
import { useTranslation } from "react-i18next";
import { CURRENCY_CODES } from "../../core/reference/currencies";
import { Field } from "../../ui/Field";
import { Select } from "../../ui/Select";

interface WealthCurrencySelectProps {
  value: string;
  onChange: (currency: string) => void;
}

export function WealthCurrencySelect({ value, onChange }: WealthCurrencySelectProps) {
  const { t } = useTranslation();
  return (
    <Field label={t("patrimoine.deviseField")} hint={t("patrimoine.deviseHint")}>
      <Select
        data-testid="devise-select"
        value={value}
        onChange={({ target }) => onChange(target.value)}
      >
        <CurrencyOptions />
      </Select>
    </Field>
  );
}

export function CurrencyOptions() {
  // An option without a `value` attribute reports its text, so the select's value is the code
  // itself.
  return CURRENCY_CODES.map((code) => <option key={code}>{code}</option>);
}
