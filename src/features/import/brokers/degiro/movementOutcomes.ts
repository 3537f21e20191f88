import type { DraftEntry, RowOutcome } from "../../toolbox/collector";
import { contentKey } from "../../toolbox/ids";
import { namedSecurity } from "../../toolbox/securities";
import type { MovementKind } from "./movementKinds";

export interface Movement {
  kind: MovementKind;
  date: string;
  valueDate: string | undefined;
  change: number;
  currency: string;
  /** Of an exchange, as the file tells it. */
  fxRate: number | undefined;
  isin: string | undefined;
  product: string | undefined;
  reference: string | undefined;
}

/** The file's own rate, or the currency that the amounts are still in. */
interface InEur {
  rate: number;
  amountsIn?: string;
}

const securityOf = ({ isin = "", product }: Movement) =>
  namedSecurity({ ticker: isin, isin, instrumentName: product });

/** A dividend taken back stays negative. */
function dividend(
  movement: Movement,
  { gross, tax }: { gross: number; tax: number },
  { rate, ...note }: InEur,
): DraftEntry {
  const { date, valueDate, currency } = movement;
  return {
    type: "DIVIDEND",
    date,
    ...(valueDate && { valueDate }),
    ...securityOf(movement),
    amountLocal: gross,
    deviseInstrument: currency,
    fxRate: rate,
    amountEur: (gross - tax) * rate,
    ...(tax !== 0 && { withholdingTaxEur: tax * rate }),
    ...note,
  };
}

/** The journal's entry of a movement; `tax` is what was withheld of a dividend. */
export function movementOutcome(movement: Movement, tax: number, inEur: InEur): RowOutcome {
  const { kind, date, valueDate = date, isin, change, currency, reference } = movement;
  const { rate, ...note } = inEur;
  const money = { date, amountEur: change * rate, ...note };
  const ofSecurity = { ...money, ...securityOf(movement) };
  const correction = { type: "CORRECTION", reason: "other", ...ofSecurity } as const;
  const key = contentKey(date, isin, change);
  if (kind === "DIVIDEND") {
    const entry = dividend(movement, { gross: change, tax }, inEur);
    return { key: reference ?? contentKey(date, isin), entry };
  }
  if (kind === "moneyForShares") {
    return { key, idKind: "money", entry: { type: "MERGER", ...ofSecurity, quantity: 0 } };
  }
  if (kind === "capitalPaidBack") {
    return { key, idKind: "capital", entry: { ...correction, isCapitalPaidBack: true } };
  }
  if (kind === "purchaseTax") {
    const order = reference && { brokerReference: reference };
    return { key, idKind: "tax", entry: { ...correction, isPurchaseTax: true, ...order } };
  }
  if (kind === "withheldTax" && isin) {
    // Corrected weeks later: it has the value date of its dividend, and belongs into that year's taxes.
    const entry = dividend(movement, { gross: 0, tax: -change }, inEur);
    return { key, idKind: "tax", entry: { ...entry, date: valueDate, executionDate: date } };
  }
  const transfer = change > 0 ? "CASH_DEPOSIT" : "CASH_WITHDRAWAL";
  const type = kind === "transfer" ? transfer : kind === "INTEREST" ? "INTEREST" : "FEE";
  const foreign = currency !== "EUR" && { deviseInstrument: currency, fxRate: rate };
  return {
    key: reference ?? contentKey(date, type === "FEE" ? change : Math.abs(change)),
    entry: { type, ...money, ...foreign },
  };
}
