/*
 * Drives the data tab as a user would, through its buttons, dialogs and file input, against the
 * real stores and storage; the function that writes a file is replaced for the whole module. The
 * cases dwell on what goes wrong: a reset that fails, actions refused in the demonstration, a
 * return to real data that cannot be written, and an import without its safety copy. Before each
 * case the portfolio store, localStorage and the dialog queue are put back to their start, while
 * the transaction store is not.
 */
import { render, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { MemoryRouter } from "react-router";
import { beforeEach, expect, test, vi } from "vitest";
import { readErrorJournal } from "../../core/errors/errorJournal";
import { saveFile } from "../../core/files/saveFile";
import { transactionStore } from "../../core/journal/transactionStore";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { dialogStore } from "../../core/requests/dialogs";
import { storage } from "../../core/storage/storage";
import { buy } from "../../testing/entries";
import { DialogHost } from "../../ui/dialogs/DialogHost";
import { DemoModeBanner } from "../layout/DemoModeBanner";
import { DataTab } from "./DataTab";

// Vitest lifts this call above the imports, so the component and this test receive the same mock
// function.
vi.mock("../../core/files/saveFile", () => ({ saveFile: vi.fn() }));

/**
 * Taken when the module loads, actions included, so restoring it also brings back a
 * `resetPortfolio` that a test has replaced.
 */
const initial = portfolioStore.getState();

beforeEach(async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  vi.mocked(saveFile).mockReset();
  // With `true` the state is replaced and not merged, so keys that a test added disappear as well.
  portfolioStore.setState(initial, true);
  localStorage.clear();
  // The dialog store outlives the rendered tree. A dialog left unanswered by one test would
  // otherwise stand in front of those of the next.
  dialogStore.setState({ current: null, waiting: [] });
});

/**
 * The host is rendered beside the tab because the tab merely asks for a dialog; without the host
 * no confirmation would appear and the handlers would wait for an answer.
 */
function showTab() {
  render(
    <MemoryRouter>
      <DataTab />
      <DialogHost />
    </MemoryRouter>,
  );
  return userEvent.setup();
}

/**
 * A string has to match the whole accessible name, a pattern just a part. That is how
 * "Réinitialiser" finds the dialog's button and not "Réinitialiser le portefeuille" on the tab.
 */
const button = (name: string | RegExp) => screen.getByRole("button", { name });
const fileOf = (content: unknown) =>
  new File([JSON.stringify(content)], "kvn.kvnbackup", { type: "application/json" });
const picker = () => screen.getByLabelText("Importer un fichier", { selector: "input" });

test("a failed reset says why beside its button, and is noted for a report", async () => {
  // The rejection holds for one call. The second call returns undefined, which `await` takes as
  // success, so one test sees both outcomes.
  const resetPortfolio = vi.fn().mockRejectedValueOnce(new Error("Stockage plein"));
  portfolioStore.setState({ resetPortfolio });
  const user = showTab();
  // Ticks the box on each run, because every opening of the dialog starts again from an unticked
  // one.
  const reset = async () => {
    await user.click(button("Réinitialiser le portefeuille"));
    await user.click(await screen.findByRole("checkbox", { name: /Effacer aussi/ }));
    await user.click(button("Réinitialiser"));
  };
  await reset();
  expect(await screen.findByRole("alert")).toHaveTextContent("Erreur : Stockage plein");
  expect(readErrorJournal()[0]?.contexte).toBe("réinitialisation du portefeuille");
  // A second attempt that succeeds has to remove the alert of the first, not just add its own
  // message.
  await reset();
  expect(await screen.findByText("Portefeuille réinitialisé ✓")).toBeVisible();
  expect(screen.queryByRole("alert")).toBeNull();
  expect(resetPortfolio).toHaveBeenLastCalledWith({ toutEffacer: true });
});

test("who holds positions through the journal alone is told that they come back after the demonstration", () => {
  // One purchase in the journal and nothing set in the portfolio store: the tab must still count 1
  // position, as it counts the enriched positions.
  transactionStore.setState({ transactions: new Map([["a", buy(1, 100, { id: "a" })]]) });
  showTab();
  expect(screen.getByText(/Votre portefeuille actuel \(1 position\)/)).toBeVisible();
  // Emptied by hand, because the common setup leaves this store alone.
  transactionStore.setState({ transactions: new Map() });
});

