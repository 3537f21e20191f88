/*
 * Tests that saving the form of an opening entry keeps the typed figures working with the files
 * read later. The user types his holdings as of one day, reads the file of 2024, saves the opening
 * with or without a change, and reads the file of 2025. In every case the figures must end as
 * those of the true history. The order matters: the form is saved while the sale of 2025 is still
 * unknown to the journal.
 */
import { afterEach, expect, test, vi } from "vitest";
import { enteringInJournal } from "../core/portfolio/entering/enteringInJournal";
import { changeTogether } from "../core/storage/changeTogether";
import { editedEntry } from "../features/journal/form/editedEntry";
import type { ManualTxForm } from "../features/journal/form/formFields";
import { changeForm } from "../features/journal/form/formRules";
import { transactionToFormState } from "../features/journal/form/manualTxForm";
import { brokerFile } from "../testing/brokerFiles";
import { currentHoldings } from "../testing/holdings";
import {
  expectShown,
  readFile,
  startWithEmptyAccount,
  typeFigures,
} from "../testing/tellApplication";
import { buy, pay, SECURITIES, sell, truthOf } from "../testing/trueHistory";

/*
 * A form says what the user has changed in it. What he left alone goes on being what others told,
 * or he himself on another day.
 */

vi.mock(import("../core/market/marketData"), async (importOriginal) => {
  const { knownMarket } = await import("../testing/knownMarket");
  return { ...(await importOriginal()), ...knownMarket };
});
afterEach(() => vi.useRealTimers());

const { total } = SECURITIES;
const before = [pay("2023-03-01", 1000), buy("2023-03-02", total, [20, 10])];
const of2024 = [buy("2024-05-02", total, [10, 20])];
const of2025 = [sell("2025-02-03", total, [10, 50]), pay("2025-06-02", 100)];
const history = [...before, ...of2024, ...of2025];

/**
 * Stands for downloading these operations from the broker and importing them.
 */
const read = (rows: Parameters<typeof brokerFile>[1]) =>
  readFile(brokerFile("tradeRepublic", rows) ?? "");

/** The shares that were there before the first file, as the journal shows them. */
function opening() {
  const found = currentHoldings().journal.find((entry) => entry.type === "BUY" && entry.opening);
  if (!found) throw new Error("There is no opening");
  return found;
}

test.each<[name: string, changes: Partial<ManualTxForm>, typedCost?: number]>([
  ["unchanged", {}],
  ["with a note", { notes: "Vu" }],
  ["with another day", { date: "2022-11-07" }],
  ["with the cost that was typed wrong", { priceLocal: "10" }, 90],
])("typed shares stay when their opening is saved %s", async (_name, changes, typedCost) => {
  await startWithEmptyAccount();
  // All but the last payment lies before that day, so the typed holding is 20 + 10 - 10 = 20
  // shares. The days are ISO texts, which compare like dates.
  const typed = truthOf(history.filter(({ day }) => day < "2025-04-20"));
  const held = typed.shares.get(total);
  // In the last case a cost of 90 is typed instead of the true one, and the form must put it
  // right.
  if (held && typedCost) typed.shares.set(total, { ...held, costEur: typedCost });
  await typeFigures(typed, "2025-04-20");
  await read(of2024);
  const shown = opening();
  const form = changeForm(transactionToFormState(shown), changes, null);
  // Awaited, so that the saved entry is in the journal before the next file is compared with it.
  await changeTogether(await enteringInJournal([editedEntry(shown, form)]));
  await read(of2025);

  // Expected is the truth without the typing mistake, computed from the whole history and not from
  // what was typed.
  const { shares, gains, ...money } = truthOf(history);
  const figures = {
    ...money,
    shares: [...shares.values()].map(({ quantity, costEur }) => [quantity, costEur] as const),
    gains: [...gains.values()],
  };
  expectShown(figures, "as if the form had never been opened");
  // The files explain a purchase and a sale of 10 each, so the opening has to account for the 20
  // shares bought before them.
  expect(opening()).toMatchObject({ quantity: 20 });
});
