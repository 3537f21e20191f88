import type { Position } from "../../../core/portfolio/records";
import { getMetalPreset } from "../../../core/reference/metalPresets";

/** In what a person counts a holding. A metal is stored by the gram, whatever its coins and bars. */
interface HeldUnit {
  kind: "piece" | "gram" | "unit";
  /** How much of the stored quantity is one of them. */
  size: number;
}

export function heldUnitOf(
  { type }: Pick<Position, "type">,
  presetId: string | undefined,
): HeldUnit {
  if (type !== "METAL") return { kind: "unit", size: 1 };
  const preset = getMetalPreset(presetId ?? "");
  return preset ? { kind: "piece", size: preset.fineGrams } : { kind: "gram", size: 1 };
}
