import { roundCents } from "../../../core/format/numbers";
import { amountToText, parseAmount } from "../../../core/format/parseAmount";
import { type PositionChanges, withChanges } from "../../../core/portfolio/lines/lines";
import { withSaid } from "../../../core/portfolio/lines/saidOfLine";
import type { Position } from "../../../core/portfolio/records";
import {
  getMetalPreset,
  heldUnitOf,
  metalPresetGrams,
  metalPresetLabel,
  relabelMetalPosition,
} from "../../../core/reference/metalPresets";

/** What the user types about a line; the amounts as texts. */
export interface PositionDraft {
  quantity: string;
  /** Of one gram, one piece or one share, as the line is counted. */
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
    cost: line.isCostUnknown ? "" : costText(line, line.metalUnit?.presetId, line.prixRevient),
    label: line.libelle ?? "",
    count: line.metalUnit?.count ?? 1,
    presetId: line.metalUnit?.presetId ?? "",
  };
}

/** Of a piece in cents; anything else as it was typed. */
function costText(line: Position, presetId: string | undefined, storedCost: number): string {
  const { kind, size } = heldUnitOf(line, presetId);
  return amountToText(kind === "piece" ? roundCents(storedCost * size) : storedCost);
}

/** Another way of counting the same metal: its cost stays what it was. */
export function withPreset(line: Position, draft: PositionDraft, presetId: string): PositionDraft {
  const cost = storedCostOf(line, draft);
  return { ...draft, presetId, cost: cost === undefined ? "" : costText(line, presetId, cost) };
}

/** What is stored: the cost of a gram or a share. */
function storedCostOf(line: Position, { cost, presetId }: PositionDraft): number | undefined {
  if (line.isCostUnknown && cost.trim() === "") return line.prixRevient;
  const typed = readHeld(cost);
  const { kind, size } = heldUnitOf(line, presetId);
  if (typed === undefined || kind !== "piece") return typed;
  // The cents of a piece are less exact than what is stored of a gram.
  const isSame = roundCents(line.prixRevient * size) === roundCents(typed);
  return isSame ? line.prixRevient : typed / size;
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
  const prixRevient = storedCostOf(line, draft);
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

/** A figure that the user left alone keeps its day: he said nothing of it. */
export function withEdits(line: Position, changes: PositionChanges, today: string): Position {
  const { quantite, prixRevient, ...words } = changes;
  const named = withChanges(line, words);
  if (quantite === undefined && prixRevient === undefined) return named;
  return withSaid(named, {
    date: today,
    ...(quantite !== undefined && { quantite }),
    ...(prixRevient !== undefined && { prixRevient }),
  });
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
