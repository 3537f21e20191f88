/*
 * Shows a figure on a card and lets the user replace it on the spot. The card switches between a
 * reading view and StatEditor, which keeps the typed text to itself until it is confirmed. A
 * confirmed amount goes to onSave; the editor closes when that promise resolves and stays open
 * with its text when it rejects. The card never keeps the new value: it prints the value prop, so
 * the parent has to pass the saved one back. A lockedReason overrides editing and takes the place
 * of the hint.
 */
import { Check, Lock, Pencil, X } from "lucide-react";
import { type KeyboardEvent, type ReactNode, useId, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { mergeClassNames } from "../../../core/format/classNames";
import { roundCents } from "../../../core/format/numbers";
import { amountToText, parseAmount } from "../../../core/format/parseAmount";
import { alertSaveFailure } from "../../../core/requests/saveFailure";
import { AmountInput } from "../../../ui/AmountInput";
import { AutoFitText } from "../../../ui/AutoFitText";
import { Card } from "../../../ui/Card";
import { IconButton } from "../../../ui/IconButton";
import { TREND_COLORS, type Trend } from "../../../ui/trend";
import { useSubmitOnce } from "../../../ui/useSubmitOnce";

interface EditableStatCardProps {
  label: string;
  value: number;
  /** False as long as nobody has typed it: none is a figure too. */
  isKnown: boolean;
  formatValue: (value: number) => string;
  /**
   * Must reject when saving fails: a rejection is what keeps the editor open and raises the alert.
   */
  onSave: (value: number) => Promise<void>;
  hint?: ReactNode;
  icon?: ReactNode;
  /** Stands at the end of the field. */
  suffix?: string | undefined;
  trend?: Trend | undefined;
  /** Why the figure can't be edited. */
  lockedReason?: string | undefined;
  className?: string | undefined;
}

/** A figure that the user types where it stands. */
export function EditableStatCard(props: EditableStatCardProps) {
  const { t } = useTranslation();
  const { label, value, isKnown, formatValue, hint, icon, trend, lockedReason, className } = props;
  const [isEditing, setIsEditing] = useState(false);
  // A ref and not a state, because it has to outlive the switch of views without causing a render
  // of its own.
  const wasEditing = useRef(false);
  const focusAfterEditing = (button: HTMLButtonElement | null) => {
    // The button is absent while the editor is open, so keyboard focus would be lost when the
    // editor goes. This runs as the button returns and gives it the focus, but only after editing:
    // on first display the flag is false and the page's focus stays where it was.
    if (wasEditing.current) button?.focus();
    wasEditing.current = false;
  };
  // A locked figure is never marked as one to fill in, even when it is unknown, since the user
  // couldn't type it.
  const isToFill = !isKnown && !lockedReason;
  return (
    <Card
      title={lockedReason}
      className={mergeClassNames(
        "relative min-w-0 p-4",
        !lockedReason && !isEditing && "hover:border-field",
        isToFill && "border-dashed border-orange",
        className,
      )}
    >
      <div className="flex items-center justify-between gap-2 text-xs font-medium text-muted uppercase wrap-anywhere">
        <span>
          {isToFill && "✎ "}
          {label}
          {isToFill && <em className="ml-1 text-orange normal-case">{t("statCard.toFill")}</em>}
        </span>
        <span className="flex shrink-0 items-center gap-1">
          {icon}
          {lockedReason && <Lock aria-hidden size={14} />}
        </span>
      </div>
      {isEditing && !lockedReason ? (
        <StatEditor
          {...props}
          onDone={() => {
            // Set before the state change, so that the flag is up when the button is mounted
            // again. Cancelling passes here as well as saving.
            wasEditing.current = true;
            setIsEditing(false);
          }}
        />
      ) : (
        <>
          <div className="mt-1 flex items-center gap-2">
            <AutoFitText
              className={mergeClassNames(
                "text-2xl font-semibold",
                isToFill ? "text-muted" : trend ? TREND_COLORS[trend] : "text-text",
              )}
            >
              {formatValue(value)}
            </AutoFitText>
            {!lockedReason && (
              <button
                ref={focusAfterEditing}
                type="button"
                aria-label={t("statCard.editAria", { label })}
                title={t("statCard.editAria", { label })}
                onClick={() => setIsEditing(true)}
                className="text-muted after:absolute after:inset-0 after:rounded-xl"
              >
                <Pencil aria-hidden size={16} />
              </button>
            )}
          </div>
          <div className={mergeClassNames("mt-1 text-sm text-muted", lockedReason && "italic")}>
            {lockedReason ?? hint}
          </div>
        </>
      )}
    </Card>
  );
}

interface StatEditorProps extends EditableStatCardProps {
  onDone: () => void;
}

function StatEditor({ label, value, isKnown, onSave, suffix, onDone }: StatEditorProps) {
  const { t } = useTranslation();
  const hintId = useId();
  // Fixed when the editor opens. If the value changes meanwhile, the text and the comparison in
  // submit still refer to the figure that the user started from.
  const [shownEur] = useState(() => roundCents(value));
  // An unknown figure starts blank: a 0 in the field would look like an amount that somebody had
  // entered.
  const [text, setText] = useState(() => (isKnown ? amountToText(shownEur) : ""));
  const [isNegative, setIsNegative] = useState(false);
  const { submit, busy } = useSubmitOnce(async () => {
    const amount = parseAmount(text);
    // Nothing changed, so nothing is saved. The comparison is with the rounded figure: a value of
    // 100.456 is shown as 100.46, and confirming it untouched must not store the rounding. For an
    // unknown figure only a blank text counts as unchanged, so a typed 0 goes on to be saved and
    // becomes known.
    if (isKnown ? amount === shownEur : !text.trim()) return onDone();
    if (amount === null) return; // the field says so
    // Zero passes. A negative amount keeps the editor open, with the message under the field.
    if (amount < 0) return setIsNegative(true);
    try {
      await onSave(amount);
      // Inside the try and after the await, so a failed save never gets here and the typed text
      // isn't lost.
      onDone();
    } catch (error) {
      await alertSaveFailure(error);
    }
  });
  const act = (event: KeyboardEvent) => {
    if (event.key === "Enter") void submit();
    else if (event.key === "Escape") onDone();
    else return;
    // Reached only for Enter and Escape, so the other keys keep their normal effect in the field.
    event.preventDefault();
  };
  return (
    <>
      <div className="mt-1 flex flex-wrap items-center justify-end gap-1">
        <AmountInput
          // Editing was asked for: the whole text is ready to be typed over.
          ref={selectWhenShown}
          aria-label={label}
          aria-describedby={hintId}
          {...(isNegative && { "aria-invalid": true })}
          unit={suffix}
          disabled={busy}
          value={text}
          onChange={(typed) => {
            setText(typed);
            // The message concerned the previous text; the new one is judged at the next
            // confirmation.
            setIsNegative(false);
          }}
          onKeyDown={act}
          className="min-w-28 flex-1"
        />
        <IconButton
          label={t("statCard.confirm")}
          title={t("statCard.confirmHint")}
          disabled={busy}
          onClick={() => void submit()}
        >
          <Check aria-hidden size={18} />
        </IconButton>
        <IconButton
          label={t("statCard.cancel")}
          title={t("statCard.cancelHint")}
          disabled={busy}
          onClick={onDone}
        >
          <X aria-hidden size={18} />
        </IconButton>
      </div>
      {isNegative && (
        <p role="alert" className="mt-1 text-sm text-loss">
          {t("statCard.negative")}
        </p>
      )}
      <p id={hintId} className="mt-1 text-xs text-muted">
        {t("statCard.keyboardHint")}
      </p>
    </>
  );
}

function selectWhenShown(input: HTMLInputElement | null): void {
  // Declared outside the component so that the ref stays the same function between renders. An
  // inline one would run again after each keystroke and select the text, and the next character
  // would then replace it. React also passes null when the field goes, hence the "?.".
  input?.focus();
  input?.select();
}
