import { i18n } from "../../../i18n/i18n";
import { earliestDay, latestDay } from "../../format/calendar";
import { computeAccountCash, computeNetContributions } from "../engine";
import type { CashEntry, CorrectionEntry, Transaction } from "../records";
import { isRounding } from "../sharesBefore";
import {
  type DaysTold,
  dayOfEntry,
  isDayTold,
  isPartial,
  isToldByBroker,
  partOfTyped,
  reaches,
} from "./told";
import type { PaidIn, TypedAccount, TypedAmount, TypedShares } from "./typedFigures";

interface OpenedAccount {
  accountId: string;
  told: readonly Transaction[];
  days: DaysTold;
  /** The opening of its shares: they were paid for out of what was paid in. */
  shares: readonly Transaction[];
  /** What counts beside the journal, as gold does. Its cost is added to the contributions elsewhere. */
  apart: readonly TypedShares[];
  typed: TypedAccount;
}

/** Nobody typed it: it was none, until somebody tells more. */
const NO_CASH = (day: string): TypedAmount => ({ eur: 0, day });

const sum = (amounts: readonly number[]) => amounts.reduce((total, eur) => total + eur, 0);

const isPaymentOfBroker = (entry: Transaction) =>
  isToldByBroker(entry) && (entry.type === "CASH_DEPOSIT" || entry.type === "CASH_WITHDRAWAL");

/** What an account had before what is told of it, and what had been paid in by then. */
export function openingMoney(account: OpenedAccount): (CashEntry | CorrectionEntry)[] {
  const { accountId, told, days, shares, apart, typed } = account;
  const { contributions, paidIn = [] } = typed;
  const cashIn = (entries: readonly Transaction[]) => computeAccountCash(entries, accountId);
  const paidInto = (entries: readonly Transaction[]) => computeNetContributions(entries, accountId);

  const paysFor =
    ({ day, line }: PaidIn) =>
    ({ opening }: Transaction) =>
      line !== undefined && opening?.day === day && opening.lines?.includes(line) === true;
  // Shares that were typed beside the journal say nothing of the cash that there was.
  const ofBeginning = shares.filter((entry) => !paidIn.some((payment) => paysFor(payment)(entry)));
  const dayTyped = (entries: readonly Transaction[]) =>
    latestDay(entries.map(({ opening }) => opening?.day));
  const lastDay = latestDay([contributions?.day, dayTyped(ofBeginning)]);
  const cash = typed.cash ?? (lastDay ? NO_CASH(lastDay) : undefined);
  const day = latestDay([cash?.day, contributions?.day, dayTyped(shares)]);
  if (!day) return [];

  let cashEur = 0;
  if (cash) {
    const partOfCash = partOfTyped(told, cash.day);
    const toldEur = cashIn(partOfCash);
    cashEur = cash.eur - toldEur;
    // Where nobody typed any cash, none is a guess: a file knows better, unless it lacks rows, or what
    // was paid in for its purchases.
    const isLacking = isPartial(days, cash.day) || !partOfCash.some(isPaymentOfBroker);
    const isGuess = !typed.cash && !(contributions && (isLacking || toldEur < 0));
    const isOutdone = cashEur < 0 && reaches(days, cash.day) && told.some(isPaymentOfBroker);
    const isRounded = !isLacking && isRounding(cashEur, cash.eur);
    const isTold = isGuess || isOutdone || isRounded;
    if (isTold && partOfCash.some(isToldByBroker)) cashEur = 0;
  }

  const costEur = -cashIn(ofBeginning);
  const apartEur = sum(apart.map((line) => line.costEur));
  let contributionsEur = cashEur - cashIn(shares);
  let typedPaidInEur = contributionsEur + apartEur;
  if (contributions) {
    const partOfPaid = partOfTyped(told, contributions.day);
    const isApart = ({ line }: PaidIn) => apart.some((one) => one.line === line);
    const paidInEur =
      contributions.eur - apartEur + sum(paidIn.filter(isApart).map(({ eur }) => eur));
    const leftEur = paidInEur - paidInto(partOfPaid);
    // Neither cash nor shares were there before what is told: so it tells all that was paid in, too.
    const isWhole = cashEur + costEur === 0;
    const isRounded = isWhole || isRounding(leftEur, paidInEur);
    const isTold = isRounded && !isPartial(days, contributions.day);
    contributionsEur = isTold && partOfPaid.some(isPaymentOfBroker) ? 0 : leftEur;
    // A broker who tells all of a day tells what was paid in then, but for shares that he lacks.
    const stillPaidIn = (payment: PaidIn) =>
      isDayTold(days, payment.day) ? -cashIn(shares.filter(paysFor(payment))) : payment.eur;
    contributionsEur += sum(paidIn.filter((payment) => !isApart(payment)).map(stillPaidIn));
    typedPaidInEur = contributions.eur + sum(paidIn.map(({ eur }) => eur));
  }

  const firstDay = earliestDay([
    cash?.day,
    contributions?.day,
    ...told.map(dayOfEntry).filter((other) => other <= day),
    ...shares.filter(({ type }) => type === "BUY").map(dayOfEntry),
  ]);
  const base = {
    accountId,
    source: "manual" as const,
    date: `${firstDay}T00:00:00.000Z`,
    notes: i18n.t("manualTx.handKeptCashNote"),
  };
  const type = contributionsEur > 0 ? "CASH_DEPOSIT" : "CASH_WITHDRAWAL";
  const payment = {
    ...base,
    id: `typed:paid-in:${accountId}`,
    type,
    amountEur: contributionsEur,
    opening: { day, typedEur: typedPaidInEur },
  };
  const rest = {
    ...base,
    id: `typed:cash:${accountId}`,
    type: "CORRECTION",
    amountEur: cashEur - cashIn(shares) - contributionsEur,
    reason: "other",
    opening: {
      day,
      typedEur: typed.cash ? cashEur + cashIn(partOfTyped(told, typed.cash.day)) : cashEur,
    },
  };
  return ([payment, rest] as (CashEntry | CorrectionEntry)[]).filter(
    ({ amountEur }) => Math.abs(amountEur) >= 0.005,
  );
}
