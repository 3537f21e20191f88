/*
 * Shows the key figures of an instrument in one grid, with a different set for a line that is
 * held, one that is closed and one that is just looked at. The price card is built once and handed
 * to whichever layout applies. Figures that aren't known are asked for through knownFigure, so a
 * missing value is told apart from zero.
 */
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import {
  formatCurrency,
  formatNumber,
  formatPercent,
  formatPrice,
  withSign,
} from "../../../core/format/numbers";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { useDisplayCurrency } from "../../../core/valuation/hooks";
import { knownFigure, type ValuedPosition } from "../../../core/valuation/valuation";
import { FitTogether } from "../../../ui/AutoFitText";
import { trendColor, trendOf } from "../../../ui/trend";
import { useClosingText, valueText } from "../../positions/lineParts";
import { StatCard } from "./StatCard";

const TEXTS = "positionDetail.stats";

interface StatCardsProps {
  line: ValuedPosition;
  /** In `coursActuelDevise`; null when no price is known. */
  price: number | null;
  isHeld: boolean;
}

/** What one wants to know first, from what is known already. */
export function StatCards({ line, price, isHeld }: StatCardsProps) {
  const { t } = useTranslation();
  // A change of exactly 0 still counts as known and gets the upward arrow; undefined leaves the
  // change out.
  const { variationPct24h: dayChange, coursActuelDevise: currency } = line;
  // A held line keeps this card even when its price is null, while an instrument that isn't held
  // loses it. The hint is for a known day change, a metal or both, as metal prices are per gram.
  const priceCard = (isHeld || price !== null) && (
    <StatCard
      label={t(`${TEXTS}.currentPrice`)}
      value={formatPrice(price, currency)}
      hint={
        (dayChange !== undefined || line.type === "METAL") && (
          <>
            {dayChange !== undefined && (
              <span className={trendColor(dayChange)}>
                {dayChange >= 0 ? "↗" : "↘"} {formatPercent(dayChange)}
              </span>
            )}{" "}
            {line.type === "METAL" && t(`${TEXTS}.perGram`)}
          </>
        )
      }
    />
  );
  // Below the `lg` width there are two columns, and a last child in an odd place spans both, so
  // that three cards leave no hole.
  return (
    <div className="grid grid-cols-2 gap-3 max-lg:[&>:last-child:nth-child(odd)]:col-span-2 lg:grid-cols-4">
      <FitTogether>
        {isHeld ? (
          <HeldCards line={line} priceCard={priceCard} />
        ) : (
          <>
            {priceCard}
            <DayCards line={line} />
          </>
        )}
      </FitTogether>
    </div>
  );
}

interface HeldCardsProps {
  line: ValuedPosition;
  priceCard: ReactNode;
}

/**
 * For an open line: total, gain, performance and then the price. The hooks come before the return
 * for closed lines, so their order stays the same when a line is closed.
 */
function HeldCards({ line, priceCard }: HeldCardsProps) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const shownCurrency = useStore(portfolioStore, (state) => state.settings.deviseAffichage);
  const closingText = useClosingText(line);
  const { valeurTotale, coursActuelDevise } = line;
  // Nothing is left to value, so the closing text takes the other three columns beside the price.
  if (line.isClosed) {
    return (
      <>
        {priceCard}
        <p className="flex items-center text-muted lg:col-span-3">{closingText}</p>
      </>
    );
  }
  // The hint repeats the total in the line's own currency, which is of use just where that differs
  // from the display currency: a USD line viewed in EUR gets its dollars below. Without a known
  // value in EUR the hint is left out.
  const isForeign =
    coursActuelDevise !== shownCurrency && knownFigure(line, "valeurTotaleEUR") !== null;
  const totalCard = (
    <StatCard
      label={t(`${TEXTS}.totalValue`)}
      value={valueText(line, format)}
      hint={isForeign && formatCurrency(valeurTotale, coursActuelDevise)}
    />
  );
  const gainEur = knownFigure(line, "plusValueEUR");
  // Both gain cards share the trend of the amount in EUR, so the percentage can't be coloured
  // differently from the gain.
  const trend = trendOf(gainEur);
  return (
    <>
      {totalCard}
      <StatCard label={t(`${TEXTS}.gainLoss`)} value={withSign(gainEur, format)} trend={trend} />
      <StatCard
        label={t(`${TEXTS}.performance`)}
        value={formatPercent(knownFigure(line, "plusValuePct"))}
        trend={trend}
      />
      {priceCard}
    </>
  );
}

function DayCards({ line }: { line: ValuedPosition }) {
  const { t } = useTranslation();
  // Undefined and 0 both give undefined, so a price of 0 is treated as not reported and gets no
  // card. The volume below follows the same rule.
  const price = (value: number | undefined) =>
    value ? formatPrice(value, line.coursActuelDevise) : undefined;
  const cards = [
    { key: "high24h", value: price(line.prixHaut) },
    { key: "low24h", value: price(line.prixBas) },
    { key: "volume", value: line.volume ? formatNumber(line.volume, 0) : undefined },
  ];
  // `value` is a formatted text or undefined at this point, so the `&&` can't put a stray 0 on the
  // page.
  return cards.map(
    ({ key, value }) => value && <StatCard key={key} label={t(`${TEXTS}.${key}`)} value={value} />,
  );
}
