/*
 * Renders the gate against the real vault store and checks what is mounted, focused and reachable
 * in each status. Statuses are written straight into the store, and the actions a test is about
 * are replaced by mocks, so no vault is really opened or locked. Each test therefore moves the
 * status itself when the gate has to react. The timed tests run on fake clocks, which must be in
 * place before the gate is rendered, because its effects read the time and set their timers on
 * mounting.
 */
import { act, fireEvent, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { useState } from "react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { DialogFrame } from "../../../ui/DialogFrame";
import { type VaultStore, vaultStore } from "../vaultStore";
import { VaultGate } from "./VaultGate";

/**
 * Taken before any test runs and with the real actions in it, so that afterEach can put those back
 * in place of the mocks.
 */
const initial = vaultStore.getState();

/**
 * The gate calls `init` on mounting, so a silent one keeps the given status as it is. `state` is
 * spread last: a test can still bring its own `init`. The store is filled before rendering because
 * the auto-lock picks up `lock` when its effect runs.
 */
function showGate(state: Partial<VaultStore>) {
  vaultStore.setState({ init: async () => {}, ...state });
  return render(
    <VaultGate>
      <Application />
    </VaultGate>,
  );
}

/**
 * The input is uncontrolled: its text lives in the DOM node alone, and would be lost if the gate
 * unmounted its children during a lock.
 */
function Application() {
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      <button type="button" onClick={() => setIsOpen(true)}>
        Ouvrir
      </button>
      <DialogFrame open={isOpen} onClose={() => setIsOpen(false)} title="Saisie en cours">
        <input aria-label="Montant" />
      </DialogFrame>
    </>
  );
}

/**
 * The awaited act lets the effects that follow a status run before the next assertion, among them
 * the restart of the idle watch.
 */
const setStatus = (status: VaultStore["status"]) =>
  act(async () => vaultStore.setState({ status }));
const application = () => document.getElementById("kvn-app");

beforeEach(() => {
  vi.spyOn(document, "hidden", "get").mockReturnValue(false);
});

afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
  // `true` replaces the state instead of merging into it, so no key that a test has set survives.
  vaultStore.setState(initial, true);
});

test("a locked start mounts nothing of the application until the code is right", async () => {
  const unlock = vi.fn(async (code: string) => {
    if (code !== "12 4 ") throw new Error("Code incorrect.");
    vaultStore.setState({ status: "unlocked" });
  });
  showGate({ status: "locked", unlock });
  // `appShown` starts as `isOpen`, which is false for "locked".
  expect(application()).toBeNull();

  const field = screen.getByLabelText("Code de déverrouillage");
  expect(field).toHaveFocus();
  await userEvent.type(field, "9999{Enter}");
  expect(screen.getByRole("alert")).toHaveTextContent("Code incorrect.");
  // Text left over from the failed try would turn the next one into "999912 4 ".
  expect(field).toHaveValue("");
  expect(field).toHaveFocus();
  await userEvent.type(field, "12 4 {Enter}");
  // The inner and the trailing space arrive as typed: the code is not trimmed.
  expect(unlock).toHaveBeenLastCalledWith("12 4 ", "pin");
  expect(screen.getByRole("button", { name: "Ouvrir" })).toBeVisible();
  expect(screen.queryByTestId("lock-screen")).toBeNull();
});

test("a dialog that was open is out of reach while locked, and open with its text afterwards", async () => {
  showGate({ status: "unlocked" });
  await userEvent.click(screen.getByRole("button", { name: "Ouvrir" }));
  const amount = screen.getByLabelText("Montant");
  await userEvent.type(amount, "1234");

  await setStatus("locked");
  // `appShown` stays true after the first opening, so the container is kept and only becomes
  // inert.
  expect(application()).toHaveAttribute("inert");
  const code = screen.getByLabelText("Code de déverrouillage");
  expect(code).toHaveFocus();
  // Whatever one does on the lock screen, the dialog must not take it for a click outside.
  await userEvent.keyboard("{Escape}");
  fireEvent.pointerDown(screen.getByTestId("lock-screen"));
  // No style sheet here lets the pointer through where the dialog forbids it.
  const user = userEvent.setup({ pointerEventsCheck: 0 });
  await user.click(screen.getByRole("button", { name: /Code oublié/ }));
  expect(screen.getByLabelText("Code de secours")).toHaveAttribute("type", "text");

  await setStatus("unlocked");
  expect(application()).not.toHaveAttribute("inert");
  expect(screen.getByLabelText("Montant")).toHaveValue("1234");
  // `amount` was looked up before the lock, so this also proves that the same node is still there.
  expect(amount).toHaveFocus();
});

