import { utils, write } from "@e965/xlsx";
import { strToU8, zipSync } from "fflate";
import { beforeEach, describe, expect, it, test, vi } from "vitest";
import type { Account } from "../../../core/accounts/records";
import { summarizePeaEligibility } from "../../../core/journal/peaSummary";
import type { JournalEntry } from "../../../core/journal/records";
import { emptyJournal } from "../../../core/journal/storedJournal";
import { transactionStore } from "../../../core/journal/transactionStore";
import { fetchSplits } from "../../../core/market/marketData";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import type { Position } from "../../../core/portfolio/records";
import { initialState } from "../../../core/portfolio/state";
import { installLocalStorage } from "../../../testing/browserStorage";
import { buy, cash, sell } from "../../../testing/entries";
import { position } from "../../../testing/positions";
import { readImportFile } from "../files/readImportFile";
import { createImportTasks } from "../reader/importTasks";
import {
  filterFileBySourceAccount,
  listSourceAccounts,
  refuseRowsWithoutAccount,
} from "../reader/sourceAccounts";
import type { ImportedTransaction, ScissionRecord } from "../records";
import { detectImporter, runImport } from "../registry";
import { forecastImport, importForAccount } from "./accountImport";
import { commitImport } from "./commitImport";
import {
  initialDistribution,
  isDistributionComplete,
  NOT_IMPORTED,
  validateDistributionRow,
} from "./distribution";
import { recallColumnMapping, rememberColumnMapping, withRole } from "./mappingMemory";
import { proposedAccount } from "./proposedAccount";
import { searchMarket } from "./searchMarket";
import { withDesignations, withStoredDesignations } from "./spinoffs";
import { enrichSplitRatios } from "./splitRatios";
import { accountBrokerFromImports } from "./targetAccount";

vi.mock("../../../core/market/marketData", async (original) => ({
  ...(await original<typeof import("../../../core/market/marketData")>()),
  fetchSplits: vi.fn(),
}));

const account = (id: string, type: Account["type"]): Account => ({
  id,
  type,
  label: id,
  currency: "EUR",
  liquidites: 0,
  apportsNets: 0,
  createdAt: "2020-01-01T00:00:00.000Z",
});
const accounts = [account("cto", "cto"), account("pea", "pea")];
const csv = (...lines: string[]) => readImportFile(new File([lines.join("\n")], "a.csv"));

beforeEach(() => {
  installLocalStorage();
  vi.mocked(fetchSplits).mockReset();
});

describe("a file of several accounts", () => {
  const read = () =>
    csv(
      "Date,Type,ISIN,Quantity,Price,Amount,Compte ID,ID client",
      "2024-01-02,Buy,FR0000120271,1,10,-10,123PEA,9",
      "2024-01-03,Buy,US0378331005,1,10,-10,456,9",
      "2024-01-04,Buy,US0378331005,2,10,-20,456,9",
      "2024-01-05,Buy,FR0000120271,5,10,-50,,",
    );

  it("brings each operation to its own account, and one of nobody to none", async () => {
    const file = await read();
    expect(listSourceAccounts(file).map(({ id, lignes }) => [id, lignes])).toEqual([
      ["456", 2],
      ["123PEA", 1],
    ]);
    const datesOf = (source: string) => {
      const part = filterFileBySourceAccount(file, source);
      const result = refuseRowsWithoutAccount(part, runImport(part, "a"));
      expect(result.errors).toHaveLength(1);
      expect(result.summary.types).toEqual({ BUY: result.transactions.length });
      return result.transactions.map(({ date }) => date.slice(0, 10));
    };
    expect(datesOf("456")).toEqual(["2024-01-03", "2024-01-04"]);
    expect(datesOf("123PEA")).toEqual(["2024-01-02"]);
  });

  it("never mixes a PEA with other accounts", async () => {
    const file = await read();
    const sources = listSourceAccounts(file);
    const [other, pea] = sources;
    if (!other || !pea) throw new Error("no sources");
    const proposed = initialDistribution(sources, accounts);
    expect(Object.fromEntries(proposed)).toEqual({ "456": "", "123PEA": "pea" });
    const american = summarizePeaEligibility([
      buy(1, 10, { ticker: "AAPL", deviseInstrument: "USD" }),
    ]);
    expect(validateDistributionRow(pea, accounts[0], undefined)).toMatch(/PEA/);
    expect(validateDistributionRow(other, accounts[1], american)).toMatch(/éligibles/);
    expect(validateDistributionRow(other, accounts[0], american)).toBeUndefined();
  });

  test.each([
    ["nothing chosen", ["", "a"], false],
    ["two into one", ["a", "a"], false],
    ["none imported", [NOT_IMPORTED, NOT_IMPORTED], false],
    ["one left out", [NOT_IMPORTED, "a"], true],
  ])("%s", (_name, destinations, isComplete) => {
    const distribution = new Map(destinations.map((id, index) => [`source ${index}`, id]));
    expect(isDistributionComplete(distribution)).toBe(isComplete);
  });
});

