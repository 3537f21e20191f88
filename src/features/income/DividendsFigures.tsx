/*
 * Draws the number panels of the dividends card: the key figures, the projection over the years,
 * and what was received against what is projected. Amounts arrive in euros and go through the
 * `format` of the display currency, while rates arrive as fractions and go through `percentText`.
 * The only figures worked out here are simple ones, such as a twelfth of the year or a relative
 * gap; the projection itself comes from `projectDividendIncome`. `Panel` and `DividendsKpiCell`
 * give the parts their common look.
 */
import { Info } from "lucide-react";
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { useRateTexts } from "../../core/tax/useFiscalRates";
import { useDisplayCurrency } from "../../core/valuation/hooks";
import { AutoFitText } from "../../ui/AutoFitText";
import { type computePortfolioDgr, DEFAULT_DGR } from "./dividendGrowth";
import { projectDividendIncome } from "./dividends";
import { percentText } from "./percentText";

interface DividendsKpiGridProps {
  totalEur: number;
  weightedYield: number | null;
  /**
   * Taken from the function's return type, so a change of its result shows up here as a type
   * error.
   */
  growth: ReturnType<typeof computePortfolioDgr>;
}

/**
 * The monthly figure is an even twelfth of the year, whatever the real payment dates: 1,200 a year
 * is shown as 100 a month. A yield of null becomes a dash, which keeps it apart from a real yield
 * of 0.
 */
export function DividendsKpiGrid({ totalEur, weightedYield, growth }: DividendsKpiGridProps) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  // `observed` chooses the hint under the growth rate. Above 0, it says how many of the tickers
  // the journal gave a growth for; at 0, it names the standard rate instead.
  const { dgr, observedTickers: observed, totalTickers: total } = growth;
  return (
    <dl className="grid grid-cols-2 gap-3 lg:grid-cols-4">
      <DividendsKpiCell
        label={t("dividends.kpiAnnualIncome")}
        value={format(totalEur)}
        hint={t("dividends.gross")}
        tone="gain"
      />
      <DividendsKpiCell
        label={t("dividends.kpiMonthlyEquiv")}
        value={format(totalEur / 12)}
        hint={t("dividends.gross")}
        tone="gain"
      />
      <DividendsKpiCell
        label={t("dividends.kpiWeightedYield")}
        value={weightedYield === null ? "—" : percentText(weightedYield, 2)}
        hint={t("dividends.vsTotalValue")}
      />
      <DividendsKpiCell
        label={t("dividends.kpiDgr")}
        value={percentText(dgr, 1)}
        hint={
          observed > 0
            ? t("dividends.dgrFromJournal", { observed, total })
            : t("dividends.dgrStandard", { pct: DEFAULT_DGR * 100 })
        }
        tone={dgr >= 0 ? "gain" : "loss"}
      />
    </dl>
  );
}

/**
 * The keys are also the tones that a cell accepts. `none` adds no class, so the figure keeps the
 * colour of the text around it.
 */
const TONES = { gain: "text-gain", loss: "text-loss", none: "" };

interface DividendsKpiCellProps {
  label: string;
  value: ReactNode;
  hint?: string;
  tone?: keyof typeof TONES;
}

/**
 * Has to be placed inside a `dl`, since it gives a `dt` with one or two `dd`. The value is wrapped
 * in `AutoFitText` because a formatted amount may be long for a narrow column.
 */
function DividendsKpiCell({ label, value, hint, tone = "none" }: DividendsKpiCellProps) {
  return (
    <div className="rounded-lg border border-border p-3">
      <dt className="text-sm text-muted">{label}</dt>
      <dd className={`text-lg font-semibold tabular-nums ${TONES[tone]}`}>
        <AutoFitText>{value}</AutoFitText>
      </dd>
      {hint && <dd className="text-sm text-muted">{hint}</dd>}
    </div>
  );
}

/** One part of the card under its own heading. */
export function Panel({ title, children }: { title: ReactNode; children: ReactNode }) {
  // The title may be more than text: the contributors' panel puts a second figure into the
  // heading.
  return (
    <section>
      <h3 className="mb-2 font-semibold">{title}</h3>
      {children}
    </section>
  );
}

