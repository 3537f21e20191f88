/*
 * Checks how stored lines and journal entries become one list of positions. Small builders make
 * accounts, lines and entries with fixed dates and amounts, derive sends them through the holdings
 * fixture to deriveEffectivePositions, and shown shortens the result to strings. The cases cover
 * which side supplies each field, the price of a fund without a quote, which stored line a holding
 * replaces, closed holdings, and names, kinds and sectors. Many expectations rest on the order of
 * three dates: bought, typed in a day later, sold in June.
 */
import { describe, expect, test } from "vitest";
import * as entries from "../../testing/entries";
import { holdings } from "../../testing/holdings";
import { position } from "../../testing/positions";
import type { Account } from "../accounts/records";
import type { ToldEntry, TradeEntry } from "../journal/records";
import type { Position } from "../portfolio/records";
import { deriveEffectivePositions } from "./effectivePositions";

/**
 * The matching cases need each of these: two PEAs and a PEA-PME of one owner, a PEA of another
 * owner, a CTO and a life insurance. Changing a type or an owner here changes what several cases
 * prove.
 */
const accounts: Account[] = [
  account("pea-default", "pea"),
  account("cto-default", "cto"),
  account("pea-2", "pea"),
  account("pme", "pea-pme"),
  account("pea-lea", "pea", "lea"),
  account("av", "av"),
];

/**
 * Has to stay a hoisted function declaration, because the accounts list above calls it while the
 * module is still loading.
 */
function account(id: string, type: Account["type"], ownerId = "moi"): Account {
  // Kept inside the function for the same reason: a module constant declared below the list would
  // not be initialised yet when the list is built.
  const createdAt = "2020-01-01T00:00:00.000Z";
  return {
    id,
    type,
    label: id,
    currency: "EUR",
    liquidites: 0,
    apportsNets: 0,
    createdAt,
    ownerId,
  };
}

/**
 * The envelope follows from the start of the id, so "pea-2" gives "PEA", but "pme" and "av" both
 * give "CTO". A case that needs another envelope passes compte itself, since the given fields are
 * spread last and win. The cost of 1 differs from the journal's 20, which shows whose cost ended
 * up in the result.
 */
function line(ticker: string, compteId: string, fields: Partial<Position> = {}): Position {
  return position({
    ticker,
    nom: `${ticker} à moi`,
    quantite: 5,
    prixRevient: 1,
    compte: compteId.startsWith("pea") ? "PEA" : "CTO",
    compteId,
    createdAt: TYPED_ON,
    ...fields,
  });
}

/**
 * A line is created one day after the purchase and before the sale. Moving this date past SOLD_ON
 * would turn the sold lines into lines typed in after the sale, like "BACK" below.
 */
const TYPED_ON = "2025-03-02T00:00:00.000Z";
const BOUGHT_ON = "2025-03-01T10:00:00.000Z";
const SOLD_ON = "2025-06-01T10:00:00.000Z";
/**
 * With a rate of 0.5 € per dollar, the cost in euros (10) and in the instrument's currency (10 /
 * 0.5 = 20) differ, so a mix-up of the two shows in the results.
 */
const ofBroker = { deviseInstrument: "USD", fxRate: 0.5, source: "broker_import" as const };

/** Five shares at 10 €, which are 20 $. */
const buy = (ticker: string, accountId: string, fields: Partial<TradeEntry> = {}) =>
  entries.buy(5, 50, { ticker, accountId, date: BOUGHT_ON, ...ofBroker, ...fields });
/**
 * Sells for the same 50 € that the purchase cost, so a fully sold holding has a realized gain of
 * exactly 0.
 */
const sell = (ticker: string, accountId: string) =>
  entries.sell(5, 50, { ticker, accountId, date: SOLD_ON, ...ofBroker });
/**
 * Tells of a security without telling how many shares there are, so a stored line has to keep its
 * own count.
 */
const dividend = (ticker: string, accountId: string) =>
  entries.dividend(1, { ticker, accountId, date: SOLD_ON });

