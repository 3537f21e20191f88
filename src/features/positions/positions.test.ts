/*
 * Checks the plain functions behind the position tables: filters, sort order, the add form, gold
 * units, captions and the CSV, PDF and spreadsheet exports. Lines come from a helper that fills in
 * a whole valued position, so a case names just the fields it is about. Exporters hand their
 * result to a stubbed `saveFile`, and the tests read it back from the stub's last call. Some later
 * tests put rates or accounts in the shared `portfolioStore` and leave them there, so a new test
 * that depends on either has to set its own.
 */
import { describe, expect, test, vi } from "vitest";
import { portfolioCsv } from "../../core/files/portfolioCsv";
import { saveFile } from "../../core/files/saveFile";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { stripLeadingEmoji } from "../../core/reference/sectors";
import type { ValuedPosition } from "../../core/valuation/valuation";
import { installLocalStorage } from "../../testing/browserStorage";
import { valuedPosition } from "../../testing/positions";
import { exportAccountLines } from "../accounts/detail/exportAccountLines";
import { positionCaption } from "./accountTag";
import {
  type AddPositionForm,
  buildAddedPosition,
  emptyAddPositionForm,
  instrumentOfInfo,
  tickerChange,
  typeChange,
  withChanges,
  withMetalUnit,
} from "./addPositionForm";
import { exportPositionsPdf, positionToExportRow } from "./exportPositions";
import { applyPortfolioFilters } from "./filters";
import { marketStatusInfo } from "./MarketStatusBadge";
import { loadTableSort, saveTableSort, sortPositions } from "./tableSort";

// Vitest lifts this call above the imports, so the exporters already get the stub when they are
// loaded.
vi.mock("../../core/files/saveFile", () => ({ saveFile: vi.fn(async () => ({})) }));

/**
 * The sort functions look up `localStorage` when they are called, so installing it after the
 * imports is early enough.
 */
const browser = installLocalStorage();

/**
 * The ticker doubles as the name, which lets an expected order be written as tickers. `fields` is
 * spread last and can override both.
 */
const line = (ticker: string, fields: Partial<ValuedPosition> = {}) =>
  valuedPosition({ ticker, nom: ticker, compte: "CTO", ...fields });

/**
 * Reads the saved PDF as text. It awaits the export first, because the last call of `saveFile` has
 * to be the one made for these lines.
 */
async function pdfOf(lines: readonly ValuedPosition[]): Promise<string> {
  await exportPositionsPdf(lines);
  const [file] = vi.mocked(saveFile).mock.lastCall ?? [];
  // Latin-1 turns each byte into one character, so binary parts of the PDF can't break the
  // decoding and its text operators stay searchable.
  return Buffer.from(await (file as Blob).arrayBuffer()).toString("latin1");
}

const tickers = (lines: readonly ValuedPosition[]) => lines.map(({ ticker }) => ticker).join(" ");

describe("filters", () => {
  const lines = [
    line("OLD", { secteur: "sante" }),
    line("NEW", { secteur: "sante", devise: "USD" }),
    line("FUND", { type: "ETF" }),
    line("FUND-LIKE", { secteur: "etf_diversifie" }),
  ];
  // Only NEW is junior here. The "mature" profile then keeps what is neither junior nor of type
  // ETF: FUND drops out by its type, while FUND-LIKE stays although its sector is one of funds.
  // Without a classifier the junior profile filters nothing out.
  const classifyJuniorFn = ({ ticker }: ValuedPosition) => ({ isJunior: ticker === "NEW" });
  test.each([
    [{ secteur: "sante" }, "OLD NEW"],
    [{ secteur: "sante", devise: "USD" }, "NEW"],
    [{ profil: "junior", classifyJuniorFn }, "NEW"],
    [{ profil: "mature", classifyJuniorFn }, "OLD FUND-LIKE"],
    [{ profil: "etf", classifyJuniorFn }, "FUND"],
    [{ profil: "junior" }, "OLD NEW FUND FUND-LIKE"],
  ] as const)("%o keeps %s", (criteria, kept) => {
    expect(tickers(applyPortfolioFilters(lines, criteria))).toBe(kept);
  });
});

