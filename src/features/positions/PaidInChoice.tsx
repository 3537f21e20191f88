import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { parseAmount } from "../../core/format/parseAmount";
import { useJournal } from "../../core/portfolio/journal";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { convertToEur } from "../../core/reference/currencies";
import { useDisplayCurrency } from "../../core/valuation/hooks";
import { Checkbox } from "../../ui/Checkbox";
import { contributionsWith } from "./enterPurchase";

interface PaidInChoiceProps {
  accountId: string | undefined;
  quantity: string;
  unitCost: string;
  currency: string;
  isPaidIn: boolean;
  onChange: (isPaidIn: boolean) => void;
}

/**
 * Where the user says himself what he has paid in, a purchase that isn't added there passes for a
 * gain. Nothing for an account whose journal counts the contributions, or that has none typed.
 */
export function PaidInChoice(props: PaidInChoiceProps) {
  const { accountId, quantity, unitCost, currency, isPaidIn, onChange } = props;
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const accounts = useStore(portfolioStore, (state) => state.accounts);
  const fxRates = useStore(portfolioStore, (state) => state.fxRates);
  const journal = useJournal();
  const cost = (parseAmount(quantity) ?? 0) * (parseAmount(unitCost) ?? 0);
  if (!accountId || !(cost > 0)) return null;
  const costEur = convertToEur(cost, currency, fxRates);
  const paidIn = contributionsWith(costEur, accountId, accounts, journal);
  if (!paidIn) return null;
  return (
    <Checkbox
      label={t("addPosition.paidIn", {
        before: format(paidIn.before),
        after: format(paidIn.after),
      })}
      hint={t("addPosition.paidInHint")}
      checked={isPaidIn}
      onChange={onChange}
    />
  );
}
