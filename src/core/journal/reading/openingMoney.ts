import { i18n } from "../../../i18n/i18n";
import { earliestDay, latestDay } from "../../format/calendar";
import { roundCents, sum } from "../../format/numbers";
import { computeAccountCash, computeNetContributions, signedAmountEur } from "../engine";
import { isOfMoneyAlone, isTrade } from "../families";
import type { CashEntry, CorrectionEntry, JournalEntry, ToldEntry, Transaction } from "../records";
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
import type { PaidIn, TypedAccount, TypedAmount, TypedShares } from "./typedAccount";
import { spentOnFunds } from "./waitingMoney";

interface OpenedAccount {
  accountId: string;
  told: readonly Transaction[];
  /** Rows of the broker that the user has deleted. */
  deleted: readonly ToldEntry[];
  days: DaysTold;
  /** The opening of its shares: they were paid for out of what was paid in. */
  shares: readonly Transaction[];
  /** What counts beside the journal, as gold does. Its cost is added to the contributions elsewhere. */
  apart: readonly TypedShares[];
  typed: TypedAccount;
}

/** Nobody typed it: it was none, until somebody tells more. */
const NO_CASH = (day: string): TypedAmount => ({ eur: 0, day });

const isPaymentOfBroker = (entry: Transaction) =>
  isToldByBroker(entry) && (entry.type === "CASH_DEPOSIT" || entry.type === "CASH_WITHDRAWAL");

/** Most files tell what was paid in, if anything was. */
const tellsPayments = (told: readonly Transaction[]) =>
  told.some(
    (entry) => isPaymentOfBroker(entry) || (isToldByBroker(entry) && !entry.isWithoutPayments),
  );

/** The lines whose shares an opening is, and since when the account is known to hold them. */
const linesOf = ({ opening }: Transaction, typed: TypedAccount) =>
  typed.shares
    .filter(({ line }) => opening?.lines?.includes(line))
    .map(({ line, day, since = day }) => ({ line, since }));

const costOf = (shares: readonly Transaction[]) => -sum(shares.map(signedAmountEur));

/** Whether it paid for these shares, and not for some that came on top of them. */
const paidFor = (shares: Transaction, typed: TypedAccount) => (payment: PaidIn) =>
  linesOf(shares, typed).some(({ line, since }) => payment.line === line && payment.day === since);

/** Among typed shares are some that it paid for: no file tells them. */
const isPartOf =
  ({ opening }: Transaction) =>
  ({ day, line }: PaidIn) =>
    opening?.lines?.includes(line) && opening.added?.purchases.some((one) => one.day === day);

/** The cash that there was before all that is told, where so much was left on a day. */
function cashBefore(
  { accountId, told, deleted, days, typed }: OpenedAccount,
  cash: TypedAmount,
): number {
  const partOfCash = partOfTyped(told, cash.day);
  const toldEur = computeAccountCash(partOfCash, accountId);
  const cashEur = cash.eur - toldEur;
  // Where nobody typed any cash, none is a guess: a file knows better, unless it lacks rows, or what
  // was paid in for its purchases.
  const isLacking = isPartial(days, cash.day) || !partOfCash.some(isPaymentOfBroker);
  const isGuess = !typed.cash && !(typed.contributions && (isLacking || toldEur < 0));
  // What he told is judged with the rows that the user has deleted since: these change no typed figure.
  const isEnteredAgain = (row: JournalEntry) =>
    told.some(
      (entry) =>
        !isToldByBroker(entry) && entry.type === row.type && dayOfEntry(entry) === dayOfEntry(row),
    );
  const partOfDeleted: JournalEntry[] = partOfTyped(deleted, cash.day).filter(
    (row) => !isEnteredAgain(row),
  );
  const deletedEur = computeAccountCash(partOfDeleted, accountId);
  const leftEur = cashEur - deletedEur;
  const isOutdone = leftEur < 0 && reaches(days, cash.day) && told.some(isPaymentOfBroker);
  const isRounded = !isLacking && isRounding(leftEur, cash.eur);
  if (!partOfCash.some(isToldByBroker)) return cashEur;
  if (isGuess || isOutdone) return 0;
  return isRounded ? deletedEur : cashEur;
}

