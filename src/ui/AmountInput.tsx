import { type ComponentProps, type ReactNode, useState } from "react";
import { mergeClassNames } from "../core/format/classNames";
import { parseAmount, withOwnDecimalMark } from "../core/format/parseAmount";
import { useFieldControl } from "./Field";
import { formInputClass } from "./formClasses";

export interface AmountInputProps
  extends Omit<ComponentProps<"input">, "value" | "onChange" | "type"> {
  /** The text as typed: `parseAmount` reads it when the form is submitted. */
  value: string;
  onChange: (text: string) => void;
  /** Stands at the end of the field: a currency sign, "%". */
  unit?: ReactNode;
}

/** A bare number; a text of the catalogue is written in its language already. */
function ownExample(text: string): string {
  return /^[\d.,]+$/.test(text) ? withOwnDecimalMark(text) : text;
}

/** Marks a text that isn't an amount once the field is left. */
export function AmountInput({
  value,
  onChange,
  unit,
  className,
  onBlur,
  onFocus,
  placeholder,
  ...native
}: AmountInputProps) {
  const control = useFieldControl();
  const [isFocused, setIsFocused] = useState(false);
  const isUnreadable = value.trim() !== "" && parseAmount(value) === null;

  return (
    <span className={mergeClassNames("relative block w-full", className)}>
      <input
        inputMode="decimal"
        autoComplete="off"
        {...control}
        {...native}
        {...(isUnreadable && !isFocused && { "aria-invalid": true })}
        type="text"
        placeholder={placeholder && ownExample(placeholder)}
        value={value}
        onChange={(event) => onChange(event.target.value)}
        onFocus={(event) => {
          setIsFocused(true);
          onFocus?.(event);
        }}
        onBlur={(event) => {
          setIsFocused(false);
          onBlur?.(event);
        }}
        className={mergeClassNames(
          formInputClass,
          "text-right tabular-nums",
          unit && "pr-10",
          typeof unit === "string" && unit.length > 2 && "pr-13", // "CHF"
        )}
      />
      {unit && (
        <span
          aria-hidden
          className="pointer-events-none absolute top-1/2 right-3 -translate-y-1/2 text-base text-muted"
        >
          {unit}
        </span>
      )}
    </span>
  );
}
