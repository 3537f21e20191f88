/*
 * Plays twelve seeded stories of forty random steps against the real stores and a PaperLedger,
 * which keeps its own account of the same events. A step opens a month on both sides, runs one
 * event that changes both, then compares the closing of each stored month and the worth of the
 * three items. Choices come from the seeded generator, so a failing seed can be replayed; adding
 * or moving a draw changes the rest of its story. An event that returns early must have left both
 * sides untouched.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { addMonths, currentMonth } from "../../core/format/calendar";
import { dialogStore } from "../../core/requests/dialogs";
import { liabilitiesStore } from "../../core/wealth/liabilitiesStore";
import { wealthStore } from "../../core/wealth/wealthStore";
import { installLocalStorage } from "../../testing/browserStorage";
import { setDay } from "../../testing/clock";
import { PaperLedger } from "../../testing/paperLedger";
import { pick, type Random, randomOf } from "../../testing/random";
import { moveMoney } from "../networth/moveMoney";
import { closingBalance } from "./balances";
import { addLoan, changeLoan, deleteLoan } from "./loans";
import { changeLedger, reconciliationStore } from "./reconciliationStore";
import type { ReconciliationEntry } from "./records";
import { removeEntry } from "./removals";

/*
 * Years at the bank: salaries, rents, loans and transfers begin, get another name, day, amount,
 * rhythm or account, and end, while any month is on show. Each time every month must end with what
 * a ledger on paper says.
 */

const FIRST_MONTH = "2025-01";
const ACCOUNTS = ["checking", "savings"] as const;
/**
 * Pairs the frequency that the store takes with the step in months that the paper counts in.
 */
const RHYTHMS = [
  ["monthly", 1],
  ["bimonthly", 2],
  ["quarterly", 3],
  ["annual", 12],
] as const;

const store = () => reconciliationStore.getState();
const worth = (id: string) => wealthStore.getState().getWealthItem(id)?.value;

beforeEach(async () => {
  // Only Date is faked: timers stay real, so awaited code that uses them still finishes.
  vi.useFakeTimers({ toFake: ["Date"] });
  setDay(`${FIRST_MONTH}-15`);
  installLocalStorage();
  const createdAt = new Date().toISOString();
  // The category doubles as the id, so worth("other") finds the item whose value the paper keeps
  // as its gold.
  const items = [...ACCOUNTS, "other"].map((category) => {
    return { id: category, label: category, category, value: 0, devise: "EUR" };
  });
  await wealthStore
    .getState()
    .replaceAll(items.map((item) => ({ ...item, createdAt, updatedAt: createdAt })));
  await liabilitiesStore.getState().replaceAll([]);
  await store().replaceAll({ templates: [], months: [] });
  // Even an unchanged ledger goes through changeLedger, which opens the months that have begun;
  // the clock and the emptied stores must be in place before.
  await changeLedger((ledger) => ledger);
});

afterEach(() => vi.useRealTimers());

interface Life {
  paper: PaperLedger;
  random: Random;
  /** The account and the month on show. */
  account: (typeof ACCOUNTS)[number];
  month: string;
}

/**
 * Whole tens add up exactly in binary, so balances can be compared without a tolerance.
 */
const amountOf = (random: Random) => 10 * (1 + random(90));
const signed = (random: Random) => (random(2) ? 1 : -1) * amountOf(random);

async function newOrder({ paper, random, account, month }: Life) {
  const [frequency, everyMonths] = pick(random, RHYTHMS);
  const amount = signed(random);
  // Sets the phase, not the start. A bimonthly order typed in 2025-11 with dueIn 2026-01 gets
  // anchorMonth 1, and (11 − 1) % 2 is 0, so November is due as well.
  const dueIn = addMonths(month, random(3));
  const anchorMonth = Number(dueIn.slice(5));
  const fields = { accountId: account, label: "Loyer", amount, frequency, anchorMonth };
  const { id } = await store().addTemplate(fields, month);
  paper.addOrder(id, { account, amount, everyMonths, dueIn, since: month });
}

async function changeOrder({ paper, random, month }: Life) {
  const id = pick(random, [...paper.orders.keys()]);
  // There may be no order yet.
  if (!id) return;
  const change = store().setRecurringFrom;
  // Drawn before the switch, even for the cases that use neither.
  const amount = signed(random);
  const [frequency, everyMonths] = pick(random, RHYTHMS);
  const order = paper.orders.get(id);
  switch (random(6)) {
    case 0:
      paper.raiseOrder(id, month, amount);
      return change(month, id, { amount });
    case 1:
      // The same rhythm again would still move the anchor to the shown month, so neither side is
      // told.
      if (order?.everyMonths === everyMonths) return;
      paper.changeRhythm(id, month, everyMonths, month);
      return change(month, id, { frequency, anchorMonth: Number(month.slice(5)) });
    // The store and the paper must get the same reach: from the shown month on, or without a
    // month.
    case 2:
      paper.orders.delete(id);
      if (random(2)) {
        paper.strikeAll(id, month);
        return store().deleteTemplate(id, month);
      }
      paper.strikeAll(id);
      return store().deleteTemplate(id);
    // A new day or name moves no balance. The paper isn't told, and the comparison after the step
    // shows that nothing moved.
    case 3:
      return change(month, id, { dayOfMonth: 1 + random(31) });
    default:
      return change(month, id, { label: `Loyer ${random(9)}` });
  }
}