describe("a new file is proposed for", () => {
  const american = summarizePeaEligibility([buy(1, 1, { ticker: "A", deviseInstrument: "USD" })]);
  const lea = [account("lea-1", "pea"), account("lea-2", "pea")];
  const isOfLea = ({ id }: Account) => lea.some((one) => one.id === id);
  const ofPea = { id: "1", enveloppeDevinee: "pea" as const };
  test.each<[string, Parameters<typeof proposedAccount>, string | undefined]>([
    ["nobody where two fit equally", [accounts, undefined, {}], undefined],
    ["the one of the kind that the file tells", [accounts, ofPea, { begunAt: "cto" }], "pea"],
    ["the account that was open", [accounts, undefined, { begunAt: "pea" }], "pea"],
    [
      "one that may hold its shares",
      [accounts, undefined, { begunAt: "pea", eligibility: american }],
      "cto",
    ],
    [
      "the one with the broker's earlier files",
      [accounts, undefined, { brokerOf: ({ id }) => (id === "pea" ? "same" : "unknown") }],
      "pea",
    ],
    [
      "that one whatever the others lack",
      [
        accounts,
        undefined,
        {
          brokerOf: ({ id }) => (id === "pea" ? "same" : "unknown"),
          weightIn: ({ id }) => (id === "pea" ? 0 : -1),
        },
      ],
      "pea",
    ],
    [
      "none of another broker",
      [[account("cto", "cto")], undefined, { brokerOf: () => "other" }],
      undefined,
    ],
    [
      "another one of the holder alone",
      [[...accounts, ...lea], ofPea, { isOfHolder: (one) => !isOfLea(one) }],
      "pea",
    ],
    [
      "the account that has most of it, whoever's it is",
      [
        [...accounts, ...lea],
        undefined,
        {
          begunAt: "pea",
          isOfHolder: (one) => !isOfLea(one),
          weightIn: ({ id }) => ({ "lea-2": 9, cto: 1 })[id] ?? 0,
        },
      ],
      "lea-2",
    ],
  ])("%s", (_name, given, id) => {
    expect(proposedAccount(...given)?.id).toBe(id);
  });
});

test("entries made by hand don't say which broker an account has", () => {
  const entry = (id: string) => ({ ...buy(1, 1, { id }), accountId: "a" });
  const imported = [entry("manual:1"), entry("degiro:buy:a:1")];
  expect(accountBrokerFromImports(imported, "a")?.id).toBe("degiro");
  expect(accountBrokerFromImports([...imported, entry("tr:buy:a:1")], "a")).toBeUndefined();
});

test("columns are remembered for files with the same headers, each for one role", () => {
  rememberColumnMapping(["Daté", "Montant  net"], { date: "Daté" });
  expect(recallColumnMapping(["MONTANT NET", "DATE"])).toEqual({ date: "DATE" });
  expect(recallColumnMapping(["date"])).toBeUndefined();
  expect(withRole({ fee: "C", date: "D" }, "amount", "C")).toEqual({ date: "D", amount: "C" });
  expect(withRole({ fee: "C", date: "D" }, "fee", "")).toEqual({ date: "D" });
  localStorage.setItem("kvn.brokerImport.mappingMemory", "[broken");
  expect(recallColumnMapping(["date"])).toBeUndefined();
});

