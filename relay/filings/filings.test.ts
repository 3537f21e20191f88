/*
 * Checks how filed holdings are grouped, compared between two quarters, and turned into a
 * performance set against a benchmark. Small invented lines and prices keep each expected figure
 * within reach of mental arithmetic. The performance cases share one set of prices and vary only
 * the holdings and periods.
 */
import { describe, expect, test } from "vitest";
import { compareQuarters, type FiledLine, groupLines, quarterEnd } from "./holdings";
import { measurePerformance } from "./performance";

/**
 * Each unit is worth 10 unless overridden, so weights follow directly from the quantities.
 */
const line = (cusip: string, quantity: number, fields: Partial<FiledLine> = {}): FiledLine => ({
  cusip,
  issuer: `${cusip} INC`,
  titleOfClass: "COM",
  option: null,
  quantityType: "SH",
  quantity,
  valueUsd: quantity * 10,
  ...fields,
});

test("a quarter ends on its last day, across years", () => {
  expect([-1, 0, 1, 2, 3].map((count) => quarterEnd("2026-09-30", count))).toEqual([
    "2026-06-30",
    "2026-09-30",
    "2026-12-31",
    "2027-03-31",
    "2027-06-30",
  ]);
});

test("lines of one security count together, options apart, and tell what has changed", () => {
  const before = groupLines([line("A", 10), line("B", 5), line("C", 7), line("P", 1)]);
  const now = groupLines([
    line("A", 8),
    line("A", 4, { titleOfClass: "COMMON STOCK" }),
    line("B", 5),
    line("P", 3),
    line("B", 20, { option: "Put" }),
  ]);
  const { positions, totalActions, nbOptions } = compareQuarters(
    now,
    before,
    new Map([["A", "AA"]]),
  );
  // Shares alone make 120 + 50 + 30 = 200; the put's own 200 is counted apart, as one option.
  expect([totalActions, nbOptions]).toEqual([200, 1]);
  const rows = positions.map(({ cusip, option, statut, poids, poidsDepose }) => {
    return [cusip, option, statut, poids, poidsDepose];
  });
  // `poids` is the part of the 200 in shares, and `poidsDepose` that of all 400 filed: A has 120,
  // hence 0.6 and 0.3. C is gone, so its weight is that of the earlier quarter, 70 of 230, and it
  // comes last although that exceeds A's 0.3.
  expect(rows).toEqual([
    ["B", "Put", "nouvelle", null, 0.5],
    ["A", null, "renforcee", 0.6, 0.3],
    ["B", null, "inchangee", 0.25, 0.125],
    ["P", null, "renforcee", 0.15, 0.075],
    ["C", null, "sortie", null, 70 / 230],
  ]);
  expect(positions[1]).toMatchObject({ ticker: "AA", lignesDeposees: 2, quantitePrecedente: 10 });
  expect(compareQuarters(now, undefined, new Map()).positions[0]?.statut).toBe("inconnu");
});

describe("the comparison", () => {
  // Newest first; the case of a single filing relies on this order.
  const PERIODS = ["2026-06-30", "2026-03-31", "2025-12-31", "2025-09-30", "2025-06-30"];
  // `prix` stays at 1 throughout, so growth can come only from `adjClose`. There is no close on
  // 2026-06-30, so that quarter's end has to make do with the one of the day before.
  const closes = (...prices: number[]) =>
    ["2025-06-30", "2025-09-30", "2025-12-31", "2026-03-31", "2026-06-29", "2026-09-30"].map(
      (date, index) => ({ date, prix: 1, adjClose: prices[index] ?? 0 }),
    );
  const prices = new Map([
    ["AA", closes(10, 20, 20, 20, 20, 20)],
    ["BB", closes(10, 10, 10, 10, 10, 5)],
    ["SPY", closes(100, 110, 110, 110, 110, 121)],
  ]);
  const measure = (holdingsOf: (period: string) => FiledLine[], periods = PERIODS) =>
    measurePerformance({
      prices,
      benchmarkTicker: "SPY",
      today: "2026-10-15",
      tickers: new Map([["A", "AA"], ["B", "BB"], ["X", null]]), // biome-ignore format: one line
      quarters: periods.map((period) => ({ period, holdings: groupLines(holdingsOf(period)) })),
    });

  test("each quarter's lines grow by their weight until the next quarter ends", () => {
    const answer = measure(() => [line("A", 3), line("B", 1)]);
    expect(answer).toMatchObject({
      mesurable: true,
      trimestres: 5,
      debut: "2025-06-30",
      fin: "2026-09-30",
      couvertureMin: 1,
      couvertureMax: 1,
      tronquee: false,
    });
    // The weights are 0.75 and 0.25. AA doubles in the first quarter: 0.75 × 2 + 0.25 × 1 = 1.75.
    // In the last one BB halves: 0.75 + 0.25 × 0.5 = 0.875.
    expect(answer.points?.map(({ portefeuille }) => portefeuille)).toEqual([
      100,
      175,
      175,
      175,
      175,
      175 * 0.875,
    ]);
    expect(answer.points?.at(-1)?.indice).toBeCloseTo(121);
  });

  test.each([
    {
      name: "too little of the latest value has a share price",
      // X has no ticker, so 80 of 100 is covered, below the threshold of 0.85.
      holdings: () => [line("A", 8), line("X", 2, { quantityType: "PRN" })],
      answer: { raison: "couverture_insuffisante", couvertureDerniere: 0.8, seuil: 0.85 },
    },
    {
      name: "older quarters reach less",
      // Only the quarter of 2025-06-30 falls to 90 of 180, or 0.5; the four later ones keep 0.9
      // and are measured without it.
      holdings: (period: string) => [line("A", 9), line("X", period < "2025-09-01" ? 9 : 1)],
      answer: { mesurable: true, trimestres: 4, couvertureMin: 0.9, tronquee: true },
    },
    {
      name: "a missing quarter ends the chain",
      // Without 2025-12-31, only the two newest quarters still follow each other.
      holdings: () => [line("A", 1)],
      periods: PERIODS.toSpliced(2, 1),
      answer: { raison: "historique_trop_court", segmentsRetenus: 2, segmentsMin: 4 },
    },
    {
      name: "one filing alone",
      holdings: () => [line("A", 1)],
      periods: PERIODS.slice(0, 1),
      answer: { raison: "trop_peu_de_depots" },
    },
  ])("$name", ({ holdings, periods, answer }) => {
    expect(measure(holdings, periods)).toMatchObject(answer);
  });
});
