import { useState } from "react";
import { amountToText, parseAmount } from "../core/format/parseAmount";
import { AmountInput } from "./AmountInput";
import { clampValue } from "./ClampedNumberInput";
import { SliderField, type SliderFieldProps } from "./SliderField";

interface TypedSliderFieldProps extends Omit<SliderFieldProps, "typedField"> {
  unit?: string | undefined;
  /** How the value is written and read where its field shows another unit. */
  toText?: ((value: number) => string) | undefined;
  fromText?: ((text: string) => number | null) | undefined;
}

/** A slider whose value can be typed too; it isn't a number while the text can't be read. */
export function TypedSliderField({
  value,
  min,
  max,
  onChange,
  unit,
  toText = amountToText,
  fromText = parseAmount,
  ...slider
}: TypedSliderFieldProps) {
  const [typed, setTyped] = useState<string | null>(null);
  const type = (text: string) => {
    const amount = fromText(text);
    const kept = amount === null ? Number.NaN : clampValue(amount, min, max);
    const hasOnlyBegun = amount !== null && amount >= 0 && amount < min;
    // A bound that holds the amount back shows at once: it would be saved unseen.
    setTyped(amount === null || kept === amount || hasOnlyBegun ? text : toText(kept));
    onChange(kept);
  };
  return (
    <SliderField
      {...slider}
      value={Number.isFinite(value) ? value : min}
      min={min}
      max={max}
      typedField={(id) => (
        <AmountInput
          id={id}
          value={typed ?? toText(value)}
          // A value that changes now, as with new quotes, would undo what the user has selected.
          onFocus={() => setTyped((text) => text ?? toText(value))}
          onChange={type}
          // An unreadable text stays for the user to correct.
          onBlur={() => Number.isFinite(value) && setTyped(null)}
          unit={unit}
          className="w-36 shrink-0"
        />
      )}
      onChange={(chosen) => {
        setTyped(null);
        onChange(chosen);
      }}
    />
  );
}
