/*
 * Draws a tick box with its label and hint inside one `label` element, so a press on the text
 * counts as a press on the box. The native input keeps the focus and the keys but loses its own
 * look, and an icon laid over it shows the mark. The caller holds the state: a press only reports
 * the wished value.
 */
import { Check, Minus } from "lucide-react";
import type { ComponentProps, ReactNode } from "react";
import { mergeClassNames } from "../core/format/classNames";

interface CheckboxProps extends Omit<ComponentProps<"input">, "type" | "onChange"> {
  label: ReactNode;
  hint?: ReactNode;
  checked: boolean;
  /** Stands for several boxes, of which only some are ticked. */
  isPartly?: boolean;
  onChange: (checked: boolean) => void;
}

/** The label belongs to the target. `className` goes to the whole. */
export function Checkbox({
  label,
  hint,
  onChange,
  checked,
  isPartly = false,
  className,
  ...native
}: CheckboxProps) {
  // The dash wins over the tick where a box is both `checked` and `isPartly`.
  const Mark = isPartly ? Minus : Check;
  return (
    <label
      className={mergeClassNames(
        "flex min-h-10 min-w-6 cursor-pointer items-start gap-3 py-2 text-base text-text has-disabled:cursor-not-allowed has-disabled:opacity-60 max-sm:min-h-11",
        className,
      )}
    >
      <span className="relative mt-px flex size-5 shrink-0">
        <input
          {...native}
          ref={(box) => {
            // `indeterminate` has no HTML attribute, so it has to be set on the element. The
            // inline ref is made anew on rendering, so React calls it again and the property
            // follows `isPartly`; on detaching it gets null.
            if (box) box.indeterminate = isPartly;
          }}
          type="checkbox"
          checked={checked}
          onChange={(event) => onChange(event.target.checked)}
          className="size-5 cursor-[inherit] appearance-none rounded border border-field bg-background checked:border-brand checked:bg-brand indeterminate:border-brand indeterminate:bg-brand"
        />
        {(checked || isPartly) && (
          <Mark
            aria-hidden
            size={16}
            strokeWidth={3}
            className="pointer-events-none absolute top-0.5 left-0.5 text-brand-text forced-colors:hidden"
          />
        )}
      </span>
      <span className="min-w-0">
        {label}
        {hint && <span className="mt-0.5 block text-sm text-muted">{hint}</span>}
      </span>
    </label>
  );
}
