/*
 * Runs forecastList on small accounts and checks what it tells before an import: lines renamed,
 * replaced, switched, outdated or miscounted, and the money that they cost. `line` builds
 * positions of one account, `forecast` turns held and listed ones into facts and a list, and each
 * test reads the part of the result that it is about. Where the outcome turns on which side is
 * later, the test sets the days itself.
 */
import { expect, test } from "vitest";
import { byId } from "../../../core/journal/storedJournal";
import type { Facts } from "../../../core/portfolio/facts";
import { positionKey } from "../../../core/portfolio/lines/lines";
import type { Position } from "../../../core/portfolio/records";
import { emptyPortfolio } from "../../../core/portfolio/state";
import { account } from "../../../testing/accounts";
import { buy } from "../../../testing/entries";
import { position } from "../../../testing/positions";
import { forecastList, type ListChoices } from "./forecastList";
import { replacedLineText } from "./replacedLineText";

/**
 * `fields` comes last and so overrides what is set here. The amounts of money expected below rest
 * on a prixRevient of 50 where a test gives none.
 */
const line = (ticker: string, nom: string, quantite: number, fields: Partial<Position> = {}) =>
  position({ ticker, nom, quantite, compte: "CTO", compteId: "cto", ...fields });

function forecast(
  held: Position[],
  listed: Position[],
  facts: Partial<Facts> = {},
  choices: ListChoices = {},
) {
  const known = { ...emptyPortfolio(), fxRates: null, accounts: [account("cto")], positions: held };
  // Each listed position stands both for what the file gives and for the line that it becomes, so
  // the two can't differ in these tests.
  const list = { accountId: "cto", snapshot: listed.map((one) => ({ given: one, line: one })) };
  return forecastList(list, choices, {
    ...known,
    transactions: new Map(),
    deleted: new Map(),
    ...facts,
  });
}

test.each<[string, held: Position, listed: Position, same: string | undefined]>([
  ["a symbol misread", line("MC.PA", "LVMH", 50), line("LVMH", "LVMH Moët Hennessy", 52), "LVMH"],
  [
    "another listing",
    line("CW8.PA", "MSCI World", 50),
    line("EUNL.DE", "MSCI World", 52),
    "EUNL.DE",
  ],
  [
    "no symbol",
    line("CW8.PA", "MSCI World", 50),
    line("manual:a", "Amundi MSCI World", 52),
    "manual:a",
  ],
  ["names that differ", line("A.PA", "MSCI World", 50), line("B.PA", "MSCI Europe", 52), undefined],
])("the next list with %s", (_name, held, listed, same) => {
  const { replaced, unnamed, notListed } = forecast([held], [listed]);
  const asked = unnamed.map((one) => one.same?.given.ticker);
  // The same line, a question that proposes so, or both are named.
  const outcome = asked.length > 0 ? asked : replaced.map(({ line: shown }) => shown.ticker);
  // A question without a proposal would give [undefined], which fails against the empty list:
  // names that differ must raise no question at all.
  expect(outcome).toEqual(same ? [same] : []);
  expect(notListed.map(positionKey)).toEqual(same ? [] : [positionKey(held)]);
});

// The list is of 2026-03-01 and says 12. A line typed a day later stays at 10, and the text still
// names the 12; one typed in February goes from 10 to 12.
test.each([
  ["a line typed since keeps its number", "2026-03-02", /: 10\. .* 12\.$/],
  ["one typed before takes that of the list", "2026-02-20", /10 titres deviennent 12/],
])("%s, and both are named", (_name, asOf, text) => {
  const held = line("MC.PA", "LVMH", 10, { asOf });
  const { replaced } = forecast([held], [line("MC.PA", "LVMH", 12, { asOf: "2026-03-01" })]);
  expect(replaced.map(replacedLineText)).toEqual([expect.stringMatching(text)]);
});

test("a fund in euros that its insurer has renamed is proposed as the same", () => {
  // Both funds are a single unit with its worth in coursManuel. Key, name and worth all differ, so
  // the proposal can't come from an equal one.
  const fund = (id: string, nom: string, coursManuel: number) =>
    line(`manual:${id}`, nom, 1, {
      secteur: "fonds_euro",
      valorisationManuelle: true,
      coursManuel,
    });
  const held = fund("a", "Fonds Euro Nouvelle Génération", 8200);
  const renamed = fund("b", "Euro Objectif Climat", 10_900);
  expect(forecast([held], [renamed]).unnamed[0]?.same?.line.nom).toBe("Euro Objectif Climat");
});

