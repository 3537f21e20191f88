/*
 * Checks that an arriving transfer of shares and cash isn't added to holdings the user has already
 * told of, unless he says that it comes on top. Each test tells the old holdings to an account
 * that starts empty, reads one or more bank files built from the rows below, and compares the
 * shares, cash and net contributions that shown() returns. The starting point is 1,590 paid in and
 * 10 shares bought at 50, which leaves 1,090 in cash.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { findAccount } from "../core/accounts/rules";
import { deriveAccountsFromJournal } from "../core/portfolio/accounts/derivedAccounts";
import { brokerFile } from "../testing/brokerFiles";
import { currentHoldings } from "../testing/holdings";
import {
  enter,
  readFile,
  startWithEmptyAccount,
  typedEntry,
  typeFigures,
} from "../testing/tellApplication";
import { buy, pay, SECURITIES, truthOf } from "../testing/trueHistory";

/* An account goes to another bank, with its shares and its cash. */

vi.mock(import("../core/market/marketData"), async (importOriginal) => {
  // Vitest hoists vi.mock above the static imports, so the factory has to import its market data
  // itself.
  const { knownMarket } = await import("../testing/knownMarket");
  return { ...(await importOriginal()), ...knownMarket };
});
beforeEach(() => startWithEmptyAccount());
afterEach(() => vi.useRealTimers());

const { total } = SECURITIES;
const PAID = pay("2024-07-02", 1590);
const BOUGHT = buy("2024-07-04", total, [10, 50]);

const HEADER = "Date;Désignation;Titre;ISIN;Qté;Cours;Débit (€);Crédit (€)";
const SHARES = `04/03/2025;TRANSFERT TITRES ENTRANT;TOTALENERGIES SE;${total.isin};10;;;`;
const CASH = "06/03/2025;VIREMENT ENTRANT;;;;;;1090,00";
const MONTHLY = "05/03/2025;VIREMENT ENTRANT;;;;;;200,00";
const fileOf = (...rows: string[]) => [HEADER, ...rows].join("\n");

function shown() {
  const holdings = currentHoldings();
  const account = findAccount(deriveAccountsFromJournal(holdings), "cto");
  // Quantities are added up whatever the security, and entries that carry none count as 0.
  const shares = holdings.journal.reduce(
    (sum, entry) => sum + (("quantity" in entry && entry.quantity) || 0),
    0,
  );
  return [shares, account?.liquidites, account?.apportsNets];
}

const TELLINGS: [name: string, tell: () => Promise<void>][] = [
  ["typed", () => typeFigures(truthOf([PAID, BOUGHT]), "2024-12-31")],
  [
    "entered",
    async () => {
      for (const operation of [PAID, BOUGHT]) await enter(typedEntry(operation));
    },
  ],
  [
    "in a table of his own",
    async () => {
      await enter(typedEntry(PAID));
      await readFile(brokerFile("ownTable", [BOUGHT]) ?? "");
    },
  ],
];

describe.each(TELLINGS)("what the old bank held is %s", (_name, tell) => {
  // Runs after the outer beforeEach, so each way of telling starts from an empty account.
  beforeEach(tell);

  test("and counts once, unless he says otherwise", async () => {
    const [once, twice] = [
      [10, 1090, 1590],
      [20, 2180, 2680],
    ];
    const answers = [
      [undefined, once],
      [true, twice],
      [undefined, twice],
      [false, once],
      [undefined, once],
    ] as const;
    // One account reads the same file five times, so the order matters: undefined has to keep the
    // last answer given. On top means 10 + 10 shares, 1,090 + 1,090 in cash and 1,590 + 1,090 paid
    // in.
    for (const [said, figures] of answers) {
      await readFile(fileOf(SHARES, CASH), "typed", said);
      expect(shown()).toEqual(figures);
    }
  });

  test.each([
    ["in the same week", [fileOf(SHARES, MONTHLY, CASH)]],
    ["in files apart", [fileOf(SHARES), fileOf(MONTHLY, CASH)]],
    ["in files apart, the cash first", [fileOf(MONTHLY, CASH), fileOf(SHARES)]],
  ])("and what he pays in each month is new money: %s", async (_name, files) => {
    for (const file of files) await readFile(file);
    // The 200 raises cash and contributions alike, while the 1,090 isn't counted again.
    expect(shown()).toEqual([10, 1290, 1790]);
  });

  // The cash needn't match to the euro: 30 less, 12 more or 1,000 + 90 all leave the figures as
  // they were told.
  test.each([
    ["less a fee", ["06/03/2025;VIREMENT ENTRANT;;;;;;1060,00"]],
    ["with a last dividend", ["06/03/2025;VIREMENT ENTRANT;;;;;;1102,00"]],
    ["in two parts", [CASH.replace("1090", "1000"), CASH.replace("1090", "90")]],
  ])("and the cash comes %s", async (_name, rows) => {
    await readFile(fileOf(SHARES, ...rows));
    expect(shown()).toEqual([10, 1090, 1590]);
  });

  test("and what is entered late of the time before changes no answer", async () => {
    await readFile(fileOf(SHARES, CASH));
    // Dated before the move but entered after it was read, this makes the earlier cash 1,490,
    // which no longer equals the 1,090 in the file. The second reading must still add nothing.
    await enter(typedEntry(pay("2025-02-03", 400)));
    expect(shown()).toEqual([10, 1490, 1990]);
    await readFile(fileOf(SHARES, CASH));
    expect(shown()).toEqual([10, 1490, 1990]);
  });

  test("and cash whose leaving is told too comes back", async () => {
    // This takes cash to 0 and contributions to 500, so here the 1,090 in the file has to count to
    // bring both back.
    await enter(typedEntry(pay("2025-03-07", -1090)));
    await readFile(fileOf(SHARES, CASH));
    expect(shown()).toEqual([10, 1090, 1590]);
  });
});

test("figures that were typed after the move hold what came with it", async () => {
  // The date lies after both transfer rows, so these figures already contain the move. The deposit
  // still has to be in the journal, without raising them.
  await typeFigures(truthOf([PAID, BOUGHT]), "2025-04-30");
  await readFile(fileOf(SHARES, CASH));
  expect(shown()).toEqual([10, 1090, 1590]);
  expect(currentHoldings().journal.some(({ id }) => id.includes("cash_deposit"))).toBe(true);
});
