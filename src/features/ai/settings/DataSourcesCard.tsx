/*
 * Shows the origins of market data and news, the AI providers and the privacy rules in a card that
 * folds. Folded, it shows a few chips; open, it shows full sections built from the constant lists
 * below and from the provider catalogue. Article counts come live from newsSourceStatsStore, are
 * summed up once in DataSourcesCard and then passed down to the header, the statistics line and
 * the news rows. The active provider is read from the settings. An address containing the card's
 * anchor opens the card and scrolls to it.
 */
import {
  Bot,
  ChartCandlestick,
  ChevronDown,
  ChevronUp,
  ExternalLink,
  HardDrive,
  type LucideIcon,
  Newspaper,
  ShieldCheck,
} from "lucide-react";
import { type ReactNode, useEffect, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { createPath, useLocation } from "react-router";
import { useStore } from "zustand";
import { mergeClassNames } from "../../../core/format/classNames";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { Badge } from "../../../ui/Badge";
import { Card } from "../../../ui/Card";
import { RichText } from "../../../ui/RichText";
import { getAiProvider, useProviderLabel } from "../config";
import { type NewsCategory, newsSourceStatsStore, summarizeNewsSources } from "../news";
import { AI_CATALOG_CHECKED_AT, AI_PROVIDERS, type AiProvider } from "../providers";
import { PRICING_LOOKS } from "./pricing";

/**
 * Serves both as the id of the card and as the text looked for in the address, so links to the
 * card depend on this exact value.
 */
const ANCHOR = "sources-de-donnees";

interface DataSource {
  /** As the source calls itself. */
  name: string;
  /** Texts of the source, under `dataSources.src`. */
  key: string;
  /**
   * Must be an absolute address when given, because the row passes it to the URL constructor,
   * which throws on anything else. Without it the row has no link.
   */
  url?: string;
  /**
   * Ties the row to its session count. Market sources leave it out and so show no count.
   */
  category?: NewsCategory;
}

/**
 * Each key doubles as the React key and as part of the translation keys, so it has to be unique
 * within the list and have both a "what" and a "usedFor" text.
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
  { name: "BIS (Bank for International Settlements)", key: "bis", url: "https://data.bis.org" },
];

/**
 * The length of this list also feeds the section's subtitle and the folded chip, so both follow
 * when a source is added. A new entry needs a category that summarizeNewsSources reports, or its
 * row will show no count.
 */
const NEWS_SOURCES: readonly DataSource[] = [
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
];

/**
 * The ids are part of the translation keys for description and cost, so renaming one means
 * renaming its texts. The rows appear when anthropic is the active provider.
 */
const CLAUDE_SUBMODEL_ROWS = [
  { id: "haiku", emoji: "🟢", label: "Claude Haiku 5.5" },
  { id: "sonnet", emoji: "🟡", label: "Claude Sonnet 5.5" },
  { id: "opus", emoji: "🟠", label: "Claude Opus 5.5" },
];

/** Where the figures and news come from, and what leaves this device. */
export function DataSourcesCard() {
  const { t } = useTranslation();
  // Path, query and hash are joined into one string, so the effect below can depend on a plain
  // value and runs again when any of the three changes.
  const address = createPath(useLocation());
  const card = useRef<HTMLDivElement>(null);
  const [isExpanded, setIsExpanded] = useState(false);
  // Taken without a selector, so the card renders again on every change of this store and the
  // counts keep up while articles come in.
  const { countsByProvenance, fetchEvents } = useStore(newsSourceStatsStore);
  // Provenances are finer than categories: 3 articles from "google-news-fr" appear in the
  // "google-news" row. The total can exceed the sum of the rows, because it also includes
  // provenances that have no row here.
  const { byCategory, total } = summarizeNewsSources(countsByProvenance);
  const provider = useProviderLabel();

  // Depends on the address alone, so a user who folds the card is not overruled until the address
  // changes. The card is never folded from here: an address without the anchor leaves it as it is.
  useEffect(() => {
    if (!address.includes(ANCHOR)) return;
    setIsExpanded(true);
    // The scroll is put off by 100 ms so that the opened content is laid out first; the ref is
    // read when the timer fires and may be null by then.
    const timer = setTimeout(() => card.current?.scrollIntoView({ behavior: "smooth" }), 100);
    // Drops a pending scroll when the address changes again or the card goes away.
    return () => clearTimeout(timer);
  }, [address]);

  // Shared by the badge's tooltip and the statistics line, so the two can't disagree. After one
  // fetch that brought 6 articles, fetchEvents is 1 and total is 6.
  const counts = {
    fetch: t("dataSources.nFetch", { count: fetchEvents }),
    articles: t("dataSources.nArticleHarvested", { count: total }),
  };
  const Chevron = isExpanded ? ChevronUp : ChevronDown;
  // The badge and the statistics line are left out while the total is 0. The sections are mounted
  // when the card is open and removed when it is folded, so the chips and the full text never show
  // together.
  return (
    <Card ref={card} id={ANCHOR}>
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
            <DataSourcesSection
              icon={ChartCandlestick}
              title={t("dataSources.marketTitle")}
              subtitle={t("dataSources.marketSubtitle")}
            >
              {MARKET_DATA_SOURCES.map((source) => (
                <DataSourceRow key={source.key} source={source} />
              ))}
            </DataSourcesSection>
            <DataSourcesSection
              icon={Newspaper}
              title={t("dataSources.newsTitle")}
              subtitle={t("dataSources.newsSubtitle", { count: NEWS_SOURCES.length })}
            >
              <p className="text-sm text-muted">{t("dataSources.newsPipeline")}</p>
              {total > 0 && (
                <p className="rounded-lg bg-raised p-3 text-sm">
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
            </DataSourcesSection>
            <ProvidersSection activeLabel={provider} />
            <DataSourcesSection
              icon={ShieldCheck}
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
            </DataSourcesSection>
            <p className="border-t border-border pt-4 text-sm text-muted">
              {t("dataSources.footer")}
            </p>
          </>
        ) : (
          <p className="flex flex-wrap gap-2">
            <DataSourceChip icon={ChartCandlestick} label="Yahoo Finance" />
            <DataSourceChip
              icon={Newspaper}
              label={t("dataSources.chipNewsSources", { count: NEWS_SOURCES.length })}
            />
            <DataSourceChip icon={Bot} label={t("dataSources.chipAi", { provider })} />
            <DataSourceChip icon={HardDrive} label={t("dataSources.chipLocal")} />
          </p>
        )}
      </div>
    </Card>
  );
}

/**
 * The icon prop is renamed to a capital letter because JSX treats lowercase tags as HTML elements.
 * It is hidden from screen readers, which get the label alone.
 */
function DataSourceChip({ icon: Icon, label }: { icon: LucideIcon; label: string }) {
  return (
    <Badge>
      <Icon aria-hidden size={12} />
      {label}
    </Badge>
  );
}

interface DataSourcesSectionProps {
  icon: LucideIcon;
  title: string;
  subtitle: string;
  children: ReactNode;
}

/**
 * Gives the market, news, provider and privacy parts one common layout; the caller supplies the
 * body as children.
 */
function DataSourcesSection({ icon: Icon, title, subtitle, children }: DataSourcesSectionProps) {
  return (
    <section>
      <h3 className="flex items-center gap-2 font-semibold">
        <Icon aria-hidden size={16} className="text-muted" />
        {title}
      </h3>
      <p className="text-sm text-muted">{subtitle}</p>
      <div className="mt-3 space-y-3 sm:pl-6">{children}</div>
    </section>
  );
}

/**
 * The default of 0 covers both market rows, which pass no count, and news categories without
 * articles so far. In both cases the badge is left out.
 */
function DataSourceRow({ source, count = 0 }: { source: DataSource; count?: number | undefined }) {
  const { t } = useTranslation();
  // The link shows the host alone, so the "/news" path of the Bing entry is followed but not
  // displayed.
  const { name, key, url } = source;
  return (
    <div className="rounded-lg border border-border p-3">
      <p className="flex flex-wrap items-center gap-x-3 gap-y-1">
        <strong className="font-medium">{name}</strong>
        {url && (
          <a
            href={url}
            target="_blank"
            rel="noopener noreferrer"
            className="inline-flex min-h-6 items-center gap-1 text-sm text-brand hover:underline"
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
 * The label comes from the parent, which uses the same one for its folded chip, while the id
 * needed to mark the active row is read here.
 */
function ProvidersSection({ activeLabel }: { activeLabel: string }) {
  const { t } = useTranslation();
  // The selector returns the provider's id, so other changes to the settings don't render this
  // section again.
  const active = useStore(portfolioStore, (state) => getAiProvider(state.settings));
  return (
    <DataSourcesSection
      icon={Bot}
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
    </DataSourcesSection>
  );
}

function ProviderRow({ info, isActive }: { info: AiProvider; isActive: boolean }) {
  const { t } = useTranslation();
  const { mark } = PRICING_LOOKS[info.pricing === "local-free" ? "paid" : info.pricing];
  // Appears both as the text of the badge and as its tooltip.
  const pricing = t(`aiProviders.${info.id}.pricingLabel`);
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
        <Badge title={pricing} className="ml-auto">
          {mark} {pricing}
        </Badge>
      </p>
      <p className="mt-1 text-sm text-muted">{t(`aiProviders.${info.id}.qualityHint`)}</p>
    </li>
  );
}
