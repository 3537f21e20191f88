/*
 * Checks `datedFigures` and `dayTypedAfter` together with the derived accounts: a deposit must
 * raise the shown amounts by its full 200, whichever figures were typed before or after it.
 */
import { expect, test } from "vitest";
import { cash } from "../../../testing/entries";
import { position } from "../../../testing/positions";
import type { Account } from "../../accounts/records";
import { deriveAccountsFromJournal } from "../accounts/derivedAccounts";
import type { Facts } from "../facts";
import { initialState } from "../state";
import { datedFigures, dayTypedAfter } from "./datedFigures";
import { factsWith, holdingsIf } from "./factsAfter";

/**
 * Never typed, typed before the deposit of 1 March, and typed after it.
 */
const DAYS = [undefined, "2026-01-15", "2026-06-01"];

/**
 * A figure without a day is left at 0, as if nobody had typed it.
 */
const factsOf = (cashDay?: string, paidInDay?: string, sharesDay?: string): Facts => {
  const account: Account = {
    id: "cto",
    type: "cto",
    label: "",
    currency: "EUR",
    createdAt: "",
    liquidites: cashDay ? 500 : 0,
    apportsNets: paidInDay ? 1000 : 0,
    ...(cashDay && { liquiditesAsOf: cashDay }),
    ...(paidInDay && { apportsNetsAsOf: paidInDay }),
  };
  const shares = sharesDay && position({ compteId: "cto", asOf: sharesDay });
  const positions = shares ? [shares] : [];
  return {
    ...initialState(),
    transactions: new Map(),
    deleted: new Map(),
    accounts: [account],
    positions,
  };
};

// Three days for each of three figures make 27 cases.
test.each(
  DAYS.flatMap((ofCash) =>
    DAYS.flatMap((ofPaidIn) => DAYS.map((ofShares) => ({ ofCash, ofPaidIn, ofShares }))),
  ),
)(
  "a deposit counts whole, or the user is asked: cash of $ofCash, contributions of $ofPaidIn, shares of $ofShares",
  ({ ofCash, ofPaidIn, ofShares }) => {
    const facts = factsOf(ofCash, ofPaidIn, ofShares);
    const deposit = cash("CASH_DEPOSIT", 200, {
      accountId: "cto",
      date: "2026-03-01T12:00:00.000Z",
      source: "manual",
    });
    // With a figure of 1 June the answer is that day, and the deposit is then marked as coming on
    // top of it. With figures of 15 January alone nothing is asked.
    const asked = dayTypedAfter({ day: "2026-03-01" }, datedFigures("cto", facts), {});
    const counted = asked ? { ...deposit, onTopOf: asked } : deposit;
    const [shown] = deriveAccountsFromJournal(holdingsIf(factsWith(facts, counted), "cto"));
    // 700 with typed cash, 200 without.
    expect(shown?.liquidites).toBe((ofCash ? 500 : 0) + 200);
    if (ofPaidIn) expect(shown?.apportsNets).toBe(1200);
  },
);
