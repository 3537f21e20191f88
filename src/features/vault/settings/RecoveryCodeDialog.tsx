/*
 * Shows a new recovery code once and lets the user copy it. The submit button stays disabled until
 * the checkbox is ticked, and no `onClose` is passed to the frame, so `onDone` is reached only
 * through that acknowledgement. The code comes in as a prop and is not stored here: once the
 * parent drops it, this dialog can't bring it back.
 */
import { Check, Copy } from "lucide-react";
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { Button } from "../../../ui/Button";
import { Checkbox } from "../../../ui/Checkbox";
import { Notice } from "../../../ui/Notice";
import { RichText } from "../../../ui/RichText";
import { SmallModal } from "./SmallModal";

const COPIED_SHOWN_MS = 2_000;

interface RecoveryCodeDialogProps {
  code: string;
  /** The vault was just switched on, or its recovery code renewed. */
  context: "enable" | "regen";
  onDone: () => void;
}

/** The only time that the code is seen: nothing but the acknowledgement closes this. */
export function RecoveryCodeDialog({ code, context, onDone }: RecoveryCodeDialogProps) {
  const { t } = useTranslation();
  const [isNoted, setIsNoted] = useState(false);
  // Picks the translation key only; the two contexts do not differ in behaviour.
  const description = context === "enable" ? "descriptionEnable" : "descriptionRegen";

  return (
    <SmallModal
      title={t("dialogs.vaultSettings.recovery.title")}
      description={t(`dialogs.vaultSettings.recovery.${description}`)}
      onSubmit={onDone}
      submitDisabled={!isNoted}
      submitLabel={t("dialogs.vaultSettings.recovery.done")}
    >
      <div className="space-y-4">
        <div className="rounded-lg border border-border bg-background p-4 text-center">
          <code
            data-testid="recovery-code"
            className="block bg-transparent font-mono text-lg font-semibold text-balance select-all"
          >
            {code}
          </code>
          <CopyButton text={code} />
        </div>
        <Notice tone="warning">
          <RichText i18nKey="dialogs.vaultSettings.recovery.warning" />
        </Notice>
        <Checkbox
          label={t("dialogs.vaultSettings.recovery.ack")}
          checked={isNoted}
          onChange={setIsNoted}
        />
      </div>
    </SmallModal>
  );
}

function CopyButton({ text }: { text: string }) {
  const { t } = useTranslation();
  const [isCopied, setIsCopied] = useState(false);
  // Turns the label back after two seconds, and drops the timer if the dialog closes sooner.
  // Copying again while the label still says "copied" does not extend it: the state stays true and
  // the effect does not run again, so copies at 0 s and 1.5 s both end at 2 s.
  useEffect(() => {
    if (!isCopied) return;
    const timer = setTimeout(() => setIsCopied(false), COPIED_SHOWN_MS);
    return () => clearTimeout(timer);
  }, [isCopied]);

  const copy = async () => {
    try {
      await navigator.clipboard.writeText(text);
      // Reached only once the clipboard has accepted the text. A refusal, or a page without
      // clipboard access, ends in the catch and the label stays as it was.
      setIsCopied(true);
    } catch {
      // The code can still be selected.
    }
  };
  return (
    <Button type="button" size="sm" className="mt-3 w-full" onClick={copy}>
      {isCopied ? <Check aria-hidden size={16} /> : <Copy aria-hidden size={16} />}
      {t(`dialogs.vaultSettings.recovery.${isCopied ? "copied" : "copy"}`)}
    </Button>
  );
}
