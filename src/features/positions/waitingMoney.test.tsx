/*
 * Checks where the money from a sale inside a life insurance goes until a fund is bought with it.
 * The tests put typed positions into the store, enter journal entries or fill in the real dialogs,
 * and then read total, cash and contributions through shown, which derives them anew from the
 * stored state. The usual start is fund A at 10,000 €, of which SOLD turns 2,600 € into waiting
 * cash. The tests share the stores, so beforeEach has to reset them first.
 */
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { JournalEntry } from "../../core/journal/records";
import { transactionStore } from "../../core/journal/transactionStore";
import { deriveAccountsFromJournal } from "../../core/portfolio/accounts/derivedAccounts";
import { enteringInJournal, leavingJournal } from "../../core/portfolio/entering/enteringInJournal";
import { withoutJournalOf } from "../../core/portfolio/entering/purgedJournal";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import type { Position } from "../../core/portfolio/records";
import { changeTogether } from "../../core/storage/changeTogether";
import { deriveEffectivePositions } from "../../core/valuation/effectivePositions";
import { valuePosition } from "../../core/valuation/valuation";
import { account } from "../../testing/accounts";
import { setDay } from "../../testing/clock";
import { buy, cash, sell } from "../../testing/entries";
import { currentHoldings } from "../../testing/holdings";
import { position } from "../../testing/positions";
import { DialogHost } from "../../ui/dialogs/DialogHost";
import { AddTransactionDialog } from "../journal/dialog/AddTransactionDialog";
import { deletePosition } from "./deletePosition";
import { ManualSupportDialog } from "./ManualSupportDialog";

/* A life insurance of 10,000 €, between whose funds money moves and waits. */

vi.mock(import("../../core/market/marketData"), async (importOriginal) => ({
  ...(await importOriginal()),
  // No quote comes back, so the funds are valued at their typed prices.
  fetchQuotes: async () => ({ quotes: {}, fxRates: { EUR: 1, timestamp: "" }, timestamp: "" }),
  fetchTickerInfoBatch: async () => ({}),
}));

const { getState } = portfolioStore;

/**
 * Spreads a total in euros over the units, so cost and value start out equal: 4,000 € in 80 units
 * is 50 € each.
 */
const fund = (nom: string, eur: number, asOf: string, quantite = 1): Position =>
  position({
    ticker: `manual:${nom}`,
    nom,
    quantite,
    prixRevient: eur / quantite,
    coursManuel: eur / quantite,
    coursManuelDate: `${asOf}T00:00:00.000Z`,
    valorisationManuelle: true,
    compte: "PEA",
    compteId: "av",
    asOf,
  });

const of = (nom: string, day: string) => ({
  accountId: "av",
  date: `${day}T23:59:39.000Z`,
  ticker: `manual:${nom}`,
  instrumentName: nom,
});

const enter = async (...entries: JournalEntry[]) =>
  changeTogether(await enteringInJournal(entries));

function shown() {
  const holdings = currentHoldings();
  const [contract] = deriveAccountsFromJournal(holdings);
  const lines = deriveEffectivePositions(holdings).map((line) =>
    valuePosition(line, undefined, null),
  );
  // Cash is the starting value of the sum, so money that waits stays in the total: 7,400 € in A
  // and 2,600 € waiting still make 10,000 €.
  const cashEur = contract?.liquidites ?? 0;
  return {
    totalEur: lines.reduce((sum, line) => sum + line.valeurTotaleEUR, cashEur),
    cashEur,
    paidInEur: contract?.apportsNets,
  };
}

beforeEach(async () => {
  // Only Date is faked. Real timers must go on running, as waitFor and the find queries depend on
  // them.
  vi.useFakeTimers({ toFake: ["Date"] });
  setDay("2026-04-10");
  localStorage.clear();
  await transactionStore.getState().clearAll();
  portfolioStore.setState({
    hydrated: true,
    positions: [fund("A", 10_000, "2026-01-05")],
    accounts: [account("av", { type: "av", apportsNets: 10_000, apportsNetsAsOf: "2026-01-05" })],
  });
});
afterEach(() => vi.useRealTimers());