/** How much of a payment went into shares that the broker doesn't tell. */
function paidForLacking({ shares, typed }: OpenedAccount, payment: PaidIn): number {
  const lacking = shares.filter(
    (entry) => paidFor(entry, typed)(payment) || isPartOf(entry)(payment),
  );
  // What had been paid in before may have paid for a part of them.
  return Math.min(payment.eur, costOf(lacking));
}

/** A broker who tells all of a day tells what was paid in then, unless he lists orders alone. */
const isPaymentTold = ({ told, days }: OpenedAccount, { day }: PaidIn) =>
  isDayTold(days, day) && tellsPayments(told);

const stillPaidIn = (account: OpenedAccount, payment: PaidIn) =>
  isPaymentTold(account, payment) ? paidForLacking(account, payment) : payment.eur;

/** What typed shares have cost that came after a day. */
function costSince(entry: Transaction, typed: TypedAccount, day: string): number {
  const { isAdded, day: typedOn, added } = entry.opening ?? {};
  const firstDay = isAdded ? typedOn : earliestDay(linesOf(entry, typed).map(({ since }) => since));
  if (firstDay && firstDay > day) return -signedAmountEur(entry);
  return sum((added?.purchases ?? []).filter((one) => one.day > day).map((one) => one.costEur));
}

/** What the user paid in after his cash was typed, for purchases that a broker tells without it. */
function paidForOrders({ told, shares, apart, typed }: OpenedAccount, cash: TypedAmount): number {
  if (!told.some(isToldByBroker) || tellsPayments(told)) return 0;
  const payments = (typed.paidIn ?? []).filter(
    ({ day, line }) => day > cash.day && !apart.some((one) => one.line === line),
  );
  const lacking = shares.filter(({ opening }) =>
    payments.some(({ line }) => opening?.lines?.includes(line)),
  );
  const lackingEur = sum(lacking.map((entry) => costSince(entry, typed, cash.day)));
  return Math.max(0, sum(payments.map(({ eur }) => eur)) - lackingEur);
}

/** What had been paid in before all that is told, but for what counts beside the journal. */
function paidInBefore(
  account: OpenedAccount,
  contributions: TypedAmount,
  /** Neither cash nor shares were there before: so what is told tells all that was paid in, too. */
  isWhole: boolean,
): number {
  const { accountId, told, days, apart, typed } = account;
  const { paidIn = [] } = typed;
  const ofDay = new Set(partOfTyped(told, contributions.day));
  const partOfPaid = told.filter(
    (entry) => ofDay.has(entry) || contributions.held?.includes(entry.id),
  );
  const isApart = ({ line }: PaidIn) => apart.some((one) => one.line === line);
  const apartEur = sum(apart.map(({ costEur }) => costEur));
  const paidInEur =
    contributions.eur + sum(paidIn.filter(isApart).map(({ eur }) => eur)) - apartEur;
  const leftEur = paidInEur - computeNetContributions(partOfPaid, accountId);
  const isTold =
    (isWhole || isRounding(leftEur, paidInEur)) &&
    !isPartial(days, contributions.day) &&
    // Who tells of shares without their cost doesn't tell all that was paid in.
    !partOfPaid.some((entry) => isTrade(entry) && entry.isCostUnknown) &&
    partOfPaid.some(isPaymentOfBroker);
  const laterEur = sum(
    paidIn.filter((payment) => !isApart(payment)).map((payment) => stillPaidIn(account, payment)),
  );
  return (isTold ? 0 : leftEur) + apartEur + laterEur;
}

export const openingPaymentId = (accountId: string) => `typed:paid-in:${accountId}`;

/** The shares with what told money has paid for them: where that is more than was left, it went there. */
function withPayment(shares: readonly Transaction[], paidEur: number): readonly Transaction[] {
  let leftEur = paidEur;
  if (leftEur <= 0) return shares;
  return shares.map((entry) => {
    const ownEur = Math.min(leftEur, Math.max(0, -signedAmountEur(entry)));
    leftEur -= ownEur;
    return entry.opening && ownEur > 0
      ? { ...entry, opening: { ...entry.opening, paidEur: ownEur } }
      : entry;
  });
}

