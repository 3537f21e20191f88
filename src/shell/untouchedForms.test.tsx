/*
 * Opens each editing form on a record that is already stored, presses save without touching a
 * field, and checks that the stores hold the same data as before. Before each case the stores are
 * filled with the fixtures; each row of the table then opens one form on one of them, and the same
 * snapshot function is read before the form appears and after it has closed. Several fixtures
 * leave a value out or carry an unusual one, so that a form that stores a default or a rounded
 * figure shows up as a difference.
 */
import { render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import type { ReactElement } from "react";
import { beforeEach, expect, test, vi } from "vitest";
import type { ScheduledContribution } from "../core/accounts/records";
import { transactionStore } from "../core/journal/transactionStore";
import { currentEntries } from "../core/portfolio/journal";
import { portfolioStore } from "../core/portfolio/portfolioStore";
import { liabilitiesStore } from "../core/wealth/liabilitiesStore";
import type { Liability, WealthItem } from "../core/wealth/records";
import { wealthStore } from "../core/wealth/wealthStore";
import { RenameAccountDialog } from "../features/accounts/dialogs/RenameAccountDialog";
import { ProgrammeVersementDialog } from "../features/contributions/ProgrammeVersementDialog";
import { AddTransactionDialog } from "../features/journal/dialog/AddTransactionDialog";
import { AssetDialog } from "../features/networth/AssetDialog";
import { CreditDialog } from "../features/networth/CreditDialog";
import { ReconcileEntryEditor } from "../features/reconciliation/entry/ReconcileEntryEditor";
import { reconciliationStore } from "../features/reconciliation/reconciliationStore";
import type { ReconciliationEntry, RecurringTemplate } from "../features/reconciliation/records";
import { RecurringTemplateEditor } from "../features/reconciliation/recurring/RecurringTemplateEditor";
import { account } from "../testing/accounts";
import { buy } from "../testing/entries";
import { position } from "../testing/positions";

/*
 * Whoever opens a form and saves it as it is has said nothing, also where the form fills in what was
 * never told: the day of an entry, the month that a rhythm counts from.
 */

vi.mock(import("../core/market/marketData"), async (importOriginal) => ({
  ...(await importOriginal()),
  // No price comes back, only the euro's own rate of 1, so a form that asks for quotes needs no
  // network and gets no figure it could store.
  fetchQuotes: async () => ({ quotes: {}, fxRates: { EUR: 1, timestamp: "" }, timestamp: "" }),
}));

const createdAt = "2026-01-05T12:00:00.000Z";
const programme: ScheduledContribution = {
  id: "p",
  createdAt,
  montant: 100,
  frequency: "monthly",
  dayOfMonth: 5,
  startMonth: "2026-02",
  repartition: [{ ticker: "TTE.PA", partPct: 100 }],
};
const contract = account("av", { type: "av", versementsProgrammes: [programme] });
const bank: WealthItem = {
  id: "bank",
  label: "Compte joint",
  category: "checking",
  devise: "EUR",
  value: 100,
  createdAt,
  updatedAt: createdAt,
};
/**
 * The three decimals are deliberate: a form that rounds to cents would store 100000.12 and fail
 * the comparison.
 */
const flat: WealthItem = { ...bank, id: "flat", category: "real_estate", value: 100_000.123 };
const loan: Liability = {
  id: "loan",
  label: "Voiture",
  type: "auto",
  principal: 960,
  annualRatePct: 0,
  termMonths: 12,
  startDate: "2026-01-05",
  dayOfMonth: 5,
  devise: "EUR",
  createdAt,
};
/**
 * The template doesn't say from which month its quarters count. The editor is opened on 2026-02,
 * and storing that month as the start would change the template.
 */
const water: RecurringTemplate = {
  id: "water",
  accountId: "bank",
  label: "Eau",
  amount: -60,
  frequency: "quarterly",
  createdAt,
};
/**
 * There is no date here, so a day that the editor proposes must not be stored with the entry.
 */
const undated: ReconciliationEntry = {
  id: "e",
  label: "Courses",
  amount: -20,
  pointed: false,
  source: "manual",
};
const month = "2026-02";
/**
 * The figure under this purchase is of 2025-06-01, while the stored position is dated 2026-03-01.
 * A save that took over the newer date would change onTopOf.
 */
const onTop = { ...buy(1, 10), id: "manual:buy:1", accountId: "av", onTopOf: "2025-06-01" };

beforeEach(async () => {
  localStorage.clear();
  const lines = [position({ ticker: "TTE.PA", compte: "PEA", compteId: "av", asOf: "2026-03-01" })];
  portfolioStore.setState({ hydrated: true, accounts: [contract], positions: lines });
  // The store outlives a single case, so the purchase of the previous one has to go before the
  // same id is added again.
  await transactionStore.getState().clearAll();
  await transactionStore.getState().addTransaction(onTop);
  await wealthStore.getState().replaceAll([bank, flat]);
  await liabilitiesStore.getState().replaceAll([loan]);
  const sheet = { accountId: "bank", month, openingBalance: 0, entries: [undated] };
  const months = [{ ...sheet, realBankBalance: null, createdAt, updatedAt: createdAt }];
  await reconciliationStore.getState().replaceAll({ templates: [water], months });
});

/**
 * Copying the transactions into an array fixes the list at this moment; a Map that is changed in
 * place would compare equal to itself.
 */
const stored = () => {
  const { accounts, positions } = portfolioStore.getState();
  const { templates, months } = reconciliationStore.getState();
  return {
    accounts,
    positions,
    templates,
    months,
    items: wealthStore.getState().items,
    loans: liabilitiesStore.getState().liabilities,
    told: [...transactionStore.getState().transactions.values()],
  };
};

// Each row gives a function instead of a finished element, because currentEntries() in the last
// one finds the purchase only after beforeEach has stored it.
test.each<[form: string, open: (onClose: () => void) => ReactElement]>([
  ["an account", (onClose) => <RenameAccountDialog open account={contract} onClose={onClose} />],
  [
    "a programme",
    (onClose) => (
      <ProgrammeVersementDialog open account={contract} programme={programme} onClose={onClose} />
    ),
  ],
  ["a bank account", (onClose) => <AssetDialog existing={bank} onClose={onClose} />],
  ["an asset", (onClose) => <AssetDialog existing={flat} onClose={onClose} />],
  ["a loan", (onClose) => <CreditDialog existing={loan} onClose={onClose} />],
  [
    "an entry that comes back",
    (onClose) => <RecurringTemplateEditor template={water} month={month} onClose={onClose} />,
  ],
  [
    "an entry without a day",
    (onClose) => (
      <ReconcileEntryEditor accountId="bank" month={month} entry={undated} onClose={onClose} />
    ),
  ],
  [
    "a purchase on top of an older figure",
    (onClose) => (
      <AddTransactionDialog
        open
        editingTransaction={currentEntries().find(({ id }) => id === onTop.id)}
        onClose={onClose}
        onEdited={onClose}
      />
    ),
  ],
])("%s that is saved as it is stays as it was", async (_form, open) => {
  // Read before rendering, so that a change made by merely opening the form counts too.
  const before = stored();
  const onClose = vi.fn();
  render(open(onClose));
  await userEvent.click(screen.getByRole("button", { name: /^Enregistrer/ }));
  // Saving may take a moment. The close callback is the sign that it is over, and comparing
  // earlier could miss a late write.
  await waitFor(() => expect(onClose).toHaveBeenCalled());
  // toEqual passes over keys that are undefined: a form may leave an optional field undefined, but
  // not give it a value.
  expect(stored()).toEqual(before);
});
