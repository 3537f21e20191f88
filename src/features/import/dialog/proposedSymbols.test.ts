/*
 * Checks which symbol is chosen in advance for the securities of a file, and when the choice is
 * left open. Each test writes a small CSV, has it read and imported by the real code, and passes
 * the result to `proposeSymbols`; only the market search is replaced, by a fixed list of listings.
 */
import { expect, test, vi } from "vitest";
import { searchTickers } from "../../../core/market/marketData";
import { NO_SYMBOL } from "../../../core/portfolio/securities/marketSymbols";
import { readImportFile } from "../files/readImportFile";
import { runImport } from "../registry";
import { agreedSymbols, proposeSymbols } from "./proposedSymbols";

// Vitest lifts this above the imports, so that the code under test gets the replaced search too.
vi.mock("../../../core/market/marketData", () => ({ searchTickers: vi.fn() }));

const LISTINGS = [
  ["LRLCY", "L'Oréal S.A."],
  ["OR.PA", "L'Oréal S.A."],
  ["BNP.PA", "BNP Paribas SA"],
  ["AI.PA", "L'Air Liquide S.A."],
  ["GLE.PA", "Société Générale Société anonyme"],
  ["VOW.DE", "Volkswagen AG"],
  ["VOW3.DE", "Volkswagen AG"],
  ["NVDA", "NVIDIA Corporation"],
].map(([ticker = "", nom = ""]) => ({ ticker, nom, exchange: "", type: "EQUITY", industry: null }));

// A listing is found if its name contains the whole query: "L'ORÉAL" finds both LRLCY and OR.PA,
// while "BNP PARIBAS MIDCAP FRANCE" finds nothing until it is shortened.
vi.mocked(searchTickers).mockImplementation(async (query) => {
  if (query.startsWith("OFFLINE")) throw new Error("no answer");
  const found = (name: string) => name.toUpperCase().includes(query.toUpperCase());
  return { results: LISTINGS.filter(({ nom }) => found(nom)), query, rewrites: [] };
});

/** What is proposed for a file that knows securities by these names. */
async function proposalsFor(names: readonly string[], known = {}) {
  const header =
    "libellé;Opération;Place;Date;Qté;Prix d'éxé;Montant brut;Courtage/Prélèvement;Montant net;Devise";
  // The rows differ in nothing but the name: 2 shares at 50 make 100, paid in EUR, with the place
  // left blank.
  const rows = names.map((name) => `${name};Achat Comptant;;05/03/2024;2;50;100;0;-100;EUR`);
  const file = await readImportFile(new File([[header, ...rows].join("\n")], "a.csv"));
  return proposeSymbols([runImport(file, "a")], {
    positions: [],
    marketSymbols: {},
    marketKinds: {},
    ...known,
  });
}

// An undefined choice is expected wherever a guess could hit the wrong security: VOW.DE and
// VOW3.DE bear the same name in one market, and two names in one file point to BNP.PA.
test.each([
  ["the share itself", ["L'ORÉAL"], ["OR.PA"]],
  ["without its article or legal form", ["AIR LIQUIDE", "Société Générale"], ["AI.PA", "GLE.PA"]],
  ["a fund that begins like a bank", ["BNP PARIBAS MIDCAP FRANCE"], [undefined]],
  ["a special kind of the share", ["L'ORÉAL PRIME 2027"], [undefined]],
  ["two shares of one name in one market", ["VOLKSWAGEN"], [undefined]],
  ["two names for one share", ["BNP PARIBAS", "BNP PARIBAS SA"], [undefined, undefined]],
])("chosen in advance: %s", async (_name, names, chosen) => {
  const proposals = await proposalsFor(names);
  expect(proposals.map((proposal) => proposal.chosen)).toEqual(chosen);
  // Even where nothing is chosen, the user must have something to choose from.
  expect(proposals.every(({ options }) => options.length > 0)).toBe(true);
});

test("the share that the user holds is chosen, though its dividend came in euros", async () => {
  const line = { nom: "", quantite: 2, prixRevient: 1, stopLoss: null, devise: "USD" };
  const held = { ...line, ticker: "NVDA", type: "ACTION", compte: "CTO" };
  const chosenFor = async (known: object) =>
    (await proposalsFor(["NVIDIA CORP"], known))[0]?.chosen;
  // The rows are in EUR and NVDA has no European listing here, so the name alone doesn't suffice;
  // the position held in USD settles it.
  expect(await chosenFor({})).toBeUndefined();
  expect(await chosenFor({ positions: [held] })).toBe("NVDA");
});

test("a symbol that the user gave to one name isn't chosen for another", async () => {
  const marketSymbols = { "BNP PARIBAS MIDCAP FRANCE": "BNP.PA" };
  const names = ["BNP PARIBAS MIDCAP FRANCE", "BNP PARIBAS"];
  const proposals = await proposalsFor(names, { marketSymbols });
  // `toMatchObject` compares the length of arrays as well, so this also shows that the fund,
  // having its symbol, gets no proposal.
  expect(proposals).toMatchObject([{ name: "BNP PARIBAS", chosen: undefined }]);
});

test("who says that none is the security isn't asked again; who says nothing is", async () => {
  const names = ["BNP PARIBAS MIDCAP FRANCE", "L'ORÉAL PRIME 2027", "OFFLINE SA"];
  const [fund, ...others] = await proposalsFor(names);
  if (!fund) throw new Error("no proposal");
  // The refusal yields no symbol. It is kept among the kinds, and these alone are handed to the
  // second round.
  const agreed = agreedSymbols([{ ...fund, chosen: NO_SYMBOL }, ...others]);
  expect(agreed.symbols).toEqual({});
  const later = await proposalsFor(names, { marketKinds: agreed.kinds });
  // The fund is gone because it was refused, and the name left without a choice comes back. The
  // search for OFFLINE SA throws, which gives it no proposal but doesn't spoil the others.
  expect(later.map(({ name }) => name)).toEqual(["L'ORÉAL PRIME 2027"]);
});
