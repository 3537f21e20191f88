import { useTranslation } from "react-i18next";
import { HashRouter } from "react-router";
import { BackupCard } from "../features/backup/BackupCard";
import { Button } from "../ui/Button";
import { DialogHost } from "../ui/dialogs/DialogHost";
import { NoticeLine } from "../ui/NoticeLine";

/**
 * Saves and restores backups with nothing around it that reads the user's data: it opens when
 * those are what can't be drawn.
 */
export function BackupsOnly({ onLeave }: { onLeave: () => void }) {
  const { t } = useTranslation();
  return (
    <HashRouter>
      <main className="mx-auto h-full max-w-3xl space-y-4 overflow-y-auto p-4">
        <Button onClick={onLeave}>{t("errorBoundary.retry")}</Button>
        <NoticeLine />
        <BackupCard />
      </main>
      <DialogHost />
    </HashRouter>
  );
}
