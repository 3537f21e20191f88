/*
 * Checks that coins, held in grams, can be traded, shown and corrected by the piece, and that the
 * money of such trades ends up in the right place. `trade` drives the real dialog from opening to
 * saving; `held` and `money` then derive positions, cash and contributions from the resulting
 * journal. The stores are shared by the whole module, so they are reset before each test, and the
 * trades within one test build on each other. The expected figures follow from a holding of five
 * coins at 80 € a gram.
 */
import { render, screen, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { beforeEach, expect, test } from "vitest";
import type { Account } from "../../../core/accounts/records";
import { transactionStore } from "../../../core/journal/transactionStore";
import { deriveAccountsFromJournal } from "../../../core/portfolio/accounts/derivedAccounts";
import { leavingJournal } from "../../../core/portfolio/entering/enteringInJournal";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { metalPresetGrams } from "../../../core/reference/metalPresets";
import { changeTogether } from "../../../core/storage/changeTogether";
import { deriveEffectivePositions } from "../../../core/valuation/effectivePositions";
import { account } from "../../../testing/accounts";
import { currentHoldings } from "../../../testing/holdings";
import { position } from "../../../testing/positions";
import { AddTransactionDialog } from "./AddTransactionDialog";

/**
 * Builds a typed position as the portfolio stores it: the quantity in grams, the cost per gram,
 * and the number of pieces kept beside them in `metalUnit`. Five Napoléons weigh about 29.03 g,
 * which at 80 € a gram makes 2,322.56 €.
 */
const coins = (count: number, presetId: string, libelle: string) =>
  position({
    id: `metal-${presetId}`,
    ticker: "XAU.GRAM",
    nom: "Or",
    type: "METAL",
    quantite: metalPresetGrams(presetId, count),
    prixRevient: 80,
    libelle,
    metalUnit: { presetId, count },
    compte: "CTO",
    compteId: "metaux",
    asOf: "2026-01-05",
  });
const napoleons = coins(5, "or-napoleon-20", "5 × Napoléon 20 F");
const krugerrands = coins(2, "or-krugerrand-1oz", "2 × Krugerrand 1 oz");

beforeEach(async () => {
  localStorage.clear();
  await transactionStore.getState().clearAll();
  portfolioStore.setState({
    hydrated: true,
    accounts: [account("metaux", { type: "metaux" })],
    // Does nothing, so that no trade fetches quotes through the store.
    refreshQuotes: async () => {},
  });
});

const ELSEWHERE = {
  BUY: /^Payé depuis un autre compte/,
  SELL: /^Argent versé sur un autre compte/,
};

/**
 * Enters one trade and returns once the success message is there, so callers can read the journal
 * straight away. `line` has to match the holding's label at that moment: after two of five coins
 * are sold, the option reads "3 × Napoléon". `isOtherwise` clicks the checkbox about the other
 * account, which reverses whatever the dialog has preset.
 */
async function trade(
  type: "BUY" | "SELL",
  count: string,
  line = /5 × Napoléon/,
  isOtherwise = false,
): Promise<void> {
  const { unmount } = render(
    <AddTransactionDialog open proposed={{ accountId: "metaux" }} onClose={() => {}} />,
  );
  const user = userEvent.setup();
  await user.selectOptions(screen.getByLabelText("Type de transaction"), type);
  await user.click(screen.getByRole("combobox", { name: /^Tapez un nom/ }));
  await user.click(await screen.findByRole("option", { name: line }));
  await user.type(screen.getByLabelText(/^Quantité/), count);
  await user.type(screen.getByLabelText(/^Prix unitaire/), "500");
  if (isOtherwise) await user.click(screen.getByRole("checkbox", { name: ELSEWHERE[type] }));
  await user.click(screen.getByRole("button", { name: "Ajouter" }));
  await screen.findByText(/ajoutée/);
  // Without this the next dialog would stand beside this one, and the lookups by label would find
  // two fields.
  unmount();
}

/**
 * Grams are rounded to two decimals, as the weight of a coin isn't a round number: three Napoléons
 * of about 5.806 g give 17.42.
 */
const held = () =>
  deriveEffectivePositions(currentHoldings()).map(({ quantite, libelle }) => [
    Number(quantite.toFixed(2)),
    libelle,
  ]);

test("coins are sold and bought in coins, down to the last one", async () => {
  portfolioStore.setState({ positions: [napoleons] });
  await trade("SELL", "2");
  expect(held()).toEqual([[17.42, "3 × Napoléon 20 F"]]);
  await trade("BUY", "1", /3 × Napoléon/);
  expect(held()).toEqual([[23.23, "4 × Napoléon 20 F"]]);
  await trade("SELL", "4", /4 × Napoléon/);
  expect(held()).toEqual([]);
});

test("coins have cost what was paid for them, to the cent", async () => {
  // 700 € each: the form keeps the cost of a gram.
  const two = { ...coins(2, "or-napoleon-20", "2 × Napoléon 20 F"), prixRevient: 120.5566 };
  portfolioStore.setState({ positions: [two] });
  await trade("SELL", "1", /2 × Napoléon/);
  // The typed holding shows up in the journal as a purchase: about 11.61 g at 120.5566 € make
  // 1,400 €, negative because it was paid. Other entries yield false here, which doesn't disturb
  // the search for one match.
  const paid = currentHoldings().journal.map((entry) => entry.type === "BUY" && entry.amountEur);
  expect(paid).toContainEqual(expect.closeTo(-1400, 2));
});

test("of several kinds, the others stay as they are", async () => {
  portfolioStore.setState({ positions: [krugerrands, napoleons] });
  await trade("SELL", "2");
  // Two Krugerrands weigh 62.21 g, and the three Napoléons left add 17.42 g. Only the count of the
  // kind that was sold goes down.
  expect(held()).toEqual([[79.63, "2 × Krugerrand 1 oz + 3 × Napoléon 20 F"]]);
});

test("an entry in coins opens as it was typed, and stays so", async () => {
  portfolioStore.setState({ positions: [napoleons] });
  await trade("SELL", "2");
  const [sale] = currentHoldings().journal.filter(({ type }) => type === "SELL");
  render(<AddTransactionDialog open editingTransaction={sale} onClose={() => {}} />);
  const dialog = within(screen.getByRole("dialog"));
  // The unit, the count and the price per piece all come back, instead of grams and a price per
  // gram.
  expect(dialog.getByLabelText("Unité")).toHaveValue("or-napoleon-20");
  const quantity = dialog.getByLabelText(/^Quantité/);
  expect(quantity).toHaveValue("2");
  expect(dialog.getByLabelText(/^Prix unitaire/)).toHaveValue("500");
  await userEvent.clear(quantity);
  await userEvent.type(quantity, "3");
  await userEvent.click(dialog.getByRole("button", { name: "Enregistrer" }));
  await screen.findByText(/modifiée|enregistrée/i);
  // Raising the sale from two coins to three leaves two of the five, so the edit replaced the old
  // sale and didn't add another.
  expect(held()).toEqual([[11.61, "2 × Napoléon 20 F"]]);
});

/** Cash and net contributions; the five Napoléons have cost 2,322.56 €. */
const money = () => {
  const [metals] = deriveAccountsFromJournal(currentHoldings());
  return [metals?.liquidites, metals?.apportsNets];
};

test("the money of coins comes from elsewhere and goes there, until some stays with them", async () => {
  portfolioStore.setState({ positions: [napoleons] });
  await trade("SELL", "2");
  // The 1,000 € of the sale leave the account at once: contributions fall from 2,322.56 to
  // 1,322.56 and no cash stays.
  expect(money()).toEqual([0, 1322.56]);
  await trade("BUY", "1", /3 × Napoléon/);
  expect(money()).toEqual([0, 1822.56]);
  await trade("SELL", "2", /4 × Napoléon/, true);
  // The click on the checkbox keeps the 1,000 € in the account, so contributions don't move.
  expect(money()).toEqual([1000, 1822.56]);
  await trade("BUY", "1", /2 × Napoléon/);
  // Now that there is cash, the 500 € are taken from it and no new contribution is counted.
  expect(money()).toEqual([500, 1822.56]);
});

// Each row gives the typed cash, whether the checkbox is clicked, and the resulting cash and
// contributions. Typed cash of 80 raises contributions to 2,402.56 at the start; the sale then
// adds 1,000 to the cash, or takes 1,000 off the contributions if the money goes elsewhere.
test.each<[string, Partial<Account>, boolean, number[]]>([
  ["cash that was typed receives it", { liquidites: 80 }, false, [1080, 2402.56]],
  ["unless the user says otherwise", { liquidites: 80 }, true, [80, 1402.56]],
  ["none that was typed doesn't", { liquidites: 0 }, false, [0, 1322.56]],
])("%s", async (_name, typed, isOtherwise, expected) => {
  const metals = account("metaux", { type: "metaux", liquiditesAsOf: "2026-01-05", ...typed });
  portfolioStore.setState({ positions: [napoleons], accounts: [metals] });
  await trade("SELL", "2", undefined, isOtherwise);
  expect(money()).toEqual(expected);
});

test("a purchase comes from elsewhere where the cash isn't enough for it", async () => {
  const metals = account("metaux", {
    type: "metaux",
    liquidites: 550,
    liquiditesAsOf: "2026-01-05",
  });
  portfolioStore.setState({ positions: [napoleons], accounts: [metals] });
  await trade("BUY", "2");
  // 550 € don't cover 1,000 €, so the whole price comes from elsewhere and not just the missing
  // 450: 2,322.56 + 550 + 1,000 = 3,872.56.
  expect(money()).toEqual([550, 3872.56]);
  await trade("BUY", "1", /7 × Napoléon/);
  // One coin at 500 € is covered, so this time the cash pays and 50 € remain.
  expect(money()).toEqual([50, 3872.56]);
});

test("the withdrawal beside a sale opens that sale", async () => {
  portfolioStore.setState({ positions: [napoleons] });
  await trade("SELL", "2");
  const withdrawal = currentHoldings().journal.find(({ type }) => type === "CASH_WITHDRAWAL");
  render(<AddTransactionDialog open editingTransaction={withdrawal} onClose={() => {}} />);
  const amount = screen.getByLabelText(/^Montant EUR/);
  await userEvent.clear(amount);
  await userEvent.type(amount, "980");
  // A withdrawal has no quantity; the 2 shows that the form was filled from the sale.
  expect(screen.getByLabelText(/^Quantité/)).toHaveValue("2");
  await userEvent.click(screen.getByRole("button", { name: "Enregistrer" }));
  await screen.findByText(/Transaction modifiée/);
  expect(held()).toEqual([[17.42, "3 × Napoléon 20 F"]]);
  // The payment takes over the corrected amount: 2,322.56 − 980 = 1,342.56.
  expect(money()).toEqual([0, 1342.56]);
});

test("the payment follows its sale when that is corrected or deleted", async () => {
  portfolioStore.setState({ positions: [napoleons] });
  await trade("SELL", "2");
  const sale = currentHoldings().journal.find(({ type }) => type === "SELL");
  const { unmount } = render(
    <AddTransactionDialog open editingTransaction={sale} onClose={() => {}} />,
  );
  const price = screen.getByLabelText(/^Prix unitaire/);
  await userEvent.clear(price);
  await userEvent.type(price, "600");
  await userEvent.click(screen.getByRole("button", { name: "Enregistrer" }));
  await screen.findByText(/Transaction modifiée/);
  unmount();
  // Two coins at 600 € make 1,200 €, and the payment has grown with them: 2,322.56 − 1,200 =
  // 1,122.56.
  expect(money()).toEqual([0, 1122.56]);
  // The id was read before the correction, so this also relies on the edited sale keeping it. The
  // payment has to go with the sale, as the list must end up empty.
  await changeTogether(leavingJournal(sale?.id ?? ""));
  expect([...transactionStore.getState().transactions]).toEqual([]);
});
