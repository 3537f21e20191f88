/*
 * Offers the chapters before and after the current one, as neighbours in `DOC_CHAPTERS`. It only
 * reports the chosen id; the parent changes the chapter.
 */
import { ChevronLeft, ChevronRight } from "lucide-react";
import { useTranslation } from "react-i18next";
import { DOC_CHAPTERS, type DocChapter } from "./chapters";

interface ChapterPagerProps {
  current: DocChapter;
  onNavigate: (id: string) => void;
}

export function ChapterPager({ current, onNavigate }: ChapterPagerProps) {
  const { t } = useTranslation();
  // Compared by id, because `getChapter` returns a copy of the entry for an English text, and
  // `indexOf` would not find that copy.
  const position = DOC_CHAPTERS.findIndex(({ id }) => id === current.id);
  const previous = DOC_CHAPTERS[position - 1];
  // For a chapter outside the list `position` is -1, and -1 + 1 would offer the first chapter as
  // the next one. The previous one needs no such check, since index -2 finds nothing.
  const next = position < 0 ? undefined : DOC_CHAPTERS[position + 1];
  if (!previous && !next) return null;

  const button =
    "flex min-h-11 min-w-0 items-center gap-3 rounded-lg border border-border px-4 py-2 hover:bg-raised";
  // Without a previous chapter, an empty span fills the first column so that the next button stays
  // on the right. On a phone there is one column, and the span is hidden.
  return (
    <div className="mt-8 grid gap-3 border-t border-border pt-6 sm:grid-cols-2">
      {previous ? (
        <button type="button" onClick={() => onNavigate(previous.id)} className={button}>
          <ChevronLeft aria-hidden size={18} className="shrink-0 text-muted" />
          <PagerLabel label={t("aide.prev")} chapter={previous} />
        </button>
      ) : (
        <span className="max-sm:hidden" />
      )}
      {next && (
        <button
          type="button"
          onClick={() => onNavigate(next.id)}
          className={`${button} justify-end text-right`}
        >
          <PagerLabel label={t("aide.next")} chapter={next} />
          <ChevronRight aria-hidden size={18} className="shrink-0 text-muted" />
        </button>
      )}
    </div>
  );
}

function PagerLabel({ label, chapter }: { label: string; chapter: DocChapter }) {
  const { t } = useTranslation();
  const Icon = chapter.icon;
  return (
    <span className="min-w-0">
      <span className="block text-xs text-muted">{label}</span>
      <span className="flex items-center gap-2 font-medium">
        <Icon aria-hidden size={16} className="shrink-0 text-brand" />
        <span className="truncate">{t(chapter.title)}</span>
      </span>
    </span>
  );
}