async function newLoan({ paper, random, account, month }: Life) {
  const payment = amountOf(random);
  // From six months back to one ahead, so a loan may already be running when it is typed in.
  const start = addMonths(month, random(8) - 6);
  const months = 12 + random(24);
  // Without a payer the loan is debited from no account and brings no entry into a month.
  const payer = random(4) ? account : undefined;
  await addLoan(
    {
      label: "Auto",
      type: "auto",
      principal: 10_000,
      monthlyPaymentOverride: payment,
      annualRatePct: 0,
      termMonths: months,
      startDate: `${start}-05T00:00:00.000Z`,
      dayOfMonth: 5,
      devise: "EUR",
      ...(payer && { debitedFromAccountId: payer }),
    },
    month,
  );
  // Relies on the store putting a new loan first in its list.
  const id = liabilitiesStore.getState().liabilities[0]?.id ?? "";
  paper.addLoan(id, month, { account: payer, payment, start, months });
}

async function alterLoan({ paper, random, month }: Life) {
  const id = pick(random, [...paper.loans.keys()]);
  if (!id) return;
  const payment = amountOf(random);
  const payer = pick(random, [...ACCOUNTS, undefined]);
  // The new term may be over already: shown in 2025-10, a start in 2025-02 with 6 months was last
  // due in 2025-07.
  const start = addMonths(month, random(12) - 8);
  const months = 6 + random(24);
  switch (random(7)) {
    case 0:
      paper.raisePayment(id, month, payment);
      return changeLoan(id, { monthlyPaymentOverride: payment }, month);
    case 1:
      paper.moveLoan(id, month, payer);
      return changeLoan(id, { debitedFromAccountId: payer }, month);
    case 2:
      paper.loans.delete(id);
      if (random(2)) {
        paper.strikeAll(id, month);
        return deleteLoan(id, month);
      }
      paper.strikeAll(id);
      return deleteLoan(id);
    case 3:
      return changeLoan(id, { dayOfMonth: 1 + random(31) }, month);
    case 4:
      paper.reschedule(id, month, start, months);
      // Without a time, unlike in newLoan: loanActiveInMonth reads only the first seven
      // characters.
      return changeLoan(id, { startDate: `${start}-05`, termMonths: months }, month);
    default:
      return changeLoan(id, { label: `Auto ${random(9)}` }, month);
  }
}

/**
 * Money moves in the current month, whatever month is on show.
 */
async function transfer({ paper, random }: Life) {
  const now = currentMonth();
  const ids = [...ACCOUNTS, "other"];
  // Taking the source out of the list keeps it from being the target too.
  const [from] = ids.splice(random(3), 1);
  const items = [from, pick(random, ids)].map((id) =>
    wealthStore.getState().getWealthItem(id ?? ""),
  );
  const [source, target] = items;
  if (!source || !target || items.some((item) => paper.isLocked(item?.id ?? "", now))) return;
  const amount = amountOf(random);
  await moveMoney(source, target, amount);
  const entries = store().months.flatMap((record) => record.entries);
  // The new transfer is the one whose id has no line on paper yet. As at most one side is "other",
  // at least one bank account has an entry for it.
  const isNew = ({ transferId }: ReconciliationEntry) =>
    transferId !== undefined && !paper.lines.some((line) => line.of === transferId);
  const of = entries.find(isNew)?.transferId;
  for (const [id, moved] of [
    [source.id, -amount],
    [target.id, amount],
  ] as const) {
    // The gold has no lines, only a running value.
    if (id === "other") paper.gold += moved;
    else paper.write(of ?? "", id, now, moved);
  }
}

