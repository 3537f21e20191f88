/*
 * Drives the vault settings card as a user would, through its French labels, with the store's
 * actions replaced by mocks. Each test puts a status and the mocked action into the shared
 * vaultStore, renders the card, and checks the dialogs that follow. No real encryption runs here:
 * the mocks decide when an action succeeds, fails or stays pending.
 */
import { act, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, test, vi } from "vitest";
import { VaultUnlockError } from "../../../core/crypto/vaultKeys";
import { type VaultStore, vaultStore } from "../vaultStore";
import { VaultSettingsCard } from "./VaultSettingsCard";

const initial = vaultStore.getState();

// The true replaces the whole state instead of merging, so a mocked action from one test can't
// reach the next.
afterEach(() => vaultStore.setState(initial, true));

function showCard(state: Partial<VaultStore>) {
  // Set before rendering, so the first render already sees the wanted status.
  vaultStore.setState(state);
  render(<VaultSettingsCard />);
}

const click = (name: string | RegExp) => userEvent.click(screen.getByRole("button", { name }));
const type = (label: string, text: string) => userEvent.type(screen.getByLabelText(label), text);

test("switching on checks the code, then shows the recovery code until it is noted", async () => {
  const enableVault = vi.fn(async () => {
    // The status turns to unlocked before the recovery code is returned, so the card must go on
    // showing the code even though the vault already counts as on.
    vaultStore.setState({ status: "unlocked" });
    return "AAAAA-BBBBB-CCCCC-DDDDD-EEEEE";
  });
  showCard({ status: "no-vault", enableVault });
  await click("Activer le verrouillage");
  await type("Nouveau code", "123");
  await click("Continuer");
  expect(screen.getByRole("alert")).toHaveTextContent("au moins 4 caractères");
  // Typing appends to the "123" already there: the field now holds "1234", long enough, and the
  // empty second field is what gets refused.
  await type("Nouveau code", "4");
  await click("Continuer");
  expect(screen.getByRole("alert")).toHaveTextContent("ne correspondent pas");
  expect(enableVault).not.toHaveBeenCalled();
  await type("Confirmer le code", "1234");
  await click("Continuer");

  expect(await screen.findByText("AAAAA-BBBBB-CCCCC-DDDDD-EEEEE")).toBeVisible();
  // Escape must not dismiss the recovery code before it is noted; the checkbox is what enables the
  // only way on.
  await userEvent.keyboard("{Escape}");
  expect(screen.queryByRole("button", { name: "Fermer" })).toBeNull();
  const done = screen.getByRole("button", { name: "J'ai noté ce code" });
  expect(done).toBeDisabled();
  await userEvent.click(screen.getByRole("checkbox", { name: /J'ai noté/ }));
  await userEvent.click(done);
  expect(await screen.findByText(/Coffre-fort activé/)).toBeVisible();
  expect(screen.queryByText(/AAAAA/)).toBeNull();
});

test.each([
  [new VaultUnlockError(), "Code actuel incorrect."],
  [new Error("Stockage plein"), "Stockage plein"],
])("a refused change of code says why: %s", async (failure, shown) => {
  const changePin = vi.fn(async () => {
    throw failure;
  });
  showCard({ status: "unlocked", changePin });
  await click("Changer le code");
  await type("Code actuel", "1234");
  await type("Nouveau code", "abcd");
  await type("Confirmer le nouveau code", "abcd");
  await userEvent.keyboard("{Enter}");
  expect(await screen.findByRole("alert")).toHaveTextContent(shown);
});

test("switching off runs once however often it is confirmed, and a failure can be tried again", async () => {
  // Replaced by the promise's own reject once the mock is called, which lets the test hold the
  // action pending and choose when it fails.
  let fail = (_error: Error) => {};
  const disableVault = vi.fn(
    () =>
      new Promise<void>((_, reject) => {
        fail = reject;
      }),
  );
  showCard({ status: "unlocked", disableVault });
  await click("Désactiver le verrouillage");
  await click("Désactiver");
  // The button carries its busy label by now; this second click must not start a second run.
  await click("Désactivation…");
  expect(disableVault).toHaveBeenCalledOnce();
  act(() => fail(new Error("Relais muet")));
  await waitFor(() => expect(screen.getByRole("dialog")).toHaveTextContent("Relais muet"));
  await click("Désactiver");
  expect(disableVault).toHaveBeenCalledTimes(2);
});
