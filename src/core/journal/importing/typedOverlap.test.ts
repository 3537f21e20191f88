/*
 * Imports small broker files into journals typed by hand and checks that an operation told by both
 * counts once, unless the choice is to keep both. The rows go through findTypedOverlap, and its
 * result goes with a choice into mergeImportedTransactions; the merged journal is then read back
 * as shares, cash, contributions or plain entries. Several tests import the same file again into
 * the result, which must change nothing. Row ids come from a counter shared by the whole module,
 * so a second import has to reuse the array of the first: rows built anew would have other ids.
 */
import { expect, test } from "vitest";
import { buy, cash, correct, dividend, sell, split } from "../../../testing/entries";
import { readTold } from "../../../testing/journals";
import { computeAccountCash, computeNetContributions, replayJournal } from "../engine";
import type { ToldEntry } from "../records";
import { mergeImportedTransactions } from "./importMerge";
import type { TypedChoice } from "./typedDecision";
import { findTypedOverlap } from "./typedOverlap";

const ACCOUNT = "pea-default";
/**
 * Typed entries stand 14 and a half hours after a row of the same day, more than half a day, so
 * closeness in time alone can't pair them. They carry no ISIN, and another spelling of the name
 * than the rows.
 */
const typedOn = (day: string) => ({
  date: `${day}T23:59:39.000Z`,
  instrumentName: "TotalEnergies SE",
});
/**
 * Goes on counting through all tests and is never reset, so two rows with equal figures still
 * differ by their id.
 */
let line = 0;
/** As a file tells it that knows securities by their ISIN. */
function rowOf(day: string) {
  line += 1;
  return {
    id: `tr:row:${ACCOUNT}:ref-${line}`,
    source: "broker_import" as const,
    date: `${day}T09:30:00.000Z`,
    ticker: "FR0000120271",
    isin: "FR0000120271",
    instrumentName: "TOTALENERGIES",
  };
}
/** Shares that a company has taken. */
const gone = (quantity: number, row: ReturnType<typeof rowOf>): ToldEntry => ({
  ...row,
  accountId: ACCOUNT,
  type: "MERGER",
  quantity: -quantity,
});
/** The broker's short file names the split, and his long one tells the shares. */
const splitInTwoFiles = (day: string, held: number): ToldEntry[] => [
  split(1, 2, { ...rowOf(day), splitDay: day }),
  { ...gone(held, rowOf(day)), brokerCorporateActionId: day } as ToldEntry,
  { ...gone(-2 * held, rowOf(day)), brokerCorporateActionId: day } as ToldEntry,
];
/**
 * One second before what typedOn gives, so that the deposit precedes the purchase it pays for.
 */
const payment = (day: string) => ({ date: `${day}T23:59:38.000Z` });
/**
 * Takes over only three fields of the row: a deposit has no security, so ticker, ISIN and name
 * must stay out.
 */
const paidIn = (amountEur: number, day: string) => {
  const { id, source, date } = rowOf(day);
  return cash("CASH_DEPOSIT", amountEur, { id, source, date });
};

/**
 * Gives back the overlap beside the merged journal, since a test may need to know what was
 * recognised as well as what counts in the end. Without a choice the typed figures win.
 */
function importInto(
  journal: ReadonlyMap<string, ToldEntry>,
  file: ToldEntry[],
  choice: TypedChoice = "typed",
) {
  // Has to come before the merge, which needs to know the pairs, and has to see the journal as it
  // was before the rows went in.
  const overlap = findTypedOverlap(journal, file);
  const { merged } = mergeImportedTransactions(journal, file, {
    decision: { ...overlap, choice },
  });
  return { overlap, merged };
}
const journalOf = (typed: ToldEntry[]) => new Map(typed.map((entry) => [entry.id, entry]));
/**
 * Adds up the positions of all securities and accounts: 10 shares each of two securities and 10
 * more in another account make 30.
 */
const sharesIn = (journal: ReadonlyMap<string, ToldEntry>) =>
  replayJournal(readTold(journal.values())).reduce((sum, { quantity }) => sum + quantity, 0);

