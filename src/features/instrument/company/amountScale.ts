import { getFormatLocale } from "../../../core/format/locale";
import type { FinancialStatements } from "../../../core/market/records";

/** One unit for all charts of a company's accounts. */
export interface AmountScale {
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

export function scaleOf({ resultat, bilan, tresorerie, devise }: FinancialStatements): AmountScale {
  const amounts = [...resultat, ...bilan, ...tresorerie].flatMap(({ date, ...figures }) =>
    Object.values(figures).map((amount) => Math.abs(amount ?? 0)),
  );
  const largest = Math.max(0, ...amounts);
  const divisor = [1e12, 1e9, 1e6, 1e3].find((unit) => largest >= unit) ?? 1;
  const word = divisor > 1 ? wordOf(divisor) : "";
  return { divisor, unit: `${word} ${devise}`.trim() };
}
