/*
 * Feeds the application pairs of broker files, of which the second reverses rows of the first, and
 * compares the shares, cash and dividends that it then shows. STORIES holds the pairs with their
 * right result; textOf turns a digit of an order into a file, shown reads the figures and expected
 * gives them the same shape. The stories are replayed untouched, then after the user has edited or
 * deleted a row, and two further tests cover a corrected withholding tax and a typed dividend.
 * Each replay starts with an empty account, so nothing carries over from the one before.
 */
import { afterEach, describe, expect, test, vi } from "vitest";
import { isDividend, isTrade } from "../core/journal/families";
import type { Transaction } from "../core/journal/records";
import { transactionStore } from "../core/journal/transactionStore";
import { buildManualTransaction } from "../features/journal/form/buildManualTransaction";
import { editedEntry } from "../features/journal/form/editedEntry";
import { emptyManualTxForm, transactionToFormState } from "../features/journal/form/manualTxForm";
import {
  degiro,
  fortuneo,
  ISIN,
  ibkr,
  saxo,
  statement,
  tradeRepublic,
} from "../testing/correctingBrokers";
import { currentHoldings } from "../testing/holdings";
import { figuresOf } from "../testing/importedFiles";
import { enter, readFile, remove, startWithEmptyAccount } from "../testing/tellApplication";

/*
 * A broker takes back in a later file what an earlier one has told, and may tell it anew. In whatever order
 * and pieces the files are read, what he says last counts.
 */

vi.mock(import("../core/market/marketData"), async (importOriginal) => {
  // Imported inside the factory because vi.mock is hoisted above the file's own imports. The real
  // module is spread first, so knownMarket replaces only the members that it names.
  const { knownMarket } = await import("../testing/knownMarket");
  return { ...(await importOriginal()), ...knownMarket };
});
afterEach(() => vi.useRealTimers());

const DAY = "2025-03-14";

interface Story {
  name: string;
  file: (rows: readonly string[]) => string;
  /** What each file tells. */
  first: string[];
  second: string[];
  /**
   * Left out when nothing is held at the end, which expected turns into an empty list.
   */
  shares?: [quantity: number, costEur: number];
  /**
   * May be negative: the account starts empty, so a purchase for 500 without a deposit leaves
   * -500.
   */
  cashEur: number;
  dividendsEur?: number;
  /** The first row isn't the one that is taken back. */
  isOfLaterRow?: true;
}

/**
 * The outcome of stories that end with a single purchase of 10 shares at 50. The cast keeps the
 * pair a tuple, without which the spread wouldn't fit a Story.
 */
const paid = { cashEur: -500, shares: [10, 500] as [number, number] };

/** A dividend of Interactive Brokers that is booked anew with its old date. */
const MORE_NOW = {
  file: ibkr.file,
  first: [ibkr.dividend(DAY, 10), ibkr.tax(DAY, -1.5)],
  second: [
    ibkr.dividend(DAY, -10),
    ibkr.dividend(DAY, 12),
    ibkr.tax(DAY, 1.5),
    ibkr.tax(DAY, -1.8),
  ],
};

/**
 * The figures are what remains once the reversals are summed. With MORE_NOW, 10 - 10 + 12 leaves a
 * dividend of 12, and the taxes -1.5 + 1.5 - 1.8 bring the cash to 10.2. In the story of the
 * split, 10 shares gain 40, lose them again and gain 30, which makes 40 at an unchanged cost of
 * 500.
 */
