import { i18n } from "../../i18n/i18n";
import { roundCents } from "../format/numbers";
import { amountToText } from "../format/parseAmount";
import { TROY_OUNCE_GRAMS } from "./metals";

/** A common coin or bar, with the fine metal in one piece. */
export interface MetalPreset {
  id: string;
  metalKey: "or" | "argent";
  kind: "coin" | "bar";
  fineGrams: number;
  coinName?: string;
}

function coin(id: string, coinName: string, fineGrams = TROY_OUNCE_GRAMS): MetalPreset {
  return {
    id,
    metalKey: id.startsWith("or-") ? "or" : "argent",
    kind: "coin",
    fineGrams,
    coinName,
  };
}

function bar(metalKey: MetalPreset["metalKey"], fineGrams: number): MetalPreset {
  return { id: `${metalKey}-lingot-${fineGrams}`, metalKey, kind: "bar", fineGrams };
}

export const METAL_PRESETS: readonly MetalPreset[] = [
  coin("or-napoleon-20", "Napoléon 20 F", 5.8064),
  coin("or-napoleon-40", "Napoléon 40 F", 11.6129),
  coin("or-napoleon-10", "Napoléon 10 F", 2.9032),
  coin("or-20f-suisse", "20 F Suisse (Vreneli)", 5.8064),
  coin("or-souverain", "Souverain", 7.3224),
  coin("or-krugerrand-1oz", "Krugerrand 1 oz"),
  coin("or-maple-1oz", "Maple Leaf 1 oz"),
  coin("or-philharmonique-1oz", "Philharmonique 1 oz"),
  coin("or-eagle-1oz", "American Eagle 1 oz"),
  coin("or-50pesos", "50 Pesos (Centenario)", 37.5),
  ...[1, 2, 5, 10, 20, 50, 100, 250, 500, 1000].map((grams) => bar("or", grams)),
  coin("ag-maple-1oz", "Maple Leaf 1 oz"),
  coin("ag-philharmonique-1oz", "Philharmonique 1 oz"),
  coin("ag-eagle-1oz", "American Eagle 1 oz"),
  ...[100, 250, 500, 1000].map((grams) => bar("argent", grams)),
];

const presetsById = new Map(METAL_PRESETS.map((preset) => [preset.id, preset]));

function toMilligram(grams: number): number {
  return Math.round(grams * 1000) / 1000;
}

export function getMetalPreset(id: string): MetalPreset | undefined {
  return presetsById.get(id);
}

export function listMetalPresets(metalKey: string): MetalPreset[] {
  return METAL_PRESETS.filter((preset) => preset.metalKey === metalKey);
}

/** Fine grams in that many pieces; 0 when the preset or the count is none. */
export function metalPresetGrams(id: string, count: number): number {
  const preset = getMetalPreset(id);
  if (!preset || !Number.isFinite(count) || count <= 0) return 0;
  return toMilligram(preset.fineGrams * count);
}

export function metalPresetLabel(preset: MetalPreset, barWord: string): string {
  if (preset.coinName) return preset.coinName;
  const { fineGrams } = preset;
  const weight =
    fineGrams >= 1000 ? `${toMilligram(fineGrams / 1000)} kg` : `${toMilligram(fineGrams)} g`;
  return `${barWord} ${weight}`;
}

/** Grams in one piece; 1 for what is counted as it is stored. */
export const sizeOfPiece = (presetId: string | undefined): number =>
  getMetalPreset(presetId ?? "")?.fineGrams ?? 1;

/** The grams that are stored of coins are rounded: the exact ones, so that all of them can be sold. */
export function exactGrams(grams: number, unit: { presetId: string; count: number } | undefined) {
  const isOfUnit = unit && metalPresetGrams(unit.presetId, unit.count) === grams;
  return isOfUnit ? unit.count * sizeOfPiece(unit.presetId) : grams;
}

/** "3 × Napoléon 20 F", and the name alone once none is left. */
export function piecesLabel(presetId: string, count: number): string {
  const preset = getMetalPreset(presetId);
  if (!preset) return "";
  const name = metalPresetLabel(preset, i18n.t("addPosition.metalUnit.bar"));
  return roundCents(count) > 0 ? `${amountToText(roundCents(count))} × ${name}` : name;
}

/** A name of the user's own, and not one that tells a number of coins or bars, in any language. */
export function isOwnLabel(label: string | undefined): boolean {
  const pieceName = /^[\d.,]+\s*×\s*(.*)$/.exec(label?.trim() ?? "")?.[1];
  const [barWord = ""] = pieceName?.split(" ") ?? [];
  const isOfPieces = METAL_PRESETS.some((one) => metalPresetLabel(one, barWord) === pieceName);
  return Boolean(label?.trim()) && !isOfPieces;
}

/** A line held in pieces whose count changes; nothing when no whole piece is left. */
export function relabelMetalPosition(change: {
  presetId: string;
  newCount: number;
  presetLabel: string;
  currentLabel: string | undefined;
}): { grams: number; count: number; label: string } | undefined {
  const { presetId, presetLabel } = change;
  const count = Math.floor(change.newCount);
  const grams = metalPresetGrams(presetId, count);
  if (grams <= 0) return undefined;

  const currentLabel = change.currentLabel?.trim() ?? "";
  const pieceName = /^\d+\s*×\s*(.*)$/s.exec(currentLabel)?.[1];
  const isOurs = currentLabel === "" || pieceName === presetLabel;
  return { grams, count, label: isOurs ? `${count} × ${presetLabel}` : currentLabel };
}

/** In what a person counts a holding. A metal is stored by the gram, whatever its coins and bars. */
export interface HeldUnit {
  kind: "piece" | "gram" | "unit";
  /** How much of the stored quantity is one of them. */
  size: number;
}

export function heldUnitOf(
  { type }: { type?: string | undefined },
  presetId: string | undefined,
): HeldUnit {
  if (type !== "METAL") return { kind: "unit", size: 1 };
  const preset = getMetalPreset(presetId ?? "");
  return preset ? { kind: "piece", size: preset.fineGrams } : { kind: "gram", size: 1 };
}
