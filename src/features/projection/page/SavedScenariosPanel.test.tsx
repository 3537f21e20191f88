/*
 * Plays the saving of a first scenario whose first write fails: the dialog has to keep its text,
 * and a second try has to store the scenario, select it and leave the focus in the panel. The host
 * is rendered beside the panel so that the failure message can appear and be dismissed.
 */
import { render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { beforeEach, expect, test, vi } from "vitest";
import { storage } from "../../../core/storage/storage";
import { DialogHost } from "../../../ui/dialogs/DialogHost";
import { projectionScenariosStore } from "../scenariosStore";
import { SavedScenariosPanel } from "./SavedScenariosPanel";
import { initialState } from "./state";
import type { Projection } from "./useProjection";

// The store outlives a single test, and a leftover scenario would replace the empty view whose
// button is pressed first.
beforeEach(() => projectionScenariosStore.getState().clearAll());

test("the dialog of a scenario stays until its name is saved", async () => {
  const projection = { state: initialState(100_000), change: vi.fn() } as unknown as Projection;
  render(
    <>
      <SavedScenariosPanel projection={projection} />
      <DialogHost />
    </>,
  );
  const user = userEvent.setup();
  await user.click(screen.getByRole("button", { name: "Sauvegarder cette configuration" }));
  const name = screen.getByRole("textbox", { name: "Nom du scénario" });
  await user.click(name);
  await user.paste("x".repeat(90));
  // Of the 90 characters pasted, 80 remain.
  expect(name).toHaveValue("x".repeat(80));

  // Just the next write is rejected, so the second try reaches the real method.
  vi.spyOn(storage, "change").mockRejectedValueOnce(new Error("QuotaExceededError"));
  await user.keyboard("{Enter}");
  await user.click(await screen.findByRole("button", { name: "OK" }));
  expect(name).toHaveValue("x".repeat(80));
  // Nothing may be selected after a failed save, since there is no id yet.
  expect(projection.change).not.toHaveBeenCalled();

  await user.click(screen.getByRole("button", { name: "Sauvegarder" }));
  await waitFor(() => expect(name).not.toBeInTheDocument());
  const [saved] = projectionScenariosStore.getState().scenarios;
  expect(saved?.label).toBe("x".repeat(80));
  expect(projection.change).toHaveBeenCalledWith({ scenarioId: saved?.id });
  // The button that was pressed is gone: what has taken its place goes on, and the page stays.
  const successors = screen.getByRole("combobox", { name: "Choisir un scénario" }).closest("div");
  expect(successors).toContainElement(document.activeElement as HTMLElement);
});
