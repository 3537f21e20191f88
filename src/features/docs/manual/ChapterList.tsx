/*
 * Lists the chapters of `DOC_CHAPTERS` in their order, as buttons. It keeps no state: a click
 * passes the id to `onSelect`, and the mark moves only when the parent hands back a new `current`.
 */
import { useTranslation } from "react-i18next";
import { mergeClassNames } from "../../../core/format/classNames";
import { DOC_CHAPTERS } from "./chapters";

interface ChapterListProps {
  /**
   * An id that no chapter has is no error; it leaves all the buttons unmarked. For the marked one,
   * `aria-current` tells a screen reader what the tint tells the eye.
   */
  current: string;
  onSelect: (id: string) => void;
}

export function ChapterList({ current, onSelect }: ChapterListProps) {
  const { t } = useTranslation();
  return (
    <nav aria-label={t("aide.titleDoc")}>
      <ul className="space-y-0.5">
        {DOC_CHAPTERS.map(({ id, number, icon: Icon, title }) => (
          <li key={id}>
            <button
              type="button"
              aria-current={id === current ? "page" : undefined}
              onClick={() => onSelect(id)}
              className={mergeClassNames(
                "flex min-h-11 w-full items-center gap-3 rounded-lg px-3 py-1.5 text-left md:min-h-10",
                id === current
                  ? "bg-brand-tint font-medium text-brand"
                  : "text-muted hover:bg-raised hover:text-text",
              )}
            >
              <Icon aria-hidden size={18} className="shrink-0" />
              <span className="min-w-0">
                <span className="block">{t(title)}</span>
                <span className="block text-xs uppercase">{t("aide.chapterN", { n: number })}</span>
              </span>
            </button>
          </li>
        ))}
      </ul>
    </nav>
  );
}
