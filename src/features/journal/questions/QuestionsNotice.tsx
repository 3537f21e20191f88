/*
 * Lists questions about journal entries and gives each the buttons that answer it. A question
 * about the order of trades rewrites those trades, one about a coin or a fund keeps a market
 * symbol, and the others open the transaction dialog or are dismissed. Answers go to the stores,
 * and the list changes when the parent passes new questions. Dismissed ones stay in a folded list,
 * from which they can be asked again.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { findAccount } from "../../../core/accounts/rules";
import { formatDate } from "../../../core/format/dates";
import { withSign } from "../../../core/format/numbers";
import { isTrade } from "../../../core/journal/families";
import { type FirstOfDay, placedInDay, type UntoldOrder } from "../../../core/journal/orderOfDay";
import type { Question } from "../../../core/journal/questions";
import { transactionStore } from "../../../core/journal/transactionStore";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { pairOfCoin } from "../../../core/reference/cryptos";
import { alertSaveFailure } from "../../../core/requests/saveFailure";
import { useDisplayCurrency } from "../../../core/valuation/hooks";
import { Button } from "../../../ui/Button";
import { Notice } from "../../../ui/Notice";
import { AddTransactionDialog } from "../dialog/AddTransactionDialog";
import { proposedFor, ratioText } from "./proposedFor";

const TEXTS = "transactions.questions";
/**
 * With 5 open questions the title counts 5, 3 are listed and a button offers the rest.
 */
const LISTED = 3;

/** Operations that only the user can complete: he enters what they were, or says that they are nothing. */
export function QuestionsNotice({ questions }: { questions: readonly Question[] }) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  // The question being answered in the dialog; undefined keeps it closed. Its entry, if it has
  // one, is handed over for editing, and its id goes along as what the new input answers.
  const [answered, setAnswered] = useState<Question>();
  const [isAll, setIsAll] = useState(false);
  // Callers may pass dismissed questions or leave them out: OpenQuestions and UntoldSplits filter
  // them away, and then the folded list isn't drawn.
  const open = questions.filter(({ isDismissed }) => !isDismissed);
  const dismissed = questions.filter(({ isDismissed }) => isDismissed);
  // Read without subscribing, as only an action is taken from the store.
  const { dismissQuestion } = transactionStore.getState();
  const shown = isAll ? open : open.slice(0, LISTED);
  return (
    <>
      {open.length > 0 && (
        <Notice
          tone="warning"
          title={t(`${TEXTS}.title`, { count: open.length })}
          action={
            shown.length < open.length && (
              <Button size="sm" onClick={() => setIsAll(true)}>
                {t(`${TEXTS}.showAll`, { count: open.length })}
              </Button>
            )
          }
        >
          <p className="text-sm">{t(`${TEXTS}.intro`)}</p>
          <ul className="mt-3 space-y-4">
            {shown.map((question) => (
              <li key={question.id}>
                <QuestionHeading question={question} />
                <p className="text-sm">
                  {question.reason ??
                    t(`${TEXTS}.text.${textOf(question)}`, {
                      ratio: question.split && ratioText(question.split),
                      ...(question.order && gainsOf(question.order, format)),
                    })}
                </p>
                <div className="mt-2 flex flex-wrap gap-2">
                  {question.order ? (
                    <OrderAnswers order={question.order} />
                  ) : question.kind === "coinOrFund" ? (
                    <CoinAnswers ticker={question.security?.ticker ?? ""} />
                  ) : (
                    <>
                      <Button size="sm" onClick={() => setAnswered(question)}>
                        {t(`${TEXTS}.${answersOf(question).enter}`)}
                      </Button>
                      <Button
                        size="sm"
                        variant="ghost"
                        onClick={() => dismissQuestion(question).catch(alertSaveFailure)}
                      >
                        {t(`${TEXTS}.${answersOf(question).dismiss}`)}
                      </Button>
                    </>
                  )}
                </div>
              </li>
            ))}
          </ul>
        </Notice>
      )}
      {dismissed.length > 0 && (
        <details className="rounded-lg border border-border px-4">
          <summary className="py-3 text-sm text-muted">
            {t(`${TEXTS}.dismissed`, { count: dismissed.length })}
          </summary>
          <ul className="space-y-2 pb-3">
            {dismissed.map((question) => (
              <li key={question.id} className="flex items-center justify-between gap-4">
                <QuestionHeading question={question} />
                <Button size="sm" onClick={() => void reopen(question)}>
                  {t(`${TEXTS}.askAgain`)}
                </Button>
              </li>
            ))}
          </ul>
        </details>
      )}
      <AddTransactionDialog
        open={answered !== undefined}
        onClose={() => setAnswered(undefined)}
        editingTransaction={answered?.entry}
        proposed={answered && proposedFor(answered)}
        answers={answered?.id}
      />
    </>
  );
}

