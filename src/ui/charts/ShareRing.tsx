/*
 * Draws a ring of how a total divides, beside a list that repeats each slice with its share. The
 * ring is for the mouse, with its keyboard access turned off; the list offers real buttons
 * instead. Both use the same `shareOf` and `format`, so tooltip and row agree, and both refuse to
 * open a slice marked `isRest`.
 */
import { Pie, PieChart, Tooltip } from "recharts";
import { formatPercent } from "../../core/format/numbers";
import { ColorDot } from "./ColorDot";
import { chartTooltipStyle, SizedChart } from "./SizedChart";

export interface RingSlice {
  /**
   * The React key of the slice's row, so it must be unique among the slices.
   */
  key: string;
  label: string;
  value: number;
  color: string;
  /** Stands for many things, none of which can be opened. */
  isRest?: boolean | undefined;
}

interface ShareRingProps<Slice extends RingSlice> {
  slices: readonly Slice[];
  /** Of which the shares are told. */
  total: number;
  format: (value: number) => string;
  onOpen?: ((slice: Slice) => void) | undefined;
}

/**
 * Half of it, 100, holds the outer radius of 95 and the margin of 5.
 */
const RING_PX = 200;
/**
 * Taken off both sides, which leaves the tooltip at most 200 - 2 * 5 = 190 px.
 */
const RING_MARGIN_PX = 5;
/** A fund's whole name is wider than the ring, beyond which nothing is drawn. */
const wrappingTooltip = {
  ...chartTooltipStyle.contentStyle,
  whiteSpace: "normal",
  maxWidth: RING_PX - 2 * RING_MARGIN_PX,
} as const;

/** Each slice stands in the list beside the ring too, which reads it out and opens it. */
export function ShareRing<Slice extends RingSlice>(props: ShareRingProps<Slice>) {
  const { slices, total, format, onOpen } = props;
  // A value of 30 in a total of 120 is formatted from 25. A total of zero or less gives a dash
  // instead of a division. As `total` is passed separately, the shares needn't add up to 100.
  const shareOf = (value: number) =>
    total > 0 ? formatPercent((value / total) * 100, false, 1) : "—";
  return (
    <div className="flex flex-wrap items-center gap-4">
      <div className="w-50 shrink-0 max-sm:mx-auto">
        <SizedChart
          height={RING_PX}
          render={(width) => (
            <PieChart width={width} height={RING_PX} accessibilityLayer={false}>
              <Pie
                data={slices.map((slice) => ({ ...slice, fill: slice.color }))}
                dataKey="value"
                nameKey="label"
                innerRadius={55}
                outerRadius={95}
                paddingAngle={slices.length > 1 ? 2 : 0}
                stroke="none"
                rootTabIndex={-1}
                isAnimationActive={false}
                className={onOpen ? "cursor-pointer" : ""}
                onClick={(_, index) => {
                  // The chart's data keeps the order of `slices`, so the index leads back to the
                  // caller's own object rather than the copy made with `fill`.
                  const slice = slices[index];
                  if (slice && !slice.isRest) onOpen?.(slice);
                }}
              />
              <Tooltip
                {...chartTooltipStyle}
                contentStyle={wrappingTooltip}
                formatter={(value) => `${format(Number(value))} (${shareOf(Number(value))})`}
              />
            </PieChart>
          )}
        />
      </div>
      {/* A row cut in half tells that the list goes on. */}
      <div className="@container max-h-85 min-w-0 flex-1 basis-56 overflow-y-auto">
        <ul className="@lg:columns-2 @lg:gap-8">
          {slices.map((slice) => (
            <li key={slice.key} className="break-inside-avoid">
              <SliceRow
                slice={slice}
                share={shareOf(slice.value)}
                amount={format(slice.value)}
                onOpen={onOpen && !slice.isRest ? () => onOpen(slice) : undefined}
              />
            </li>
          ))}
        </ul>
      </div>
    </div>
  );
}

interface SliceRowProps {
  slice: RingSlice;
  share: string;
  /**
   * Seen only as the tooltip of the share.
   */
  amount: string;
  /**
   * Undefined for a rest slice, or when the ring has nothing to open.
   */
  onOpen: (() => void) | undefined;
}

function SliceRow({ slice: { label, color }, share, amount, onOpen }: SliceRowProps) {
  const content = (
    <>
      <ColorDot color={color} />
      <span className="min-w-0 flex-1 truncate">{label}</span>
      <span title={amount} className="text-muted tabular-nums">
        {share}
      </span>
    </>
  );
  // Shared by both forms of the row, so they line up whether or not they open.
  const lineClass = "flex min-h-10 w-full items-center gap-2 rounded-lg px-2 text-left text-sm";
  // A plain `span` keeps a row that opens nothing out of the tab order.
  if (!onOpen) return <span className={lineClass}>{content}</span>;
  return (
    <button type="button" onClick={onOpen} className={`${lineClass} hover:bg-raised`}>
      {content}
    </button>
  );
}
