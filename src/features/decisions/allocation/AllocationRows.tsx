/*
 * Draws the parts of an allocation as lists, in euros converted for display and in percent, each
 * with a bar for its share. One list shows the spread alone; the other sets each part beside its
 * target and says how far off it is and how much to trim or add. Both take figures that are
 * already computed and sorted, keep their order, and share Bucket for the name and ShareBar for
 * the length.
 */
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { formatPercent } from "../../../core/format/numbers";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { useDisplayCurrency } from "../../../core/valuation/hooks";
import { Badge, type BadgeVariant } from "../../../ui/Badge";
import type {
  AllocationDimension,
  AllocationGap,
  AllocationRow,
  AllocationStatus,
} from "./allocationMaths";
import { allocationBucketLabel } from "./bucketLabel";

const TEXTS = "allocation";

/**
 * Typed as a Record over the status, so a new status won't compile until it has a text key and a
 * color here.
 */
const ALLOCATION_STATUS_STYLES: Record<AllocationStatus, { key: string; variant: BadgeVariant }> = {
  "on-target": { key: "onTarget", variant: "green" },
  over: { key: "over", variant: "orange" },
  under: { key: "under", variant: "blue" },
};

interface BucketProps {
  dimension: AllocationDimension;
  bucketKey: string;
}

/** A part's emoji and name. */
export function Bucket({ dimension, bucketKey }: BucketProps) {
  // Read from the store because the user's own sectors have their names there; selecting this one
  // field keeps other changes of the store from rendering the part again.
  const customSectors = useStore(portfolioStore, (state) => state.customSectors);
  const { emoji, label } = allocationBucketLabel(dimension, bucketKey, customSectors);
  return (
    <>
      <span aria-hidden>{emoji}</span> {label}
    </>
  );
}

interface DistributionRowsProps {
  dimension: AllocationDimension;
  rows: readonly AllocationRow[];
}

/**
 * For a dimension without targets. The bucket's key serves as the React key too, so it must occur
 * once in rows.
 */
export function AllocationDistributionRows({ dimension, rows }: DistributionRowsProps) {
  const { format } = useDisplayCurrency();
  return (
    <ul className="space-y-4">
      {rows.map(({ key, valueEUR, pct }) => (
        <li key={key}>
          <p className="flex items-baseline gap-3">
            <span className="min-w-0 flex-1">
              <Bucket dimension={dimension} bucketKey={key} />
            </span>
            <span className="text-sm text-muted tabular-nums">{format(valueEUR)}</span>
            <span className="min-w-16 text-right font-medium tabular-nums">
              {formatPercent(pct, false)}
            </span>
          </p>
          <ShareBar pct={pct} />
        </li>
      ))}
    </ul>
  );
}

interface TargetRowsProps {
  dimension: AllocationDimension;
  gaps: readonly AllocationGap[];
}

/**
 * For a dimension with targets. A gap may be of a part that is held without a target or aimed at
 * without being held, so either percentage can be 0.
 */
export function AllocationTargetRows({ dimension, gaps }: TargetRowsProps) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  return (
    <ul className="space-y-4">
      {gaps.map(({ key, currentPct, targetPct, deltaPct, deltaEUR, status }) => {
        const look = ALLOCATION_STATUS_STYLES[status];
        // The status decides, not a delta of zero: a part at 60% with a target of 56% can be on
        // target, and then neither the 4 points nor an amount is shown. Off target, the sign of
        // deltaPct picks the wording and the amount loses its sign: -20 points of 1,000 € reads as
        // 200 € to add.
        const isOff = status !== "on-target";
        return (
          <li key={key}>
            <p className="flex flex-wrap items-baseline justify-end gap-x-2">
              <span className="mr-auto">
                <Bucket dimension={dimension} bucketKey={key} />
              </span>
              <span className="font-medium tabular-nums">{formatPercent(currentPct, false)}</span>
              <span className="text-sm text-muted tabular-nums">
                → {t(`${TEXTS}.targetArrow`, { pct: formatPercent(targetPct, false) })}
              </span>
            </p>
            <ShareBar pct={currentPct} targetPct={targetPct} />
            <p className="mt-2 flex flex-wrap items-center gap-x-2 gap-y-1 text-sm text-muted">
              <Badge variant={look.variant}>
                {t(`${TEXTS}.status.${look.key}`)}
                {isOff && ` (${formatPercent(deltaPct)})`}
              </Badge>
              {isOff &&
                t(`${TEXTS}.${deltaPct > 0 ? "toTrim" : "toAdd"}`, {
                  amount: format(Math.abs(deltaEUR)),
                })}
            </p>
          </li>
        );
      })}
    </ul>
  );
}

/** The share as a length, with a mark where it should end. */
function ShareBar({ pct, targetPct }: { pct: number; targetPct?: number }) {
  // Hidden from screen readers, since the rows give the same figures as text. The mark is tested
  // against undefined, so a target of 0 still gets one, at the left edge. It is 2px wide, and
  // min() holds it back by that much: at a target of 100% it ends with the bar instead of sticking
  // out.
  return (
    <div aria-hidden className="relative mt-1.5 h-1.5 rounded-full bg-raised">
      <div className="h-full rounded-full bg-field" style={{ width: `${pct}%` }} />
      {targetPct !== undefined && (
        <div
          className="absolute -inset-y-1 w-0.5 rounded-full bg-text"
          style={{ left: `min(${targetPct}%, 100% - 2px)` }}
        />
      )}
    </div>
  );
}
