/*
 * Runs the two steps of an import, with the ticker search replaced by a mock. The first group
 * covers resolveSnapshot, which puts a found symbol in place of an ISIN; its tests queue answers
 * on one shared mock, so the state is reset before each. The second group feeds lines straight to
 * mergeSnapshot on a fixed day and checks what the stored lines show afterwards. Several
 * expectations depend on dates: a figure counts from the day it was true, not from the day of the
 * import.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { position } from "../../../testing/positions";
import type { SearchAnswer } from "../../market/records";
import type { Position } from "../records";
import { withSaid } from "./saidOfLine";
import { mergeSnapshot, resolveSnapshot } from "./snapshotImport";

/**
 * vi.mock is lifted above the imports, so the function that its factory returns has to be hoisted
 * too.
 */
const searchTickers = vi.hoisted(() => vi.fn<(query: string) => Promise<SearchAnswer>>());
vi.mock("../../market/marketData", () => ({ searchTickers }));

const ISIN = "FR0000120271";

/**
 * The symbol is TTE.PA unless a test overrides it, so line({ isin: ISIN }) is what a resolved ISIN
 * looks like.
 */
const line = (fields: Partial<Position> = {}) => position({ compteId: "pea-default", ...fields });

/**
 * given and line are the same object here, as if no search had changed the row. The fixed day
 * keeps the results independent of the clock.
 */
function merge(stored: Position[], ...incoming: Position[]): Position[] {
  return mergeSnapshot(
    stored,
    incoming.map((given) => ({ given, line: given })),
    "2026-01-15",
  );
}

describe("finding the symbol of an ISIN", () => {
  const listing = {
    ticker: "TTE.PA",
    nom: "TOTALENERGIES SE",
    exchange: "PAR",
    type: "EQUITY",
    industry: null,
  };
  const nothing = { results: [], query: ISIN, rewrites: [] };
  const found = (...results: SearchAnswer["results"]) => ({
    results,
    query: ISIN,
    rewrites: [{ reason: "isin_to_yahoo", from: ISIN, to: "TTE.PA" }],
  });

  beforeEach(() => {
    vi.useFakeTimers();
    // Drops queued answers as well as recorded calls, so one left over can't answer the next
    // test's search.
    searchTickers.mockReset();
    for (const level of ["info", "warn"] as const) vi.spyOn(console, level).mockReturnValue();
  });
  afterEach(() => {
    vi.useRealTimers();
    vi.restoreAllMocks();
  });

  async function resolve(given: Position): Promise<Position | undefined> {
    const snapshot = resolveSnapshot([given]);
    // The timers have to run between the start and the await: a search that waits on a faked timer
    // before it tries again would otherwise never settle.
    await vi.runAllTimersAsync();
    return (await snapshot)[0]?.line;
  }

  test("the second attempt counts, and the name of the file stays", async () => {
    searchTickers.mockResolvedValueOnce(nothing).mockResolvedValueOnce(found(listing));
    // The strict comparison also tells a key that holds undefined from a missing one. TTE.PA has a
    // dot, so no isListed mark is expected.
    expect(await resolve(line({ ticker: ISIN }))).toStrictEqual(line({ isin: ISIN }));
    // A name equal to the ISIN doesn't count as the line's own, so the listing's name replaces it.
    searchTickers.mockResolvedValueOnce(found(listing));
    expect((await resolve(line({ ticker: ISIN, nom: ISIN })))?.nom).toBe("TOTALENERGIES SE");
  });

  test("a fund entered by its value only becomes a fund, which then has quotes", async () => {
    const fund = line({ ticker: ISIN, valorisationManuelle: true, coursManuel: 12 });
    // An answer that isn't queued with Once repeats, so a further attempt sees the same share. The
    // fund must refuse it and keep its manual value until a listing of type MUTUALFUND turns up.
    searchTickers.mockResolvedValue(found(listing));
    expect(await resolve(fund)).toEqual(fund);
    const fundListing = { ...listing, ticker: "0P0000ABCD.F", type: "MUTUALFUND" };
    searchTickers.mockResolvedValue(found(listing, fundListing));
    const resolved = await resolve(fund);
    expect(resolved).toMatchObject({ ticker: "0P0000ABCD.F", valorisationManuelle: false });
    expect(resolved).not.toHaveProperty("coursManuel");
  });

  test("a failing search leaves the line as it is; an SCPI isn't searched", async () => {
    searchTickers.mockRejectedValue(new Error("offline"));
    expect(await resolve(line({ ticker: ISIN }))).toEqual(line({ ticker: ISIN }));
    // mockClear forgets the calls but keeps the rejection; without it the calls of the first
    // search would fail the last check.
    searchTickers.mockClear();
    await resolve(line({ ticker: ISIN, type: "SCPI" }));
    expect(searchTickers).not.toHaveBeenCalled();
  });
});

