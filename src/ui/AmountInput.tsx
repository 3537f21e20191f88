import { type ComponentProps, type ReactNode, useId, useState } from "react";
import { useTranslation } from "react-i18next";
import { mergeClassNames } from "../core/format/classNames";
import { parseAmount, withOwnDecimalMark } from "../core/format/parseAmount";
import { useFieldControl } from "./Field";
import { formInputClass } from "./formClasses";

interface AmountInputProps extends Omit<ComponentProps<"input">, "value" | "onChange" | "type"> {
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

/** Says so, once the field is left or the form sent, when the text isn't an amount. */
export function AmountInput({
  value,
  onChange,
  unit,
  className,
  onBlur,
  onKeyDown,
  placeholder,
  ...native
}: AmountInputProps) {
  const { t } = useTranslation();
  const control = { ...useFieldControl(), ...native };
  const noteId = useId();
  const [isTyping, setIsTyping] = useState(false);
  const isUnreadable = value.trim() !== "" && parseAmount(value) === null && !isTyping;
  // Where the form refuses the amount itself, its own words stand beside it.
  const isExplained = Boolean(control["aria-invalid"]);
  const isNoted = isUnreadable && !isExplained;

  return (
    <span className={mergeClassNames("relative block w-full", className)}>
      <input
        inputMode="decimal"
        autoComplete="off"
        {...control}
        {...(isUnreadable && { "aria-invalid": true })}
        {...(isNoted && {
          "aria-describedby": [noteId, control["aria-describedby"]].filter(Boolean).join(" "),
        })}
        type="text"
        placeholder={placeholder && ownExample(placeholder)}
        value={value}
        onChange={(event) => {
          setIsTyping(true);
          onChange(event.target.value);
        }}
        onKeyDown={(event) => {
          if (event.key === "Enter") setIsTyping(false);
          onKeyDown?.(event);
        }}
        onBlur={(event) => {
          setIsTyping(false);
          onBlur?.(event);
        }}
        className={mergeClassNames(
          formInputClass,
          "text-right tabular-nums",
          unit && "pr-10",
          typeof unit === "string" && unit.length > 2 && "pr-13", // "CHF"
          typeof unit === "string" && unit.length > 3 && "pr-18", // "€/month"
        )}
      />
      {unit && (
        <span
          aria-hidden
          className="pointer-events-none absolute top-0 right-3 flex h-10 items-center text-base text-muted max-sm:h-11"
        >
          {unit}
        </span>
      )}
      {isNoted && (
        <span id={noteId} role="alert" className="mt-1 block text-sm text-loss">
          {t("common.notANumber", { example: withOwnDecimalMark("1250.50") })}
        </span>
      )}
    </span>
  );
}
