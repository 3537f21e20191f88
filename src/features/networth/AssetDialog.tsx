import { useState } from "react";
import { useTranslation } from "react-i18next";
import { currentMonth, dayKey } from "../../core/format/calendar";
import { roundCents } from "../../core/format/numbers";
import { amountToText, parseAmount } from "../../core/format/parseAmount";
import { CURRENCY_SYMBOLS } from "../../core/reference/currencies";
import { alertSaveFailure } from "../../core/requests/saveFailure";
import { isCashCategory, WEALTH_CATEGORIES } from "../../core/wealth/categories";
import { reconcileAnchorMonth } from "../../core/wealth/months";
import type { WealthCategory, WealthItem } from "../../core/wealth/records";
import { AmountInput } from "../../ui/AmountInput";
import { DialogFrame } from "../../ui/DialogFrame";
import { Field, TextInput } from "../../ui/Field";
import { Notice } from "../../ui/Notice";
import { Select } from "../../ui/Select";
import { useSubmitOnce } from "../../ui/useSubmitOnce";
import { OwnerSelect } from "../household/OwnerSelect";
import { changeItem } from "../reconciliation/items";
import { WealthCurrencySelect } from "./WealthCurrencySelect";

const MONTH = /^\d{4}-(0[1-9]|1[0-2])$/;
const DAY = /^\d{4}-\d{2}-\d{2}$/;

interface AssetDialogProps {
  existing: WealthItem;
  onClose: () => void;
}

export function AssetDialog({ existing, onClose }: AssetDialogProps) {
  const { t } = useTranslation();
  const [label, setLabel] = useState(existing.label);
  const [category, setCategory] = useState(existing.category);
  const [devise, setDevise] = useState(existing.devise);
  const [ownerId, setOwnerId] = useState(existing.ownerId);
  const shownValue = amountToText(roundCents(existing.value));
  const [valueText, setValueText] = useState(shownValue);
  const [openingDate, setOpeningDate] = useState(existing.openingDate ?? "");
  const [startMonth, setStartMonth] = useState(() => reconcileAnchorMonth(existing));

  const isCash = isCashCategory(category);
  // The field shows cents; a value that wasn't touched keeps what it has beyond them.
  const value = valueText === shownValue ? existing.value : parseAmount(valueText);
  // Some browsers show a plain text field for months. With a mistyped year the account would
  // stand still until then.
  const isStartPossible =
    !startMonth ||
    startMonth === reconcileAnchorMonth(existing) ||
    (MONTH.test(startMonth) && startMonth <= currentMonth());
  const canSave = label.trim() !== "" && (isCash ? isStartPossible : value !== null && value >= 0);

  const { submit, busy } = useSubmitOnce(async () => {
    try {
      await changeItem(existing.id, {
        label: label.trim(),
        category,
        devise,
        ownerId,
        // The balance of a cash account belongs to its monthly reconciliation, and another
        // window may have changed a value that wasn't touched here.
        ...(!isCash && value !== null && value !== existing.value && { value }),
        reconcileStartMonth: isCash && MONTH.test(startMonth) ? startMonth : undefined,
        openingDate: isCash && DAY.test(openingDate) ? openingDate : undefined,
      });
      onClose();
    } catch (error) {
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
      submitDisabled={!canSave}
      onSubmit={submit}
      busy={busy}
    >
      <div className="grid gap-4 sm:grid-cols-2">
        <Field label={t("patrimoine.assetDialog.label")} className="sm:col-span-2">
          <TextInput
            value={label}
            placeholder={t("patrimoine.assetDialog.labelPlaceholder")}
            onChange={({ target }) => setLabel(target.value)}
          />
        </Field>
        <Field label={t("patrimoine.assetDialog.category")}>
          <Select
            value={category}
            onChange={({ target }) => setCategory(target.value as WealthCategory)}
          >
            {WEALTH_CATEGORIES.map((option) => (
              <option key={option} value={option}>
                {t(`patrimoine.category.${option}`)}
              </option>
            ))}
          </Select>
        </Field>
        <WealthCurrencySelect value={devise} onChange={setDevise} />
        <OwnerSelect
          label={t("patrimoine.assetDialog.owner")}
          value={ownerId}
          onChange={setOwnerId}
        />
        {isCash ? (
          <>
            <Notice className="sm:col-span-2">{t("patrimoine.assetDialog.cashBalanceNote")}</Notice>
            <Field label={t("reconcile.openingDateField")} hint={t("reconcile.openingDateHint")}>
              <TextInput
                type="date"
                max={dayKey(new Date())}
                value={openingDate}
                onChange={({ target }) => setOpeningDate(target.value)}
              />
            </Field>
            <Field label={t("reconcile.startMonthField")} hint={t("reconcile.startMonthHint")}>
              <TextInput
                type="month"
                placeholder={currentMonth()}
                max={currentMonth()}
                value={startMonth}
                {...(!isStartPossible && { "aria-invalid": true })}
                onChange={({ target }) => setStartMonth(target.value)}
              />
            </Field>
          </>
        ) : (
          <Field label={t("patrimoine.assetDialog.value")}>
            <AmountInput
              placeholder="0"
              unit={CURRENCY_SYMBOLS[devise] ?? devise}
              value={valueText}
              onChange={setValueText}
            />
          </Field>
        )}
      </div>
    </DialogFrame>
  );
}
