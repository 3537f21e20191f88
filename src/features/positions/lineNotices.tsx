/*
 * Shows warnings about lines whose price or cost is missing, each with buttons that open the
 * line's details. Two public notices choose the lines and the texts, and a shared one sorts,
 * shortens and draws them. The list at first shows the largest lines and can be opened in full.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { positionKey } from "../../core/portfolio/lines/lines";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { linesAtCost, linesWithoutCost, type ValuedPosition } from "../../core/valuation/valuation";
import { Button } from "../../ui/Button";
import { Notice } from "../../ui/Notice";
import { openPositionDetail } from "../requests/openers";
import { accountTellingApart } from "./accountTag";

const TEXTS = "portfolio";
const SHOWN_AT_FIRST = 4;

interface LinesProps {
  positions: readonly ValuedPosition[];
}

/** Says which lines a total counts at their cost, and leads to where their ticker can be corrected. */
export function LinesAtCostNotice({ positions }: LinesProps) {
  const { t } = useTranslation();
  const hasQuotes = useStore(portfolioStore, ({ lastUpdate }) => lastUpdate !== null);
  // While quotes are being fetched, a line may only be waiting for its price, so the notice stays
  // away until that ends.
  const isAsking = useStore(
    portfolioStore,
    ({ loading, backgroundRefreshing }) => loading || backgroundRefreshing,
  );
  const lines = linesAtCost(positions);
  if (lines.length === 0 || isAsking) return null;
  // Before the first fetch no single ticker is to blame, so a general sentence replaces the list.
  if (!hasQuotes) return <Notice>{t(`${TEXTS}.atCost.neverFetched`)}</Notice>;
  return <LinesNotice lines={lines} texts={`${TEXTS}.atCost`} />;
}

/** Says of which lines no total counts the gain, and leads to where their cost can be entered. */
export function LinesWithoutCostNotice({ positions }: LinesProps) {
  const lines = linesWithoutCost(positions);
  // With no such lines this is false, for which React draws nothing.
  return lines.length > 0 && <LinesNotice lines={lines} texts={`${TEXTS}.noCost`} />;
}

function LinesNotice({ lines, texts }: { lines: readonly ValuedPosition[]; texts: string }) {
  const { t } = useTranslation();
  const [showsAll, setShowsAll] = useState(false);
  // toSorted makes a copy, so the caller's array keeps its order.
  const largestFirst = lines.toSorted((a, b) => b.valeurTotaleEUR - a.valeurTotaleEUR);
  // Of six lines four are shown, and the last button offers the other two. Once all are shown the
  // lengths are equal and that button disappears.
  const shown = showsAll ? largestFirst : largestFirst.slice(0, SHOWN_AT_FIRST);
  return (
    <Notice
      tone="warning"
      title={t(`${texts}.title`, { count: lines.length })}
      action={
        <>
          {shown.map((line) => (
            <Button
              key={positionKey(line)}
              size="sm"
              className="max-w-full"
              onClick={() => openPositionDetail(line)}
            >
              <span className="min-w-0 wrap-anywhere">
                {[line.libelle || line.nom, accountTellingApart(line, lines)]
                  .filter(Boolean)
                  .join(" · ")}
              </span>
            </Button>
          ))}
          {shown.length < lines.length && (
            <Button size="sm" variant="ghost" onClick={() => setShowsAll(true)}>
              {t(`${TEXTS}.atCost.others`, { count: lines.length - shown.length })}
            </Button>
          )}
        </>
      }
    >
      {t(`${texts}.advice`, { count: lines.length })}
    </Notice>
  );
}
