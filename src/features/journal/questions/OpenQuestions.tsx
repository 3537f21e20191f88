import { useMemo } from "react";
import type { Account } from "../../../core/accounts/records";
import { entriesOf } from "../../../core/journal/engine";
import { isSplit } from "../../../core/journal/families";
import { untoldOrders } from "../../../core/journal/orderOfDay";
import { questionOfOrder, questionsOf } from "../../../core/journal/questions";
import {
  untoldHoldings,
  withoutUntoldSplits,
} from "../../../core/portfolio/holdings/untoldHoldings";
import { useHoldings, useJournal } from "../../../core/portfolio/journal";
import { lazy } from "../../../ui/lazy";
import { useNoonToday } from "../../../ui/useToday";
import { useAsked } from "./useAsked";

const QuestionsNotice = lazy(() =>
  import("./QuestionsNotice").then((module) => ({ default: module.QuestionsNotice })),
);

const UntoldSharesNotice = lazy(() =>
  import("./UntoldSharesNotice").then((module) => ({ default: module.UntoldSharesNotice })),
);

/**
 * Rows that nobody could read, and splits that nobody tells, or not whole: the shares, the cash and the gain of
 * these accounts lack them. This year's gain also hangs on what came first of a sale and a purchase of one day.
 */
export function OpenQuestions({ accounts }: { accounts: readonly Account[] }) {
  const asked = useAsked();
  const journal = useJournal();
  const year = useNoonToday().getFullYear();
  const questions = useMemo(() => {
    const shown = new Set(accounts.map(({ id }) => id));
    // Elsewhere no sale is declared.
    const taxed = new Set(accounts.filter(({ type }) => type === "cto").map(({ id }) => id));
    const entries = entriesOf(journal);
    const declared = entries.filter(({ accountId }) => taxed.has(accountId));
    return [
      ...questionsOf(entries.filter(isSplit), asked),
      ...untoldOrders(declared, year).map(questionOfOrder),
    ].filter(({ accountId, isDismissed }) => shown.has(accountId) && !isDismissed);
  }, [asked, accounts, journal, year]);
  const holdings = useHoldings();
  const untold = useMemo(() => {
    const shown = new Set(accounts.map(({ id }) => id));
    const found = untoldHoldings(holdings).filter(({ accountId }) => shown.has(accountId));
    return withoutUntoldSplits(found, asked.untoldSplits ?? []);
  }, [holdings, accounts, asked]);
  return (
    <>
      {untold.length > 0 && <UntoldSharesNotice holdings={untold} />}
      {questions.length > 0 && <QuestionsNotice questions={questions} />}
    </>
  );
}