describe("the order of a table", () => {
  // "hand1" and "hand2" have no day's change, so they end both orders by `coursActuel`. "up" and
  // "down" tie at 10 and keep the order of this list. "hand1" has no quote, which makes its gain
  // unknown and puts it last whether the direction is "asc" or "desc".
  const lines = [
    line("hand1", { valeurTotaleEUR: 5, quoteDisponible: false }),
    line("up", { variationPct24h: 2, secteur: "or", valeurTotaleEUR: 10 }),
    line("down", { variationPct24h: -3, secteur: "argent", valeurTotaleEUR: 10 }),
    line("hand2", { valeurTotaleEUR: 90 }),
  ];
  test.each([
    ["coursActuel", "asc", "down up hand1 hand2"],
    ["coursActuel", "desc", "up down hand1 hand2"],
    ["valeurTotaleEUR", "desc", "hand2 up down hand1"],
    ["secteur", "asc", "hand1 hand2 down up"],
    ["plusValuePct", "asc", "up down hand2 hand1"],
    ["plusValueEUR", "desc", "up down hand2 hand1"],
  ] as const)("by %s, %s", (key, dir, order) => {
    expect(tickers(sortPositions(lines, { key, dir }))).toBe(order);
  });

  test("is remembered for each table; what can't be read counts as none", () => {
    const usual = { key: "valeurTotaleEUR", dir: "desc" };
    saveTableSort("pea-etfs", { key: "nom", dir: "asc" });
    expect(loadTableSort("pea-etfs")).toEqual({ key: "nom", dir: "asc" });
    expect(loadTableSort("pea-actions")).toEqual(usual);
    // Four ways to be unreadable: two values that parse but aren't records, text that doesn't
    // parse, and a record whose key is no sort key and which has no direction.
    for (const stored of ["null", '"nom"', "{", '{"key":"ticker"}']) {
      // The key is written out by hand, so it must keep the prefix that `tableSort` uses.
      browser.setItem("kvn:sort:odd", stored);
      expect(loadTableSort("odd")).toEqual(usual);
    }
  });
});

test.each([
  ["REGULAR", "open"],
  ["PREPRE", "pre"],
  ["POSTPOST", "post"],
  ["CLOSED", "closed"],
  ["HALTED", undefined],
  [undefined, undefined],
])("the market state %s shows as %s", (state, key) => {
  expect(marketStatusInfo(state)?.key).toBe(key);
});

test("a sector is named without its emoji", () => {
  expect(stripLeadingEmoji("⚛️ Uranium & Nucléaire")).toBe("Uranium & Nucléaire");
  expect(stripLeadingEmoji("Mes favoris")).toBe("Mes favoris");
});

describe("the form for a new position", () => {
  const target = { compte: "PEA", compteId: "pea-1" } as const;
  // A form as it stands once a search result was picked. The stray space, the lower case and the
  // two styles of thousands separator are there to be normalised: "1 250,5" becomes 1250.5 and
  // "1.160,25" becomes 1160.25.
  const found: AddPositionForm = {
    ...emptyAddPositionForm("PEA", "ACTION"),
    isResolved: true,
    ticker: "air.pa ",
    nom: "Airbus",
    bourse: "EURONEXT",
    quantite: "1 250,5",
    prixRevient: "1.160,25",
  };

  test("takes amounts as people write them", () => {
    expect(buildAddedPosition(found, target)).toMatchObject({
      ok: true,
      position: { ticker: "AIR.PA", quantite: 1250.5, prixRevient: 1160.25, devise: "EUR" },
    });
  });

  // Each case spoils the valid form in one respect, so the message shows which check refused it. A
  // blank counts as empty, and "12abc" is refused rather than read as 12. In the NASDAQ case the
  // ticker still ends in ".pa": the exchange decides before the suffix does. With neither exchange
  // nor suffix, eligibility is undetermined, which is refused as well.
  test.each<[Partial<AddPositionForm>, RegExp]>([
    [{ ticker: " " }, /^Recherche un titre/],
    [{ ticker: " ", mode: "manual" }, /^Le ticker est requis/],
    [{ isResolved: false }, /^Sélectionnez un titre/],
    [{ nom: " " }, /nom de la société est requis/],
    [{ quantite: "12abc" }, /^Quantité invalide/],
    [{ prixRevient: "0" }, /^Prix de revient invalide/],
    [{ bourse: "NASDAQ" }, /^Titre non éligible PEA : NASDAQ · EUR/],
    [{ ticker: "AIR", bourse: "" }, /^Éligibilité PEA indéterminée/],
  ])("with %o is refused", (changes, error) => {
    const built = buildAddedPosition({ ...found, ...changes }, target);
    expect(built).toMatchObject({ ok: false, error: expect.stringMatching(error) });
  });

  // `withChanges` drops the confirmation when the quantity or the ticker changes, but a new price
  // leaves it in place.
  test("a confirmed eligibility ends with the purchase that it was given for", () => {
    const confirmed = { ...found, bourse: "NASDAQ", isPeaConfirmed: true };
    expect(buildAddedPosition(confirmed, target).ok).toBe(true);
    expect(withChanges(confirmed, { prixRevient: "9" }).isPeaConfirmed).toBe(true);
    expect(withChanges(confirmed, { quantite: "9" }).isPeaConfirmed).toBe(false);
    expect(withChanges(confirmed, { ticker: "AAPL" }).isPeaConfirmed).toBe(false);
  });

  test("takes the currency of the quote, and only exchanges and sectors that it offers", () => {
    const result = { ticker: "NESN.SW", nom: "Nestlé", exchange: "EBS", type: "", industry: null };
    // The quote's answer wins where it can be used, and the search result fills the gaps: its name
    // replaces the empty one, and its sector "conso" replaces "x", which isn't in the set. The
    // exchange "SIX" isn't offered for a CTO, so that field ends up empty.
    const info = { ticker: "NESN.SW", nom: "", devise: "CHF", bourse: "SIX", type: "EQUITY" };
    const sectors = new Set(["conso"]);
    const fill = (compte: "PEA" | "CTO") =>
      instrumentOfInfo({ ...result, sector: "conso" }, { ...info, secteur: "x" }, compte, sectors);
    expect(fill("CTO")).toMatchObject({ nom: "Nestlé", devise: "CHF", bourse: "" });
    expect(fill("PEA")).toMatchObject({ devise: "CHF", secteur: "conso", type: "ACTION" });
  });

  test("a share doesn't stay in the sector of funds", () => {
    const fund = emptyAddPositionForm("PEA", "ETF");
    // `typeChange` returns only the fields to change. The sector of a fund is replaced by "autre",
    // while "luxe" is left out of the answer and so stays as it was.
    expect(typeChange(fund, "ACTION")).toEqual({ type: "ACTION", secteur: "autre" });
    expect(typeChange({ ...fund, secteur: "luxe" }, "ACTION")).toEqual({ type: "ACTION" });
  });

  // The suffix decides, in either case of letters. No currency is told without a suffix, nor for
  // SHEL.L in a PEA.
  test.each([
    ["volv-b.st", "CTO", "SEK"],
    ["NXE.TO", "CTO", "CAD"],
    ["NXE", "CTO", undefined],
    ["SHEL.L", "PEA", undefined],
  ] as const)("the ticker %s, typed for a %s, tells the currency %s", (typed, compte, devise) => {
    expect(tickerChange(typed, compte).devise).toBe(devise);
  });
});

