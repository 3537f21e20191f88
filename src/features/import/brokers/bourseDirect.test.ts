/*
 * Imports a year of made-up movements and compares the resulting shares, cash and tax boxes with
 * figures worked out by hand. The same year is then imported in overlapping pieces and in reverse,
 * which must lead to the same figures.
 */
import { beforeEach, expect, test } from "vitest";
import { transactionStore } from "../../../core/journal/transactionStore";
import { figuresOf, importFileText, startWithAccount } from "../../../testing/importedFiles";

const ACCOUNT = "cto-default";

const HEADER = "Date;Désignation;Titre;ISIN;Qté;Cours;Débit (€);Crédit (€)";
/**
 * Covers the main kinds of row, among them one whose label isn't known: the subscription right of
 * RARE SA.
 */
const ROWS = `02/01/2026;INVESTISSEMENT ESPECES;;;;;;5 000,00
05/01/2026;ACH CPT;EXEMPLE SA;FR0000000001;10;100,00;1 002,00;
05/01/2026;TAXE TRANSACT FINANCIERES;EXEMPLE SA;FR0000000001;10;;4,00;
06/01/2026;ACHAT ETRANGER;AUTRE CORP;US0000000001;5;50,00;258,50;
02/03/2026;VIRT TITRES;VENUE SA;FR0000000002;20;10,00;;
10/04/2026;COUPONS;EXEMPLE SA;FR0000000001;10;;;12,00
04/05/2026;DROITS DE GARDE 1ER SEMESTRE;;;;;6,00;
15/05/2026;INDEMNISATION;VENUE SA;FR0000000002;-20;;;260,00
01/06/2026;DET DROIT DE SOUSCRIPTION;RARE SA;FR0000000003;1;;;
02/06/2026;REGULARISATION COURTAGE;;;;;;0,50
01/09/2026;VTE CPT;EXEMPLE SA;FR0000000001;5;120,00;;598,01`;
const FILE = `${HEADER}\n${ROWS}`;

/**
 * The buy of 1,002 and its tax of 4 make 1,006 for 10 shares, so the 5 left cost 503. Cash is
 * 5,000 - 1,002 - 4 - 258.50 + 12 - 6 + 260 + 0.50 + 598.01 = 4,600.01; the 200 of the transferred
 * shares never touch it.
 */
const SHOWN = {
  shares: { FR0000000001: [5, 503], US0000000001: [5, 258.5] },
  cashEur: 4600.01,
  // 260 - 200, and 598.01 - 503.
  boxes: { "3VG": 155.01, "2DC": 12 },
  doubts: [],
};

beforeEach(() => startWithAccount(ACCOUNT));

test("a year of movements shows what the account held and earned, also in pieces", async () => {
  const { warnings } = await importFileText(FILE, ACCOUNT);
  expect(figuresOf(ACCOUNT, 2026)).toEqual(SHOWN);
  expect(warnings.flatMap(({ about }) => about?.instrumentName ?? [])).toEqual(["RARE SA"]);
  // Emptied first, so the second comparison can't pass on entries left by the whole file.
  await transactionStore.getState().clearAll();
  const rows = ROWS.split("\n");
  // The later rows come first, so the sale arrives before its buy. Rows 4 and 5 are in both of the
  // first pieces, and the reversed file repeats the whole year at other row numbers; nothing may
  // count twice.
  for (const part of [rows.slice(4), rows.slice(0, 6), rows.toReversed()]) {
    await importFileText([HEADER, ...part].join("\n"), ACCOUNT);
  }
  expect(figuresOf(ACCOUNT, 2026)).toEqual(SHOWN);
});
