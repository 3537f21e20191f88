/*
 * Draws the settings card that lists where market figures, news and AI answers come from. Folded,
 * it shows a few chips; unfolded, it maps fixed source lists to rows and adds the AI providers and
 * the privacy rules. The news counts run one way: the stats store gives counts by provenance,
 * summarizeNewsSources turns them into a total for the header and a figure per category, and each
 * news row picks its own by its category. Unfolding is local state, changed by the header button
 * or by a URL hash that names the card.
 */
import { ChevronDown, ChevronUp, ExternalLink } from "lucide-react";
import { type ReactNode, useEffect, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { useLocation } from "react-router";
import { useStore } from "zustand";
import { getAiProvider, useProviderLabel } from "../../ai/config";
import { usePickLocalized } from "../../ai/localized";
import { type NewsCategory, newsSourceStatsStore, summarizeNewsSources } from "../../ai/news";
import { AI_CATALOG_CHECKED_AT, AI_PROVIDERS, type AiProvider } from "../../ai/providers";
import { PRICING_LOOKS } from "../../ai/settings/pricing";
import { mergeClassNames } from "../../core/format/classNames";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { Badge } from "../ui/Badge";
import { Card } from "../ui/Card";
import { RichText } from "../ui/RichText";

/**
 * Serves both as the DOM id of the card and as the hash that unfolds it, so a link to this card
 * has to carry the same text.
 */
const ANCHOR = "sources-de-donnees";

/**
 * A row is built from this record alone. The key does double duty, as React key and as part of the
 * translation path, so it must be unique within its list and have its `what` and `usedFor` texts.
 */
interface DataSource {
  /** As the source calls itself; else the catalogue names it. */
  name?: string;
  /** Texts of the source, under `dataSources.src`. */
  key: string;
  /**
   * Must be absolute, because the row passes it to `new URL`, which throws on a relative address.
   * Without it the row simply has no link.
   */
  url?: string;
  /**
   * Ties the source to its count of articles in the session statistics. A source without one gets
   * no count and therefore no badge.
   */
  category?: NewsCategory;
}

/**
 * None of these has a category, since the session counts cover news alone; their rows are rendered
 * without a count.
 */
const MARKET_DATA_SOURCES: readonly DataSource[] = [
  { name: "Yahoo Finance", key: "yahooFinance", url: "https://finance.yahoo.com" },
  { name: "OpenFIGI (Bloomberg)", key: "openfigi", url: "https://www.openfigi.com" },
  { name: "SEC EDGAR", key: "secEdgar", url: "https://www.sec.gov/edgar" },
  {
    name: "FRED (Federal Reserve Bank of St. Louis)",
    key: "fred",
    url: "https://fred.stlouisfed.org",
  },
];

/**
 * The length of this list is itself shown, in the section's subtitle and in the chip of the folded
 * card. With the six entries here both say 6, the HTML sources counting as one. That last entry
 * has no name, so its row takes the name from the translations.
 */
const NEWS_SOURCES: readonly DataSource[] = [
  { name: "Yahoo Finance Search API", key: "yahooSearch", category: "yahoo-search" },
  {
    name: "Google News RSS",
    key: "googleNews",
    url: "https://news.google.com",
    category: "google-news",
  },
  {
    name: "Bing News RSS",
    key: "bingNews",
    url: "https://www.bing.com/news",
    category: "bing-news",
  },
  {
    name: "HackerNews (API Algolia)",
    key: "hackernews",
    url: "https://news.ycombinator.com",
    category: "hackernews",
  },
  {
    name: "Reddit (JSON public)",
    key: "reddit",
    url: "https://www.reddit.com",
    category: "reddit",
  },
  { key: "htmlSources", category: "html-source" },
];

/**
 * The ids complete the translation keys for description and cost, as in
 * `dataSources.submodel.haiku.cost`, so a new row needs both texts. The labels are shown as
 * written here, in whatever language.
 */
const CLAUDE_SUBMODEL_ROWS = [
  { id: "haiku", emoji: "🟢", label: "Claude Haiku 5.5" },
  { id: "sonnet", emoji: "🟡", label: "Claude Sonnet 5.5" },
  { id: "opus", emoji: "🟠", label: "Claude Opus 5.5" },
];

/** Where the figures and news come from, and what leaves this device. */
export function DataSourcesCard() {
  const { t } = useTranslation();
  // Taken from the router, so the effect below runs again when a link changes the hash while the
  // card is already on screen.
  const { hash } = useLocation();
  const card = useRef<HTMLDivElement>(null);
  const [isExpanded, setIsExpanded] = useState(false);
  // Read without a selector, so the card renders again on any change of this store and the badge
  // follows the news fetches while the page is open.
  const { countsByProvenance, fetchEvents } = useStore(newsSourceStatsStore);
  const { byCategory, total } = summarizeNewsSources(countsByProvenance);
  const provider = useProviderLabel();

  // Depends on the hash alone: a reader who folds the card again is not overruled by later
  // renders, as only a change of hash or a new mount unfolds it.
  useEffect(() => {
    if (hash !== `#${ANCHOR}`) return;
    // Unfolding comes first and the scroll follows 100 ms later, so that the scroll starts once
    // the longer content is in the page. Scrolling at once would measure the folded card.
    setIsExpanded(true);
    const timer = setTimeout(() => card.current?.scrollIntoView({ behavior: "smooth" }), 100);
    // Cancels the scroll when the hash changes or the card goes away within those 100 ms;
    // otherwise the page could still jump after the reader has moved on.
    return () => clearTimeout(timer);
  }, [hash]);

  // Two ready-made fragments, each with its own `count`, because i18next picks one plural form per
  // call and a sentence about fetches and articles needs two. The badge's tooltip and the
  // statistics line both insert them.
  const counts = {
    fetch: t("dataSources.nFetch", { count: fetchEvents }),
    articles: t("dataSources.nArticleHarvested", { count: total }),
  };
  // Capitalised because JSX treats a lower-case tag as an HTML element; the variable holds a
  // component.
  const Chevron = isExpanded ? ChevronUp : ChevronDown;
  return (
    <Card ref={card} id={ANCHOR} className="scroll-mt-20">
      <button
        type="button"
        aria-expanded={isExpanded}
        onClick={() => setIsExpanded(!isExpanded)}
        className="flex w-full items-center gap-3 rounded-xl p-4 text-left"
      >
        <span aria-hidden>🔍</span>
        <span className="min-w-0 flex-1 text-lg font-semibold">{t("dataSources.title")}</span>
        {total > 0 && (
          <Badge variant="blue" title={t("dataSources.badgeTitle", counts)}>
            {t("dataSources.nArticleSession", { count: total })}
          </Badge>
        )}
        <Chevron aria-hidden size={18} className="shrink-0 text-muted" />
      </button>
      <div className="space-y-6 px-4 pb-4">
        <p className="text-muted">{t("dataSources.intro")}</p>
        {isExpanded ? (
          <>
            <SourceSection
              title={t("dataSources.marketTitle")}
              subtitle={t("dataSources.marketSubtitle")}
            >
              {MARKET_DATA_SOURCES.map((source) => (
                <DataSourceRow key={source.key} source={source} />
              ))}
            </SourceSection>
            <SourceSection
              title={t("dataSources.newsTitle")}
              subtitle={t("dataSources.newsSubtitle", { count: NEWS_SOURCES.length })}
            >
              <p className="text-sm text-muted">{t("dataSources.newsPipeline")}</p>
              {total > 0 && (
                <p className="text-sm">
                  📊 <strong>{t("dataSources.statsLabel")}</strong> :{" "}
                  {t("dataSources.statsLineBody", counts)}
                </p>
              )}
              {NEWS_SOURCES.map((source) => (
                <DataSourceRow
                  key={source.key}
                  source={source}
                  count={source.category && byCategory[source.category]}
                />
              ))}
            </SourceSection>
            <ProvidersSection activeLabel={provider} />
            <SourceSection
              title={t("dataSources.privacyTitle")}
              subtitle={t("dataSources.privacySubtitle")}
            >
              <ul className="space-y-2 text-muted">
                {["Local", "Keys", "Backend", "NoTracking"].map((rule) => (
                  <li key={rule}>
                    <RichText i18nKey={`dataSources.privacy${rule}`} />
                  </li>
                ))}
              </ul>
              <p className="text-sm text-muted">{t("dataSources.privacyFooter")}</p>
            </SourceSection>
            <p className="border-t border-border pt-4 text-sm text-muted">
              {t("dataSources.footer")}
            </p>
          </>
        ) : (
          <p className="flex flex-wrap gap-2">
            <Badge>Yahoo Finance</Badge>
            <Badge>{t("dataSources.chipNewsSources", { count: NEWS_SOURCES.length })}</Badge>
            <Badge>{t("dataSources.chipAi", { provider })}</Badge>
            <Badge>{t("dataSources.chipLocal")}</Badge>
          </p>
        )}
      </div>
    </Card>
  );
}

interface SourceSectionProps {
  title: string;
  subtitle: string;
  children: ReactNode;
}

/**
 * The common frame of the market, news, AI and privacy sections. It keeps no state, and the
 * children go below the header unchanged.
 */
function SourceSection({ title, subtitle, children }: SourceSectionProps) {
  return (
    <section className="space-y-3">
      <header>
        <h4 className="font-semibold">{title}</h4>
        <p className="text-sm text-muted">{subtitle}</p>
      </header>
      {children}
    </section>
  );
}

/**
 * The default turns a missing count into 0, which covers market rows, where no count is passed,
 * and news rows whose lookup gives undefined. The badge needs a count above 0, so a source that
 * brought nothing shows no "0".
 */
function DataSourceRow({ source, count = 0 }: { source: DataSource; count?: number | undefined }) {
  const { t } = useTranslation();
  // A name given in the list wins over the translated one. The link shows just the host of the
  // URL, so the `/news` at the end of the Bing address is followed on a click but not displayed.
  const { name, key, url } = source;
  return (
    <div className="rounded-lg border border-border p-3">
      <p className="flex flex-wrap items-center gap-x-3 gap-y-1">
        <strong className="font-medium">{name ?? t(`dataSources.src.${key}.name`)}</strong>
        {url && (
          <a
            href={url}
            target="_blank"
            rel="noopener noreferrer"
            className="inline-flex items-center gap-1 text-sm text-brand hover:underline"
          >
            {new URL(url).host}
            <ExternalLink aria-hidden size={12} />
          </a>
        )}
        {count > 0 && (
          <Badge title={t("dataSources.sourceCountTitle", { count })} className="ml-auto">
            {t("dataSources.sourceCountBadge", { count })}
          </Badge>
        )}
      </p>
      <p className="mt-1 text-sm">{t(`dataSources.src.${key}.what`)}</p>
      <p className="mt-1 text-sm text-muted">
        {t("dataSources.usedForPrefix")}
        {t(`dataSources.src.${key}.usedFor`)}
      </p>
    </div>
  );
}

/**
 * The label for the subtitle comes from the parent, which also needs it for the chip of the folded
 * card; the id that marks the active row is read from the store here.
 */
function ProvidersSection({ activeLabel }: { activeLabel: string }) {
  const { t } = useTranslation();
  // The selector reduces the settings to the provider, so unrelated changes in the portfolio store
  // do not render this list again. The same value decides whether the Claude models are listed
  // below.
  const active = useStore(portfolioStore, (state) => getAiProvider(state.settings));
  return (
    <SourceSection
      title={t("dataSources.aiTitle")}
      subtitle={t("dataSources.aiSubtitle", { provider: activeLabel })}
    >
      <p data-testid="catalogue-ia-date" className="text-sm text-muted">
        {t("dataSources.aiVerifieLe", { date: AI_CATALOG_CHECKED_AT })}
      </p>
      <ul className="space-y-2">
        {AI_PROVIDERS.map((info) => (
          <ProviderRow key={info.id} info={info} isActive={info.id === active} />
        ))}
      </ul>
      {active === "anthropic" && (
        <div>
          <p className="font-medium">{t("dataSources.claudeSubmodels")}</p>
          <ul className="mt-2 space-y-1 text-sm">
            {CLAUDE_SUBMODEL_ROWS.map(({ id, emoji, label }) => (
              <li key={id} className="flex flex-wrap justify-between gap-x-4">
                <span>
                  {emoji} {label} — {t(`dataSources.submodel.${id}.desc`)}
                </span>
                <span className="font-mono text-xs text-muted">
                  {t(`dataSources.submodel.${id}.cost`)}
                </span>
              </li>
            ))}
          </ul>
        </div>
      )}
      <p className="text-sm text-muted">{t("dataSources.costTracking")}</p>
    </SourceSection>
  );
}

/**
 * One provider of the catalogue. Whether it is active is decided by the parent, so the row needs
 * no access to the settings.
 */
function ProviderRow({ info, isActive }: { info: AiProvider; isActive: boolean }) {
  const { t } = useTranslation();
  // The catalogue carries its texts in two versions, a plain field and one ending in `En`, instead
  // of translation keys; this picks between them for the pricing label and the quality hint.
  const pick = usePickLocalized();
  const { mark } = PRICING_LOOKS[info.pricing === "local-free" ? "paid" : info.pricing];
  return (
    <li
      className={mergeClassNames(
        "rounded-lg border p-3",
        isActive ? "border-brand bg-brand-tint" : "border-border",
      )}
    >
      <p className="flex flex-wrap items-center gap-2">
        <strong className="font-medium">{info.label}</strong>
        {isActive && <Badge variant="blue">{t("dataSources.activeBadge")}</Badge>}
        <Badge className="ml-auto">
          {mark} {pick(info.pricingLabel, info.pricingLabelEn)}
        </Badge>
      </p>
      <p className="mt-1 text-sm text-muted">{pick(info.qualityHint, info.qualityHintEn)}</p>
    </li>
  );
}