const STORIES: Story[] = [
  {
    name: "Interactive Brokers: a dividend is booked anew with its old date",
    file: ibkr.file,
    first: [ibkr.dividend(DAY, 10)],
    second: [ibkr.dividend(DAY, -10), ibkr.dividend(DAY, 10)],
    cashEur: 10,
    dividendsEur: 10,
  },
  {
    name: "Interactive Brokers: it is more now, and taxed",
    ...MORE_NOW,
    cashEur: 10.2,
    dividendsEur: 12,
  },
  {
    name: "Interactive Brokers: the tax on a dividend was less",
    file: ibkr.file,
    first: [ibkr.dividend(DAY, 10), ibkr.tax(DAY, -2.64)],
    second: [ibkr.tax(DAY, 2.64), ibkr.tax(DAY, -1.5)],
    cashEur: 8.5,
    dividendsEur: 10,
    isOfLaterRow: true,
  },
  {
    name: "Interactive Brokers: a purchase is cancelled",
    file: ibkr.file,
    first: [ibkr.trade(DAY, 10), ibkr.trade(DAY, 4, "O", 51)],
    second: [ibkr.trade(DAY, -10, "Ca")],
    shares: [4, 204],
    cashEur: -204,
  },
  {
    name: "Interactive Brokers: a purchase is cancelled and booked anew",
    file: ibkr.file,
    first: [ibkr.trade(DAY, 10)],
    second: [ibkr.trade(DAY, -10, "Ca"), ibkr.trade(DAY, 10)],
    ...paid,
  },
  {
    name: "Interactive Brokers: a split was 4 for 1, and not 5 for 1",
    file: ibkr.file,
    first: [ibkr.trade(DAY, 10), ibkr.split("2025-06-02", "5 for 1", 40)],
    second: [
      ibkr.split("2025-06-02", "5 for 1", -40, "Ca"),
      ibkr.split("2025-06-02", "4 for 1", 30),
    ],
    shares: [40, 500],
    cashEur: -500,
    isOfLaterRow: true,
  },
  {
    name: "Trade Republic: a dividend is booked anew",
    file: tradeRepublic.file,
    first: [tradeRepublic.row("a", "2025-03-14", ["DIVIDEND", "", "", 10])],
    second: [
      tradeRepublic.row("b", "2025-09-01", ["DIVIDEND", "", "", -10], "2025-03-14"),
      tradeRepublic.row("c", "2025-09-01", ["DIVIDEND", "", "", 10], "2025-03-14"),
    ],
    cashEur: 10,
    dividendsEur: 10,
  },
  {
    name: "Trade Republic: a dividend is taken back, and no other is paid",
    file: tradeRepublic.file,
    first: [tradeRepublic.row("a", "2025-03-14", ["DIVIDEND", "", "", 10])],
    second: [tradeRepublic.row("b", "2025-09-01", ["DIVIDEND", "", "", -10], "2025-03-14")],
    cashEur: 0,
  },
  {
    name: "Trade Republic: a dividend is booked anew on its day",
    file: tradeRepublic.file,
    first: [tradeRepublic.row("a", "2025-03-14", ["DIVIDEND", "", "", 10, -1.5])],
    second: [
      tradeRepublic.row("b", "2025-03-14", ["DIVIDEND", "", "", -10, 1.5]),
      tradeRepublic.row("c", "2025-03-14", ["DIVIDEND", "", "", 10, -1.5]),
    ],
    cashEur: 8.5,
    dividendsEur: 10,
  },
  {
    name: "Trade Republic: a purchase is cancelled and made anew",
    file: tradeRepublic.file,
    first: [tradeRepublic.row("a", "2025-03-14", ["BUY", 10, 50, -500])],
    second: [
      tradeRepublic.row("b", "2025-03-17", ["BUY_CANCELLED", -10, 50, 500]),
      tradeRepublic.row("c", "2025-03-17", ["BUY", 10, 50, -500]),
    ],
    ...paid,
  },
  {
    name: "Trade Republic's older export: a dividend is booked anew with its old date",
    file: statement.file,
    first: [statement.dividend(DAY, 10)],
    second: [statement.dividend(DAY, -10), statement.dividend(DAY, 10)],
    cashEur: 10,
    dividendsEur: 10,
  },
  {
    name: "Saxo: a purchase is cancelled and booked anew on its old trade day",
    file: saxo.file,
    first: [saxo.row(DAY, "Opération", "Acheter 10 @ 50,00 EUR", -500, "77")],
    second: [
      saxo.row(DAY, "Correction de l'opération", "Cancel -10 @ 50,00 EUR", 500, "78"),
      saxo.row(DAY, "Opération", "Acheter 10 @ 50,00 EUR", -500, "79"),
    ],
    ...paid,
  },
  {
    name: "Fortuneo: a purchase is taken back",
    file: fortuneo.file,
    first: [
      fortuneo.row("Achat Comptant", "2025-03-14", 4, -204),
      fortuneo.row("Achat Comptant", "2025-03-14", 10, -500),
    ],
    second: [fortuneo.row("ANNUL. Achat Comptant", "2025-03-17", 10, 500)],
    shares: [4, 204],
    cashEur: -204,
  },
  {
    name: "Fortuneo: a purchase is taken back and made anew",
    file: fortuneo.file,
    first: [fortuneo.row("Achat Comptant", "2025-03-14", 10, -500)],
    second: [
      fortuneo.row("ANNUL. Achat Comptant", "2025-03-17", 10, 500),
      fortuneo.row("Achat Comptant", "2025-03-17", 10, -500),
    ],
    ...paid,
  },
  {
    name: "DEGIRO: a dividend's late tax is given back and charged anew",
    file: degiro.file,
    first: [
      degiro.row("2025-03-14", "Dividende", 10, DAY),
      degiro.row("2025-05-02", "Impôts sur dividende", -1.5, DAY),
    ],
    second: [
      degiro.row("2025-09-02", "Impôts sur dividende", 1.5, DAY),
      degiro.row("2025-09-03", "Impôts sur dividende", -1.5, DAY),
    ],
    cashEur: 8.5,
    dividendsEur: 10,
    isOfLaterRow: true,
  },
];

