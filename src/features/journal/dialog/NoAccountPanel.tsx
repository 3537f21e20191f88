import { useTranslation } from "react-i18next";
import { useNavigate } from "react-router";
import { DialogFrame } from "../../../ui/DialogFrame";
import { TEXTS } from "./fields";

/** An entry belongs to an account: a newcomer is taken to where he opens one. */
export function NoAccountPanel({ onClose }: { onClose: () => void }) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  return (
    <DialogFrame
      open
      onClose={onClose}
      size="sm"
      title={t(`${TEXTS}.header.titleAdd`)}
      onSubmit={() => {
        onClose();
        void navigate("/comptes");
      }}
      submitLabel={t("comptes.newAccount")}
    >
      {t(`${TEXTS}.fields.noAccountYet`)}
    </DialogFrame>
  );
}
