import { i18n } from "../../../i18n/i18n";
import { earliestDay, latestDay } from "../../format/calendar";
import { computeAccountCash, computeNetContributions } from "../engine";
import type { CashEntry, CorrectionEntry, Transaction } from "../records";
import { isRounding } from "../sharesBefore";
import { type DaysTold, dayOfEntry, isToldByBroker, partOfTyped, reaches } from "./told";
import type { TypedAmount } from "./typedFigures";

interface OpenedAccount {
  accountId: string;
  told: readonly Transaction[];
  days: DaysTold;
  /** The opening of its shares: they were paid for out of what was paid in. */
  shares: readonly Transaction[];
  cash: TypedAmount | undefined;
  contributions: TypedAmount | undefined;
  /** What the typed contributions hold for lines that count beside the journal, as gold does. */
  apartEur: number;
  /** Those of them that came after the contributions had been typed. */
  onTop: readonly Transaction[];
}

/** Nobody typed it: it was none, until somebody tells more. */
const NO_CASH = (day: string): TypedAmount => ({ eur: 0, day });

/** What an account had before what is told of it, and what had been paid in by then. */
export function openingMoney(account: OpenedAccount): (CashEntry | CorrectionEntry)[] {
  const { accountId, told, days, shares, contributions, apartEur, onTop } = account;
  const cashIn = (entries: readonly Transaction[]) => computeAccountCash(entries, accountId);
  const paidInto = (entries: readonly Transaction[]) => computeNetContributions(entries, accountId);
  const costEur = -cashIn(shares);

  const dayTyped = (typed: readonly Transaction[]) =>
    latestDay(typed.map(({ opening }) => opening?.day));
  const lastDay = contributions?.day ?? dayTyped(shares.filter((entry) => !onTop.includes(entry)));
  const cash = account.cash ?? (lastDay ? NO_CASH(lastDay) : undefined);
  let cashEur = 0;
  if (cash) {
    const partOfCash = partOfTyped(told, cash.day);
    const isTold = partOfCash.some(isToldByBroker);
    cashEur = cash.eur - cashIn(partOfCash);
    const isOutdone = cashEur < 0 && reaches(days, cash.day);
    // Where nobody typed any cash, none is a guess: a file knows better.
    if (isTold && (!account.cash || isOutdone || isRounding(cashEur, cash.eur))) cashEur = 0;
  }

  let contributionsEur = cashEur + costEur;
  if (contributions) {
    const partOfPaid = partOfTyped(told, contributions.day);
    const paidInEur = contributions.eur - apartEur;
    const leftEur = paidInEur - paidInto(partOfPaid);
    // Neither cash nor shares were there before what is told: so it tells all that was paid in, too.
    const isWhole = cashEur + costEur === 0 && partOfPaid.length > 0;
    const isCorrected = isWhole || isRounding(leftEur, paidInEur);
    contributionsEur = isCorrected && partOfPaid.some(isToldByBroker) ? 0 : leftEur - cashIn(onTop);
  }

  const day = latestDay([cash?.day, contributions?.day, dayTyped(shares)]);
  if (!day) return [];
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
    opening: { day },
  };
  const type = contributionsEur > 0 ? "CASH_DEPOSIT" : "CASH_WITHDRAWAL";
  const payment = { ...base, id: `typed:paid-in:${accountId}`, type, amountEur: contributionsEur };
  const rest = {
    ...base,
    id: `typed:cash:${accountId}`,
    type: "CORRECTION",
    amountEur: cashEur + costEur - contributionsEur,
    reason: "other",
  };
  return ([payment, rest] as (CashEntry | CorrectionEntry)[]).filter(
    ({ amountEur }) => Math.abs(amountEur) >= 0.005,
  );
}
