import { positionAccountId } from "../../core/accounts/rules";
import type { PositionKey } from "../../core/requests/openers";
import type { ValuedPosition } from "../../core/valuation/valuation";

/** A line with an id is found by it alone: its neighbour must not open in its place. */
export function findShownLine(
  lines: readonly ValuedPosition[],
  { id, ticker, compteId }: PositionKey,
): ValuedPosition | undefined {
  if (id) return lines.find((line) => line.id === id);
  const ofTicker = lines.filter((line) => line.ticker === ticker);
  if (!compteId) return ofTicker[0];
  return ofTicker.find((line) => positionAccountId(line) === compteId);
}
