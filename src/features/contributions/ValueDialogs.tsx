import { Coins, RefreshCw } from "lucide-react";
import { type ReactNode, useState } from "react";
import { useTranslation } from "react-i18next";
import { dayKey, isAfterTomorrow } from "../../core/format/calendar";
import { messageOf } from "../../core/format/messageOf";
import { formatQuantity } from "../../core/format/numbers";
import { amountToText } from "../../core/format/parseAmount";
import { AmountInput } from "../../ui/AmountInput";
import { DialogFrame } from "../../ui/DialogFrame";
import { Field, TextInput } from "../../ui/Field";
import { FutureNotice } from "../../ui/FutureNotice";
import { IncludedChoice } from "../../ui/IncludedChoice";
import { Notice } from "../../ui/Notice";
import { useSubmitOnce } from "../../ui/useSubmitOnce";
import {
  type ContributionMode,
  proposedPrice,
  unitsForAmount,
  type VersementForm,
} from "./contribution";

/** Runs a submission that may answer with the text of a refusal; closes when there is none. */
export function useRefusableSubmit(action: () => Promise<string | undefined>, onDone: () => void) {
  const { t } = useTranslation();
  const [error, setError] = useState<string>();
  const { submit, busy } = useSubmitOnce(async () => {
    setError(undefined);
    try {
      const refusal = await action();
      if (refusal) setError(refusal);
      else onDone();
    } catch (failure) {
      setError(messageOf(failure, t("dialogs.common.saveFailed")));
    }
  });
  return { submit, busy, error };
}

export interface VersementDialogProps {
  open: boolean;
  onClose: () => void;
  /** The line's name. */
  nom: string;
  devise: string;
  mode: ContributionMode;
  initialPrixPart?: number | null | undefined;
  /** Tells when the user typed figures that may hold a contribution of that day already. */
  typedAfter?: ((day: string) => string | undefined) | undefined;
  /** Answers with the text of a refusal, or nothing. */
  onSubmit: (form: VersementForm) => Promise<string | undefined>;
}

/** One contribution to a line. */
export function VersementDialog(props: VersementDialogProps) {
  // A closed dialog keeps nothing of what was typed.
  return props.open ? <OpenVersementDialog key={props.initialPrixPart} {...props} /> : null;
}

function OpenVersementDialog(props: VersementDialogProps) {
  const { onClose, nom, devise, mode, initialPrixPart, typedAfter, onSubmit } = props;
  const { t } = useTranslation();
  const [montant, setMontant] = useState("");
  const [prixPart, setPrixPart] = useState(() => proposedPrice(initialPrixPart));
  const [date, setDate] = useState(() => dayKey(new Date()));
  const [isIncluded, setIsIncluded] = useState(true);
  const [isFutureConfirmed, setIsFutureConfirmed] = useState(false);
  const parts = unitsForAmount(montant, prixPart);
  const hasUnits = mode !== "valeurGlobale";
  const typedOn = typedAfter?.(date);
  const isFuture = isAfterTomorrow(date);
  const { submit, busy, error } = useRefusableSubmit(
    () => onSubmit({ montant, prixPart, date, isIncluded: isIncluded && typedOn !== undefined }),
    onClose,
  );
  return (
    <DialogFrame
      open
      onClose={onClose}
      size="sm"
      title={<TitleWithIcon icon={<Coins />}>{t("versement.title", { nom })}</TitleWithIcon>}
      description={t(`versement.intro.${mode}`)}
      onSubmit={submit}
      submitLabel={t("versement.submit")}
      submitDisabled={isFuture && !isFutureConfirmed}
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
            setIsFutureConfirmed(false);
          }}
        />
        {typedOn && (
          <IncludedChoice day={typedOn} isIncluded={isIncluded} onChange={setIsIncluded} />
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

export interface UpdateManualValueDialogProps {
  open: boolean;
  onClose: () => void;
  nom: string;
  devise: string;
  /** What the value is asked of. */
  per: "unit" | "gram" | "piece";
  initialValeur?: number | null | undefined;
  /** An instant or a day. */
  initialDate?: string | undefined;
  onSubmit: (value: string, day: string) => Promise<string | undefined>;
}

/** What one unit of a line is worth, read from a statement. */
export function UpdateManualValueDialog(props: UpdateManualValueDialogProps) {
  const { open, initialValeur, initialDate } = props;
  if (!open) return null;
  return <OpenManualValueDialog key={`${initialValeur}@${initialDate}`} {...props} />;
}

function OpenManualValueDialog(props: UpdateManualValueDialogProps) {
  const { onClose, nom, devise, per, initialValeur, initialDate, onSubmit } = props;
  const { t } = useTranslation();
  const [value, setValue] = useState(() => amountToText(initialValeur));
  const [day, setDay] = useState(() => initialDate?.slice(0, 10) ?? dayKey(new Date()));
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
          onChange={setDay}
        />
        {error && <Notice tone="error">{error}</Notice>}
      </div>
    </DialogFrame>
  );
}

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

function DayField({ id, label, day, onChange }: DayFieldProps) {
  return (
    <Field id={id} label={label}>
      <TextInput type="date" value={day} onChange={(event) => onChange(event.target.value)} />
    </Field>
  );
}
