/*
 * Checks the comparison from its catalogue to its rows, without drawing anything. Positions go
 * through the real valuation and the column functions through the real translations; only the
 * company figures and the dividend growth are made up. The cases fix the texts of cells, the order
 * and memory of the chosen columns, the place of missing figures in a sort, and how the filters
 * work together.
 */
import { beforeAll, describe, expect, test } from "vitest";
import type { Fundamentals } from "../../../core/market/fundamentals";
import { normalizeSettings } from "../../../core/settings/normalize";
import { syntheticPositionWithoutQuote } from "../../../core/valuation/researchPositions";
import { type ValuedPosition, valuePosition } from "../../../core/valuation/valuation";
import { i18n } from "../../../i18n/i18n";
import { company } from "../../../testing/companies";
import { position } from "../../../testing/positions";
import {
  type CompareContext,
  columnById,
  compareCellText,
  sortByColumn,
  visibleColumns,
  withColumnToggled,
} from "./columns";
import { compareRows } from "./rows";

// The expected texts have a decimal comma and a space before the percent sign, so the language
// must be set before the first test.
beforeAll(() => i18n.changeLanguage("fr"));

/**
 * The fields are applied twice: first to build the position that is valued, then over the result,
 * so that a field given here wins over what the valuation worked out.
 */
const held = (fields: Partial<ValuedPosition> = {}): ValuedPosition => ({
  ...valuePosition(position(fields), undefined, null),
  ...fields,
});

/**
 * Figures exist for TTE.PA alone, the ticker that held() has when none is given; another ticker
 * would find nothing.
 */
const contextOf = (figures: Partial<Fundamentals> = {}): CompareContext => ({
  fundamentals: { "TTE.PA": company(figures) },
  // The source "default" is what adds the star to the expected "5,0 % *".
  dividendGrowth: () => ({ dgr: 0.05, source: "default" }),
});

const idsOf = (columns: readonly { id: string }[]) => columns.map(({ id }) => id);
const tickersOf = (lines: readonly ValuedPosition[]) => lines.map(({ ticker }) => ticker);

describe("a cell", () => {
  // The units differ as in the source data: a fraction for the current yield, a percentage for the
  // average. The spread is 2.5 - 3.2 = -0.7 points.
  const yields = { dividendYield: 0.025, fiveYearAvgDividendYield: 3.2 };
  const returns = { operatingMargins: 0.5, totalRevenue: 1900, totalDebt: 250, debtToEquity: 50 };
  test.each<[columnId: string, figures: Partial<Fundamentals>, text: string]>([
    ["yieldCourant", yields, "2,50 %"],
    ["yieldSpread", yields, "-0,70 pt"],
    ["yieldSpread", { dividendYield: 0.025 }, "—"],
    ["dgrObserve", {}, "5,0 % *"],
    ["fcfYield", { freeCashFlow: -5, marketCapInAccountsCurrency: 100 }, "—"],
    ["fcfYield", { freeCashFlow: 5, marketCapInAccountsCurrency: 100 }, "5,00 %"],
    ["roic", returns, "~95,0 % ⚠"],
    ["per", { trailingPE: Number.NaN }, "—"],
  ])("of %s", (columnId, figures, text) => {
    const column = columnById(columnId);
    // With an unknown id the cell is undefined, and the comparison with the text fails instead of
    // throwing.
    const cell = column && compareCellText(column, held(), contextOf(figures));
    // The formatters put non-breaking spaces, which \s matches too; the table above can then be
    // written with ordinary ones.
    expect(cell?.replace(/\s/g, " ")).toBe(text);
  });

  test("of what isn't held tells no account, value or cost", () => {
    // A followed instrument without a holding, the case that blanks the account, the value and the
    // cost.
    const followed = syntheticPositionWithoutQuote({ ticker: "TTE.PA", nom: "TotalEnergies" });
    const shown = visibleColumns(["compte", "valeurEUR", "prixRevient", "per"]);
    const cells = shown.map((column) =>
      compareCellText(column, followed, contextOf({ trailingPE: 12 })),
    );
    // Five cells for four ids, because the name is always added in front. The last one keeps its
    // 12: a figure of the company doesn't depend on holding it.
    expect(cells).toEqual(["TotalEnergies", "—", "—", "—", "12"]);
  });
});

