import { useMemo } from "react";
import type { Account } from "../../../core/accounts/records";
import { entriesOf } from "../../../core/journal/engine";
import { isSplit } from "../../../core/journal/families";
import { untoldOrders } from "../../../core/journal/orderOfDay";
import { questionOfOrder, questionsOf } from "../../../core/journal/questions";
import { useJournal } from "../../../core/portfolio/journal";
import { lazy } from "../../../ui/lazy";
import { useNoonToday } from "../../../ui/useToday";
import { useAsked } from "./useAsked";

const QuestionsNotice = lazy(() =>
  import("./QuestionsNotice").then((module) => ({ default: module.QuestionsNotice })),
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
  return questions.length > 0 && <QuestionsNotice questions={questions} />;
}