describe("what the file leaves open", () => {
  const split = (id: string, ticker: string, day = "2024-03-10") =>
    ({ id, type: "SPLIT", ticker, date: `${day}T00:00:00.000Z`, accountId: "a" }) as never;

  it("asks once for each split and takes the nearest", async () => {
    vi.mocked(fetchSplits).mockImplementation(async (ticker) => {
      if (ticker === "DOWN") throw new Error("no relay");
      const splits = [
        { date: "2024-01-10", numerator: 9, denominator: 1 },
        { date: "2024-03-11", numerator: 2, denominator: 1 },
      ];
      return { ticker, splits } as never;
    });
    const found = await enrichSplitRatios([split("1", "X"), split("2", "X"), split("3", "DOWN")]);
    expect(found.transactions.map((entry) => "ratio" in entry && entry.ratio)).toEqual([
      { from: 1, to: 2 },
      { from: 1, to: 2 },
      false,
    ]);
    expect([found.enrichedCount, found.failedTickers]).toEqual([2, ["DOWN"]]);
    expect(fetchSplits).toHaveBeenCalledTimes(2);
  });

  it("asks for the split of a renamed company under its present symbol", async () => {
    const isin = "FR0010208488";
    vi.mocked(fetchSplits).mockResolvedValue({ ticker: "", splits: [] });
    const renamed = { ...(split("1", "GSZ.PA") as object), isin } as never;
    await enrichSplitRatios([renamed], { [isin]: "ENGI.PA" });
    expect(fetchSplits).toHaveBeenLastCalledWith("ENGI.PA", "2024-03-10");
  });

  it("keeps what an earlier import knew", () => {
    const journal = new Map<string, JournalEntry>([
      ["r", buy(1, 0, { id: "r", ticker: "NEW", isin: "FR0000000001", isListed: true })],
    ]);
    const receipt = buy(1, 0, { id: "r", ticker: "OLD" }) as ImportedTransaction;
    const record = { transactionId: "r" } as ScissionRecord;
    const [kept] = withStoredDesignations([receipt], [record], journal);
    expect(kept).toMatchObject({ ticker: "NEW", isin: "FR0000000001", isListed: true });
  });

  it("puts a receipt under the security that the user names, and back again", () => {
    const receipts = ["a", "b"].map((id) =>
      buy(3, 0, { id, ticker: "P", isin: "FR0000000001" }),
    ) as ImportedTransaction[];
    const designations = new Map([["b", { ticker: " new.pa " }]]);
    const [first, second] = withDesignations(receipts, designations);
    expect(first).toBe(receipts[0]);
    expect(second).toMatchObject({ id: "b", ticker: "NEW.PA", quantity: 3 });
    expect(second).not.toHaveProperty("isin");
    const [american] = withDesignations(receipts, new Map([["a", { ticker: "NEW" }]]));
    expect(american).toMatchObject({ ticker: "NEW", isListed: true });
    expect(withDesignations(receipts, new Map())).toEqual(receipts);
  });
});

test("the preview foretells what the import does to an account", () => {
  const cto = account("cto", "cto");
  const inCto = { accountId: "cto" };
  const imported = { ...inCto, source: "broker_import" as const };
  const purchase = buy(1, 100, imported);
  const deposit = cash("CASH_DEPOSIT", 500, imported);
  const state = { ...initialState(), accounts: [cto] };
  const forecast = (rows: JournalEntry[], told: JournalEntry[], positions: Position[] = []) =>
    forecastImport(
      {
        accountId: "cto",
        kind: "transactions",
        broker: { brokerId: "tr", brokerDisplayName: "Trade Republic" },
        entries: rows as ImportedTransaction[],
        unread: { rows: [], read: new Set() },
        heldAlready: [],
        snapshot: positions.map((line) => ({ given: line, line })),
      },
      { typed: "typed", figures: "included" },
      { transactions: new Map(told.map((entry) => [entry.id, entry])), deleted: new Map() },
      state,
    );
  expect(forecast([purchase], [])).toMatchObject({ missingCashEur: -100, knownCount: 0 });
  const known = forecast([purchase], [purchase]);
  expect(known).toMatchObject({ missingCashEur: undefined, knownCount: 1 });
  const resale = sell(1, 150, { ...imported, date: "2099-01-05T00:00:00.000Z" });
  expect(forecast([purchase, resale], []).missingCashEur, "what the sale has paid back").toBe(-100);
  expect(forecast([purchase], [deposit]).missingCashEur).toBeUndefined();
  expect(forecast([purchase, deposit], []).missingCashEur).toBeUndefined();
  expect(forecast([purchase], [{ ...deposit, accountId: "pea" }]).missingCashEur).toBe(-100);

  const received = { id: "tr:buy:cto:r", isReceived: true, isCostUnknown: true };
  const arrival = buy(1, 0, { ...imported, ...received });
  expect(forecast([arrival], []).arrivals).toMatchObject([{ quantity: 1 }]);
  expect(forecast([arrival], [purchase]).arrivals).toEqual([]);

  const [held, other] = ["TTE.PA", "AIR.PA"].map((ticker) =>
    position({ ticker, nom: ticker, compte: "CTO", compteId: "cto" }),
  ) as [Position, Position];
  const counted = { ...held, quantite: 1 };
  expect(forecast([], [purchase], [counted, other]).list.toldByJournal).toEqual([counted]);
  expect(forecast([], [purchase], [held, other]).list).toMatchObject({
    toldByJournal: [],
    miscounted: [{ line: held, listed: 10, counted: 1 }],
  });

  const sold = position({ ticker: "MC.PA", nom: "LVMH", compteId: "cto" });
  const gold = { ...sold, ticker: "GC=F", type: "METAL" as const };
  const elsewhere = { ...sold, ticker: "OR.PA", compteId: "pea" };
  state.positions = [held, other, sold, gold, elsewhere, { ...sold, ticker: "BN.PA", quantite: 0 }];
  expect(forecast([], [purchase], [other]).list.notListed).toEqual([sold]);
  expect(forecast([deposit], []).list.notListed).toEqual([]);
});