/**
 * Tuesday to Thursday is the gap of two days between a trade and its settlement, which several
 * cases rest on.
 */
const [MON, TUE, THU] = ["2024-03-04", "2024-03-05", "2024-03-07"];

// The share count shows what a wrong pairing would do. A split of 1 to 2 makes 20 of 10 shares;
// counted twice it would make 40. With two splits told by two files each, 10 become 20, then 40,
// and the takeover of 40 leaves 0. Where 20 were bought, 10 taken over and 10 really sold, 0
// remain too, but 10 would be left if the sale were mistaken for the takeover.
test.each<{
  name: string;
  typed: ToldEntry[];
  file: ToldEntry[];
  twice: number;
  /**
   * Typed entries that resemble the file without being paired. They go on counting beside the
   * rows: 10 typed and an order filled as 4 and 6 give 20 shares.
   */
  alike?: number;
  shares: number;
}>([
  {
    name: "a purchase typed with a rounded price and without its fee",
    typed: [buy(10, 500, typedOn(TUE))],
    file: [buy(10, 503.9, { ...rowOf(TUE), priceLocal: 50.02 })],
    twice: 1,
    shares: 10,
  },
  {
    name: "two equal purchases of one day, both typed",
    typed: [buy(5, 250, typedOn(TUE)), buy(5, 250, typedOn(TUE))],
    file: [buy(5, 250, rowOf(TUE)), buy(5, 250, rowOf(TUE))],
    twice: 2,
    shares: 10,
  },
  {
    name: "two equal purchases of one day, one typed",
    typed: [buy(5, 250, typedOn(TUE))],
    file: [buy(5, 250, rowOf(TUE)), buy(5, 250, rowOf(TUE))],
    twice: 1,
    shares: 10,
  },
  {
    name: "a purchase typed on the day of its settlement",
    typed: [buy(5, 250, typedOn(THU))],
    file: [buy(5, 250, { ...rowOf(TUE), valueDate: `${THU}T00:00:00.000Z` })],
    twice: 1,
    shares: 5,
  },
  {
    name: "an order filled in two parts is left alone and told",
    typed: [buy(10, 500, typedOn(TUE))],
    file: [buy(4, 200, rowOf(TUE)), buy(6, 300, rowOf(TUE))],
    twice: 0,
    alike: 1,
    shares: 20,
  },
  {
    name: "so is a purchase typed two days late",
    typed: [buy(10, 500, typedOn(THU))],
    file: [buy(10, 500, rowOf(TUE))],
    twice: 0,
    alike: 1,
    shares: 20,
  },
  {
    name: "another security, and another account",
    typed: [
      buy(10, 500, { ...typedOn(TUE), ticker: "AI.PA", instrumentName: "Air Liquide" }),
      buy(10, 500, { ...typedOn(TUE), accountId: "cto-default" }),
    ],
    file: [buy(10, 500, rowOf(TUE))],
    twice: 0,
    shares: 30,
  },
  {
    name: "a sale finds the shares that were typed, under whatever name",
    typed: [buy(3, 150, typedOn(MON)), buy(10, 500, typedOn(TUE))],
    file: [buy(10, 500, rowOf(TUE)), sell(13, 700, rowOf(THU))],
    twice: 1,
    shares: 0,
  },
  {
    name: "a split whose ratio the file leaves out",
    typed: [buy(10, 500, typedOn(MON)), split(1, 2, typedOn(TUE))],
    file: [split(undefined, undefined, rowOf(TUE))],
    twice: 1,
    shares: 20,
  },
  {
    name: "a split typed two days late counts once, and nothing says otherwise",
    typed: [buy(10, 500, typedOn(MON)), split(1, 2, typedOn(THU))],
    file: [split(1, 2, rowOf(TUE))],
    twice: 0,
    shares: 20,
  },
  {
    name: "a takeover typed as the sale that it looks like, before the money is told",
    typed: [sell(10, 700, typedOn(THU))],
    file: [buy(10, 500, rowOf(MON)), gone(10, rowOf(TUE))],
    twice: 1,
    shares: 0,
  },
  {
    name: "so is one after two splits, each told by two files",
    typed: [sell(40, 700, typedOn(THU))],
    file: [
      buy(10, 500, rowOf("2023-05-02")),
      ...splitInTwoFiles("2023-06-01", 10),
      ...splitInTwoFiles("2023-09-01", 20),
      gone(40, rowOf(TUE)),
    ],
    twice: 1,
    shares: 0,
  },
  {
    name: "a real sale beside a takeover of as many",
    typed: [sell(10, 700, typedOn(THU))],
    file: [buy(20, 1000, rowOf(MON)), gone(10, rowOf(TUE))],
    twice: 0,
    shares: 0,
  },
  {
    name: "a purchase typed as a correction, which the broker has taken back",
    typed: [correct(10, { ...typedOn(TUE), amountEur: -500 })],
    file: [
      buy(10, 500, rowOf(TUE)),
      correct(-10, { ...rowOf(THU), amountEur: 500, reason: "cancel" }),
    ],
    twice: 1,
    shares: 0,
  },
  {
    name: "a correction that is another purchase, of as many at another price",
    typed: [correct(10, { ...typedOn(TUE), amountEur: -520 })],
    file: [buy(10, 500, rowOf(TUE))],
    twice: 0,
    shares: 20,
  },
])("$name", ({ typed, file, twice, alike = 0, shares }) => {
  const { overlap, merged } = importInto(journalOf(typed), file);
  expect([overlap.twice.length, overlap.alike.length]).toEqual([twice, alike]);
  expect(sharesIn(merged)).toBe(shares);
  const again = importInto(merged, file);
  // Once the rows are in the journal, nothing is left to ask, not even where the first import
  // found something alike.
  expect(again.overlap).toEqual({ twice: [], deposits: [], left: [], alike: [] });
  expect(again.merged).toEqual(merged);
});

