/*
 * Runs seeded random journals through the real stores and compares what the screens would show
 * before and after a mistake is undone. `begin` builds the account, `makeForm` draws an entry,
 * `enter` and `leave` change the journal, and `shown` collects accounts, shares, gains and tax
 * boxes. An earlier picture is taken with `near`, so that it serves as a pattern for later plain
 * figures. `remember` rewinds the stores, so that one seed can try several courses from the same
 * start. The random draws of a seed depend on their order, so an added draw changes the cases that
 * come after it.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Account } from "../core/accounts/records";
import { computeRealizedGains } from "../core/journal/realizedGains";
import type { TradeEntry, Transaction, TransactionType } from "../core/journal/records";
import { transactionStore } from "../core/journal/transactionStore";
import { deriveAccountsFromJournal } from "../core/portfolio/accounts/derivedAccounts";
import { enteringInJournal, leavingJournal } from "../core/portfolio/entering/enteringInJournal";
import { oversellAfterEntering } from "../core/portfolio/entering/unheldSales";
import { currentEntries, currentFacts } from "../core/portfolio/journal";
import { portfolioStore } from "../core/portfolio/portfolioStore";
import { changeTogether } from "../core/storage/changeTogether";
import { deriveEffectivePositions } from "../core/valuation/effectivePositions";
import type { ParseResult } from "../features/import/records";
import { buildManualTransaction } from "../features/journal/form/buildManualTransaction";
import { editedEntry } from "../features/journal/form/editedEntry";
import type { ManualTxForm } from "../features/journal/form/formFields";
import { changeForm, withRateOfDay } from "../features/journal/form/formRules";
import { emptyManualTxForm, transactionToFormState } from "../features/journal/form/manualTxForm";
import { taxBoxes, taxSummary } from "../features/taxSummary/taxSummary";
import { installLocalStorage } from "../testing/browserStorage";
import { setDay } from "../testing/clock";
import { currentHoldings } from "../testing/holdings";
import { importResult } from "../testing/importResult";
import { position } from "../testing/positions";
import { pick, type Random, randomOf } from "../testing/trueHistory";

/*
 * Whatever an entry is, and whatever the account holds: what was entered wrong and then corrected
 * or deleted leaves every figure as if it had never been wrong.
 */

const RATES = { EUR: 1, USD: 0.9, GBP: 1.2 };
vi.mock(import("../core/market/marketData"), async (importOriginal) => ({
  ...(await importOriginal()),
  // Whatever ticker is asked for, the answer is the dollar rate on a day before those of the test,
  // so a rate looked up by date agrees with `RATES`. The rest of the module stays real.
  fetchHistory: async (ticker) => ({
    ticker,
    history: [{ date: "2020-01-01", prix: RATES.USD }],
    lastUpdate: "",
  }),
  fetchQuotes: async () => ({ quotes: {}, fxRates: { ...RATES, timestamp: "" }, timestamp: "" }),
}));

const SECURITIES = [
  { ticker: "MC.PA", isin: "FR0000121014", deviseInstrument: "EUR" },
  { ticker: "AAPL", isin: "US0378331005", deviseInstrument: "USD" },
  { ticker: "SHEL.L", isin: "GB00BP6MXD84", deviseInstrument: "GBP" },
] as const;
const ACCOUNT_IDS = ["cto", "cto2", "pea"];
const LAST_DAY = 300;
const DAY_OF_TYPING = 150;
/**
 * Counts days from 1 September 2024, in UTC so that the local time zone can't shift them;
 * `Date.UTC` carries surplus days into later months. Day 150 is 2025-01-29 and day 300 is
 * 2025-06-28, so the entries fall in two tax years.
 */
const dayAt = (index: number) => new Date(Date.UTC(2024, 8, 1 + index)).toISOString().slice(0, 10);

const TYPES: TransactionType[] = [
  "BUY",
  "SELL",
  "CASH_DEPOSIT",
  "CASH_WITHDRAWAL",
  "INTEREST",
  "FEE",
  "DIVIDEND",
  "DIVIDEND_DRIP",
  "SPLIT",
  "REVERSE_SPLIT",
  "CORRECTION",
  "MERGER",
];

/**
 * Fills the fields of all types at once, whatever the type is. The amount is drawn apart from the
 * price: 5 shares may come to 350 although 5 × 60 is 300, so an amount that doesn't follow from
 * the price has to survive a correction too. A type that is passed in saves the draw for it.
 */
