/*
 * Colours an amount and writes its sign apart from the digits, so the formatter only gets absolute
 * values.
 */
import { mergeClassNames } from "../../core/format/classNames";
import { useCurrencyFormatter } from "./currency";

/** Money in, or money out. */
export function SignedAmount({ amount, className }: { amount: number; className?: string }) {
  const format = useCurrencyFormatter();
  // Zero counts as money in: it shows "+" in the gain colour.
  const isIn = amount >= 0;
  return (
    <span
      className={mergeClassNames(
        "whitespace-nowrap tabular-nums",
        isIn ? "text-gain" : "text-loss",
        className,
      )}
    >
      {isIn ? "+" : "−"}
      {format(Math.abs(amount))}
    </span>
  );
}
