/*
 * Shows what analysts think of one company: a coverage line, a warning for juniors, the split of
 * ratings, the price targets and a footer with the period. Two head counts taken from the same
 * record decide which blocks appear: the sum of the distribution, and the larger of that sum and
 * the service's own number. `RATING_STYLES` drives the sum as well as the order and colours of the
 * shares, so bar, list and total stay in step. The price targets don't depend on either count.
 * `analystCountOf` is exported so that the section's heading can show the same number as the
 * panel.
 */
import { useTranslation } from "react-i18next";
import { mergeClassNames } from "../../../core/format/classNames";
import { formatPercent, formatPrice } from "../../../core/format/numbers";
import type { AnalystConsensus } from "../../../core/market/fundamentalsRecord";
import { ColorDot } from "../../../ui/charts/ColorDot";
import { Notice } from "../../../ui/Notice";
import { bold, RichText } from "../../../ui/RichText";
import { trendColor } from "../../../ui/trend";
import { type AnalystRating, mapAnalystRecommendation } from "../../scoring/analystRating";
import { analystCoverageBucket } from "../../scoring/coverageBadges";

const TEXTS = "positionDetail.consensus";

/** From the best to the worst, each with the colour of its share. */
const RATING_STYLES: [AnalystRating, string][] = [
  ["strongBuy", "#22c55e"],
  ["buy", "#16a34a"],
  ["hold", "#3b82f6"],
  ["sell", "#f97316"],
  ["strongSell", "#ef4444"],
];

interface AnalystConsensusPanelProps {
  consensus: AnalystConsensus;
  /** In `devise`. */
  price: number;
  devise: string;
  /**
   * Goes into the choice of the coverage bucket, and is a condition for the sell alert.
   */
  isJunior: boolean;
}

/** The service counts those with a price target and those with a rating apart. */
export function analystCountOf({ numberOfAnalysts, distribution }: AnalystConsensus): number {
  // The larger number and not the sum, since one analyst can be in both counts: 12 with a target
  // and 15 ratings give 15. A missing number counts as 0, so a record without ratings then gives
  // 0.
  return Math.max(numberOfAnalysts ?? 0, ratedCountOf(distribution));
}

function ratedCountOf(distribution: AnalystConsensus["distribution"]): number {
  // Walks the table and not the record's own keys, so a rating left out of `RATING_STYLES` would
  // be missing from the total as well as from the bar.
  return RATING_STYLES.reduce((sum, [rating]) => sum + distribution[rating], 0);
}

/** What the analysts who follow a company expect, and what their opinion is worth. */
export function AnalystConsensusPanel(props: AnalystConsensusPanelProps) {
  const { consensus, price, devise, isJunior } = props;
  const { t } = useTranslation();
  const { distribution, recommendationMean, recommendationKey, period } = consensus;
  // The shares are divided by this and not by `count`, which can be larger and would then leave
  // the bar short of its full width.
  const rated = ratedCountOf(distribution);
  const count = analystCountOf(consensus);
  // With nobody counted no bucket is asked for, and the coverage line stays away.
  const coverage = count > 0 ? analystCoverageBucket(count, isJunior) : null;
  const rating = mapAnalystRecommendation(recommendationMean, recommendationKey);
  // Taken from the overall recommendation and not from the distribution, so the junior alert can
  // appear even where `rated` is 0.
  const isAdvisedAgainst = rating === "sell" || rating === "strongSell";
  // Just "0m" has a text of its own; another period is printed as it came. A missing one is
  // replaced in the footer by the text for a recent period.
  const periodText = period === "0m" ? t(`${TEXTS}.periodCurrentMonth`) : period;
  return (
    <div className="space-y-4">
      {coverage && (
        <p className="text-sm text-muted">
          <strong className="font-semibold text-text">{coverage.label}</strong> — {coverage.hint}
        </p>
      )}
      {isJunior && isAdvisedAgainst && (
        <Notice tone="error">
          <RichText i18nKey={`${TEXTS}.juniorSellAlert`} />
        </Notice>
      )}
      {rated === 0 && count > 0 && (
        <p className="text-muted">
          <RichText i18nKey={`${TEXTS}.noBreakdown`} count={count} tags={{ 0: bold }} />
        </p>
      )}
      {rated > 0 && <Distribution distribution={distribution} rated={rated} />}
      <PriceTargets consensus={consensus} price={price} devise={devise} />
      <p className="text-xs text-muted">
        {t(`${TEXTS}.sourceFooter`, { period: periodText ?? t(`${TEXTS}.periodRecent`) })}
      </p>
    </div>
  );
}

