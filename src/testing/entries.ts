import type {
  CashEntry,
  CorrectionEntry,
  DividendEntry,
  JournalEntry,
  SplitEntry,
  TradeEntry,
} from "../core/journal/records";

/**
 * Journal entries that say only what a case is about. Without a date they follow one
 * another day by day, in the order in which they are written.
 */
let day = 0;

function base(type: string) {
  day += 1;
  const date = new Date(Date.UTC(2025, 0, day, 10)).toISOString();
  return { id: `${type}-${day}`, date, accountId: "pea-default", source: "manual" } as const;
}

const security = { ticker: "TTE.PA", deviseInstrument: "EUR", fxRate: 1 };

/** `costEur` is the whole debit, fee included. */
export function buy(
  quantity: number,
  costEur: number,
  fields: Partial<TradeEntry> = {},
): TradeEntry {
  const priceLocal = costEur / quantity;
  return {
    ...base("buy"),
    type: "BUY",
    ...security,
    quantity,
    priceLocal,
    amountEur: -costEur,
    ...fields,
  };
}

/** `proceedsEur` is the credit after the fee. */
export function sell(
  quantity: number,
  proceedsEur: number,
  fields: Partial<TradeEntry> = {},
): TradeEntry {
  const priceLocal = proceedsEur / quantity;
  const trade = { ...security, quantity, priceLocal, amountEur: proceedsEur };
  return { ...base("sell"), type: "SELL", ...trade, ...fields };
}

/** Every `from` shares become `to`; without them the size is unknown. */
export function split(from?: number, to?: number, fields: Partial<SplitEntry> = {}): SplitEntry {
  const ratio = from && to ? { ratio: { from, to } } : {};
  return { ...base("split"), type: "SPLIT", ticker: security.ticker, ...ratio, ...fields };
}

export function correct(quantity: number, fields: Partial<CorrectionEntry> = {}): CorrectionEntry {
  const { ticker } = security;
  return {
    ...base("correct"),
    type: "CORRECTION",
    ticker,
    quantity,
    amountEur: 0,
    reason: "other",
    ...fields,
  };
}

export function dividend(amountEur: number, fields: Partial<DividendEntry> = {}): DividendEntry {
  const amounts = { ...security, amountEur, amountLocal: amountEur };
  return { ...base("dividend"), type: "DIVIDEND", ...amounts, ...fields };
}

export function cash(
  type: CashEntry["type"],
  amountEur: number,
  fields: Partial<CashEntry> = {},
): CashEntry {
  return { ...base("cash"), type, amountEur, ...fields };
}

export function merge(fields: Partial<JournalEntry> = {}): JournalEntry {
  return { ...base("merge"), type: "MERGER", ticker: security.ticker, ...fields } as JournalEntry;
}
