/*
 * Turns filed positions into what the sheet displays: formatted amounts and weights, groups of
 * lines, ring slices, and the keys that tie a slice to its row. Positions are grouped first, and
 * the equities among them then feed the slices. Nothing is sorted along the way, so the order of
 * the filing decides which lines get a slice of their own.
 */
import { MISSING } from "../../../core/format/locale";
import { formatShortNumber } from "../../../core/format/numbers";
import type { FilingHolding } from "../../../core/market/investorRecords";
import { i18n } from "../../../i18n/i18n";
import type { RingSlice } from "../../../ui/charts/ShareRing";
import { chartColor } from "../../../ui/charts/SizedChart";

const BILLION = 1e9;
const MILLION = 1e6;
const SLICES = 10;
const OTHERS_COLOR = "#94a3b8";

/** Filings are American: their figures are written in one way, whatever the user's own format. */
export function filingLocale(language: string): string {
  // Only two formats exist: "en-GB" gives en-US, and every language other than English gives
  // fr-FR.
  return language.startsWith("en") ? "en-US" : "fr-FR";
}

/** In billions or millions of dollars. */
export function formatUsdAmount(amountUsd: number, locale: string): string {
  // Zero counts as unknown here, just like NaN and infinity.
  if (!amountUsd || !Number.isFinite(amountUsd)) return MISSING;
  const billions = amountUsd / BILLION;
  // The unit is chosen before rounding, so 999,999,999 reads as 1,000 million and not as 1
  // billion.
  return billions >= 1
    ? `${formatShortNumber(billions, 1, locale)} ${i18n.t("investors.unitBillionUsd")}`
    : `${formatShortNumber(amountUsd / MILLION, 0, locale)} ${i18n.t("investors.unitMillionUsd")}`;
}

/** Of a fraction of 1. */
export function formatWeight(weight: number | null, maxDigits: number, locale: string): string {
  // Only null is unknown; a weight of 0 is shown as a figure.
  return weight === null ? MISSING : `${formatShortNumber(weight * 100, maxDigits, locale)} %`;
}

/**
 * The option is part of the key because a put and the shares beneath it can have the same cusip
 * and class. Shares end in a bare bar, as in "APPLE INC|COM|".
 */
export function holdingKey({ cusip, classe, option }: FilingHolding): string {
  return `${cusip}|${classe}|${option ?? ""}`;
}

/** Of the row of a line, which the breakdown scrolls to. */
export function holdingDomId(key: string): string {
  // "COCA COLA|COM|PUT" becomes "ligne-13f-COCA-COLA-COM-PUT".
  return `ligne-13f-${key.replace(/[^a-zA-Z0-9]/g, "-")}`;
}

export interface HoldingGroups {
  equities: FilingHolding[];
  options: FilingHolding[];
  /** Securities and options alike. */
  exited: FilingHolding[];
}

export function groupHoldings(positions: readonly FilingHolding[]): HoldingGroups {
  const groups: HoldingGroups = { equities: [], options: [], exited: [] };
  for (const holding of positions) {
    // Tested before the option, so an exited put lands among the exited lines and not among the
    // options.
    if (holding.statut === "sortie") groups.exited.push(holding);
    else if (holding.option) groups.options.push(holding);
    else groups.equities.push(holding);
  }
  return groups;
}

/** The first lines one by one, and the others together. */
export function breakdownSlices(
  equities: readonly FilingHolding[],
  othersLabel: string,
): RingSlice[] {
  // A line without a ticker is labelled with its name.
  const slices: RingSlice[] = equities.slice(0, SLICES).map((holding, index) => ({
    key: holdingKey(holding),
    label: holding.ticker || holding.nom,
    value: holding.valeur,
    color: chartColor(index),
  }));
  // With eleven lines of 2 billion each, ten get a slice and the rest amounts to 2 billion. With
  // ten or fewer the sum is 0 and no further slice is added.
  const othersUsd = equities.slice(SLICES).reduce((sum, { valeur }) => sum + valeur, 0);
  if (othersUsd > 0) {
    slices.push({
      key: "",
      label: othersLabel,
      value: othersUsd,
      color: OTHERS_COLOR,
      isRest: true,
    });
  }
  return slices;
}
