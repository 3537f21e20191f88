/*
 * Shows one investor's filing in a dialog, from its totals and breakdown to its lines, with a
 * switch between quarters. The outer component holds the chosen period and asks for the filing;
 * the inner one groups the positions and keeps track of the unfolded line. A slice of the ring and
 * a row of the table go through the same toggle, so both unfold a line and scroll to it. While
 * another quarter is loading, a filing that is still at hand stays on screen instead of the
 * spinner. The comparison with a benchmark is handed down as a child, which places it between the
 * breakdown and the table.
 */
import { ExternalLink } from "lucide-react";
import { useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import { formatDateTime } from "../../../core/format/dates";
import { safeExternalLink } from "../../../core/format/links";
import type { Benchmark, Investor, InvestorFiling } from "../../../core/market/investorRecords";
import { ShareRing } from "../../../ui/charts/ShareRing";
import { DialogFrame } from "../../../ui/DialogFrame";
import { Notice } from "../../../ui/Notice";
import { SegmentedSwitch } from "../../../ui/SegmentedSwitch";
import { Spinner } from "../../../ui/Spinner";
import { StatTile } from "../../../ui/StatTile";
import { FilingHoldings } from "./FilingHoldings";
import {
  breakdownSlices,
  filingLocale,
  formatUsdAmount,
  groupHoldings,
  holdingDomId,
} from "./filingFigures";
import { InvestorPerformanceSection } from "./InvestorPerformanceSection";
import { useInvestorFiling } from "./investorsData";

const TEXTS = "investors";

interface InvestorFilingSheetProps {
  investisseur: Investor;
  benchmarks: readonly Benchmark[];
  benchmarkDefaut: string;
  open: boolean;
  onClose: () => void;
}

/** What one investor has filed for a quarter, from the whole down to each line. */
export function InvestorFilingSheet(props: InvestorFilingSheetProps) {
  const { investisseur, benchmarks, benchmarkDefaut, open, onClose } = props;
  const { t } = useTranslation();
  // Undefined until the user picks a quarter; the switch then shows the period that the filing
  // itself states.
  const [period, setPeriod] = useState<string>();
  const { depot, loading, error } = useInvestorFiling(investisseur.id, period, open);
  // Without a filing this is empty, and filter(Boolean) below then drops it, so the description
  // shows the structure with no dangling separator.
  const asOf = depot?.periode && t(`${TEXTS}.asOf`, { date: depot.periode });
  // The switch follows the requested period while it loads, then goes back to the period of the
  // filing on screen. After a failed request it therefore doesn't claim a quarter whose lines
  // aren't shown. The comparison is left out altogether when there is no benchmark to choose.
  return (
    <DialogFrame
      open={open}
      onClose={onClose}
      size="xl"
      focusField={false}
      cancelLabel={null}
      title={investisseur.gerant}
      description={[investisseur.structure, asOf].filter(Boolean).join(" · ")}
      data-testid="investor-sheet"
    >
      <div className="space-y-6">
        {loading && !depot && (
          <p role="status" className="flex min-h-80 items-center justify-center gap-3 text-muted">
            <Spinner />
            {t(`${TEXTS}.loadingFiling`)}
          </p>
        )}
        {error && <Notice tone="error">{t(`${TEXTS}.errorFiling`)}</Notice>}
        {depot && (
          <Filing
            depot={depot}
            period={(loading && period) || depot.periode}
            onChoosePeriod={setPeriod}
          >
            {benchmarks.length > 0 && (
              <InvestorPerformanceSection
                investisseurId={investisseur.id}
                benchmarks={benchmarks}
                benchmarkDefaut={benchmarkDefaut}
              />
            )}
          </Filing>
        )}
      </div>
    </DialogFrame>
  );
}

interface FilingProps {
  depot: InvestorFiling;
  /** The one that is asked for, which may still be on its way. */
  period: string;
  /**
   * Only reports the choice. The parent stores it, and the new filing arrives through depot.
   */
  onChoosePeriod: (period: string) => void;
  /** Stands between the breakdown and the lines. */
  children: React.ReactNode;
}

/**
 * Rendered without a key, so it stays mounted when one filing replaces another. A line unfolded in
 * one quarter stays unfolded in the next if its cusip, class and option are the same.
 */
function Filing({ depot, period: chosen, onChoosePeriod, children }: FilingProps) {
  const { t, i18n } = useTranslation();
  const locale = filingLocale(i18n.language);
  // A single key, so at most one line is unfolded: opening a second folds the first.
  const [openKey, setOpenKey] = useState<string>();
  // The grouping creates new arrays each time. Keeping them until depot changes also spares the
  // table from matching every line against the user's positions on each toggle.
  const groups = useMemo(() => groupHoldings(depot.positions), [depot]);
  // Options and exited lines have no slice, in keeping with the ring's total, which is the
  // filing's figure for equities.
  const slices = breakdownSlices(groups.equities, t(`${TEXTS}.others`));
  // The link in the footer is left out when this gives nothing back.
  const source = safeExternalLink(depot.sourceUrl);

  // Asking for the line that is already open folds it. The scroll happens in both cases, so the
  // row stays in view after it has changed height.
  const toggleLine = (key: string) => {
    setOpenKey(key === openKey ? undefined : key);
    // Waits for the next frame so that React can first render the row unfolded; centring it
    // earlier would use its old height. The optional calls let a key without a row, or an
    // environment without scrollIntoView, pass quietly.
    requestAnimationFrame(() =>
      document
        .getElementById(holdingDomId(key))
        ?.scrollIntoView?.({ block: "center", behavior: "smooth" }),
    );
  };

  // The ring gets a total of 1 when totalActions is 0, so it never has to work out shares of zero.
  // The switch is shown only when there are at least two periods to choose from.
  return (
    <>
      {depot.registreVuLe && (
        <Notice tone="warning">
          {t(`${TEXTS}.registerUnreachable`, { date: formatDateTime(depot.registreVuLe) })}
        </Notice>
      )}
      {depot.codesIncomplets && <Notice>{t(`${TEXTS}.perf.unavailable.retry`)}</Notice>}
      {depot.periodes.length > 1 && (
        <SegmentedSwitch
          label={t(`${TEXTS}.periods`)}
          size="sm"
          value={chosen}
          onChange={onChoosePeriod}
          options={depot.periodes.map((period) => ({
            value: period,
            label: period,
            "data-testid": `investor-period-${period}`,
          }))}
        />
      )}
      <dl className="grid grid-cols-2 gap-3 sm:grid-cols-4">
        <StatTile
          label={t(`${TEXTS}.stat.equityTotal`)}
          value={formatUsdAmount(depot.totalActions, locale)}
        />
        <StatTile label={t(`${TEXTS}.stat.lines`)} value={groups.equities.length} />
        <StatTile label={t(`${TEXTS}.stat.options`)} value={depot.nbOptions} />
        <StatTile label={t(`${TEXTS}.stat.filedOn`)} value={depot.deposeLe} />
      </dl>
      {slices.length > 0 && (
        <section>
          <h3 className="mb-2 text-lg font-semibold">{t(`${TEXTS}.breakdown`)}</h3>
          <ShareRing
            slices={slices}
            total={depot.totalActions || 1}
            format={(value) => formatUsdAmount(value, locale)}
            onOpen={({ key }) => toggleLine(key)}
          />
          <p className="mt-2 text-sm text-muted">{t(`${TEXTS}.detail.clickHint`)}</p>
        </section>
      )}
      {children}
      <FilingHoldings
        groups={groups}
        locale={locale}
        openKey={openKey}
        onToggle={toggleLine}
        isResolved={!depot.codesIncomplets}
      />
      <footer className="space-y-1 text-sm text-muted">
        <p>{t(`${TEXTS}.scopeNote`)}</p>
        {source && (
          <a
            href={source}
            target="_blank"
            rel="noopener noreferrer"
            className="inline-flex min-h-10 items-center gap-1.5 text-brand max-sm:min-h-11"
          >
            <ExternalLink aria-hidden size={14} />
            {t(`${TEXTS}.viewSource`)}
          </a>
        )}
      </footer>
    </>
  );
}
