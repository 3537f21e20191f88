import { useTranslation } from "react-i18next";
import { findAccount } from "../../../core/accounts/rules";
import { roundCents } from "../../../core/format/numbers";
import { parseAmount } from "../../../core/format/parseAmount";
import { useDerivedAccounts } from "../../../core/valuation/hooks";
import { Checkbox } from "../../../ui/Checkbox";
import type { ManualTxForm } from "../form/formFields";
import { TEXTS, type TxFieldsProps } from "./fields";

/**
 * Whether the money of a new trade in coins came from another account, or went there: so it does where the
 * account of the coins has too little cash to pay, or none, unless the user says otherwise. Nothing where it
 * isn't asked.
 */
export function usePaidElsewhere(form: ManualTxForm, isNew: boolean): boolean | undefined {
  const account = findAccount(useDerivedAccounts(), form.accountId);
  const isTraded = form.type === "BUY" || form.type === "SELL";
  const amountEur = Math.abs(parseAmount(form.amountEur) ?? 0);
  if (!isNew || account?.type !== "metaux" || !isTraded || !amountEur) return undefined;
  if (form.isPaidElsewhere) return form.isPaidElsewhere === "yes";
  const cashEur = roundCents(account.liquidites);
  return cashEur <= 0 || (form.type === "BUY" && cashEur < amountEur);
}

interface PaidElsewhereChoiceProps extends TxFieldsProps {
  isPaidElsewhere: boolean;
}

export function PaidElsewhereChoice({ form, change, isPaidElsewhere }: PaidElsewhereChoiceProps) {
  const { t } = useTranslation();
  const text = `${TEXTS}.paidElsewhere.${form.type}`;
  return (
    <Checkbox
      label={t(text)}
      hint={t(`${text}Hint`)}
      checked={isPaidElsewhere}
      onChange={(isChecked) => change({ isPaidElsewhere: isChecked ? "yes" : "no" })}
    />
  );
}
