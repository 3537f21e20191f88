/*
 * Sets positions that the user typed beside broker rows that cover a part of the same time, and
 * checks the shares, costs and tax boxes that follow. The typed side goes through the portfolio
 * store or a hand-entered journal entry, the told side through an import of rows or a file. Both
 * end in shared stores, which are emptied before each test, so the order of the awaited steps
 * within a test is part of what it tests. The results are read back per year, as figures or as the
 * kinds of question still open.
 */
import { afterEach, beforeEach, describe, expect, it, test, vi } from "vitest";
import { questionsOf, questionsOfYear } from "../core/journal/questions";
import type { TradeEntry } from "../core/journal/records";
import { transactionStore } from "../core/journal/transactionStore";
import { currentEntries } from "../core/portfolio/journal";
import { portfolioStore } from "../core/portfolio/portfolioStore";
import { setDay } from "../testing/clock";
import { buy, cash, sell } from "../testing/entries";
import { figuresOf } from "../testing/importedFiles";
import { importIntoJournal } from "../testing/importRows";
import { position } from "../testing/positions";
import { enter, readFile, remove, startWithEmptyAccount } from "../testing/tellApplication";

/* What the user has typed, and files that tell only a part of the same time. */

vi.mock(import("../core/market/marketData"), async (importOriginal) => {
  const { knownMarket } = await import("../testing/knownMarket");
  return { ...(await importOriginal()), ...knownMarket, fetchTickerInfoBatch: async () => ({}) };
});
beforeEach(() => startWithEmptyAccount());
// Puts the real clock back, so that a day set by one test can't reach the next.
afterEach(() => vi.useRealTimers());

/**
 * Laid over a built entry, this makes it a broker's row. The id must differ between the rows of
 * one test, as it is what tells them apart.
 */
const row = (id: string, day: string): Partial<TradeEntry> => ({
  id: `tr:trade:cto:${id}`,
  date: `${day}T09:30:00.000Z`,
  accountId: "cto",
  isin: "FR0000120271",
  source: "broker_import",
});
const read = (...rows: TradeEntry[]) =>
  importIntoJournal(rows, "cto", { typed: "typed", figures: "included" });

/**
 * Works from the stores as they are at the moment of the call, so it has to come after the awaited
 * steps whose effect it checks.
 */
const asked = (year: number) => {
  const entries = currentEntries();
  const questions = questionsOf(entries, transactionStore.getState());
  return questionsOfYear(questions, entries, year).map(({ kind }) => kind);
};

describe("positions of today, and then last year's file", () => {
  const TYPED = { ticker: "TTE.PA", nom: "TotalEnergies", compte: "CTO", compteId: "cto" } as const;
  const type = async (fields = {}) => {
    // The clock is set before the line is added: the position is one of 20 January 2026, later
    // than both the sale and the purchase of 2025.
    setDay("2026-01-20");
    const line = position({ ...TYPED, quantite: 20, prixRevient: 70, devise: "EUR", ...fields });
    await portfolioStore.getState().addPosition(line);
  };
  const sale = sell(10, 600, row("s", "2025-03-03"));
  /** 10 of the 20 shares were bought for 100 € each after 10 others had been sold, which cost 40 €. */
  const missing = [buy(10, 1000, row("b", "2025-12-15"))];

  // The typed average of 70 € mixes 10 shares at 100 € with 10 at 40 €. Until the purchase of
  // December is known, the cost of the 10 sold in March can't be told from it. Once it is, 1400 −
  // 1000 leaves 400 € for the 10 older shares, and the sale gains 600 − 400 = 200 €.
  it("asks what those that were sold had cost, until the file in between has come", async () => {
    await type();
    const { besideFigures } = await read(sale);
    expect(besideFigures).toMatchObject({ isAfterGap: true });
    // The doubt belongs to the year of the sale alone; the years around it stay without a
    // question.
    expect([asked(2024), asked(2025), asked(2026)]).toEqual([[], ["boughtSince"], []]);
    expect((await read(...missing)).besideFigures).toMatchObject({ isAfterGap: false });
    expect(asked(2025)).toEqual([]);
    expect(figuresOf("cto", 2025).boxes).toEqual({ "3VG": 200 });
  });

  it("doesn't ask who has said when he bought them", async () => {
    // A purchase date before the sale settles that the shares held today were there already, so
    // nothing can have been bought since.
    await type({ dateAchat: "2024-05-06" });
    await read(sale);
    expect(asked(2025)).toEqual([]);
  });
});

