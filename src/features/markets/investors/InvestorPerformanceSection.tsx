/*
 * Compares an investor's filed lines with a chosen benchmark, inside a section that starts folded.
 * Unfolding it enables the request, and choosing another benchmark changes what is asked for. The
 * answer then takes one of two paths: a measurable one becomes two closing values, a chart and a
 * note on coverage, while any other becomes a notice with its reason. Tiles and curves share their
 * colours, so each number can be matched to its line.
 */
import { ChartLine, ChevronDown, ChevronRight } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { CartesianGrid, Legend, Line, LineChart, Tooltip, XAxis, YAxis } from "recharts";
import { formatShortNumber } from "../../../core/format/numbers";
import type { Benchmark, InvestorPerformance } from "../../../core/market/investorRecords";
import { axisMonth, axisStyle, gridStyle } from "../../../ui/charts/chartParts";
import { ChartLoading, chartTooltipStyle, SizedChart } from "../../../ui/charts/SizedChart";
import { Field } from "../../../ui/Field";
import { Notice } from "../../../ui/Notice";
import { Select } from "../../../ui/Select";
import { StatTile } from "../../../ui/StatTile";
import { filingLocale } from "./filingFigures";
import { useInvestorPerformance } from "./investorsData";

const TEXTS = "investors.perf";
/**
 * Used for the loading placeholder and for the chart, so the section doesn't jump when the answer
 * arrives.
 */
const HEIGHT_PX = 220;
// Readable as text too, in every theme.
const LINES_COLOR = "var(--color-info)";
/**
 * Colours both the tile and the dashed curve of the benchmark; change it here and the two stay
 * matched.
 */
const INDEX_COLOR = "var(--color-muted)";
/**
 * The ends of translation keys, in the order the paragraphs appear. Each one needs a text under
 * investors.perf.method.
 */
const METHOD = ["what", "notFund", "notReplicable", "etfProxy"] as const;

interface InvestorPerformanceSectionProps {
  investisseurId: string;
  benchmarks: readonly Benchmark[];
  /**
   * May be empty, in which case the select starts blank.
   */
  benchmarkDefaut: string;
}

/** How the filed lines did beside a listed fund. Nothing is asked before it is unfolded. */
export function InvestorPerformanceSection(props: InvestorPerformanceSectionProps) {
  const { investisseurId, benchmarks, benchmarkDefaut } = props;
  const { t, i18n } = useTranslation();
  const [isExpanded, setIsExpanded] = useState(false);
  // The default counts only when the section is mounted. A later change of the prop doesn't
  // override what the user has chosen.
  const [benchmark, setBenchmark] = useState(benchmarkDefaut);
  // Called on every render, as hooks must be. The last argument is what holds the request back
  // while the section is folded.
  const { perf, loading, error } = useInvestorPerformance(investisseurId, benchmark, isExpanded);
  // Benchmark names come with the data in two languages, not from the translation files, so the
  // choice is made here. Any language other than English gets the French name.
  const isEnglish = i18n.language.startsWith("en");
  const Chevron = isExpanded ? ChevronDown : ChevronRight;
  // The blank option exists only while no benchmark is chosen. Without it the select would display
  // the first benchmark as though it had been picked, though the state is still empty.
  return (
    <section data-testid="investor-perf-section" className="rounded-xl border border-border">
      <h3>
        <button
          type="button"
          aria-expanded={isExpanded}
          data-testid="investor-perf-toggle"
          onClick={() => setIsExpanded(!isExpanded)}
          className="flex min-h-12 w-full items-center gap-2 rounded-xl px-4 py-2 text-left text-lg font-semibold"
        >
          <Chevron aria-hidden size={18} className="shrink-0 text-muted" />
          <ChartLine aria-hidden size={18} className="shrink-0 text-muted" />
          {t(`${TEXTS}.title`)}
        </button>
      </h3>
      {isExpanded && (
        <div className="space-y-4 border-t border-border p-4">
          <Notice className="text-sm">
            <div className="max-w-prose space-y-1">
              {METHOD.map((part) => (
                <p key={part}>{t(`${TEXTS}.method.${part}`)}</p>
              ))}
            </div>
          </Notice>
          <Field id="investor-benchmark" label={t(`${TEXTS}.benchmarkLabel`)} className="max-w-sm">
            <Select
              data-testid="investor-benchmark-select"
              value={benchmark}
              onChange={(event) => setBenchmark(event.target.value)}
            >
              {benchmark === "" && <option value="" />}
              {benchmarks.map(({ id, labelFr, labelEn }) => (
                <option key={id} value={id}>
                  {isEnglish ? labelEn : labelFr}
                </option>
              ))}
            </Select>
          </Field>
          {loading && !perf && <ChartLoading height={HEIGHT_PX} label={t(`${TEXTS}.computing`)} />}
          {error && <Notice tone="error">{t(`${TEXTS}.error`)}</Notice>}
          {perf && <Comparison perf={perf} />}
        </div>
      )}
    </section>
  );
}

