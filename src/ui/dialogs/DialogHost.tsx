/*
 * Shows the current request of `dialogStore` in a single panel, which is open as long as there is
 * one. A prompt gets a `PromptForm`; a confirm or an alert gets `AnswerDialogBody`. Whatever the
 * user does ends in `_resolvePrompt` or `_resolveConfirm` with the id of the request, and the
 * store then decides what is shown next.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { type DialogRequest, dialogStore } from "../../core/requests/dialogs";
import { Button } from "../Button";
import { Checkbox } from "../Checkbox";
import { DialogDescription } from "../Dialog";
import { Notice } from "../Notice";
import {
  DialogPanel,
  DialogPanelActions,
  DialogPanelHeader,
  useFocusWhenShown,
} from "./DialogPanel";
import { PromptForm } from "./PromptForm";

/**
 * Both are answered with a boolean, so they share one body.
 */
type AnswerRequest = Extract<DialogRequest, { kind: "confirm" | "alert" }>;
type PromptRequest = Extract<DialogRequest, { kind: "prompt" }>;

/** Shows what `openConfirm`, `openAlert` and `openPrompt` ask, above every page dialog. */
export function DialogHost() {
  const { current: request, _resolveConfirm, _resolvePrompt } = useStore(dialogStore);

  // Giving up means something else for each kind: null for a prompt, false for a confirm, true for
  // an alert, which has been read either way. Without a request nothing is resolved.
  const dismiss = () => {
    if (request?.kind === "prompt") _resolvePrompt(request.id, null);
    else if (request) _resolveConfirm(request.id, request.kind === "alert");
  };

  // The panel may stay open from one request to the next, so the id is the key of the body: a new
  // request mounts it anew, with an empty box, its own text and a new call for the focus. The
  // closing animation is off because the body goes with the request, and an empty panel would fade
  // out.
  return (
    <DialogPanel
      open={request !== null}
      onClose={dismiss}
      layer="hostDialog"
      className="w-[92%] max-w-[440px] data-[state=closed]:animate-none"
      testId="confirm-dialog"
    >
      {request?.kind === "prompt" && (
        <PromptDialogBody
          key={request.id}
          request={request}
          onSubmit={(text) => _resolvePrompt(request.id, text)}
          onCancel={dismiss}
        />
      )}
      {request && request.kind !== "prompt" && (
        <AnswerDialogBody
          key={request.id}
          request={request}
          onConfirm={() => _resolveConfirm(request.id, true)}
          onDismiss={dismiss}
        />
      )}
    </DialogPanel>
  );
}

interface PromptDialogBodyProps {
  request: PromptRequest;
  onSubmit: (text: string) => void;
  onCancel: () => void;
}

function PromptDialogBody({ request, ...answers }: PromptDialogBodyProps) {
  // `id` and `kind` belong to the store; what remains are the fields that the form knows.
  const { id: _id, kind: _kind, ...fields } = request;
  return <PromptForm {...fields} {...answers} maxLength={120} testIdPrefix="prompt-dialog" />;
}

interface AnswerDialogBodyProps {
  request: AnswerRequest;
  onConfirm: () => void;
  onDismiss: () => void;
}

function AnswerDialogBody({ request, onConfirm, onDismiss }: AnswerDialogBodyProps) {
  const { t } = useTranslation();
  // Kept here until the question is confirmed: ticking alone tells the caller nothing.
  const [isChecked, setIsChecked] = useState(false);
  const safeAnswer = useFocusWhenShown<HTMLButtonElement>();
  const { title, message, warning, detail, tone = "primary", confirmLabel } = request;
  // Null for an alert, which thereby has no checkbox and no cancel button.
  const question = request.kind === "confirm" ? request : null;
  // An alert is never risky, whatever its tone: its one button must take the focus, as there is no
  // cancel button to give it to.
  const isRisky = question !== null && tone === "danger";

  const confirm = () => {
    // The box is told before the answer, so the caller knows it when the promise resolves. An
    // unticked box is told as false; a dismissed question tells nothing about its box.
    if (question?.checkboxLabel) question.onCheckbox?.(isChecked);
    onConfirm();
  };

  return (
    <>
      <DialogPanelHeader title={title} onClose={onDismiss} />
      <div
        data-testid="confirm-dialog-body"
        className="min-h-0 space-y-3 overflow-y-auto px-5 py-2 wrap-anywhere"
      >
        {message && (
          <DialogDescription className="whitespace-pre-line">{message}</DialogDescription>
        )}
        {warning && (
          <Notice tone="warning" className="whitespace-pre-line">
            {warning}
          </Notice>
        )}
        {question?.checkboxLabel && (
          <Checkbox
            data-testid="confirm-dialog-checkbox"
            label={question.checkboxLabel}
            checked={isChecked}
            onChange={setIsChecked}
          />
        )}
        {detail && (
          <pre
            data-testid="confirm-dialog-detail"
            className="rounded-lg bg-background p-3 text-xs break-all whitespace-pre-wrap text-muted"
          >
            {detail}
          </pre>
        )}
      </div>
      <DialogPanelActions testId="confirm-dialog-actions">
        {question && (
          <Button
            ref={isRisky ? safeAnswer : null}
            variant="ghost"
            data-testid="confirm-dialog-cancel"
            onClick={onDismiss}
          >
            {question.cancelLabel ?? t("dialogs.common.cancel")}
          </Button>
        )}
        <Button
          ref={isRisky ? null : safeAnswer}
          variant={tone}
          data-testid="confirm-dialog-confirm"
          onClick={confirm}
        >
          {confirmLabel ?? (question ? t("dialogs.common.confirm") : "OK")}
        </Button>
      </DialogPanelActions>
    </>
  );
}
