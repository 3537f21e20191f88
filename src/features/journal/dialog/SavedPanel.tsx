/*
 * Replaces the form with a short confirmation once an entry is saved. It keeps no state: closing
 * and starting another entry are both left to the parent's callbacks, and the latter is offered
 * only after adding, not after editing.
 */
import { CircleCheck } from "lucide-react";
import { useTranslation } from "react-i18next";
import { Button } from "../../../ui/Button";
import { DialogFrame } from "../../../ui/DialogFrame";
import { TEXTS } from "./fields";

interface SavedPanelProps {
  /** Under the dialog's texts. */
  description: string;
  /**
   * Switches the title as well, and hides the button for another entry.
   */
  isEdit: boolean;
  /**
   * Called by the frame as well as by the close button.
   */
  onClose: () => void;
  onAddAnother: () => void;
}

export function SavedPanel({ description, isEdit, onClose, onAddAnother }: SavedPanelProps) {
  const { t } = useTranslation();
  return (
    <DialogFrame
      open
      onClose={onClose}
      size="sm"
      title={t(`${TEXTS}.success.${isEdit ? "titleEdit" : "titleAdd"}`)}
      footer={
        <>
          {!isEdit && (
            <Button type="button" onClick={onAddAnother}>
              {t(`${TEXTS}.success.addAnother`)}
            </Button>
          )}
          <Button type="button" variant="primary" onClick={onClose}>
            {t(`${TEXTS}.success.close`)}
          </Button>
        </>
      }
    >
      <p className="flex gap-3 text-muted">
        <CircleCheck aria-hidden className="shrink-0 text-gain" />
        {t(`${TEXTS}.${description}`)}
      </p>
    </DialogFrame>
  );
}
