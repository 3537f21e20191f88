/*
 * Draws the fields for the quantity and the unit cost of a purchase, typed directly or, for a
 * metal that has presets, as a number of pieces and a cost per piece. The presence of metalUnit in
 * the form is the mode itself: set means pieces, undefined means grams. Plain edits go out through
 * change as partial forms. Edits of pieces go through setForm and withMetalUnit, which works
 * quantite, prixRevient and libelle out again, so that the form holds grams in both modes.
 */
import type { Dispatch, SetStateAction } from "react";
import { useTranslation } from "react-i18next";
import type { Envelope } from "../../core/accounts/records";
import { listMetalPresets } from "../../core/reference/metalPresets";
import { getMetal } from "../../core/reference/metals";
import { AmountInput } from "../../ui/AmountInput";
import { Field, TextInput } from "../../ui/Field";
import { PresetOptions } from "../../ui/PresetOptions";
import { SegmentedSwitch } from "../../ui/SegmentedSwitch";
import { Select } from "../../ui/Select";
import { type AddPositionForm, type MetalUnitForm, withMetalUnit } from "./addPositionForm";

const TEXTS = "addPosition";

interface PurchaseFieldsProps {
  form: AddPositionForm;
  /**
   * For edits that stand on their own and need nothing from the rest of the form.
   */
  change: (changes: Partial<AddPositionForm>) => void;
  /**
   * Needed beside change because withMetalUnit computes from the whole form, such as the label
   * already there.
   */
  setForm: Dispatch<SetStateAction<AddPositionForm>>;
  compte: Envelope;
}

/** How much was bought, and for how much. */
export function PurchaseFields({ form, change, setForm, compte }: PurchaseFieldsProps) {
  const { t } = useTranslation();
  // A purchase in a PEA is labelled in euros even if the form holds "USD"; buildAddedPosition
  // makes the same choice when it writes the line.
  const currency = compte === "PEA" ? "EUR" : form.devise;
  const isMetal = form.type === "METAL";
  // Where this list is empty the switch is not drawn, and chooseMode cannot start a count of
  // pieces.
  const presets = isMetal ? listMetalPresets(getMetal(form.ticker)?.key ?? "") : [];
  // Ends the translation keys: "qtyLabel" becomes "qtyLabelMetal" for a metal.
  const kind = isMetal ? "Metal" : "";
  const { metalUnit } = form;
  const firstPreset = presets[0];
  // The updater starts from the newest form, so that other fields changed since the last drawing
  // are kept.
  const countPieces = (unit: MetalUnitForm) => setForm((current) => withMetalUnit(current, unit));
  // Merges into the unit last drawn: a new count keeps the preset and the cost per piece, and the
  // grams are worked out again. In grams there is no unit and nothing happens.
  const changeUnit = (changes: Partial<MetalUnitForm>) =>
    metalUnit && countPieces({ ...metalUnit, ...changes });
  // Pieces start with the first preset and empty amounts, which also empties the quantity and the
  // cost of before. Going back to grams drops only metalUnit: the grams and the cost per gram
  // worked out from the pieces stay and can be edited.
  const chooseMode = (mode: "grams" | "units") =>
    mode === "units" && firstPreset
      ? countPieces({ presetId: firstPreset.id, count: "", costPerPiece: "" })
      : change({ metalUnit: undefined });

  // The recap in grams needs a quantite, which withMetalUnit empties as long as the count gives no
  // weight. The label field depends on the metal alone and so stands below both modes.
  return (
    <fieldset className="space-y-4">
      <legend className="mb-2 font-medium">{t(`${TEXTS}.purchaseInfo`)}</legend>
      {presets.length > 0 && (
        <SegmentedSwitch
          label={t(`${TEXTS}.metalUnit.presetLabel`)}
          value={metalUnit ? "units" : "grams"}
          onChange={chooseMode}
          options={[
            { value: "grams", label: t(`${TEXTS}.metalUnit.modeGrams`) },
            { value: "units", label: t(`${TEXTS}.metalUnit.modeUnits`) },
          ]}
        />
      )}
      {metalUnit ? (
        <>
          <Field label={t(`${TEXTS}.metalUnit.presetLabel`)} required>
            <Select
              value={metalUnit.presetId}
              onChange={(event) => changeUnit({ presetId: event.target.value })}
            >
              <PresetOptions presets={presets} />
            </Select>
          </Field>
          <div className="grid items-end gap-4 sm:grid-cols-2">
            <Field label={t(`${TEXTS}.metalUnit.countLabel`)} required>
              <AmountInput
                value={metalUnit.count}
                placeholder={t(`${TEXTS}.metalUnit.countPlaceholder`)}
                onChange={(count) => changeUnit({ count })}
              />
            </Field>
            <Field label={t(`${TEXTS}.metalUnit.costPerPieceLabel`, { currency })} required>
              <AmountInput
                value={metalUnit.costPerPiece}
                placeholder={t(`${TEXTS}.prPlaceholder`)}
                onChange={(costPerPiece) => changeUnit({ costPerPiece })}
              />
            </Field>
          </div>
          {form.quantite && (
            <p id="metal-unit-grams" className="text-sm text-muted">
              {t(`${TEXTS}.metalUnit.gramsRecap`, { grams: form.quantite })}
            </p>
          )}
        </>
      ) : (
        <>
          <div className="grid items-end gap-4 sm:grid-cols-[3fr_2fr]">
            <Field label={t(`${TEXTS}.qtyLabel${kind}`)} required>
              <AmountInput
                value={form.quantite}
                autoFocus={form.mode === "search"}
                className="*:placeholder:text-xs"
                placeholder={t(`${TEXTS}.qtyPlaceholder${kind}`)}
                onChange={(quantite) => change({ quantite })}
              />
            </Field>
            <Field label={t(`${TEXTS}.prLabel${kind}`, { currency })} required>
              <AmountInput
                value={form.prixRevient}
                className="*:placeholder:text-xs"
                placeholder={t(`${TEXTS}.prPlaceholder`)}
                onChange={(prixRevient) => change({ prixRevient })}
              />
            </Field>
          </div>
          {currency === "GBP" && <p className="text-sm text-muted">{t("common.pence")}</p>}
        </>
      )}
      {isMetal && (
        <Field label={t(`${TEXTS}.metalLabelLabel`)} hint={t(`${TEXTS}.metalLabelHint`)}>
          <TextInput
            value={form.libelle}
            placeholder={t(`${TEXTS}.metalLabelPlaceholder`)}
            onChange={(event) => change({ libelle: event.target.value })}
          />
        </Field>
      )}
    </fieldset>
  );
}