function makeForm(random: Random, type = pick(random, TYPES)): ManualTxForm {
  const { deviseInstrument, ...security } = pick(random, SECURITIES);
  const quantity = pick(random, [1, 2, 5, 40]);
  const [from, to] = type === "SPLIT" ? ["1", "2"] : ["2", "1"];
  return {
    ...emptyManualTxForm(),
    type,
    date: dayAt(random(LAST_DAY)),
    accountId: pick(random, ACCOUNT_IDS),
    ...security,
    deviseInstrument,
    fxRate: String(RATES[deviseInstrument]),
    quantity: String(quantity),
    priceLocal: "60",
    feeEur: "2",
    amountEur: String(quantity * pick(random, [50, 60, 70])),
    amountLocal: "20",
    withholdingTaxEur: "3",
    drippedQuantity: "1",
    ratioFrom: from,
    ratioTo: to,
  };
}

const { getState } = portfolioStore;

/** The dialog asks before a sale is left without shares. */
const leavesSaleUnheld = (form: ManualTxForm) =>
  oversellAfterEntering(currentFacts(), buildManualTransaction(form)) !== null;

/**
 * The change is worked out from the journal as it stands, and only then written. An entry whose id
 * is already there is corrected, not added, which is how the tests below use it.
 */
const enter = async (entry: Transaction) => changeTogether(await enteringInJournal([entry]));
const leave = (id: string) => changeTogether(leavingJournal(id));

/**
 * Keeps the collections themselves, not copies, so it holds only as long as the stores replace
 * them and don't alter them in place. Other fields of the stores aren't put back.
 */
function remember() {
  const { transactions } = transactionStore.getState();
  const { positions, accounts } = getState();
  return () => {
    transactionStore.setState({ transactions });
    portfolioStore.setState({ positions, accounts });
  };
}

/**
 * With one digit, figures pass that differ by less than 0.05: 100.04 is taken for 100, 100.06
 * isn't.
 */
const near = (amount = 0) => expect.closeTo(amount, 1);

/** What the screens say. As a pattern it takes two ways of adding up for one. */
function shown(amount: (value?: number) => unknown = (value = 0) => value) {
  const holdings = currentHoldings();
  // Both years are needed: a correction may move an entry over New Year, and then the boxes of the
  // two years change.
  const summaries = [2024, 2025].map((year) =>
    taxSummary(holdings.journal, holdings.accounts, { year }),
  );
  // Amounts go through `amount`, while tickers, currencies and days are compared exactly. Shares
  // are sorted by account and ticker, so that the order in which entries came doesn't count as a
  // difference.
  return {
    accounts: deriveAccountsFromJournal(holdings).map(({ id, liquidites, apportsNets }) => [
      id,
      amount(liquidites),
      amount(apportsNets),
    ]),
    shares: deriveEffectivePositions(holdings)
      .map((line) => ({ ...line, name: `${line.compteId} ${line.ticker}` }))
      .sort((a, b) => a.name.localeCompare(b.name))
      .map(({ name, quantite, prixRevient, devise, firstBuyDate }) => {
        // Only the day is compared, as the time of day may differ between two ways to the same
        // entry.
        return [name, amount(quantite), amount(prixRevient), devise, firstBuyDate?.slice(0, 10)];
      }),
    gains: computeRealizedGains(holdings.journal).map(({ ticker, gainEur }) => [
      ticker,
      amount(gainEur),
    ]),
    boxes: summaries.map((summary) =>
      taxBoxes(summary).map(({ code, amountEur }) => [code, amount(amountEur ?? 0)]),
    ),
  };
}

