import { useTranslation } from "react-i18next";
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
  /** What was typed of it since holds the entry already. */
  isIncluded: boolean;
  onChange: (fund: string) => void;
}

/** Asks which fund money comes out of, or goes to. */
export function FundChoice({ type, funds, value, isIncluded, onChange }: FundChoiceProps) {
  const { t } = useTranslation();
  const text = (key: string) => t(`${TEXTS}.fund.${type}.${key}`);
  return (
    <Field
      label={text("source")}
      hint={value && value !== IN_CASH && !isIncluded && text("changes")}
      required
    >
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
