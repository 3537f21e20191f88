/*
 * Tests the reconciliation page together with its stores, on one checking account of 100 and an
 * interest-free loan that takes 80 from it each month. The stores are filled afresh before each
 * test, and the page is opened through a memory router. Tests click and type as a user does, or
 * call the stores directly, then check the stores and the screen. The expected balances follow
 * from those two figures.
 */
import { fireEvent, render, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { MemoryRouter, Route, Routes, useLocation } from "react-router";
import { beforeEach, expect, test, vi } from "vitest";
import { addMonths, currentMonth } from "../../core/format/calendar";
import { setFormatLocaleOverride } from "../../core/format/locale";
import { liabilitiesStore } from "../../core/wealth/liabilitiesStore";
import { wealthStore } from "../../core/wealth/wealthStore";
import { DialogHost } from "../../ui/dialogs/DialogHost";
import { keepMonthsOpen } from "./dueMonths";
import { ReconcilePage } from "./ReconcilePage";
import { reconciliationStore } from "./reconciliationStore";

/**
 * Read once, when the module loads. The shared fixtures are dated from it, so they fit whatever
 * month the tests run in.
 */
const now = currentMonth();
/**
 * Noon UTC is still the first of the month in time zones up to almost twelve hours either side.
 */
const createdAt = `${now}-01T12:00:00.000Z`;
const account = {
  id: "a",
  label: "Compte joint",
  category: "checking",
  devise: "EUR",
  value: 100,
  createdAt,
  updatedAt: createdAt,
};
/**
 * 960 over 12 months at 0 % makes a payment of 80, due on the 5th. debitedFromAccountId ties it to
 * the account above, which is why the payment shows up among that account's entries.
 */
const loan = {
  id: "l",
  label: "Voiture",
  type: "auto",
  principal: 960,
  annualRatePct: 0,
  termMonths: 12,
  startDate: `${now}-05`,
  dayOfMonth: 5,
  devise: "EUR",
  createdAt,
  debitedFromAccountId: "a",
};

// The stores live as long as the module, so without this a test would start from the records the
// one before it left.
beforeEach(async () => {
  localStorage.clear();
  await wealthStore.getState().replaceAll([account]);
  await liabilitiesStore.getState().replaceAll([loan]);
  await reconciliationStore.getState().clearAll();
});

/**
 * Stands outside Routes, so the path can still be read once the page itself has gone.
 */
function Address() {
  return <output data-testid="address">{useLocation().pathname}</output>;
}

/**
 * Records a test wants in place from the start must be stored before this call. It resolves when
 * the list of entries is on screen, so the tests don't have to wait for the first month to open.
 */
async function openPage() {
  render(
    <MemoryRouter initialEntries={["/comptes-courants/a"]}>
      <Routes>
        <Route path="/comptes-courants/:id" element={<ReconcilePage />} />
        <Route path="*" element={null} />
      </Routes>
      <DialogHost />
      <Address />
    </MemoryRouter>,
  );
  await screen.findByTestId("recon-entries-list");
  return userEvent.setup();
}

/**
 * Asks for the state on each call, because a state kept from before an action would be out of
 * date.
 */
const store = () => reconciliationStore.getState();
const value = () => wealthStore.getState().getWealthItem("a")?.value;
const confirm = () => screen.findByTestId("confirm-dialog-confirm");

test("a deleted account takes its months along and leaves its loan, debited from nowhere", async () => {
  const user = await openPage();
  await user.click(screen.getByRole("button", { name: "Gérer ce compte" }));
  await user.click(await screen.findByRole("menuitem", { name: "Supprimer" }));
  expect(await screen.findByText(/1 prêt rattaché perdra son lien/)).toBeVisible();
  await user.click(await confirm());
  await waitFor(() => expect(screen.getByTestId("address")).toHaveTextContent("/synthese"));
  // What the page still asked for while it closed doesn't bring a month back.
  await store().ensureMonth("a", now);
  expect(store().months).toEqual([]);
  expect(wealthStore.getState().items).toEqual([]);
  expect(liabilitiesStore.getState().liabilities).toMatchObject([{ id: "l" }]);
  // The key itself must be gone: a link merely set to undefined would fail here.
  expect(liabilitiesStore.getState().getLiability("l")).not.toHaveProperty("debitedFromAccountId");
});

test("a balance is read as people write it, and marked when it is none", async () => {
  const user = await openPage();
  const opening = screen.getByTestId("recon-opening");
  await user.clear(opening);
  await user.type(opening, "12x{Enter}");
  await user.tab();
  expect(opening).toBeInvalid();
  // The unreadable text changed nothing: the balance is still 100 - 80.
  expect(value()).toBe(20);
  await user.clear(opening);
  await user.type(opening, "1 234,56");
  expect(screen.getByTestId("recon-opening-unsaved")).toBeVisible();
  await user.click(screen.getByTestId("recon-opening-validate"));
  // 1,234.56 less the loan's 80. The balance moves once the opening is validated; until then it is
  // marked as unsaved.
  await waitFor(() => expect(value()).toBe(1154.56));
  expect(opening).toHaveValue("1234,56");
});

// "07" must come out as the number 7, and 28 is the last day that every month has.
test.each(["07", "28"])(
  "a payment of the %sth that comes back does so on that day",
  async (day) => {
    const user = await openPage();
    await user.click(screen.getByTestId("recon-add-open"));
    await user.type(screen.getByTestId("recon-entry-label"), "Salaire");
    await user.type(screen.getByTestId("recon-entry-amount"), "2200");
    fireEvent.change(screen.getByTestId("recon-entry-date"), {
      target: { value: `${now}-${day}` },
    });
    await user.click(screen.getByTestId("recon-recurring-toggle"));
    await user.click(within(screen.getByRole("dialog")).getByRole("button", { name: "Ajouter" }));
    await waitFor(() => expect(store().templates).toMatchObject([{ dayOfMonth: Number(day) }]));
  },
);

test("a month is locked at once when all is settled, and then takes recurring entries only", async () => {
  const user = await openPage();
  // The loan's payment isn't ticked yet, so locking asks first. Cancelling leaves the month open
  // for the steps below.
  await user.click(screen.getByTestId("recon-lock-toggle"));
  expect(await screen.findByText(/1 écriture non pointée\./)).toBeVisible();
  await user.click(screen.getByTestId("confirm-dialog-cancel"));

  await user.click(screen.getByRole("button", { name: /Voiture/, pressed: false }));
  // 100 - 80 = 20 equals the ticked balance, so the month is reconciled and the next click locks
  // it without a question.
  await user.type(screen.getByTestId("recon-real-balance"), "20{Enter}");
  expect(await screen.findByTestId("recon-reconciled")).toBeVisible();
  await user.click(screen.getByTestId("recon-lock-toggle"));
  expect(await screen.findByText("Mois verrouillé : lecture seule")).toBeVisible();
  expect(screen.queryByRole("button", { name: /Voiture/, pressed: true })).toBeNull();

  await user.click(screen.getByTestId("recon-add-recurring"));
  const dialog = within(await screen.findByRole("dialog"));
  // A locked month takes no single entry, so the dialog offers no choice between the two kinds.
  expect(dialog.queryByTestId("recon-recurring-toggle")).toBeNull();
  await user.type(dialog.getByTestId("recon-entry-label"), "Loyer");
  await user.click(dialog.getByRole("button", { name: "Ajouter" }));
  expect(dialog.getByTestId("recon-entry-amount")).toBeInvalid();
  await user.type(dialog.getByTestId("recon-entry-amount"), "800");
  await user.click(dialog.getByRole("button", { name: "Ajouter" }));
  // The amount was typed without a sign and is stored as money going out.
  await waitFor(() => expect(store().templates).toMatchObject([{ label: "Loyer", amount: -800 }]));
  // Still the loan's payment alone: the new recurring entry doesn't reach into the locked month.
  expect(store().getMonth("a", now)?.entries).toHaveLength(1);
});

test("a loan that is paid off ends, and what it has cost is paid", async () => {
  const before = addMonths(now, -1);
  // Account and loan both start a month earlier, so there are two payments: one in a past month,
  // one in the current one.
  await wealthStore.getState().updateWealthItem("a", { reconcileStartMonth: before });
  await liabilitiesStore.getState().replaceAll([{ ...loan, startDate: `${before}-05` }]);
  const user = await openPage();
  await store().ensureMonth("a", before);
  await store().setOpeningBalance("a", before, 500);
  // 500 - 80 - 80 = 340.
  expect(value()).toBe(340);
  await user.click(screen.getAllByRole("button", { name: "Actions : Voiture" })[0] as HTMLElement);
  await user.click(await screen.findByTestId("recon-delete-loan"));
  await user.click(await screen.findByRole("checkbox", { name: /^Garder ses écritures d'avant/ }));
  await user.click(await confirm());
  // 340 + 80 = 420: this month's payment went with the loan, while last month's was kept.
  await waitFor(() => expect(value()).toBe(420));

  // What it leaves behind is the user's own: it can be changed, and goes alone.
  await user.click(screen.getByRole("button", { name: "Mois précédent" }));
  await user.click(await screen.findByRole("button", { name: "Actions : Voiture" }));
  await user.click(await screen.findByTestId("recon-delete"));
  await user.click(await confirm());
  // With the kept payment deleted as well, the balance is back at the opening 500.
  await waitFor(() => expect(value()).toBe(500));
});

test("days are written as the user has chosen", async () => {
  setFormatLocaleOverride("en-US");
  await openPage();
  // In en-US the month comes before the day. slice(5) takes "07" out of "2026-07", for instance,
  // which gives "07/05".
  expect(screen.getByText(new RegExp(`^${now.slice(5)}/05 · `))).toBeVisible();
  // The override outlives the test, so it has to be set back for the ones that follow.
  setFormatLocaleOverride(null);
});

test("months follow when the account's start is moved", async () => {
  const before = addMonths(now, -1);
  const startAt = (reconcileStartMonth: string) =>
    wealthStore.getState().updateWealthItem("a", { reconcileStartMonth });
  await startAt(before);
  await store().ensureMonth("a", before);
  await store().addManualEntry("a", before, { label: "Courses", amount: -30 });
  await startAt(now);
  await openPage();
  await store().setOpeningBalance("a", now, 500);
  // 500 - 80 = 420: with the start moved to this month, the -30 of the month before no longer
  // counts.
  expect(value()).toBe(420);
  const stop = keepMonthsOpen();
  await startAt(before);
  // The earlier month is back in the chain, and its opening of 100 replaces the 500: 100 - 30 - 80
  // = -10.
  await waitFor(() => expect(value()).toBe(-10));
  stop();
  // The month on screen is no longer the account's first, so it has no opening balance to type.
  expect(screen.queryByTestId("recon-opening")).toBeNull();
});

test("the next month opens at midnight, on whatever page one is", async () => {
  // Two seconds before the end of January, local time; months count from 0 in this constructor. No
  // page is rendered, so the balance can change through keepMonthsOpen alone.
  vi.useFakeTimers({ now: new Date(2026, 0, 31, 23, 59, 58) });
  await wealthStore.getState().replaceAll([{ ...account, createdAt: "2026-01-01" }]);
  await liabilitiesStore.getState().replaceAll([{ ...loan, startDate: "2026-01-05" }]);
  const stop = keepMonthsOpen();
  await vi.advanceTimersByTimeAsync(1000);
  // At 23:59:59 only January's payment has been taken: 100 - 80.
  expect(value()).toBe(20);
  await vi.advanceTimersByTimeAsync(2000);
  // One second into February the second payment is in: 20 - 80 = -60.
  expect(value()).toBe(-60);
  stop();
  vi.useRealTimers();
});
