/*
 * Replays made-up trade histories, cut off at a random day, through the real reading of broker
 * files. For each seed, the operations from that day on are read first, and the securities
 * reported as untold are compared with those an independent running count finds incomplete. For
 * some seeds the earlier holdings are then typed in by hand. The full history is read last, after
 * which nothing may remain untold. All steps work on one shared application state, so they must
 * run in order.
 */
import { afterEach, expect, test, vi } from "vitest";
import { findAccount, hasKnownContributions, positionsOfAccount } from "../core/accounts/rules";
import { addDays } from "../core/format/calendar";
import { computeRealizedGains } from "../core/journal/realizedGains";
import { deriveAccountsFromJournal } from "../core/portfolio/accounts/derivedAccounts";
import { untoldHoldings } from "../core/portfolio/holdings/untoldHoldings";
import { portfolioStore } from "../core/portfolio/portfolioStore";
import { deriveEffectivePositions } from "../core/valuation/effectivePositions";
import { expectTold } from "../testing/annualBoxes";
import { brokerFile, formsOf } from "../testing/brokerFiles";
import { currentHoldings } from "../testing/holdings";
import { RATES } from "../testing/knownMarket";
import { position } from "../testing/positions";
import { readFile, startWithEmptyAccount, toldAccount } from "../testing/tellApplication";
import {
  BROKERS,
  type Broker,
  isPayment,
  makeHistory,
  type Operation,
  pick,
  randomOf,
  type Security,
  securitiesOf,
  truthOf,
} from "../testing/trueHistory";

/*
 * Most people's first file is that of one year or one month: it tells of shares that were sold, or paid a
 * dividend, and not of their purchase. What hangs on them is unknown, until an older file or the user tells it.
 */

vi.mock(import("../core/market/marketData"), async (importOriginal) => {
  // Imported inside the factory because vi.mock is hoisted above the imports. The known market is
  // spread last, so it replaces the real exports of the same name and leaves the others.
  const { knownMarket } = await import("../testing/knownMarket");
  return { ...(await importOriginal()), ...knownMarket };
});
afterEach(() => vi.useRealTimers());

async function readFiles(broker: Broker, operations: readonly Operation[]): Promise<void> {
  for (const form of formsOf(broker)) {
    // The form saxoDetailed is never read, and a form that yields no text is skipped. Each file is
    // awaited before the next, so they enter the journal one at a time.
    const text = form !== "saxoDetailed" && brokerFile(form, operations);
    if (text) await readFile(text);
  }
}

/** Whether what is told can't be all: more is sold than was bought, or the first that is told is a dividend. */
function isBegunInTheMiddle(security: Security, told: readonly Operation[]): boolean {
  // The operations must be in order of time, since the count stops at the first moment that proves
  // a gap. BUY 10 then SELL 12 gives -2, so the start is missing. BUY 10, DIVIDEND, SELL 10 never
  // falls below zero and counts as complete.
  const own = told.filter((one) => !isPayment(one) && one.security === security);
  let quantity = 0;
  return own.some((operation, index) => {
    if (operation.type === "BUY") quantity += operation.quantity;
    if (operation.type === "SELL") quantity -= operation.quantity;
    return quantity < 0 || (operation.type === "DIVIDEND" && index === 0);
  });
}

/**
 * Sorted, because the comparison is about which securities are found, not their order. The
 * upper-case name stands in where there is no isin.
 */
const isinsOf = (securities: readonly { isin?: string | undefined; name?: string | undefined }[]) =>
  securities.map(({ isin, name }) => isin ?? name?.toUpperCase()).sort();

