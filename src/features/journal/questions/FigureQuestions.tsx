import { useMemo } from "react";
import type { Account } from "../../../core/accounts/records";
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
 * Without their answers the number of shares, or this year's gain, that a page shows of these accounts is
 * wrong: splits that nobody has told, and what was sold and bought on one day.
 */
export function FigureQuestions({ accounts }: { accounts: readonly Account[] }) {
  const asked = useAsked();
  const journal = useJournal();
  const year = useNoonToday().getFullYear();
  const questions = useMemo(() => {
    const shown = new Set(accounts.map(({ id }) => id));
    // Elsewhere no sale is declared.
    const taxed = new Set(accounts.filter(({ type }) => type === "cto").map(({ id }) => id));
    const entries = [...journal.values()].filter(({ accountId }) => taxed.has(accountId));
    return [
      ...questionsOf([], { ...asked, unread: new Map() }),
      ...untoldOrders(entries, { year, method: "cmp" }).map(questionOfOrder),
    ].filter(({ accountId, isDismissed }) => shown.has(accountId) && !isDismissed);
  }, [asked, accounts, journal, year]);
  return questions.length > 0 && <QuestionsNotice questions={questions} />;
}