/** Two accounts with typed figures, or none, and the first entries of their journal. */
async function begin(random: Random, hasTypedFigures: boolean): Promise<void> {
  await transactionStore.getState().clearAll();
  const accounts = ACCOUNT_IDS.map((id): Account => {
    const amounts = { currency: "EUR", liquidites: 0, apportsNets: 0 } as const;
    return {
      id,
      label: id,
      type: id === "pea" ? "pea" : "cto",
      ...amounts,
      createdAt: "2020-01-01",
    };
  });
  portfolioStore.setState({ positions: [], accounts, marketSymbols: {} });
  // Figures are typed in the middle of the period, so that later entries can be dated on either
  // side of them.
  setDay(dayAt(DAY_OF_TYPING));
  for (const compteId of hasTypedFigures ? ["cto", "pea"] : []) {
    // Two of three securities and two of three accounts get lines, so entries also meet securities
    // that aren't held and an account with nothing typed.
    for (const { ticker, isin, deviseInstrument: devise } of SECURITIES.slice(0, 2)) {
      const line = { ticker, isin, nom: ticker, devise, quantite: 20, dateAchat: "2022-05-04" };
      const compte = compteId === "pea" ? "PEA" : "CTO";
      await getState().addPosition(position({ ...line, compte, compteId }));
    }
    await getState().setAccountLiquidites(compteId, 500);
    await getState().setAccountApportsNets(compteId, 3000);
  }
  // Each entry is typed on its own day, after the figures. The 1 in the step keeps the loop moving
  // when the draw is 0.
  for (let day = DAY_OF_TYPING + 1; day < LAST_DAY; day += 1 + random(60)) {
    setDay(dayAt(day));
    const form = { ...makeForm(random), date: dayAt(day) };
    if (!leavesSaleUnheld(form)) await enter(buildManualTransaction(form));
  }
  // The clock ends after the last day that a form can draw, so none of the entries lies in the
  // future.
  setDay(dayAt(LAST_DAY));
}

beforeEach(() => {
  // Only `Date` is faked: real timers go on, so awaited work that uses them can't hang.
  vi.useFakeTimers({ toFake: ["Date"] });
  vi.spyOn(console, "info").mockReturnValue();
  installLocalStorage();
  portfolioStore.setState({ hydrated: true, fxRates: { ...RATES, timestamp: "" } });
});
afterEach(() => vi.useRealTimers());

test("a typed entry that was wrong leaves no trace once it is corrected or deleted", async () => {
  for (let seed = 1; seed <= 100; seed += 1) {
    const random = randomOf(seed);
    // Three seeds of four start with typed figures; seeds 4, 8 and so on start with empty
    // accounts.
    await begin(random, seed % 4 > 0);
    const [right, other] = [makeForm(random), makeForm(random)];
    // It has the type of the right entry, so the correction changes the figures and not the kind
    // of entry.
    const wrong = makeForm(random, right.type);
    // A seed is left out if one of its forms would leave a sale without shares, since the dialog
    // would ask first and nothing here answers it.
    if ([right, wrong, other].some(leavesSaleUnheld)) continue;
    // Else the account's journal may begin with the wrong entry.
    for (const { accountId } of [right, wrong, other]) {
      await enter(buildManualTransaction({ ...makeForm(random, "INTEREST"), accountId }));
    }
    const start = remember();
    const untouched = shown(near);
    const entry = buildManualTransaction(right);
    await enter(entry);
    const entered = shown(near);
    await leave(entry.id);
    // The seed and the form stand on both sides only to be printed when the comparison fails.
    expect({ seed, right, ...shown() }).toEqual({ seed, right, ...untouched });

    start();
    const mistaken = buildManualTransaction(wrong);
    await enter(mistaken);
    // The right form is laid over the wrong one and the id stays. The outcome has to match
    // entering the right form at once.
    await enter(editedEntry(mistaken, { ...transactionToFormState(mistaken), ...right }));
    expect({ seed, right, wrong, ...shown() }).toEqual({ seed, right, wrong, ...entered });

    start();
    await enter(buildManualTransaction(other));
    const withOther = shown(near);
    // Now another entry comes between the entering and the deleting. What remains has to match a
    // journal that only ever got the other one, so nothing may have been settled for good on the
    // deleted entry.
    start();
    await enter(entry);
    await enter(buildManualTransaction(other));
    await leave(entry.id);
    expect({ seed, right, other, ...shown() }).toEqual({ seed, right, other, ...withOther });
  }
});

