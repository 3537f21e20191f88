/*
 * Checks how readPortfolio turns whatever was stored into a usable portfolio, and that
 * storedPortfolio gives it back without loss. The helpers build a document that needs no repair,
 * and each test spoils or removes one part of it. Besides the data, the tests watch isRepaired: a
 * repair has to be reported, and a tidy or empty document must not be.
 */
import { describe, expect, test, vi } from "vitest";
import { position } from "../../../testing/positions";
import type { Account } from "../../accounts/records";
import { dayKey } from "../../format/calendar";
import type { Position } from "../records";
import { readPortfolio, storedPortfolio } from "./readDocument";

const createdAt = "2024-01-01T00:00:00.000Z";

/**
 * The account and the day are filled in because a line without them would be migrated, and
 * isRepaired would be true in tests about something else.
 */
const line = (fields: Partial<Position> = {}) =>
  position({ compteId: "pea-default", asOf: "2026-01-15", ...fields });

/**
 * The cash has a day since it isn't 0; the contributions are 0 and so need none.
 */
const account: Account = {
  id: "pea-default",
  type: "pea",
  label: "PEA",
  currency: "EUR",
  liquidites: 1200,
  liquiditesAsOf: "2026-01-15",
  apportsNets: 0,
  createdAt,
  ownerId: "moi",
};

/**
 * Every part is present and in its current form, so that a reading differs from it only through
 * the fields a test passes in. Those replace whole parts and aren't merged into them.
 */
function document(fields: Record<string, unknown> = {}) {
  return {
    positions: [line()],
    liquidites: { PEA: 1200, CTO: 0 },
    apportsNets: { PEA: 0, CTO: 0 },
    accounts: [account],
    titulaires: [{ id: "moi", nom: "Moi", createdAt }],
    customSectors: [],
    tickerSectors: {},
    marketSymbols: { FR0000120271: "TTE.PA" },
    priceSymbols: { "IWDA.AS": "EUNL.DE" },
    marketKinds: { FR0000120271: "EQUITY" },
    isDemoMode: false,
    ...fields,
  };
}

test("an optional field of another kind counts as missing, and its record still counts", () => {
  // Five fields of the wrong kind in one line, two more in the account below. None of them is
  // needed for the line to count.
  const stored = { ...line(), isin: 12, secteur: 7, notes: {}, stopLoss: "x", nom: null };
  const broken = { ...account, broker: 4, versementsProgrammes: "monthly" };
  const { positions, accounts, unreadable } = readPortfolio(
    document({ positions: [stored], accounts: [broken] }),
  ).document;
  expect(positions).toMatchObject([{ ticker: "TTE.PA", nom: "TTE.PA", stopLoss: null }]);
  for (const field of ["isin", "secteur", "notes"]) {
    expect(positions[0]).not.toHaveProperty(field);
  }
  expect(accounts[0]).toEqual(account);
  // Empty lists here mean that neither record was set aside as unreadable because of its bad
  // fields.
  expect(unreadable).toMatchObject({ positions: [], accounts: [] });
});

/**
 * Removes the key itself, as in a line stored before the field existed, rather than setting it to
 * undefined.
 */
function withoutAccount({ compteId, ...others }: Position) {
  return others;
}

// Each case gives a line in an older form and the fields expected after reading. For pence, 1234
// has to become 12.34 while the quantity of 10 stays as it is.
describe("stored lines in an older form", () => {
  test.each([
    {
      name: "pence",
      stored: line({ devise: "GBX", prixRevient: 1234, stopLoss: 1000, coursManuel: 1300 }),
      read: { devise: "GBP", prixRevient: 12.34, stopLoss: 10, coursManuel: 13, quantite: 10 },
    },
    {
      name: "pence without stop",
      stored: line({ devise: "GBp", prixRevient: 250 }),
      read: { devise: "GBP", prixRevient: 2.5, stopLoss: null },
    },
    {
      name: "PEA without account",
      stored: withoutAccount(line()),
      read: { compteId: "pea-default" },
    },
    {
      name: "other envelope without account",
      stored: withoutAccount(line({ compte: "CTO" })),
      read: { compteId: "cto-default" },
    },
    {
      name: "fund filed as a share",
      stored: line({ secteur: "etf_diversifie" }),
      read: { type: "ETF" },
    },
    {
      name: "metal without id",
      stored: line({ ticker: "XAU.GRAM", type: "METAL" }),
      read: { id: expect.stringMatching(/^metal-./) },
    },
  ])("$name", ({ stored, read }) => {
    const first = readPortfolio(document({ positions: [stored] }));
    expect(first.document.positions[0]).toMatchObject(read);
    expect(first.isRepaired).toBe(true);

    // Reading the result again must change nothing: a price of 12.34 divided once more would be
    // 0.1234, and a metal would get another id at every start. The clone ensures that the second
    // reading shares no objects with the first.
    const second = readPortfolio(structuredClone(first.document));
    expect(second.document.positions).toEqual(first.document.positions);
    expect(second.isRepaired).toBe(false);
  });

  test("a tidy document is read as it is", () => {
    const { document: read, isRepaired } = readPortfolio(document());
    // A round trip: what would be written equals what was stored, with no field added or dropped.
    expect(storedPortfolio(read)).toEqual(document());
    expect(isRepaired).toBe(false);
  });
});

