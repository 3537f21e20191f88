/*
 * Shows the running version as a pill that opens the changelog, and a brighter pill while there
 * are unseen changes. Both exported components ask the same hook whether there is news, and each
 * keeps its own dialog through `useChangelog`. They render the dialog beside the button and not
 * inside it, so clicks in it don't reach the button.
 */
import { History, Sparkles } from "lucide-react";
import { type ReactNode, useState } from "react";
import { useTranslation } from "react-i18next";
import { useHasUnseenChanges } from "../../core/settings/whatsNew";
import { APP_VERSION } from "../../platform/product";
import { lazy } from "../../ui/lazy";

/**
 * The module exports the dialog by name, so it is handed over as `default`, where a lazy component
 * is looked for.
 */
const ChangelogDialog = lazy(() =>
  import("../changelog/ChangelogDialog").then((module) => ({ default: module.ChangelogDialog })),
);

const PILL = "inline-flex items-center gap-1.5 rounded-full border px-2.5 py-0.5 font-medium";
const NEWS_PILL = `${PILL} border-transparent bg-brand-vane text-brand-text`;
/**
 * The hover colour depends on the `group` class of the button around the pill.
 */
const VERSION_PILL = `${PILL} border-border text-muted group-hover:text-text`;

/** The running version; tells of its news until they are read. */
export function VersionChip() {
  const { t } = useTranslation();
  const hasNews = useHasUnseenChanges();
  const { openChangelog, changelog } = useChangelog();
  return (
    <>
      <button
        type="button"
        title={hasNews ? newsHint(t) : t("sidebar.changelogTooltip")}
        onClick={openChangelog}
        className="group inline-flex min-h-10 items-center"
      >
        {hasNews ? (
          <span className={NEWS_PILL}>
            <Sparkles aria-hidden size={14} />
            <span data-testid="nouveautes-a-voir">{t("changelog.nouveautes")}</span>
          </span>
        ) : (
          <span className={VERSION_PILL}>
            <History aria-hidden size={14} />v{APP_VERSION}
          </span>
        )}
      </button>
      {changelog}
    </>
  );
}

/** On a phone the news take the place of `children` until they are read. */
export function NewsPill({ children }: { children?: ReactNode }) {
  const { t } = useTranslation();
  const hasNews = useHasUnseenChanges();
  // The dialog is rendered outside the choice between pill and children, so it stays open when the
  // news count as read and the pill goes away.
  const { openChangelog, changelog } = useChangelog();
  return (
    <>
      {hasNews ? (
        <button
          type="button"
          data-testid="nouveautes-a-voir-mobile"
          title={newsHint(t)}
          aria-label={newsHint(t)}
          onClick={openChangelog}
          className="inline-flex min-h-11 shrink-0 items-center text-sm"
        >
          <span className={NEWS_PILL}>{t("changelog.nouveautes")}</span>
        </button>
      ) : (
        children
      )}
      {changelog}
    </>
  );
}

function newsHint(t: (key: string, values: { version: string }) => string): string {
  return t("changelog.nouveautesHint", { version: APP_VERSION });
}

/** Loaded with its first opening. */
function useChangelog() {
  const [isOpen, setIsOpen] = useState(false);
  return {
    // Closing sets the flag back to false, which unmounts the dialog; the next opening starts with
    // fresh state.
    openChangelog: () => setIsOpen(true),
    changelog: isOpen && <ChangelogDialog open onClose={() => setIsOpen(false)} />,
  };
}
