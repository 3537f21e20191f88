import { amountToText } from "../../core/format/parseAmount";
import { signedAmountEur } from "../../core/journal/engine";
import { hasKnownSize, isDividend, isOfMoneyAlone, isTrade } from "../../core/journal/families";
import type { Transaction } from "../../core/journal/records";
import { i18n } from "../../i18n/i18n";

/** What the journal's tables show of an entry; nothing where its type has no such value. */

export function txTicker(entry: Transaction): string | undefined {
  return "ticker" in entry ? entry.ticker : undefined;
}

/** What the type of an entry is called. The cash that was there before is no correction. */
export function txTypeKey(
  { type, opening }: Transaction,
  texts: "transactions" | "positionTxHistory" = "transactions",
): string {
  const isCashOfBefore = type === "CORRECTION" && opening !== undefined && !opening.lines;
  return isCashOfBefore ? "transactions.openingCash" : `${texts}.type.${type}`;
}

export function txInstrumentName(entry: Transaction): string | undefined {
  return "instrumentName" in entry ? entry.instrumentName : undefined;
}

export function txOrderType(entry: Transaction): string | undefined {
  const orderType = isTrade(entry) ? entry.tradeOrderType : undefined;
  return orderType === "NotAvailable" ? undefined : orderType;
}

/** Shares that come in are positive. */
export function txSignedQuantity(entry: Transaction): number | undefined {
  if (isOfMoneyAlone(entry)) return undefined;
  if (isTrade(entry)) return entry.type === "BUY" ? entry.quantity : -entry.quantity;
  if (entry.type === "CORRECTION") return entry.quantity;
  if (entry.type === "MERGER") return entry.quantity || undefined;
  return entry.type === "DIVIDEND_DRIP" ? entry.drippedQuantity : undefined;
}

export function txPriceLabel(entry: Transaction): string | undefined {
  if (!isTrade(entry) || entry.isCostUnknown || isOfMoneyAlone(entry)) return undefined;
  // Stored entries may lack either.
  const price = [amountToText(entry.priceLocal, 4), entry.deviseInstrument];
  return price.filter(Boolean).join(" ") || undefined;
}

export function txFee(entry: Transaction): number | undefined {
  return isTrade(entry) ? entry.feeEur : undefined;
}

export const txAmount = signedAmountEur;

/** What the broker's file left out and the user should complete. */
export function hasMissingTxData(entry: Transaction): boolean {
  if ("doubt" in entry && entry.doubt) return true;
  switch (entry.type) {
    case "DIVIDEND_DRIP":
      return !entry.drippedQuantity;
    case "SPLIT":
    case "REVERSE_SPLIT":
      return !hasKnownSize(entry);
    case "MERGER":
    case "BUY":
    case "CORRECTION":
      return entry.isCostUnknown === true;
    default:
      return false;
  }
}

/** The taxes held back from a dividend, one a line; nothing when none is known. */
export function dividendTaxTooltip(
  entry: Transaction,
  namespace: "transactions" | "positionTxHistory",
): string | undefined {
  if (!isDividend(entry)) return undefined;
  const { withholdingTaxEur, socialTaxEur, advancedIncomeTaxEur, amountPerShareLocal } = entry;
  const taxes: [key: string, amountEur: number | undefined][] = [
    ["divWithholding", withholdingTaxEur],
    ["divSocial", socialTaxEur],
    ["divIncome", advancedIncomeTaxEur],
  ];
  const lines = taxes
    .filter(([, amountEur]) => amountEur !== undefined)
    .map(([key, amountEur]) =>
      i18n.t(`${namespace}.${key}`, { amount: amountToText(amountEur, 2) }),
    );
  if (amountPerShareLocal !== undefined) {
    const values = { amount: amountToText(amountPerShareLocal), devise: entry.deviseInstrument };
    lines.push(i18n.t(`${namespace}.divPerShare`, values));
  }
  return lines.length > 0 ? lines.join("\n") : undefined;
}

type CellValue = string | number | undefined;

/** A missing value is smaller than any other. */
export function compareCells(
  a: CellValue,
  b: CellValue,
  compareTexts: (a: string, b: string) => number,
): number {
  if (a === undefined || b === undefined) return Number(a !== undefined) - Number(b !== undefined);
  if (typeof a === "number" && typeof b === "number") return a - b;
  return compareTexts(String(a), String(b));
}
