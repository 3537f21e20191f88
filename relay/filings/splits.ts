import { runPool } from "../../src/core/format/async";
import type { StockSplit } from "../../src/core/market/records";
import { type FiledHolding, holdingKey } from "./holdings";

const ASKED_AT_ONCE = 5;
/** A price that moved less between two quarters comes from the market, not from a split. */
const MOVED_BY = 4 / 3;

export type ReadSplits = (ticker: string) => Promise<readonly StockSplit[]>;

interface ComparedQuarters {
  current: readonly FiledHolding[];
  previous: readonly FiledHolding[];
  /** The last days of both. */
  since: string;
  until: string;
  tickers: ReadonlyMap<string, string | null>;
}

/**
 * The quarter before in the shares of this one: what a split has added wasn't bought. Forms don't tell of
 * splits, so the market is asked where the price of a share says that there may have been one.
 */
export async function inSharesOfNow(
  { current, previous, since, until, tickers }: ComparedQuarters,
  readSplits: ReadSplits,
): Promise<{ previous: FiledHolding[]; isComplete: boolean }> {
  const pricesNow = new Map(current.map((holding) => [holding.cusip, sharePrice(holding)]));
  const moved = previous.flatMap((holding) => {
    const ticker = tickers.get(holding.cusip);
    const rise = (pricesNow.get(holding.cusip) ?? Number.NaN) / sharePrice(holding);
    return ticker && Math.max(rise, 1 / rise) >= MOVED_BY ? [ticker] : [];
  });
  const factors = new Map<string, number>();
  let isComplete = true;
  await runPool([...new Set(moved)], ASKED_AT_ONCE, async (ticker) => {
    try {
      const splits = await readSplits(ticker);
      const between = splits.filter(({ date }) => date > since && date <= until);
      factors.set(
        ticker,
        between.reduce((all, { numerator, denominator }) => (all * numerator) / denominator, 1),
      );
    } catch {
      isComplete = false;
    }
  });
  const quantitiesNow = new Map(current.map((holding) => [holdingKey(holding), holding.quantity]));
  const inNewShares = (holding: FiledHolding): FiledHolding => {
    const factor = factors.get(tickers.get(holding.cusip) ?? "") ?? 1;
    if (factor === 1) return holding;
    const now = quantitiesNow.get(holdingKey(holding));
    const quantity = Math.floor(holding.quantity * factor);
    // Each manager is paid out the fraction of a share that his part would bring.
    const isSame = now !== undefined && Math.abs(now - quantity) < holding.formLines;
    return { ...holding, quantity: isSame ? now : quantity };
  };
  return { previous: previous.map(inNewShares), isComplete };
}

const sharePrice = ({ valueUsd, quantity }: FiledHolding) => valueUsd / quantity;
