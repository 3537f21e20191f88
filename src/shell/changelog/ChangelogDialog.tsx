/*
 * Shows the release notes in a dialog, newest first, in French or English. The dialog walks
 * through the static list and hands each release to an entry, which picks the language of its
 * texts and the icon and colour of each change. Opening it also clears the stored flag that
 * announces the news, so other places stop showing it.
 */
import { Bug, type LucideIcon, Sparkles, TrendingUp, TriangleAlert } from "lucide-react";
import { useEffect } from "react";
import { useTranslation } from "react-i18next";
import { formatDateAs } from "../../core/format/dates";
import { clearWhatsNewFlag } from "../../core/settings/whatsNew";
import { pickLocalized } from "../../i18n/pickLocalized";
import { Badge, type BadgeVariant } from "../../ui/Badge";
import { DialogFrame } from "../../ui/DialogFrame";
import { CHANGELOG, type ChangelogRelease, type ChangeType } from "./releases";

/**
 * Typed as a full record, so a new change type doesn't compile until it has an icon and a colour
 * here.
 */
const CHANGE_TYPES: Record<ChangeType, { icon: LucideIcon; badge: BadgeVariant }> = {
  feature: { icon: Sparkles, badge: "brand" },
  improvement: { icon: TrendingUp, badge: "blue" },
  fix: { icon: Bug, badge: "orange" },
  breaking: { icon: TriangleAlert, badge: "red" },
};

/** What each version brought. Reading it ends the announcement of the news. */
export function ChangelogDialog({ open, onClose }: { open: boolean; onClose: () => void }) {
  const { t } = useTranslation();
  // The dialog may be mounted while closed, so the flag is cleared on opening and not on mounting.
  // Otherwise the news would count as read without having been seen.
  useEffect(() => {
    if (open) clearWhatsNewFlag();
  }, [open]);
  return (
    <DialogFrame
      open={open}
      onClose={onClose}
      size="lg"
      title={t("changelog.title")}
      description={t("changelog.subtitle")}
      cancelLabel={null}
    >
      <ol className="space-y-6">
        {CHANGELOG.map((entry, index) => (
          <ChangelogEntry key={entry.version} entry={entry} isLatest={index === 0} />
        ))}
      </ol>
    </DialogFrame>
  );
}

export function ChangelogEntry({
  entry,
  isLatest,
}: {
  entry: ChangelogRelease;
  isLatest: boolean;
}) {
  const { t, i18n } = useTranslation();
  // Compares the beginning only, so that a regional code such as "en-GB" counts as English too.
  const isEnglish = i18n.language.startsWith("en");
  // A release without a title gives an empty text here, and the heading below is then left out.
  const title = pickLocalized(entry.title ?? "", entry.titleEn, isEnglish);
  return (
    <li>
      <header className="flex flex-wrap items-center gap-2">
        <span className={`font-semibold ${isLatest ? "text-brand" : "text-muted"}`}>
          v{entry.version}
        </span>
        {isLatest && <Badge variant="blue">{t("changelog.current")}</Badge>}
        <span className="text-sm text-muted">
          {formatDateAs(entry.date, { day: "numeric", month: "long", year: "numeric" })}
        </span>
      </header>
      {title && <h3 className="mt-1 font-semibold">{title}</h3>}
      <ul className="mt-2 space-y-2">
        {entry.changes.map(({ type, description, descriptionEn }) => {
          // Each change is keyed by its French description, whatever the language shown, so
          // switching languages keeps the rows.
          const { icon: Icon, badge } = CHANGE_TYPES[type];
          return (
            <li key={description} className="flex gap-3 max-sm:flex-col max-sm:gap-1">
              <span className="w-28 shrink-0">
                <Badge variant={badge}>
                  <Icon aria-hidden size={12} />
                  {t(`changelog.type.${type}`)}
                </Badge>
              </span>
              <span className="min-w-0 flex-1">
                {pickLocalized(description, descriptionEn, isEnglish)}
              </span>
            </li>
          );
        })}
      </ul>
    </li>
  );
}
