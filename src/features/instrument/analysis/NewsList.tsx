/*
 * Renders a foldable box of news articles, with their number, how many are fresh and, if the
 * caller can fetch them again, a refresh button. The box keeps only its open state; articles,
 * refresh and running flag belong to the parent. Opening it renders the rows, and each row links
 * to its article and carries a badge coloured by the article's age.
 */
import { Newspaper, RefreshCw } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { Link } from "react-router";
import { mergeClassNames } from "../../../core/format/classNames";
import { safeExternalLink } from "../../../core/format/links";
import { Badge, type BadgeVariant } from "../../../ui/Badge";
import { IconButton } from "../../../ui/IconButton";
import { RelativeTimeLabel } from "../../../ui/RelativeTimeLabel";
import type { NewsArticle } from "../../ai/news";
import { ageInDays, countFresh } from "../../ai/newsAge";

const TEXTS = "newsSources";
/**
 * Limits the rows, not the number in the header: with 40 articles the header says 40 and the open
 * list shows the first 15, in the order they were given.
 */
const LISTED = 15;

interface NewsListProps {
  news: readonly NewsArticle[];
  /** Follows the number of articles. */
  label: string;
  /** Counted when it isn't given. */
  freshCount?: number | undefined;
  /**
   * Left out for a list that can't be fetched again; then neither the button nor the time of the
   * last fetch appears. While a run is going the button is disabled and the time is hidden.
   */
  refresh?: { run: () => void; isRunning: boolean; lastAt: string | undefined } | undefined;
}

/** The articles that an analysis used or would use, folded away at first. */
export function NewsList({ news, label, freshCount = countFresh(news), refresh }: NewsListProps) {
  // The default for `freshCount` applies to undefined only. A caller that passes 0 gets no badge,
  // instead of a count made at the time of rendering.
  const { t } = useTranslation();
  const [isOpen, setIsOpen] = useState(false);
  return (
    <section className="rounded-lg border border-border">
      <div className="flex items-center gap-2 pr-1 pl-3">
        <button
          type="button"
          aria-expanded={isOpen}
          onClick={() => setIsOpen(!isOpen)}
          className="flex min-h-10 min-w-0 flex-1 flex-wrap items-center gap-x-2 gap-y-1 py-1 text-left text-sm max-sm:min-h-11"
        >
          <Newspaper aria-hidden size={16} className="text-muted" />
          <strong className="font-semibold">
            {news.length} {label}
          </strong>
          {freshCount > 0 && (
            <Badge variant={freshCount >= 3 ? "green" : "blue"}>
              {t(`${TEXTS}.freshCount`, { count: freshCount })}
            </Badge>
          )}
          {refresh?.lastAt && !refresh.isRunning && (
            <span className="text-muted">
              {t(`${TEXTS}.fetched`)} <RelativeTimeLabel date={refresh.lastAt} />
            </span>
          )}
          <span aria-hidden className="ml-auto text-muted">
            {isOpen ? "▴" : "▾"}
          </span>
        </button>
        {refresh && (
          <IconButton
            label={t(`${TEXTS}.refresh`)}
            title={t(`${TEXTS}.refetchTitle`)}
            disabled={refresh.isRunning}
            onClick={refresh.run}
          >
            <RefreshCw
              aria-hidden
              size={16}
              className={mergeClassNames(refresh.isRunning && "animate-spin")}
            />
          </IconButton>
        )}
      </div>
      {isOpen && (
        <div className="border-t border-border px-3 py-2">
          <ul>
            {news.slice(0, LISTED).map((article) => (
              <Article key={article.url} article={article} />
            ))}
          </ul>
          <Link
            to="/parametres?tab=about#sources-de-donnees"
            title={t(`${TEXTS}.allSourcesTitle`)}
            className="inline-flex min-h-10 items-center text-sm text-brand hover:underline"
          >
            {t(`${TEXTS}.allSourcesLink`)}
          </Link>
        </div>
      )}
    </section>
  );
}

/**
 * The address passes through `safeExternalLink` before it becomes a link, and the new tab gets
 * neither opener nor referrer. An empty extract falls back to the title as tooltip, which also
 * lets a truncated title be read in full.
 */
function Article({ article: { titre, url, source, extrait, date } }: { article: NewsArticle }) {
  return (
    <li className="flex items-center gap-3">
      <a
        href={safeExternalLink(url)}
        target="_blank"
        rel="noopener noreferrer"
        title={extrait || titre}
        className="flex min-h-10 min-w-0 flex-1 items-center text-sm hover:underline max-sm:min-h-11"
      >
        <span className="truncate">
          {titre}
          {source && <span className="text-muted"> · {source}</span>}
        </span>
      </a>
      <NewsAgeBadge date={date} />
    </li>
  );
}

/**
 * Expects an age that isn't negative: 0 and 1 are green, 2 to 7 blue, 8 and above gray.
 */
function lookOf(days: number): BadgeVariant {
  if (days <= 1) return "green";
  return days <= 7 ? "blue" : "gray";
}

/** An old article says little, and one without a date may be old. */
function NewsAgeBadge({ date }: { date: string | undefined }) {
  const { t } = useTranslation();
  const knownDays = ageInDays(date);
  // No age can mean two things. A date that is there but yields no age gets a gray badge without a
  // tooltip; a missing one gets a red badge that explains itself.
  if (knownDays === undefined) {
    return (
      <Badge variant={date ? "gray" : "red"} title={date ? undefined : t(`${TEXTS}.noDateTitle`)}>
        ? date
      </Badge>
    );
  }
  // A date ahead of the clock gives a negative age. Raised to 0, it reads as today and is green,
  // where -1 would otherwise end up among the "days ago".
  const days = Math.max(knownDays, 0);
  const age = days === 0 ? "today" : days === 1 ? "yesterday" : "daysAgo";
  return (
    <Badge variant={lookOf(days)} title={t(`${TEXTS}.publishedAgo`, { count: days })}>
      {t(`${TEXTS}.${age}`, { count: days })}
    </Badge>
  );
}
