/*
 * Chooses translated badges, a label with a hint, for the cover of a company's debt and for the
 * number of analysts who follow it. Both functions return null when a figure they need is missing,
 * and both grade juniors on a scale of their own.
 */
import { i18n } from "../../i18n/i18n";
import { finiteOrNull } from "./figures";

interface CoverageBadge {
  label: string;
  hint: string;
}

/** How far the cash covers the debt; a junior is allowed more of it. */
export function debtCoverageBucket(
  totalCash: number | null | undefined,
  totalDebt: number | null | undefined,
  isJunior: boolean,
): CoverageBadge | null {
  const cash = finiteOrNull(totalCash);
  const debt = finiteOrNull(totalDebt);
  if (cash === null || debt === null) return null;
  const badge = (bucket: string) => ({
    label: i18n.t(`juniorClassifier.debt.${bucket}.label`),
    hint: i18n.t("juniorClassifier.debt.hint"),
  });
  // Zero debt is settled before the division below. With no cash either there is no badge at all.
  if (debt === 0 && cash > 0) return badge("noDebt");
  if (debt <= 0) return null;

  const coverage = cash / debt;
  if (isJunior) {
    // The bounds are exclusive: for a junior, cash of 30 against debt of 100 is 0.3 and still
    // "junior.high".
    if (coverage > 1) return badge("junior.cashOverDebt");
    return badge(coverage > 0.3 ? "junior.ok" : "junior.high");
  }
  if (coverage > 1.5) return badge("standard.healthy");
  return badge(coverage > 0.5 ? "standard.moderate" : "standard.indebted");
}

/** What the analysts' opinions are worth, given how many of them follow the company. */
export function analystCoverageBucket(
  analystCount: number | null | undefined,
  isJunior: boolean,
): CoverageBadge | null {
  const count = finiteOrNull(analystCount);
  if (count === null) return null;
  // A mature company without analysts gets no badge of its own: it shows a count of 0 with the
  // "standard.few" hint.
  if (isJunior && count === 0) {
    return {
      label: i18n.t("juniorClassifier.coverage.junior.none.label"),
      hint: i18n.t("juniorClassifier.coverage.junior.none.hint"),
    };
  }
  return {
    label: i18n.t("juniorClassifier.coverage.analystsCount", { count }),
    hint: i18n.t(`juniorClassifier.coverage.${coverageBucket(count, isJunior)}.hint`),
  };
}

function coverageBucket(count: number, isJunior: boolean): string {
  if (isJunior) return count <= 5 ? "junior.few" : "junior.many";
  if (count < 3) return "standard.few";
  return count < 10 ? "standard.moderate" : "standard.large";
}