describe("gold in coins and bars", () => {
  const gold = { ...emptyAddPositionForm("CTO", "METAL"), ticker: "XAU.GRAM", quantite: "50" };
  const napoleons = { presetId: "or-napoleon-20", count: "3", costPerPiece: "400" };

  test("is stored in grams, at a cost per gram, under its own name", () => {
    // The 50 grams typed before are overwritten. Three pieces at 400 cost 1200, and 1200 / 17.4192
    // g gives 68.8895 per gram. Dividing by the displayed 17.419 would give 68.8903, so the cost
    // has to be worked out before the grams are rounded.
    expect(withMetalUnit(gold, napoleons)).toMatchObject({
      quantite: "17,419",
      prixRevient: "68,8895",
      libelle: "3 × Napoléon 20 F",
    });
  });

  test("nothing of an earlier count or price stays behind an emptied field", () => {
    // The inner call below fills the three fields and the outer one must blank them again, or a
    // purchase could be saved with grams that no longer match the form.
    const emptied = { ...napoleons, count: "", costPerPiece: "" };
    expect(withMetalUnit(withMetalUnit(gold, napoleons), emptied)).toMatchObject({
      quantite: "",
      prixRevient: "",
      libelle: "",
    });
  });

  // A label made of a count and a known piece is replaced as a generated one. Any other text
  // belongs to the user and is kept, even when it starts with a count.
  test.each([
    ["1 × Napoléon 20 F", "12 × Lingot 1 kg"],
    ["3 × Krugerrand 1 oz", "12 × Lingot 1 kg"],
    ["Pièces de mamie", "Pièces de mamie"],
    ["2 × Pièces de mamie", "2 × Pièces de mamie"],
  ])("the label %j becomes %j with another piece", (libelle, label) => {
    const bars = { presetId: "or-lingot-1000", count: "12", costPerPiece: "" };
    expect(withMetalUnit({ ...gold, libelle }, bars).libelle).toBe(label);
  });
});

test("a spreadsheet row keeps the quantity whole and rounds the amounts", () => {
  // The price is rounded to 4 decimals and the value to 2. The tiny cost would become 0 that way,
  // so it keeps three significant digits instead: 0.0000123.
  const amounts = { quantite: 1.23456, coursActuel: 128.123456, valeurTotale: 158.1771 };
  const row = positionToExportRow(line("NVDA", { ...amounts, prixRevient: 0.00001234 }));
  expect(row).toMatchObject({
    PrixRevient: 0.0000123,
    Quantite: 1.23456,
    CoursActuel: 128.1235,
    Valeur: 158.18,
    Bourse: "",
    StopLoss: "",
  });
});