test("an opening is what the user makes of it, and leaves no trace once he takes that back", async () => {
  for (let seed = 1; seed <= 100; seed += 1) {
    const random = randomOf(seed);
    await begin(random, true);
    // Every third seed loses its typed cash and contributions along with the days they were typed
    // on, so that openings are also tried where only the lines were typed.
    if (seed % 3 === 0) {
      const accounts = getState().accounts.map(
        ({ liquiditesAsOf: _, apportsNetsAsOf: __, ...account }) => ({
          ...account,
          liquidites: 0,
          apportsNets: 0,
        }),
      );
      portfolioStore.setState({ accounts });
    }
    // These are dated before the day of typing but entered after it, so the openings have to make
    // room for an older past.
    for (let older = 0; older < 6; older += 1) {
      const form = { ...makeForm(random), date: dayAt(random(DAY_OF_TYPING)) };
      if (!leavesSaleUnheld(form)) await enter(buildManualTransaction(form));
    }
    const openings = currentEntries().filter(
      ({ type, opening }) => type === "BUY" && opening?.lines,
    );
    // Without an opening there is nothing to correct, and `pick` would have nothing to draw from.
    if (openings.length === 0) continue;
    const opening = pick(random, openings);
    const before = shown(near);
    const form = transactionToFormState(opening);
    // The changes reach quantity, price and date, alone and together; "12,5" has a decimal comma,
    // as a user may type it.
    const changes = pick(random, [
      { quantity: "33" },
      { priceLocal: "71" },
      { quantity: "7", priceLocal: "12,5" },
      { quantity: "120", priceLocal: "3", date: "2021-02-03" },
    ]);
    const changed = changeForm(form, changes, null);
    const rate = RATES[form.deviseInstrument as keyof typeof RATES];
    const corrected = editedEntry(opening, withRateOfDay(changed, rate));
    await enter(corrected);
    // The opening is looked up by its id in the journal as now derived: it must hold what the user
    // made of it, not be worked out anew from the typed line.
    const after = currentEntries().find(({ id }) => id === opening.id);
    const { quantity, amountEur } = corrected as TradeEntry;
    expect({ seed, changes, ...after }).toMatchObject({
      quantity: near(quantity),
      amountEur: near(amountEur),
    });
    const cashOf = ({ accounts }: ReturnType<typeof shown>) => accounts.map(([, cash]) => cash);
    // Correcting an opening changes the shares, but the cash of each account has to stay where it
    // was.
    expect({ seed, cash: cashOf(shown()) }).toEqual({ seed, cash: cashOf(before) });
    // Entering the first version again under the same id is how the user takes his correction
    // back.
    await enter(opening);
    expect({ seed, changes, ...shown() }).toEqual({ seed, changes, ...before });
  }
});

const readFile = (transactions: readonly Transaction[], accountId: string) => {
  const broker = { brokerId: "tr", brokerDisplayName: "Trade Republic" };
  return importResult(
    { kind: "transactions", ...broker, transactions } as Partial<ParseResult> as ParseResult,
    accountId,
    { typed: "broker" },
  );
};

test("a row of a file stays corrected, or deleted, when a longer file is read, and can be put back", async () => {
  for (let seed = 1; seed <= 100; seed += 1) {
    const random = randomOf(seed);
    await begin(random, false);
    const operations = Array.from({ length: 12 }, (_, index) => {
      // A split has a reference of its own wherever a file tells it.
      const type = pick(random, TYPES.slice(0, 8));
      // Row 0 is from day 240 and row 11 from day 20, so the newest comes first, with 20 days
      // between rows.
      const form = { ...makeForm(random, type), accountId: "cto", date: dayAt(240 - index * 20) };
      return buildManualTransaction(form);
    });
    /** The newest row comes first, and an id is made of the row's line. */
    const fileWithout = (newest: number) =>
      operations.slice(newest).map((entry, index): Transaction => {
        const id = `tr:${entry.type}:cto:${index + 2}-${entry.date.slice(0, 10)}`;
        return { ...entry, id, source: "broker_import" };
      });
    const [older, whole] = [fileWithout(3), fileWithout(0)];
    const start = remember();
    await readFile(whole, "cto");
    // This is the picture of the whole file read once into the untouched account, to which the row
    // must lead back when it is restored.
    const asRead = shown(near);

    start();
    await readFile(older, "cto");
    const row = pick(random, older);
    const form = transactionToFormState(row);
    // Day 7 lies before all rows of the file, so the edited entry no longer agrees with its row in
    // day, account or amount, whichever is drawn.
    const changes = pick(random, [{ date: dayAt(7) }, { accountId: "pea" }, { amountEur: "77" }]);
    const edited = editedEntry(row, { ...form, ...changes });
    await enter(edited);
    await readFile(whole, "cto");
    const corrected = shown(near);
    // Reading the same file twice must neither bring the wrong row back beside the corrected one
    // nor add the others again.
    await readFile(whole, "cto");
    expect({ seed, row, changes, ...shown() }).toEqual({ seed, row, changes, ...corrected });
    await enter(editedEntry(edited, { ...transactionToFormState(edited), ...form }));
    expect({ seed, row, changes, ...shown() }).toEqual({ seed, row, changes, ...asRead });
    await leave(edited.id);
    const withoutRow = shown(near);
    // The deletion has to be remembered too, or the file would bring the row back.
    await readFile(whole, "cto");
    expect({ seed, row, ...shown() }).toEqual({ seed, row, ...withoutRow });
  }
});
