import { formatCurrencyCompact, formatNumber, formatPercent } from "../../../core/format/numbers";
import { i18n } from "../../../i18n/i18n";

export interface FigureBadge {
  text: string;
  isBad?: boolean;
}

export function formatCompactAmount(amount: number | null | undefined, currency: string): string {
  return formatCurrencyCompact(amount, currency, 2);
}

/** Of a fraction: 0.12 is 12 %. */
export function fractionText(fraction: number | null | undefined, digits = 1): string {
  return formatPercent(fraction == null ? fraction : fraction * 100, false, digits);
}

function badge(key: string, isBad = false): FigureBadge {
  return { text: i18n.t(`positionDetail.fundamentals.${key}`), isBad };
}

/** How long the company's own earnings take to pay its debt back. */
export function debtPaybackBadge(
  paybackYears: number | null,
  totalDebt: number | null,
): FigureBadge | undefined {
  if (paybackYears === null) {
    return (totalDebt ?? 0) > 0 ? badge("debtBadge.ebitdaNegative", true) : undefined;
  }
  if (paybackYears === 0) return badge("debtBadge.noDebt");
  if (paybackYears < 2) return badge("debtBadge.short");
  return badge(paybackYears <= 8 ? "debtBadge.medium" : "debtBadge.long");
}

export function profitMarginBadge(margin: number): FigureBadge {
  if (margin <= 0) return badge("loss", true);
  if (margin > 0.1) return badge("marginBadge.high");
  return badge(margin > 0.05 ? "marginBadge.medium" : "marginBadge.low");
}

/** How many times the cash covers the debt. */
export function coverageText(cash: number | null, debt: number | null): string | undefined {
  if (debt === 0) return i18n.t("positionDetail.fundamentals.noDebtInfinity");
  return cash === null || debt === null || debt < 0 ? undefined : `${formatNumber(cash / debt)} ×`;
}

/** In percent of the year before, which may have been one of losses. */
export function yearlyGrowth(amount: number, before: number | undefined): number | null {
  return before ? ((amount - before) / Math.abs(before)) * 100 : null;
}
