/*
 * An amount field that keeps what is typed as text and hands it on as a number only when the user
 * presses Enter or the button. The text is parsed again on each render and compared with the saved
 * balance. The outcome decides whether the button is enabled and whether the hint warns of
 * something unsaved. When the saved balance changes, it replaces the text.
 */
import { Check } from "lucide-react";
import { type ReactNode, useContext, useState } from "react";
import { useTranslation } from "react-i18next";
import { roundCents } from "../../../core/format/numbers";
import { parseAmount } from "../../../core/format/parseAmount";
import { CURRENCY_SYMBOLS } from "../../../core/reference/currencies";
import { alertSaveFailure } from "../../../core/requests/saveFailure";
import { AmountInput } from "../../../ui/AmountInput";
import { Button } from "../../../ui/Button";
import { Field } from "../../../ui/Field";
import { useSubmitOnce } from "../../../ui/useSubmitOnce";
import { CurrencyContext } from "../currency";
import { formatAmountComma } from "../entry/entryForm";

interface BalanceFieldProps {
  label: string;
  /** Shown once there is nothing left to save. */
  hint?: ReactNode;
  placeholder?: string;
  balance: number | null;
  /** Null when the field was emptied. */
  onSave: (balance: number | null) => Promise<void>;
  isOptional?: boolean;
  testId: string;
}

/** A balance that counts once the user has said so: a half-typed one would move all the others. */
export function BalanceField(props: BalanceFieldProps) {
  const { label, hint, placeholder, balance, onSave, isOptional = false, testId } = props;
  const { t } = useTranslation();
  const currency = useContext(CurrencyContext);
  const [text, setText] = useState(() => formatAmountComma(balance));
  const [lastBalance, setLastBalance] = useState(balance);
  // Setting state while rendering makes React render again at once, before the old text is shown.
  // Remembering the balance ends the loop. With 100 saved and 12 half typed, a new balance of 150
  // wins and the 12 is lost.
  if (balance !== lastBalance) {
    setLastBalance(balance);
    setText(formatAmountComma(balance));
  }

  const isEmpty = text.trim() === "";
  const typed = parseAmount(text);
  // A text that can't be read gives null, just as an emptied field may, so null alone isn't enough
  // to save. Only an optional field that is really empty may pass it on.
  const canSave = typed !== null || (isEmpty && isOptional);
  const isUnsaved = canSave && centsOf(typed) !== centsOf(balance);
  // The text isn't touched here, so after a failure it is still there to be saved again.
  const { submit: save, busy } = useSubmitOnce(async () => {
    if (isUnsaved) await onSave(typed).catch(alertSaveFailure);
  });

  return (
    <Field
      label={label}
      hint={
        isUnsaved ? (
          <span data-testid={`${testId}-unsaved`} className="text-orange">
            {t("reconcile.unsavedHint")}
          </span>
        ) : (
          hint
        )
      }
    >
      <span className="flex gap-2">
        <AmountInput
          data-testid={testId}
          className="max-sm:*:placeholder:text-base"
          placeholder={placeholder}
          unit={CURRENCY_SYMBOLS[currency] ?? currency}
          value={text}
          onChange={setText}
          onKeyDown={(event) => event.key === "Enter" && void save()}
        />
        <Button
          data-testid={`${testId}-validate`}
          aria-label={t("reconcile.save")}
          title={t("reconcile.save")}
          variant={isUnsaved ? "primary" : "secondary"}
          disabled={!isUnsaved || busy}
          // A phone's keyboard that closes under the finger would swallow the click.
          onPointerDown={() => void save()}
          onMouseDown={(event) => event.preventDefault()}
          onClick={() => void save()}
        >
          <Check aria-hidden size={18} />
        </Button>
      </span>
    </Field>
  );
}

/**
 * Null and 0 come back as they are and stay different: emptying an optional field that held 0 is a
 * change to save.
 */
const centsOf = (balance: number | null) => balance && roundCents(balance);
