import { useTranslation } from "react-i18next";
import { DialogFrame } from "../../ui/DialogFrame";

/** The end of the demonstration would take an import with it. */
export function DemoLockedDialog({ onClose }: { onClose: () => void }) {
  const { t } = useTranslation();
  return (
    <DialogFrame open onClose={onClose} title={t("txDialogs.importBroker.demoLockedTitle")}>
      {t("txDialogs.importBroker.demoLockedBody")}
    </DialogFrame>
  );
}
