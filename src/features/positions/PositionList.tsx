/*
 * Renders the positions as two-line rows for narrow screens, with a bar of sort buttons above. The
 * order is the parent's: positions arrive sorted, and a button merely reports its key through
 * onSort. Only the rows that useVirtualRows asks for are rendered, each turned into an open or a
 * closed form by LineRow.
 */
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { formatPercent, formatPrice, formatQuantity, withSign } from "../../core/format/numbers";
import { positionKey } from "../../core/portfolio/lines/lines";
import { isOneSum } from "../../core/portfolio/lines/playSaid";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { CURRENCY_SYMBOLS } from "../../core/reference/currencies";
import { useDisplayCurrency } from "../../core/valuation/hooks";
import { knownFigure, type ValuedPosition } from "../../core/valuation/valuation";
import { SortButton } from "../../ui/SortableHeader";
import { ListRow, RowList } from "../../ui/Table";
import { trendColor } from "../../ui/trend";
import { useVirtualRows } from "../../ui/VirtualRows";
import { openPositionDetail } from "../requests/openers";
import { ClosedBadge, closingDay, DayChange, type SortedLinesProps, valueText } from "./lineParts";
import { SectorPill, sectorOfLine } from "./SectorPill";

const TEXTS = "portfolioTable";

/** On a phone: what it is and what it is worth, then how much and how it does. */
export function PositionList({ positions, sort, onSort }: SortedLinesProps) {
  const { t } = useTranslation();
  const customSectors = useStore(portfolioStore, (state) => state.customSectors);
  const { devise } = useDisplayCurrency();
  // The estimate is a row's presumed height in pixels. The heights before and after fill two empty
  // items that stand in for the rows left out, so the scrollbar keeps its proportions.
  const { list, rows, before, after } = useVirtualRows<HTMLUListElement>({
    count: positions.length,
    estimate: 57,
  });
  // Fewer keys than the sort may know, as a phone has little room. The value column names the
  // display currency, by its code if it has no symbol; "as const" keeps the keys as literals that
  // onSort accepts.
  const choices = [
    ["nom", t(`${TEXTS}.colName`)],
    ["coursActuel", t(`${TEXTS}.colPrice`)],
    ["valeurTotaleEUR", `${t(`${TEXTS}.colValue`)} ${CURRENCY_SYMBOLS[devise] ?? devise}`],
    ["plusValuePct", "+/- %"],
  ] as const;
  // A single line needs no sorting, so the bar appears from two on.
  return (
    <>
      {positions.length > 1 && (
        <div className="flex flex-wrap justify-between border-b border-border px-1 [&_button]:px-2">
          {choices.map(([key, label]) => (
            <div key={key}>
              <SortButton active={sort.key === key} dir={sort.dir} onClick={() => onSort(key)}>
                {label}
              </SortButton>
            </div>
          ))}
        </div>
      )}
      <RowList ref={list}>
        {before > 0 && <li aria-hidden style={{ height: before }} />}
        {rows.map(({ index }) => {
          // An index may point past the end, for instance just after the list got shorter; such a
          // row is skipped.
          const line = positions[index];
          return (
            line && (
              <LineRow
                key={positionKey(line)}
                line={line}
                icon={<SectorPill info={sectorOfLine(line, customSectors)} withoutTooltip />}
              />
            )
          );
        })}
        {after > 0 && <li aria-hidden style={{ height: after }} />}
      </RowList>
    </>
  );
}

function LineRow({ line, icon }: { line: ValuedPosition; icon: ReactNode }) {
  const { format } = useDisplayCurrency();
  // What both forms share; the line's own label wins over its name.
  const row = { icon, title: line.libelle || line.nom, onOpen: () => openPositionDetail(line) };
  // A closed line has no current value to show: it gives its closing day and, if known, the gain
  // realized. A gain of exactly zero is still shown, as only undefined hides it.
  if (line.isClosed) {
    const { realizedGainEur } = line;
    return (
      <ListRow
        {...row}
        className="opacity-75"
        detail={
          <>
            <ClosedBadge line={line} /> {closingDay(line)}
          </>
        }
        valueDetail={
          realizedGainEur !== undefined && (
            <span className={trendColor(realizedGainEur)}>{withSign(realizedGainEur, format)}</span>
          )
        }
      />
    );
  }
  // The quantity is left out for a line that isOneSum recognizes. Price and gain go through
  // knownFigure first, and the price is written in its own currency, unlike the value, which
  // follows the display currency.
  return (
    <ListRow
      {...row}
      value={valueText(line, format)}
      detail={
        <>
          {!isOneSum(line) && `${formatQuantity(line.quantite)} · `}
          {formatPrice(knownFigure(line, "coursActuel"), line.coursActuelDevise)}{" "}
          <DayChange line={line} />
        </>
      }
      valueDetail={
        <span className={`font-medium ${trendColor(knownFigure(line, "plusValueEUR"))}`}>
          {formatPercent(knownFigure(line, "plusValuePct"))}
        </span>
      }
    />
  );
}