/**
 * Known to the market as "AIR.PA" through the symbols in derive, which lets cases name one
 * security in two ways.
 */
const AIR_ISIN = "NL0000235190";

/**
 * Every case gets the same discovered sector for NVDA and the same market symbol for the ISIN. A
 * case that needs other accounts has to call deriveEffectivePositions directly.
 */
function derive(positions: Position[], told: ToldEntry[], includeClosed = false) {
  const tickerSectors = { NVDA: "tech_memoire" };
  const marketSymbols = { [AIR_ISIN]: "AIR.PA" };
  return deriveEffectivePositions(
    holdings({ positions, told, accounts, tickerSectors, marketSymbols }),
    { includeClosed },
  );
}

/**
 * Leaves ticker, account and quantity, as in "TTE cto-default 5", which is enough to see whether
 * two sources were merged or listed side by side.
 */
const shown = (lines: Position[], told: ToldEntry[]) =>
  derive(lines, told).map(({ ticker, compteId, quantite }) => `${ticker} ${compteId} ${quantite}`);

test("a holding takes the user's words and the journal's figures", () => {
  const stored = line("DCAM.PA", "pea-2", {
    nom: "Monde",
    notes: "long terme",
    stopLoss: 15,
    secteur: "or",
  });
  // The name, notes, stop loss and sector stay as typed, while the cost of 1 becomes 20 $ with 10
  // € beside it. Comparing the whole object also catches a field that was added or lost.
  expect(derive([stored], [buy("DCAM.PA", "pea-2")])).toEqual([
    {
      ...stored,
      quantite: 5,
      prixRevient: 20,
      devise: "USD",
      prixRevientEurHistorique: 10,
      firstBuyDate: BOUGHT_ON,
    },
  ]);
});

// Each row gives the day of the typed price, the splits and the expected price. The purchase on 1
// March costs 500 / 4 = 125 a unit. It is later than 31 January and replaces 120, but earlier than
// 30 April, where 120 stays. In the last row a split follows the typed price, so 125 is the price
// of units that no longer exist and 120 stays as well.
test.each([
  ["a purchase since tells a newer one", "2025-01-31", [], 125],
  ["a later statement holds", "2025-04-30", [], 120],
  ["units that were split since have another price", "2025-01-31", [2], 120],
])("of a fund without a quote, %s", (_name, day, splits, coursManuel) => {
  // Only a line with valorisationManuelle may take its price from a trade, so the flag is needed
  // for the first row to reach 125.
  const fund = line("manual:fund", "av", {
    valorisationManuelle: true,
    coursManuel: 120,
    coursManuelDate: `${day}T00:00:00.000Z`,
    asOf: "2025-01-31",
  });
  const place = { ticker: fund.ticker, accountId: "av" };
  const told = [
    entries.buy(4, 500, { ...place, date: BOUGHT_ON }),
    ...splits.map((to) => entries.split(1, to, { ...place, date: SOLD_ON })),
  ];
  expect(derive([fund], told)[0]?.coursManuel).toBe(coursManuel);
});

