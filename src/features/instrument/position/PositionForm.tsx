/*
 * Edits the quantity, the cost and, for a metal, the label and the way of counting it. Typing goes
 * into one draft, which is compared with the line as it was on opening; the outcome decides
 * whether saving is possible and what is written. On saving, these differences are applied to the
 * stored position, and the form closes once that has succeeded.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { dayKey } from "../../../core/format/calendar";
import { formatQuantity } from "../../../core/format/numbers";
import { changeLine } from "../../../core/portfolio/lines/changeLine";
import {
  getMetalPreset,
  heldUnitOf,
  listMetalPresets,
  metalPresetGrams,
  metalPresetLabel,
} from "../../../core/reference/metalPresets";
import { getMetal } from "../../../core/reference/metals";
import { alertSaveFailure } from "../../../core/requests/saveFailure";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { AmountInput } from "../../../ui/AmountInput";
import { Button } from "../../../ui/Button";
import { ClampedNumberInput } from "../../../ui/ClampedNumberInput";
import { Field, TextInput } from "../../../ui/Field";
import { PresetOptions } from "../../../ui/PresetOptions";
import { Select } from "../../../ui/Select";
import { useSubmitOnce } from "../../../ui/useSubmitOnce";
import { changesOfDraft, draftOf, withEdits, withPreset } from "./positionEdits";

const TEXTS = "positionDetail";

interface PositionFormProps {
  line: ValuedPosition;
  onClose: () => void;
}

/** Opens with what the line holds at that moment. */
export function PositionForm({ line, onClose }: PositionFormProps) {
  const { t } = useTranslation();
  // Kept from the first render on, so a line revalued while the form is open doesn't count as an
  // edit: the draft is compared with the values it started from.
  const [shown] = useState(line);
  // The initialiser runs on the first render alone, so a later `line` doesn't overwrite what has
  // been typed.
  const [draft, setDraft] = useState(() => draftOf(line));
  const barWord = t("addPosition.metalUnit.bar");
  // Two outcomes must be told apart: no result at all blocks saving and disables the button,
  // whereas an empty object means that nothing differs and the form may simply close.
  const changes = changesOfDraft(shown, draft, barWord);
  // Merges into the draft of the current render, so fields that change together belong in one
  // call; a second call in the same event would start from the old draft again.
  const change = (typed: Partial<typeof draft>) => setDraft({ ...draft, ...typed });
  const handleSavePositionEdits = async () => {
    if (!changes) return;
    try {
      if (Object.keys(changes).length > 0) {
        // Works on the position handed over by changeLine, not on the valued line on screen, so
        // the edits are laid over what is stored at that moment. The day is taken when saving, not
        // when the form opened.
        await changeLine(line, (stored) => withEdits(stored, changes, dayKey(new Date())));
      }
      // Reached after the write or when there was nothing to write. A failed write jumps to the
      // catch instead, which leaves the form open with the draft intact.
      onClose();
    } catch (failure) {
      await alertSaveFailure(failure);
    }
  };
  // The button gets this wrapped `submit` rather than the handler itself; `busy` also locks Cancel
  // while a save is running.
  const { submit, busy } = useSubmitOnce(handleSavePositionEdits);

  const isMetal = line.type === "METAL";
  // For a metal that isn't recognised the lookup falls back to an empty key. With an empty list
  // the select below is left out, as it is for a line that already has a metalUnit.
  const presets = isMetal ? listMetalPresets(getMetal(line.ticker)?.key ?? "") : [];
  // Follows the draft, not the line: picking a preset swaps the quantity field for a whole count
  // of at least 1, and going back to grams swaps it again.
  const preset = getMetalPreset(draft.presetId);
  return (
    <div className="space-y-4">
      {isMetal && (
        <Field label={t(`${TEXTS}.position.metalLabel`)}>
          <TextInput
            value={draft.label}
            onChange={(event) => change({ label: event.target.value })}
          />
        </Field>
      )}
      {presets.length > 0 && !line.metalUnit && (
        <Field
          label={t(`${TEXTS}.position.metalManageBy`)}
          hint={preset && t(`${TEXTS}.position.metalManageByHint`)}
        >
          <Select
            data-testid="metal-convert-preset"
            value={draft.presetId}
            onChange={(event) => setDraft(withPreset(line, draft, event.target.value))}
          >
            <option value="">{t(`${TEXTS}.position.metalManageByGrams`)}</option>
            <PresetOptions presets={presets} />
          </Select>
        </Field>
      )}
      <div className="grid gap-4 sm:grid-cols-2">
        {preset ? (
          <Field
            label={t(`${TEXTS}.position.metalCount`, { preset: metalPresetLabel(preset, barWord) })}
            hint={t("addPosition.metalUnit.gramsRecap", {
              grams: formatQuantity(metalPresetGrams(preset.id, draft.count)),
            })}
          >
            <ClampedNumberInput
              data-testid="metal-count-input"
              inputMode="numeric"
              integer
              min={1}
              value={draft.count}
              onChange={(count) => change({ count })}
            />
          </Field>
        ) : (
          <Field label={t(`${TEXTS}.position.quantity`)}>
            <AmountInput value={draft.quantity} onChange={(quantity) => change({ quantity })} />
          </Field>
        )}
        <Field label={t(`${TEXTS}.position.costPrice.${heldUnitOf(line, draft.presetId).kind}`)}>
          <AmountInput
            value={draft.cost}
            onChange={(cost) => change({ cost })}
            unit={line.devise}
          />
        </Field>
      </div>
      <div className="flex gap-2">
        <Button variant="primary" onClick={submit} loading={busy} disabled={!changes}>
          {t(`${TEXTS}.actions.save`)}
        </Button>
        <Button variant="ghost" onClick={onClose} disabled={busy}>
          {t(`${TEXTS}.actions.cancel`)}
        </Button>
      </div>
    </div>
  );
}