// The file says that 2.64 was withheld, which leaves 7.36. The user changes the tax to 1.5 and the
// amount to 8.5, and the broker's later rows tell the same correction. Added to the edit, their
// 2.64 - 1.5 = 1.14 would make it 9.64.
test("what the user says was withheld holds, though the broker charges it anew later", async () => {
  const rows = [ibkr.tax(DAY, 2.64), ibkr.tax(DAY, -1.5)];
  const dividend = [ibkr.dividend(DAY, 10), ibkr.tax(DAY, -2.64)];
  // The correction comes once on its own and once in a file that repeats the dividend with its
  // first tax.
  for (const later of [rows, [...dividend, ...rows]]) {
    await startWithEmptyAccount();
    await readFile(ibkr.file(dividend));
    const row = firstRow() as Transaction;
    const form = { ...transactionToFormState(row), withholdingTaxEur: "1.5", amountEur: "8.5" };
    await enter(editedEntry(row, form));
    await readFile(ibkr.file(later));
    expect(shown()).toEqual(expected({ cashEur: 8.5, dividendsEur: 10 }));
  }
});

/** 1 and 2: the two files. 0: one that tells all. */
const ORDERS = [
  "12",
  "21",
  "120",
  "210",
  "012",
  "021",
  "1122",
  "2211",
  "1212",
  "2121",
  "00",
  "102",
  "201",
];

/**
 * Object.values drops the keys of the securities, so only quantities and costs are compared. A box
 * that is missing counts as 0, like a dividendsEur that a story leaves out.
 */
function shown() {
  const { shares, cashEur, boxes } = figuresOf("cto", 2025);
  return { shares: Object.values(shares), cashEur, dividendsEur: boxes["2DC"] ?? 0 };
}

/**
 * Wraps the one pair of a story in a list, as shown returns it, so a story can end with one
 * security at most.
 */
const expected = ({
  shares,
  cashEur,
  dividendsEur = 0,
}: Pick<Story, "shares" | "cashEur" | "dividendsEur">) => ({
  shares: shares ? [shares] : [],
  cashEur,
  dividendsEur,
});

/**
 * "1" gives the first rows, "2" the second, and another digit both, one after the other in a
 * single file. The order "120" thus reads the two files and then one that repeats all their rows.
 */
const textOf = (
  { file, first, second }: Pick<Story, "file" | "first" | "second">,
  number: string,
) => file([...(number === "2" ? [] : first), ...(number === "1" ? [] : second)]);

// The order stands on both sides of the comparison only so that a failure tells which one went
// wrong.
test.each(STORIES)("$name", async (story) => {
  for (const order of ORDERS) {
    await startWithEmptyAccount();
    for (const number of order) await readFile(textOf(story, number));
    expect({ order, ...shown() }).toEqual({ order, ...expected(story) });
  }
});

/**
 * Passes over rows that are neither a trade nor a dividend. The tests edit or delete this row, so
 * a story in which another one is taken back must be marked isOfLaterRow.
 */
const firstRow = (): Transaction | undefined =>
  currentHoldings().journal.find((entry) => isTrade(entry) || isDividend(entry));

/**
 * With "notes" only the remark changes; with "amount" the figures become wrong on purpose: 7
 * shares for 350, or a dividend of 8. Without a row, or without a stored entry of its id, nothing
 * is entered.
 */
async function edit(row: Transaction | undefined, field: "notes" | "amount") {
  // The form is filled from the row as the holdings show it, but the edit needs the entry as the
  // journal stores it, so editedEntry gets both.
  const stored = row && transactionStore.getState().getById(row.id);
  if (!stored || !row) return;
  const form = transactionToFormState(row);
  const wrong = isTrade(row)
    ? { quantity: "7", amountEur: "350" }
    : { amountEur: "8", amountLocal: "8" };
  await enter(
    editedEntry(stored, { ...form, ...(field === "notes" ? { notes: "Vu" } : wrong) }, row),
  );
}

