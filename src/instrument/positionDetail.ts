import { createStore } from "zustand/vanilla";
import { positionAccountId } from "../core/accounts/rules";
import type { ValuedPosition } from "../core/valuation/valuation";

/** Names a held line: by its own id, else by its security and its account. */
export interface PositionKey {
  id?: string | undefined;
  ticker: string;
  compteId?: string | undefined;
}

export const positionDetailStore = createStore<{ shown: PositionKey | null }>()(() => ({
  shown: null,
}));

export function openPositionDetail({ id, ticker, compteId }: PositionKey): void {
  positionDetailStore.setState({ shown: { id, ticker, compteId } });
}

export function closePositionDetail(): void {
  positionDetailStore.setState({ shown: null });
}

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
