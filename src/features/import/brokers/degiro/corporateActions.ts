import { groupBy } from "../../../../core/format/groupBy";
import type { DraftEntry, RowOutcome } from "../../toolbox/collector";
import { contentKey } from "../../toolbox/ids";
import { namedSecurity } from "../../toolbox/securities";
import { sharesAlone } from "../../toolbox/shares";
import type { TradeDraft } from "../../toolbox/trades";

/*
 * Corporate actions stand among the trades, as if somebody had sold the old shares and bought the new
 * ones. No order has made them, and nothing names them.
 */

export type TradeOutcome = RowOutcome & { entry: TradeDraft };

const dayOf = ({ entry }: TradeOutcome) => entry.date.slice(0, 10);
const isDeparture = ({ entry }: TradeOutcome) => entry.type === "SELL";

const missingEur = ({ entry: went }: TradeOutcome, { entry: came }: TradeOutcome) =>
  went.amountEur + came.amountEur;

/** Prices are rounded, which tells with many shares. What came is worth less where money came with it. */
const isWorthNoMore = (went: TradeOutcome, came: TradeOutcome) =>
  missingEur(went, came) > -Math.max(0.05, went.entry.amountEur / 1000);

/** But for a fraction of a share, which is paid out. */
const isWorthAsMuch = (went: TradeOutcome, came: TradeOutcome) =>
  isWorthNoMore(went, came) &&
  missingEur(went, came) < Math.abs(came.entry.amountEur / came.entry.quantity);

/**
 * What went and what came on one day: shares of one ISIN, or else those that were worth as much, or came
 * with money. Without a price, shares that are taken off and new rights would look alike.
 */
function findExchanges(rowsOfDay: readonly TradeOutcome[]) {
  const left = new Set(rowsOfDay);
  const exchanges: [went: TradeOutcome, came: TradeOutcome][] = [];
  const pair = (belong: (went: TradeOutcome, came: TradeOutcome) => boolean) => {
    for (const went of rowsOfDay.filter(isDeparture)) {
      const missingOf = (came: TradeOutcome) => Math.abs(missingEur(went, came));
      const [came] = [...left]
        .filter((one) => !isDeparture(one) && belong(went, one))
        .sort((a, b) => missingOf(a) - missingOf(b));
      if (!came || !left.has(went)) continue;
      exchanges.push([went, came]);
      left.delete(went);
      left.delete(came);
    }
  };
  pair((went, came) => went.entry.isin === came.entry.isin);
  pair((went, came) => came.entry.priceLocal > 0 && isWorthAsMuch(went, came));
  pair((went, came) => came.entry.priceLocal > 0 && isWorthNoMore(went, came));
  return { exchanges, alone: [...left] };
}

function sharesOf({ entry }: TradeOutcome) {
  const { date, type, quantity } = entry;
  return { date, ...namedSecurity(entry), quantity: type === "SELL" ? -quantity : quantity };
}

function exchangeEntries(
  went: TradeOutcome,
  came: TradeOutcome,
): [row: TradeOutcome, entry: DraftEntry][] {
  const cashEur = missingEur(went, came);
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
function readUnpaid(row: TradeOutcome): DraftEntry {
  const isRight = /-RTS$/i.test(row.entry.instrumentName ?? "");
  if (isDeparture(row) && !isRight) return { type: "MERGER", ...sharesOf(row) };
  return sharesAlone({ ...sharesOf(row), ...(!isDeparture(row) && { isCostUnknown: true }) });
}

/** What rows without an order mean. One that was paid for, and belongs to no other, is a trade after all. */
export function readCorporateActions(
  rows: readonly TradeOutcome[],
): ReadonlyMap<TradeOutcome, RowOutcome> {
  const read = [...groupBy(rows, dayOf).values()].flatMap((rowsOfDay) => {
    const { exchanges, alone } = findExchanges(rowsOfDay);
    const unpaid = alone.filter(({ entry }) => entry.amountEur === 0);
    return [
      ...exchanges.flatMap(([went, came]) => exchangeEntries(went, came)),
      ...unpaid.map((row): [TradeOutcome, DraftEntry] => [row, readUnpaid(row)]),
    ];
  });
  // Each keeps the id of the trade that the first importer took it for.
  return new Map(read.map(([row, entry]) => [row, { ...row, idKind: row.entry.type, entry }]));
}