test("shares that are sold on the day on which they were typed leave no doubt of their cost", async () => {
  setDay("2026-01-20");
  const line = { ticker: "TTE.PA", compte: "CTO", compteId: "cto", devise: "EUR" } as const;
  await portfolioStore.getState().addPosition(position({ ...line, quantite: 20, prixRevient: 70 }));
  await enter(sell(10, 800, { accountId: "cto", date: "2026-01-20T23:59:39.000Z" }));
  // Half of the 20 shares at 70 € remain: 10 shares that cost 700 €.
  expect(figuresOf("cto", 2026)).toMatchObject({ shares: { "TTE.PA": [10, 700] }, doubts: [] });
  expect(asked(2026)).toEqual([]);
});

test("a purchase entered again in the place of a broker's row isn't what arrives from another one", async () => {
  const purchase = buy(5, 250, row("b", "2025-02-03"));
  await read(purchase);
  await remove(purchase);
  await enter(buy(5, 250, { accountId: "cto", date: "2025-02-03T23:59:39.000Z" }));
  const received = { isReceived: true, isCostUnknown: true };
  await read(buy(5, 0, { ...row("r", "2025-06-02"), ...received }));
  await enter(cash("CASH_DEPOSIT", 250, { accountId: "cto", date: "2025-02-02" }));
  // The 5 bought and the 5 received count separately. Were the hand-entered purchase taken for the
  // arrival, 5 shares would remain; as the arrival has no known cost, the cost of the whole is
  // unknown.
  expect(figuresOf("cto", 2025).shares).toEqual({ "TTE.PA": [10, "unknown"] });
});

test("shares that were typed have arrived once: the next ones come on top", async () => {
  setDay("2025-06-10");
  const line = { ticker: "TTE.PA", compte: "CTO", compteId: "cto", devise: "EUR" } as const;
  await portfolioStore.getState().addPosition(position({ ...line, quantite: 10, prixRevient: 50 }));
  const received = { isReceived: true, isCostUnknown: true };
  // The first arrival lies before the typed day, 10 June, and is already within the 10 typed
  // shares. The second comes after it, so 10 + 4 = 14 and not 24.
  await read(
    buy(10, 0, { ...row("r1", "2025-06-02"), ...received }),
    buy(4, 0, { ...row("r2", "2025-07-02"), ...received }),
  );
  expect(figuresOf("cto", 2025).shares).toEqual({ "TTE.PA": [14, "unknown"] });
});

// The quantity is what was held on the day of typing: 400 before the sale of 50 on 5 September,
// 350 after it. Both must lead to the same figures.
test.each([
  ["before the sale", "2025-07-01", 400],
  ["after it", "2025-10-01", 350],
])(
  "the cost of a fund that was typed holds where a file knows none: %s",
  async (_name, day, quantite) => {
    setDay(day);
    const fund = {
      ticker: "FR0000000002",
      isin: "FR0000000002",
      nom: "Nouveau Fonds",
      devise: "EUR",
    };
    const line = { ...fund, quantite, prixRevient: 15, compteId: "cto" };
    await portfolioStore.getState().addPosition(position({ ...line, compte: "CTO" }));
    // It begins when the fund takes the place of another one, whose purchase nobody tells.
    await readFile(`Date,Heure,Produit,Code ISIN,Place boursière,Lieu d'exécution,Quantité,Cours,,Montant devise locale,,Montant EUR,Taux de change,Frais conversion AutoFX,Frais de courtage et/ou de parties,Montant négocié EUR,ID Ordre
05-09-2025,10:00,NOUVEAU FONDS,FR0000000002,EPA,XPAR,-50,"16,00",EUR,"800,00",EUR,"800,00",,"0,00",,"800,00",order
05-06-2025,00:00,NOUVEAU FONDS,FR0000000002,EPA,,400,"15,50",EUR,"-6200,00",EUR,"-6200,00",,"0,00",,"-6200,00",
05-06-2025,00:00,ANCIEN FONDS,FR0000000001,EPA,,-400,"15,50",EUR,"6200,00",EUR,"6200,00",,"0,00",,"6200,00",`);
    // The typed 15 € counts, not the 15,50 € of the exchange row: 350 × 15 = 5250 € remain, and
    // the sale gains 800 − 50 × 15 = 50 €.
    expect(figuresOf("cto", 2025)).toMatchObject({
      shares: { FR0000000002: [350, 5250] },
      boxes: { "3VG": 50 },
    });
  },
);