const SOLD = sell(0, 2600, of("A", "2026-04-05"));
const list = (line: Position) => getState().addSnapshot([{ given: line, line }]);

describe("a fund that a statement adds, or that was stored", () => {
  // After the sale A is worth 7,400 €. With B at 1,000 € the other 1,600 € go on waiting; at 3,000
  // € cash stops at 0 and the total grows by the 400 € that the sale didn't cover.
  test.each([
    ["is paid by money that waits", 2600, 10_000, 0],
    ["leaves what it doesn't cost", 1000, 10_000, 1600],
    ["was paid in as far as it costs more", 3000, 10_400, 0],
  ])("%s", async (_name, costEur, totalEur, cashEur) => {
    await enter(SOLD);
    await list(fund("B", costEur, "2026-04-10"));
    expect(shown()).toEqual({ totalEur, cashEur, paidInEur: 10_000 });
  });

  test("has paid for what was bought without any money", async () => {
    // Nothing is stored when C is bought, so no cash can pay its 1,000 €. Cash must end at 0, not
    // at -1,000 €.
    portfolioStore.setState({ positions: [] });
    await enter(buy(10, 1000, of("C", "2026-04-05")));
    await list(fund("A", 9000, "2026-04-10"));
    expect(shown()).toMatchObject({ totalEur: 10_000, cashEur: 0 });
  });
});

test.each([
  cash("INTEREST", 30, of("Euros", "2026-01-10")),
  cash("CASH_WITHDRAWAL", -30, of("Euros", "2026-01-10")),
  buy(0, 30, of("Euros", "2026-01-10")),
  sell(0, 30, of("Euros", "2026-01-10")),
])("what typed figures hold stays part of them when money moves: $type", async (entry) => {
  portfolioStore.setState({
    positions: [fund("Euros", 20_000, "2025-12-01"), fund("Units", 4000, "2025-12-01", 80)],
    accounts: [account("av", { type: "av" })],
  });
  // This sale is older than the typed figures of December 2025, which therefore contain it
  // already: its 2,000 € must not appear a second time as cash.
  await enter(sell(40, 2000, of("Units", "2025-06-10")));
  expect(shown()).toMatchObject({ totalEur: 24_000, cashEur: 0 });
  await enter(entry);
  // A purchase or sale only moves money inside the contract, while interest and withdrawals change
  // its total by their signed amount.
  const grownEur = entry.type === "BUY" || entry.type === "SELL" ? 0 : entry.amountEur;
  expect(shown().totalEur).toBe(24_000 + grownEur);
});

