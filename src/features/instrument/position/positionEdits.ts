import { amountToText, parseAmount } from "../../../core/format/parseAmount";
import type { PositionChanges } from "../../../core/portfolio/lines";
import type { Position } from "../../../core/portfolio/records";
import {
  getMetalPreset,
  metalPresetGrams,
  metalPresetLabel,
  relabelMetalPosition,
} from "../../../core/reference/metalPresets";

/** What the user types about a line; the amounts as texts. */
export interface PositionDraft {
  quantity: string;
  cost: string;
  label: string;
  /** Pieces of a metal, where the line is followed in coins or bars. */
  count: number;
  /** Empty for a metal that is followed in grams. */
  presetId: string;
}

export function draftOf(line: Position): PositionDraft {
  return {
    quantity: amountToText(line.quantite),
    cost: amountToText(line.prixRevient),
    label: line.libelle ?? "",
    count: line.metalUnit?.count ?? 1,
    presetId: line.metalUnit?.presetId ?? "",
  };
}

function readHeld(text: string): number | undefined {
  const amount = parseAmount(text);
  return amount !== null && amount >= 0 ? amount : undefined;
}

/** Only what differs from the line; nothing at all while a text can't be read. */
export function changesOfDraft(
  line: Position,
  draft: PositionDraft,
  barWord: string,
): PositionChanges | undefined {
  const isCounted = line.type === "METAL" && draft.presetId !== "";
  const pieces = isCounted ? countedPieces(line, draft, barWord) : undefined;
  const quantite = isCounted ? pieces?.quantite : readHeld(draft.quantity);
  const prixRevient = readHeld(draft.cost);
  if (quantite === undefined || prixRevient === undefined) return undefined;
  const libelle = (pieces?.libelle ?? draft.label.trim()) || undefined;
  const { presetId, count } = line.metalUnit ?? {};
  const isRecounted = pieces && (presetId !== draft.presetId || count !== pieces.count);
  return {
    ...(quantite !== line.quantite && { quantite }),
    ...(prixRevient !== line.prixRevient && { prixRevient }),
    ...(isRecounted && { metalUnit: { presetId: draft.presetId, count: pieces.count } }),
    ...(line.type === "METAL" && libelle !== line.libelle && { libelle }),
  };
}

function countedPieces(line: Position, { presetId, count, label }: PositionDraft, barWord: string) {
  const preset = getMetalPreset(presetId);
  if (!preset) return undefined;
  const presetLabel = metalPresetLabel(preset, barWord);
  if (!line.metalUnit) {
    // A name that the user gives while he converts the line is his own.
    const isOwnLabel = label.trim() !== "" && label.trim() !== line.libelle?.trim();
    const pieces = Math.floor(count);
    const quantite = metalPresetGrams(presetId, pieces);
    const libelle = isOwnLabel ? label.trim() : `${pieces} × ${presetLabel}`;
    return quantite > 0 ? { quantite, count: pieces, libelle } : undefined;
  }
  const relabelled = relabelMetalPosition({
    presetId,
    newCount: count,
    presetLabel,
    currentLabel: label,
  });
  return relabelled && { ...relabelled, quantite: relabelled.grams, libelle: relabelled.label };
}