test("a purchase typed two days late counts once when the user says that it is the same", () => {
  const typed = [buy(10, 500, typedOn(THU)), cash("CASH_DEPOSIT", 500, payment(THU))];
  const journal = journalOf(typed);
  const file = [buy(10, 500, rowOf(TUE)), paidIn(2000, MON)];
  // Names the purchase alone. Its deposit must be found from there, without being named.
  const saidSame = typed.slice(0, 1).map(({ id }) => id);
  const overlap = findTypedOverlap(journal, file, {}, new Map(), saidSame);
  // An empty object matches any entry, so this checks the lengths: one pair, one deposit and
  // nothing that is merely alike.
  expect(overlap).toMatchObject({ twice: [{}], deposits: [{}], alike: [] });
  const decision = { ...overlap, choice: "typed" as const };
  const { merged } = mergeImportedTransactions(journal, file, { decision });
  expect(sharesIn(merged)).toBe(10);
  // The second import isn't told again that both are the same; the merged journal has to hold that
  // answer by itself.
  expect(importInto(merged, file).merged).toEqual(merged);
});

test.each<{ choice: TypedChoice; amountEur: number }>([
  { choice: "typed", amountEur: -500 },
  { choice: "broker", amountEur: -503.9 },
])("notes survive, and the figures are the $choice ones", ({ choice, amountEur }) => {
  const typed = journalOf([buy(10, 500, { ...typedOn(TUE), notes: "for Léa" })]);
  const file = [buy(10, 503.9, { ...rowOf(TUE), priceLocal: 50 })];
  const once = importInto(typed, file, choice).merged;
  // Runs with the default choice, so in the case of the broker's figures it also shows that a
  // later "typed" doesn't turn -503.9 back into -500.
  const [entry, ...others] = importInto(once, file).merged.values();
  expect(others).toEqual([]);
  expect(entry).toMatchObject({ ticker: "TTE.PA", notes: "for Léa", amountEur });
});

