import { CircleCheck } from "lucide-react";
import { useTranslation } from "react-i18next";
import { Button } from "../../../ui/Button";
import { DialogFrame } from "../../../ui/DialogFrame";
import { TEXTS } from "./fields";

export type SavedText =
  "descriptionAdd" | "descriptionEdit" | "descriptionFund" | "descriptionFundBefore";

interface SavedPanelProps {
  description: SavedText;
  onClose: () => void;
  onAddAnother: () => void;
}

export function SavedPanel({ description, onClose, onAddAnother }: SavedPanelProps) {
  const { t } = useTranslation();
  const isEdit = description === "descriptionEdit";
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
        {t(`${TEXTS}.success.${description}`)}
      </p>
    </DialogFrame>
  );
}
