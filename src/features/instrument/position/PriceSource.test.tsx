/*
 * Runs PriceSource through its dialog as a user would and then checks what the portfolio store
 * holds. Each test starts from the same fund, worth 10,000 on 2025-06-30 by the user's own
 * statement, with the dialog already open. The tests cover how value and day influence each other,
 * values older than the known one, payments made since, and a day in the future.
 */
import { cleanup, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { beforeEach, expect, test } from "vitest";
import { dayKey } from "../../../core/format/calendar";
import { withSaid } from "../../../core/portfolio/lines/saidOfLine";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { valuedPosition } from "../../../testing/positions";
import { PriceSource } from "./PriceSource";

/**
 * Built with the same dayKey as the component uses for its own default day, so the two can be
 * compared as text.
 */
const TODAY = dayKey(new Date());
const fund = valuedPosition({
  id: "fund",
  ticker: "manual:euros",
  quantite: 1,
  prixRevient: 10_000,
  valorisationManuelle: true,
  coursManuel: 10_000,
  coursManuelDate: "2025-06-30T00:00:00.000Z",
  asOf: "2025-06-30",
});

const value = () => screen.getByLabelText(/Valeur actuelle/);
const day = () => screen.getByLabelText("Date de la valeur");
/**
 * Reads the store on each call, so it gives the position as it is after a save and not a copy from
 * before.
 */
const stored = () => portfolioStore.getState().positions[0];

async function type(field: HTMLElement, text: string): Promise<void> {
  // `type` of user-event adds to what a field contains, so the old value has to go first.
  await userEvent.clear(field);
  await userEvent.type(field, text);
}
const save = () => userEvent.click(screen.getByRole("button", { name: "Enregistrer" }));

// Fills the store and renders with the same `fund` object, then presses the button that opens the
// dialog.
beforeEach(async () => {
  localStorage.clear();
  portfolioStore.setState({ hydrated: true, positions: [fund], accounts: [] });
  render(<PriceSource line={fund} hasMarket={false} canChange />);
  await userEvent.click(screen.getByTestId("metal-fix-manual"));
});

// 11,500 differs from the proposal, so the day jumps to today; going back to 10,000 restores the
// old day. Once a day has been picked by hand, typing 10,400 no longer moves it.
test("a new value is of today, unless the user picks a day", async () => {
  expect(day()).toHaveValue("2025-06-30");
  await type(value(), "11500");
  expect(day()).toHaveValue(TODAY);
  await type(value(), "10000");
  expect(day()).toHaveValue("2025-06-30");
  await type(day(), "2025-12-31");
  await type(value(), "10400");
  expect(day()).toHaveValue("2025-12-31");
  await save();
  expect(stored()).toMatchObject({
    coursManuel: 10_400,
    coursManuelDate: "2025-12-31T00:00:00.000Z",
  });
});

test("a value of before the one that is known changes nothing today, and the dialog says so", async () => {
  expect(screen.queryByText(/Une valeur plus récente/)).toBeNull();
  await type(value(), "9500");
  await type(day(), "2024-12-31");
  expect(screen.getByText(/Une valeur plus récente/)).toBeVisible();
  await save();
  expect(stored()).toMatchObject({ coursManuel: 10_000 });
});

// Here 180 was paid in on 2025-07-05. A value of 10,100 dated the day before doesn't contain it,
// so 10,280 is shown and stored; dated today, the same value already includes the payment.
test("the value of an older statement says what was paid in since", async () => {
  // The setup has rendered the plain fund, and its elements must go or the queries would find two
  // of each.
  cleanup();
  const paidInto = valuedPosition(withSaid(fund, { date: "2025-07-05", montant: 180 }));
  portfolioStore.setState({ positions: [paidInto] });
  render(<PriceSource line={paidInto} hasMarket={false} canChange />);
  await userEvent.click(screen.getByTestId("metal-fix-manual"));
  expect(screen.queryByText(/s'y ajoutent/)).toBeNull();
  await type(value(), "10100");
  expect(screen.queryByText(/s'y ajoutent/)).toBeNull(); // of today
  await type(day(), "2025-07-04");
  expect(screen.getByText(/s'y ajoutent/)).toHaveTextContent("10 280,00 €");
  await save();
  expect(stored()).toMatchObject({ coursManuel: 10_280 });
});

// The error stays in the dialog, and `toBe` checks that the store still holds the very same
// object, so nothing was written.
test("a day that is still to come is refused", async () => {
  await type(day(), "2999-01-01");
  await save();
  expect(screen.getByRole("alert")).toHaveTextContent("pas encore passée");
  expect(stored()).toBe(fund);
});
