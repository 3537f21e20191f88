/*
 * Draws a small set of choices as a radio group. Each option is a label around an invisible native
 * radio that covers it, so the browser supplies arrow keys, focus and exclusivity, while the
 * `has-*` classes style the label from the state of its input. No choice is stored here:
 * `onChange` reports it, and the caller has to pass it back as `value`.
 */
import { type ReactNode, useId } from "react";
import { mergeClassNames } from "../core/format/classNames";

interface SegmentedOption<Value extends string> {
  /**
   * Must be unique among the options: it is the React key and decides which radio is checked.
   */
  value: Value;
  /**
   * A string names the radio by itself; for anything else `title` becomes the accessible name.
   */
  label: ReactNode;
  /** Tooltip, and the name when the label is an icon. */
  title?: string | undefined;
  disabled?: boolean | undefined;
  "data-testid"?: string | undefined;
}

interface SegmentedSwitchProps<Value extends string> {
  /** What is being chosen, for assistive technology. */
  label: string;
  options: readonly SegmentedOption<Value>[];
  /**
   * If it equals no option, none is checked.
   */
  value: Value;
  onChange: (value: Value) => void;
  size?: "sm" | "md" | undefined;
  className?: string | undefined;
}

/** One choice among a few that all stay in sight. */
export function SegmentedSwitch<Value extends string>({
  label,
  options,
  value,
  onChange,
  size = "md",
  className,
}: SegmentedSwitchProps<Value>) {
  // Native radios with the same name exclude each other, so each switch on a page needs its own.
  const name = useId();
  return (
    <div
      role="radiogroup"
      aria-label={label}
      className={mergeClassNames(
        "inline-flex max-w-full flex-wrap rounded-lg bg-background inset-ring inset-ring-border",
        className,
      )}
    >
      {options.map((option) => (
        <label
          key={option.value}
          title={option.title}
          className={mergeClassNames(
            "relative flex min-h-10 flex-1 cursor-pointer items-center justify-center gap-1.5 rounded-lg border-3 border-transparent bg-clip-padding px-2.5 font-medium whitespace-nowrap text-muted transition-colors hover:text-text has-checked:bg-brand-tint has-checked:text-brand has-disabled:cursor-not-allowed has-disabled:opacity-50 has-focus-visible:outline-2 has-focus-visible:-outline-offset-2 has-focus-visible:outline-focus max-sm:min-h-11 max-sm:px-2",
            size === "sm" ? "text-sm" : "text-base",
          )}
        >
          <input
            type="radio"
            name={name}
            value={option.value}
            checked={option.value === value}
            disabled={option.disabled}
            aria-label={typeof option.label === "string" ? undefined : option.title}
            data-testid={option["data-testid"]}
            onChange={() => onChange(option.value)}
            className="absolute inset-0 cursor-pointer appearance-none opacity-0"
          />
          {option.label}
        </label>
      ))}
    </div>
  );
}