/**
 * An order question is reopened by rewriting its trades with no side named as first; the others
 * are reopened by their id. Both paths share one catch, so a failed save is alerted and the caller
 * may drop the promise.
 */
function reopen({ id, order }: Question): Promise<void> {
  const { askAgain } = transactionStore.getState();
  return (order ? placeTrades(order, undefined) : askAgain(id)).catch(alertSaveFailure);
}

/** The trades keep all that was told of them, and say in which order they came. */
const placeTrades = ({ trades }: UntoldOrder, first: FirstOfDay | undefined) =>
  transactionStore.getState().changeEach(
    trades.map(({ id }) => id),
    (stored) => (isTrade(stored) ? placedInDay(stored, first) : stored),
  );

function OrderAnswers({ order }: { order: UntoldOrder }) {
  const { t } = useTranslation();
  // One button for each side that may have come first. Either choice is written to the trades
  // themselves through placeTrades, so no separate answer is kept for the question.
  return (["SELL", "BUY"] as const).map((first) => (
    <Button
      key={first}
      size="sm"
      onClick={() => void placeTrades(order, first).catch(alertSaveFailure)}
    >
      {t(`${TEXTS}.${first === "SELL" ? "soldFirst" : "boughtFirst"}`)}
    </Button>
  ));
}

/** The answer is what the market lists it as. */
function CoinAnswers({ ticker }: { ticker: string }) {
  const { t } = useTranslation();
  const { keepMarketSymbols } = portfolioStore.getState();
  // The keys also name the button texts. Choosing "fund" maps the ticker to itself, choosing
  // "coin" maps it to the pair that pairOfCoin gives.
  const answers = { coin: pairOfCoin(ticker), fund: ticker };
  return Object.entries(answers).map(([name, symbol]) => (
    <Button
      key={name}
      size="sm"
      onClick={() =>
        keepMarketSymbols({ symbols: { [ticker]: symbol }, kinds: {} }).catch(alertSaveFailure)
      }
    >
      {t(`${TEXTS}.${name}`)}
    </Button>
  ));
}

/**
 * A takeover told as a sale has a text of its own; otherwise the kind is the key, so a new kind of
 * question needs a text under its name unless it brings a reason.
 */
const textOf = ({ kind, entry }: Question) =>
  kind === "takeover" && entry?.type === "SELL" ? "sold" : kind;

/**
 * Gives the text keys of the two buttons. Questions about an order or about a coin or fund don't
 * come here, since they draw their own buttons.
 */
function answersOf({ kind, entry }: Question) {
  if (kind === "split") return { enter: "addSplit", dismiss: "splitCounted" };
  // With an entry there is something to correct or to accept as it is; without one there is
  // something to enter or to declare as nothing.
  return entry ? { enter: "correct", dismiss: "fine" } : { enter: "enter", dismiss: "nothing" };
}

/**
 * The two outcomes are left without a figure when no gains are known, so that an unknown gain
 * isn't shown as zero. The SELL figure belongs to having sold first, the BUY figure to having
 * bought first.
 */
const gainsOf = ({ times, gainsEur }: UntoldOrder, format: (eur: number) => string) => ({
  count: times,
  ifSold: gainsEur && withSign(gainsEur.SELL, format),
  ifBought: gainsEur && withSign(gainsEur.BUY, format),
});

function QuestionHeading({ question }: { question: Question }) {
  // The name falls back to the ticker, also when it is an empty string, and then to a general
  // text. The day is left out when an order question stands for more than one occurrence, as a
  // single date would mislead.
  const { accountId, day, security, order } = question;
  const { t } = useTranslation();
  // Subscribed, unlike the actions above, so that a renamed account shows its new label. An
  // account that isn't found is simply left out of the heading.
  const accounts = useStore(portfolioStore, (state) => state.accounts);
  const account = findAccount(accounts, accountId);
  return (
    <p className="min-w-0 text-sm">
      <b>
        {security?.name ||
          security?.ticker ||
          t(`${TEXTS}.${order ? "severalSecurities" : "noSecurity"}`)}
      </b>
      {!(order && order.times > 1) && ` · ${formatDate(day)}`}
      {account && ` · ${account.label}`}
    </p>
  );
}
