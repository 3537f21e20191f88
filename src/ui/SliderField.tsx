import { type ReactNode, useId } from "react";
import { formLabelClass } from "./formClasses";

export interface SliderFieldProps {
  label: string;
  value: number;
  min: number;
  max: number;
  step: number;
  onChange: (value: number) => void;
  /** The chosen value as it is written beside the label, and said. */
  displayValue: string;
  /** In its place, a field in which the value can be typed too. */
  typedField?: ((id: string) => ReactNode) | undefined;
  /** Under the slider. */
  children?: ReactNode;
}

export function SliderField({
  label,
  displayValue,
  typedField,
  onChange,
  children,
  ...range
}: SliderFieldProps) {
  const id = useId();
  return (
    <div>
      <div className="flex items-center justify-between gap-3">
        <label htmlFor={id} className={`${formLabelClass} mb-0`}>
          {label}
        </label>
        {typedField?.(id) ?? (
          <output htmlFor={id} className="text-right font-semibold tabular-nums">
            {displayValue}
          </output>
        )}
      </div>
      <input
        {...range}
        id={typedField ? undefined : id}
        type="range"
        aria-label={label}
        aria-valuetext={displayValue}
        onChange={({ target }) => onChange(Number(target.value))}
        className="h-10 w-full cursor-pointer accent-brand max-sm:h-11"
      />
      {children}
    </div>
  );
}
