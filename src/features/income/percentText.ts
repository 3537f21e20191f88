/*
 * Turns a fraction into percent text: 0.05 is formatted as 5.
 */
import { formatPercent } from "../../core/format/numbers";

export function percentText(fraction: number, digits: number): string {
  return formatPercent(fraction * 100, false, digits);
}
