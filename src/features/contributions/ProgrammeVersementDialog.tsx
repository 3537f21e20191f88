/*
 * Adds or edits a regular contribution and its split over the lines of a contract. Opening it
 * builds a form of plain texts, from the stored programme or from defaults, and keeps that first
 * state for comparison. Saving works out which fields the user changed, validates the whole form
 * and writes to the store, keeping stored values for the untouched fields. A contract without any
 * line gets a message and a way to add one instead of the form.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import type {
  Account,
  ProgrammeFrequency,
  ScheduledContribution,
} from "../../core/accounts/records";
import { addMonths, currentMonth } from "../../core/format/calendar";
import { changedFields } from "../../core/format/changedFields";
import { newId } from "../../core/format/newId";
import { amountToText } from "../../core/format/parseAmount";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { findSecurity } from "../../core/reference/securities";
import { AmountInput } from "../../ui/AmountInput";
import { DialogFrame } from "../../ui/DialogFrame";
import { Field, TextInput } from "../../ui/Field";
import { Notice } from "../../ui/Notice";
import { Select } from "../../ui/Select";
import {
  applyProgrammeEdit,
  isWhole,
  type ProgrammeForm,
  totalOfShares,
  validateProgramme,
} from "./programme";
import { PROGRAMME_FREQUENCIES } from "./schedule";
import { type AccountSupport, useAccountSupports } from "./useContributions";
import { useRefusableSubmit } from "./ValueDialogs";

const TEXTS = "versementsProgrammes.dialog";

interface ProgrammeVersementDialogProps {
  open: boolean;
  onClose: () => void;
  account: Account;
  /** The programme to change; without it the dialog adds one. */
  programme?: ScheduledContribution | undefined;
  /** The line that a new programme pays wholly. */
  tickerInitial?: string | undefined;
  /** Leads from a contract that holds nothing yet to its first line. */
  onAddSupport?: (() => void) | undefined;
}

/** Describes a regular contribution to a contract. */
export function ProgrammeVersementDialog(props: ProgrammeVersementDialogProps) {
  const { open, programme, tickerInitial } = props;
  // Called before the open check because hooks must run on every render, closed or not.
  const supports = useAccountSupports(props.account.id);
  if (!open) return null;
  // The key starts a fresh form for another programme or another initial line. The inner component
  // exists only while open, so closing discards what was typed.
  return (
    <OpenProgrammeDialog
      key={programme?.id ?? `new-${tickerInitial}`}
      {...props}
      supports={supports}
    />
  );
}

/**
 * Builds the starting texts. Rows follow the account's supports, not the stored split, so a stored
 * share without a matching support has no row.
 */
function startForm(
  programme: ScheduledContribution | undefined,
  supports: readonly AccountSupport[],
  tickerInitial: string | undefined,
): ProgrammeForm {
  // A contract with a single line needs no choice: that line gets the whole contribution unless
  // the caller named another.
  const onlyTicker = supports.length === 1 ? supports[0]?.ticker : undefined;
  const fullTicker = tickerInitial ?? onlyTicker;
  const shareOf = (ticker: string) => {
    // In a new programme the chosen line starts at "100" and the others are blank. With two lines
    // and no initial ticker, both start blank.
    if (!programme) return ticker === fullTicker ? "100" : "";
    return amountToText(findSecurity(programme.repartition, { ticker })?.partPct);
  };
  // A new programme defaults to monthly, on today's day number, from next month: opened on 12 May,
  // it proposes day 12 starting in June. An empty endMonth stands for a programme without an end.
  return {
    montant: amountToText(programme?.montant),
    frequency: programme?.frequency ?? "monthly",
    dayOfMonth: String(programme?.dayOfMonth ?? new Date().getDate()),
    startMonth: programme?.startMonth ?? addMonths(currentMonth(), 1),
    endMonth: programme?.endMonth ?? "",
    repartition: supports.map(({ ticker, nom }) => ({ ticker, nom, partPct: shareOf(ticker) })),
  };
}

interface OpenDialogProps extends ProgrammeVersementDialogProps {
  supports: readonly AccountSupport[];
}

