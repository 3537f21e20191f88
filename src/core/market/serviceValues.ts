/** The finance data service wraps and omits values as it likes: these read what is there. */

export type Fields = Record<string, unknown>;

export function fieldsOf(value: unknown): Fields {
  return typeof value === "object" && value !== null && !Array.isArray(value)
    ? (value as Fields)
    : {};
}

export function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

export function textOf(value: unknown): string | null {
  return typeof value === "string" ? value : null;
}

/** A number comes bare or as `{ raw: 12.3, fmt: "12.30" }`. */
export function numberOf(value: unknown): number | null {
  if (typeof value === "number") return Number.isFinite(value) ? value : null;
  const { raw } = fieldsOf(value);
  return raw === undefined ? null : numberOf(raw);
}

/** The service has a row for unknown and delisted symbols too, of no type and without a price. */
export function isUnknownSymbol(row: Fields): boolean {
  return row.quoteType === "NONE" && numberOf(row.regularMarketPrice) === null;
}

export function instantOf(epochMs: number | null): string | null {
  if (epochMs === null) return null;
  const date = new Date(epochMs);
  return Number.isNaN(date.getTime()) ? null : date.toISOString();
}

export function dayOf(epochSeconds: unknown): string | null {
  const seconds = numberOf(epochSeconds);
  return instantOf(seconds === null ? null : seconds * 1000)?.slice(0, 10) ?? null;
}

const MINOR_UNITS_PER_MAJOR = 100;

/** Currencies that the service quotes in pence or cents. */
const MINOR_CURRENCY_UNITS: Readonly<Record<string, string>> = {
  GBp: "GBP",
  GBX: "GBP",
  ZAc: "ZAR",
  ILa: "ILS",
  ILA: "ILS",
};

export function majorCurrency(value: unknown): string | null {
  const currency = textOf(value);
  return (currency && MINOR_CURRENCY_UNITS[currency]) || currency || null;
}

/** Quoted units in one unit of the major currency. */
export function unitsPerMajor(currency: unknown): number {
  const code = textOf(currency) ?? "";
  return Object.hasOwn(MINOR_CURRENCY_UNITS, code) ? MINOR_UNITS_PER_MAJOR : 1;
}
