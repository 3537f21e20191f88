/*
 * Lets a component fail inside ErrorBoundary and follows the buttons that lead on: to the backups
 * and back, or to a second fetch of a part whose import was rejected.
 */
import { render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { Suspense } from "react";
import { expect, test, vi } from "vitest";
import { lazy, lazyPage } from "../ui/lazy";
import { ErrorBoundary } from "./ErrorBoundary";

function BrokenPage(): never {
  throw new Error("a field of another kind");
}

test("backups can be saved and restored while no page of the application can be drawn", async () => {
  // The caught crash is logged by the boundary, which would fill the test output.
  vi.spyOn(console, "error").mockReturnValue();
  render(
    <ErrorBoundary>
      <BrokenPage />
    </ErrorBoundary>,
  );
  await userEvent.click(screen.getByRole("button", { name: "Sauvegarder ou restaurer" }));
  expect(await screen.findByRole("button", { name: /Exporter \(/ })).toBeEnabled();
  expect(screen.getByRole("button", { name: "Importer un fichier" })).toBeEnabled();
  // Leaving the backups clears the error and draws BrokenPage again. It throws again, so the
  // message is back on the screen.
  await userEvent.click(screen.getByRole("button", { name: "Tenter de continuer" }));
  expect(screen.getByText(/a field of another kind/)).toBeVisible();
});

test.each([
  ["page", lazyPage],
  ["dialog", lazy],
])("a %s that couldn't be fetched is fetched again by who tries to go on", async (_, late) => {
  vi.spyOn(console, "error").mockReturnValue();
  const load = vi.fn(async () => ({ default: () => <p>Vos comptes</p> }));
  // Only the first call rejects. The second falls through to the function given to vi.fn, which
  // makes two calls in all.
  load.mockRejectedValueOnce(new TypeError("Failed to fetch dynamically imported module"));
  const Part = late(load);
  render(
    <ErrorBoundary>
      <Suspense>
        <Part />
      </Suspense>
    </ErrorBoundary>,
  );
  await userEvent.click(await screen.findByRole("button", { name: "Tenter de continuer" }));
  expect(await screen.findByText("Vos comptes")).toBeVisible();
  expect(load).toHaveBeenCalledTimes(2);
});
