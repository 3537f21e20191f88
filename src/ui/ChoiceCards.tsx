/*
 * Draws a set of radio buttons as cards, each a `label` around a visually hidden input, so the
 * whole card can be pressed while the keys work as in any radio group. The caller holds the
 * choice: a press reports the card's value, and the check moves once that comes back in `value`.
 */
import { useId } from "react";

interface ChoiceCard<Value extends string> {
  value: Value;
  title: string;
  description?: string | undefined;
  /** Stands at the card's foot. */
  note?: string | undefined;
  isDisabled?: boolean | undefined;
}

interface ChoiceCardsProps<Value extends string> {
  legend: string;
  /**
   * The values must differ, as each is both the React key and what is compared with the chosen
   * one.
   */
  options: readonly ChoiceCard<Value>[];
  value: Value;
  onChange: (value: Value) => void;
}

/** One choice among a few that explain themselves. */
export function ChoiceCards<Value extends string>(props: ChoiceCardsProps<Value>) {
  const { legend, options, value: chosen, onChange } = props;
  // Radio buttons with one name exclude each other, so a generated name keeps two sets on a page
  // apart.
  const name = useId();
  // One description is enough to put all the cards in the grid; without any they stand in a
  // wrapping row.
  const isExplained = options.some(({ description }) => description);
  return (
    <fieldset className="@container">
      <legend className="mb-2 font-medium">{legend}</legend>
      <div className={isExplained ? "grid gap-2 @2xl:grid-cols-3" : "flex flex-wrap gap-2"}>
        {options.map(({ value, title, description, note, isDisabled }) => (
          <label
            key={value}
            className="flex cursor-pointer flex-col gap-1 rounded-lg border border-border p-3 has-checked:border-brand has-checked:bg-brand-tint has-disabled:cursor-not-allowed has-disabled:opacity-50 has-focus-visible:outline-2 has-focus-visible:outline-focus"
          >
            <input
              type="radio"
              name={name}
              className="sr-only"
              checked={value === chosen}
              disabled={isDisabled}
              onChange={() => onChange(value)}
            />
            <span className="font-medium">{title}</span>
            {description && <span className="text-sm text-muted">{description}</span>}
            {note && <span className="mt-auto text-sm font-medium">{note}</span>}
          </label>
        ))}
      </div>
    </fieldset>
  );
}
