import { useMemo } from "react";
import type { Account } from "../../../core/accounts/records";
import { questionsOf } from "../../../core/journal/questions";
import { lazy } from "../../../ui/lazy";
import { useAsked } from "./useAsked";

const QuestionsNotice = lazy(() =>
  import("./QuestionsNotice").then((module) => ({ default: module.QuestionsNotice })),
);

/** Rows that nobody could read, and untold splits: the shares, the cash and the gain of these accounts lack them. */
export function OpenQuestions({ accounts }: { accounts: readonly Account[] }) {
  const asked = useAsked();
  const questions = useMemo(() => {
    const shown = new Set(accounts.map(({ id }) => id));
    return questionsOf([], asked).filter(
      ({ accountId, isDismissed }) => shown.has(accountId) && !isDismissed,
    );
  }, [asked, accounts]);
  return questions.length > 0 && <QuestionsNotice questions={questions} />;
}
