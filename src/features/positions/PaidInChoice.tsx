import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { roundCents } from "../../core/format/numbers";
import { parseAmount } from "../../core/format/parseAmount";
import { useJournal } from "../../core/portfolio/journal";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { convertToEur } from "../../core/reference/currencies";
import { useDisplayCurrency } from "../../core/valuation/hooks";
import { Checkbox } from "../../ui/Checkbox";
import { typedContributions } from "./enterPurchase";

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
  const positions = useStore(portfolioStore, (state) => state.positions);
  const fxRates = useStore(portfolioStore, (state) => state.fxRates);
  const journal = useJournal();
  const cost = (parseAmount(quantity) ?? 0) * (parseAmount(unitCost) ?? 0);
  if (!accountId || !(cost > 0)) return null;
  const typed = typedContributions(accountId, { accounts, positions, fxRates }, journal);
  if (!typed) return null;
  const { eur: before, unspentEur } = typed;
  const newEur = roundCents(convertToEur(cost, currency, fxRates) - unspentEur);
  const paid = { paid: format(before) };
  if (newEur <= 0)
    return <p className="text-sm text-muted">{t("addPosition.paidByTyped", paid)}</p>;
  return (
    <Checkbox
      label={t("addPosition.paidIn", {
        before: format(before),
        after: format(before + newEur),
      })}
      hint={t(unspentEur > 0 ? "addPosition.paidInPartly" : "addPosition.paidInHint", {
        unspent: format(unspentEur),
      })}
      checked={isPaidIn}
      onChange={onChange}
    />
  );
}
