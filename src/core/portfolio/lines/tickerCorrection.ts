/*
 * Gives a stored line another ticker. tickerInfoOf asks the market for the details, and
 * correctedLine, which makes no request itself, writes them onto the line and then has its prices
 * converted if the currency differs.
 */
import { messageOf } from "../../format/messageOf";
import { fetchTickerInfo } from "../../market/marketData";
import type { FxRates, TickerInfo } from "../../market/records";
import { eurRateOf } from "../../reference/currencies";
import { listedMark } from "../../reference/securities";
import type { InstrumentType, Position } from "../records";
import { withChanges } from "./lines";
import { withOtherCurrency } from "./saidOfLine";

export const TICKER_IN_JOURNAL =
  "Impossible de remap le ticker : des transactions sont attachées à ce ticker. Modifier le ticker casserait les références FIFO. Pour les positions issues d'un journal de transactions, l'édition du ticker est verrouillée par design.";

/** Raises a text to show when the service doesn't know the ticker. */
export async function tickerInfoOf(ticker: string): Promise<TickerInfo> {
  try {
    // The await matters: a promise returned bare would reject outside this try, and the user would
    // miss the explanation.
    return await fetchTickerInfo(ticker);
  } catch (error) {
    const detail = messageOf(error);
    throw new Error(
      `Yahoo Finance ne reconnaît pas le ticker « ${ticker} ». Vérifie le suffixe (RMS.PA pour Paris, BARC.L pour Londres, etc.). Détail : ${detail}`,
    );
  }
}

/** The prices of a line in another currency: 100 € of cost must not become 100 $. */
function inCurrency(currency: string | null, line: Position, fxRates: FxRates | null): Position {
  if (!currency || currency === line.devise) return line;
  // Were a euro to count 1 and a dollar 0.8, the factor would be 1.25, and 100 € of cost would
  // become 125 $.
  const [from, to] = [eurRateOf(line.devise, fxRates), eurRateOf(currency, fxRates)];
  // Without both rates the old currency stays along with the old prices, so the two never part.
  if (from === null || to === null) return line;
  const factor = from / to;
  // null times a number is 0 in JavaScript, which would turn a missing stop into one at zero.
  const stopLoss = line.stopLoss === null ? null : line.stopLoss * factor;
  return withOtherCurrency({ ...line, stopLoss }, currency, factor);
}

export function correctedLine(
  line: Position,
  ticker: string,
  info: TickerInfo,
  { isin, fxRates }: { isin: string | undefined; fxRates: FxRates | null },
): Position {
  // The currency is left out here because inCurrency still needs the old one to convert from.
  const named = withChanges(line, {
    ticker,
    isin,
    isListed: listedMark(ticker).isListed,
    nom: info.nom || line.nom,
    bourse: info.bourse || line.bourse,
    type: (info.type as InstrumentType) || line.type,
    secteur: line.secteur || info.secteur || undefined,
  });
  return inCurrency(info.devise, named, fxRates);
}
