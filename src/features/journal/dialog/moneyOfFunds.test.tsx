/*
 * Drives the transaction and contribution dialogs against the real journal and portfolio stores,
 * and checks how money moves between a contract's funds, its cash and the sum paid in. A test puts
 * funds into the store, enters or corrects an amount as a user would, then compares the derived
 * holdings through `shown`. The dates decide most results: a figure typed on or after an entry's
 * day may hold that entry already, and the entry must then not be counted twice. The stores are
 * shared by the whole file, so the journal and the account are reset before a test, while the
 * positions are set by the test itself.
 */
import { cleanup, fireEvent, render, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { beforeEach, expect, test, vi } from "vitest";
import { hasKnownContributions } from "../../../core/accounts/rules";
import { dayKey } from "../../../core/format/calendar";
import { signedAmountEur } from "../../../core/journal/engine";
import type { Transaction } from "../../../core/journal/records";
import { transactionStore } from "../../../core/journal/transactionStore";
import { deriveAccountsFromJournal } from "../../../core/portfolio/accounts/derivedAccounts";
import {
  enteringInJournal,
  leavingJournal,
} from "../../../core/portfolio/entering/enteringInJournal";
import { withSaid } from "../../../core/portfolio/lines/saidOfLine";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { changeTogether } from "../../../core/storage/changeTogether";
import { deriveEffectivePositions } from "../../../core/valuation/effectivePositions";
import { account } from "../../../testing/accounts";
import { correctMoney, enterMoney } from "../../../testing/fundMoney";
import { currentHoldings } from "../../../testing/holdings";
import { position } from "../../../testing/positions";
import { DialogHost } from "../../../ui/dialogs/DialogHost";
import type { VersementForm } from "../../contributions/contribution";
import { recordVersements } from "../../contributions/recordVersements";
import { VersementDialog } from "../../contributions/ValueDialogs";
import type { ManualTxForm } from "../form/formFields";
import { AddTransactionDialog } from "./AddTransactionDialog";
import { IN_CASH } from "./FundChoice";

vi.mock(import("../../../core/market/marketData"), async (importOriginal) => ({
  ...(await importOriginal()),
  // Gives no quotes and a euro rate of 1, so a fund's worth comes from its typed value and no
  // network is needed.
  fetchQuotes: async () => ({ quotes: {}, fxRates: { EUR: 1, timestamp: "" }, timestamp: "" }),
}));

/**
 * The cost is fixed at 90 % of the value, so the two can't be confused: a value of 10 000 costs
 * 9000. With a `quantite` above 1 the fund is one in units, and both figures are per unit. The
 * `asOf` day divides older entries, which the value holds, from newer ones, which change it.
 */
const fund = (nom: string, coursManuel: number, quantite = 1) =>
  position({
    ticker: `manual:${nom}`,
    nom,
    quantite,
    prixRevient: 0.9 * coursManuel,
    coursManuel,
    valorisationManuelle: true,
    compte: "PEA",
    compteId: "av",
    asOf: "2026-01-05",
  });

beforeEach(async () => {
  localStorage.clear();
  await transactionStore.getState().clearAll();
  // The sum paid in is dated like the funds, so an entry from before 5 January 2026 is held by
  // both figures.
  const amounts = { apportsNets: 9000, apportsNetsAsOf: "2026-01-05" };
  // The state is merged, so positions of an earlier test remain until the next one replaces them.
  // A new test has to set its own.
  portfolioStore.setState({
    hydrated: true,
    accounts: [account("av", { type: "av", ...amounts })],
  });
});

/**
 * Saves one amount through the dialog and returns once it is stored. `fund` is needed where the
 * contract leaves a choice of where the money comes from or goes; otherwise the dialog's own
 * proposal stands.
 */
async function enterAmount(
  amount: string,
  proposed: Partial<ManualTxForm>,
  fund?: string,
): Promise<void> {
  const form = { accountId: "av", ...proposed };
  const { unmount } = render(<AddTransactionDialog open proposed={form} onClose={() => {}} />);
  await userEvent.type(screen.getByLabelText(/^Montant EUR/), amount);
  if (fund) await userEvent.selectOptions(screen.getByLabelText(/^(Pris|Versé) sur/), fund);
  await userEvent.click(screen.getByRole("button", { name: "Ajouter" }));
  // The message appears after saving, so waiting for it keeps the caller from reading the stores
  // too early.
  await screen.findByText(/Transaction ajoutée/);
  // Without this a second call in the same test would find two amount fields, and the label query
  // would fail.
  unmount();
}

/**
 * Unlike `enterAmount`, it neither waits for the result nor unmounts the dialog, because some
 * callers expect a refusal and go on in the open form. The caller has to wait for the message that
 * it expects.
 */
async function withdraw(amount: string, from?: string, day?: string): Promise<void> {
  render(<AddTransactionDialog open proposed={{ accountId: "av" }} onClose={() => {}} />);
  await userEvent.selectOptions(screen.getByLabelText("Type de transaction"), "CASH_WITHDRAWAL");
  if (day) fireEvent.change(screen.getByLabelText(/^Date/), { target: { value: day } });
  await userEvent.type(screen.getByLabelText(/^Montant EUR/), amount);
  if (from) {
    // With several funds the form can't be saved until one is chosen, even though the amount is
    // complete.
    expect(screen.getByRole("button", { name: "Ajouter" })).toBeDisabled();
    await userEvent.selectOptions(screen.getByLabelText(/^Pris sur/), from);
  }
  await userEvent.click(screen.getByRole("button", { name: "Ajouter" }));
}

/**
 * Reads the stores afresh at the moment of the call and derives name, value and cost of the lines,
 * then cash and the sum paid in. It takes the first derived account, which is enough because these
 * tests hold one contract.
 */
function shown() {
  const holdings = currentHoldings();
  const [contract] = deriveAccountsFromJournal(holdings);
  const lines = deriveEffectivePositions(holdings).map(({ nom, quantite, ...line }) => [
    nom,
    quantite * (line.coursManuel ?? 0),
    quantite * line.prixRevient,
  ]);
  // Sorted by name, so that a comparison doesn't depend on the order in which the positions are
  // derived.
  lines.sort(([a], [b]) => (String(a) < String(b) ? -1 : 1));
  return { lines, cashEur: contract?.liquidites, paidInEur: contract?.apportsNets };
}

test("a withdrawal comes out of the only fund of a contract, and its next value holds it", async () => {
  portfolioStore.setState({ positions: [fund("Fonds euros", 10_000)] });
  await withdraw("2 000");
  await screen.findByText(/est sorti du support/);
  // A fifth of the fund goes, and its cost goes in proportion: 9000 × 8000 / 10 000 = 7200. The
  // money leaves the contract, so cash stays 0 and the sum paid in falls from 9000 to 7000.
  const after = { lines: [["Fonds euros", 8000, 7200]], cashEur: 0, paidInEur: 7000 };
  expect(shown()).toEqual(after);
  const [line = position()] = portfolioStore.getState().positions;
  // The new statement is later than the withdrawal and already lower by it. Taking the 2000 off
  // again would show 6000.
  portfolioStore.setState({
    positions: [withSaid(line, { date: "2099-01-01", coursManuel: 8000 })],
  });
  expect(shown()).toEqual(after);
});

test("an older withdrawal changes nothing that was typed since", async () => {
  portfolioStore.setState({ positions: [fund("Fonds euros", 10_000)] });
  // The day lies before 5 January 2026, when both the value and the sum paid in were typed, so
  // neither is lowered.
  await withdraw("2 000", undefined, "2025-12-10");
  await screen.findByText(/Transaction ajoutée/);
  expect(shown()).toEqual({ lines: [["Fonds euros", 10_000, 9000]], cashEur: 0, paidInEur: 9000 });
});

test("the dialog asks for one of several funds, and refuses more than it is worth", async () => {
  portfolioStore.setState({ positions: [fund("Fonds euros", 1000), fund("Immobilier", 50, 100)] });
  // 2000 is more than the 1000 in this fund, so the entry is refused and the dialog stays open for
  // another choice.
  await withdraw("2 000", "Fonds euros");
  expect(await screen.findByText(/vaut moins que ce montant/)).toBeVisible();
  await userEvent.selectOptions(screen.getByLabelText(/^Pris sur/), "Immobilier");
  await userEvent.click(screen.getByRole("button", { name: "Ajouter" }));
  await screen.findByText(/est sorti du support/);
  // The second fund holds 100 units at 50. The 2000 takes 40 of them, which leaves 60 units worth
  // 3000 at a cost of 60 × 45 = 2700. The refused attempt has left the first fund as it was.
  expect(shown()).toEqual({
    lines: [
      ["Fonds euros", 1000, 900],
      ["Immobilier", 3000, 2700],
    ],
    cashEur: 0,
    paidInEur: 7000,
  });
});

test("a withdrawal from a fund in units is corrected and deleted with the units that it took", async () => {
  portfolioStore.setState({ positions: [fund("Immobilier", 110, 100)] });
  const before = { lines: [["Immobilier", 11_000, 9900]], cashEur: 0, paidInEur: 9000 };
  // At 110 a unit, 550 takes 5 of the 100 units.
  await withdraw("550");
  await screen.findByText(/est sorti du support/);
  cleanup();
  // The withdrawal is looked up again at each opening, so that the second one edits the corrected
  // entry rather than a stale copy. `DialogHost` is rendered along with it because the question
  // before a deletion appears there.
  const open = () => {
    const withdrawal = currentHoldings().journal.find(({ type }) => type === "CASH_WITHDRAWAL");
    render(
      <>
        <AddTransactionDialog open editingTransaction={withdrawal} onClose={() => {}} />
        <DialogHost />
      </>,
    );
  };
  open();
  const amount = screen.getByLabelText(/^Montant EUR/);
  await userEvent.clear(amount);
  await userEvent.type(amount, "440");
  await userEvent.click(screen.getByRole("button", { name: "Enregistrer" }));
  await screen.findByText(/Transaction modifiée/);
  // The correction first gives back the 5 units and then takes 440 / 110 = 4, which leaves 96:
  // worth 10 560 at a cost of 96 × 99 = 9504. Taking 4 more from the 95 units would leave 91.
  expect(shown()).toEqual({ lines: [["Immobilier", 10_560, 9504]], cashEur: 0, paidInEur: 8560 });
  cleanup();

  open();
  await userEvent.click(screen.getByRole("button", { name: "Supprimer" }));
  // The form and the question both have a button "Supprimer", so the search is limited to the
  // question.
  const question = within(
    await screen.findByRole("dialog", { name: /^Supprimer cette transaction/ }),
  );
  await userEvent.click(question.getByRole("button", { name: "Supprimer" }));
  await waitFor(() => expect(shown()).toEqual(before));
});

/**
 * The ticker has to equal the one that `fund` builds from the name, since the form recognises the
 * fund by it and then asks for an amount. Tests that buy the fund spread this and replace the
 * type.
 */
const SALE = { type: "SELL", ticker: "manual:Fonds euros", instrumentName: "Fonds euros" } as const;

test("a sale of a fund in euros is an amount, and can be corrected and deleted", async () => {
  portfolioStore.setState({ positions: [fund("Fonds euros", 10_000)] });
  await enterAmount("2 000", SALE);
  const paidInEur = 9000;
  // A sale, unlike a withdrawal, keeps its money in the contract: 2000 waits as cash and the sum
  // paid in stays 9000.
  expect(shown()).toEqual({ lines: [["Fonds euros", 8000, 7200]], cashEur: 2000, paidInEur });

  const sale = currentHoldings().journal.find(({ type }) => type === "SELL");
  render(<AddTransactionDialog open editingTransaction={sale} onClose={() => {}} />);
  expect(screen.queryByLabelText(/^Quantité/)).toBeNull();
  const amount = screen.getByLabelText(/^Montant EUR/);
  await userEvent.clear(amount);
  // 50 000 is more than the fund had before the sale and is refused. Removing one digit in the
  // same form gives 5000, which is saved.
  await userEvent.type(amount, "50000");
  await userEvent.click(screen.getByRole("button", { name: "Enregistrer" }));
  await screen.findByText(/vaut moins que ce montant/);
  await userEvent.type(amount, "{Backspace}");
  await userEvent.click(screen.getByRole("button", { name: "Enregistrer" }));
  await screen.findByText(/Transaction modifiée/);
  expect(shown()).toEqual({ lines: [["Fonds euros", 5000, 4500]], cashEur: 5000, paidInEur });

  // The entry was read before its correction, but its id still finds it, as a correction keeps the
  // id. Deleting it must undo the corrected 5000, not the first 2000.
  await changeTogether(leavingJournal(sale?.id ?? ""));
  expect(shown()).toEqual({ lines: [["Fonds euros", 10_000, 9000]], cashEur: 0, paidInEur });
});

test("a sale of before its value was typed changes nothing", async () => {
  portfolioStore.setState({ positions: [fund("Fonds euros", 10_000)] });
  await enterAmount("2 000", { ...SALE, date: "2025-12-10" });
  // The sale is older than the typed value, so the fund isn't lowered, and no cash may appear from
  // it either.
  expect(shown()).toEqual({ lines: [["Fonds euros", 10_000, 9000]], cashEur: 0, paidInEur: 9000 });
});

test("interest makes its fund worth more, and the statement of that day holds it", async () => {
  portfolioStore.setState({ positions: [fund("Fonds euros", 80_000)] });
  await enterAmount("2 000", { type: "INTEREST", date: "2026-01-31" });
  // Interest raises the value alone: 80 000 becomes 82 000, while the cost of 72 000 and the sum
  // paid in stay, since nobody has paid it.
  const after = { lines: [["Fonds euros", 82_000, 72_000]], cashEur: 0, paidInEur: 9000 };
  expect(shown()).toEqual(after);
  const [line = position()] = portfolioStore.getState().positions;
  // The statement has the same day as the interest. It replaces the value and includes the 2000,
  // so 84 000 would be wrong.
  const statement = { date: "2026-01-31", coursManuel: 82_000 };
  portfolioStore.setState({ positions: [withSaid(line, statement)] });
  expect(shown()).toEqual(after);
});

/**
 * Shows what stood there before as an entry of its own, apart from a real deposit, which has the
 * same type.
 */
const told = () =>
  currentHoldings().journal.map((entry) => [
    entry.opening ? "before" : entry.type,
    signedAmountEur(entry),
  ]);

test("a withdrawal stands in the journal beside what was there before, and can be deleted", async () => {
  // The 4450 paid in differs from the cost of 4500, so a mix-up of the two would be seen.
  portfolioStore.setState({
    positions: [fund("Fonds euros", 5000)],
    accounts: [account("av", { type: "av", apportsNets: 4450, apportsNetsAsOf: "2026-01-05" })],
  });
  const before = { lines: [["Fonds euros", 5000, 4500]], cashEur: 0, paidInEur: 4450 };
  expect(shown()).toEqual(before);
  await withdraw("1 000");
  await screen.findByText(/est sorti du support/);
  cleanup();
  // The opening keeps its full 4450 and the withdrawal stands beside it. The 3450 is their sum and
  // isn't written into the opening.
  expect(told()).toEqual([
    ["before", 4450],
    ["CASH_WITHDRAWAL", -1000],
  ]);
  expect(shown()).toEqual({ lines: [["Fonds euros", 4000, 3600]], cashEur: 0, paidInEur: 3450 });

  const [paidIn, withdrawal] = currentHoldings().journal;
  if (paidIn?.type !== "CASH_DEPOSIT") throw new Error("Nothing was there before");
  // The opening is corrected like another entry. The withdrawal still counts on top of it: 4400 −
  // 1000 = 3400.
  await changeTogether(await enteringInJournal([{ ...paidIn, amountEur: 4400 }]));
  expect(shown().paidInEur).toBe(3400);
  await changeTogether(leavingJournal(withdrawal?.id ?? ""));
  expect(shown()).toEqual({ ...before, paidInEur: 4400 });

  await withdraw("1 000");
  await screen.findAllByText(/est sorti du support/);
  // With the opening gone a withdrawal is left that tells nothing of the total, so the sum paid in
  // has to be unknown rather than −1000.
  await changeTogether(leavingJournal(paidIn.id));
  expect(deriveAccountsFromJournal(currentHoldings()).some(hasKnownContributions)).toBe(false);
});

// The day alone can't tell whether the value of 10 290 has the 290 in it, so the user's answer
// decides: it stays 10 290, or becomes 10 290 + 290 = 10 580. The cost is 9000 either way.
test.each([
  { answer: "Déjà compris", value: 10_290 },
  { answer: "En plus", value: 10_580 },
])("interest of the day on which its fund's value was read: $answer", async (given) => {
  const date = "2026-01-31";
  const line = withSaid(fund("Fonds euros", 10_000), { date, coursManuel: 10_290 });
  portfolioStore.setState({ positions: [line] });
  const proposed = { accountId: "av", type: "INTEREST", date } as const;
  render(<AddTransactionDialog open proposed={proposed} onClose={() => {}} />);
  await userEvent.type(screen.getByLabelText(/^Montant EUR/), "290");
  await userEvent.click(screen.getByRole("radio", { name: given.answer }));
  await userEvent.click(screen.getByRole("button", { name: "Ajouter" }));
  await screen.findByText(/Transaction ajoutée/);
  expect(shown().lines).toEqual([["Fonds euros", given.value, 9000]]);
});

test("what was paid in stays known when cash buys a fund, and can be typed where it isn't", async () => {
  portfolioStore.setState({
    positions: [fund("Fonds euros", 10_000)],
    accounts: [account("av", { type: "av" })],
  });
  // A function, because the answer has to be derived again after the stores change.
  const isKnown = () =>
    deriveAccountsFromJournal(currentHoldings()).every((one) => hasKnownContributions(one));
  await enterAmount("500", { type: "CASH_DEPOSIT" }, IN_CASH);
  // No sum was typed for this account, so it follows from the fund's cost and the new deposit:
  // 9000 + 500.
  expect(shown().paidInEur).toBe(9500);
  await enterAmount("500", { ...SALE, type: "BUY" });
  // The purchase turns the cash into fund. The 500 counted when it was paid in, so counting the
  // purchase as well would give 10 000.
  const bought = { lines: [["Fonds euros", 10_500, 9500]], cashEur: 0, paidInEur: 9500 };
  expect(shown()).toEqual(bought);

  await transactionStore.getState().clearAll();
  portfolioStore.setState({
    positions: [fund("Fonds euros", 10_000)],
    accounts: [account("av", { type: "av" })],
  });
  await withdraw("1 000");
  await screen.findByText(/est sorti du support/);
  // Once money has been taken out, the cost of what is left no longer tells what was paid in, and
  // the sum is unknown until the user types it.
  expect(isKnown()).toBe(false);
  await portfolioStore.getState().setAccountApportsNets("av", 8200);
  expect([isKnown(), shown().paidInEur]).toEqual([true, 8200]);
  const withdrawal = currentHoldings().journal.find(({ type }) => type === "CASH_WITHDRAWAL");
  // The 8200 was typed after the withdrawal and holds it. Correcting its amount from 1000 to 100
  // must therefore not shift the typed sum by 900.
  await correctMoney(withdrawal?.id ?? "", 100);
  expect(shown().paidInEur).toBe(8200);
});

test("an entry that is moved before its fund's value says as what it is saved", async () => {
  const date = "2026-02-15";
  const line = withSaid(fund("Fonds euros", 10_000), { date, coursManuel: 10_600 });
  portfolioStore.setState({ positions: [line] });
  await enterAmount("280", { type: "INTEREST", date: "2026-02-20" });
  // The interest is five days later than the statement, so it comes on top: 10 600 + 280.
  expect(shown().lines).toEqual([["Fonds euros", 10_880, 9000]]);
  const interest = currentHoldings().journal.find(({ type }) => type === "INTEREST");
  render(<AddTransactionDialog open editingTransaction={interest} onClose={() => {}} />);
  // The new day lies before the statement of 15 February, so the form has to change its proposed
  // answer along with the date. What is shown as checked is what gets saved, and the value returns
  // to 10 600.
  fireEvent.change(screen.getByLabelText(/^Date/), { target: { value: "2026-01-31" } });
  expect(screen.getByRole("radio", { name: "Déjà compris" })).toBeChecked();
  await userEvent.click(screen.getByRole("button", { name: "Enregistrer" }));
  await screen.findByText(/Transaction modifiée/);
  expect(shown().lines).toEqual([["Fonds euros", 10_600, 9000]]);
});

// In the first case the purchase is older than the new fund's value of 0 €, in the second it has
// the same day, and in the third the statement of that day shows the 2000 already. The three must
// end alike.
test.each([
  { statement: undefined, day: "2026-04-08" },
  { statement: undefined, day: "2026-04-10" },
  { statement: 2000, day: "2026-04-10" },
])("money of a switch waits as cash and buys a new fund: $statement, $day", async (given) => {
  portfolioStore.setState({ positions: [fund("Fonds euros", 10_000)] });
  await enterAmount("2 000", { ...SALE, date: "2026-04-05" });
  // Typing the sum paid in after the sale must not use up the 2000 that waits as cash.
  await portfolioStore.getState().setAccountApportsNets("av", 9000);
  expect(shown().cashEur).toBe(2000);

  const empty = { ...fund("Fonds euros 2", 0), asOf: "2026-04-10" };
  const { statement: coursManuel } = given;
  // Without a statement the fund keeps its 0 €, which is less than the purchase and so can't hold
  // it. With one, its value stays 2000 instead of rising to 4000, yet the cost and the cash still
  // have to follow the purchase.
  const created = coursManuel ? withSaid(empty, { date: "2026-04-10", coursManuel }) : empty;
  portfolioStore.setState(({ positions }) => ({ positions: [...positions, created] }));
  const bought = { ticker: "manual:Fonds euros 2", instrumentName: "Fonds euros 2" };
  await enterAmount("2 000", { ...bought, type: "BUY", date: given.day });
  expect(shown()).toEqual({
    lines: [
      ["Fonds euros", 8000, 7200],
      ["Fonds euros 2", 2000, 2000],
    ],
    cashEur: 0,
    paidInEur: 9000,
  });
});

test("an old deposit that what was typed holds already stays part of it when money moves", async () => {
  portfolioStore.setState({ positions: [fund("Fonds euros", 10_000)] });
  // This deposit is older than the typed figures, so its 700 is part of the 9000 paid in.
  await enterAmount("700", { type: "CASH_DEPOSIT", date: "2025-11-03" });
  const before = { lines: [["Fonds euros", 10_000, 9000]], cashEur: 0, paidInEur: 9000 };
  expect(shown()).toEqual(before);
  await enterAmount("100", { type: "INTEREST", date: "2026-02-01" });
  // Interest of a later day sets the figures moving, but must not bring the old deposit back in:
  // 9000 stays, not 9700.
  expect(shown()).toEqual({ ...before, lines: [["Fonds euros", 10_100, 9000]] });
});

test("money that waits as cash has paid for no older purchase", async () => {
  portfolioStore.setState({ positions: [fund("Fonds euros", 10_000)] });
  await enterAmount("2 000", { ...SALE, date: "2026-02-01" });
  const waiting = { lines: [["Fonds euros", 8000, 7200]], cashEur: 2000, paidInEur: 9000 };
  expect(shown()).toEqual(waiting);
  // The purchase is older than the fund's value and also than the sale that brought the cash. The
  // 2000 must not fall to 500 for it.
  await enterAmount("1 500", { ...SALE, type: "BUY", date: "2024-05-02" });
  expect(shown()).toEqual(waiting);
  await enterAmount("300", { type: "CASH_DEPOSIT", date: "2026-03-01" }, IN_CASH);
  // New cash adds to what waits: 2000 + 300, and 9000 + 300 paid in.
  expect(shown()).toEqual({ ...waiting, cashEur: 2300, paidInEur: 9300 });
});

// The form is used again without being closed, so the chosen fund has to be proposed anew when the
// type is selected.
test("after a withdrawal the next one is proposed from the only fund again", async () => {
  portfolioStore.setState({ positions: [fund("Fonds euros", 10_000)] });
  await withdraw("1 000");
  await userEvent.click(await screen.findByRole("button", { name: "Ajouter une autre" }));
  await userEvent.selectOptions(screen.getByLabelText("Type de transaction"), "CASH_WITHDRAWAL");
  expect(screen.getByLabelText(/^Pris sur/)).toHaveDisplayValue("Fonds euros");
});

/** Opens an entry as the journal's page does. */
function openEntry(type: Transaction["type"]): void {
  cleanup();
  // The opening can be a deposit as well, so the type alone might find that one. Of several real
  // entries the last in the journal is opened.
  const entry = currentHoldings().journal.findLast((one) => one.type === type && !one.opening);
  render(
    <>
      <AddTransactionDialog open editingTransaction={entry} onClose={() => {}} />
      <DialogHost />
    </>,
  );
}

async function correctAmount(type: Transaction["type"], amount: string): Promise<void> {
  openEntry(type);
  const field = screen.getByLabelText(/^Montant EUR/);
  await userEvent.clear(field);
  await userEvent.type(field, amount);
  await userEvent.click(screen.getByRole("button", { name: "Enregistrer" }));
  await screen.findByText(/Transaction modifiée/);
}

/**
 * Returns once the deletion is confirmed, not when it is done, so callers have to wait for the
 * figures to change.
 */
async function deleteOpened(type: Transaction["type"]): Promise<void> {
  openEntry(type);
  await userEvent.click(screen.getByRole("button", { name: "Supprimer" }));
  const name = /^Supprimer cette transaction/;
  const question = within(await screen.findByRole("dialog", { name }));
  await userEvent.click(question.getByRole("button", { name: "Supprimer" }));
}

test("a payment goes into the only fund of a contract, and its next statement holds it", async () => {
  portfolioStore.setState({ positions: [fund("Fonds euros", 20_000)] });
  await enterAmount("100", { type: "CASH_DEPOSIT", date: "2026-02-01" });
  const paid = { cashEur: 0, paidInEur: 9100 };
  // A payment adds its full amount to value, cost and the sum paid in: 18 000 + 100 = 18 100.
  expect(shown()).toEqual({ lines: [["Fonds euros", 20_100, 18_100]], ...paid });
  const [line = position()] = portfolioStore.getState().positions;
  const statement = { date: "2026-02-28", coursManuel: 20_600 };
  portfolioStore.setState({ positions: [withSaid(line, statement)] });
  // The later statement sets a new value, which holds the 100, and leaves the cost and the sum
  // paid in alone.
  expect(shown()).toEqual({ lines: [["Fonds euros", 20_600, 18_100]], ...paid });
});

// 3000 is entered by mistake for 300. A payment raises the cost by its amount, with or without
// units. A fee differs: in euros it lowers the value alone, while in units it takes 30 of 100 with
// their cost, leaving 70 × 90 = 6300, and after the correction 97 × 90 = 8730.
test.each([
  {
    name: "a payment into a fund in euros",
    held: fund("Fonds", 10_000),
    type: "CASH_DEPOSIT",
    mistyped: [["Fonds", 13_000, 12_000]],
    corrected: [["Fonds", 10_300, 9300]],
    paidInEur: [12_000, 9300],
  },
  {
    name: "a payment into a fund in units",
    held: fund("Fonds", 100, 100),
    type: "CASH_DEPOSIT",
    mistyped: [["Fonds", 13_000, 12_000]],
    corrected: [["Fonds", 10_300, 9300]],
    paidInEur: [12_000, 9300],
  },
  {
    name: "a fee on a fund in euros",
    held: fund("Fonds", 10_000),
    type: "FEE",
    mistyped: [["Fonds", 7000, 9000]],
    corrected: [["Fonds", 9700, 9000]],
    paidInEur: [9000, 9000],
  },
  {
    name: "a fee that takes units",
    held: fund("Fonds", 100, 100),
    type: "FEE",
    mistyped: [["Fonds", 7000, 6300]],
    corrected: [["Fonds", 9700, 8730]],
    paidInEur: [9000, 9000],
  },
] as const)("$name is corrected and deleted whole", async (given) => {
  const { held, type, mistyped, corrected, paidInEur } = given;
  portfolioStore.setState({ positions: [held] });
  const before = shown();
  await enterAmount("3 000", { type });
  expect(shown()).toEqual({ lines: mistyped, cashEur: 0, paidInEur: paidInEur[0] });
  await correctAmount(type, "300");
  expect(shown()).toEqual({ lines: corrected, cashEur: 0, paidInEur: paidInEur[1] });
  await deleteOpened(type);
  await waitFor(() => expect(shown()).toEqual({ ...before, cashEur: 0, paidInEur: 9000 }));
  // A payment into a fund is stored as a deposit and a purchase. Right figures alone wouldn't show
  // that both are gone, so the journal itself has to be empty.
  expect(transactionStore.getState().transactions.size).toBe(0);
});

test("a payment into a fund of which the journal tells is found, corrected and deleted there", async () => {
  const typed = { apportsNets: 20_000, apportsNetsAsOf: "2026-01-05" };
  portfolioStore.setState({
    positions: [fund("Fonds euros", 20_000)],
    accounts: [account("av", { type: "av", ...typed })],
  });
  await enterAmount("500", { type: "CASH_DEPOSIT", date: "2026-02-01" });
  // Read after the first payment, so that the second is recorded on the line as it stands now.
  const [line = position()] = portfolioStore.getState().positions;
  const form = { montant: "3000", prixPart: "", date: "2026-03-01" };
  expect(await recordVersements([{ line, form }])).toEqual({ ok: true });
  expect(shown()).toMatchObject({ lines: [["Fonds euros", 23_500, 21_500]], paidInEur: 23_500 });
  await correctAmount("CASH_DEPOSIT", "300");
  const corrected = { lines: [["Fonds euros", 20_800, 18_800]], cashEur: 0, paidInEur: 20_800 };
  expect(shown()).toEqual(corrected);
  // Both payments are pairs of a deposit and a purchase. Correcting the second deposit has changed
  // its purchase to 300 too, and the first pair keeps its 500.
  expect(told()).toEqual([
    ["before", 20_000],
    ["BUY", -500],
    ["CASH_DEPOSIT", 500],
    ["CASH_DEPOSIT", 300],
    ["BUY", -300],
  ]);
  await deleteOpened("CASH_DEPOSIT");
  await waitFor(() => expect(shown()).toMatchObject({ paidInEur: 20_500 }));
  // Only the 300 has gone from the fund: 20 800 − 300 = 20 500, and the cost falls from 18 800 to
  // 18 500.
  expect(shown().lines).toEqual([["Fonds euros", 20_500, 18_500]]);
});

// Value, cost and sum paid in were typed on the entry's very day, so one answer covers the three.
// Included, nothing moves. On top, a deposit of 290 raises them all, while a fee lowers the value
// alone, to 10 000.
test.each([
  { type: "CASH_DEPOSIT", answer: "Déjà compris", line: [10_290, 9000], paidInEur: 9000 },
  { type: "CASH_DEPOSIT", answer: "En plus", line: [10_580, 9290], paidInEur: 9290 },
  { type: "FEE", answer: "Déjà compris", line: [10_290, 9000], paidInEur: 9000 },
  { type: "FEE", answer: "En plus", line: [10_000, 9000], paidInEur: 9000 },
] as const)("$type of the day of all that was typed: $answer", async (given) => {
  const date = "2026-01-05";
  portfolioStore.setState({
    positions: [{ ...fund("Fonds euros", 10_290), prixRevient: 9000 }],
  });
  const proposed = { accountId: "av", type: given.type, date };
  render(<AddTransactionDialog open proposed={proposed} onClose={() => {}} />);
  await userEvent.type(screen.getByLabelText(/^Montant EUR/), "290");
  await userEvent.click(screen.getByRole("radio", { name: given.answer }));
  await userEvent.click(screen.getByRole("button", { name: "Ajouter" }));
  await screen.findByText(/Transaction ajoutée/);
  const { line, paidInEur } = given;
  expect(shown()).toEqual({ lines: [["Fonds euros", ...line]], cashEur: 0, paidInEur });
});

test("a fee that a later value doesn't hold lowers that, and leaves the cost alone", async () => {
  const typed = { date: "2026-02-15", coursManuel: 10_600, prixRevient: 9000 };
  portfolioStore.setState({ positions: [withSaid(fund("Fonds euros", 10_000), typed)] });
  const proposed = { accountId: "av", type: "FEE", date: "2026-01-31" } as const;
  render(<AddTransactionDialog open proposed={proposed} onClose={() => {}} />);
  await userEvent.type(screen.getByLabelText(/^Montant EUR/), "600");
  // The statement is later than the fee and would be taken to hold it, but the user says
  // otherwise. So the fee lowers a value typed after it: 10 600 − 600.
  await userEvent.click(screen.getByRole("radio", { name: "En plus" }));
  await userEvent.click(screen.getByRole("button", { name: "Ajouter" }));
  await screen.findByText(/Transaction ajoutée/);
  expect(shown().lines).toEqual([["Fonds euros", 10_000, 9000]]);
});

test("a new fund of 0 € can be paid into, and holds nothing yet", async () => {
  // Dated today, like the deposit, so the day alone would allow that the value holds it. A fund of
  // 0 € can't hold 500, and the payment has to be added without the user having to say so.
  const empty = { ...fund("Nouveau", 0), asOf: dayKey(new Date()) };
  portfolioStore.setState({ positions: [fund("Fonds euros", 10_000), empty] });
  await enterAmount("500", { type: "CASH_DEPOSIT" }, "Nouveau");
  expect(shown()).toEqual({
    lines: [
      ["Fonds euros", 10_000, 9000],
      ["Nouveau", 500, 500],
    ],
    cashEur: 0,
    paidInEur: 9500,
  });
});

// The fund's value is older than the contribution, so the fund grows by 290 in both cases. The
// answer concerns just the sum paid in, which was typed on the same day: 9500 stays, or becomes
// 9790.
test.each([
  { answer: "Déjà compris", paidInEur: 9500 },
  { answer: "En plus", paidInEur: 9790 },
])("a contribution of the day on which all of them were typed: $answer", async (given) => {
  portfolioStore.setState({ positions: [fund("Fonds euros", 10_000)] });
  await enterAmount("500", { type: "CASH_DEPOSIT", date: "2026-02-01" });
  await portfolioStore.getState().setAccountApportsNets("av", 9500);
  const [line = position()] = portfolioStore.getState().positions;
  const onSubmit = async (form: VersementForm) => {
    expect(await recordVersements([{ line, form }])).toEqual({ ok: true });
    return undefined;
  };
  const onClose = vi.fn();
  render(<VersementDialog open line={line} onSubmit={onSubmit} onClose={onClose} />);
  await userEvent.type(screen.getByLabelText(/^Montant investi/), "290");
  await userEvent.click(screen.getByRole("radio", { name: given.answer }));
  await userEvent.click(screen.getByRole("button", { name: "Enregistrer le versement" }));
  // The dialog closes after the contribution is recorded, so the stores are read from then on.
  await waitFor(() => expect(onClose).toHaveBeenCalled());
  const { paidInEur } = given;
  expect(shown()).toEqual({ lines: [["Fonds euros", 10_790, 9790]], cashEur: 0, paidInEur });
});

test("a contribution to a fund that was created today at 0 € isn't in it yet", async () => {
  const line = { ...fund("Nouveau", 0), asOf: dayKey(new Date()) };
  portfolioStore.setState({ positions: [line] });
  render(<VersementDialog open line={line} onSubmit={async () => undefined} onClose={() => {}} />);
  // Nothing is submitted here. What counts is the answer proposed at the start, because a user who
  // leaves it alone would otherwise lose the contribution.
  expect(screen.getByRole("radio", { name: "En plus" })).toBeChecked();
});

test.each(["CASH_DEPOSIT", "FEE"] as const)("%s of units needs their price", async (type) => {
  portfolioStore.setState({ positions: [fund("Immobilier", 110, 100)] });
  render(<AddTransactionDialog open proposed={{ accountId: "av", type }} onClose={() => {}} />);
  await userEvent.type(screen.getByLabelText(/^Montant EUR/), "550");
  // The units follow from amount and price, as 550 / 110 = 5. Without a price there is no number
  // of units to add or take, so the form can't be saved.
  await userEvent.clear(screen.getByLabelText(/^Prix unitaire/));
  expect(screen.getByRole("button", { name: "Ajouter" })).toBeDisabled();
});

test("an entry that a later statement holds stays in it when its day is put right", async () => {
  portfolioStore.setState({ positions: [fund("Fonds euros", 10_000)] });
  await portfolioStore.getState().setAccountApportsNets("av", 9000);
  const id = await enterMoney("CASH_DEPOSIT", fund("Fonds euros", 10_000), 1000, {
    date: "2026-03-05",
    isIncluded: false,
  });
  const [line = position()] = portfolioStore.getState().positions;
  // This later statement includes the payment, which from now on is part of the value.
  const statement = withSaid(line, { date: "2026-04-02", coursManuel: 11_200 });
  portfolioStore.setState({ positions: [statement] });
  const payment = currentHoldings().journal.find((entry) => entry.id === id);
  render(<AddTransactionDialog open editingTransaction={payment} onClose={() => {}} />);
  fireEvent.change(screen.getByLabelText(/^Date/), { target: { value: "2026-03-06" } });
  await userEvent.click(screen.getByRole("button", { name: "Enregistrer" }));
  await screen.findByText(/Transaction modifiée/);
  // Moving the payment by a day leaves it before the statement, so the value stays 11 200 and
  // doesn't become 12 200. The cost still has the payment in it: 9000 + 1000.
  expect(shown().lines).toEqual([["Fonds euros", 11_200, 10_000]]);
});
