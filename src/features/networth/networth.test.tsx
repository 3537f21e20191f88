/*
 * Plays the opening of accounts, the editing of assets, transfers between items and the
 * description of loans through the rendered dialogs, against the application's own stores. Each
 * test starts from one PEA, two holders and no wealth items or loans, then looks at what the
 * stores have kept as well as at what the screen says. The clock and the storage are replaced only
 * in the tests that are about a change of day or a failed save.
 */
import { act, cleanup, fireEvent, render, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { MemoryRouter, useLocation } from "react-router";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { Account, AccountType } from "../../core/accounts/records";
import { currentMonth, dayKey } from "../../core/format/calendar";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { storage } from "../../core/storage/storage";
import { liabilitiesStore } from "../../core/wealth/liabilitiesStore";
import type { WealthItem } from "../../core/wealth/records";
import { wealthStore } from "../../core/wealth/wealthStore";
import { DialogHost } from "../../ui/dialogs/DialogHost";
import { CreateAccountDialog } from "../accounts/dialogs/CreateAccountDialog";
import { reconciliationStore } from "../reconciliation/reconciliationStore";
import { removeEntry } from "../reconciliation/removals";
import { AssetDialog } from "./AssetDialog";
import { CreditDialog } from "./CreditDialog";
import { moveMoney } from "./moveMoney";
import { NetWorthSection } from "./NetWorthSection";
import { TransferBetweenItemsDialog } from "./TransferBetweenItemsDialog";

const createdAt = "2025-01-01T00:00:00.000Z";
/**
 * Belongs to "moi", which is what bars that holder from a second PEA in the tests below, while
 * "lea" can still open one.
 */
const pea: Account = {
  id: "pea-default",
  type: "pea",
  label: "PEA",
  currency: "EUR",
  liquidites: 0,
  apportsNets: 0,
  createdAt,
  ownerId: "moi",
};

// The stores outlive a test, so accounts, items and loans added by one would be found by the next.
// The two clearings are awaited so that no test begins before they are done.
beforeEach(async () => {
  localStorage.clear();
  portfolioStore.setState({
    hydrated: true,
    accounts: [pea],
    positions: [],
    titulaires: [
      { id: "moi", nom: "Moi", createdAt },
      { id: "lea", nom: "Léa", createdAt },
    ],
    activeTitulaireId: "all",
  });
  await wealthStore.getState().clearAll();
  await liabilitiesStore.getState().clearAll();
});

// Puts back console.error and storage.change where a test has spied on them.
afterEach(() => vi.restoreAllMocks());

/**
 * MemoryRouter keeps its path to itself and leaves the browser's address alone, so the path is
 * written into the page for the tests to read.
 */
function Address() {
  return <output data-testid="address">{useLocation().pathname}</output>;
}

/**
 * Both callbacks are spies that close nothing: the dialog stays rendered after onClose, and a test
 * asks the spy whether it was called.
 */
function openCreation(proposedType?: AccountType) {
  const onClose = vi.fn();
  const onCreated = vi.fn();
  render(
    <MemoryRouter>
      <CreateAccountDialog
        open
        proposedType={proposedType}
        onClose={onClose}
        onCreated={onCreated}
      />
      <DialogHost />
      <Address />
    </MemoryRouter>,
  );
  return { user: userEvent.setup(), onClose, onCreated };
}

/**
 * These three are functions, not values, so that each use looks at the page as it is then; a
 * button found before a render may no longer be the one shown.
 */
const choice = (name: string) => screen.getByRole("radio", { name });
const submit = () => screen.getByRole("button", { name: "Ouvrir le compte" });
const address = () => screen.getByTestId("address").textContent;

describe("opening an account", () => {
  test("the kind that a file tells is chosen, unless the holder has one already", () => {
    openCreation("av");
    expect(choice("Assurance-Vie")).toBeChecked();
    // Without this the first dialog would still be in the page, and getByRole would throw on
    // finding two radios of the same name.
    cleanup();
    openCreation("pea");
    expect(choice("PEA")).not.toBeChecked();
  });

  test("a second PEA is offered to another holder only", async () => {
    const { user, onCreated } = openCreation();
    expect(choice("PEA")).toBeDisabled();
    await user.selectOptions(screen.getByTestId("owner-select"), "lea");
    await user.click(choice("PEA"));
    expect(screen.queryByTestId("create-account-currency")).toBeNull(); // EUR by law
    // The PEA was chosen while it was allowed. Going back to the holder who has one must block the
    // form, not just the radio.
    await user.selectOptions(screen.getByTestId("owner-select"), "moi");
    expect(submit()).toBeDisabled();
    await user.selectOptions(screen.getByTestId("owner-select"), "lea");
    // Enter in the text field sends the form, without a click on the button.
    await user.type(screen.getByTestId("create-account-broker"), "Linxea{Enter}");
    await waitFor(() => expect(onCreated).toHaveBeenCalled());
    // The new account is the last of the list, and the id handed to onCreated must be the one it
    // is stored under.
    expect(portfolioStore.getState().accounts.at(-1)).toMatchObject({
      id: onCreated.mock.calls[0]?.[0],
      type: "pea",
      label: "PEA",
      broker: "Linxea",
      ownerId: "lea",
    });
  });

  // The same text gives two results: a current account can be overdrawn and keeps -150.5, while a
  // property has no value below zero and is kept at 0. The first kind then leads to a page of its
  // own below /comptes-courants, the second to the list of accounts.
  test.each([
    { kind: "Compte courant", value: -150.5, leadsTo: /^\/comptes-courants\/.+/ },
    { kind: "Bien immobilier", value: 0, leadsTo: /^\/comptes$/ },
  ])("$kind: a balance of -150,50 is kept as $value", async ({ kind, value, leadsTo }) => {
    const { user, onClose } = openCreation();
    await user.click(choice(kind));
    await user.type(screen.getByTestId("create-account-balance"), "-150,50");
    await user.click(submit());
    await waitFor(() => expect(address()).toMatch(leadsTo));
    expect(onClose).toHaveBeenCalled();
    // An array in toMatchObject must also match in length, so this proves that a single item was
    // created.
    expect(wealthStore.getState().items).toMatchObject([{ value }]);
  });

  test("a balance that can't be read, or not be kept, leaves the dialog as it is", async () => {
    // Keeps the failure that is provoked below from filling the test's output.
    vi.spyOn(console, "error").mockImplementation(() => {});
    const { user, onClose } = openCreation();
    await user.click(choice("Livret / épargne"));
    const balance = screen.getByTestId("create-account-balance");
    await user.type(balance, "12 euros");
    expect(submit()).toBeDisabled();

    await user.clear(balance);
    await user.type(balance, "1 234,56");
    // Only the next write fails. The second click on the same button can then succeed with the
    // text that is still in the field.
    vi.spyOn(storage, "change").mockRejectedValueOnce(new Error("disque plein"));
    await user.click(submit());
    const alert = await screen.findByRole("dialog", { name: "Enregistrement impossible" });
    expect(alert).toHaveTextContent("disque plein");
    // A write that failed must not leave the item in memory either, or the second attempt would
    // make two of them.
    expect(wealthStore.getState().items).toEqual([]);
    await user.click(within(alert).getAllByRole("button").at(-1) as HTMLElement);
    await user.click(submit());
    // Once in all: the failed attempt must not have closed the dialog and lost what was typed.
    await waitFor(() => expect(onClose).toHaveBeenCalledOnce());
    // The space groups thousands and the comma marks decimals, so "1 234,56" is read as 1234.56.
    expect(wealthStore.getState().items).toMatchObject([{ value: 1234.56 }]);
  });

  test("a loan is described in the next step, for the chosen holder", async () => {
    const { user, onClose } = openCreation();
    await user.selectOptions(screen.getByTestId("owner-select"), "lea");
    await user.click(choice("Crédit / prêt"));
    await user.click(screen.getByRole("button", { name: "Continuer" }));
    const loan = await screen.findByRole("dialog", { name: "Ajouter un crédit" });
    expect(loan).toHaveTextContent("948,42 €");
    const principal = within(loan).getByRole("textbox", { name: "Montant emprunté" });
    await user.clear(principal);
    await user.type(principal, "1 200 000");
    expect(principal).toHaveValue("1000000"); // the most that can be kept, and not behind his back
    await user.clear(principal);
    await user.type(principal, "100 000");
    // Half of the 948,42 € shown at first: with the rate and the term unchanged, a loan's payment
    // is in proportion to the amount borrowed.
    expect(loan).toHaveTextContent("474,21 €");
    await user.click(within(loan).getByRole("button", { name: "Enregistrer" }));
    await waitFor(() => expect(onClose).toHaveBeenCalled());
    // The holder was chosen in the first dialog and has to be carried over to the second. The term
    // was never touched, so 300 is what the form proposes.
    expect(liabilitiesStore.getState().liabilities).toMatchObject([
      { principal: 100_000, termMonths: 300, ownerId: "lea" },
    ]);
  });
});

// The value becomes 75 behind the open dialog, which was rendered with -20 or 20. A save that
// wrote the whole form back would undo that change, so only the field that was edited may be
// stored.
test.each([
  { category: "checking", value: -20 },
  { category: "real_estate", value: 20 },
] as const)("renaming an item ($category) leaves its value alone", async (kind) => {
  const user = userEvent.setup();
  const item = await wealthStore
    .getState()
    .addWealthItem({ label: "Joint", devise: "EUR", ...kind });
  const onClose = vi.fn();
  render(<AssetDialog existing={item as WealthItem} onClose={onClose} />);
  // Another window changes it while the dialog is open.
  await wealthStore.getState().updateWealthItem(item.id, { value: 75 });
  const label = screen.getByRole("textbox", { name: "Libellé" });
  await user.clear(label);
  await user.type(label, "Compte joint{Enter}");
  await waitFor(() => expect(onClose).toHaveBeenCalled());
  expect(wealthStore.getState().items).toMatchObject([{ label: "Compte joint", value: 75 }]);
});

test("the months of an account can't start in a year to come", async () => {
  const item = await wealthStore
    .getState()
    .addWealthItem({ label: "Joint", category: "checking", value: 0, devise: "EUR" });
  render(<AssetDialog existing={item} onClose={() => {}} />);
  const start = screen.getByLabelText(/Début du suivi/);
  // The event sets the whole year and month at once, where typing would pass through unfinished
  // values. The clock is the real one, so 2062 has to lie ahead of the current year, and the 2026
  // used below must not.
  fireEvent.change(start, { target: { value: "2062-01" } });
  expect(start).toBeInvalid();
  expect(screen.getByRole("button", { name: "Enregistrer" })).toBeDisabled();
  fireEvent.change(start, { target: { value: "2026-01" } });
  expect(screen.getByRole("button", { name: "Enregistrer" })).toBeEnabled();
});

// Sums of decimals leave traces such as 13500.300000000001, which must be shown as 13500,3. The
// other way round, 22 949,90 is a hair more than the stored 22949.899999999998; compared as they
// are, the full amount would seem to exceed what is there.
test("what earlier transfers have left is shown, and can all be moved, to the cent", async () => {
  const user = userEvent.setup();
  const { addWealthItem } = wealthStore.getState();
  const asset = { category: "other", devise: "EUR" } as const;
  const car = await addWealthItem({ ...asset, label: "Voiture", value: 13_500.300000000001 });
  const safe = await addWealthItem({ ...asset, label: "Coffre", value: 22_949.899999999998 });

  const dialog = render(<AssetDialog existing={car} onClose={() => {}} />);
  expect(screen.getByRole("textbox", { name: "Valeur actuelle" })).toHaveValue("13500,3");
  dialog.unmount();

  // No source is picked in the dialog: the money leaves the first item of the list, here the safe.
  // It must end at exactly 0, with no remainder from the rounding.
  render(<TransferBetweenItemsDialog items={[safe, car]} onClose={() => {}} />);
  await user.type(screen.getByRole("textbox", { name: "Montant" }), "22 949,90{Enter}");
  await waitFor(() => expect(wealthStore.getState().getWealthItem(safe.id)?.value).toBe(0));
});

// Both accounts start at 500. Moving 200 gives 300 and 700, lowering the transfer to 150 gives 350
// and 650, and deleting it on both sides brings back 500 and 500.
test.each(["savings", "other"] as const)(
  "a transfer to %s changes on both sides, and is deleted on both if one wants",
  async (category) => {
    const user = userEvent.setup();
    const { addWealthItem, getWealthItem } = wealthStore.getState();
    const account = { devise: "EUR", value: 500 } as const;
    const joint = await addWealthItem({ ...account, label: "Joint", category: "checking" });
    const savings = await addWealthItem({ ...account, label: "Livret A", category });
    await moveMoney(joint, savings, 200);
    const values = () => [joint, savings].map(({ id }) => getWealthItem(id)?.value);
    expect(values()).toEqual([300, 700]);

    render(<DialogHost />);
    const month = currentMonth();
    const [entry] = reconciliationStore.getState().getMonth(joint.id, month)?.entries ?? [];
    if (!entry) throw new Error("no transfer");
    expect(entry.date).toBe(dayKey(new Date()));
    // On the side the money leaves, the amount is negative. Going from -200 to -150 returns 50 to
    // the joint account and takes 50 from the other.
    await reconciliationStore.getState().updateEntry(joint.id, month, entry.id, { amount: -150 });
    expect(values()).toEqual([350, 650]);
    // Not awaited yet, since the removal waits for an answer in the dialog that the next lines
    // give; awaiting it here would block the test. The entry was read before its update and still
    // says -200, hence the new amount.
    const removed = removeEntry(joint.id, month, { ...entry, amount: -150 });
    // Ticking this box extends the deletion to the other account; the test relies on it to see
    // both values return to 500.
    await user.click(await screen.findByRole("checkbox", { name: /sur « Livret A »/ }));
    await user.click(screen.getByRole("button", { name: "Supprimer" }));
    await removed;
    expect(values()).toEqual([500, 500]);
  },
);

// At a rate of 0, 1200 over 12 months is 100 a month. Two seconds before 5 February nothing has
// been paid yet, so 1200 is owed; three seconds later the first payment has fallen due and 1100
// remains. The loan's start on 5 January is therefore not a payment day.
test("what is left of a loan follows the day, on a page that stays open overnight", async () => {
  await liabilitiesStore.getState().addLiability({
    type: "consumer",
    label: "Voiture",
    principal: 1200,
    annualRatePct: 0,
    termMonths: 12,
    startDate: "2026-01-05",
    dayOfMonth: 5,
    devise: "EUR",
  });
  // The clock is replaced only after the loan has been added, so that the store's own work runs on
  // real timers.
  vi.useFakeTimers({ now: new Date(2026, 1, 4, 23, 59, 58) });
  render(<NetWorthSection financialAssetsEur={0} />, { wrapper: MemoryRouter });
  const worth = screen.getByTestId("net-worth-value");
  expect(worth).toHaveTextContent("-1 200,00");
  // Inside act, so that React has rendered what the timers changed before the next line reads it.
  await act(() => vi.advanceTimersByTimeAsync(3000));
  expect(worth).toHaveTextContent("-1 100,00");
  // Restoring the mocks after each test doesn't bring back the real clock, so it is done here.
  vi.useRealTimers();
});

test("a loan has any number of payments, and the form says which months it leaves alone", async () => {
  await wealthStore
    .getState()
    .addWealthItem({ label: "Joint", category: "checking", value: 0, devise: "EUR" });
  const [joint] = wealthStore.getState().items;
  // The account's months begin in December 2026. A loan that starts on 12 December touches none
  // before that and brings no notice; one that starts in October does, and the notice names
  // December.
  render(
    <CreditDialog onClose={vi.fn()} defaultDebitedFromAccountId={joint?.id} firstMonth="2026-12" />,
  );
  const user = userEvent.setup();
  const start = screen.getByLabelText("Date de début");
  fireEvent.change(start, { target: { value: "2026-12-12" } });
  expect(screen.queryByText(/Le pointage d'avant/)).toBeNull();
  fireEvent.change(start, { target: { value: "2026-10-12" } });
  expect(screen.getByText(/Le pointage d'avant décembre 2026/)).toBeVisible();
  const count = screen.getByLabelText("Nombre de mensualités");
  await user.clear(count);
  // 18 isn't a whole number of years, which shows that the term is counted in payments.
  await user.type(count, "18");
  await user.click(screen.getByRole("button", { name: "Enregistrer" }));
  await waitFor(() =>
    expect(liabilitiesStore.getState().liabilities).toMatchObject([{ termMonths: 18 }]),
  );
});

// The hint about the remaining capital is absent while the terms are those of the stored loan, and
// appears once the rate differs, here 2 instead of 3.
test("who changes a loan's terms is told what to enter when they are new ones", async () => {
  const existing = await liabilitiesStore.getState().addLiability({
    type: "mortgage",
    label: "Maison",
    principal: 200_000,
    annualRatePct: 3,
    termMonths: 240,
    startDate: "2020-01-05",
    dayOfMonth: 5,
    devise: "EUR",
  });
  render(<CreditDialog existing={existing} onClose={vi.fn()} />);
  expect(screen.queryByText(/capital restant dû/)).toBeNull();
  const user = userEvent.setup();
  const rate = screen.getByRole("textbox", { name: /Taux annuel/ });
  await user.clear(rate);
  await user.type(rate, "2");
  expect(screen.getByText(/capital restant dû, le nombre de mensualités restantes/)).toBeVisible();
});