test.each([
  ["a cancelled order", "2024-05-02,Buy,IE00B4L5Y983,2,50,100,Cancelled", false],
  ["an operation that nobody knows", "2024-05-02,Mystery,IE00B4L5Y983,2,50,100,Executed", true],
  ["a row that can't be read", "someday,Buy,IE00B4L5Y983,2,50,100,Executed", true],
])("whether a file without it is whole: %s", async (_name, row, isOfPartialFile) => {
  const lines = [
    "Date,Type,ISIN,Shares,Price,Amount,Status",
    row,
    "2024-05-03,Buy,IE00B4L5Y983,2,50,100,Executed",
  ];
  const result = runImport(await readImportFile(new File([lines.join("\n")], "a.csv")), "cto");
  const part = { result, snapshot: [] };
  const { entries } = importForAccount(part, account("cto", "cto"), new Map(), emptyJournal());
  expect(entries.map((entry) => entry.isOfPartialFile === true)).toEqual([isOfPartialFile]);
});

describe("tables that aren't read are named", () => {
  const workbook = (sheets: Record<string, unknown[][]>) => {
    const book = utils.book_new();
    for (const [name, rows] of Object.entries(sheets)) {
      utils.book_append_sheet(book, utils.aoa_to_sheet(rows), name);
    }
    return new Uint8Array(write(book, { bookType: "xlsx", type: "array" }));
  };
  const table = [
    ["Date", "ISIN", "Montant"],
    ["2024-03-15", "FR0000120271", -5],
  ];
  const saxo = [
    ["ID client", "Date d'opération", "Type", "Événement"],
    ["1", "2024-03-15", "Opération", "Acheter 1 @ 5"],
  ];
  const csv = strToU8("Date;ISIN;Montant\n2024-03-15;FR0000120271;-5");
  test.each<[string, string, Uint8Array, string[]]>([
    [
      "other sheets",
      "a.xlsx",
      workbook({ Vide: [], PEA: table, Note: [["x"]], CTO: table }),
      ["CTO"],
    ],
    [
      "but for those that a broker's importer reads",
      "a.xlsx",
      workbook({ Transactions: saxo, Opérations: table, Bookings: table, Autre: table }),
      ["Autre"],
    ],
    [
      "other files of an archive",
      "a.zip",
      zipSync({ "__MACOSX/x/._a.csv": csv, "x/a.csv": csv, "x/b.csv": csv, "lisez-moi.txt": csv }),
      ["b.csv"],
    ],
    ["none beside the only one", "a.csv", csv, []],
  ])("%s", async (_name, name, bytes, unread) => {
    const overview = await createImportTasks().open(new File([bytes as BlobPart], name));
    expect(overview).toMatchObject({ rowCount: 1, unreadTables: unread });
  });
});

test("a table that nobody understands is read once its columns are named", async () => {
  const file = await csv("Mon courtier", "Quand;Quoi;Combien", "05/03/2024;TTE.PA;-20");
  expect(detectImporter(file)).toBeUndefined();
  expect(runImport(file, "a", { columnMapping: {} }).errors).toHaveLength(1);
  const columnMapping = { date: "Quand", ticker: "Quoi", amount: "Combien", quantity: "Quoi" };
  expect(runImport(file, "a", { columnMapping }).brokerId).toBe("generic");
  expect(file.sheets[0]?.columns).toEqual(["Quand", "Quoi", "Combien"]);
});

test("a failed write and a vanished account aren't told as a success", async () => {
  const file = await csv(
    "Date,Type,ISIN,Name,Shares,Price,Amount,Fee,Tax,Note,Status",
    "2024-03-15,Buy,FR0000120271,TotalEnergies,10,25,,-1,,,Executed",
  );
  await portfolioStore.getState().init();
  const choices = { typed: "typed", figures: "included" } as const;
  const [part] = (await searchMarket([{ result: runImport(file, "") }])).parts;
  if (!part) throw new Error("no part");
  const journal = transactionStore.getState();
  const one = importForAccount(part, account("cto", "cto"), new Map(), journal);
  await expect(commitImport([one], () => choices)).rejects.toThrow("introuvable");
  portfolioStore.setState({ accounts });
  await transactionStore.getState().replaceAll([]);
  const running = commitImport([one], () => choices);
  portfolioStore.setState({ accounts: [] }); // deleted once the import had begun
  await expect(running).rejects.toThrow("introuvable");
  portfolioStore.setState({ accounts });
  vi.spyOn(localStorage, "setItem").mockImplementation(() => {
    throw new Error("full");
  });
  vi.spyOn(console, "error").mockImplementation(() => {});
  await expect(commitImport([one], () => choices)).rejects.toThrow();
  expect(transactionStore.getState().transactions.size).toBe(0);
});
