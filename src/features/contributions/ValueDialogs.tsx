/*
 * Holds the dialogs for a single contribution to a line and for a manual value, plus the submit
 * hook they share with other dialogs. Each dialog has an outer part that mounts the inner one only
 * while open, so its state starts anew at each opening. The inner part keeps the typed texts,
 * derives from them what else to ask or warn about, and passes them to the caller's onSubmit. The
 * hook turns the answer into either a closed dialog or an error text.
 */
import { Coins, RefreshCw } from "lucide-react";
import { type ReactNode, useState } from "react";
import { useTranslation } from "react-i18next";
import { dayKey, isAfterTomorrow } from "../../core/format/calendar";
import { messageOf } from "../../core/format/messageOf";
import { formatQuantity } from "../../core/format/numbers";
import { amountToText } from "../../core/format/parseAmount";
import type { Position } from "../../core/portfolio/records";
import { AmountInput } from "../../ui/AmountInput";
import { DialogFrame } from "../../ui/DialogFrame";
import { Field, TextInput } from "../../ui/Field";
import { FutureNotice } from "../../ui/FutureNotice";
import { Notice } from "../../ui/Notice";
import { useSubmitOnce } from "../../ui/useSubmitOnce";
import { proposedPrice, unitsForAmount, type VersementForm } from "./contribution";
import { TypedSinceChoice } from "./TypedSinceChoice";
import { contributionModeOf, dayTypedSince, isLikelyHeld, needsPrice } from "./typedSince";

/** Runs a submission that may answer with the text of a refusal; closes when there is none. */
export function useRefusableSubmit(action: () => Promise<string | undefined>, onDone: () => void) {
  const { t } = useTranslation();
  const [error, setError] = useState<string>();
  const { submit, busy } = useSubmitOnce(async () => {
    // Clears the earlier message first, so an old refusal is not on display during a new attempt.
    setError(undefined);
    try {
      const refusal = await action();
      // A refusal keeps the dialog open with everything typed still in place. An undefined or
      // empty answer counts as success.
      if (refusal) setError(refusal);
      else onDone();
    } catch (failure) {
      // Catches what the action throws, and also what onDone throws, as both run inside the try.
      // The translated text is the fallback message.
      setError(messageOf(failure, t("dialogs.common.saveFailed")));
    }
  });
  return { submit, busy, error };
}

interface VersementDialogProps {
  open: boolean;
  onClose: () => void;
  line: Position;
  initialPrixPart?: number | null | undefined;
  /** Answers with the text of a refusal, or nothing. */
  onSubmit: (form: VersementForm) => Promise<string | undefined>;
}

/** One contribution to a line. */
export function VersementDialog(props: VersementDialogProps) {
  // A closed dialog keeps nothing of what was typed.
  return props.open ? <OpenVersementDialog key={props.initialPrixPart} {...props} /> : null;
}

/**
 * The starting values are read once, at mount. As the outer key is the proposed price, a different
 * proposal starts a new form.
 */
function OpenVersementDialog(props: VersementDialogProps) {
  const { onClose, line, initialPrixPart, onSubmit } = props;
  const { t } = useTranslation();
  const [montant, setMontant] = useState("");
  const [prixPart, setPrixPart] = useState(() => proposedPrice(initialPrixPart));
  const [date, setDate] = useState(() => dayKey(new Date()));
  // Only the starting answer; changing the day later does not reset it.
  const [isIncluded, setIsIncluded] = useState(() => isLikelyHeld(line));
  const [isFutureConfirmed, setIsFutureConfirmed] = useState(false);
  const { devise } = line;
  const parts = unitsForAmount(montant, prixPart);
  const isTypedSince = dayTypedSince(line, date) !== undefined;
  // The answer applies only if something was typed after the chosen day. With a figure typed on 3
  // June, day 1 June uses the answer, while 10 June gives false; going back to 1 June brings the
  // earlier answer back, since the state is kept.
  const form = { montant, prixPart, date, isIncluded: isIncluded && isTypedSince };
  // Depends on the whole form, so the price field can come and go as the day or the inclusion
  // answer changes.
  const hasUnits = needsPrice(line, form);
  // Tomorrow still passes without a question; a later day blocks the submit until it is confirmed.
  const isFuture = isAfterTomorrow(date);
  const { submit, busy, error } = useRefusableSubmit(() => onSubmit(form), onClose);
  return (
    <DialogFrame
      open
      onClose={onClose}
      size="sm"
      title={
        <TitleWithIcon icon={<Coins />}>
          {t("versement.title", { nom: line.libelle || line.nom })}
        </TitleWithIcon>
      }
      description={t(`versement.intro.${form.isIncluded ? "included" : contributionModeOf(line)}`)}
      onSubmit={submit}
      submitLabel={t("versement.submit")}
      submitBlockedBy={isFuture && !isFutureConfirmed ? t("manualTx.future.blocked") : undefined}
      busy={busy}
      data-testid="versement-dialog"
    >
      <div className="space-y-4">
        <Field
          id="versement-montant"
          label={t("versement.amountField", { devise })}
          hint={t("versement.amountHint")}
        >
          <AmountInput value={montant} onChange={setMontant} />
        </Field>
        {hasUnits && (
          <Field id="versement-prix-part" label={t("versement.unitPriceField", { devise })}>
            <AmountInput value={prixPart} onChange={setPrixPart} />
          </Field>
        )}
        <DayField
          id="versement-date"
          label={t("versement.dateField")}
          day={date}
          onChange={(day) => {
            setDate(day);
            // The confirmation was given for the previous day, so a new day has to be confirmed
            // again.
            setIsFutureConfirmed(false);
          }}
        />
        {isTypedSince && (
          <TypedSinceChoice
            versements={[{ line, form }]}
            isIncluded={isIncluded}
            onChange={setIsIncluded}
          />
        )}
        {isFuture && (
          <FutureNotice
            date={date}
            isConfirmed={isFutureConfirmed}
            onConfirm={setIsFutureConfirmed}
          />
        )}
        {hasUnits && parts !== undefined && (
          <p data-testid="versement-parts-preview" className="text-muted">
            {t("versement.partsPreview", { parts: formatQuantity(parts) })}
          </p>
        )}
        {error && <Notice tone="error">{error}</Notice>}
      </div>
    </DialogFrame>
  );
}