// Unknown figures become empty cells, since a 0 would read as a real price or gain. The value of
// 600 comes from the helper's defaults.
test("an export leaves out the price and the gain that nobody knows", () => {
  const row = positionToExportRow(line("LOREAL", { quoteDisponible: false }));
  expect(row).toMatchObject({
    CoursActuel: "",
    PlusValueEUR: "",
    PlusValuePct: "",
    ValeurEUR: 600,
  });
});

test("every export has the gain of a sold line, and no share of what is no longer held", async () => {
  // The open gain is 0 and the realised one 1586.10, so an export that took the wrong field would
  // show it here.
  const sold = line("SOLD.PA", {
    isClosed: true,
    quantite: 0,
    realizedGainEur: 1586.1,
    plusValueEUR: 0,
  });
  expect(positionToExportRow(sold)).toMatchObject({ PlusValueEUR: 1586.1, PlusValuePct: "" });
  expect(portfolioCsv([sold])).toContain('"1586.10",""');
  // `Tj` is the PDF operator that shows the text in the parentheses before it.
  expect(await pdfOf([sold])).toContain("(1586.10) Tj");
});

test("every export names a line by its symbol, and has no rest of a binary fraction", async () => {
  // The market symbol goes before the ISIN, an invented "manual:" ticker is left blank, and an
  // ISIN without a symbol stands for itself. The quantity is 0.30000000000000004 in binary
  // arithmetic and must come out as 0.3.
  const sap = line("DE0007164600", { marketSymbol: "SAP.DE", nom: "SAP", quantite: 0.1 + 0.2 });
  const fund = line("manual:1", { nom: "Fonds" });
  const unlisted = line("FR0000000000", { nom: "Obligation" });
  const exported = [sap, fund, unlisted].map(positionToExportRow);
  expect(exported.map((row) => row.Ticker)).toEqual(["SAP.DE", "", "FR0000000000"]);
  expect(exported[0]).toMatchObject({ Quantite: 0.3 });
  const csv = portfolioCsv([sap, fund]);
  expect(csv).toMatch(/"SAP\.DE","SAP",[^,]*,"0\.3",/);
  // The line break ties the empty symbol to the first column of a row.
  expect(csv).toContain('\n"","Fonds",');
  const pdf = await pdfOf([sap, fund]);
  expect(pdf).toContain("(SAP.DE) Tj");
  expect(pdf).not.toContain("manual:");
});

// The PDF writes a decimal comma. The fund is cut to three decimals, 1,235, whereas the same
// rounding would turn the bitcoin line into 0,012.
test("the document keeps the decimals of crypto assets", async () => {
  const bitcoin = line("BTC-EUR", { type: "CRYPTO", quantite: 0.01234567 });
  const fund = line("FUND", { quantite: 1.23456 });
  const pdf = await pdfOf([bitcoin, fund]);
  expect(pdf).toContain("(0,01234567) Tj");
  expect(pdf).toContain("(1,235) Tj");
});

test("an exported line has one currency, also where the market quotes in another", async () => {
  // At 0.8 the price of 75 USD becomes 60 EUR and the value of 750 becomes 600, so every amount
  // agrees with the "EUR" beside it.
  portfolioStore.setState({ fxRates: { EUR: 1, USD: 0.8 } });
  const gold = line("XAU.GRAM", { coursActuel: 75, coursActuelDevise: "USD", valeurTotale: 750 });
  const account = { label: "Coffre" } as Parameters<typeof exportAccountLines>[2];
  await exportAccountLines("csv", [gold], account);
  const [csv, name] = vi.mocked(saveFile).mock.lastCall ?? [];
  expect(name).toBe("coffre-portfolio.csv");
  expect(csv).toContain('"60.0000","EUR","600.00","600.00"');
});

test("a share of several accounts is told apart by their names", () => {
  const account = { type: "cto", currency: "EUR", liquidites: 0, apportsNets: 0, createdAt: "" };
  // The label serves as id too, so that `compteId` below finds its account.
  const accounts = ["Saxo", "Fortuneo"].map((label) => ({ ...account, id: label, label }) as never);
  portfolioStore.setState({ accounts });
  const lines = [
    line("TTE.PA", { compteId: "Saxo" }),
    line("TTE.PA", { compteId: "Fortuneo" }),
    line("MC.PA", { compteId: "Saxo", compte: "PEA" }), // it was one when the line was added
  ];
  // The whole list is passed along because a caption depends on the other lines. TTE.PA is held
  // twice in accounts of the same type, so only their names differ. MC.PA is held once and shows
  // the type of its account record, not the "PEA" stored in the line.
  const captions = lines.map((each) => positionCaption(each, lines));
  expect(captions).toEqual(["TTE.PA · Saxo", "TTE.PA · Fortuneo", "MC.PA · CTO"]);
});
