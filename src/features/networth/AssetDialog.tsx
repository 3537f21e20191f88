/*
 * Edits one existing wealth item in a dialog. The item is turned into a form once, and that first
 * form stays as the baseline: saving compares the current form with it and sends the difference.
 * The category decides which fields appear, the opening date and start month for cash or a value
 * for anything else. The dialog closes after a successful save and stays open after a failed one.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { currentMonth, dayKey } from "../../core/format/calendar";
import { CURRENCY_SYMBOLS } from "../../core/reference/currencies";
import { alertSaveFailure } from "../../core/requests/saveFailure";
import { isCashCategory, WEALTH_CATEGORIES } from "../../core/wealth/categories";
import type { WealthCategory, WealthItem } from "../../core/wealth/records";
import { AmountInput } from "../../ui/AmountInput";
import { DialogFrame } from "../../ui/DialogFrame";
import { Field, TextInput } from "../../ui/Field";
import { Notice } from "../../ui/Notice";
import { Select } from "../../ui/Select";
import { useSubmitOnce } from "../../ui/useSubmitOnce";
import { OwnerSelect } from "../household/OwnerSelect";
import { changeItem } from "../reconciliation/items";
import {
  type AssetForm,
  assetFormOf,
  assetPatchOf,
  canSaveAsset,
  isStartPossible,
} from "./assetForm";
import { WealthCurrencySelect } from "./WealthCurrencySelect";

interface AssetDialogProps {
  existing: WealthItem;
  onClose: () => void;
}

/**
 * The fields follow the category at once. Switching it replaces nothing else in the form, so a
 * value typed before is back when the category is.
 */
export function AssetDialog({ existing, onClose }: AssetDialogProps) {
  const { t } = useTranslation();
  // Set on mount and never again. A changed existing prop does not reach the form, so another item
  // needs a new mount, for example through a key.
  const [shown] = useState(() => assetFormOf(existing));
  // Starts as the very same object as the baseline; changes make copies and leave the baseline as
  // it was.
  const [form, setForm] = useState(shown);
  // Builds on the form of the current render. Fields that change together belong in one call,
  // because a second call in the same event would start from the old form and drop the first
  // change.
  const change = (changes: Partial<AssetForm>) => setForm({ ...form, ...changes });
  const { category, devise } = form;

  const { submit, busy } = useSubmitOnce(async () => {
    // Both forms are needed: the patch describes what differs from the form as first shown, not
    // from the item as it may be stored by now.
    const patch = assetPatchOf(form, shown);
    try {
      // Without a patch there is nothing to send, and the dialog just closes.
      if (patch) await changeItem(existing.id, patch);
      // Must stay behind the awaited save. If that rejects, this line is skipped and the entries
      // remain on screen for another try.
      onClose();
    } catch (error) {
      // Awaited, so the submission counts as unfinished until the alert has settled.
      await alertSaveFailure(error);
    }
  });

  return (
    <DialogFrame
      open
      onClose={onClose}
      title={t("patrimoine.assetDialog.titleEdit")}
      cancelLabel={t("patrimoine.cancel")}
      submitLabel={t("patrimoine.save")}
      submitDisabled={!canSaveAsset(form, shown)}
      onSubmit={submit}
      busy={busy}
    >
      <div className="grid gap-4 sm:grid-cols-2">
        <Field label={t("patrimoine.assetDialog.label")} className="sm:col-span-2">
          <TextInput
            value={form.label}
            placeholder={t("patrimoine.assetDialog.labelPlaceholder")}
            onChange={({ target }) => change({ label: target.value })}
          />
        </Field>
        <Field label={t("patrimoine.assetDialog.category")}>
          <Select
            value={category}
            onChange={({ target }) => change({ category: target.value as WealthCategory })}
          >
            {WEALTH_CATEGORIES.map((option) => (
              <option key={option} value={option}>
                {t(`patrimoine.category.${option}`)}
              </option>
            ))}
          </Select>
        </Field>
        <WealthCurrencySelect value={devise} onChange={(chosen) => change({ devise: chosen })} />
        <OwnerSelect
          label={t("patrimoine.assetDialog.owner")}
          value={form.ownerId}
          onChange={(ownerId) => change({ ownerId })}
        />
        {isCashCategory(category) ? (
          <>
            <Notice className="sm:col-span-2">{t("patrimoine.assetDialog.cashBalanceNote")}</Notice>
            <Field label={t("reconcile.openingDateField")} hint={t("reconcile.openingDateHint")}>
              <TextInput
                type="date"
                max={dayKey(new Date())}
                value={form.openingDate}
                onChange={({ target }) => change({ openingDate: target.value })}
              />
            </Field>
            <Field label={t("reconcile.startMonthField")} hint={t("reconcile.startMonthHint")}>
              <TextInput
                type="month"
                placeholder={currentMonth()}
                max={currentMonth()}
                value={form.startMonth}
                {...(!isStartPossible(form, shown) && { "aria-invalid": true })}
                onChange={({ target }) => change({ startMonth: target.value })}
              />
            </Field>
          </>
        ) : (
          <Field label={t("patrimoine.assetDialog.value")}>
            <AmountInput
              placeholder="0"
              unit={CURRENCY_SYMBOLS[devise] ?? devise}
              value={form.valueText}
              onChange={(valueText) => change({ valueText })}
            />
          </Field>
        )}
      </div>
    </DialogFrame>
  );
}
