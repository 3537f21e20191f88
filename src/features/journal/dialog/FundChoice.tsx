import { useTranslation } from "react-i18next";
import { formatDate } from "../../../core/format/dates";
import { positionKey } from "../../../core/portfolio/lines/lines";
import type { Position } from "../../../core/portfolio/records";
import { Field } from "../../../ui/Field";
import { Select } from "../../../ui/Select";
import type { ManualTxForm } from "../form/formFields";
import { TEXTS } from "./fields";

/** The money lies in the account itself, and in none of its funds. */
export const IN_CASH = "cash";

interface FundChoiceProps {
  type: ManualTxForm["type"];
  funds: readonly Position[];
  /** The key of a fund, `IN_CASH`, or nothing as long as the user hasn't said it. */
  value: string;
  /** The fund's value is of a later day, and stays. */
  valuedOn: string | undefined;
  onChange: (fund: string) => void;
}

/** Asks which fund a withdrawal comes out of, or interest goes to. */
export function FundChoice({ type, funds, value, valuedOn, onChange }: FundChoiceProps) {
  const { t } = useTranslation();
  const text = (key: string, values = {}) => t(`${TEXTS}.fund.${type}.${key}`, values);
  const hint = valuedOn ? text("unchanged", { day: formatDate(valuedOn) }) : text("changes");
  return (
    <Field label={text("source")} hint={value && value !== IN_CASH && hint} required>
      <Select value={value} onChange={({ target }) => onChange(target.value)}>
        {!value && <option value="">{t(`${TEXTS}.fund.choose`)}</option>}
        {funds.map((line) => (
          <option key={positionKey(line)} value={positionKey(line)}>
            {line.libelle || line.nom}
          </option>
        ))}
        <option value={IN_CASH}>{text("cash")}</option>
      </Select>
    </Field>
  );
}
