import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { transactionStore } from "../../core/journal/transactionStore";
import { Notice } from "../../ui/Notice";

/** Stays in sight while the journal on the device lacks what the screen shows. */
export function JournalSaveNotice() {
  const { t } = useTranslation();
  const error = useStore(transactionStore, (state) => state.saveError);
  if (!error) return null;
  return (
    <Notice tone="error" className="m-4 mb-0 print:hidden">
      {t("transactions.saveFailed", { error })}
    </Notice>
  );
}
