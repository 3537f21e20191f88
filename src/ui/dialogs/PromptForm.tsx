/*
 * Asks for one line of text and holds what is typed, along with the reason for a refusal.
 * Submitting trims the text and lets `validate` judge it; the result is either an error at the
 * field or a call of `onSubmit`. Closing the dialog is left to the caller.
 */
import { type FormEvent, useState } from "react";
import { useTranslation } from "react-i18next";
import type { PromptFields } from "../../core/requests/dialogs";
import { Button } from "../Button";
import { TextField } from "../TextField";
import { DialogPanelActions, DialogPanelHeader, useFocusWhenShown } from "./DialogPanel";

interface PromptFormProps extends PromptFields {
  maxLength: number;
  /** Given the trimmed text. */
  onSubmit: (text: string) => void;
  onCancel: () => void;
  testIdPrefix?: string;
}

export function PromptForm({
  title,
  description,
  inputLabel,
  placeholder,
  initialValue = "",
  submitLabel,
  cancelLabel,
  validate,
  maxLength,
  onSubmit,
  onCancel,
  testIdPrefix,
}: PromptFormProps) {
  const { t } = useTranslation();
  // `initialValue` counts at the first render alone, so callers give the form a new key when it
  // must start anew.
  const [text, setText] = useState(initialValue);
  const [error, setError] = useState<string>();
  const input = useFocusWhenShown<HTMLInputElement>();
  // Runs for Enter in the field as for the submit button. React passes events up the component
  // tree even out of a portal.
  const submit = (event: FormEvent) => {
    event.preventDefault();
    event.stopPropagation(); // the page dialog behind it may be a form of its own
    const trimmed = text.trim();
    // Three spaces arrive here as "". Without `validate` even the empty text is accepted.
    const refusal = validate?.(trimmed);
    if (refusal) setError(refusal);
    else onSubmit(trimmed);
  };

  return (
    <form onSubmit={submit} noValidate className="flex min-h-0 flex-col">
      <DialogPanelHeader title={title} description={description} onClose={onCancel} />
      <div className="min-h-0 overflow-y-auto px-5 py-2">
        <TextField
          ref={input}
          label={inputLabel ?? <span className="sr-only">{title}</span>}
          error={error}
          value={text}
          placeholder={placeholder}
          maxLength={maxLength}
          autoComplete="off"
          data-testid={testIdPrefix && `${testIdPrefix}-input`}
          onChange={(event) => {
            setText(event.target.value);
            // The error goes at the next change; the text is judged again when it is submitted.
            setError(undefined);
          }}
        />
      </div>
      <DialogPanelActions>
        <Button variant="ghost" type="button" onClick={onCancel}>
          {cancelLabel ?? t("dialogs.common.cancel")}
        </Button>
        <Button
          variant="primary"
          type="submit"
          data-testid={testIdPrefix && `${testIdPrefix}-submit`}
        >
          {submitLabel ?? t("dialogs.common.validate")}
        </Button>
      </DialogPanelActions>
    </form>
  );
}
