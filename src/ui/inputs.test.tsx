/*
 * Types into the form fields as a user would and compares three things: the text on screen, the
 * value reported to the caller, and what is left once the field loses the focus. Small forms hold
 * the state that controlled fields need, since without it each keystroke would be undone by the
 * next render. Numbers are clamped, amounts are checked, and short years get a century.
 */
import { render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { type FormEvent, useState } from "react";
import { describe, expect, test, vi } from "vitest";
import { AmountInput } from "./AmountInput";
import { Button } from "./Button";
import { ClampedNumberInput, type ClampedNumberInputProps, clampValue } from "./ClampedNumberInput";
import { Field, TextInput } from "./Field";
import { TypedSliderField } from "./TypedSliderField";

test("a button that works ignores further clicks", async () => {
  const onClick = vi.fn();
  const { rerender } = render(
    <Button loading onClick={onClick}>
      Enregistrer
    </Button>,
  );
  // The click lands while `loading` is set; the same handler is tried again below without it,
  // which shows that `loading` alone held it back.
  await userEvent.click(screen.getByRole("button"));
  expect(onClick).not.toHaveBeenCalled();

  rerender(<Button onClick={onClick}>Enregistrer</Button>);
  await userEvent.click(screen.getByRole("button"));
  expect(onClick).toHaveBeenCalledOnce();
});

// Where the bounds contradict each other the upper one wins: 5 between 10 and 3 gives 3, not 10. A
// missing bound doesn't limit.
test.each([
  { value: 5, min: 10, max: 3, clamped: 3 },
  { value: 5, min: undefined, max: 3, clamped: 3 },
  { value: 5, min: 10, max: undefined, clamped: 10 },
  { value: 5, min: undefined, max: undefined, clamped: 5 },
])("$value between $min and $max is $clamped", ({ value, min, max, clamped }) => {
  expect(clampValue(value, min, max)).toBe(clamped);
});

interface ThresholdFormProps {
  onChange: (value: number) => void;
  /**
   * Laid over the defaults of `min` 1 and `max` 10; an explicit `undefined` takes a bound away.
   */
  field: Partial<ClampedNumberInputProps>;
}

/**
 * Holds the value as a real caller would, starting at 5. `value` and `onChange` come after the
 * spread, so `field` can't replace them. The button sets 7 without passing through the input.
 */
function ThresholdForm({ onChange, field }: ThresholdFormProps) {
  const [value, setValue] = useState(5);
  const change = (next: number) => {
    onChange(next);
    setValue(next);
  };
  return (
    <>
      <ClampedNumberInput
        aria-label="Seuil"
        min={1}
        max={10}
        {...field}
        value={value}
        onChange={change}
      />
      <button type="button" onClick={() => setValue(7)}>
        Sept
      </button>
    </>
  );
}

/**
 * Keeps the raw text, not a number, so that an unfinished amount can stand in the field.
 */
function AmountForm() {
  const [text, setText] = useState("");
  return (
    <Field label="Montant" hint="En euros">
      <AmountInput value={text} onChange={setText} />
    </Field>
  );
}

describe("ClampedNumberInput", () => {
  // `spinbutton` is the role of a number input. The spy sees a value before it is stored.
  function renderField(field: Partial<ClampedNumberInputProps> = {}) {
    const onChange = vi.fn();
    render(<ThresholdForm onChange={onChange} field={field} />);
    return { field: screen.getByRole("spinbutton"), onChange };
  }

  // `reported` is what the caller has heard while the field still has the focus, `left` what
  // stands there afterwards. "25" is reported as 10 at once, yet the text stays "25" until Tab. An
  // empty field reports nothing at first; on leaving it takes `fallbackOnEmpty`, else `min`, else
  // the last value, here 5.
  test.each([
    { typed: "25", props: {}, reported: 10, left: 10 },
    { typed: "2.7", props: { integer: true }, reported: 2, left: 2 },
    { typed: "2.7", props: {}, reported: 2.7, left: 2.7 },
    { typed: "", props: {}, reported: undefined, left: 1 },
    { typed: "", props: { fallbackOnEmpty: 4 }, reported: undefined, left: 4 },
    { typed: "", props: { min: undefined }, reported: undefined, left: 5 },
  ])("typing '$typed' with $props", async ({ typed, props, reported, left }) => {
    const { field, onChange } = renderField(props);
    await userEvent.clear(field);
    // `type` isn't needed for the empty cases, which end with the clearing above.
    if (typed) await userEvent.type(field, typed);
    expect(field).toHaveDisplayValue(typed);
    if (reported === undefined) expect(onChange).not.toHaveBeenCalled();
    else expect(onChange).toHaveBeenLastCalledWith(reported);

    await userEvent.tab();
    expect(field).toHaveDisplayValue(String(left));
    // Leaving an emptied field reports too, even where the value comes back to the 5 it had.
    expect(onChange).toHaveBeenLastCalledWith(left);
  });

  test("a value set from outside replaces the text", async () => {
    const { field } = renderField();
    await userEvent.click(screen.getByText("Sept"));
    expect(field).toHaveDisplayValue("7");
  });
});

test("what isn't an amount is refused in words once the field is left, and its label and hint belong to it", async () => {
  render(<AmountForm />);
  const field = screen.getByLabelText("Montant");
  expect(field).toHaveAccessibleDescription("En euros");
  await userEvent.type(field, "12 abc");
  // Half-typed text isn't blamed: the error waits for Enter or for the focus to leave.
  expect(field).toBeValid();
  await userEvent.keyboard("{Enter}");
  expect(field).toBeInvalid();
  // The error is read out before the hint, and doesn't replace it.
  expect(field).toHaveAccessibleDescription("Ce n'est pas un nombre. Exemple : 1250,50 En euros");
  await userEvent.clear(field);
  // A space between thousands and a decimal comma are accepted.
  await userEvent.type(field, "1 234,56");
  await userEvent.tab();
  expect(field).toBeValid();
});

/**
 * Hands over the `day` held in state, so a date corrected in the input alone would be submitted
 * wrong.
 */
function DayForm({ onSubmit }: { onSubmit: (day: string) => void }) {
  const [day, setDay] = useState("");
  const submit = (event: FormEvent) => {
    event.preventDefault();
    onSubmit(day);
  };
  return (
    <form onSubmit={submit}>
      <TextInput
        type="date"
        aria-label="Jour"
        value={day}
        onChange={({ target }) => setDay(target.value)}
      />
      <button type="submit">Enregistrer</button>
    </form>
  );
}

// The first case leaves the field and presses the button; the others press Enter inside it, where
// the correction must reach the state before the form is submitted. 0024 becomes 2024 and 0095
// becomes 1995, while a full year such as 2031 is kept.
test.each([
  ["0024-08-03", "{Tab}{Enter}", "2024-08-03"],
  ["0095-08-03", "{Enter}", "1995-08-03"],
  ["2031-08-03", "{Enter}", "2031-08-03"],
])("%s is saved with the century that was meant", async (typed, keys, meant) => {
  const onSubmit = vi.fn();
  render(<DayForm onSubmit={onSubmit} />);
  const field = screen.getByLabelText("Jour");
  await userEvent.type(field, typed);
  // The year isn't touched during typing.
  expect(field).toHaveValue(typed);
  await userEvent.keyboard(keys);
  expect(field).toHaveValue(meant);
  expect(onSubmit).toHaveBeenCalledExactlyOnceWith(meant);
});

test("an amount that changes by itself leaves alone who is about to type another", async () => {
  const onChange = vi.fn();
  const capital = (value: number) => (
    <TypedSliderField
      label="Capital"
      value={value}
      min={0}
      max={2_000_000}
      step={1}
      displayValue=""
      onChange={onChange}
    />
  );
  const { rerender } = render(capital(11_000));
  const field = screen.getByRole<HTMLInputElement>("textbox");
  await userEvent.click(field);
  // With all of it selected, the next key replaces the whole amount. Had the new value been
  // written into the field, the selection could be lost and "5" be added to the old digits.
  field.select();
  rerender(capital(11_250)); // new quotes
  await userEvent.keyboard("5");
  expect(onChange).toHaveBeenLastCalledWith(5);
  await userEvent.tab();
  // The mock stores nothing, so `value` is still 11 250 and comes back on leaving. `\s?` admits
  // whichever space separates the thousands.
  expect(field.value).toMatch(/^11\s?250$/);
});
