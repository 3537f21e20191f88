import { type ReactNode, useId, useState } from "react";
import { amountToText, parseAmount } from "../../core/format/parseAmount";
import { AmountInput } from "../../ui/AmountInput";
import { clampValue } from "../../ui/ClampedNumberInput";
import { formLabelClass } from "../../ui/formClasses";

export interface LoanSliderFieldProps {
  label: string;
  /** Not a number while the typed text can't be read. */
  value: number;
  min: number;
  max: number;
  step: number;
  onChange: (value: number) => void;
  /** Stands beside the label, unless the value can be typed there. */
  displayValue?: ReactNode;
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
  const id = useId();
  const [typed, setTyped] = useState<string | null>(null);
  const type = (text: string) => {
    const amount = parseAmount(text);
    const kept = amount === null ? Number.NaN : clampValue(amount, min, max);
    // A bound that holds the amount back shows at once: it would be saved unseen.
    setTyped(amount === null || kept === amount ? text : amountToText(kept));
    onChange(kept);
  };
  const slide = (text: string) => {
    setTyped(null);
    onChange(Number(text));
  };
  return (
    <div>
      <div className="flex min-h-10 items-center justify-between gap-3">
        <label htmlFor={id} className={`${formLabelClass} mb-0`}>
          {label}
        </label>
        {editable ? (
          <AmountInput
            id={id}
            value={typed ?? amountToText(value)}
            onChange={type}
            // An unreadable text stays for the user to correct.
            onBlur={() => Number.isFinite(value) && setTyped(null)}
            unit={unit}
            className="w-36"
          />
        ) : (
          <output className="font-medium text-text tabular-nums">{displayValue}</output>
        )}
      </div>
      <input
        type="range"
        id={editable ? undefined : id}
        aria-label={label}
        min={min}
        max={max}
        step={step}
        value={Number.isFinite(value) ? value : min}
        onChange={({ target }) => slide(target.value)}
        className="h-10 w-full cursor-pointer accent-brand max-sm:h-11"
      />
    </div>
  );
}
