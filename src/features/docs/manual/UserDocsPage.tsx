/*
 * Shows the manual: a list of chapters, folded on narrow screens and beside the text on wide ones,
 * and the chapter itself. The address holds which chapter is open, in its `chapter` parameter. The
 * lists, the pager and the links in the text all call `openChapter`, which navigates, and the new
 * address brings the new chapter through the next render. `Article` then loads the text, and
 * `useScrollToTop` moves the view unless the reader went back.
 */
import { BookOpen, ChevronRight } from "lucide-react";
import { type RefObject, useEffect, useMemo, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { useNavigate, useNavigationType, useSearchParams } from "react-router";
import { BackLink } from "../../../ui/BackLink";
import { Card, CardContent } from "../../../ui/Card";
import { PageHeader } from "../../../ui/PageHeader";
import { Spinner } from "../../../ui/Spinner";
import { ChapterContent } from "./ChapterContent";
import { ChapterList } from "./ChapterList";
import { ChapterPager } from "./ChapterPager";
import { DEFAULT_CHAPTER_ID, type DocChapter, getChapter } from "./chapters";

export function UserDocsPage() {
  const { t, i18n } = useTranslation();
  const [query] = useSearchParams();
  const navigate = useNavigate();
  const top = useRef<HTMLDivElement>(null);
  const asked = query.get("chapter") ?? DEFAULT_CHAPTER_ID;
  // An unknown id opens the default chapter. The result is memoised because `getChapter` makes a
  // new object for an English text on each call, and `Article` loads again whenever its chapter is
  // another object.
  const chosen = useMemo(
    () => getChapter(asked, i18n.language) ?? getChapter(DEFAULT_CHAPTER_ID, i18n.language),
    [asked, i18n.language],
  );
  // Taken from the chapter found and not from `asked`, so the lists mark what is really shown.
  const current = chosen?.id ?? DEFAULT_CHAPTER_ID;
  useScrollToTop(top, current);

  const openChapter = (id: string) => {
    // A copy, so the other parameters of the address are kept and the router's own object stays as
    // it was.
    const next = new URLSearchParams(query);
    next.set("chapter", id);
    navigate(`/aide?${next}`);
  };

  // The folded list has the chapter as its key: a choice mounts it anew, and so it closes over the
  // text just asked for.
  return (
    <div ref={top} className="scroll-mt-6 space-y-6">
      <PageHeader
        back={<BackLink fallback="/parametres" />}
        title={
          <span className="flex items-center gap-2">
            <BookOpen aria-hidden size={20} className="text-brand" />
            {t("aide.titleDoc")}
          </span>
        }
        subtitle={t("aide.offlineNote")}
      />
      <div className="gap-6 space-y-4 lg:grid lg:grid-cols-[260px_minmax(0,1fr)] lg:items-start lg:space-y-0">
        {chosen && <FoldedChapterList key={current} chapter={chosen} onSelect={openChapter} />}
        <Card className="sticky top-6 hidden max-h-[calc(100dvh-3rem)] overflow-y-auto lg:block">
          <CardContent className="p-2">
            <ChapterList current={current} onSelect={openChapter} />
          </CardContent>
        </Card>
        <Card className="min-w-0 p-4 wrap-break-word xl:p-8">
          {chosen && <Article chapter={chosen} onOpen={openChapter} />}
        </Card>
      </div>
    </div>
  );
}

/** Going back returns to where the reader was, which the layout sees to. */
function useScrollToTop(top: RefObject<HTMLElement | null>, chapterId: string) {
  // The first load counts as "POP" too, but it ends at the check for an unchanged chapter.
  const isReturn = useNavigationType() === "POP";
  const lastChapter = useRef(chapterId);
  useEffect(() => {
    if (lastChapter.current === chapterId) return;
    // Noted before the way out for a return. Otherwise, after going from A to B and back to A, it
    // would still say B, and opening B again would not scroll.
    lastChapter.current = chapterId;
    if (isReturn) return;
    // The optional calls allow for an environment without these browser functions, such as jsdom.
    // With no answer the scroll is smooth.
    const isCalm = window.matchMedia?.("(prefers-reduced-motion: reduce)").matches;
    top.current?.scrollIntoView?.({ behavior: isCalm ? "instant" : "smooth" });
  }, [top, chapterId, isReturn]);
}

/** On a phone the list would push the text off the screen. */
function FoldedChapterList({
  chapter,
  onSelect,
}: {
  chapter: DocChapter;
  onSelect: (id: string) => void;
}) {
  const { t } = useTranslation();
  const Icon = chapter.icon;
  return (
    <details className="group rounded-xl border border-border bg-card lg:hidden">
      <summary className="flex min-h-11 cursor-pointer list-none items-center gap-3 px-4 font-medium [&::-webkit-details-marker]:hidden">
        <Icon aria-hidden size={18} className="text-brand" />
        <span className="min-w-0 flex-1 truncate">{t(chapter.title)}</span>
        <ChevronRight aria-hidden size={18} className="transition-transform group-open:rotate-90" />
      </summary>
      <div className="border-t border-border p-2">
        <ChapterList current={chapter.id} onSelect={onSelect} />
      </div>
    </details>
  );
}

/** The chapter read so far stays in place until the next one is there. */
function Article({ chapter, onOpen }: { chapter: DocChapter; onOpen: (id: string) => void }) {
  const { t } = useTranslation();
  // Undefined until the first load ends; a null text means that it failed. The chapter is kept
  // with its text, so the pager fits the text on screen while the next one is loading.
  const [shown, setShown] = useState<{ chapter: DocChapter; text: string | null }>();
  useEffect(() => {
    // One flag for each run of the effect. If the text of a chapter already left arrives after
    // that of its successor, it is dropped instead of replacing it.
    let isWanted = true;
    const show = (text: string | null) => isWanted && setShown({ chapter, text });
    // A failed load is shown as a message; without the second handler the spinner would turn for
    // ever.
    chapter.content().then(show, () => show(null));
    return () => {
      isWanted = false;
    };
  }, [chapter]);

  if (!shown) {
    return (
      <div className="flex h-[60vh] items-center justify-center">
        <Spinner size="lg" />
      </div>
    );
  }
  // The key gives each chapter fresh elements, so a table's sideways scroll isn't carried over.
  // The pager follows a failed load as well, which leaves the reader a way on.
  return (
    <article key={shown.chapter.id}>
      {shown.text === null ? (
        <p role="alert">{t("aide.loadFailed")}</p>
      ) : (
        <ChapterContent text={shown.text} onInternalLink={onOpen} />
      )}
      <ChapterPager current={shown.chapter} onNavigate={onOpen} />
    </article>
  );
}
