/*
 * Feeds three save results to the real toast host and reads what is announced.
 */
import { act, render, screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { saySaved } from "./saySaved";
import { ToastHost } from "./Toast";

test("a saved file is named, and where it went; a refused one isn't announced", () => {
  render(<ToastHost />);
  // The refused file goes first, so a toast for it would be there by the time the others are
  // checked.
  act(() => {
    saySaved({ kind: "blocked-demo", filename: "refused.csv" });
    saySaved({ kind: "web-download", filename: "pea.csv" });
    saySaved({ kind: "native-saved", filename: "cto.pdf" });
  });
  // The title is looked for in the parent, beside the filename.
  expect(screen.getByText("pea.csv").parentElement?.textContent).toContain("Fichier téléchargé");
  expect(screen.getByText("cto.pdf").parentElement?.textContent).toContain("dans Documents");
  expect(screen.queryByText("refused.csv")).toBeNull();
});
