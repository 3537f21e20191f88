/*
 * Leads a small CSV with two contracts and a sum row from raw text to chosen accounts: it is read,
 * its contracts are listed, each contract is parsed alone, and each is matched to an account. The
 * list of sources feeds both the check of names and the choice of accounts.
 */
import { expect, test } from "vitest";
import { account } from "../../../testing/accounts";
import { initialDistribution } from "../dialog/distribution";
import { readImportFile } from "../files/readImportFile";
import { listSourceAccounts, parseSourceAccount } from "../reader/sourceAccounts";
import { runImport } from "../registry";

/**
 * The fund in euros has no units, quote or cost, so its cost can come only from sum and gain. The
 * last row has a name but no contract number.
 */
const FILE = `Placement,N° Contrat,Titulaire,Produit,Catégorie,Sous-catégorie,Nom du support,ISIN,Nbre de parts,Dernière cotation,Date,Somme en Compte,Plus ou Moins Value,Prix de Revient Moyen
Linxea Spirit 2,S001,MME EXEMPLE,Assurance vie,Actions,Monde,Exemple Monde,LU0000000018,10,110.00,20/03/2026,1100.00,100.00,100.00
Linxea Spirit 2,S001,MME EXEMPLE,Assurance vie,Fonds en euros,,Fonds Euro Exemple,,,,20/03/2026,5000.00,200.00,
Linxea Spirit PER,P001,MME EXEMPLE,PER,Actions,Monde,Exemple Monde,LU0000000018,3,110.00,20/03/2026,330.00,-15.00,115.00
,,,,,,Total,,,,,6430.00,,`;

test("each contract of the file goes to an account of its own", async () => {
  const file = await readImportFile(new File([FILE], "supports.csv"));
  const sources = listSourceAccounts(file);
  expect(sources).toMatchObject([
    { id: "S001", name: "Linxea Spirit 2", enveloppeDevinee: "av" },
    { id: "P001", name: "Linxea Spirit PER", enveloppeDevinee: "per" },
  ]);
  const heldIn = (source: string) =>
    parseSourceAccount(file, source, (part) => runImport(part, "a")).positions?.map(
      ({ nom, quantite, prixRevient }) => [nom, quantite, prixRevient],
    );
  // 10 units keep their cost of 100 each; the fund in euros counts as 1 unit that cost 5000 - 200
  // = 4800.
  expect(heldIn("S001")).toEqual([
    ["Exemple Monde", 10, 100],
    ["Fonds Euro Exemple", 1, 4800],
  ]);
  expect(heldIn("P001")).toEqual([["Exemple Monde", 3, 115]]);

  const chosenOf = (...labels: string[]) => {
    const insurances = labels.map((label) => account(label, { type: "av" }));
    const accounts = [account("pension", { type: "per" }), ...insurances];
    return Object.fromEntries(initialDistribution(sources, accounts));
  };
  expect(chosenOf("Assurance vie")).toEqual({ S001: "Assurance vie", P001: "pension" });
  expect(chosenOf("Autre", "Linxea Spirit 2")).toEqual({
    S001: "Linxea Spirit 2",
    P001: "pension",
  });
  // Two insurances, neither called like the contract: the choice stays blank instead of falling on
  // the first.
  expect(chosenOf("Une", "Autre")).toEqual({ S001: "", P001: "pension" });
});