describe("merging a snapshot", () => {
  test("figures come from the snapshot, the rest stays the user's", () => {
    // The ISIN joins the two lines although their symbols differ. Both symbols name an exchange,
    // so the incoming TTE.AS wins, while the sector set on the stored line stays.
    const stored = line({ isin: ISIN, stopLoss: 40, notes: "à garder", secteur: "energie" });
    const incoming = line({
      ticker: "TTE.AS",
      isin: ISIN,
      quantite: 12,
      prixRevient: 52,
      secteur: "industrie",
    });
    expect(merge([stored], incoming)).toMatchObject([
      { ...stored, ticker: "TTE.AS", quantite: 12, prixRevient: 52 },
    ]);
  });

  test("a stored line takes in one line only, and one of another account none", () => {
    // The first row uses up the stored line, so the second finds none left and becomes new. The
    // third belongs to account b, where nothing is stored. New lines follow the stored ones in the
    // order of the file.
    const merged = merge(
      [line()],
      line({ quantite: 1 }),
      line({ quantite: 2 }),
      line({ quantite: 3, compteId: "b" }),
    );
    expect(merged.map(({ quantite }) => quantite)).toEqual([1, 2, 3]);
    // Two lines now share account and symbol, so the added one needs an id to be told apart.
    expect(merged[1]?.id).toBeDefined();
  });

  test.each([
    { name: "an import that finds only the ISIN", incoming: { ticker: ISIN } },
    { name: "one that leaves out the exchange", incoming: { ticker: "TTE" } },
  ])("a corrected symbol outlives $name", ({ incoming }) => {
    // An ISIN can't be quoted, and TTE without a dot yields to a stored symbol that has one in the
    // same currency. Either way TTE.PA stays.
    const merged = merge([line({ isin: ISIN })], line(incoming));
    expect(merged.map(({ ticker }) => ticker)).toEqual(["TTE.PA"]);
  });

  test("a share typed without its exchange isn't held twice, its namesake in dollars is", () => {
    expect(merge([line({ ticker: "TTE" })], line()).map(({ ticker }) => ticker)).toEqual([
      "TTE.PA",
    ]);
    expect(merge([line({ ticker: "TTE", devise: "USD" })], line())).toHaveLength(2);
  });

  const byHand = (ticker: string, coursManuel: number, day: string) =>
    line({
      ticker,
      nom: "Fonds Euro",
      valorisationManuelle: true,
      coursManuel,
      coursManuelDate: `${day}T00:00:00.000Z`,
    });

  test.each([
    { name: "replaces an older one", day: "2025-03-01", value: 110 },
    { name: "doesn't replace a later one", day: "2025-01-01", value: 100 },
  ])("a value of the file $name, matched by name", ({ day, value }) => {
    const stored = byHand("manual:1", 100, "2025-02-01");
    // Names are compared trimmed and in capitals, which is why this one still matches. The manual
    // ticker differs on purpose: the stored one has to survive.
    const incoming = { ...byHand("manual:2", 110, day), nom: " fonds euro " };
    const merged = merge([stored], incoming);
    expect(merged).toHaveLength(1);
    expect(merged[0]).toMatchObject({ ticker: "manual:1", coursManuel: value });
  });

  test("a statement of December that comes in January counts on its day", () => {
    const sum = { quantite: 1, asOf: "2025-12-01" };
    const stored = { ...byHand("manual:1", 15_000, "2025-12-01"), ...sum, prixRevient: 14_000 };
    // The payment comes after the day of the list and must be counted on top of it: 15,400 + 100 =
    // 15,500 of value and 14,000 + 100 = 14,100 of cost.
    const paid = withSaid(stored, { date: "2026-01-05", montant: 100 });
    const listed = { quantite: 1, prixRevient: 14_000, asOf: "2025-12-31" };
    const row = { ...byHand("manual:2", 15_400, "2025-12-31"), ...listed };
    expect(merge([paid], row)).toMatchObject([{ coursManuel: 15_500, prixRevient: 14_100 }]);
    // With nothing stored the row enters as it is, dated by its own day and not by the import's
    // 2026-01-15.
    expect(merge([], row)).toMatchObject([{ coursManuel: 15_400, asOf: "2025-12-31" }]);
  });

  test("12 units in the list are 12 units, also after instalments and with an old quote", () => {
    const fund = { quantite: 10, prixRevient: 50, asOf: "2025-10-01" };
    const stored = { ...byHand("manual:1", 50, "2025-10-01"), ...fund };
    // Two instalments of one unit bring 10 units to 12 before the list is read.
    const paid = ["2025-11-05", "2025-12-05"].reduce(
      (line, date) => withSaid(line, { date, montant: 50, parts: 1, prixPart: 50 }),
      stored as Position,
    );
    const listed = { quantite: 12, prixRevient: 50, asOf: "2025-12-31" };
    // The list's day lies after both instalments, so its 12 units already contain them and must
    // not become 14. Its price of 49 dates from 2025-09-30, before the stored 50 of 2025-10-01,
    // and so loses.
    const row = { ...byHand("manual:2", 49, "2025-09-30"), ...listed };
    expect(merge([paid], row)).toMatchObject([{ quantite: 12, coursManuel: 50 }]);
  });
});