/** What an account had before what is told of it: the shares, the cash, and what had been paid in by then. */
export function openings(account: OpenedAccount): readonly Transaction[] {
  const { accountId, told, shares, apart, typed } = account;
  const { contributions, paidIn = [] } = typed;
  const dayTyped = (entries: readonly Transaction[]) =>
    latestDay(entries.map(({ opening }) => opening?.day));

  // Shares that were typed beside the journal say nothing of the cash that there was.
  const ofBeginning = shares.filter((entry) => !paidIn.some(paidFor(entry, typed)));
  const firstSaid = ofBeginning.flatMap((entry) => linesOf(entry, typed).map(({ since }) => since));
  const lastDay = latestDay([contributions?.day, ...firstSaid]);
  const begunOn = typed.isContract
    ? earliestDay([lastDay, ...typed.shares.map(({ day, since = day }) => since)])
    : lastDay;
  const hasMovedMoney = told.some(isOfMoneyAlone);
  const cash = typed.cash ?? (lastDay && begunOn ? NO_CASH(begunOn) : undefined);
  const apartEur = sum(apart.map(({ costEur }) => costEur));
  const day = latestDay([
    cash?.day,
    contributions?.day,
    dayTyped(shares),
    ...apart.map((line) => line.day),
  ]);
  if (!day) return shares;
  const spent = spentOnFunds(accountId, told, typed, cash);
  const cashEur = (cash ? cashBefore(account, cash) : 0) - spent.untoldEur;
  // Cash that nobody typed is unknown: it proves nothing against contributions that he typed.
  const isWhole = typed.cash !== undefined && roundCents(cashEur + costOf(ofBeginning)) === 0;
  // What funds have cost says nothing of it once money has moved between them with its gain.
  const paidInUntoldEur = hasMovedMoney ? 0 : cashEur + costOf(shares) + apartEur;
  const contributionsEur = contributions
    ? paidInBefore(
        { ...account, typed: { ...typed, paidIn: spent.paidIn } },
        contributions,
        isWhole,
      )
    : paidInUntoldEur;
  const forOrdersEur = cash && contributions ? paidForOrders(account, cash) : 0;

  const firstDay = earliestDay([
    cash?.day,
    contributions?.day,
    ...told.map(dayOfEntry).filter((other) => other <= day),
    ...shares.filter(({ type }) => type === "BUY").map(dayOfEntry),
    ...apart.map(({ day, since = day }) => since),
  ]);
  const base = {
    accountId,
    source: "manual" as const,
    date: `${firstDay}T00:00:00.000Z`,
    notes: i18n.t("manualTx.openingCashNote"),
  };
  const typedPaidInEur = contributions
    ? contributions.eur + sum(paidIn.map(({ eur }) => eur))
    : contributionsEur;
  const payment = {
    ...base,
    id: openingPaymentId(accountId),
    type: contributionsEur > 0 ? "CASH_DEPOSIT" : "CASH_WITHDRAWAL",
    amountEur: contributionsEur,
    opening: { day, typedEur: typedPaidInEur },
  };
  const leftEur = cashEur + forOrdersEur;
  const paidEur = Math.min(Math.max(0, -leftEur), Math.max(0, costOf(shares)));
  const toldCashEur = typed.cash
    ? computeAccountCash(partOfTyped(told, typed.cash.day), accountId)
    : 0;
  const rest = {
    ...base,
    id: `typed:cash:${accountId}`,
    type: "CORRECTION",
    amountEur: leftEur + paidEur,
    reason: "other",
    opening: { day, typedEur: cashEur + toldCashEur, ...(!cash && { isReckoned: true as const }) },
  };
  const money = [payment, rest] as (CashEntry | CorrectionEntry)[];
  return [
    ...money.filter(({ amountEur }) => Math.abs(amountEur) >= 0.005),
    ...withPayment(shares, paidEur),
  ];
}
