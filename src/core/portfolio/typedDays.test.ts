/*
 * Checks that withTypedDays dates the two amounts apart: contributions rise from 0 to 900 and get
 * the day of the change, while the cash, still 200, keeps its earlier day.
 */
import { expect, test } from "vitest";
import type { Account } from "../accounts/records";
import { withTypedDays } from "./typedDays";

const ACCOUNT: Account = {
  id: "pea",
  type: "pea",
  label: "PEA",
  currency: "EUR",
  liquidites: 200,
  liquiditesAsOf: "2026-01-15",
  apportsNets: 0,
  createdAt: "2020-01-01T00:00:00.000Z",
};
const TODAY = "2026-03-05";

test("each amount of an account has a day of its own", () => {
  const change = { accounts: [{ ...ACCOUNT, apportsNets: 900, label: "Mine" }] };
  const { accounts } = withTypedDays({ accounts: [ACCOUNT] }, change, TODAY);
  expect(accounts).toMatchObject([{ liquiditesAsOf: "2026-01-15", apportsNetsAsOf: TODAY }]);
});