interface DistributionProps {
  distribution: AnalystConsensus["distribution"];
  rated: number;
}

/**
 * `rated` must be above 0, which the panel checks before it renders this; otherwise the shares
 * would be 0 / 0, which is NaN.
 */
function Distribution({ distribution, rated }: DistributionProps) {
  const { t } = useTranslation();
  const shares = RATING_STYLES.map(([rating, color]) => {
    const count = distribution[rating];
    // 3 of 12 gives 25. The width uses the unrounded number and just the texts are rounded, so
    // three equal shares read 33 each and still fill the bar.
    return { rating, color, count, pct: (count / rated) * 100 };
  });
  // The bar skips empty ratings, because a span without width would still add a gap. It is hidden
  // from screen readers as the list below repeats its figures; the list keeps the empty ratings,
  // muted, so that its five columns hold their places.
  return (
    <div className="space-y-3">
      <div aria-hidden className="flex h-2 gap-px overflow-hidden rounded-full">
        {shares.map(
          ({ rating, color, count, pct }) =>
            count > 0 && (
              <span
                key={rating}
                style={{ width: `${pct}%`, backgroundColor: color }}
                className="forced-color-adjust-none"
                title={t(`${TEXTS}.distributionTooltip`, {
                  rating: t(`${TEXTS}.ratings.${rating}`),
                  count,
                  pct: pct.toFixed(0),
                })}
              />
            ),
        )}
      </div>
      <dl className="grid gap-x-4 sm:grid-cols-5">
        {shares.map(({ rating, color, count, pct }) => (
          <div
            key={rating}
            className={mergeClassNames(
              "flex items-baseline gap-2 py-1 sm:flex-col sm:gap-0",
              count === 0 && "text-muted",
            )}
          >
            <dt className="flex flex-1 items-center gap-1.5 text-sm text-muted">
              <ColorDot color={color} className="size-2" />
              {t(`${TEXTS}.ratings.${rating}`)}
            </dt>
            <dd className="tabular-nums">
              <span className="font-semibold">{count}</span>{" "}
              <span className="text-sm text-muted">{formatPercent(pct, false, 0)}</span>
            </dd>
          </div>
        ))}
      </dl>
    </div>
  );
}

interface PriceTargetsProps {
  consensus: AnalystConsensus;
  price: number;
  devise: string;
}

function PriceTargets({ consensus, price, devise }: PriceTargetsProps) {
  const { t } = useTranslation();
  // The order here is the order on screen. The test is for null and not for falsy, so a target of
  // 0 would stay in.
  const targets = [
    { key: "targetLow", target: consensus.targetLowPrice },
    { key: "targetMedian", target: consensus.targetMedianPrice },
    { key: "targetMean", target: consensus.targetMeanPrice },
    { key: "targetHigh", target: consensus.targetHighPrice },
  ].filter(({ target }) => target !== null);
  // A median by itself isn't enough to open the section: a low, mean or high target must be there
  // too. With just a low one, the section shows that single cell.
  if (!targets.some(({ key }) => key !== "targetMedian")) return null;
  return (
    <section>
      <h4 className="mb-2 font-semibold">{t(`${TEXTS}.priceTargets`)}</h4>
      <dl className="grid grid-cols-2 gap-4 sm:grid-cols-4">
        {targets.map(({ key, target }) => (
          <PriceTargetCell
            key={key}
            label={t(`${TEXTS}.${key}`)}
            target={target}
            price={price}
            devise={devise}
          />
        ))}
      </dl>
    </section>
  );
}

interface PriceTargetCellProps {
  label: string;
  /**
   * The filter in `PriceTargets` removes the nulls but doesn't narrow the type, so null has to be
   * accepted here.
   */
  target: number | null;
  /**
   * Divided into the target without conversion, so both must be in the same currency.
   */
  price: number;
  devise: string;
}

function PriceTargetCell({ label, target, price, devise }: PriceTargetCellProps) {
  // A target of 150 at a price of 100 gives 50, and one of 75 gives -25. With a price of 0 or less
  // there is nothing to divide by: the target is then printed without a distance.
  const distance = target !== null && price > 0 ? (target / price - 1) * 100 : null;
  return (
    <div>
      <dt className="text-sm text-muted">{label}</dt>
      <dd className="font-semibold tabular-nums">
        {formatPrice(target, devise)}
        {distance !== null && (
          <span className={mergeClassNames("block text-sm font-normal", trendColor(distance))}>
            {formatPercent(distance, true, 1)}
          </span>
        )}
      </dd>
    </div>
  );
}