test("the ratio that the broker leaves out stays, whoever's figures count", () => {
  const typed = [buy(10, 500, typedOn(MON)), split(1, 2, typedOn(TUE))];
  const file = [split(undefined, undefined, rowOf(TUE))];
  // The ratio is filled in before the choice is looked at. With the broker's figures, too, the 10
  // shares become 20.
  const { merged } = importInto(journalOf(typed), file, "broker");
  expect(sharesIn(merged)).toBe(20);
  expect(sharesIn(importInto(merged, file, "broker").merged)).toBe(20);
});

test("a typed split keeps what the broker and the market say of it", () => {
  const typed = [split(4, 1, typedOn(TUE))];
  // Both belong to the broker's side of a split even when the typed figures win: the day of the
  // split, and the cash for fractions of shares.
  const ofMarket = { splitDay: MON, amountEur: 3.2 };
  const { merged } = importInto(journalOf(typed), [split(4, 1, { ...rowOf(TUE), ...ofMarket })]);
  expect([...merged.values()]).toMatchObject([{ ...ofMarket, userEdited: true }]);
});

test.each([
  ["TTE.PA", "FR0000120271", "TTE.PA"],
  ["TTE", "TTE.PA", "TTE.PA"],
  ["FR0000120271", "TTE.PA", "TTE.PA"],
])("typed as %s and told as %s, the share goes on as %s", (typed, told, kept) => {
  const journal = journalOf([buy(10, 500, { ...typedOn(TUE), ticker: typed })]);
  // The sale has no typed counterpart, so the kept symbol must also reach a row that replaces
  // nothing.
  const file = [
    buy(10, 500, { ...rowOf(TUE), ticker: told }),
    sell(4, 250, { ...rowOf(THU), ticker: told }),
  ];
  const { merged } = importInto(journal, file);
  expect(readTold(merged.values())).toMatchObject([{ ticker: kept }, { ticker: kept }]);
});

test("the broker's figures leave a security what it was for the user", () => {
  const isin = "US8740391003";
  const typed = { instrumentName: "Taiwan Semiconductor", ticker: "TSM", isListed: true };
  // Only the first purchase has the ISIN. The second is tied to it by symbol and name alone, and
  // no row tells it.
  const journal = journalOf([
    buy(10, 500, { ...typedOn(TUE), ...typed, isin }),
    buy(4, 200, { ...typedOn(THU), ...typed }),
  ]);
  const file = [buy(10, 503, { ...rowOf(TUE), ticker: isin, isin, instrumentName: "TSMC (ADR)" })];
  const { merged } = importInto(journal, file, "broker");
  // A single position of 14 is the proof: had the row gone on under its ISIN, the 10 shares would
  // stand apart from the 4.
  expect(replayJournal(readTold(merged.values()))).toMatchObject([{ quantity: 14, ticker: "TSM" }]);
});

test("what was typed counts beside the file when the user says so, also at the next import", () => {
  const file = [buy(10, 500, rowOf(TUE))];
  const both = importInto(journalOf([buy(10, 500, typedOn(TUE))]), file, "both").merged;
  expect(both.size).toBe(2);
  // This import has the default choice and would drop the typed purchase if the pair were found
  // anew. The earlier answer "both" must hold.
  expect(importInto(both, file).merged.size).toBe(2);
});

test("a purchase typed with its deposit: a file of deposits came before that of trades", () => {
  const typed = [cash("CASH_DEPOSIT", 500, payment(TUE)), buy(10, 500, typedOn(TUE))];
  const paid = importInto(journalOf(typed), [paidIn(2000, MON)]).merged;
  // The file has no deposit of its own; the 2000 are in the journal already. Pairing the purchase
  // must still remove the typed 500, or the contributions would be 2500.
  const { merged } = importInto(paid, [buy(10, 500, rowOf(TUE))]);
  expect(computeNetContributions(readTold(merged.values()), ACCOUNT)).toBe(2000);
});