test("in the demonstration nothing is erased, saved or said to be", async () => {
  portfolioStore.setState({ isDemoMode: true });
  const user = showTab();
  expect(button("Réinitialiser le portefeuille")).toBeDisabled();
  // The export button stays enabled in the demonstration and answers with a dialog; the mock
  // proves that no file was written.
  await user.click(button(/^Exporter/));
  await user.click(await screen.findByRole("button", { name: "OK" }));
  expect(saveFile).not.toHaveBeenCalled();

  // Two different buttons: the first stands on the tab, the second confirms in the dialog.
  await user.click(button("Vider les analyses IA"));
  await user.click(button("Vider les analyses"));
  await user.click(await screen.findByRole("button", { name: "OK" }));
  // The click was confirmed and the handler ran to its end, yet no success may be announced.
  expect(screen.getByTestId("maintenance-msg")).toBeEmptyDOMElement();
});

test.each([
  { from: "the data tab", name: "Quitter le mode démo" },
  { from: "the banner", name: /Mode démo actif/ },
])("a return to the real data that fails is told from $from", async ({ name }) => {
  localStorage.setItem("kvn:settings", '{"autoUpdateAuLancement":false}');
  // The order matters: settings are stored before `init` reads them, and the demonstration is
  // entered after that, so there is real data to return to.
  await portfolioStore.getState().init();
  await portfolioStore.getState().enterDemoMode();
  const user = showTab();
  render(<DemoModeBanner variant="sidebar" />);
  // Put in place after the demonstration has begun, so that entering can still write and leaving
  // is what fails. It sits on the prototype, where localStorage finds its `setItem`.
  const refusal = vi.spyOn(Storage.prototype, "setItem").mockImplementation(() => {
    throw new Error("QuotaExceededError");
  });
  await user.click(button(name));
  await user.click(await screen.findByRole("button", { name: "Quitter la démo" }));
  expect(await screen.findByText("Restauration incomplète")).toBeVisible();
  expect(screen.queryByText(/réel restauré/)).toBeNull();
  // The common setup does not undo this spy, and the next test writes to storage.
  refusal.mockRestore();
});

test("without its safety copy an import stops in the preview, until the user does without", async () => {
  await storage.save("portfolio", { positions: [{ ticker: "OWN" }] });
  vi.mocked(saveFile).mockRejectedValue(new Error("plus de place"));
  const user = showTab();
  // Version 9 is refused as soon as the file is read, with an alert; the valid file that follows
  // must still be accepted by the same input.
  await user.upload(picker(), fileOf({ version: 9 }));
  expect(await screen.findByRole("alert")).toHaveTextContent(
    '❌ Version de backup non supportée : "9"',
  );

  const backup = {
    version: 3,
    exported: "2026-05-10T08:00:00.000Z",
    scope: "portfolio",
    portfolio: { positions: [{ ticker: "NEW" }] },
  };
  await user.upload(picker(), fileOf(backup));
  await user.click(await screen.findByRole("button", { name: "Importer et recharger" }));
  // The search for the alert stays inside the dialog, which shows that the failure is told in the
  // preview and that the preview is still open.
  const preview = screen.getByRole("dialog");
  expect(await within(preview).findByRole("alert")).toHaveTextContent("plus de place");
  // Nothing may be overwritten as long as the safety copy has failed and the user has not agreed
  // to go without it.
  expect(await storage.load("portfolio")).toEqual({ positions: [{ ticker: "OWN" }] });

  await user.click(within(preview).getByRole("checkbox"));
  await user.click(button("Importer et recharger"));
  // The import goes on after the click has returned, so the stored portfolio is polled until it
  // changes.
  await waitFor(async () =>
    expect(await storage.load("portfolio")).toEqual({ positions: [{ ticker: "NEW" }] }),
  );
  expect(button(/Restauration/)).toBeDisabled(); // the page is reloading
});
