/*
 * Shows, for the given accounts, the questions about splits that are still open, and draws nothing
 * when there are none. It narrows the journal to splits, lets questionsOf combine them with what
 * is already asked, and leaves the display to a notice that is loaded when first needed.
 */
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

/** Without them the number of shares and the gain that a page shows of these accounts are wrong. */
export function UntoldSplits({ accounts }: { accounts: readonly Account[] }) {
  const asked = useAsked();
  const journal = useJournal();
  const questions = useMemo(() => {
    const shown = new Set(accounts.map(({ id }) => id));
    const splits = entriesOf(journal).filter(isSplit);
    // An empty map replaces the unread rows, so that they raise no question here. The spread makes
    // a new object and leaves the shared one as it was.
    return questionsOf(splits, { ...asked, unread: new Map() }).filter(
      ({ accountId, isDismissed }) => shown.has(accountId) && !isDismissed,
    );
  }, [asked, journal, accounts]);
  return questions.length > 0 && <QuestionsNotice questions={questions} />;
}
