import type { DraftEntry, RowOutcome } from "../../toolbox/collector";
import { contentKey } from "../../toolbox/ids";
import type { TradeDraft } from "../../toolbox/trades";

/*
 * Corporate actions stand among the trades, as if somebody had sold the old shares and bought the new
 * ones. No order has made them, and nothing names them.
 */

export type TradeOutcome = RowOutcome & { entry: TradeDraft };

const dayOf = ({ entry }: TradeOutcome) => entry.date.slice(0, 10);
const isDeparture = ({ entry }: TradeOutcome) => entry.type === "SELL";

/** Cash for a fraction of a share may be missing from what came. */
function isWorthAsMuch({ entry: went }: TradeOutcome, { entry: came }: TradeOutcome): boolean {
  const missingEur = went.amountEur + came.amountEur;
  return missingEur > -0.05 && missingEur < Math.abs(came.amountEur / came.quantity);
}

/**
 * What went and what came on one day: shares of one ISIN, or else those that were worth as much. Without
 * a price, shares that are taken off and new rights of the same day would look alike.
 */
function findExchanges(rows: readonly TradeOutcome[]) {
  const left = new Set(rows);
  const exchanges: [went: TradeOutcome, came: TradeOutcome][] = [];
  const pair = (belong: (went: TradeOutcome, came: TradeOutcome) => boolean) => {
    for (const went of rows.filter(isDeparture)) {
      const missingOf = ({ entry }: TradeOutcome) =>
        Math.abs(went.entry.amountEur + entry.amountEur);
      const [came] = [...left]
        .filter((one) => !isDeparture(one) && dayOf(one) === dayOf(went) && belong(went, one))
        .sort((a, b) => missingOf(a) - missingOf(b));
      if (!came || !left.has(went)) continue;
      exchanges.push([went, came]);
      left.delete(went);
      left.delete(came);
    }
  };
  pair((went, came) => went.entry.isin === came.entry.isin);
  pair((went, came) => went.entry.priceLocal > 0 && isWorthAsMuch(went, came));
  return { exchanges, alone: [...left] };
}

function sharesOf({ entry }: TradeOutcome) {
  const { date, ticker, isin, instrumentName, type, quantity } = entry;
  return {
    date,
    ticker,
    ...(isin && { isin }),
    ...(instrumentName && { instrumentName }),
    quantity: type === "SELL" ? -quantity : quantity,
  };
}

function exchangeEntries(
  went: TradeOutcome,
  came: TradeOutcome,
): [row: TradeOutcome, entry: DraftEntry][] {
  const cashEur = went.entry.amountEur + came.entry.amountEur;
  const brokerCorporateActionId = contentKey(dayOf(went), went.entry.isin, went.entry.quantity);
  const side = (row: TradeOutcome): DraftEntry => ({
    type: "MERGER",
    ...sharesOf(row),
    valueEur: Math.abs(row.entry.amountEur),
    brokerCorporateActionId,
    ...(row === came && Math.abs(cashEur) >= 0.005 && { amountEur: cashEur }),
  });
  return [
    [went, side(went)],
    [came, side(came)],
  ];
}

/** Shares that came or went without money. What they were taken for, the account statement tells. */
function sharesAlone(row: TradeOutcome): DraftEntry {
  const isRight = /-RTS$/i.test(row.entry.instrumentName ?? "");
  if (isDeparture(row) && !isRight) return { type: "MERGER", ...sharesOf(row) };
  const shares: DraftEntry = {
    type: "CORRECTION",
    ...sharesOf(row),
    amountEur: 0,
    reason: "other",
  };
  return isDeparture(row) ? shares : { ...shares, isCostUnknown: true };
}

/** What rows without an order mean. One that was paid for, and belongs to no other, is a trade after all. */
export function readCorporateActions(
  rows: readonly TradeOutcome[],
): ReadonlyMap<TradeOutcome, RowOutcome> {
  const { exchanges, alone } = findExchanges(rows);
  const read = exchanges.flatMap(([went, came]) => exchangeEntries(went, came));
  for (const row of alone) {
    if (row.entry.amountEur === 0) read.push([row, sharesAlone(row)]);
  }
  // Each keeps the id of the trade that earlier versions took it for.
  return new Map(read.map(([row, entry]) => [row, { ...row, idKind: row.entry.type, entry }]));
}
