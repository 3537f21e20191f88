import { type LucideIcon, RefreshCw } from "lucide-react";
import type { ComponentType, ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { formatDateTime } from "../../../core/format/dates";
import type { Transaction } from "../../../core/journal/records";
import type { Fundamentals } from "../../../core/market/fundamentals";
import type { FxRates } from "../../../core/market/records";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { Button } from "../../../shell/ui/Button";
import { PageHeader } from "../../../shell/ui/PageHeader";

/*
 * Parts of the account pages that other folders bring and that aren't built yet. The pages
 * call them by their own names and props: once the real one exists, import it there and
 * remove its place here. Those that the page can't do without are plain stand-ins.
 */

interface PortfolioHeaderProps {
  title: ReactNode;
  Icone?: LucideIcon;
  subtitle?: ReactNode;
  lastUpdate: string | null;
  loading: boolean;
  backgroundRefreshing: boolean;
  error: string | null;
  quotesUnresolved: number;
  onRefresh: () => void;
  rightSlot?: ReactNode;
  titleAffix?: ReactNode;
}

export function PortfolioHeader(props: PortfolioHeaderProps) {
  const { t } = useTranslation();
  const { title, Icone, subtitle, lastUpdate, loading, onRefresh, rightSlot, titleAffix } = props;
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
          <span className="block text-sm">
            {t("portfolio.header.lastUpdate", { date: formatDateTime(lastUpdate) })}
          </span>
        </>
      }
      actions={
        <>
          {rightSlot}
          <Button loading={loading} onClick={onRefresh}>
            <RefreshCw aria-hidden size={16} />
            <span className="max-sm:sr-only">{t("portfolio.header.refreshQuotes")}</span>
          </Button>
        </>
      }
    />
  );
}

const NotBuilt = () => null;

interface IncomeCardProps {
  positions: readonly ValuedPosition[];
  fundamentalsByTicker: Readonly<Record<string, Fundamentals>>;
  onOpenPosition: (ticker: string) => void;
}

export const EarningsAlertCard: ComponentType<IncomeCardProps> = NotBuilt;

export const DividendsCard: ComponentType<
  IncomeCardProps & {
    fxRates: FxRates | null;
    transactions: readonly Transaction[];
    scope: { label: string };
  }
> = NotBuilt;

export const RepartitionChart: ComponentType<{
  positions: readonly ValuedPosition[];
  groupBy: "ticker" | "secteur";
  height: number;
  onSegmentClick: (slice: { key: string }) => void;
}> = NotBuilt;

export const EvolutionCard: ComponentType<{
  positions: readonly ValuedPosition[];
  fxRates: FxRates | null;
  title: string;
  height: number;
}> = NotBuilt;

export const SectorDrilldownDialog: ComponentType<{
  open: boolean;
  onClose: () => void;
  sectorKey: string | null;
  allPositions: readonly ValuedPosition[];
  onSelectPosition: (line: ValuedPosition) => void;
}> = NotBuilt;
