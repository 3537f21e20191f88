/*
 * Checks the path from the answers to the lists of positions: proposeRows merges and cleans,
 * isIncomplete and listsOf decide what may pass. Documents read as text and the display of file
 * sizes are tested at the end. The small builders below make complete positions, so that a test
 * spells out only the fields it is about.
 */
import { expect, test, vi } from "vitest";
import type { Account } from "../../../core/accounts/records";
import type { AiImportAnswer } from "../../ai/client";
import { extractPortfolioText } from "./documents";
import { formatByteSize } from "./pictures";
import { isIncomplete, listsOf, proposeRows } from "./proposedRows";

const account = (id: string, type: Account["type"]): Account => ({
  id,
  type,
  label: id,
  currency: "EUR",
  liquidites: 0,
  apportsNets: 0,
  createdAt: "2020-01-01T00:00:00.000Z",
});
const pea = account("pea", "pea");
const cto = account("cto", "cto");
const accounts = [pea, cto];

/**
 * The name defaults to the ticker, and the fields given last override any default, even with null.
 */
const position = (ticker: string, fields: object = {}) => ({
  ticker,
  nom: ticker,
  quantite: 2,
  prixRevient: 10,
  devise: "EUR",
  type: "ACTION",
  secteur: "or",
  compte: "PEA",
  ...fields,
});
const answer = (...positions: object[]): AiImportAnswer => ({ success: true, positions });
/**
 * The "pea" account is also the default one, so a position lands in "cto" only if it names that
 * envelope.
 */
const propose = (...answers: AiImportAnswer[]) => proposeRows(answers, accounts, pea);

test("a security that two answers name is one row, and each goes to the envelope it names", () => {
  // The lower-case "tte.pa" and the second "TTE.PA" share symbol and envelope, so the first
  // quantity, 5, stays. The CTO one makes its own row, and the failed answer adds nothing.
  const { rows } = propose(
    answer(position("tte.pa", { quantite: 5 })),
    answer(position("TTE.PA"), position("TTE.PA", { compte: "CTO" })),
    { success: false, positions: [position("LOST")] },
  );
  expect(rows.map(({ quantite, accountId }) => [quantite, accountId])).toEqual([
    ["5", "pea"],
    ["2", "cto"],
  ]);
});

test("what the model couldn't read, or a currency nobody knows, never becomes a position", () => {
  const { rows } = propose(
    answer(
      position("good", { type: "FUND", secteur: "invented", prixRevient: "52,40" }),
      position("no quantity", { quantite: null }),
      position("no cost", { prixRevient: "n/a" }),
      position("other currency", { devise: "XYZ" }),
    ),
  );
  // Only the snapshots are looked at: the three incomplete rows are in the lists too, but under
  // others.
  const lines = listsOf(rows, { accounts, customSectors: [] }).flatMap(({ snapshot }) =>
    snapshot.map(({ line }) => line),
  );
  expect(lines).toMatchObject([
    {
      ticker: "GOOD",
      type: "ACTION",
      secteur: "autre",
      prixRevient: 52.4,
      devise: "EUR",
      compte: "PEA",
      compteId: "pea",
    },
  ]);
});

test("funds without a symbol are told apart by their names, and need a value of their own", () => {
  const names = ["Fonds Euro", "Immobilier", "Monde", "Obligations"];
  // A null ticker becomes an empty text, so rows are compared by name. "FONDS EURO" then repeats
  // "Fonds Euro" and adds no fifth row.
  const funds = names.map((nom) => position("", { ticker: null, nom, cours: "12,50 €" }));
  const { rows } = propose(answer(...funds), answer(position("", { nom: "FONDS EURO" })));
  expect(rows.map(({ nom }) => nom)).toEqual(names);
  const [list] = listsOf(rows, { accounts, customSectors: [] });
  expect(list?.snapshot.map(({ line }) => line)).toMatchObject(
    names.map((nom) => ({ nom, valorisationManuelle: true, coursManuel: 12.5 })),
  );
  const { rows: unvalued } = propose(answer(position("", { nom: "Monde" })));
  expect(unvalued.map(isIncomplete)).toEqual([true]);
});

test("of two readings of one security, the one that is left out is named if it says otherwise", () => {
  const { rows, leftOut } = propose(
    answer(position("TTE.PA", { quantite: 10 }), position("MC.PA")),
    answer(position("TTE.PA", { quantite: 12 }), position("MC.PA")),
    answer(position("MC.PA", { nom: "Michelin" })),
  );
  expect(rows.map(({ quantite }) => quantite)).toEqual(["10", "2"]);
  // TTE.PA is reported because 12 differs from 10. The second MC.PA agrees with the first and is
  // dropped silently, while the third has the same quantity but an unrelated name.
  expect(leftOut.map(({ kept, row }) => [kept.quantite, row.quantite])).toEqual([
    ["10", "12"],
    ["2", "2"],
  ]);
});

// In "3 x 10" the match runs from the first digit to the last, and the whole is no number, so the
// amount stays empty rather than becoming 3 or 10. The price of 1250 in pence is divided by 100.
test.each([
  [{ prixRevient: "52,40 €" }, { prixRevient: "52,4", devise: "EUR" }],
  [{ quantite: "10 parts" }, { quantite: "10" }],
  [{ quantite: "env. 10" }, { quantite: "10" }],
  [{ quantite: "3 x 10" }, { quantite: "" }],
  [{ prixRevient: "$1,234.56" }, { prixRevient: "1234,56" }],
  [
    { prixRevient: 1250, devise: "GBp" },
    { prixRevient: "12,5", devise: "GBP" },
  ],
])("%o reads as %o", (given, read) => {
  expect(propose(answer(position("A", given))).rows).toMatchObject([read]);
});

test("of several documents the readable ones are sent, and one alone must be readable", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  // The type is that of a spreadsheet, but the name ends in .csv, and the text check comes first.
  const csv = new File(["a;b"], "a.csv", { type: "application/vnd.ms-excel" });
  const other = new File(["?"], "b.docx");
  expect(await extractPortfolioText([csv])).toBe("a;b");
  expect(await extractPortfolioText([csv, other])).toBe("--- Fichier: a.csv ---\na;b");
  await expect(extractPortfolioText([other])).rejects.toThrow("Format non supporté : b.docx");
});

test.each([
  [0, "0 B"],
  [1024, "1 kB"],
  [1.5 * 1024 * 1024, "1.5 MB"],
])("%i bytes are %s", (bytes, text) => {
  expect(formatByteSize(bytes)).toBe(text);
});