test("a fund whose money has gone to another one is offered for removal, and no money is asked for", () => {
  const fund = (nom: string, prixRevient: number, coursManuel: number) =>
    line(`manual:${nom}`, nom, 1, { valorisationManuelle: true, prixRevient, coursManuel });
  const money = { liquidites: 10, liquiditesAsOf: "2026-01-02" };
  const accounts = [account("cto", { ...money, apportsNets: 80_000 })];
  const euros = fund("Euros", 72_000, 80_000);
  const left = fund("Immobilier", 900, 1000);
  const listed = [left, fund("Obligations", 80_000, 80_100)];
  const { switched, spentEur } = forecast([euros, left], listed, { accounts });
  // The list is worth 81,100, less 1,000 for the fund that stays: 80,100 is more than half of the
  // 80,000 that left.
  expect(switched).toEqual([euros]);
  // What left counts at its worth, 72,000 × 80,000 / 72,000 = 80,000, just what the new fund cost.
  // At bare cost, 8,000 would seem to be missing.
  expect(spentEur).toBeUndefined();
  // Without the new fund nothing has grown, so the money can't have moved there.
  expect(forecast([euros, left], [left], { accounts }).switched).toEqual([]);
});

test("an older list offers to leave out what was sold since", () => {
  const held = line("A.PA", "A", 10, { asOf: "2026-06-30" });
  const listed = [held, line("B.PA", "Bank", 12)];
  const outdatedOf = (asOf: string, gone: string[] = []) => {
    const { outdated, takenCount } = forecast(
      [held],
      listed.map((one) => ({ ...one, asOf })),
      {},
      { gone },
    );
    return [outdated.map(({ nom }) => nom), takenCount];
  };
  expect(outdatedOf("2026-03-31")).toEqual([["Bank"], 2]);
  // Leaving the line out lowers the count, but it stays in `outdated`, which is worked out without
  // `gone`: the offer doesn't vanish once it is taken.
  expect(outdatedOf("2026-03-31", [positionKey(listed[1] as Position)])).toEqual([["Bank"], 1]);
  expect(outdatedOf("2026-07-31")).toEqual([[], 2]);
});

test("what the journal counts otherwise is named with both numbers, on the day of the list", () => {
  const purchase = (ticker: string, quantity: number, day: string) =>
    buy(quantity, 100, { accountId: "cto", ticker, instrumentName: ticker, date: day });
  // Entries after the list's day don't count: of 4 and 2 shares, the 2 of March stay out and the 4
  // agree with the list. The last purchase has another ticker than its listed line, and is found
  // by its name.
  const transactions = byId([
    { ...purchase("MC.PA", 4, "2026-01-05"), id: "a" },
    { ...purchase("MC.PA", 2, "2026-03-05"), id: "b" },
    { ...purchase("OR.PA", 3, "2026-01-05"), id: "c" },
    { ...purchase("AI.PA", 1, "2026-01-05"), id: "d" },
    { ...purchase("SU.PA", 6, "2026-01-05"), id: "e", instrumentName: "Schneider" },
  ]);
  const listed = [
    line("MC.PA", "MC.PA", 4),
    line("OR.PA", "OR.PA", 5),
    line("manual:a", "Schneider", 6),
  ];
  const dated = listed.map((one) => ({ ...one, asOf: "2026-02-01" }));
  const { toldByJournal, miscounted } = forecast([], dated, { transactions });
  expect(toldByJournal.map(({ ticker }) => ticker)).toEqual(["MC.PA", "manual:a"]);
  // Listed securities come first, then those that only the journal knows, with 0 as listed.
  expect(miscounted.map((one) => [one.line.ticker, one.listed, one.counted])).toEqual([
    ["OR.PA", 5, 3],
    ["AI.PA", 0, 1],
  ]);
});

// At 50 a share, 30 more make 1500, 10 fewer −500, and 12 in place of 10 make 100. A new cost for
// as many shares is no spending, and an account that held nothing isn't asked.
test.each<[string, held: Position[], listed: Position[], spentEur: number | undefined]>([
  ["30 shares more", [line("TTE.PA", "Total", 30)], [line("TTE.PA", "Total", 60)], 1500],
  ["some sold", [line("TTE.PA", "Total", 30)], [line("TTE.PA", "Total", 20)], -500],
  ["one in place of another", [line("A.PA", "A", 10)], [line("B.PA", "Bank", 12)], 100],
  [
    "another cost of as many shares",
    [line("A.PA", "A", 1000)],
    [line("A.PA", "A", 1000, { prixRevient: 50.01 })],
    undefined,
  ],
  ["the first shares", [], [line("A.PA", "A", 10)], undefined],
])(
  "a list with %s asks for the money, unless it was typed since",
  (_name, held, listed, spentEur) => {
    const asked = (day: string) => {
      // Both amounts carry the same day, since a single older one is enough to ask.
      const money = {
        liquidites: 5000,
        liquiditesAsOf: day,
        apportsNets: 9000,
        apportsNetsAsOf: day,
      };
      const dated = listed.map((one) => ({ ...one, asOf: "2026-03-01" }));
      return forecast(held, dated, { accounts: [account("cto", money)] }).spentEur;
    };
    expect(asked("2026-01-02")).toBe(spentEur);
    // Money typed on the list's own day isn't older than it.
    expect(asked("2026-03-01")).toBeUndefined();
  },
);
