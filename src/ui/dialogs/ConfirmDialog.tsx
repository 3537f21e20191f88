/*
 * Asks a yes or no question in a `DialogPanel` on the layer of page dialogs. `ConfirmDialog` takes
 * the open state and `ConfirmQuestion` draws the content inside the panel. The split matters for
 * the focus: `useFocusWhenShown` reads its reference once, when its component mounts, and
 * `ConfirmDialog` may be mounted while closed.
 */
import { useTranslation } from "react-i18next";
import { Button } from "../Button";
import { DialogDescription } from "../Dialog";
import { Notice } from "../Notice";
import {
  DialogPanel,
  DialogPanelActions,
  DialogPanelHeader,
  useFocusWhenShown,
} from "./DialogPanel";

interface ConfirmDialogProps {
  open: boolean;
  title: string;
  message?: string | undefined;
  warning?: string | undefined;
  confirmLabel?: string | undefined;
  cancelLabel?: string | undefined;
  tone?: "primary" | "danger" | undefined;
  /** The page closes the dialog. */
  onConfirm: () => void;
  /**
   * Called by the cancel button and by every way in which the panel itself is closed.
   */
  onCancel: () => void;
}

/** For a page that holds the open state itself; everything else calls `openConfirm`. */
export function ConfirmDialog({ open, ...question }: ConfirmDialogProps) {
  return (
    <DialogPanel
      open={open}
      onClose={question.onCancel}
      layer="pageDialog"
      className="w-[90%] max-w-[420px]"
    >
      <ConfirmQuestion {...question} />
    </DialogPanel>
  );
}

function ConfirmQuestion({
  title,
  message,
  warning,
  confirmLabel,
  cancelLabel,
  tone = "primary",
  onConfirm,
  onCancel,
}: Omit<ConfirmDialogProps, "open">) {
  const { t } = useTranslation();
  // Goes to one button: cancel when the tone is "danger", else confirm. Enter pressed at once
  // therefore refuses a dangerous question.
  const safeAnswer = useFocusWhenShown<HTMLButtonElement>();
  return (
    <>
      <DialogPanelHeader title={title} onClose={onCancel} />
      <div className="min-h-0 space-y-3 overflow-y-auto px-5 py-2">
        {message && <DialogDescription>{message}</DialogDescription>}
        {warning && <Notice tone="warning">{warning}</Notice>}
      </div>
      <DialogPanelActions>
        <Button ref={tone === "danger" ? safeAnswer : null} variant="ghost" onClick={onCancel}>
          {cancelLabel ?? t("dialogs.common.cancel")}
        </Button>
        <Button ref={tone === "danger" ? null : safeAnswer} variant={tone} onClick={onConfirm}>
          {confirmLabel ?? t("dialogs.common.confirm")}
        </Button>
      </DialogPanelActions>
    </>
  );
}
