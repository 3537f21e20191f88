import type { FxRates, PriceHistoryPoint } from "../../../core/market/records";
import { convertToEur } from "../../../core/reference/currencies";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { type Histories, historyOf } from "../../allocation/history";

export interface YtdFigures {
  ytdPct: number | null;
  ytdEur: number | null;
  /** "YYYY-MM-DD": the first trading day of the year. */
  baselineDate: string | null;
}

export const NO_YTD: YtdFigures = { ytdPct: null, ytdEur: null, baselineDate: null };

/**
 * What today's holdings have gained since January, at their prices of then and now. A line
 * without a price in January would count as pure gain, so it counts on neither side.
 */
export function computeYtd(
  positions: readonly ValuedPosition[],
  histories: Histories,
  fxRates: FxRates | null,
  year: number,
): YtdFigures {
  const newYear = `${year}-01-01`;
  let baselineDate: string | null = null;
  for (const line of positions) {
    const first = historyOf(histories, line).find((point) => point.date >= newYear);
    if (first && (!baselineDate || first.date < baselineDate)) baselineDate = first.date;
  }
  if (!baselineDate) return NO_YTD;

  let startEur = 0;
  let endEur = 0;
  for (const line of positions) {
    const { quantite, coursActuelDevise } = line;
    const history = historyOf(histories, line);
    const start = history.findLast((point) => point.date <= (baselineDate ?? ""));
    const end = history.at(-1);
    if (!start || !end) continue;
    const valueAt = ({ prix }: PriceHistoryPoint) =>
      convertToEur(prix * quantite, coursActuelDevise, fxRates);
    startEur += valueAt(start);
    endEur += valueAt(end);
  }
  if (startEur <= 0) return NO_YTD;
  const ytdEur = endEur - startEur;
  return { ytdEur, ytdPct: (ytdEur / startEur) * 100, baselineDate };
}
