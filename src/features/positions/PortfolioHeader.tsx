/*
 * Puts a page title together with the state of its quotes and a button that asks for new ones. The
 * header and its status line each read the portfolio store by themselves, and refreshQuotes writes
 * the outcome there, so no result is passed between them. In demo mode the button disappears, and
 * so does the status line unless there is an error.
 */
import { type LucideIcon, RefreshCw, WifiOff } from "lucide-react";
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { mergeClassNames } from "../../core/format/classNames";
import { formatDateTime } from "../../core/format/dates";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { Button } from "../../ui/Button";
import { PageHeader } from "../../ui/PageHeader";

interface PortfolioHeaderProps {
  title: ReactNode;
  Icone?: LucideIcon | undefined;
  subtitle?: ReactNode;
  /** Whose quotes the button asks for; all of them when it isn't given. */
  tickers?: string[] | undefined;
  rightSlot?: ReactNode;
  /**
   * Stands right after the title, on the same line, while rightSlot goes before the refresh
   * button.
   */
  titleAffix?: ReactNode;
}

/** Title of a portfolio page, how old its quotes are, and the way to newer ones. */
export function PortfolioHeader(props: PortfolioHeaderProps) {
  const { title, Icone, subtitle, tickers, rightSlot, titleAffix } = props;
  // Each field has its own selector, so the header renders again only when one of the values it
  // reads changes.
  const isLoading = useStore(portfolioStore, (state) => state.loading);
  // The demonstration's quotes never change.
  const isDemoMode = useStore(portfolioStore, (state) => state.isDemoMode);
  // The refresh is looked up in the store at the moment of the click, and its promise is
  // deliberately not awaited; progress comes back through the loading flag.
  return (
    <PageHeader
      title={
        <span className="inline-flex items-center gap-2">
          {Icone && <Icone aria-hidden size={20} className="shrink-0 text-muted" />}
          {title}
          {titleAffix}
        </span>
      }
      subtitle={
        <>
          {subtitle}
          <QuoteStatus />
        </>
      }
      actions={
        <>
          {rightSlot}
          {!isDemoMode && (
            <RefreshQuotesButton
              loading={isLoading}
              onRefresh={() => void portfolioStore.getState().refreshQuotes(tickers)}
            />
          )}
        </>
      }
    />
  );
}

interface RefreshQuotesButtonProps {
  loading: boolean;
  onRefresh: () => void;
}

/**
 * The icon gives way while loading. On small screens the text is hidden from sight but kept for
 * screen readers, as the icon is hidden from them.
 */
function RefreshQuotesButton({ loading, onRefresh }: RefreshQuotesButtonProps) {
  const { t } = useTranslation();
  const label = t("portfolio.header.refreshQuotes");
  return (
    <Button loading={loading} title={label} onClick={onRefresh}>
      {!loading && <RefreshCw aria-hidden size={16} />}
      <span className="max-sm:sr-only">{label}</span>
    </Button>
  );
}

/**
 * Picks one of three forms, in this order: an error, nothing in demo mode, or the age of the
 * quotes with a dot.
 */
function QuoteStatus() {
  const { t } = useTranslation();
  const lastUpdate = useStore(portfolioStore, (state) => state.lastUpdate);
  const isLoading = useStore(portfolioStore, (state) => state.loading);
  const isRefreshing = useStore(portfolioStore, (state) => state.backgroundRefreshing);
  const error = useStore(portfolioStore, (state) => state.error);
  const isDemoMode = useStore(portfolioStore, (state) => state.isDemoMode);
  const unresolved = useStore(portfolioStore, (state) => state.quotesUnresolved);
  const date = formatDateTime(lastUpdate);
  const age = t("portfolio.header.lastUpdate", { date });
  const lineClass = "mt-0.5 flex flex-wrap items-center gap-2 text-sm";
  // Checked before demo mode, so an error is shown there too. The age is added only if quotes have
  // ever arrived, since there is no date otherwise.
  if (error) {
    return (
      <span role="status" className={`${lineClass} text-warning`}>
        <WifiOff aria-hidden size={14} />
        {t("portfolio.header.offline", { error })}
        {lastUpdate && <span className="text-muted">{age}</span>}
      </span>
    );
  }
  if (isDemoMode) return null;
  // Covers both kinds of fetch: the dot pulses for either, and the count of unresolved quotes
  // waits until both are over.
  const isBusy = isLoading || isRefreshing;
  // A background refresh says that it is running and from when the figures shown date; a fetch
  // with loading set leaves the age alone, as the button already shows it.
  return (
    <span className={lineClass}>
      <span
        aria-hidden
        className={mergeClassNames(
          "size-2 rounded-full",
          isBusy || lastUpdate ? "bg-brand" : "bg-muted",
          isBusy && "animate-pulse",
        )}
      />
      {unresolved > 0 && !isBusy && (
        <span className="text-warning">
          {t("portfolio.header.unresolved", { count: unresolved })}
        </span>
      )}
      {isRefreshing && !isLoading
        ? `${t("portfolio.header.refreshing")} ${t("portfolio.header.cacheHint", { date })}`
        : age}
    </span>
  );
}
