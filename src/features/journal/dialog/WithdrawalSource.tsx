import { useTranslation } from "react-i18next";
import { formatDate } from "../../../core/format/dates";
import { positionKey } from "../../../core/portfolio/lines/lines";
import type { Position } from "../../../core/portfolio/records";
import { Field } from "../../../ui/Field";
import { Select } from "../../../ui/Select";
import { TEXTS } from "./fields";

/** The money lay in the account itself, and in none of its funds. */
export const FROM_CASH = "cash";

interface WithdrawalSourceProps {
  funds: readonly Position[];
  /** The key of a fund, `FROM_CASH`, or nothing as long as the user hasn't said it. */
  value: string;
  /** The fund's value is of a later day, and stays. */
  valuedOn: string | undefined;
  onChange: (source: string) => void;
}

/** Asks what a withdrawal comes out of. */
export function WithdrawalSource({ funds, value, valuedOn, onChange }: WithdrawalSourceProps) {
  const { t } = useTranslation();
  const hint =
    value &&
    value !== FROM_CASH &&
    (valuedOn
      ? t(`${TEXTS}.withdrawal.beforeValue`, { day: formatDate(valuedOn) })
      : t(`${TEXTS}.withdrawal.fromFund`));
  return (
    <Field label={t(`${TEXTS}.withdrawal.source`)} hint={hint} required>
      <Select value={value} onChange={({ target }) => onChange(target.value)}>
        {!value && <option value="">{t(`${TEXTS}.withdrawal.choose`)}</option>}
        {funds.map((line) => (
          <option key={positionKey(line)} value={positionKey(line)}>
            {line.libelle || line.nom}
          </option>
        ))}
        <option value={FROM_CASH}>{t(`${TEXTS}.withdrawal.fromCash`)}</option>
      </Select>
    </Field>
  );
}
