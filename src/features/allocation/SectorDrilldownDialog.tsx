/*
 * Shows the positions of one sector in a dialog: three figures on top, then the lines from the
 * largest value down, each with its share of the sector and its gain. The sector key decides
 * everything: null draws nothing, any other key filters the positions by sectorKeyOf, and the
 * figures are worked out from those lines on each render. SectorLines draws only the rows that
 * useVirtualRows asks for. A click on a line goes back to the caller, while a change of sector
 * goes through LineSectorSelect.
 */
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { positionAccountId } from "../../core/accounts/rules";
import { MISSING } from "../../core/format/locale";
import { formatNumber, formatPercent, sum, withSign } from "../../core/format/numbers";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { useDisplayCurrency } from "../../core/valuation/hooks";
import {
  isGainKnown,
  knownFigure,
  summarizePortfolio,
  type ValuedPosition,
} from "../../core/valuation/valuation";
import { DialogFrame } from "../../ui/DialogFrame";
import { trendColor } from "../../ui/trend";
import { useVirtualRows } from "../../ui/VirtualRows";
import { positionCaption } from "../positions/accountTag";
import { LineSectorSelect } from "../positions/LineSectorSelect";
import { valueText } from "../positions/lineParts";
import { isMetalKey, sectorKeyOf, sectorOfKey } from "./slices";

const TEXTS = "sectorDrilldown";

interface SectorDrilldownDialogProps {
  /** Of the slice that was opened; null when none is. */
  sectorKey: string | null;
  /**
   * The dialog holds no open state; it goes away when the caller sets sectorKey to null.
   */
  onClose: () => void;
  allPositions: readonly ValuedPosition[];
  /**
   * Choosing a line doesn't close the dialog; that is left to the caller.
   */
  onSelectPosition: (line: ValuedPosition) => void;
}

/**
 * In percent, so 25 of 200 gives 12.5. A whole of zero or less gives 0, which keeps NaN and
 * Infinity out of texts and bar widths.
 */
const shareOf = (part: number, whole: number) => (whole > 0 ? (part / whole) * 100 : 0);

/** The lines of one sector, each of which can be moved to another. */
export function SectorDrilldownDialog(props: SectorDrilldownDialogProps) {
  const { sectorKey, onClose, allPositions, onSelectPosition } = props;
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const customSectors = useStore(portfolioStore, (state) => state.customSectors);
  // Must stay below the hooks, whose number may not change between renders. From here on the key
  // is a string.
  if (sectorKey === null) return null;

  // filter makes a new array, so the sort leaves the caller's positions in their order.
  const lines = allPositions
    .filter((line) => sectorKeyOf(line) === sectorKey)
    .sort((a, b) => b.valeurTotaleEUR - a.valeurTotaleEUR);
  const { valeurTotaleEUR: total, plusValueTotaleEUR, plusValuePct } = summarizePortfolio(lines);
  // If the lines' gain isn't known, null makes the tile show MISSING in place of both percentage
  // and amount, so that no partial sum passes for the whole.
  const gain = isGainKnown(lines) ? plusValueTotaleEUR : null;
  // Measured against all positions, unlike the share on each line, which is measured against this
  // sector's total.
  const share = shareOf(total, sum(allPositions.map((line) => line.valeurTotaleEUR)));
  // The gray serves a sector without a colour of its own. This is a CSS colour for the bars,
  // whereas the color in the stats below is a class name.
  const { label, color = "#6b7280" } = sectorOfKey(sectorKey, customSectors);
  const stats = [
    { key: "statTotalValue", value: format(total) },
    {
      key: "statUnrealizedPl",
      value: gain === null ? MISSING : `${formatPercent(plusValuePct)} · ${withSign(gain, format)}`,
      color: trendColor(gain),
    },
    { key: "statShareOfNetWorth", value: formatPercent(share, false, 1) },
  ];
  return (
    <DialogFrame
      open
      onClose={onClose}
      size="lg"
      focusField={false}
      title={label}
      description={t(`${TEXTS}.subtitle`, {
        count: lines.length,
        value: format(total),
        pct: formatNumber(share, 1),
      })}
    >
      <dl className="grid gap-2 sm:grid-cols-3 sm:gap-3">
        {stats.map(({ key, value, color }) => (
          <SectorStatTile key={key} label={t(`${TEXTS}.${key}`)} value={value} color={color} />
        ))}
      </dl>
      {lines.length === 0 ? (
        <p className="py-8 text-center text-muted">{t(`${TEXTS}.emptyNoPositions`)}</p>
      ) : (
        <SectorLines lines={lines} total={total} color={color} onSelect={onSelectPosition} />
      )}
      {lines.length > 0 && <p className="mt-3 text-sm text-muted">{t(`${TEXTS}.footerHint`)}</p>}
    </DialogFrame>
  );
}

