/*
 * Reads an instrument's splits from the events of its chart over the longest range, drops
 * incomplete ones and sorts the rest by date. The monthly interval keeps the prices that come
 * along few.
 */
import type { FinanceReader } from "../../src/core/market/financeReader";
import type { StockSplit } from "../../src/core/market/records";
import { dayOf, fieldsOf, numberOf } from "../../src/core/market/serviceValues";

/** Every split of the instrument, oldest first. */
export async function readSplits(reader: FinanceReader, symbol: string): Promise<StockSplit[]> {
  const chart = await reader.fetchChart(symbol, {
    range: "max",
    interval: "1mo",
    events: "split",
  });
  return Object.values(fieldsOf(fieldsOf(chart.events).splits))
    .map(fieldsOf)
    .flatMap((event) => {
      const date = dayOf(event.date);
      const numerator = numberOf(event.numerator);
      const denominator = numberOf(event.denominator);
      // Null and zero both go: a ratio needs two real numbers.
      if (!date || !numerator || !denominator) return [];
      // 4 for 1 is forward, 1 for 10 is reverse.
      const direction: StockSplit["direction"] = numerator > denominator ? "forward" : "reverse";
      return [{ date, numerator, denominator, direction }];
    })
    .sort((a, b) => a.date.localeCompare(b.date));
}
