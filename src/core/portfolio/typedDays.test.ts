import { expect, test } from "vitest";
import type { Account } from "../accounts/records";
import type { Position } from "./records";
import { withTypedDays } from "./typedDays";

const TYPED: Position = {
  ticker: "TTE.PA",
  nom: "TotalEnergies",
  quantite: 10,
  prixRevient: 50,
  stopLoss: null,
  devise: "EUR",
  type: "ACTION",
  compte: "PEA",
  compteId: "pea",
  asOf: "2026-01-15",
};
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
const BEFORE = { positions: [TYPED], accounts: [ACCOUNT] };
const TODAY = "2026-03-05";

test.each<[string, Partial<Position>, string]>([
  ["more shares", { quantite: 12 }, TODAY],
  ["another cost", { prixRevient: 49 }, TODAY],
  ["a note", { notes: "for Léa" }, "2026-01-15"],
  ["a statement of another day", { quantite: 12, asOf: "2026-02-28" }, "2026-02-28"],
])("a line with %s is as of %s", (_name, changes, day) => {
  const { positions } = withTypedDays(BEFORE, { positions: [{ ...TYPED, ...changes }] }, TODAY);
  expect(positions).toMatchObject([{ asOf: day }]);
});

test("a new line and each amount of an account have days of their own", () => {
  const added = { ...TYPED, ticker: "AIR.PA", asOf: undefined } as unknown as Position;
  const change = {
    positions: [TYPED, added],
    accounts: [{ ...ACCOUNT, apportsNets: 900, label: "Mine" }],
  };
  const { positions, accounts } = withTypedDays(BEFORE, change, TODAY);
  expect(positions.map(({ asOf }) => asOf)).toEqual(["2026-01-15", TODAY]);
  expect(accounts).toMatchObject([{ liquiditesAsOf: "2026-01-15", apportsNetsAsOf: TODAY }]);
});
