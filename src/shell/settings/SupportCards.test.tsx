/*
 * Follows the error journal through its card: nothing to show, two errors, the copied report and
 * the cleared list. The texts of neighbouring spans are compared without spaces between them, as
 * the document joins them.
 */
import { render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { beforeEach, expect, test } from "vitest";
import { formatErrorJournal, readErrorJournal, recordError } from "../../core/errors/errorJournal";
import { DiagnosticJournal } from "./SupportCards";

beforeEach(() => localStorage.clear());

test("the kept errors are copied as one text, and cleared with their card", async () => {
  const { container, unmount } = render(<DiagnosticJournal />);
  expect(container).toBeEmptyDOMElement();
  recordError(new TypeError("first"), { source: "global", contexte: "window.onerror" });
  // Without options the entry gets the source shown as "traitement", and a plain string is named
  // "Error".
  recordError("second");
  expect(container).toBeEmptyDOMElement(); // until the tab is opened again
  unmount();

  render(<DiagnosticJournal />);
  const user = userEvent.setup();
  // The newest error comes first.
  const [latest, first] = screen.getAllByRole("listitem");
  expect(latest).toHaveTextContent("traitementv4.3.0Error : second");
  expect(first).toHaveTextContent(/^\d{4}-\d\d-\d\d \d\d:\d\d:\d\dapplication/);
  expect(first).toHaveTextContent("window.onerrorTypeError : first");

  await user.click(screen.getByRole("button", { name: "Copier le rapport" }));
  expect(await screen.findByRole("button", { name: "Copié" })).toBeVisible();
  // userEvent.setup put its own clipboard in place, so the copied text can be read back here.
  expect(await navigator.clipboard.readText()).toBe(formatErrorJournal(readErrorJournal()));

  await user.click(screen.getByRole("button", { name: "Effacer" }));
  expect(screen.queryByRole("list")).toBeNull();
  expect(readErrorJournal()).toEqual([]);
});