function Comparison({ perf }: { perf: InvestorPerformance }) {
  const { t, i18n } = useTranslation();
  const locale = filingLocale(i18n.language);
  // An answer that isn't measurable may come without points; the empty default keeps the next line
  // from failing.
  const { points = [], debut, fin, trimestres } = perf;
  // The tiles show where both curves end, which relies on the points being in order of time. With
  // no points this is undefined.
  const last = points.at(-1);
  // Checked before the points, so an answer without any still gets its explanation instead of an
  // empty space.
  if (!perf.mesurable) {
    return (
      <div data-testid="investor-perf-unavailable">
        <Notice title={t(`${TEXTS}.unavailable.title`)}>
          <UnavailableReason perf={perf} />
        </Notice>
      </div>
    );
  }
  // Measurable but without a single point: there is nothing to draw, and the tiles would have no
  // value to read.
  if (!last) return null;
  // key picks the translated label and id ends the test id. The order is that of the two curves
  // below.
  const tiles = [
    { key: "declaredLines", id: "lines", value: last.portefeuille, color: LINES_COLOR },
    { key: "index", id: "index", value: last.indice, color: INDEX_COLOR },
  ];
  // Both bounds arrive as fractions: 0.9 and 0.97 are shown as 90 and 97. The sentence on
  // truncation is added to this one further down.
  const coverage = t(`${TEXTS}.coverage`, {
    min: wholePercent(perf.couvertureMin),
    max: wholePercent(perf.couvertureMax),
  });
  // The vertical axis fits the data at both ends instead of starting at zero, which keeps small
  // gaps between the curves visible. A null itemSorter leaves the legend in the order the curves
  // are declared, the same as the tiles.
  return (
    <>
      <dl className="grid grid-cols-2 gap-3">
        {tiles.map(({ key, id, value, color }) => (
          <StatTile
            key={key}
            label={t(`${TEXTS}.${key}`)}
            value={formatShortNumber(value, 0, locale)}
            color={color}
            data-testid={`investor-perf-${id}`}
          />
        ))}
      </dl>
      <p className="text-sm text-muted">{t(`${TEXTS}.base100`, { debut, fin, trimestres })}</p>
      <SizedChart
        height={HEIGHT_PX}
        render={(width) => (
          <LineChart
            aria-label={t(`${TEXTS}.title`)}
            width={width}
            height={HEIGHT_PX}
            data={points}
            margin={{ top: 8, right: 8 }}
          >
            <CartesianGrid {...gridStyle} />
            <XAxis {...axisStyle} dataKey="date" minTickGap={24} tickFormatter={axisMonth} />
            <YAxis {...axisStyle} width={38} domain={["auto", "auto"]} />
            <Tooltip
              {...chartTooltipStyle}
              formatter={(value) => formatShortNumber(Number(value), 1, locale)}
            />
            <Legend itemSorter={null} wrapperStyle={{ fontSize: 11 }} />
            <Line
              {...curve}
              dataKey="portefeuille"
              name={t(`${TEXTS}.declaredLines`)}
              stroke={LINES_COLOR}
            />
            <Line
              {...curve}
              dataKey="indice"
              name={t(`${TEXTS}.index`)}
              stroke={INDEX_COLOR}
              strokeDasharray="4 3"
            />
          </LineChart>
        )}
      />
      <p data-testid="investor-perf-coverage" className="text-sm text-muted">
        {perf.tronquee ? `${coverage} ${t(`${TEXTS}.truncated`)}` : coverage}
      </p>
    </>
  );
}

/**
 * Shared by both curves so that they differ only in colour and dashes. The const assertion keeps
 * "monotone" a literal, which the type property needs; as a plain string it wouldn't fit.
 */
const curve = { type: "monotone", strokeWidth: 2, dot: false, isAnimationActive: false } as const;

/**
 * Takes a fraction of 1: 0.624 gives 62. An undefined figure counts as 0, so the texts never show
 * NaN.
 */
const wholePercent = (fraction = 0) => Math.round(fraction * 100);

/**
 * Returns a bare string, which the surrounding notice takes as its content.
 */
function UnavailableReason({ perf }: { perf: InvestorPerformance }): string {
  const { t } = useTranslation();
  // The defaults stand in for figures that the answer leaves out, so each text has its numbers:
  // without a threshold it reads 85, and without a minimum it reads 4.
  const { raison, couvertureDerniere, seuil = 0.85, segmentsRetenus = 0, segmentsMin = 4 } = perf;
  switch (raison) {
    case "couverture_insuffisante":
      return t(`${TEXTS}.unavailable.coverage`, {
        couverture: wholePercent(couvertureDerniere),
        seuil: wholePercent(seuil),
      });
    case "historique_trop_court":
      return t(`${TEXTS}.unavailable.tooShort`, { retenus: segmentsRetenus, min: segmentsMin });
    // Uses the same text as the notice the filing sheet shows while its codes are incomplete.
    case "resolution_incomplete":
      return t(`${TEXTS}.unavailable.retry`);
    case "trop_peu_de_depots":
      return t(`${TEXTS}.unavailable.fewFilings`);
    // Also takes an answer without a reason, and any reason not listed above.
    default:
      return t(`${TEXTS}.unavailable.data`);
  }
}
