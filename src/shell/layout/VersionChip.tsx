import { lazy, Suspense, useState } from "react";
import { useTranslation } from "react-i18next";
import { useHasUnseenChanges } from "../../core/settings/whatsNew";
import { APP_VERSION } from "../../platform/product";
import { Badge } from "../ui/Badge";

const ChangelogDialog = lazy(() =>
  import("../changelog/ChangelogDialog").then((module) => ({ default: module.ChangelogDialog })),
);

/** The running version; tells of its news until they are read. */
export function VersionChip() {
  const { t } = useTranslation();
  const hasNews = useHasUnseenChanges();
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      <button
        type="button"
        title={
          hasNews
            ? t("changelog.nouveautesHint", { version: APP_VERSION })
            : t("sidebar.changelogTooltip")
        }
        onClick={() => setIsOpen(true)}
        className="inline-flex min-h-10 items-center gap-2 px-2 text-muted hover:text-text"
      >
        v{APP_VERSION}
        {hasNews && <Badge variant="blue">{t("changelog.nouveautes")}</Badge>}
      </button>
      {isOpen && (
        <Suspense>
          <ChangelogDialog open onClose={() => setIsOpen(false)} />
        </Suspense>
      )}
    </>
  );
}
