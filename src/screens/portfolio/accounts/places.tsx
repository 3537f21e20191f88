import { type LucideIcon, RefreshCw } from "lucide-react";
import type { ComponentType, ReactNode } from "react";
import { useTranslation } from "react-i18next";
import type { Envelope } from "../../../core/accounts/records";
import { formatDateTime } from "../../../core/format/dates";
import { formatPercent, formatQuantity } from "../../../core/format/numbers";
import type { Transaction } from "../../../core/journal/records";
import type { Fundamentals } from "../../../core/market/fundamentals";
import type { FxRates } from "../../../core/market/records";
import type { Position } from "../../../core/portfolio/records";
import type { Sector } from "../../../core/reference/sectors";
import { useDisplayCurrency } from "../../../core/valuation/hooks";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { Button } from "../../../shell/ui/Button";
import { Card } from "../../../shell/ui/Card";
import { DialogFrame } from "../../../shell/ui/DialogFrame";
import { PageHeader } from "../../../shell/ui/PageHeader";
import { ListRow, RowList } from "../../../shell/ui/Table";
import { openPositionDetail } from "../openers";
import type { AddedType } from "./accountKinds";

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

interface PositionsTableProps {
  positions: readonly ValuedPosition[];
  tableId: string;
  showSecteur: boolean;
  metalMode: boolean;
}

export function PositionsTable({ positions }: PositionsTableProps) {
  const { format } = useDisplayCurrency();
  return (
    <Card>
      <RowList>
        {positions.map((line) => (
          <ListRow
            key={line.id ?? line.ticker}
            title={line.libelle ?? line.nom}
            value={format(line.valeurTotaleEUR)}
            detail={formatQuantity(line.quantite)}
            valueDetail={formatPercent(line.plusValuePct)}
            onOpen={() => openPositionDetail(line)}
          />
        ))}
      </RowList>
    </Card>
  );
}

interface AddDialogProps {
  open: boolean;
  onClose: () => void;
  onAdd: (line: Position) => Promise<void>;
  compte: Envelope;
  compteId: string;
}

export function AddPositionDialog({
  open,
  onClose,
}: AddDialogProps & { defaultType: AddedType; onSwitchToTransaction: () => void }) {
  return <NotBuiltDialog open={open} onClose={onClose} />;
}

export function ManualSupportDialog({
  open,
  onClose,
}: AddDialogProps & { accountCurrency: string }) {
  return <NotBuiltDialog open={open} onClose={onClose} />;
}

function NotBuiltDialog({ open, onClose }: Pick<AddDialogProps, "open" | "onClose">) {
  const { t } = useTranslation();
  return (
    <DialogFrame open={open} onClose={onClose} size="sm" title={t("common.notBuiltTitle")}>
      {t("common.notBuiltMessage")}
    </DialogFrame>
  );
}

const NotBuilt = () => null;

export type ClosedFilter = "open" | "closed" | "all";

interface PortfolioFiltersProps {
  positions: readonly ValuedPosition[];
  customSectors: readonly Sector[];
  filtreSecteur: string | undefined;
  onChangeSecteur: (sectorId: string | undefined) => void;
  filtreDevise: string | undefined;
  onChangeDevise: (currency: string | undefined) => void;
  closedFilter: ClosedFilter;
  onChangeClosedFilter: (filter: ClosedFilter) => void;
  openCount: number;
  closedCount: number;
}

export const PortfolioFilters: ComponentType<PortfolioFiltersProps> = NotBuilt;

/** Without the company profiles, which wait for their classifier. */
export function applyPortfolioFilters(
  positions: readonly ValuedPosition[],
  { secteur, devise }: { secteur?: string | undefined; devise?: string | undefined },
): ValuedPosition[] {
  return positions.filter(
    (line) => (!secteur || line.secteur === secteur) && (!devise || line.devise === devise),
  );
}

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
