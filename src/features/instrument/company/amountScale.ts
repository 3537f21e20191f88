import { getFormatLocale } from "../../../core/format/locale";

/** One unit for all amounts of a statement. */
interface AmountScale {
  divisor: number;
  /** "Md USD", "M EUR", "JPY". */
  unit: string;
}

/** "Md" in French, "B" in English. */
function wordOf(divisor: number): string {
  const parts = new Intl.NumberFormat(getFormatLocale(), { notation: "compact" }).formatToParts(
    divisor,
  );
  return parts.find(({ type }) => type === "compact")?.value ?? "";
}

/** By the largest amount. No unit goes beyond 10⁹: what comes next has two meanings. */
export function scaleOf(rows: readonly object[], currency: string): AmountScale {
  const amounts = rows.flatMap((row) =>
    Object.values(row).map((amount) => (typeof amount === "number" ? Math.abs(amount) : 0)),
  );
  const largest = Math.max(0, ...amounts);
  const divisor = [1e9, 1e6, 1e3].find((unit) => largest >= unit) ?? 1;
  const word = divisor > 1 ? wordOf(divisor) : "";
  return { divisor, unit: `${word} ${currency}`.trim() };
}
