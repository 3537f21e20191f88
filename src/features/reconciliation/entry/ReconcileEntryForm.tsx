/*
 * Draws the fields of an entry dialog: label, direction and amount, then either a single date or a
 * recurrence schedule. The components keep no copy of the form themselves: values come from
 * `form`, and each edit leaves through `change` as a partial update that the owner merges and
 * passes back. Faults are worked out by the owner too and only decide here which fields are marked
 * and which messages appear.
 */
import { useContext } from "react";
import { useTranslation } from "react-i18next";
import { dateInMonth, monthLabel } from "../../../core/format/calendar";
import { formatDateAs } from "../../../core/format/dates";
import { getFormatLocale } from "../../../core/format/locale";
import { amountToText } from "../../../core/format/parseAmount";
import { CURRENCY_SYMBOLS } from "../../../core/reference/currencies";
import { AmountInput } from "../../../ui/AmountInput";
import { ClampedNumberInput } from "../../../ui/ClampedNumberInput";
import { Field, TextInput } from "../../../ui/Field";
import { SegmentedSwitch } from "../../../ui/SegmentedSwitch";
import { Select } from "../../../ui/Select";
import { CurrencyContext } from "../currency";
import { RECURRENCE_STEPS } from "../entries";
import type { RecurrenceFrequency } from "../records";
import type { EntryFault, EntryForm } from "./entryForm";

/**
 * The cast is needed because `Object.keys` returns plain strings. The options follow the key order
 * of `RECURRENCE_STEPS`, and a key added there needs its own text under `reconcile.frequency`.
 */
const FREQUENCIES = Object.keys(RECURRENCE_STEPS) as RecurrenceFrequency[];

/**
 * Counted from 1, as `anchorMonth` is: `newEntryForm` turns "2024-03" into 3.
 */
const MONTHS = Array.from({ length: 12 }, (_, index) => index + 1);
/**
 * Only the month gets printed, so the year and day just complete a valid date. The padding keeps
 * it in ISO form: 3 gives "2001-03-01".
 */
const monthName = (number: number) =>
  formatDateAs(`2001-${String(number).padStart(2, "0")}-01`, { month: "long" });

interface ReconcileEntryFormProps {
  form: EntryForm;
  /**
   * Takes only the fields that differ; `useEntryForm` merges them into the latest state, so two
   * calls in a row don't undo each other.
   */
  change: (changes: Partial<EntryForm>) => void;
  /**
   * As "YYYY-MM". It bounds the date of a single entry and isn't read by the schedule.
   */
  month: string;
  /**
   * Must match the flag given to `faultsOfEntry`. If they disagreed, a date fault could block
   * saving while no date field was there to show it.
   */
  isRecurring: boolean;
  /** Marked once the user has tried to save. */
  faults: readonly EntryFault[];
  testIdPrefix: string;
}

/** What an entry is made of; each dialog decides what becomes of it. */
export function ReconcileEntryForm(props: ReconcileEntryFormProps) {
  const { form, change, isRecurring, faults, testIdPrefix } = props;
  const { t } = useTranslation();
  // A currency code; where `CURRENCY_SYMBOLS` has no symbol for it, the code itself is shown as
  // the unit.
  const currency = useContext(CurrencyContext);
  return (
    <>
      <Field label={t("reconcile.export.colLabel")}>
        <TextInput
          data-testid={`${testIdPrefix}-label`}
          placeholder={t(`reconcile.${isRecurring ? "recurring" : "entryLabel"}Placeholder`)}
          value={form.label}
          {...(faults.includes("label") && { "aria-invalid": true })}
          onChange={({ target }) => change({ label: target.value })}
        />
      </Field>
      <div className="grid grid-cols-[auto_1fr] items-end gap-3">
        <SegmentedSwitch
          label={t("reconcile.export.colType")}
          value={form.direction}
          onChange={(direction) => change({ direction })}
          options={[
            { value: "debit", label: `− ${t("reconcile.debit")}` },
            { value: "credit", label: `+ ${t("reconcile.credit")}` },
          ]}
        />
        <Field label={t("reconcile.export.colAmount")}>
          <AmountInput
            data-testid={`${testIdPrefix}-amount`}
            placeholder={amountToText(0, 2)}
            unit={CURRENCY_SYMBOLS[currency] ?? currency}
            value={form.amount}
            {...(faults.includes("amount") && { "aria-invalid": true })}
            onChange={(amount) => change({ amount })}
          />
        </Field>
      </div>
      {faults.includes("amount") && (
        <p role="alert" className="text-sm text-loss">
          {t("reconcile.amountInvalid")}
        </p>
      )}
      {isRecurring ? <ScheduleFields {...props} /> : <DateField {...props} />}
    </>
  );
}

/**
 * Keeps `dayOfMonth` in step with the date, so "2024-03-05" also sets 5. A cleared field sends the
 * empty date alone, since `Number("")` would make the day 0.
 */
function DateField({ form, change, month, faults, testIdPrefix }: ReconcileEntryFormProps) {
  const { t } = useTranslation();
  // An empty date raises this fault as well, because it doesn't start with the month; `min` and
  // `max` alone don't keep such values out of the form.
  const isOutside = faults.includes("date");
  return (
    <Field
      label={t("reconcile.entryDate")}
      hint={
        isOutside && (
          <span role="alert" className="text-loss">
            {t("reconcile.dateOutsideMonth", { month: monthLabel(month, getFormatLocale()) })}
          </span>
        )
      }
    >
      <TextInput
        type="date"
        data-testid={`${testIdPrefix}-date`}
        min={dateInMonth(month, 1)}
        max={dateInMonth(month, 31)}
        value={form.date}
        {...(isOutside && { "aria-invalid": true })}
        onChange={({ target: { value: date } }) =>
          // Whoever then says that it comes back has named its day already.
          change({ date, ...(date && { dayOfMonth: Number(date.slice(8)) }) })
        }
      />
    </Field>
  );
}

/**
 * Reads no faults, since `faultsOfEntry` raises none for the schedule. Switching to monthly hides
 * the anchor month but leaves it in the form, so switching back finds it again; `draftOfForm`
 * drops it when a monthly entry is saved.
 */
function ScheduleFields({ form, change, testIdPrefix }: ReconcileEntryFormProps) {
  const { t } = useTranslation();
  return (
    <div className="grid gap-4 sm:grid-cols-2">
      <Field label={t("reconcile.frequency.label")}>
        <Select
          data-testid={`${testIdPrefix}-frequency`}
          value={form.frequency}
          onChange={({ target }) => change({ frequency: target.value as RecurrenceFrequency })}
        >
          {FREQUENCIES.map((frequency) => (
            <option key={frequency} value={frequency}>
              {t(`reconcile.frequency.${frequency}`)}
            </option>
          ))}
        </Select>
      </Field>
      {form.frequency !== "monthly" && (
        <Field label={t("reconcile.anchorMonth.label")}>
          <Select
            data-testid={`${testIdPrefix}-anchor-month`}
            value={form.anchorMonth}
            onChange={({ target }) => change({ anchorMonth: Number(target.value) })}
          >
            {MONTHS.map((number) => (
              <option key={number} value={number}>
                {monthName(number)}
              </option>
            ))}
          </Select>
        </Field>
      )}
      <Field label={t("reconcile.dayOfMonth.label")}>
        <ClampedNumberInput
          data-testid={`${testIdPrefix}-day`}
          integer
          min={1}
          max={31}
          inputMode="numeric"
          value={form.dayOfMonth}
          onChange={(dayOfMonth) => change({ dayOfMonth })}
        />
      </Field>
    </div>
  );
}
