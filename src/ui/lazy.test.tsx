/*
 * Draws a lazily loaded component twice, before and after its load has settled.
 */
import { render, screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { lazy } from "./lazy";

test("a part has something in its place until it comes, and is there at once from then on", async () => {
  const Part = lazy(async () => ({ default: () => <p>Import</p> }), <p>…</p>);
  const { unmount } = render(<Part />);
  expect(screen.getByText("…")).toBeVisible();
  expect(await screen.findByText("Import")).toBeVisible();
  unmount();
  render(<Part />);
  // `getByText` doesn't wait: the second mount must draw the part in its first render.
  expect(screen.getByText("Import")).toBeVisible();
});