// A replaced line leaves one entry in the list, an unrelated one leaves two. In the case that
// expects 10, three sources of five shares meet: the ISIN line and the purchase tell of the same
// five, and the line under the market symbol adds five more.
describe("which stored line a holding replaces", () => {
  test.each([
    {
      name: "the same ticker with or without its suffix",
      lines: [line("TTE", "cto-default")],
      told: [buy("TTE.PA", "cto-default", { deviseInstrument: "EUR" })],
      positions: ["TTE cto-default 5"],
    },
    {
      name: "what the journal knows by the line's ISIN",
      lines: [line("MC.PA", "pea-2", { isin: "FR0000121014" })],
      told: [buy("FR0000121014", "pea-2", { deviseInstrument: "EUR" })],
      positions: ["MC.PA pea-2 5"],
    },
    {
      name: "what the journal knows by the ISIN of the line's market symbol",
      lines: [line("AIR.PA", "pea-2")],
      told: [buy(AIR_ISIN, "pea-2", { deviseInstrument: "EUR" })],
      positions: ["AIR.PA pea-2 5"],
    },
    {
      name: "its own, and what was added since under its market symbol",
      lines: [line(AIR_ISIN, "pea-2"), line("AIR.PA", "pea-2")],
      told: [buy(AIR_ISIN, "pea-2", { deviseInstrument: "EUR" })],
      positions: ["AIR.PA pea-2 10"],
    },
    {
      name: "not another company of another currency",
      lines: [line("AI", "cto-default", { devise: "USD" })],
      told: [buy("AI.PA", "cto-default", { deviseInstrument: "EUR" })],
      positions: ["AI cto-default 5", "AI.PA cto-default 5"],
    },
    {
      name: "not another company on another exchange",
      lines: [line("SAN.MC", "cto-default")],
      told: [buy("SAN.PA", "cto-default")],
      positions: ["SAN.MC cto-default 5", "SAN.PA cto-default 5"],
    },
    {
      name: "not another company with the same root, whatever the order",
      lines: [line("SAN.MC", "cto-default"), line("SAN.PA", "cto-default")],
      told: [buy("SAN.PA", "cto-default")],
      positions: ["SAN.MC cto-default 5", "SAN.PA cto-default 5"],
    },
    {
      name: "each its own when the journal holds both",
      lines: [line("SAN.PA", "cto-default")],
      told: [buy("SAN.MC", "cto-default"), buy("SAN.PA", "cto-default")],
      positions: ["SAN.MC cto-default 5", "SAN.PA cto-default 5"],
    },
    {
      name: "an old line of the default PEA, now kept in another one",
      lines: [line("AIR.PA", "pea-default")],
      told: [buy("AIR.PA", "pea-2")],
      positions: ["AIR.PA pea-2 5"],
    },
    {
      name: "not the old PEA's when the journal keeps a PEA-PME",
      lines: [line("AIR.PA", "pea-default")],
      told: [buy("AIR.PA", "pme")],
      positions: ["AIR.PA pme 5", "AIR.PA pea-default 5"],
    },
    {
      name: "not the spouse's",
      lines: [line("AIR.PA", "pea-default")],
      told: [buy("AIR.PA", "pea-lea")],
      positions: ["AIR.PA pea-lea 5", "AIR.PA pea-default 5"],
    },
    {
      name: "not that of a life insurance",
      lines: [line("AIR.PA", "av", { compte: "PEA" })],
      told: [buy("AIR.PA", "pea-2")],
      positions: ["AIR.PA pea-2 5", "AIR.PA av 5"],
    },
    {
      name: "none when all was sold since",
      lines: [line("AIR.PA", "pea-2")],
      told: [buy("AIR.PA", "pea-2"), sell("AIR.PA", "pea-2")],
      positions: [],
    },
    {
      name: "none when the journal only knows its dividends",
      lines: [line("AIR.PA", "pea-2")],
      told: [dividend("AIR.PA", "pea-2")],
      positions: ["AIR.PA pea-2 5"],
    },
  ])("$name", ({ lines, told, positions }) => {
    // Compares the complete list, so a holding counted twice, a lost one or a changed order fails
    // too.
    expect(shown(lines, told)).toEqual(positions);
  });

  test("none of another account when the default PEA was converted", () => {
    const converted = accounts.map((each) =>
      each.id === "pea-default" ? { ...each, type: "cto" as const } : each,
    );
    // The line builder still writes "PEA" as the envelope because of the id, although the
    // account's type is now "cto".
    const positions = [line("AIR.PA", "pea-default")];
    const told = [buy("AIR.PA", "cto-default")];
    const held = deriveEffectivePositions(holdings({ positions, told, accounts: converted }));
    // Two fives mean that both stay apart; a line wrongly taken for the purchase in the other
    // account would leave a single one.
    expect(held.map(({ quantite }) => quantite)).toEqual([5, 5]);
  });

  test("asking for closed lines adds them and hides nothing that is held", () => {
    // Four fates: "SOLD" was typed in before the sale, "BACK" after it and so is held again,
    // "MOVED" has its entries in another PEA, and "PAID" has nothing but a dividend.
    const lines = [
      line("SOLD", "cto-default"),
      line("BACK", "cto-default", { createdAt: "2025-09-01T00:00:00.000Z" }),
      line("MOVED", "pea-default"),
      line("PAID", "cto-default"),
    ];
    const told = [
      ...["SOLD", "BACK"].flatMap((ticker) => [
        buy(ticker, "cto-default"),
        sell(ticker, "cto-default"),
      ]),
      buy("MOVED", "pea-2"),
      sell("MOVED", "pea-2"),
      dividend("PAID", "cto-default"),
    ];
    const positions = derive(lines, told, true);
    // Asking for closed lines may only add to the list: without them it has to equal the default
    // one, in content and in order.
    expect(positions.filter(({ isClosed }) => !isClosed)).toEqual(derive(lines, told));
    const closed = positions.filter(({ isClosed }) => isClosed);
    // "BACK" is absent although its entries end in a sale, because its later line is still held.
    expect(closed.map(({ ticker }) => ticker)).toEqual(["SOLD", "MOVED"]);
    expect(closed[0]).toMatchObject({
      nom: "SOLD à moi",
      quantite: 0,
      realizedGainEur: 0,
      closedReason: "sold",
      lastSellDate: SOLD_ON,
    });
  });
});