describe("whoever adds a fund while money waits", () => {
  // Fills in the dialog and returns once the fund is stored. By default the fund cost 2,600 €,
  // just what waits, and is worth 2,650 €, so a mix-up of cost and value would show.
  async function add({ units = 1, isPaidIn = false, day = "2026-04-10", value = 2650 }) {
    const target = { compte: "PEA", compteId: "av", accountCurrency: "EUR" } as const;
    render(
      <ManualSupportDialog open onAdd={getState().addPosition} onClose={() => {}} {...target} />,
    );
    const type = (label: RegExp, text: string) =>
      fireEvent.change(screen.getByLabelText(label), { target: { value: text } });
    type(/^Libellé/, "B");
    type(/^Quantité/, `${units}`);
    type(/^Valeur actuelle/, `${value / units}`);
    type(/^Prix de revient/, `${2600 / units}`);
    type(/^Date de valeur/, day);
    // The \s also matches the no-break spaces that French number formatting puts into amounts.
    expect(screen.getByText(/2\s600,00\s€ attendent sur ce contrat/)).toBeVisible();
    if (isPaidIn) {
      await userEvent.click(screen.getByRole("radio", { name: "Un nouveau versement" }));
    }
    await userEvent.click(screen.getByRole("button", { name: /^Ajouter/ }));
    await vi.waitFor(() => expect(getState().positions).toHaveLength(2));
    // Takes the dialog away, or one rendered later in the same test would share labels such as the
    // date with it.
    cleanup();
  }
  const told = () => currentHoldings().journal.filter(({ opening }) => !opening);

  // The sale comes before the fund's value date, on it, or even a day after it, and its money is
  // used each time: 7,400 € in A and 2,650 € in B make 10,050 €.
  test.each([
    { units: 1, sold: "2026-04-05" },
    { units: 1, sold: "2026-04-10" },
    { units: 1, sold: "2026-04-09", day: "2026-04-08" },
    { units: 26, sold: "2026-04-10" },
  ])("pays with it: $units, $sold, $day", async ({ sold, ...given }) => {
    await enter({ ...SOLD, date: `${sold}T23:59:39.000Z` });
    await add(given);
    expect(shown()).toEqual({ totalEur: 10_050, cashEur: 0, paidInEur: 10_000 });
    const purchase = told().find(({ type }) => type === "BUY");
    expect(purchase).toMatchObject({ amountEur: -2600 });
  });

  test("or says that it is new money: that is a payment in the journal", async () => {
    await enter(SOLD);
    await add({ isPaidIn: true });
    // New money leaves the waiting cash alone: 7,400 + 2,600 + 2,650 = 12,650 €. Once the payment
    // is removed, the purchase has to draw on that cash, which falls to 0.
    expect(shown()).toEqual({ totalEur: 12_650, cashEur: 2600, paidInEur: 12_600 });
    const payment = told().find(({ type }) => type === "CASH_DEPOSIT");
    await changeTogether(leavingJournal(payment?.id ?? ""));
    expect(shown()).toMatchObject({ cashEur: 0, paidInEur: 10_000 });
  });

  // Another date after the sale changes no figure. A purchase for 100 € less leaves 100 € waiting
  // and lowers the fund from 2,650 to 2,550 €, so the total holds.
  test.each([
    { corrected: /^Date/, text: "2026-04-12", shown: [10_050, 0, 2650] },
    { corrected: /^Date/, text: "2026-04-07", shown: [10_050, 0, 2650] },
    { corrected: /^Montant/, text: "2500", shown: [10_050, 100, 2550] },
  ])("and corrects the purchase: $text", async ({ corrected, text, shown: figures }) => {
    await enter(SOLD);
    await add({ day: "2026-04-10" });
    setDay("2026-04-20");
    const purchase = told().find(({ type }) => type === "BUY");
    render(<AddTransactionDialog open editingTransaction={purchase} onClose={() => {}} />);
    fireEvent.change(screen.getByLabelText(corrected), { target: { value: text } });
    await userEvent.click(screen.getByRole("button", { name: "Enregistrer" }));
    await screen.findByText(/Transaction modifiée/);
    const { totalEur, cashEur } = shown();
    const value = getState().positions[1]?.coursManuel;
    expect([totalEur, cashEur, value]).toEqual(figures);
  });

  test("and has the money back without it", async () => {
    await enter(SOLD);
    await add({});
    const [, line] = deriveEffectivePositions(currentHoldings());
    const navigate = vi.fn();
    // Not awaited yet: it can't finish before the dialog has been answered below.
    const deleting = deletePosition(line ?? position(), String, navigate);
    render(<DialogHost />);
    await userEvent.click(await screen.findByRole("button", { name: /transactions|journal/i }));
    await deleting;
    expect(navigate).toHaveBeenCalled();
    await changeTogether(leavingJournal(told().find(({ type }) => type === "BUY")?.id ?? ""));
    expect(shown()).toEqual({ totalEur: 10_000, cashEur: 2600, paidInEur: 10_000 });
  });

  test("whose contributions were typed since and hold the payment already", async () => {
    await enter(SOLD);
    await getState().setAccountApportsNets("av", 10_400);
    // The payment of 8 April is older than the 10,400 € typed on 10 April, so it must not be added
    // to them.
    await add({ day: "2026-04-08", isPaidIn: true });
    expect(shown().paidInEur).toBe(10_400);
  });

  test("keeps the fund with its cost when the journal is emptied", async () => {
    await enter(SOLD);
    await add({ isPaidIn: true });
    const { positions } = withoutJournalOf(
      new Set(["av"]),
      getState(),
      transactionStore.getState(),
    );
    // The sale goes with the journal, so A is back at 10,000 €, while B keeps its own value and
    // cost.
    expect(positions.map((line) => [line.coursManuel, line.prixRevient])).toEqual([
      [10_000, 10_000],
      [2650, 2600],
    ]);
  });
});