function OpenProgrammeDialog(props: OpenDialogProps) {
  const { onClose, account, programme, tickerInitial, onAddSupport, supports } = props;
  const { t } = useTranslation();
  // The form as first shown. It has no setter because the save compares against it to find what
  // the user really changed.
  const [shown] = useState(() => startForm(programme, supports, tickerInitial));
  const [form, setForm] = useState(shown);
  // Merging into the current state, not the rendered one, keeps two changes made before the next
  // render from undoing each other.
  const change = (changes: Partial<ProgrammeForm>) =>
    setForm((current) => ({ ...current, ...changes }));

  const { submit, busy, error } = useRefusableSubmit(async () => {
    const said = changedFields(shown, form);
    // An edit that changed nothing counts as done: the dialog closes without validation and
    // without a write.
    if (programme && !said) return undefined;
    // The whole form is checked even if one field changed, and a refusal leaves the dialog open
    // with its text.
    const valid = validateProgramme(form);
    if (!valid.ok) return valid.error;
    // Puts the stored value back for each field the user left alone. If only montant went from 100
    // to 150, montant comes from the form and the rest from the stored programme, including id and
    // createdAt, which the form does not have.
    const withUntouched = (stored: ScheduledContribution) => {
      const untouched = Object.entries(stored).filter(([field]) => !said || !(field in said));
      // The order of the spreads matters: the untouched stored values must come last to win over
      // their validated form versions.
      return { ...valid.programme, ...Object.fromEntries(untouched) };
    };
    const { changeContributions } = portfolioStore.getState();
    // The callback works on the programmes it is given at the time of the write, not on those of
    // the last render.
    await changeContributions(account.id, ({ programmes, traitees }) => {
      if (!programme) {
        const added = {
          ...valid.programme,
          id: newId("programme"),
          createdAt: new Date().toISOString(),
        };
        return { programmes: [...programmes, added] };
      }
      // Only the entry with the matching id is replaced; the others pass through as they are. If
      // the id is gone, the list keeps its content and nothing is added.
      return {
        programmes: programmes.map((stored) =>
          stored.id === programme.id
            ? applyProgrammeEdit(stored, withUntouched(stored), traitees)
            : stored,
        ),
      };
    });
    return undefined;
  }, onClose);

  const hasSupports = supports.length > 0;
  // Closes this dialog before starting the other flow, so the two are not open together.
  const addSupport = () => {
    onClose();
    onAddSupport?.();
  };
  // The submit button has three states: it saves when there are lines, leads to adding one when
  // the caller gave onAddSupport, and otherwise has no action.
  return (
    <DialogFrame
      open
      onClose={onClose}
      title={t(`${TEXTS}.${programme ? "titleEdit" : "titleNew"}`)}
      description={`${account.label}. ${t(`${TEXTS}.desc`)}`}
      onSubmit={hasSupports ? submit : onAddSupport && addSupport}
      submitLabel={t(hasSupports ? "dialogs.common.save" : "manualSupport.title")}
      cancelLabel={t("dialogs.common.cancel")}
      busy={busy}
      data-testid="programme-versement-dialog"
    >
      {hasSupports ? (
        <div className="space-y-4">
          <div className="grid gap-4 sm:grid-cols-2">
            <Field id="pv-montant" label={t(`${TEXTS}.amount`, { devise: account.currency })}>
              <AmountInput value={form.montant} onChange={(montant) => change({ montant })} />
            </Field>
            <Field id="pv-frequence" label={t(`${TEXTS}.frequency`)}>
              <Select
                value={form.frequency}
                onChange={(event) =>
                  change({ frequency: event.target.value as ProgrammeFrequency })
                }
              >
                {PROGRAMME_FREQUENCIES.map((frequency) => (
                  <option key={frequency} value={frequency}>
                    {t(`reconcile.frequency.${frequency}`)}
                  </option>
                ))}
              </Select>
            </Field>
          </div>
          <div className="grid items-end gap-4 sm:grid-cols-3">
            <Field id="pv-jour" label={t(`${TEXTS}.day`)}>
              <TextInput
                type="number"
                min={1}
                max={31}
                value={form.dayOfMonth}
                onChange={(event) => change({ dayOfMonth: event.target.value })}
              />
            </Field>
            <Field id="pv-debut" label={t(`${TEXTS}.start`)}>
              <TextInput
                type="month"
                value={form.startMonth}
                onChange={(event) => change({ startMonth: event.target.value })}
              />
            </Field>
            <Field id="pv-fin" label={t(`${TEXTS}.end`)}>
              <TextInput
                type="month"
                value={form.endMonth}
                onChange={(event) => change({ endMonth: event.target.value })}
              />
            </Field>
          </div>
          <SharesFieldset
            shares={form.repartition}
            onChange={(repartition) => change({ repartition })}
          />
          {error && <Notice tone="error">{error}</Notice>}
        </div>
      ) : (
        <p>{t(`${TEXTS}.noSupport`)}</p>
      )}
    </DialogFrame>
  );
}

interface SharesFieldsetProps {
  shares: ProgrammeForm["repartition"];
  /**
   * Receives the full list with one row replaced, not just the changed row.
   */
  onChange: (shares: ProgrammeForm["repartition"]) => void;
}

/**
 * Each edit copies the list through with(), so the array kept as the starting form is not altered
 * and the change can still be detected on save.
 */
function SharesFieldset({ shares, onChange }: SharesFieldsetProps) {
  const { t } = useTranslation();
  // Recomputed from the typed texts on each render. A total that is not whole only changes colour
  // here; it does not block typing.
  const total = totalOfShares(shares.map(({ partPct }) => partPct));
  return (
    <fieldset>
      <legend className="text-sm font-medium text-muted">{t(`${TEXTS}.repartition`)}</legend>
      <p className="mt-1 text-sm text-muted">{t(`${TEXTS}.repartitionHint`)}</p>
      <ul className="mt-2 space-y-2">
        {shares.map(({ ticker, nom, partPct }, index) => (
          <li key={ticker} className="flex items-center gap-3">
            <label htmlFor={`pv-part-${ticker}`} className="min-w-0 flex-1 truncate">
              {nom}
            </label>
            <AmountInput
              id={`pv-part-${ticker}`}
              className="w-28 shrink-0"
              placeholder="0"
              unit="%"
              value={partPct}
              onChange={(text) => onChange(shares.with(index, { ticker, nom, partPct: text }))}
            />
          </li>
        ))}
      </ul>
      <p
        data-testid="programme-total"
        className={`mt-2 text-right tabular-nums ${isWhole(total) ? "text-muted" : "text-warning"}`}
      >
        {t(`${TEXTS}.total`, { total: amountToText(total) })}
      </p>
    </fieldset>
  );
}