interface UpdateManualValueDialogProps {
  open: boolean;
  onClose: () => void;
  nom: string;
  devise: string;
  /** What the value is asked of. */
  per: "unit" | "gram" | "piece";
  initialValeur?: number | null | undefined;
  /** An instant or a day. */
  initialDate?: string | undefined;
  /** Why another value would be on display than the one that is typed. */
  shownInstead: (value: string, day: string) => string | undefined;
  onSubmit: (value: string, day: string) => Promise<string | undefined>;
}

/** What one unit of a line is worth, read from a statement. */
export function UpdateManualValueDialog(props: UpdateManualValueDialogProps) {
  const { open, initialValeur, initialDate } = props;
  if (!open) return null;
  // Both the value and its date are in the key, so a change of either starts the form again from
  // the new figures.
  return <OpenManualValueDialog key={`${initialValeur}@${initialDate}`} {...props} />;
}

function OpenManualValueDialog(props: UpdateManualValueDialogProps) {
  const { onClose, nom, devise, per, initialValeur, initialDate, shownInstead, onSubmit } = props;
  const { t } = useTranslation();
  // Fixed at opening, so the proposed day does not shift if the dialog stays open past midnight.
  const [today] = useState(() => dayKey(new Date()));
  const [value, setValue] = useState(() => amountToText(initialValeur));
  // Undefined means the user has not touched the day, which lets it follow the value; once set, it
  // wins over both defaults.
  const [pickedDay, setPickedDay] = useState<string>();
  // Another value is of another day, and mostly of this one.
  const isSameValue = value === amountToText(initialValeur);
  // With 100 stored for 1 March and today 10 June, leaving 100 proposes 1 March, typing 105
  // proposes 10 June, and typing 100 again returns to 1 March. The slice cuts an instant down to
  // its day. A cleared field is "" rather than undefined, so it stays empty.
  const day = pickedDay ?? (isSameValue ? (initialDate?.slice(0, 10) ?? today) : today);
  // Worked out anew for each typed value and day. It only informs: the notice does not stop the
  // save.
  const reason = shownInstead(value, day);
  const { submit, busy, error } = useRefusableSubmit(() => onSubmit(value, day), onClose);
  const title = t("dialogs.updateManualValue.title");
  return (
    <DialogFrame
      open
      onClose={onClose}
      size="sm"
      title={<TitleWithIcon icon={<RefreshCw />}>{title}</TitleWithIcon>}
      description={nom}
      onSubmit={submit}
      submitLabel={t("dialogs.common.save")}
      busy={busy}
    >
      <div className="space-y-4">
        <Field id="umv-valeur" label={t(`dialogs.updateManualValue.valueField.${per}`, { devise })}>
          <AmountInput
            value={value}
            onChange={setValue}
            placeholder={t("dialogs.updateManualValue.valuePlaceholder")}
          />
        </Field>
        <DayField
          id="umv-date"
          label={t("dialogs.updateManualValue.dateField")}
          day={day}
          onChange={setPickedDay}
        />
        {reason && <Notice>{reason}</Notice>}
        {error && <Notice tone="error">{error}</Notice>}
      </div>
    </DialogFrame>
  );
}

/**
 * The icon is hidden from screen readers, so the title is read as its text alone.
 */
function TitleWithIcon({ icon, children }: { icon: ReactNode; children: ReactNode }) {
  return (
    <span className="flex items-center gap-2">
      <span aria-hidden className="shrink-0 text-brand *:size-5">
        {icon}
      </span>
      {children}
    </span>
  );
}

interface DayFieldProps {
  id: string;
  label: string;
  day: string;
  onChange: (day: string) => void;
}

/**
 * A native date input reports its day as YYYY-MM-DD, or "" when it is cleared, so callers have to
 * accept an empty day.
 */
function DayField({ id, label, day, onChange }: DayFieldProps) {
  return (
    <Field id={id} label={label}>
      <TextInput type="date" value={day} onChange={(event) => onChange(event.target.value)} />
    </Field>
  );
}