test("biometrics ask once by themselves, when somebody looks at the page", async () => {
  const isHidden = vi.spyOn(document, "hidden", "get").mockReturnValue(true);
  const unlockWithBiometric = vi.fn(async () => {
    throw new Error("annulé");
  });
  showGate({ status: "locked", bioAvailable: true, bioEnrolled: true, unlockWithBiometric });
  expect(unlockWithBiometric).not.toHaveBeenCalled();
  isHidden.mockReturnValue(false);
  // A second event with the page visible must not bring the prompt back. Only the button below
  // asks again, which makes two calls.
  for (const _ of [1, 2]) {
    await act(async () => {
      document.dispatchEvent(new Event("visibilitychange"));
    });
  }
  expect(unlockWithBiometric).toHaveBeenCalledOnce();
  expect(screen.queryByRole("alert")).toBeNull();
  await userEvent.click(screen.getByRole("button", { name: /Déverrouiller avec/ }));
  expect(unlockWithBiometric).toHaveBeenCalledTimes(2);
});

test("the vault locks after a minute without activity, also when the device slept through it", async () => {
  // Date and `performance.now()` have to be faked along with the timers: the idle time is the
  // larger of what the two clocks say.
  vi.useFakeTimers();
  const settings = { ...portfolioStore.getState().settings, vaultAutoLockMinutes: 1 };
  portfolioStore.setState({ settings });
  const lockVault = vi.fn();
  showGate({ status: "unlocked", lock: lockVault });
  vi.advanceTimersByTime(40_000);
  fireEvent.mouseMove(window);
  // This passes the first check, at 60 s, which finds 20 s of idleness since the movement at 40 s
  // and sets a timer for the other 40 s. The lock is thus due at 100 s, one second after this
  // step.
  vi.advanceTimersByTime(59_000);
  expect(lockVault).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1_000);
  expect(lockVault).toHaveBeenCalledOnce();

  // The mocked `lock` leaves the status alone. Going through "locked" by hand ends the idle watch
  // and starts a new one with fresh clocks.
  await setStatus("locked");
  await setStatus("unlocked");
  vi.setSystemTime(Date.now() + 3_600_000); // no timer runs meanwhile
  // The wall clock shows an hour of idleness, over the limit of one minute, so the movement locks
  // instead of counting as activity.
  fireEvent.mouseMove(window);
  expect(lockVault).toHaveBeenCalledTimes(2);

  await setStatus("locked");
  await setStatus("unlocked");
  vi.setSystemTime(Date.now() - 3_600_000); // set back by hand, or by the network
  // The wall clock now gives a negative idle time. The steady one gives 60 s, and the larger value
  // decides.
  vi.advanceTimersByTime(60_000);
  expect(lockVault).toHaveBeenCalledTimes(3);
});

test("going to the background locks only when that is wanted", () => {
  const isHidden = vi.spyOn(document, "hidden", "get").mockReturnValue(true);
  const lockVault = vi.fn();
  showGate({ status: "unlocked", lock: lockVault });
  document.dispatchEvent(new Event("visibilitychange"));
  expect(lockVault).not.toHaveBeenCalled();
  const { settings } = portfolioStore.getState();
  // The effect closes over this setting, so act must let it subscribe anew before the next event
  // is sent.
  act(() => portfolioStore.setState({ settings: { ...settings, vaultLockOnBackground: true } }));
  document.dispatchEvent(new Event("visibilitychange"));
  expect(lockVault).toHaveBeenCalledOnce();
  act(() => portfolioStore.setState({ settings }));
  isHidden.mockRestore();
});

test("a start without an answer offers another try after twelve seconds", () => {
  vi.useFakeTimers();
  const init = vi.fn(async () => {});
  showGate({ status: "unknown", init });
  act(() => vi.advanceTimersByTime(11_999));
  expect(screen.queryByRole("button")).toBeNull();
  act(() => vi.advanceTimersByTime(1));
  fireEvent.click(screen.getByRole("button", { name: "Réessayer" }));
  // One call comes from mounting, the other from the button.
  expect(init).toHaveBeenCalledTimes(2);
  // The retry makes `attempt` 2 while `timedOutAttempt` is still 1, so the spinner is back and has
  // its own twelve seconds.
  expect(screen.queryByRole("button")).toBeNull();
  act(() => vaultStore.setState({ status: "boot-error", bootError: "relais muet" }));
  expect(screen.getByText("relais muet")).toBeVisible();
});