async function changeTransfer({ paper, random }: Life) {
  const line = pick(
    random,
    paper.lines.filter(({ of }) => of.startsWith("transfer")),
  );
  if (!line) return;
  // One line or two, depending on whether both sides are still on paper.
  const sides = paper.lines.filter(({ of }) => of === line.of);
  const { account, month } = line;
  const entry = store()
    .getMonth(account, month)
    ?.entries.find(({ transferId }) => transferId === line.of);
  // A locked month on either side holds back the whole change.
  if (!entry || sides.some((side) => paper.isLocked(side.account, side.month))) return;
  // Alone on paper, it went to the gold, or its other side was deleted before.
  const isWithGold = entry.otherItemId !== undefined;
  if (random(3)) {
    const amount = signed(random);
    // The gold holds the opposite of the line: from −50 to −80 it gains −50 + 80 = 30.
    if (isWithGold) paper.gold += line.amount - amount;
    for (const side of sides) side.amount = side === line ? amount : -amount;
    return store().updateEntry(account, month, entry.id, { amount, date: `${month}-07` });
  }
  const isBoth = random(2) === 1;
  // Not awaited yet: it waits for the answer given below, so awaiting here would never end.
  const removed = removeEntry(account, month, entry);
  const question = dialogStore.getState().current;
  if (question?.kind !== "confirm") throw new Error("nothing was asked");
  // The checkbox is offered only while there is another side to delete.
  expect(question.checkboxLabel !== undefined).toBe(isWithGold || sides.length === 2);
  question.onCheckbox?.(isBoth);
  dialogStore.getState()._resolveConfirm(question.id, true);
  await removed;
  // A line of −80 had brought 80 to the gold; adding −80 takes it back.
  if (isWithGold && isBoth) paper.gold += line.amount;
  // With the box unticked, the other side keeps its line.
  for (const side of sides) if (side === line || isBoth) paper.strike(side);
}

async function tickOrLock({ paper, random, account, month }: Life) {
  if (random(3) === 0) {
    const page = `${account} ${month}`;
    // delete returns true when the page was locked, so isLocked is the new state, and the page
    // goes back in only if it was open.
    const isLocked = !paper.locked.delete(page);
    if (isLocked) paper.locked.add(page);
    return store().setMonthLocked(account, month, isLocked);
  }
  const entry = pick(random, store().getMonth(account, month)?.entries ?? []);
  const of = entry && (entry.templateId ?? entry.liabilityId ?? entry.transferId);
  const line = of && paper.find(of, month, account);
  if (!line || paper.isLocked(account, month)) return;
  // closingBalance sums ticked and unticked entries alike, so a tick must not move a balance.
  line.isTicked = !line.isTicked;
  return store().togglePointed(account, month, entry.id);
}

async function passTime({ paper, random }: Life) {
  // setDay only moves the clock; the months begun since are opened by the next call.
  setDay(`${addMonths(currentMonth(), 1 + random(3))}-15`);
  await changeLedger((ledger) => ledger);
  for (const account of ACCOUNTS) paper.turnTo(account, currentMonth());
}

const EVENTS = {
  newOrder,
  changeOrder,
  newLoan,
  alterLoan,
  transfer,
  changeTransfer,
  tickOrLock,
  passTime,
};
const OFTEN = ["changeOrder", "alterLoan", "changeTransfer", "tickOrLock", "passTime"] as const;
/**
 * Names in OFTEN stand twice among the 13: passTime comes up 2 times in 13, newOrder once.
 */
const NAMES = [...(Object.keys(EVENTS) as (keyof typeof EVENTS)[]), ...OFTEN];

const SEEDS = Array.from({ length: 12 }, (_, index) => index + 1);

test.each(SEEDS)("a life at the bank, as on paper: seed %i", async (seed) => {
  const random = randomOf(seed);
  const paper = new PaperLedger(ACCOUNTS, FIRST_MONTH);
  for (const account of ACCOUNTS) paper.turnTo(account, FIRST_MONTH);
  const story: string[] = [];
  for (let step = 0; step < 40; step += 1) {
    const account = pick(random, ACCOUNTS);
    const now = currentMonth();
    // From two months ahead to nine back, but not before the first month. Months written YYYY-MM
    // compare correctly as text.
    const shown = addMonths(now, 2 - random(12));
    const month = shown < FIRST_MONTH ? FIRST_MONTH : shown;
    // Both sides must open the month before the event touches it.
    await store().ensureMonth(account, month);
    paper.turnTo(account, month);
    const name = pick(random, NAMES);
    await EVENTS[name]({ paper, random, account, month });
    story.push(`${now}: ${name} on ${account} ${month}`);

    // Covers each stored month, not just the one on show, so a change that leaks into earlier or
    // later months is caught.
    const shownBalances = store().months.map((sheet) => {
      return [sheet.accountId, sheet.month, closingBalance(sheet)] as const;
    });
    const onPaper = shownBalances.map(([id, until]) => [id, until, paper.balance(id, until)]);
    expect(shownBalances, story.join("\n")).toEqual(onPaper);
    const values = [...ACCOUNTS, "other"].map(worth);
    // An account is worth its closing in the current month, even when later months are already
    // open.
    const today = ACCOUNTS.map((id) => paper.balance(id, currentMonth()));
    expect(values, story.join("\n")).toEqual([...today, paper.gold]);
  }
});
