/*
 * Draws a group of radio buttons as chips, with the chosen one's description below them. The group
 * is controlled: the parent passes the value and learns of a click through onChange. Real radio
 * inputs lie invisibly over the chips, so keyboard and screen reader use remain native while the
 * label's styles follow the input's state.
 */
import { type ReactNode, useId } from "react";

interface Choice<Value extends string> {
  value: Value;
  icon: ReactNode;
  label: string;
  description: string;
  /** Why it can't be chosen. */
  disabledReason?: string | undefined;
}

interface ChoiceChipsProps<Value extends string> {
  heading: string;
  /** Groups of one name share one choice. */
  name: string;
  choices: readonly Choice<Value>[];
  /**
   * Undefined, or a value that no choice has, leaves all the chips unchecked and shows no
   * description.
   */
  value: Value | undefined;
  onChange: (value: Value) => void;
}

/** Many choices in little room: only the chosen one explains itself. */
export function ChoiceChips<Value extends string>({
  heading,
  name,
  choices,
  value,
  onChange,
}: ChoiceChipsProps<Value>) {
  // Unique for each group, so two groups on one page don't point their aria-describedby at the
  // same paragraph.
  const descriptionId = useId();
  // Inputs are compared with this very object, so at most one chip is checked.
  const chosen = choices.find((choice) => choice.value === value);
  // These reasons are listed below the chips without any click, since a disabled chip can't be
  // chosen to reveal its text and a title needs a pointer.
  const refused = choices.filter((choice) => choice.disabledReason !== undefined);
  return (
    <fieldset>
      <legend className="mb-2 text-sm font-medium text-muted">{heading}</legend>
      <div className="flex flex-wrap gap-2">
        {choices.map((choice) => (
          <label
            key={choice.value}
            title={choice.disabledReason}
            className="relative flex min-h-10 cursor-pointer items-center gap-2 rounded-lg border border-border bg-raised px-3 font-medium text-text hover:border-field has-checked:border-brand has-checked:bg-brand-tint has-checked:text-brand has-disabled:cursor-not-allowed has-disabled:opacity-50 has-focus-visible:outline-2 has-focus-visible:outline-focus max-sm:min-h-11"
          >
            <input
              type="radio"
              name={name}
              checked={choice === chosen}
              disabled={choice.disabledReason !== undefined}
              aria-describedby={choice === chosen ? descriptionId : undefined}
              onChange={() => onChange(choice.value)}
              className="absolute inset-0 cursor-[inherit] appearance-none opacity-0"
            />
            {choice.icon}
            {choice.label}
          </label>
        ))}
      </div>
      {chosen && (
        <p id={descriptionId} className="mt-2 text-sm text-muted">
          {chosen.description}
        </p>
      )}
      {refused.map((choice) => (
        <p key={choice.value} className="mt-2 text-sm text-muted">
          {choice.disabledReason}
        </p>
      ))}
    </fieldset>
  );
}