describe("names, kinds and sectors", () => {
  const etf = { instrumentName: "Amundi World", instrumentType: "Etf" };

  // Each row checks just the fields it names. A line called "X" like its ticker takes the
  // journal's name, and "Etf" becomes the type "ETF" with the sector for funds. The "robotique"
  // typed on one NVDA line also reaches the other and beats the discovered "tech_memoire".
  // "SOL-USD" and "BRK-B" look alike, yet only the first is a crypto asset.
  test.each([
    {
      name: "a fund of the journal alone",
      lines: [],
      told: [buy("X", "pea-2", etf)],
      position: {
        nom: "Amundi World",
        type: "ETF",
        secteur: "etf_diversifie",
        compte: "PEA",
        stopLoss: null,
      },
    },
    {
      name: "a line without a name of its own",
      lines: [line("X", "pea-2", { nom: "X", devise: "USD" })],
      told: [buy("X", "pea-2", etf)],
      position: { nom: "Amundi World", type: "ETF", secteur: "etf_diversifie" },
    },
    {
      name: "a share with a discovered sector",
      lines: [],
      told: [buy("NVDA", "cto-default")],
      position: { nom: "NVDA", type: "ACTION", secteur: "tech_memoire", compte: "CTO" },
    },
    {
      name: "a share of the built-in table",
      lines: [line("TTE.PA", "pea-2", { secteur: "autre" })],
      told: [],
      position: { secteur: "energie" },
    },
    {
      name: "another line's sector first",
      lines: [line("NVDA", "pea-2"), line("NVDA", "av", { secteur: "robotique" })],
      told: [],
      position: { secteur: "robotique" },
    },
    {
      name: "an SCPI",
      lines: [line("PIERRE", "av", { type: "SCPI" })],
      told: [],
      position: { secteur: "immobilier_scpi" },
    },
    {
      name: "a crypto asset of the journal alone",
      lines: [],
      told: [buy("SOL-USD", "cto-default", { instrumentName: "Solana" })],
      position: { type: "CRYPTO", secteur: "crypto" },
    },
    {
      name: "a class of shares, which is written alike",
      lines: [],
      told: [buy("BRK-B", "cto-default")],
      position: { type: "ACTION", secteur: "autre" },
    },
    {
      name: "nothing known",
      lines: [line("???", "av")],
      told: [],
      position: { secteur: "autre" },
    },
  ])("$name", ({ lines, told, position }) => {
    // Looks at the first position alone, so the line under test has to come first in a row with
    // several.
    expect(derive(lines, told)[0]).toMatchObject(position);
  });
});
