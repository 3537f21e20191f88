/*
 * Checks in a rendered page that a repeated click is dropped when it lands on another button than
 * the click before, and counts when it lands on the same one. Each component mounts the guard
 * itself.
 */
import { fireEvent, render, screen } from "@testing-library/react";
import { useState } from "react";
import { expect, test } from "vitest";
import { useDoubleClickGuard } from "./useDoubleClickGuard";

/** Each answer brings the next question, its button in the same place. */
function Questions() {
  useDoubleClickGuard();
  // The number is also the form's key, so an answer mounts a new button element, which the guard
  // can tell from the old one.
  const [number, setNumber] = useState(1);
  return (
    <form
      key={number}
      onSubmit={(event) => {
        event.preventDefault();
        setNumber(number + 1);
      }}
    >
      <button type="submit">Confirm {number}</button>
    </form>
  );
}

function Counter() {
  useDoubleClickGuard();
  const [count, setCount] = useState(0);
  return (
    <button type="button" onClick={() => setCount(count + 1)}>
      {count}
    </button>
  );
}

/**
 * `detail` is the browser's count of clicks in quick succession: 2 marks the second half of a
 * double click.
 */
const clickWhatIsThere = (detail: number) =>
  fireEvent.click(screen.getByRole("button"), { detail });

test("a double click answers one question, not the next one too", () => {
  render(<Questions />);
  clickWhatIsThere(1);
  clickWhatIsThere(2);
  expect(screen.getByRole("button", { name: "Confirm 2" })).toBeVisible();
  clickWhatIsThere(1);
  expect(screen.getByRole("button", { name: "Confirm 3" })).toBeVisible();
});

test("pressing one button several times in a row still counts", () => {
  render(<Counter />);
  for (const detail of [1, 2, 3]) clickWhatIsThere(detail);
  expect(screen.getByRole("button", { name: "3" })).toBeVisible();
});
