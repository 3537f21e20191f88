import { useMemo } from "react";
import type { Account } from "../../../core/accounts/records";
import { entriesOf } from "../../../core/journal/engine";
import { isSplit } from "../../../core/journal/families";
import { questionsOf } from "../../../core/journal/questions";
import { useJournal } from "../../../core/portfolio/journal";
import { lazy } from "../../../ui/lazy";
import { useAsked } from "./useAsked";

const QuestionsNotice = lazy(() =>
  import("./QuestionsNotice").then((module) => ({ default: module.QuestionsNotice })),
);

/** Rows that nobody could read, and splits that nobody tells, or not whole: the shares, the cash and the gain of these accounts lack them. */
export function OpenQuestions({ accounts }: { accounts: readonly Account[] }) {
  const asked = useAsked();
  const journal = useJournal();
  const questions = useMemo(() => {
    const shown = new Set(accounts.map(({ id }) => id));
    const splits = entriesOf(journal).filter(isSplit);
    return questionsOf(splits, asked).filter(
      ({ accountId, isDismissed }) => shown.has(accountId) && !isDismissed,
    );
  }, [asked, journal, accounts]);
  return questions.length > 0 && <QuestionsNotice questions={questions} />;
}
