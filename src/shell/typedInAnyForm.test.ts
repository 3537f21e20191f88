/*
 * Generates random histories, types them into the forms in shuffled order and compares what the
 * application computes with the totals that came with each history. One seeded generator drives
 * both the history and the shuffling, so a seed replays the same run. Cash, contributions and
 * positions come from the journal engine, gains and dividends from the tax summaries of two years
 * added together. The last check is that nothing is left to ask.
 */
import { afterEach, expect, test, vi } from "vitest";
import { sum } from "../core/format/numbers";
import {
  computeAccountCash,
  computeNetContributions,
  derivePositionsFromJournal,
} from "../core/journal/engine";
import { type TaxSummary, taxSummary } from "../features/taxSummary/taxSummary";
import { typeInForm } from "../testing/dialogForms";
import { currentHoldings } from "../testing/holdings";
import { startWithEmptyAccount } from "../testing/tellApplication";
import { randomOf, shuffled } from "../testing/trueHistory";
import { ACCOUNTS, makeTypedHistory } from "../testing/typedHistory";

/* Whatever form somebody enters an operation in, and in whatever order, the figures are the true ones. */

afterEach(() => vi.useRealTimers());

/**
 * Both can be set from outside: FIRST=17 with SEEDS=1 replays seed 17 alone, while the defaults
 * run 1 to 60.
 */
const SEEDS = Number(process.env.SEEDS ?? 60);
const FIRST = Number(process.env.FIRST ?? 1);

test("what is entered by hand alone has the figures of a plain ledger", async () => {
  // With 0 digits, closeTo accepts a difference below 0.5, which leaves room for the rounding of
  // typed amounts.
  const near = (amount: number) => expect.closeTo(amount, 0);
  for (let seed = FIRST; seed < FIRST + SEEDS; seed += 1) {
    const random = randomOf(seed);
    const { forms, cashEur, paidInEur, shares, declared } = makeTypedHistory(random);
    await startWithEmptyAccount("other", "third");
    // The forms are entered one after another, each awaited, so that the shuffled order is really
    // the order of entry.
    for (const form of shuffled(random, forms)) await typeInForm(...form);

    const { journal, accounts } = currentHoldings();
    const years = [2025, 2026].map((year) => taxSummary(journal, accounts, { year }));
    const total = (amount: (summary: TaxSummary) => number) => sum(years.map(amount));
    // The engine gives a cost per share, the ledger a total, hence the multiplication. An unknown
    // cost becomes "?", which can't match a number and fails the comparison.
    const held = derivePositionsFromJournal(journal).map((position) => {
      const { accountId, ticker, quantity, prixRevientEur = 0, isCostUnknown } = position;
      return [
        `${accountId} ${ticker}`,
        [quantity, isCostUnknown ? "?" : quantity * prixRevientEur],
      ];
    });
    // Drops what was sold out in the ledger, allowing for remainders of fractions. The computed
    // side isn't filtered, so a sold-out position that lingers there fails the test.
    const trueShares = [...shares].filter(([, { quantity }]) => quantity > 1e-6);
    expect(
      {
        cash: ACCOUNTS.map((id) => computeAccountCash(journal, id)),
        paidIn: ACCOUNTS.map((id) => computeNetContributions(journal, id)),
        held: Object.fromEntries(held),
        gainEur: total((summary) => summary.totalRealizedGainEur),
        grossEur: total((summary) => summary.totalDividendsGrossEur),
        leviedEur: total((summary) => summary.totalDividendsGrossSubjectToFrenchPsEur),
        advanceEur: total((summary) => summary.totalAdvancedIncomeTaxEur),
        creditEur: total((summary) => summary.totalWithholdingTaxImputableEur),
        asked: years.flatMap(({ questions, salesWithoutCost, dividendsOfMixedTax }) => [
          ...questions,
          ...salesWithoutCost,
          ...dividendsOfMixedTax,
        ]),
      },
      `seed ${seed}: ${JSON.stringify(forms)}`,
    ).toEqual({
      cash: ACCOUNTS.map((id) => near(cashEur[id])),
      paidIn: ACCOUNTS.map((id) => near(paidInEur[id])),
      held: Object.fromEntries(
        trueShares.map(([name, { quantity, costEur }]) => [
          name,
          [expect.closeTo(quantity, 5), near(costEur)],
        ]),
      ),
      gainEur: near(declared.gainEur),
      grossEur: near(declared.grossEur),
      leviedEur: near(declared.leviedEur),
      advanceEur: near(declared.advanceEur),
      creditEur: near(declared.creditEur),
      asked: [],
    });
  }
});
