import { expect, test, vi } from "vitest";
import type { Account } from "../../../core/accounts/records";
import type { AiImportAnswer } from "../../ai/client";
import { extractPortfolioText } from "./documents";
import { formatByteSize } from "./pictures";
import { listsOf, proposeRows } from "./proposedRows";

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
const propose = (...answers: AiImportAnswer[]) => proposeRows(answers, accounts, pea);

test("a security that two answers name is one row, and each goes to the envelope it names", () => {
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

test("of several documents the readable ones are sent, and one alone must be readable", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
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
