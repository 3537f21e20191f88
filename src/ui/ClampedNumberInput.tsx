/*
 * Lets the text of a number field differ from the number it stands for. Typing keeps the text as
 * typed and reports the clamped number, if there is one; leaving the field rewrites the text to
 * the settled number and reports that too. A change of `value` from outside reaches the text only
 * while nobody is typing.
 */
import { type ComponentProps, useState } from "react";
import { mergeClassNames } from "../core/format/classNames";
import { useFieldControl } from "./Field";
import { formInputClass } from "./formClasses";

/** With `min` above `max`, `max` wins. */
export function clampValue(value: number, min?: number, max?: number): number {
  // For 5 with `min` 10 and `max` 3, this raises to 10 and the next line lowers to 3.
  const raised = min === undefined ? value : Math.max(min, value);
  return max === undefined ? raised : Math.min(max, raised);
}

function readNumber(text: string, integer: boolean): number | null {
  // `Number` turns blank text into 0, so blank is made NaN first and comes out as null.
  const number = text.trim() === "" ? Number.NaN : Number(text);
  if (!Number.isFinite(number)) return null;
  return integer ? Math.trunc(number) : number;
}

export interface ClampedNumberInputProps
  extends Pick<
    ComponentProps<"input">,
    "id" | "title" | "aria-label" | "className" | "inputMode" | "placeholder" | "disabled"
  > {
  value: number;
  onChange: (value: number) => void;
  min?: number | undefined;
  max?: number | undefined;
  step?: number | undefined;
  integer?: boolean | undefined;
  /** What an emptied field becomes when it is left; else `min`, else the last value. */
  fallbackOnEmpty?: number | undefined;
}

/** Reports a number within its bounds while the text may be anything until the field is left. */
export function ClampedNumberInput({
  value,
  onChange,
  min,
  max,
  step,
  integer = false,
  fallbackOnEmpty,
  className,
  ...native
}: ClampedNumberInputProps) {
  const control = useFieldControl();
  const [text, setText] = useState(String(value));
  const [isTyping, setIsTyping] = useState(false);
  const [lastValue, setLastValue] = useState(value);
  // Setting state while rendering makes React render again at once, and noting `lastValue` keeps
  // that from looping. Text that already reads as the new value stays, so "1.0" isn't rewritten to
  // "1".
  if (value !== lastValue) {
    setLastValue(value);
    if (!isTyping && readNumber(text, integer) !== value) setText(String(value));
  }

  const type = (typed: string) => {
    setIsTyping(true);
    setText(typed);
    const number = readNumber(typed, integer);
    // With `min` 10, a typed "5" reports 10 while the field still shows 5, so that "50" can be
    // typed.
    if (number !== null) onChange(clampValue(number, min, max));
  };
  const settle = () => {
    const number = readNumber(text, integer) ?? fallbackOnEmpty ?? min ?? value;
    // The fallback is clamped as well: 0 with `min` 1 settles at 1.
    const settled = clampValue(number, min, max);
    setIsTyping(false);
    setText(String(settled));
    onChange(settled);
  };

  return (
    <input
      autoComplete="off"
      {...control}
      {...native}
      type="number"
      value={text}
      min={min}
      max={max}
      step={step}
      onChange={(event) => type(event.target.value)}
      onBlur={settle}
      className={mergeClassNames(formInputClass, "tabular-nums", className)}
    />
  );
}
