/*
 * Renders the broker import dialog on files built from CSV lines and drives it as a user would,
 * with market answers replaced by fixed ones. The tests put accounts, positions and earlier
 * entries into the global stores, open a file, wait for the import button, answer the questions on
 * the screen, then read the messages or the stores. Those stores outlive a render, so they are
 * reset before each test, and a test that opens a second file unmounts the first dialog itself.
 * Much of it checks which account is proposed, and that the field stays empty and the import
 * disabled where nothing settles that.
 */
import { act, cleanup, render, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { MemoryRouter } from "react-router";
import { beforeEach, describe, expect, test, vi } from "vitest";
import type { Account } from "../../../core/accounts/records";
import { computeAccountCash, derivePositionsFromJournal } from "../../../core/journal/engine";
import type { JournalEntry } from "../../../core/journal/records";
import { transactionStore } from "../../../core/journal/transactionStore";
import { enteringInJournal } from "../../../core/portfolio/entering/enteringInJournal";
import { withSaid } from "../../../core/portfolio/lines/saidOfLine";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import type { Position } from "../../../core/portfolio/records";
import { DEFAULT_SETTINGS } from "../../../core/settings/normalize";
import { changeTogether } from "../../../core/storage/changeTogether";
import { brokerFile } from "../../../testing/brokerFiles";
import { buy, cash } from "../../../testing/entries";
import { currentHoldings } from "../../../testing/holdings";
import { importFileText } from "../../../testing/importedFiles";
import { position } from "../../../testing/positions";
import { buy as buyOf, move, type Operation, pay, SECURITIES } from "../../../testing/trueHistory";
import { newAccountStore } from "../../requests/openers";
import { createImportTasks } from "../reader/importTasks";
import { createCollector, passedOver } from "../toolbox/collector";
import { ImportBrokerDialog } from "./ImportBrokerDialog";
import { ImportPreview } from "./ImportPreview";

// The reader's tasks are created right here and run in the test itself, so the dialog goes through
// the real parsing; close has nothing to shut down.
vi.mock("../reader/startImportReader", () => ({
  startImportReader: () => ({ ...createImportTasks(), close: () => {} }),
}));
// The original module is spread first, so exports that aren't replaced below keep their real
// behaviour.
vi.mock(import("../../../core/market/marketData"), async (importOriginal) => ({
  ...(await importOriginal()),
  fetchQuotes: async () => ({ quotes: {}, fxRates: { EUR: 1 }, timestamp: "" }),
  fetchFxRates: async () => ({ EUR: 1 }),
  fetchFundamentals: async () => ({}),
  fetchHistory: async (ticker) => ({ ticker, history: [], lastUpdate: "" }),
  // Whatever the ticker, the answer is one split of 1 old share into 2 new ones on 1 April 2026.
  // Rows made by appRow are dated 2 March 2026, so the split falls after them; moving either date
  // would change what the split test near the end can find.
  fetchSplits: async (ticker) => ({
    ticker,
    splits: [{ date: "2026-04-01", numerator: 2, denominator: 1, direction: "forward" }],
  }),
  // Whatever is searched for, the same single share comes back. Files with another ISIN therefore
  // get this result too, so a test can't use the search to tell two securities apart.
  searchTickers: async (query) => ({
    query,
    rewrites: [{ reason: "isin_to_yahoo", from: query, to: "TTE.PA" }],
    results: [
      { ticker: "TTE.PA", nom: "TotalEnergies", exchange: "PAR", type: "Equity", industry: null },
    ],
  }),
}));

const account = (id: string, type: Account["type"], label: string): Account => ({
  id,
  type,
  label,
  currency: "EUR",
  liquidites: 0,
  apportsNets: 0,
  createdAt: "2019-01-01T00:00:00.000Z",
});
const CTO = account("cto", "cto", "Mes titres");
const PEA = account("pea", "pea", "Mon PEA");

const APP_HEADER =
  "datetime,date,account_type,category,type,asset_class,name,symbol,shares,price,amount,fee,tax,currency,transaction_id";
/**
 * A purchase at 50 a share with a negative amount, as money leaves the account: 4 shares give
 * -200. Fee and tax stay empty. The id goes into the transaction id column, so two rows of one
 * file need different ids to be two operations.
 */
const appRow = (accountType: string, shares: number, id: string) =>
  `2026-03-02T08:00:00.000Z,2026-03-02,${accountType},TRADING,BUY,STOCK,TotalEnergies,FR0000120271,${shares},50,${-50 * shares},,,EUR,${id}`;

// Local storage is emptied because column choices are remembered there and would answer a later
// test's questions. The journal is replaced before the accounts and positions are set. The two
// loading flags are set by hand, as nothing here runs the store's own initialisation.
beforeEach(async () => {
  localStorage.clear();
  await transactionStore.getState().replaceAll([]);
  portfolioStore.setState({
    hydrated: true,
    _settingsLoaded: true,
    settings: DEFAULT_SETTINGS,
    positions: [],
    accounts: [CTO, PEA],
    marketSymbols: {},
  });
});

/**
 * Accounts and journal entries have to be in the stores before this call when the first proposal
 * depends on them. The last parameter goes to the File constructor, which lets a test set
 * lastModified. Calling it twice without cleanup() would leave two dialogs in the document, and
 * queries for a single element would then fail.
 */
function open(lines: string[], defaultAccountId?: string, about: FilePropertyBag = {}) {
  const receivedFile = new File([lines.join("\n")], "export.csv", about);
  render(
    <MemoryRouter>
      <ImportBrokerDialog
        receivedFile={receivedFile}
        defaultAccountId={defaultAccountId}
        onClose={() => {}}
      />
    </MemoryRouter>,
  );
}

/**
 * The digit is part of the pattern because another button, « Importer dans … », begins with the
 * same word but only changes the account.
 */
const importButton = () => screen.findByRole("button", { name: /^Importer \d/ });
/**
 * The button is looked up again at each attempt, since its label, and with it the element found,
 * can change while the file is still being worked on.
 */
const whenReady = () => waitFor(async () => expect(await importButton()).toBeEnabled());
const target = () => screen.findByLabelText<HTMLSelectElement>("Compte cible");
/**
 * Also accepts the button that offers to read the file again, and doesn't ask for it to be
 * enabled. It suits the tests where no account is proposed: there whenReady would wait in vain, as
 * the button stays disabled.
 */
const whenSearched = () => screen.findByRole("button", { name: /^(Importer \d|Relire)/ });
/**
 * Account, quantity and notes are enough to tell typed entries from imported ones. Sorting makes
 * the comparison independent of the order in which the map was filled; the cast is there because
 * some kinds of entry have no quantity.
 */
const held = () =>
  [...transactionStore.getState().transactions.values()]
    .map((entry) => [entry.accountId, (entry as { quantity?: number }).quantity, entry.notes])
    .sort();

test("a file of the PEA alone is for the PEA, and no other account takes it", async () => {
  // The securities account is passed as the one that was open, so the proposal has to come from
  // the account type in the file and override it.
  open([APP_HEADER, appRow("PEA", 4, "a")], "cto");
  expect((await target()).value).toBe("pea");
  await whenReady();
  await userEvent.selectOptions(await target(), "cto");
  expect(screen.getByRole("alert")).toHaveTextContent(/identifié comme un PEA/);
  expect(await importButton()).toBeDisabled();
  // The request for a new account carries the type read from the file, although the securities
  // account is selected at that moment.
  await userEvent.click(screen.getByRole("button", { name: "+ Créer un compte…" }));
  expect(newAccountStore.getState().shown?.type).toBe("pea");
});

test("one of the securities account isn't proposed for the PEA that was open", async () => {
  open([APP_HEADER, appRow("DEFAULT", 4, "a")], "pea");
  expect((await target()).value).toBe("cto");
});

describe("a PEA and a securities account at one bank", () => {
  const FORTUNEO =
    "libellé;Opération;Place;Date;Qté;Prix d'éxé;Montant brut;Courtage/Prélèvement;Montant net;Devise";
  // Purchases get a negative amount and sales a positive one: 10 at 50 gives -500, while the sale
  // of 4 at 60 gives 240. The fee is 0, so the gross and net columns can share one value.
  const row = (day: string, quantity: number, price: number, type = "Achat Comptant") => {
    const amount = quantity * price * (type === "Achat Comptant" ? -1 : 1);
    return `TotalEnergies;${type};Euronext Paris;${day};${quantity};${price};${amount};0;${amount};EUR`;
  };
  // The same text goes into both accounts, so this row alone can't say which of them a file
  // belongs to.
  const dividend = "TotalEnergies;Encaissement coupons;;26/03/2026;10;;7,90;0;7,90;EUR";
  const ofCto = [row("05/01/2026", 10, 50), dividend, row("27/03/2026", 1, 51)];
  const ofPea = [row("06/01/2026", 10, 49), dividend];
  const news = row("02/04/2026", 4, 60, "Vente Comptant");

  // Both histories go in one after the other through the import helper, so the comparison below is
  // made with entries that came from files of the same form.
  beforeEach(async () => {
    for (const [id, rows] of Object.entries({ cto: ofCto, pea: ofPea })) {
      await importFileText([FORTUNEO, ...rows].join("\n"), id);
    }
  });

  // Two rows of the file are already in the PEA, the purchase of 6 January and the dividend,
  // against the dividend alone in the other account. Only the sale is new, hence 1 transaction.
  test("the next file goes to the one that has its rows, not to the one with the same dividend", async () => {
    open([FORTUNEO, ...ofPea, news]);
    expect((await target()).value).toBe("pea");
    await whenReady();
    expect(await importButton()).toHaveTextContent("Importer 1 transaction");
  });

  // With the securities account chosen, the dividend is known there as well, so the warning counts
  // just the purchase: 1 row and not 2. The button in the warning switches the target, after which
  // the warning has to go.
  test("rows of the other one are named before they count twice", async () => {
    open([FORTUNEO, ...ofPea, news]);
    await whenReady();
    await userEvent.selectOptions(await target(), "cto");
    expect(
      screen.getByText("1 ligne de ce fichier figure à l’identique dans « Mon PEA »"),
    ).toBeVisible();
    await userEvent.click(screen.getByRole("button", { name: "Importer dans « Mon PEA »" }));
    expect((await target()).value).toBe("pea");
    expect(screen.queryByText(/figure à l’identique dans « /)).toBeNull();
  });

  // The sale is in neither journal and both accounts hold enough shares for it, so nothing favours
  // one of them. An empty value must keep the import disabled.
  test("nobody knows whose a file of other days is: the user chooses", async () => {
    open([FORTUNEO, news]);
    expect((await target()).value).toBe("");
    expect(await screen.findByRole("button", { name: /^Importer \d/ })).toBeDisabled();
  });
});

describe("a table of one's own is no other broker", () => {
  // Ends with a line break so that rows can be appended directly; where the header goes into an
  // array that open() joins, it is trimmed to avoid an empty line.
  const TABLE = "Date;Type;ISIN;Nom;Quantité;Prix;Montant\n";
  const bought = (day: string) => `${day};Achat;FR0000120271;TotalEnergies;4;50,00;-200,00`;
  const DEGIRO =
    "Date,Heure,Produit,Code ISIN,Place boursière,Lieu d'exécution,Quantité,Cours,,Montant devise locale,,Montant EUR,Taux de change,Frais conversion AutoFX,Frais de courtage et/ou de parties,Montant négocié EUR,ID Ordre";
  const ofDegiro = [
    DEGIRO,
    '07-04-2026,10:00,AIRBUS,NL0000235190,EPA,XPAR,2,"150,00",EUR,"-300,00",EUR,"-300,00",,"0,00","-2,00","-302,00",1a2b',
  ];
  const ofTradeRepublic = [APP_HEADER, appRow("DEFAULT", 3, "a")];
  const another = [TABLE.trim(), bought("09/04/2026")];

  // One account has a broker's file and the other has nothing. A table kept by the user could
  // continue either, so no account is proposed.
  test("it may be of an account with a broker's files as well as of an empty one", async () => {
    portfolioStore.setState({ accounts: [CTO, account("other", "cto", "Autre")] });
    await importFileText(ofDegiro.join("\n"), "cto");
    open(another);
    await whenSearched();
    expect((await target()).value).toBe("");
  });

  // In each case the user's own table is already in the first account, whose label varies, while
  // the second is named after a broker. A label that names the file's broker wins, and a further
  // table of one's own follows the earlier one. In the last case neither label names the file's
  // broker, but the neutral one could still be meant, so the choice stays open.
  test.each([
    ["the first file of its broker goes to its account", "CTO Degiro", ofDegiro, "cto"],
    ["that of another one doesn't", "CTO Degiro", ofTradeRepublic, "other"],
    ["the next table does", "CTO Degiro", another, "cto"],
    ["an account that names no broker may be meant as well", "Mes titres", ofDegiro, ""],
  ])("%s", async (_name, label, lines, id) => {
    const other = account("other", "cto", "CTO Trade Republic");
    portfolioStore.setState({ accounts: [{ ...CTO, label }, other] });
    await importFileText(TABLE + bought("05/01/2026"), "cto");
    open(lines);
    await whenSearched();
    expect((await target()).value).toBe(id);
    expect(screen.queryByText("Conflit de broker détecté")).toBeNull();
  });

  // The user's table has purchases on 5 January and 9 June 2026, and the broker's file has one on
  // 7 April, in between. That the table lacks this order must not count against the account that
  // holds it: the proposal has to be the same wherever the table lies.
  test.each<[string, Partial<Account>, string]>([
    ["the account that is called so", { label: "CTO Degiro" }, "degiro"],
    ["the one whose broker the user has named", { broker: "DEGIRO" }, "degiro"],
    ["nobody where none is", {}, ""],
  ])("its gaps are no gaps of the broker's files, which go to %s", async (_name, named, id) => {
    // The case's fields are spread last so that they override the neutral label or add a broker;
    // with an empty object the account says nothing about its broker.
    const accounts = [
      account("pea", "pea", "PEA"),
      { ...account("degiro", "cto", "Mes titres"), ...named },
      account("other", "cto", "CTO Trade Republic"),
    ];
    for (const ownTableIn of ["pea", "degiro", "other"]) {
      // Without this the table of the previous round would remain in its account, and the rounds
      // would no longer test one place each.
      await transactionStore.getState().replaceAll([]);
      portfolioStore.setState({ accounts });
      const table = TABLE + [bought("05/01/2026"), bought("09/06/2026")].join("\n");
      await importFileText(table, ownTableIn);
      open(ofDegiro);
      await whenSearched();
      // The account holding the table is passed as the message, so a failure tells which round it
      // came from.
      expect((await target()).value, ownTableIn).toBe(id);
      cleanup();
    }
  });

  // Checks both sides of the rule: a table of one's own may join a broker's files without a
  // warning, but it doesn't hide a real conflict when a file of a second broker is then opened for
  // the same account.
  test("nor does it conflict with the broker's files that the account has", async () => {
    await importFileText(ofDegiro.join("\n"), "cto");
    open(another, "cto");
    await whenSearched();
    expect((await target()).value).toBe("cto");
    expect(screen.queryByText("Conflit de broker détecté")).toBeNull();
    cleanup();
    await importFileText(another.join("\n"), "cto");
    open(ofTradeRepublic, "cto");
    await whenSearched();
    // Chosen explicitly, so that the warning is tested for this account whatever the dialog
    // proposes.
    await userEvent.selectOptions(await target(), "cto");
    expect(screen.getByText("Conflit de broker détecté")).toBeVisible();
  });
});

// The second account is of the same type and would fit the file. It still must not slip in after
// the deletion, or the user would import into an account never shown to him as the target.
test("a proposed account that another window deletes isn't replaced by the next one", async () => {
  portfolioStore.setState({ accounts: [CTO, account("other", "cto", "Autre")] });
  open([APP_HEADER, appRow("DEFAULT", 4, "a")], "cto");
  await whenReady();
  // The store changes outside any user event, so act() is needed for the dialog to have rendered
  // again before the checks.
  act(() => portfolioStore.setState(({ accounts }) => ({ accounts: accounts.slice(1) })));
  expect(await target()).toHaveValue("");
  expect(await importButton()).toBeDisabled();
});

// Neither row becomes a trade, yet the file does contain securities. The general message that none
// were found would hide the actual reason, hence the check that it is absent.
test("orders whose state nobody understands are listed with that reason", async () => {
  open([
    "Date;Sens;ISIN;Nom;Quantité;Cours;Montant;Statut",
    "05/01/2026;Achat;FR0000120271;TotalEnergies;10;50,00;500,00;Partiellement servi",
    "06/01/2026;Achat;FR0000120271;TotalEnergies;10;50,00;500,00;Annulé",
  ]);
  expect(await screen.findByText(/Statut « Partiellement servi » : rien ne dit/)).toBeVisible();
  expect(screen.queryByText("KVN ne trouve pas de titres dans ce fichier.")).toBeNull();
});

describe("a file of two accounts", () => {
  const file = [APP_HEADER, appRow("DEFAULT", 4, "a"), appRow("PEA", 7, "b")];
  // Same day, share and amount as the matching row of the file, but another time, so the two can
  // be taken for one operation. The account id is put in the notes, which the file's rows leave
  // undefined; held() can then show which entry survived.
  const typed = (accountId: string, quantity: number): JournalEntry =>
    buy(quantity, 50 * quantity, {
      accountId,
      date: "2026-03-02T23:59:39.000Z",
      ticker: "TTE.PA",
      instrumentName: "TotalEnergies",
      notes: accountId,
    });

  // Both regions have a field with the same label, so each is queried within its own region. The
  // first answer is read again after the second one is given, to show that they don't share a
  // value.
  test("asks about each one apart, and counts each answer there", async () => {
    await transactionStore.getState().replaceAll([typed("cto", 4), typed("pea", 7)]);
    open(file);
    const ofPea = within(await screen.findByRole("region", { name: "Mon PEA" }));
    const ofCto = within(screen.getByRole("region", { name: "Mes titres" }));
    await userEvent.selectOptions(ofPea.getByLabelText("À l’import"), "both");
    await userEvent.selectOptions(ofCto.getByLabelText("À l’import"), "broker");
    expect(ofPea.getByLabelText("À l’import")).toHaveValue("both");
    await userEvent.click(await importButton());
    expect(await screen.findByText("1 transaction ajoutée à vos comptes.")).toBeVisible();
    expect(screen.queryByText(/correction/)).toBeNull(); // the broker's figures took the place of his
    // Keeping both in the PEA gives two entries of 7, which is the 1 transaction announced. In the
    // other account the typed entry remains a single one and keeps its note.
    expect(held()).toEqual([
      ["cto", 4, "cto"],
      ["pea", 7, undefined],
      ["pea", 7, "pea"],
    ]);
  });

  // The PEA is still there, but the source that lost its account must return to an empty choice;
  // one destination can't serve both sources.
  test("takes nothing in for an account that was deleted meanwhile", async () => {
    open(file);
    const choice = await screen.findByLabelText("Compte KVN pour DEFAULT");
    await whenReady(); // both are proposed, as the file names them
    act(() => portfolioStore.setState({ accounts: [PEA] }));
    expect(await importButton()).toBeDisabled();
    expect(choice).toHaveValue("");
    expect(screen.getByText(/doit recevoir un compte KVN différent/)).toBeVisible();
  });
});

test("an account that has gone takes nothing in, and no success is announced", async () => {
  open([APP_HEADER, appRow("DEFAULT", 4, "a")]);
  await whenReady();
  act(() => portfolioStore.setState({ accounts: [] }));
  expect(await importButton()).toBeDisabled();
  expect(await target()).toHaveValue("");
});

test("rows that were deleted are neither news nor in the journal", async () => {
  const file = [APP_HEADER, appRow("DEFAULT", 4, "a"), appRow("DEFAULT", 5, "b")];
  open(file);
  await whenReady();
  await userEvent.click(await importButton());
  await screen.findByText("2 transactions ajoutées au compte sélectionné.");
  // Removes one of the two imported entries, whichever comes first in the map. The file opened
  // again then splits into 1 operation still present and 1 deleted by the user, and neither counts
  // as new.
  const [row] = transactionStore.getState().transactions.keys();
  await transactionStore.getState().removeTransaction(row ?? "");
  cleanup();
  open(file);
  expect(await screen.findByText(/^Ce compte a déjà 1 opération identique/)).toBeVisible();
  expect(screen.getByText(/^Vous avez supprimé 1 opération/)).toBeVisible();
  expect(screen.getByRole("button", { name: "Relire ce fichier" })).toBeEnabled();
});

// Three rows, three outcomes: the listed line goes from 10 to 12, the share told by the journal is
// unchanged as 2 bought for 90 make the 45 of the file, and the last one is new. The unchanged one
// is left out of the count, hence 2 positions.
test("a list of positions says which lines it replaces, and counts those that it brings", async () => {
  portfolioStore.setState({
    positions: [position({ compte: "CTO", compteId: "cto", quantite: 10, nom: "Total" })],
  });
  await transactionStore
    .getState()
    .replaceAll([buy(2, 90, { accountId: "cto", ticker: "AIR.PA", instrumentName: "Airbus" })]);
  open([
    "Symbole;Nom;Quantité;Prix de revient;Devise",
    "TTE.PA;TotalEnergies;12;49;EUR",
    "AIR.PA;Airbus;2;45;EUR",
    "OR.PA;L'Oréal;1;300;EUR",
  ]);
  expect(
    await screen.findByText("Remplace la ligne « Total » de ce compte : 10 titres deviennent 12."),
  ).toBeVisible();
  expect(screen.getByText(/^1 titre garde son nombre et son coût/)).toBeVisible();
  expect(await importButton()).toHaveTextContent("Importer 2 positions");
});

test("an insurer's older statement says what the lines show with the payments since", async () => {
  // Builds a line whose figures date from 31 March 2026 and adds a payment of 5 May. The statement
  // of 30 April lies between the two: it replaces the figures but can't include the payment.
  const line = (figures: Partial<Position>, montant: number, parts?: number) => {
    const typed = {
      compte: "CTO",
      compteId: "cto",
      valorisationManuelle: true,
      ...figures,
    } as const;
    return withSaid(position({ ...typed, asOf: "2026-03-31" }), {
      date: "2026-05-05",
      montant,
      parts,
    });
  };
  // The payment stays on top of both the old and the new figure. In euros, 1000 + 180 = 1180
  // becomes 1010 + 180 = 1190; in units, 8 + 2.4 = 10.4 becomes 9 + 2.4 = 11.4.
  const euros = { ticker: "manual:a", quantite: 1, prixRevient: 900, coursManuel: 1000 };
  const units = { ticker: "FR0000000024", quantite: 8, prixRevient: 50, coursManuel: 50 };
  portfolioStore.setState({
    positions: [
      line({ ...euros, nom: "Fonds Euro" }, 180),
      line({ ...units, nom: "Zone Euro" }, 120, 2.4),
    ],
  });
  const statement = [
    "N° Contrat;Date;Nom du support;Catégorie;ISIN;Nbre de parts;Dernière cotation;Somme en Compte;Plus ou Moins Value;Prix de Revient Moyen",
    "C1;30/04/2026;Fonds Euro;Fonds en euros;;;;1 010,00 €;+ 110,00 €;",
    "C1;30/04/2026;Zone Euro;Actions;FR0000000024;9;51,00 €;459,00 €;0,00 €;51,00 €",
  ];
  // The file's own date is set before the payment too, so that neither it nor the date column
  // suggests a later statement.
  open(statement, undefined, { lastModified: Date.parse("2026-04-30T12:00:00Z") });
  expect(
    await screen.findByText(/« Fonds Euro ».* 1 180,00 € deviennent 1 190,00 €/),
  ).toBeVisible();
  expect(screen.getByText(/« Zone Euro ».* 10,4 titres deviennent 11,4/)).toBeVisible();
});

// Without an answer the typed fund takes the insurer's name and its 10 200. With the other answer
// it stays at 10 000 and the insurer's fund is added as a line of its own.
test.each([
  ["counts once, as the file proposes", undefined, ["Fonds Euro Nouvelle Génération", 10_200]],
  ["stays beside it where it is another one", "C’est un autre placement", ["Fonds euros", 10_000]],
])("a typed fund that the insurer calls otherwise %s", async (_name, choice, first) => {
  const typed = {
    ticker: "manual:a",
    nom: "Fonds euros",
    quantite: 1,
    prixRevient: 10_000,
    valorisationManuelle: true,
    coursManuel: 10_000,
    asOf: "2026-02-02",
  };
  portfolioStore.setState({ positions: [position({ ...typed, compte: "CTO", compteId: "cto" })] });
  open(
    [
      "N° Contrat;Date;Nom du support;Catégorie;ISIN;Nbre de parts;Dernière cotation;Somme en Compte;Plus ou Moins Value;Prix de Revient Moyen",
      "C1;30/04/2026;Zone Euro Grandes Valeurs;Actions;;40;50,00 €;2 000,00 €;0,00 €;50,00 €",
      "C1;30/04/2026;Fonds Euro Nouvelle Génération;Fonds en euros;;;;10 200,00 €;+ 200,00 €;",
    ],
    "cto",
  );
  // The amount is matched with \s because French number formatting puts non-breaking spaces where
  // a plain space in the pattern would not match.
  const question = await screen.findByLabelText(/^Fonds euros · 10\s000,00\s€/);
  expect(question).toHaveDisplayValue(/Nouvelle Génération/);
  if (choice) await userEvent.selectOptions(question, choice);
  await userEvent.click(await importButton());
  await screen.findByText(/^2 positions/);
  // Value is quantity times the manual price, so a fund kept as 1 unit and one with 40 units at 50
  // can be compared in the same way; a line without a manual price would count as 0.
  const lines = portfolioStore
    .getState()
    .positions.map(({ nom, quantite, coursManuel = 0 }) => [nom, quantite * coursManuel]);
  const others = [
    ["Zone Euro Grandes Valeurs", 2000],
    ...(choice ? [["Fonds Euro Nouvelle Génération", 10_200]] : []),
  ];
  expect(lines).toEqual([first, ...others]);
});

test("rows that nobody can read are named with their security, the first one too", () => {
  const broker = { importerId: "degiro", displayName: "DEGIRO", accountId: "cto" };
  const collector = createCollector(broker);
  for (const [row, instrumentName] of ["Danone", "Safran"].entries()) {
    const about = { date: "2025-03-04", instrumentName, key: instrumentName };
    collector.add(row, passedOver("Inconnu.", about));
  }
  render(<ImportPreview result={collector.finish(2)} fileName="a.csv" importer={undefined} />);
  expect(screen.getByText("ligne 2 · Danone · 4 mars 2025 · Inconnu.")).toBeVisible();
  expect(screen.getByText("ligne 3 · Safran · 4 mars 2025 · Inconnu.")).toBeVisible();
});

// The box starts unticked and the click is what adds the split: 3 shares bought in March become 6
// after the split of 1 April.
test("a split that only the market knows is added with the file when the user wants it", async () => {
  open([APP_HEADER, appRow("DEFAULT", 3, "a")], "cto");
  await userEvent.click(
    await screen.findByRole("checkbox", {
      name: "TotalEnergies · 1 avr. 2026 · 1 ancienne → 2 nouvelles",
    }),
  );
  await whenReady();
  await userEvent.click(await importButton());
  await screen.findByText("Import réussi 🎉");
  const { journal } = currentHoldings();
  expect(derivePositionsFromJournal(journal)).toMatchObject([
    { ticker: "FR0000120271", quantity: 6 },
  ]);
});

describe("a table without securities", () => {
  test("of a bank is refused, with what to export instead", async () => {
    open(["dateOp;dateVal;label;amount;accountbalance", "2026-03-02;2026-03-02;CB;-5;10"]);
    expect(await screen.findByText(/relevé de compte bancaire .* exportez l'historique/));
    expect(screen.queryByTestId("import-preview")).toBeNull();
  });

  test("and without columns either is refused, with what to export instead", async () => {
    open(["Bonjour", "Voici mon relevé"]);
    expect(await screen.findByText(/ne trouve pas de tableau .* en CSV ou en Excel/)).toBeVisible();
  });

  // The headers look like those of a broker's export, but the row is a card payment without any
  // security, so no preview may appear.
  test("isn't taken for a broker's because of the names of its columns", async () => {
    open(["Date;Code;Libellé;Montant", "05/03/2026;CB;CARREFOUR;-45,10"]);
    expect(await screen.findByText("KVN ne trouve pas de titres dans ce fichier.")).toBeVisible();
    expect(screen.queryByTestId("import-preview")).toBeNull();
  });

  test("of anybody else too, but whoever knows better may name its columns", async () => {
    open(["Quand;Quoi;Combien", "05/03/2024;TTE.PA;-20"]);
    expect(await screen.findByText("KVN ne trouve pas de titres dans ce fichier.")).toBeVisible();
    expect(screen.queryByRole("button", { name: /^Importer/ })).toBeNull();
    await userEvent.click(screen.getByRole("button", { name: /Indiquer ses colonnes/ }));
    await userEvent.selectOptions(screen.getByLabelText("Date"), "Quand");
    await userEvent.selectOptions(screen.getByLabelText("Ticker / Symbole"), "Quoi");
    await userEvent.selectOptions(screen.getByLabelText("Montant"), "Combien");
    expect(await screen.findByTestId("import-preview")).toBeVisible();
    // The field that was just used must still have the focus once the preview has appeared; if the
    // column form were mounted anew at that point, a keyboard user would lose his place.
    expect(screen.getByLabelText("Montant")).toHaveFocus();
  });
});

// The first import understands none of the four rows and stores them as unread. After the answers,
// two purchases make 20 shares for 500 + 540 = 1040, or 52 each, and the sale of 5 leaves 15 at
// that cost. The row declared to be no operation leaves the unread list as well, so its size falls
// from 4 to 0.
test("a word that nobody knows is asked about once, and remembered for the next file", async () => {
  const header = "Date;Sens;ISIN;Nom;Quantité;Cours;Montant";
  const share = "FR0000120271;TotalEnergies";
  const lines = [
    header,
    `05/01/2026;A;${share};10;50,00;500,00`,
    `06/01/2026;A;${share};10;54,00;540,00`,
    `08/02/2026;V;${share};5;60,00;300,00`,
    `09/02/2026;Avis;${share};5;60,00;300,00`,
  ];
  const importAll = async () => {
    await userEvent.selectOptions(await target(), "cto");
    // Looked up afresh both for the wait and for the click, since choosing the account can change
    // the label between importing and reading again.
    const button = () => screen.getByRole("button", { name: /^(Importer \d|Relire)/ });
    await waitFor(() => expect(button()).toBeEnabled());
    await userEvent.click(button());
    await screen.findByText(/^Import réussi/);
  };
  open(lines);
  await importAll();
  expect(transactionStore.getState().unread.size).toBe(4);
  cleanup();

  open(lines);
  await userEvent.selectOptions(await screen.findByLabelText("« A » (2 lignes)"), "Achat");
  await userEvent.selectOptions(await screen.findByLabelText("« V » (1 ligne)"), "Vente");
  const notice = await screen.findByLabelText("« Avis » (1 ligne)");
  await userEvent.selectOptions(notice, "Aucune opération");
  await importAll();
  expect(derivePositionsFromJournal(currentHoldings().journal)).toMatchObject([
    { quantity: 15, prixRevientEur: 52 },
  ]);
  expect(transactionStore.getState().unread.size).toBe(0);

  cleanup();
  // A different row with the same word: the preset answer must come from what was remembered for
  // the word, not from the earlier rows.
  open([header, `09/02/2026;A;${share};1;50,00;50,00`]);
  await userEvent.selectOptions(await target(), "cto");
  await whenReady();
  expect(screen.getByLabelText("« A » (1 ligne)")).toHaveValue("BUY");
});

// The sale of 4 has no purchase before it. The warning has to survive the import, as the journal
// still lacks those shares afterwards.
test("a file that begins in the middle says which shares it lacks, before and after the import", async () => {
  const sale = "03/02/2025;Vente;TotalEnergies;FR0000120271;4;60,00;240,00";
  open(["Date;Opération;Valeur;Code ISIN;Quantité;Cours;Montant", sale]);
  await userEvent.selectOptions(await target(), "cto");
  const missing = /^Aucun achat connu pour TotalEnergies \(avant le 3 févr. 2025\)/;
  expect(await screen.findByText(missing)).toBeVisible();
  await userEvent.click(await importButton());
  await screen.findByText(/^Import réussi/);
  expect(screen.getByText(missing)).toBeVisible();
});

// The deposit of 1490 less 10 shares at 40 leaves 1090 in cash, exactly the sum that then arrives,
// and the 8 arriving shares fit within the 10 held. The dialog therefore takes both for things
// already told. Once the user has them added, 10 + 8 = 18 shares and 1090 + 1090 = 2180 in cash
// must result.
test("shares and cash that arrive come on top of what the user has told where he says so", async () => {
  const { total } = SECURITIES;
  const textOf = (form: "ownTable" | "interactiveBrokers", ...operations: Operation[]) =>
    brokerFile(form, operations) ?? "";
  const paid = cash("CASH_DEPOSIT", 1490, { accountId: "cto", date: "2024-03-14" });
  await changeTogether(await enteringInJournal([paid]));
  await importFileText(textOf("ownTable", buyOf("2024-03-15", total, [10, 40])), "cto");
  // A move yields a pair of operations, and the second one, the arrival, is all that this
  // account's file should contain.
  const [, arrival] = move("2025-06-20", total, [8, 0]);
  open([textOf("interactiveBrokers", arrival, pay("2025-06-23", 1090))]);
  await userEvent.selectOptions(await target(), "cto");
  await screen.findByText("Vous l’avez déjà : ce n’est pas ajouté");
  expect(screen.getByText(/^8 × TOTALENERGIES/i)).toBeVisible();
  expect(screen.getByText(/^1\s090,00\s€ de liquidités$/)).toBeVisible();
  await userEvent.click(screen.getByRole("button", { name: "L’ajouter" }));
  await screen.findByText("C’est ajouté à ce que vous avez");
  await userEvent.click(await importButton());
  await screen.findByText(/^Import réussi/);
  expect(derivePositionsFromJournal(currentHoldings().journal)).toMatchObject([{ quantity: 18 }]);
  expect(computeAccountCash(currentHoldings().journal, "cto")).toBe(2180);
});