test.each([
  { name: "the file's deposits replace the one", file: [paidIn(2000, MON)], contributedEur: 2000 },
  { name: "without any in the file it stays", file: [], contributedEur: 500 },
  { name: "the very deposit counts once", file: [paidIn(500, TUE)], contributedEur: 500 },
])("a purchase typed with its deposit: $name", ({ file, contributedEur }) => {
  const typed = journalOf([cash("CASH_DEPOSIT", 500, payment(TUE)), buy(10, 500, typedOn(TUE))]);
  const { merged } = importInto(typed, [...file, buy(10, 500, rowOf(TUE))]);
  const entries = readTold(merged.values());
  expect(computeNetContributions(entries, ACCOUNT)).toBe(contributedEur);
  // The purchase takes 500 once: 2000 paid in leave 1500, and 500 leave 0. Counted twice, it would
  // take 1000.
  expect(computeAccountCash(entries, ACCOUNT)).toBe(contributedEur - 500);
});

test("French levies that were typed apart aren't held back once more by the broker's sum", () => {
  // Together they are the 4.74 that the broker tells as one sum of unknown kind. If that sum
  // stayed beside them, 9.48 would be held back.
  const levies = { socialTaxEur: 2.72, advancedIncomeTaxEur: 2.02 };
  const typed = journalOf([dividend(11.06, { ...typedOn(TUE), ...levies })]);
  const row = { ...rowOf(TUE), withholdingTaxEur: 4.74, untoldTax: "kind" as const };
  const { merged } = importInto(typed, [dividend(11.06, row)]);
  const [entry] = merged.values();
  expect(entry).toMatchObject(levies);
  expect(entry).not.toHaveProperty("withholdingTaxEur");
  expect(entry).not.toHaveProperty("untoldTax");
});

test("a dividend typed gross is told, one typed net counts once", () => {
  const typed = journalOf([dividend(10, typedOn(MON)), dividend(8.5, typedOn(THU))]);
  // 7 against 10 typed could be the same dividend after tax, so it is only told as alike; 8.5
  // against 8.5 is a pair.
  const { overlap } = importInto(typed, [dividend(7, rowOf(MON)), dividend(8.5, rowOf(THU))]);
  expect([overlap.twice.length, overlap.alike.length]).toEqual([1, 1]);
});

test.each([
  { typedEur: 21_200, twice: 1, alike: 0 },
  { typedEur: 20_700, twice: 0, alike: 1 },
  { typedEur: 15_000, twice: 0, alike: 0 },
])("a payment of 20,000 francs, typed as $typedEur euros", ({ typedEur, twice, alike }) => {
  const typed = [cash("CASH_DEPOSIT", typedEur, payment(TUE))];
  // 20,000 francs at 1.0619 are 21,238 euros. The typed 21,200 are 38 off and make a pair, 20,700
  // are 538 off and merely alike, and 15,000 are too far away for either.
  const inFrancs = { ...paidIn(21_238, TUE), deviseInstrument: "CHF", fxRate: 1.0619 };
  const { overlap } = importInto(journalOf(typed), [inFrancs]);
  expect([overlap.twice.length, overlap.alike.length]).toEqual([twice, alike]);
});

test.each([
  { name: "as it came in", taxes: {}, heldEur: 46.14 },
  {
    name: "with a tax of unknown kind",
    taxes: { withholdingTaxEur: 46.8, untoldTax: "kind" },
    heldEur: 46.8,
  },
] as const)(
  "a dividend typed $name has the kind of tax that the broker tells",
  ({ taxes, heldEur }) => {
    const typed = [dividend(85.3, { ...typedOn(TUE), ...taxes })];
    const row = dividend(85.97, { ...rowOf(TUE), withholdingTaxEur: 46.14 });
    const [entry] = importInto(journalOf(typed), [row]).merged.values();
    // The typed amount stays in both cases. Without a typed tax the broker's 46.14 fills the gap;
    // a typed 46.8 is kept, since 85.3 + 46.8 = 132.10 agrees with his gross of 132.11.
    expect(entry).toMatchObject({ amountEur: 85.3, withholdingTaxEur: heldEur });
    // The row names foreign tax alone, which settles the kind, so the typed mark of an unknown one
    // has to go.
    expect(entry).not.toHaveProperty("untoldTax");
  },
);
