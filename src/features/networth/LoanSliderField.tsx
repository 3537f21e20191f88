import { useState } from "react";
import { amountToText, parseAmount } from "../../core/format/parseAmount";
import { AmountInput } from "../../ui/AmountInput";
import { clampValue } from "../../ui/ClampedNumberInput";
import { SliderField, type SliderFieldProps } from "../../ui/SliderField";

export interface LoanSliderFieldProps extends Omit<SliderFieldProps, "typedField" | "children"> {
  /** The value, which isn't a number while the typed text can't be read, can be typed too. */
  editable?: boolean | undefined;
  unit?: string | undefined;
}

export function LoanSliderField({
  label,
  value,
  min,
  max,
  step,
  onChange,
  displayValue,
  editable = false,
  unit,
}: LoanSliderFieldProps) {
  const [typed, setTyped] = useState<string | null>(null);
  const type = (text: string) => {
    const amount = parseAmount(text);
    const kept = amount === null ? Number.NaN : clampValue(amount, min, max);
    // A bound that holds the amount back shows at once: it would be saved unseen.
    setTyped(amount === null || kept === amount ? text : amountToText(kept));
    onChange(kept);
  };
  const typedField = (id: string) => (
    <AmountInput
      id={id}
      value={typed ?? amountToText(value)}
      onChange={type}
      // An unreadable text stays for the user to correct.
      onBlur={() => Number.isFinite(value) && setTyped(null)}
      unit={unit}
      className="w-36"
    />
  );
  return (
    <SliderField
      label={label}
      value={Number.isFinite(value) ? value : min}
      min={min}
      max={max}
      step={step}
      displayValue={displayValue}
      typedField={editable ? typedField : undefined}
      onChange={(chosen) => {
        setTyped(null);
        onChange(chosen);
      }}
    />
  );
}