// The list is kept or dropped as a whole. An empty date is accepted but a missing one isn't, and a
// text in prixPart costs the entry its sound montant as well.
test.each<[string, unknown, boolean]>([
  [
    "a figure and a payment",
    [
      { date: "2026-01-15", quantite: 10 },
      { date: "", montant: 5 },
    ],
    true,
  ],
  ["a figure without a day", [{ quantite: 10 }], false],
  ["a text for an amount", [{ date: "2026-01-15", prixPart: "12", montant: 5 }], false],
  ["no list", { date: "2026-01-15" }, false],
])("what was said of a line: %s", (_name, said, isSound) => {
  const [read] = readPortfolio(document({ positions: [{ ...line(), said }] })).document.positions;
  // When the list is refused, the line itself must come through unharmed, merely without it.
  expect(read).toEqual(isSound ? { ...line(), said } : line());
});

describe("documents that lack something", () => {
  test("a restored backup gets its accounts, from lines and cash, and the default holder", () => {
    // Only lines and cash are given. The PEA account can come only from its 300 in cash, as it has
    // no line, and the CTO account only from its line, as its cash is 0.
    const { document: read, isRepaired } = readPortfolio({
      positions: [line({ compte: "CTO", compteId: "cto-default" })],
      liquidites: { PEA: 300, CTO: 0 },
    });
    expect(read.accounts.map(({ id, liquidites, ownerId }) => [id, liquidites, ownerId])).toEqual([
      ["pea-default", 300, "moi"],
      ["cto-default", 0, "moi"],
    ]);
    expect(read.titulaires.map(({ id }) => id)).toEqual(["moi"]);
    expect(isRepaired).toBe(true);
  });

  test("the cash of a portfolio without any line survives", () => {
    // CTO is left out on purpose: a missing envelope is read as 0, while the 1200 of the other
    // finds its way into a new account.
    const { document: read } = readPortfolio({ positions: [], liquidites: { PEA: 1200 } });
    expect(read.liquidites).toEqual({ PEA: 1200, CTO: 0 });
    expect(read.accounts[0]).toMatchObject({ id: "pea-default", liquidites: 1200 });
  });

  test("the default holder comes before the stored ones", () => {
    const lea = { id: "lea", nom: "Léa", createdAt };
    const { document: read, isRepaired } = readPortfolio(document({ titulaires: [lea] }));
    expect(read.titulaires.map(({ id }) => id)).toEqual(["moi", "lea"]);
    expect(isRepaired).toBe(true);
  });

  test("sectors that say nothing are asked again", () => {
    const tickerSectors = { A: "autre", B: "energie" };
    // The rest pattern gathers all that is returned beside the document, so the comparison below
    // also fails if another flag appears.
    const { document: read, ...found } = readPortfolio(document({ tickerSectors }));
    expect(read.tickerSectors).toEqual({ B: "energie" });
    expect(found).toEqual({ isRepaired: true, isMissingSectors: true });
  });

  test("a line without a readable quantity counts nowhere, and isn't lost", () => {
    // The reading is expected to report the broken line; this silences one such message, and a
    // second would still be printed.
    vi.spyOn(console, "error").mockReturnValueOnce();
    const broken = { ...line(), quantite: null };
    const { document: read } = readPortfolio(document({ positions: [broken, line()] }));
    expect(read.positions).toEqual([line()]);
    // The broken line is written back untouched, but after the readable ones, although it was
    // stored first.
    expect(storedPortfolio(read).positions).toEqual([line(), broken]);
  });

  test("nothing stored is an empty portfolio that isn't written back", () => {
    const { document: read, isRepaired } = readPortfolio(null);
    expect(read).toMatchObject({ positions: [], accounts: [], isDemoMode: false });
    // With isRepaired at false, a first start has no reason to write an empty document.
    expect(isRepaired).toBe(false);
  });
});

test("what was typed before its day was kept is true as of the first start that keeps it", () => {
  // Takes the days out of otherwise current records, so that the missing day is the one thing to
  // repair.
  const { asOf: _line, ...oldLine } = line();
  const { liquiditesAsOf: _cash, ...oldAccount } = account;
  const read = readPortfolio(document({ positions: [oldLine], accounts: [oldAccount] }));
  const today = dayKey(new Date());
  expect(read.isRepaired).toBe(true);
  expect(read.document.positions).toMatchObject([{ asOf: today }]);
  expect(read.document.accounts).toMatchObject([{ liquiditesAsOf: today }]);
  // The contributions are 0, and an amount of 0 is given no day.
  expect(read.document.accounts[0]).not.toHaveProperty("apportsNetsAsOf");
});
