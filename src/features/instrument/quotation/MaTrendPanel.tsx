/*
 * Shows how a price stands against its 50 and 200 day averages, and how these two stand against
 * each other. `lastAverages` picks the figures out of the points, while `latestAverages` adds for
 * how many days the price has been on its side. One table of looks gives the arrows and the
 * colours, here and wherever `TrendArrow` is used. An empty list of points counts as still
 * loading.
 */
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { formatPercent, formatPrice } from "../../../core/format/numbers";
import {
  type AveragedPoint,
  latestAverages,
  type MaTrend,
  maTrend,
} from "../../scoring/movingAverages";

const TEXTS = "positionDetail.maTrend";

const TREND_LOOKS: Record<MaTrend, { arrow: string; color: string }> = {
  haussier: { arrow: "↗", color: "text-gain" },
  baissier: { arrow: "↘", color: "text-loss" },
  neutre: { arrow: "→", color: "text-muted" },
};

export function TrendArrow({ trend }: { trend: MaTrend }) {
  const { arrow, color } = TREND_LOOKS[trend];
  return <span className={color}>{arrow}</span>;
}

/** Of the last day that has them. */
export function lastAverages(points: readonly AveragedPoint[]) {
  // Searches from the end, so the points must be in order of date, oldest first. The two columns
  // are searched apart: one average can be found where the other is null on every day.
  const last = (column: "ma50" | "ma200") =>
    points.findLast((point) => point[column] !== null)?.[column] ?? null;
  return { ma50: last("ma50"), ma200: last("ma200") };
}

interface MaTrendPanelProps {
  price: number;
  /** Absent while they load: the panel keeps its place. */
  points: readonly AveragedPoint[] | undefined;
  currency: string;
}

/** Where the price stands against its averages, and for how long. */
export function MaTrendPanel({ price, points = [], currency }: MaTrendPanelProps) {
  const { t } = useTranslation();
  const { ma50, ma200 } = lastAverages(points);
  const readings = latestAverages(points);
  // Missing points default to an empty list, so both show "…". A caller that has loaded an empty
  // history must leave the panel out, or it would seem to load forever.
  const isLoading = points.length === 0;
  const row = (label: string, average: number | null, days: number | undefined) => (
    <Fact label={label}>
      {isLoading ? (
        "…"
      ) : (
        <MaTrendRow price={price} average={average} days={days} currency={currency} />
      )}
    </Fact>
  );
  return (
    <dl className="grid gap-4 rounded-lg border border-border p-4 sm:grid-cols-3">
      {row(t(`${TEXTS}.shortTerm`), ma50, readings.ma50?.days)}
      {row(t(`${TEXTS}.longTerm`), ma200, readings.ma200?.days)}
      <Fact label={t(`${TEXTS}.crossover`)}>
        {isLoading ? "…" : <Crossover ma50={ma50} ma200={ma200} />}
      </Fact>
    </dl>
  );
}

/**
 * The minimum height holds the place of the finished row, so that the page moves less when "…"
 * gives way to figures.
 */
function Fact({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="min-h-16">
      <dt className="text-sm text-muted">{label}</dt>
      <dd className="mt-1">{children}</dd>
    </div>
  );
}

interface MaTrendRowProps {
  price: number;
  average: number | null;
  /**
   * Signed: above zero the price has been over its average for that many days, below zero under
   * it. Zero or absent hides the sentence.
   */
  days: number | undefined;
  currency: string;
}

function MaTrendRow({ price, average, days = 0, currency }: MaTrendRowProps) {
  const { t } = useTranslation();
  if (average === null) return <span className="text-muted">{t(`${TEXTS}.notComputable`)}</span>;
  // The colour and the arrow come from the price and the average, the sentence below from the sign
  // of `days`. A price of 110 against an average of 100 reads as 10 percent above.
  const trend = maTrend(price, average);
  const side = days > 0 ? "aboveSince" : "belowSince";
  return (
    <>
      <span className={`font-medium tabular-nums ${TREND_LOOKS[trend].color}`}>
        <TrendArrow trend={trend} /> {formatPrice(average, currency)}
      </span>{" "}
      <span className="text-sm text-muted tabular-nums">
        ({formatPercent((price / average - 1) * 100, true, 1)})
      </span>
      {days !== 0 && (
        <p className="text-sm text-muted" title={t(`${TEXTS}.daysTooltip`)}>
          {t(`${TEXTS}.${side}`, { days: Math.abs(days) })}
        </p>
      )}
    </>
  );
}

/**
 * Compares the two averages as they stand now, not the day on which they crossed: the golden cross
 * stays for as long as the shorter average is the higher one. Both are needed, so a single null
 * gives the text about too little history.
 */
function Crossover({ ma50, ma200 }: { ma50: number | null; ma200: number | null }) {
  const { t } = useTranslation();
  if (ma50 === null || ma200 === null) {
    return <span className="text-muted">{t(`${TEXTS}.notEnoughHistory`)}</span>;
  }
  if (ma50 === ma200) return <span className="text-muted">{t(`${TEXTS}.neutralCross`)}</span>;
  return ma50 > ma200 ? (
    <span className="text-gain">{t(`${TEXTS}.goldenCross`)}</span>
  ) : (
    <span className="text-loss">{t(`${TEXTS}.deathCross`)}</span>
  );
}
