import type { ValuedPosition } from "../../../core/valuation/valuation";
import { i18n } from "../../../i18n/i18n";

const TAGS: Record<string, string> = { METAL: "metaux", CRYPTO: "crypto" };

/** Metals and crypto assets say what they are; other lines where they lie. */
export function positionAccountTag({ type, compte }: ValuedPosition): string {
  const tag = TAGS[type];
  return tag ? i18n.t(`accountTag.${tag}`) : compte;
}