/**
 * Takes the place of ISIN throughout the file of the first case below, so that the typed dividend
 * and the broker's belong to the same French security.
 */
const FRENCH = "FR0000120271";

// The typed entry agrees with another stage in each case: 10 less a tax of 3 is what the first
// file tells, 12 less 1.8 what the second does. Either way the dividend of 12 is what counts in
// the end, so the cash is 12 - 3.6 = 8.4 or 12 - 1.8 = 10.2.
test.each([
  {
    name: "Trade Republic, before it is taken back",
    file: (rows: readonly string[]) => tradeRepublic.file(rows).replaceAll(ISIN, FRENCH),
    first: [tradeRepublic.row("a", DAY, ["DIVIDEND", "", "", 10, -3])],
    second: [
      tradeRepublic.row("b", "2025-05-05", ["DIVIDEND", "", "", -10, 3]),
      tradeRepublic.row("c", "2025-05-05", ["DIVIDEND", "", "", 12, -3.6]),
    ],
    typed: { isin: FRENCH, amountLocal: "10", amountEur: "7" },
    cashEur: 8.4,
  },
  {
    name: "Interactive Brokers, as it is booked anew",
    ...MORE_NOW,
    typed: { isin: ISIN, amountLocal: "12", amountEur: "10.2" },
    cashEur: 10.2,
  },
])("a dividend that the user has typed with its tax counts once: $name", async (story) => {
  const { isin, ...amounts } = story.typed;
  // The tax is the gap between the two typed amounts, 10 - 7 = 3 in the first case. In floating
  // point 12 - 10.2 comes out a hair above 1.8, and the form gets it like that.
  const tax = String(Number(amounts.amountLocal) - Number(amounts.amountEur));
  const form = {
    ...emptyManualTxForm(),
    ...amounts,
    type: "DIVIDEND" as const,
    accountId: "cto",
    date: DAY,
    isin,
    ticker: isin,
    withholdingTaxEur: tax,
  };
  // Each of these orders brings the second file's rows at least once, since only they tell the
  // dividend of 12.
  for (const order of ["12", "0", "02", "1202"]) {
    await startWithEmptyAccount();
    await enter(buildManualTransaction(form));
    for (const number of order) await readFile(textOf(story, number));
    const right = { dividendsEur: 12, cashEur: story.cashEur };
    expect({ order, ...shown() }).toEqual({ order, ...expected(right) });
  }
});

// The figures expected are those of the untouched story, so a wrong amount must vanish together
// with the row it was typed on. If 10 cancelled shares were merely subtracted from the 7 that the
// user typed, -3 would remain.
describe("the user has touched the row before it is taken back", () => {
  test.each(STORIES)("$name", async (story) => {
    for (const order of ["2", "22", "02", "20", "121"]) {
      for (const touch of ["notes", "amount"] as const) {
        // Here the wrong amount would sit on a row that the broker doesn't take back, and would
        // rightly stay. Notes change no figure, so they are tried in these stories too.
        if (touch === "amount" && story.isOfLaterRow) continue;
        await startWithEmptyAccount();
        // The first file always comes before the edit, so the orders above tell only what follows;
        // "121" reads it again both before and after the second.
        await readFile(textOf(story, "1"));
        await edit(firstRow(), touch);
        for (const number of order) await readFile(textOf(story, number));
        expect({ order, touch, ...shown() }).toEqual({ order, touch, ...expected(story) });
      }
    }
  });
});

// Deleting a row that isn't taken back would change the figures for good, so those stories are
// left out. In the others the row is already gone when its reversal is read, which mustn't count a
// second time: of the 10 and 4 shares bought in the story of the cancelled purchase, 4 remain, and
// not -6.
test.each(STORIES.filter(({ isOfLaterRow }) => !isOfLaterRow))(
  "what the user has deleted is taken back once: $name",
  async (story) => {
    for (const order of ["2", "22", "02", "20", "121"]) {
      await startWithEmptyAccount();
      await readFile(textOf(story, "1"));
      const row = firstRow();
      if (row) await remove(row);
      for (const number of order) await readFile(textOf(story, number));
      expect({ order, ...shown() }).toEqual({ order, ...expected(story) });
    }
  },
);
