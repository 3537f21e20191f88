/*
 * Warns about the lines that linesAtCost picks out of the given positions, and offers a button for
 * each that opens its detail. The portfolio store decides the form: nothing while quotes are being
 * fetched, a plain notice when none ever came, otherwise the list. The hooks all run before the
 * early returns, as React needs the same hooks on every render.
 */
import { useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { positionKey } from "../../core/portfolio/lines/lines";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { linesAtCost, type ValuedPosition } from "../../core/valuation/valuation";
import { Button } from "../../ui/Button";
import { Notice } from "../../ui/Notice";
import { openPositionDetail } from "../requests/openers";

const TEXTS = "portfolio.atCost";
const SHOWN_AT_FIRST = 4;

/** Says which lines a total counts at their cost, and leads to where their ticker can be corrected. */
export function LinesAtCostNotice({ positions }: { positions: readonly ValuedPosition[] }) {
  const { t } = useTranslation();
  const hasQuotes = useStore(portfolioStore, ({ lastUpdate }) => lastUpdate !== null);
  const isAsking = useStore(
    portfolioStore,
    ({ loading, backgroundRefreshing }) => loading || backgroundRefreshing,
  );
  // Largest value in euros first, so the few shown at first are the ones that weigh most in the
  // total.
  const lines = useMemo(
    () => linesAtCost(positions).sort((a, b) => b.valeurTotaleEUR - a.valeurTotaleEUR),
    [positions],
  );
  const [showsAll, setShowsAll] = useState(false);
  // During a fetch the answer may still change, so the notice waits for its end.
  if (lines.length === 0 || isAsking) return null;
  if (!hasQuotes) return <Notice>{t(`${TEXTS}.neverFetched`)}</Notice>;
  // With 6 lines, 4 get a button and the last button announces the other 2; a click on it shows
  // all 6.
  const shown = showsAll ? lines : lines.slice(0, SHOWN_AT_FIRST);
  return (
    <Notice
      tone="warning"
      title={t(`${TEXTS}.title`, { count: lines.length })}
      action={
        <>
          {shown.map((line) => (
            <Button
              key={positionKey(line)}
              size="sm"
              className="max-w-full"
              onClick={() => openPositionDetail(line)}
            >
              <span className="min-w-0 wrap-anywhere">{line.libelle || line.nom}</span>
            </Button>
          ))}
          {shown.length < lines.length && (
            <Button size="sm" variant="ghost" onClick={() => setShowsAll(true)}>
              {t(`${TEXTS}.others`, { count: lines.length - shown.length })}
            </Button>
          )}
        </>
      }
    >
      {t(`${TEXTS}.advice`, { count: lines.length })}
    </Notice>
  );
}
