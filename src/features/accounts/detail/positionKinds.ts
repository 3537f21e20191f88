/*
 * Sorts lines into three lists in such a way that each line lands in exactly one and keeps its
 * relative order.
 */
import type { ValuedPosition } from "../../../core/valuation/valuation";

export interface PositionsByKind {
  /** Valued by hand: managed funds and what no exchange quotes. */
  fondsGeresPositions: ValuedPosition[];
  etfPositions: ValuedPosition[];
  actionPositions: ValuedPosition[];
}

export function splitPositionsByKind(lines: readonly ValuedPosition[]): PositionsByKind {
  // Valuation by hand goes before the type: an ETF valued by hand is listed with the managed
  // funds. A missing flag counts as quoted, and any quoted type other than "ETF" falls under
  // actions.
  const quoted = lines.filter((line) => line.valorisationManuelle !== true);
  return {
    fondsGeresPositions: lines.filter((line) => line.valorisationManuelle === true),
    etfPositions: quoted.filter((line) => line.type === "ETF"),
    actionPositions: quoted.filter((line) => line.type !== "ETF"),
  };
}