async function tellFromTheMiddle(seed: number): Promise<void> {
  const random = randomOf(seed);
  const broker = pick(random, BROKERS);
  const history = makeHistory(random, [broker], { sellsOut: true, hasSplits: false });
  // The index starts at 5 and 10 is taken off the range, so 40 operations give 5 + random(30). The
  // cut is made by day, not by index: other operations of the drawn day are told too.
  const from = history[5 + random(history.length - 10)]?.day ?? "";
  const told = history.filter(({ day }) => day >= from);
  const story = `seed ${seed}: ${broker} from ${from}`;
  await startWithEmptyAccount();
  await readFiles(broker, told);

  const untold = securitiesOf(told).filter((security) => isBegunInTheMiddle(security, told));
  const holdings = currentHoldings();
  const found = untoldHoldings(holdings);
  // Securities read from fortuneo files are expected under their upper-case name, the same
  // fallback that isinsOf uses.
  const nameOf = ({ isin, name }: Security) => (broker === "fortuneo" ? name.toUpperCase() : isin);
  expect(isinsOf(found.map(({ security }) => security)), story).toEqual(untold.map(nameOf).sort());
  const lines = deriveEffectivePositions(holdings, { includeClosed: true });
  const sold = positionsOfAccount(lines, toldAccount()).filter(({ isClosed }) => isClosed);
  // Both the isin and the name are listed, because a closed line without an isin is looked up by
  // its nom.
  const called = untold.flatMap(({ isin, name }) => [isin, name.toUpperCase()]);
  const isUntold = ({ isin, nom }: (typeof sold)[number]) => called.includes(isin ?? nom);
  expect(sold.filter(isUntold), story).toEqual([]);
  const account = findAccount(deriveAccountsFromJournal(holdings), toldAccount());
  // The account must exist as well: a missing one would give undefined, which is not false. Where
  // nothing is untold, contributions are not checked.
  if (untold.length > 0) expect(account && hasKnownContributions(account), story).toBe(false);

  const isTyped = random(2) === 0;
  if (isTyped) {
    await tellHeld(history, from, story);
    // The holdings are fetched again, since the earlier ones were taken before the shares were
    // typed.
    expect(untoldHoldings(currentHoldings()), story).toEqual([]);
  }
  // Operations from the cut on are read a second time here, on top of any typed shares, and the
  // result is still measured against the plain history.
  await readFiles(broker, history);
  expectTold(history, [story, isTyped ? "typed: what was held before" : "", "then all of it"]);
  expect(untoldHoldings(currentHoldings()), story).toEqual([]);
}

/** The user says what he held on the day before. */
async function tellHeld(history: readonly Operation[], from: string, story: string): Promise<void> {
  const { shares } = truthOf(history.filter(({ day }) => day < from));
  for (const [{ symbol: ticker, isin, name: nom, currency: devise }, held] of shares) {
    // Cost per share, turned from euros into the security's currency. With 1000 euros for 10
    // shares and a rate of 0.8, it is 100 / 0.8 = 125.
    const prixRevient = held.costEur / held.quantity / RATES[devise];
    // Dated one day before the cut, so the typed shares are already there when the first told
    // operation happens.
    const place = { compte: "CTO", compteId: toldAccount(), asOf: addDays(from, -1) } as const;
    const line = { ticker, isin, nom, devise, quantite: held.quantity, prixRevient, ...place };
    await portfolioStore.getState().addPosition(position(line));
  }
  const { journal } = currentHoldings();
  const { gains } = truthOf(history);
  // The true gains come from the whole history, but only sales inside the file can show up in the
  // journal.
  const ofFile = history.filter(({ id, day }) => gains.has(id) && day >= from);
  const inOrder = (amounts: readonly number[]) => amounts.toSorted((a, b) => a - b);
  // Gains are paired by size, not by operation, so both lists are sorted as numbers. A difference
  // below 0.05 euros is accepted.
  expect(inOrder(computeRealizedGains(journal).map(({ gainEur }) => gainEur)), story).toEqual(
    inOrder(ofFile.map(({ id }) => gains.get(id) ?? 0)).map((eur) => expect.closeTo(eur, 1)),
  );
}

test("a file that begins in the middle leaves no wrong figure, and the rest can be told", async () => {
  for (let seed = 1; seed <= Number(process.env.SEEDS ?? 25); seed += 1)
    await tellFromTheMiddle(seed);
});
