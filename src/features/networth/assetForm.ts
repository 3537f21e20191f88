/*
 * Turns a stored wealth item into form values, checks them and builds the patch to save. The form
 * is compared with `shown`, its state before the changes, so an untouched value or start month is
 * accepted as it stands and isn't written. Cash accounts can change their dates but not their
 * value here; for other items it is the reverse.
 */
import { currentMonth } from "../../core/format/calendar";
import { changedFields } from "../../core/format/changedFields";
import { roundCents } from "../../core/format/numbers";
import { amountToText, parseAmount } from "../../core/format/parseAmount";
import { isCashCategory } from "../../core/wealth/categories";
import { reconcileAnchorMonth } from "../../core/wealth/months";
import type { WealthItem } from "../../core/wealth/records";
import type { WealthItemPatch } from "../../core/wealth/wealthStore";

const MONTH = /^\d{4}-(0[1-9]|1[0-2])$/;
const DAY = /^\d{4}-\d{2}-\d{2}$/;

export interface AssetForm extends Pick<WealthItem, "label" | "category" | "devise"> {
  ownerId: string | undefined;
  /** To the cent. */
  valueText: string;
  /** "YYYY-MM-DD", or empty. */
  openingDate: string;
  /** "YYYY-MM" */
  startMonth: string;
}

export function assetFormOf(item: WealthItem): AssetForm {
  const { label, category, devise, ownerId, value, openingDate = "" } = item;
  // The text can be coarser than the stored value. As only changed text is saved, an untouched
  // field doesn't overwrite the finer number.
  const valueText = amountToText(roundCents(value));
  const startMonth = reconcileAnchorMonth(item);
  return { label, category, devise, ownerId, valueText, openingDate, startMonth };
}

/**
 * Some browsers show a plain text field for months. With a mistyped year the account would stand
 * still until then.
 */
export function isStartPossible({ startMonth }: AssetForm, shown: AssetForm): boolean {
  const isSame = !startMonth || startMonth === shown.startMonth;
  // Months written "YYYY-MM" sort like dates, so comparing text is enough once the pattern has
  // matched. A future month is refused.
  return isSame || (MONTH.test(startMonth) && startMonth <= currentMonth());
}

export function canSaveAsset(form: AssetForm, shown: AssetForm): boolean {
  if (form.label.trim() === "") return false;
  if (isCashCategory(form.category)) return isStartPossible(form, shown);
  const value = parseAmount(form.valueText);
  // Untouched text passes even when negative, so an item worth -50 can still be renamed. New text
  // must be readable and not below zero.
  return form.valueText === shown.valueText || (value !== null && value >= 0);
}

/** What the user has changed, if anything. A field set to undefined is removed. */
export function assetPatchOf(form: AssetForm, shown: AssetForm): WealthItemPatch | undefined {
  const changed = changedFields(shown, form);
  if (!changed) return undefined;
  const { label, valueText, openingDate, startMonth, ...choices } = changed;
  const named = { ...choices, ...(label !== undefined && { label: label.trim() }) };
  if (!isCashCategory(form.category)) {
    const value = valueText === undefined ? null : parseAmount(valueText);
    const withoutMonths = { reconcileStartMonth: undefined, openingDate: undefined };
    // `choices.category` is set only if the category changed; an item that is now no cash account
    // then loses its dates. A null value is left out, so the stored one stays.
    return { ...named, ...(choices.category && withoutMonths), ...(value !== null && { value }) };
  }
  // The balance of a cash account belongs to its monthly reconciliation.
  const textIf = (pattern: RegExp, text: string) => (pattern.test(text) ? text : undefined);
  // Emptied or malformed text becomes undefined, which removes the stored date.
  return {
    ...named,
    ...(startMonth !== undefined && { reconcileStartMonth: textIf(MONTH, startMonth) }),
    ...(openingDate !== undefined && { openingDate: textIf(DAY, openingDate) }),
  };
}
