/*
 * Shows the manual installation steps in a dialog whose confirm button merely closes it, as there
 * is nothing to submit.
 */
import { Share } from "lucide-react";
import { useTranslation } from "react-i18next";
import { DialogFrame } from "../../ui/DialogFrame";
import { RichText } from "../../ui/RichText";

/**
 * Translation keys below installPrompt, in the order the list numbers them. A step added here
 * needs its text in the translations, where a share tag becomes the icon.
 */
const STEPS = ["iosStep1", "iosStep2", "iosStep3", "iosStep4"];

interface IosInstallInstructionsProps {
  open: boolean;
  onClose: () => void;
}

export function IosInstallInstructions({ open, onClose }: IosInstallInstructionsProps) {
  const { t } = useTranslation();
  return (
    <DialogFrame
      open={open}
      onClose={onClose}
      title={t("installPrompt.iosTitle")}
      cancelLabel={null}
      onSubmit={onClose}
      submitLabel={t("installPrompt.iosUnderstood")}
      size="sm"
    >
      <ol className="list-decimal space-y-3 pl-5 marker:text-muted">
        {STEPS.map((step) => (
          <li key={step}>
            <RichText
              i18nKey={`installPrompt.${step}`}
              tags={{ share: () => <Share aria-hidden size={16} className="inline text-brand" /> }}
            />
          </li>
        ))}
      </ol>
    </DialogFrame>
  );
}
