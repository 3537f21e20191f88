import type { OcrEngine, OcrOptions } from "../../../core/ocr/records";
import { extractPaidAmount } from "./receiptAmounts";
import { extractReceiptDate } from "./receiptDates";
import { extractReceiptMerchant } from "./receiptMerchant";

/** What could be read off a French till receipt or card slip. */
interface ReceiptScanResult {
  /** Paid, in the account's currency, whichever that is. */
  amountEur?: number;
  /** "YYYY-MM-DD" */
  date?: string;
  merchant?: string;
}

export function parseReceiptText(text: string, currency = "EUR"): ReceiptScanResult {
  const lines = text
    .split("\n")
    .map((line) => line.trim())
    .filter(Boolean);
  const amountEur = extractPaidAmount(lines, currency);
  const date = extractReceiptDate(text);
  const merchant = extractReceiptMerchant(lines);
  return { ...(amountEur && { amountEur }), ...(date && { date }), ...(merchant && { merchant }) };
}

/** What the form of an entry takes from a receipt. */
export interface ReceiptPrefill {
  label?: string;
  amountEur?: number;
  date?: string;
}

export function receiptToEntry({ merchant, ...read }: ReceiptScanResult): ReceiptPrefill {
  return { ...read, ...(merchant && { label: merchant }) };
}

/** Raises when the engine does. */
export async function recognizeReceipt(
  image: Blob,
  engine: OcrEngine,
  { currency, ...options }: OcrOptions & { currency?: string } = {},
): Promise<ReceiptScanResult> {
  return parseReceiptText(await engine.recognize(image, { lang: "fra", ...options }), currency);
}