describe("the columns", () => {
  test("stand in the order of the catalogue, without those that don't exist", () => {
    expect(idsOf(visibleColumns(["beta", "gone", "compte"]))).toEqual(["nom", "compte", "beta"]);
    // Changes whenever a column of the catalogue gets or loses its defaultOn flag.
    expect(visibleColumns(undefined)).toHaveLength(7);
  });

  test("stay hidden after a restart once all are", () => {
    // Hiding the last optional column leaves ["nom"] to be stored, not an empty list.
    const compareColumns = withColumnToggled(visibleColumns(["beta"]), "beta");
    // Through JSON and the normalizing of settings, as stored settings would go; the choice must
    // come out as one and not fall back to the seven defaults.
    const restarted = normalizeSettings(JSON.parse(JSON.stringify({ compareColumns })));
    expect(idsOf(visibleColumns(restarted.compareColumns))).toEqual(["nom"]);
  });
});

test("missing figures come last in both orders, and names are counted as people do", () => {
  // The tickers A, B and C make the resulting order readable as one word.
  const lines = [
    held({ ticker: "A", nom: "Fonds 10" }),
    held({ ticker: "B", nom: "Fonds 2" }),
    held({ ticker: "C", nom: "Fonds 3" }),
  ];
  // A gets no figures at all, so it is the one that must stay last.
  const context = {
    ...contextOf(),
    fundamentals: { B: company({ trailingPE: 8 }), C: company({ trailingPE: 20 }) },
  };
  const sorted = (columnId: string, direction: "asc" | "desc") =>
    tickersOf(sortByColumn(lines, context, { columnId, direction })).join("");
  // By ratio it is 20, 8, none downwards and 8, 20, none upwards. By name it is 2, 3, 10, where
  // plain text order would put 10 first.
  expect([sorted("per", "desc"), sorted("per", "asc"), sorted("nom", "asc")]).toEqual([
    "CBA",
    "BCA",
    "BCA",
  ]);
});

describe("the rows", () => {
  // One security in two accounts, a fund, and a favourite that isn't held; only MC.PA has company
  // figures, and only its first line is given the sector "luxe".
  const sources = {
    positions: [
      held({ ticker: "MC.PA", nom: "LVMH Moët", compteId: "pea-1", secteur: "luxe" }),
      held({ ticker: "MC.PA", nom: "LVMH Moët", compteId: "cto-1", compte: "CTO" }),
      held({ ticker: "AMUN", nom: "Amundi World", type: "ETF", compteId: "pea-1" }),
    ],
    nonHeldFavorites: [syntheticPositionWithoutQuote({ ticker: "AIR.PA", nom: "Airbus" })],
    favorites: new Set(["MC.PA", "AIR.PA"]),
    fundamentals: { "MC.PA": company({ marketCap: 3e11 }) },
  };
  const rowsOf = (filters: object, from = sources) =>
    tickersOf(compareRows(from, { query: "", favoritesOnly: false, ...filters }));

  test("of the favourites include those that aren't held, unless an account is chosen", () => {
    expect(rowsOf({ favoritesOnly: true })).toEqual(["MC.PA", "MC.PA", "AIR.PA"]);
    expect(rowsOf({ favoritesOnly: true, accountId: "cto-1" })).toEqual(["MC.PA"]);
    // Without any favourite the filter has no effect, so all three positions remain.
    const without = { ...sources, nonHeldFavorites: [], favorites: new Set<string>() };
    expect(rowsOf({ favoritesOnly: true }, without)).toHaveLength(3);
  });

  test("are found by name without accents, and by what the company is", () => {
    // The query has a leading space and no accent, and still has to find "Moët" in both accounts.
    expect(rowsOf({ query: " moet" })).toEqual(["MC.PA", "MC.PA"]);
    expect(rowsOf({ profile: "etf" })).toEqual(["AMUN"]);
    // Both conditions must hold together, which leaves one of the two lines of MC.PA.
    expect(rowsOf({ profile: "mature", sector: "luxe" })).toEqual(["MC.PA"]);
  });
});
