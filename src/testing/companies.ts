import type { Fundamentals } from "../core/market/fundamentals";
import type { QuotedPosition } from "../features/scoring/figures";
import { position } from "./positions";

export function share(fields: Partial<QuotedPosition> = {}): QuotedPosition {
  return { ...position(), ...fields };
}

/** A record in which only the given figures are known. */
export function company(figures: Partial<Fundamentals>): Fundamentals {
  return figures as Fundamentals;
}