interface SectorLinesProps {
  lines: readonly ValuedPosition[];
  /** Of which the shares are told. */
  total: number;
  /**
   * A CSS colour, used as the background of each share bar.
   */
  color: string;
  onSelect: (line: ValuedPosition) => void;
}

/** A sector may hold hundreds of them. */
function SectorLines({ lines, total, color, onSelect }: SectorLinesProps) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  // The estimate is a row's height in pixels before it has been measured. The list ref goes on the
  // ul and measure on each row, which also needs its data-index.
  const { list, rows, before, after, measure } = useVirtualRows<HTMLUListElement>({
    count: lines.length,
    estimate: 77,
    spare: 4,
  });
  const first = rows[0]?.index ?? 0;
  const drawn = lines.slice(first, first + rows.length);
  // The empty items before and after take up the height of the rows left out, so that the scroll
  // bar fits the whole list. They are hidden from assistive technology, which would otherwise
  // count them as lines.
  return (
    <ul ref={list} className="mt-4 divide-y divide-border">
      {before > 0 && <li aria-hidden style={{ height: before }} />}
      {drawn.map((line, place) => {
        // Null when the gain isn't known, and then the amount is left out.
        const gainEur = knownFigure(line, "plusValueEUR");
        // A line without an id is keyed by account and ticker, since the same ticker can stand in
        // two accounts. data-index is the place in the whole list, hence first + place. The sector
        // choice sits beside the button because one control may not contain another, and metals
        // have none.
        return (
          <li
            key={line.id ?? `${positionAccountId(line)} ${line.ticker}`}
            ref={measure}
            data-index={first + place}
            className="flex flex-wrap items-center gap-x-4 gap-y-2 py-2"
          >
            <button
              type="button"
              onClick={() => onSelect(line)}
              className="-mx-2 flex min-w-0 flex-1 basis-72 items-center gap-4 rounded-lg p-2 text-left hover:bg-raised"
            >
              <span className="min-w-0 flex-1">
                <span className="block truncate font-medium">{line.libelle || line.nom}</span>
                <span className="block truncate text-sm text-muted">
                  {positionCaption(line, lines)}
                </span>
              </span>
              <span className="text-right tabular-nums">
                {valueText(line, format)}
                <SectorShareBar pct={shareOf(line.valeurTotaleEUR, total)} color={color} />
              </span>
              <span className={`w-24 text-right tabular-nums ${trendColor(gainEur)}`}>
                {formatPercent(knownFigure(line, "plusValuePct"))}
                {gainEur !== null && (
                  <span className="block text-sm">{withSign(gainEur, format)}</span>
                )}
              </span>
            </button>
            {!isMetalKey(sectorKeyOf(line)) && (
              <LineSectorSelect
                line={line}
                aria-label={t(`${TEXTS}.colRecategorize`)}
                className="w-48"
              />
            )}
          </li>
        );
      })}
      {after > 0 && <li aria-hidden style={{ height: after }} />}
    </ul>
  );
}

interface SectorStatTileProps {
  label: string;
  value: string;
  /**
   * A text colour class; undefined leaves the value in the inherited colour.
   */
  color: string | undefined;
}

function SectorStatTile({ label, value, color = "" }: SectorStatTileProps) {
  return (
    <div className="rounded-lg border border-border p-3 max-sm:flex max-sm:justify-between max-sm:gap-3 max-sm:py-2">
      <dt className="text-sm text-muted">{label}</dt>
      <dd className={`font-semibold tabular-nums ${color}`}>{value}</dd>
    </div>
  );
}

/**
 * The bar stops at 100% of its width, while the text tells the percentage as it is. The bar is
 * hidden from assistive technology because it only repeats that text.
 */
function SectorShareBar({ pct, color }: { pct: number; color: string }) {
  const { t } = useTranslation();
  return (
    <span className="block text-sm text-muted">
      {t(`${TEXTS}.shareOfSector`, { pct: formatPercent(pct, false, 1) })}
      <span aria-hidden className="ml-auto block h-1 w-16 overflow-hidden rounded-full bg-raised">
        <span
          className="block h-full forced-color-adjust-none"
          style={{ width: `${Math.min(100, pct)}%`, backgroundColor: color }}
        />
      </span>
    </span>
  );
}
