/*
 * Offers one choice spread over two groups of chips: investment account types, and net worth kinds
 * unless the caller wants investments only. The chosen value lives in the parent's form, and a
 * click only hands back a partial change for it. Both groups carry the same radio name, and each
 * change clears the field of the other group, so type and kind are never set together.
 */
import { useTranslation } from "react-i18next";
import { LiabilityTypeIcon, WealthCategoryIcon } from "../../../ui/WealthIcons";
import {
  type AccountForm,
  eurOnlyReason,
  type InvestmentAccountChoice,
  NET_WORTH_KINDS,
} from "./accountForm";
import { ChoiceChips } from "./ChoiceChips";

interface AccountChoicesProps {
  investments: readonly InvestmentAccountChoice[];
  investmentsOnly: boolean;
  form: AccountForm;
  /**
   * Receives only the fields to change, so the parent has to merge them into its form. Choosing
   * "pea" sends type "pea", kind undefined and currency "EUR", because that type has a EUR-only
   * reason. Choosing "cto" sends no currency, and the one already in the form stays.
   */
  onChoose: (change: Partial<AccountForm>) => void;
}

/** Envelopes of the portfolio, then everything else that one owns or owes: one choice in all. */
export function AccountChoices(props: AccountChoicesProps) {
  const { investments, investmentsOnly, form, onChoose } = props;
  const { t } = useTranslation();
  return (
    <>
      <ChoiceChips
        heading={t("dialogs.createAccount.typeHeading")}
        name="account-choice"
        value={form.type}
        onChange={(type) =>
          onChoose({ type, kind: undefined, ...(eurOnlyReason(type) && { currency: "EUR" }) })
        }
        choices={investments.map(({ type, emoji, textKey, disabled }) => ({
          value: type,
          icon: <span aria-hidden>{emoji}</span>,
          label: t(`dialogs.createAccount.types.${textKey}.label`),
          description: t(`dialogs.createAccount.types.${textKey}.description`),
          disabledReason: disabled
            ? t(`dialogs.createAccount.types.${textKey}.disabledReason`)
            : undefined,
        }))}
      />
      {!investmentsOnly && (
        <ChoiceChips
          heading={t("dialogs.createAccount.patrimoineHeading")}
          name="account-choice"
          value={form.kind}
          onChange={(kind) => onChoose({ kind, type: undefined })}
          choices={NET_WORTH_KINDS.map(({ kind, textKey }) => ({
            value: kind,
            icon:
              kind === "liability" ? (
                <LiabilityTypeIcon type="consumer" />
              ) : (
                <WealthCategoryIcon category={kind} />
              ),
            label: t(`dialogs.createAccount.pat.${textKey}.label`),
            description: t(`dialogs.createAccount.pat.${textKey}.description`),
          }))}
        />
      )}
    </>
  );
}
