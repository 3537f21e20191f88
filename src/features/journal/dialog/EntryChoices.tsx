/*
 * Renders the two dropdowns that give an entry its transaction type and its account. Neither keeps
 * state: each shows the value passed in and hands a choice up, the type through `onChange`, the
 * account through the form's `change`. A choice therefore shows only once the parent has passed
 * the new value back down.
 */
import { useTranslation } from "react-i18next";
import type { Account } from "../../../core/accounts/records";
import type { TransactionType } from "../../../core/journal/records";
import { Field } from "../../../ui/Field";
import { Select } from "../../../ui/Select";
import { TRANSACTION_TYPE_DISPLAY, TX_FORM_TYPE_GROUPS } from "../transactionTypes";
import { TEXTS, type TxFieldsProps } from "./fields";

interface TypeSelectProps {
  type: TransactionType;
  /**
   * Disables the dropdown and gives it a tooltip that says why; the current type stays visible.
   */
  isLocked: boolean;
  onChange: (type: TransactionType) => void;
}

export function TypeSelect({ type, isLocked, onChange }: TypeSelectProps) {
  const { t } = useTranslation();
  // Icon and colour follow the current type, so the table needs a row for each type that can get
  // here. The capital in `Icon` lets JSX render it as a component.
  const { icon: Icon, color } = TRANSACTION_TYPE_DISPLAY[type];
  return (
    <Field label={t(`${TEXTS}.typeLabel`)}>
      <span className="flex items-center gap-3">
        <Icon aria-hidden size={20} className={`shrink-0 ${color}`} />
        <Select
          value={type}
          disabled={isLocked}
          title={isLocked ? t(`${TEXTS}.typeLockedTooltip`) : undefined}
          onChange={(event) => onChange(event.target.value as TransactionType)}
        >
          {TX_FORM_TYPE_GROUPS.map(({ group, options }) => (
            <optgroup key={group} label={t(`${TEXTS}.typeGroups.${group}`)}>
              {options.map((option) => (
                <option key={option.type} value={option.type}>
                  {t(`${TEXTS}.types.${option.key}`)}
                </option>
              ))}
            </optgroup>
          ))}
        </Select>
      </span>
    </Field>
  );
}

interface AccountSelectProps extends TxFieldsProps {
  accounts: Account[];
  /** Offered too when it is archived: an old entry keeps its account. */
  chosen: Account | undefined;
  /**
   * Disables the dropdown, with the account still shown in it.
   */
  isFixed: boolean;
}

export function AccountSelect({ accounts, chosen, isFixed, ...fields }: AccountSelectProps) {
  const { form, errors, change } = fields;
  const { t } = useTranslation();
  // `includes` compares by identity, so `chosen` has to be the very object from `accounts`; a copy
  // would be listed twice under one key. With active accounts A and B and an archived C chosen,
  // the list is A, B, C.
  const offered = chosen && !accounts.includes(chosen) ? [...accounts, chosen] : accounts;
  return (
    <Field label={t(`${TEXTS}.fields.account`)} error={errors.accountId} required>
      <Select
        value={form.accountId}
        disabled={isFixed}
        onChange={(event) => change({ accountId: event.target.value })}
      >
        {!chosen && (
          <option value="">
            {offered.length === 0
              ? t(`${TEXTS}.fields.noActiveAccount`)
              : t("txDialogs.importBroker.targetAccount.placeholder")}
          </option>
        )}
        {offered.map(({ id, label, type }) => (
          <option key={id} value={id}>
            {label} ({t(`accountTag.${type}`, { defaultValue: type.toUpperCase() })})
          </option>
        ))}
      </Select>
    </Field>
  );
}
