import { describe, expect, test } from "vitest";
import type { Account } from "../accounts/records";
import type { Transaction } from "../journal/records";
import type { Position } from "../portfolio/records";
import { deriveEffectivePositions } from "./effectivePositions";

const accounts: Account[] = [
  account("pea-default", "pea"),
  account("cto-default", "cto"),
  account("pea-2", "pea"),
  account("pea-lea", "pea", "lea"),
  account("av", "av"),
];

function account(id: string, type: Account["type"], ownerId = "moi"): Account {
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

function line(ticker: string, compteId: string, fields: Partial<Position> = {}): Position {
  return {
    ticker,
    nom: `${ticker} à moi`,
    quantite: 99,
    prixRevient: 1,
    stopLoss: null,
    devise: "EUR",
    type: "ACTION",
    compte: compteId.startsWith("pea") ? "PEA" : "CTO",
    compteId,
    createdAt: "2025-01-01T00:00:00.000Z",
    ...fields,
  };
}

let entryCount = 0;
function trade(
  type: "BUY" | "SELL",
  ticker: string,
  accountId: string,
  quantity: number,
  fields: { date?: string; instrumentName?: string; instrumentType?: string } = {},
): Transaction {
  entryCount += 1;
  return {
    id: `entry-${entryCount}`,
    type,
    date: "2025-03-01T10:00:00.000Z",
    accountId,
    source: "manual",
    ticker,
    quantity,
    priceLocal: 20,
    deviseInstrument: "USD",
    fxRate: 0.5,
    amountEur: (type === "BUY" ? -10 : 10) * quantity,
    ...fields,
  };
}

const buy = (ticker: string, accountId: string, fields = {}) =>
  trade("BUY", ticker, accountId, 5, fields);
const sell = (ticker: string, accountId: string, fields = {}) =>
  trade("SELL", ticker, accountId, 5, { date: "2025-06-01T10:00:00.000Z", ...fields });

function dividend(ticker: string, accountId: string): Transaction {
  entryCount += 1;
  return {
    id: `entry-${entryCount}`,
    type: "DIVIDEND",
    date: "2025-07-01T10:00:00.000Z",
    accountId,
    source: "manual",
    ticker,
    amountLocal: 1,
    deviseInstrument: "EUR",
    fxRate: 1,
    amountEur: 1,
  };
}

function derive(lines: Position[], entries: Transaction[], includeClosed = false) {
  return deriveEffectivePositions(
    lines,
    entries,
    accounts,
    { NVDA: "tech_memoire" },
    includeClosed,
  );
}

const shown = (lines: Position[], entries: Transaction[]) =>
  derive(lines, entries).map(
    ({ ticker, compteId, quantite }) => `${ticker} ${compteId} ${quantite}`,
  );

test("a holding takes the user's words and the journal's figures", () => {
  const stored = line("DCAM.PA", "pea-2", {
    nom: "Monde",
    notes: "long terme",
    stopLoss: 15,
    secteur: "or",
  });
  expect(derive([stored], [buy("DCAM.PA", "pea-2")])).toEqual([
    {
      ...stored,
      quantite: 5,
      prixRevient: 20,
      devise: "USD",
      prixRevientEurHistorique: 10,
      firstBuyDate: "2025-03-01T10:00:00.000Z",
    },
  ]);
});

describe("which stored line a holding replaces", () => {
  test.each([
    {
      name: "the same ticker with or without its suffix",
      lines: [line("TTE", "cto-default")],
      entries: [buy("TTE.PA", "cto-default")],
      positions: ["TTE cto-default 5"],
    },
    {
      name: "not another company with the same root, whatever the order",
      lines: [line("SAN.MC", "cto-default"), line("SAN.PA", "cto-default")],
      entries: [buy("SAN.PA", "cto-default")],
      positions: ["SAN.PA cto-default 5", "SAN.MC cto-default 99"],
    },
    {
      name: "each its own when the journal holds both",
      lines: [line("SAN.PA", "cto-default")],
      entries: [buy("SAN.MC", "cto-default"), buy("SAN.PA", "cto-default")],
      positions: ["SAN.MC cto-default 5", "SAN.PA cto-default 5"],
    },
    {
      name: "an old line of the default PEA, now kept in another one",
      lines: [line("AIR.PA", "pea-default")],
      entries: [buy("AIR.PA", "pea-2")],
      positions: ["AIR.PA pea-2 5"],
    },
    {
      name: "not the spouse's",
      lines: [line("AIR.PA", "pea-default")],
      entries: [buy("AIR.PA", "pea-lea")],
      positions: ["AIR.PA pea-lea 5", "AIR.PA pea-default 99"],
    },
    {
      name: "not that of a life insurance",
      lines: [line("AIR.PA", "av", { compte: "PEA" })],
      entries: [buy("AIR.PA", "pea-2")],
      positions: ["AIR.PA pea-2 5", "AIR.PA av 99"],
    },
    {
      name: "none when all was sold since",
      lines: [line("AIR.PA", "pea-2")],
      entries: [buy("AIR.PA", "pea-2"), sell("AIR.PA", "pea-2")],
      positions: [],
    },
    {
      name: "none when it was entered after the last sale",
      lines: [line("AIR.PA", "pea-2", { createdAt: "2025-09-01T00:00:00.000Z" })],
      entries: [buy("AIR.PA", "pea-2"), sell("AIR.PA", "pea-2")],
      positions: ["AIR.PA pea-2 99"],
    },
    {
      name: "none when the journal only knows its dividends",
      lines: [line("AIR.PA", "pea-2")],
      entries: [dividend("AIR.PA", "pea-2")],
      positions: ["AIR.PA pea-2 99"],
    },
  ])("$name", ({ lines, entries, positions }) => {
    expect(shown(lines, entries)).toEqual(positions);
  });

  test("asking for closed lines adds them and hides nothing that is held", () => {
    const lines = [
      line("SOLD", "cto-default"),
      line("BACK", "cto-default", { createdAt: "2025-09-01T00:00:00.000Z" }),
      line("MOVED", "pea-default"),
      line("PAID", "cto-default"),
    ];
    const entries = [
      ...["SOLD", "BACK"].flatMap((ticker) => [
        buy(ticker, "cto-default"),
        sell(ticker, "cto-default"),
      ]),
      buy("MOVED", "pea-2"),
      sell("MOVED", "pea-2"),
      dividend("PAID", "cto-default"),
    ];
    const positions = derive(lines, entries, true);
    expect(positions.filter(({ isClosed }) => !isClosed)).toEqual(derive(lines, entries));
    const closed = positions.filter(({ isClosed }) => isClosed);
    expect(closed.map(({ ticker }) => ticker)).toEqual(["SOLD", "BACK", "MOVED"]);
    expect(closed[0]).toMatchObject({
      nom: "SOLD à moi",
      quantite: 0,
      realizedGainEur: 0,
      closedReason: "sold",
      lastSellDate: "2025-06-01T10:00:00.000Z",
    });
  });
});

describe("names, kinds and sectors", () => {
  const etf = { instrumentName: "Amundi World", instrumentType: "Etf" };

  test.each([
    {
      name: "a fund of the journal alone",
      lines: [],
      entries: [buy("X", "pea-2", etf)],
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
      lines: [line("X", "pea-2", { nom: "X" })],
      entries: [buy("X", "pea-2", etf)],
      position: { nom: "Amundi World", type: "ETF", secteur: "etf_diversifie" },
    },
    {
      name: "a share with a discovered sector",
      lines: [],
      entries: [buy("NVDA", "cto-default")],
      position: { nom: "NVDA", type: "ACTION", secteur: "tech_memoire", compte: "CTO" },
    },
    {
      name: "a share of the built-in table",
      lines: [line("TTE.PA", "pea-2", { secteur: "autre" })],
      entries: [],
      position: { secteur: "energie" },
    },
    {
      name: "another line's sector first",
      lines: [line("NVDA", "pea-2"), line("NVDA", "av", { secteur: "robotique" })],
      entries: [],
      position: { secteur: "robotique" },
    },
    {
      name: "an SCPI",
      lines: [line("PIERRE", "av", { type: "SCPI" })],
      entries: [],
      position: { secteur: "immobilier_scpi" },
    },
    {
      name: "nothing known",
      lines: [line("???", "av")],
      entries: [],
      position: { secteur: "autre" },
    },
  ])("$name", ({ lines, entries, position }) => {
    expect(derive(lines, entries)[0]).toMatchObject(position);
  });
});