/**
 * Milestones picked out of the projection. They have to stay within the 30 years asked for below,
 * since a year that isn't among the results is left out without a word.
 */
const SHOWN_YEARS = [10, 20, 30];

export function DividendsProjectionPanel({ baseEur, dgr }: { baseEur: number; dgr: number }) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  // The growth rate is a fraction, negative when dividends shrink. The sum under the milestones is
  // the projection's own total, not the sum of the three years shown.
  const { years, totalCumulativeEur } = projectDividendIncome(baseEur, dgr, 30);
  return (
    <Panel title={t("dividends.projectionTitle")}>
      <dl className="grid gap-2 sm:grid-cols-3 sm:gap-3">
        {years
          .filter(({ year }) => SHOWN_YEARS.includes(year))
          .map((income) => (
            <DividendsProjectionYear key={income.year} {...income} />
          ))}
      </dl>
      <p className="mt-2 text-sm text-muted">
        {t("dividends.cumulPrefix")}{" "}
        <strong className="text-text">{format(totalCumulativeEur)}</strong>{" "}
        {t("dividends.cumulSuffix")}
      </p>
    </Panel>
  );
}

interface DividendsProjectionYearProps {
  year: number;
  incomeEur: number;
  monthlyEur: number;
}

/**
 * Income of one milestone year, by year and by month. On a small screen the cell turns into a
 * single line, where the fixed width of the monthly amount keeps the rows aligned.
 */
function DividendsProjectionYear({ year, incomeEur, monthlyEur }: DividendsProjectionYearProps) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  return (
    <div className="rounded-lg border border-border p-3 max-sm:flex max-sm:items-baseline">
      <dt className="flex-1 text-sm text-muted">{t("dividends.year", { year })}</dt>
      <dd className="text-lg font-semibold tabular-nums">
        {format(incomeEur, 0)}
        {t("dividends.perYear")}
      </dd>
      <dd className="text-sm text-muted tabular-nums max-sm:w-24 max-sm:text-right">
        {format(monthlyEur, 0)}
        {t("dividends.perMonth")}
      </dd>
    </div>
  );
}

interface DividendsRealizedPanelProps {
  receivedEur: number;
  projectedEur: number;
}

/**
 * The gap is relative to the projection: 900 received against 1,200 projected gives -25%, and
 * 1,500 gives +25%. `projectedEur` must not be 0, which `DividendsCard` ensures by showing nothing
 * at 0 or less.
 */
export function DividendsRealizedPanel(props: DividendsRealizedPanelProps) {
  const { receivedEur, projectedEur } = props;
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  // Reaching the projection exactly counts as reached, so an equal amount is shown as "+" and 0 in
  // the gain colour. Below it, the minus sign comes with the number itself.
  const isReached = receivedEur >= projectedEur;
  return (
    <Panel title={t("dividends.realizedTitle")}>
      <dl className="grid grid-cols-2 gap-3">
        <DividendsKpiCell
          label={t("dividends.realizedReceived")}
          value={format(receivedEur)}
          tone="gain"
        />
        <DividendsKpiCell
          label={t("dividends.realizedProjected")}
          value={format(projectedEur) + t("dividends.perYear")}
        />
      </dl>
      <p className="mt-2 text-sm">
        {t("dividends.realizedDeltaPrefix")}{" "}
        <strong className={isReached ? "text-gain" : "text-orange"}>
          {isReached && "+"}
          {percentText((receivedEur - projectedEur) / projectedEur, 0)}
        </strong>{" "}
        {t("dividends.realizedDeltaSuffix")}
      </p>
      <p className="text-sm text-muted">{t("dividends.realizedDisclaimer")}</p>
    </Panel>
  );
}

/**
 * Names the standard growth rate even when the figures above use one observed in the journal. It
 * is multiplied by 100 because the translated text expects a percentage, not a fraction.
 */
export function DividendsDisclaimer() {
  const { t } = useTranslation();
  return (
    <p className="flex gap-2 text-sm text-muted">
      <Info aria-hidden size={16} className="mt-0.5 shrink-0" />
      {t("dividends.disclaimer", { dgr: DEFAULT_DGR * 100, ...useRateTexts() })}
    </p>
  );
}
