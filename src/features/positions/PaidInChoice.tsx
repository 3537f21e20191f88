/*
 * Asks, while a purchase is being typed, whether its cost is new money paid into the account. It
 * works out the cost in euros, then looks first for money waiting in the account and after that
 * for contributions the user has typed. The first case gives a choice between two payers, the
 * second a checkbox or a mere statement. The answer belongs to the parent, which gets it through
 * onChange.
 */
import { useTranslation } from "react-i18next";
import { findAccount } from "../../core/accounts/rules";
import { roundCents } from "../../core/format/numbers";
import { parseAmount } from "../../core/format/parseAmount";
import { useJournal, useTyped } from "../../core/portfolio/journal";
import { convertToEur } from "../../core/reference/currencies";
import { useDerivedAccounts, useDisplayCurrency } from "../../core/valuation/hooks";
import { Checkbox } from "../../ui/Checkbox";
import { QuestionSwitch } from "../../ui/QuestionSwitch";
import { typedContributions, waitingMoney } from "./enterPurchase";

interface PaidInChoiceProps {
  accountId: string | undefined;
  quantity: string;
  unitCost: string;
  currency: string;
  /** Nothing as long as the user leaves what the form proposes. */
  isPaidIn: boolean | undefined;
  onChange: (isPaidIn: boolean) => void;
}

/**
 * Where the user says himself what he has paid in, a purchase that isn't added there passes for a
 * gain. Nothing for an account whose journal counts the contributions, or that has none typed, but where money
 * waits in a contract: then one of the two has paid.
 */
export function PaidInChoice(props: PaidInChoiceProps) {
  const { accountId, quantity, unitCost, currency, isPaidIn, onChange } = props;
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const { accounts, positions, fxRates } = useTyped();
  const account = findAccount(useDerivedAccounts(), accountId);
  const journal = useJournal();
  // An amount that can't be read counts as zero, so a half-filled form has no cost and asks
  // nothing.
  const cost = (parseAmount(quantity) ?? 0) * (parseAmount(unitCost) ?? 0);
  // Written as a negation so that NaN is turned away too. The hooks stand above it because they
  // must run on every render.
  if (!accountId || !(cost > 0)) return null;
  const costEur = convertToEur(cost, currency, fxRates);
  const waitingEur = waitingMoney(account, journal);
  // Waiting money takes precedence over typed contributions, and the proposal is that it pays: no
  // answer shows as false here, but as true in the checkbox below.
  if (waitingEur > 0) {
    return (
      <WaitingMoneyChoice {...{ waitingEur, costEur, onChange }} isPaidIn={isPaidIn ?? false} />
    );
  }
  const typed = typedContributions(accountId, { accounts, positions, fxRates }, journal);
  if (!typed) return null;
  const { eur: before, unspentEur } = typed;
  // What is typed but not yet spent pays first. For a cost of 500 with 200 unspent, 300 are new;
  // with 1000 typed before, the label goes from 1000 to 1300.
  const newEur = roundCents(costEur - unspentEur);
  const paid = { paid: format(before) };
  // The typed contributions already cover the cost, so there is nothing to ask.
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
      checked={isPaidIn ?? true}
      onChange={onChange}
    />
  );
}

interface WaitingMoneyChoiceProps {
  waitingEur: number;
  costEur: number;
  isPaidIn: boolean;
  onChange: (isPaidIn: boolean) => void;
}

function WaitingMoneyChoice({ waitingEur, costEur, isPaidIn, onChange }: WaitingMoneyChoiceProps) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const text = (key: string, values = {}) => t(`addPosition.waitingMoney.${key}`, values);
  // With 300 waiting and a cost of 500, "paidIn" counts all 500 as new, "waiting" only the missing
  // 200. At a cost of 200 the difference is -100, and the hint says that 100 are left.
  const newEur = isPaidIn ? costEur : roundCents(costEur - waitingEur);
  return (
    <QuestionSwitch
      question={text("question", { waiting: format(waitingEur) })}
      value={isPaidIn ? "paidIn" : "waiting"}
      onChange={(payer) => onChange(payer === "paidIn")}
      options={[
        { value: "waiting", label: text("waiting") },
        { value: "paidIn", label: text("paidIn") },
      ]}
      data-testid="waiting-money"
    >
      {newEur > 0
        ? text(isPaidIn ? "paidInHint" : "partlyHint", { paidIn: format(newEur) })
        : text("waitingHint", { left: format(waitingEur - costEur) })}
    </QuestionSwitch>
  );
}
