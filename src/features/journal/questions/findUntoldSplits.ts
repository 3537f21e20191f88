/*
 * Finds splits that the market lists but the journal lacks, for each position of each account. The
 * journal is replayed into positions, each security is turned into a market symbol, and its splits
 * are compared with the entries, first without prices and then with the share prices of the
 * trading days. Answers about splits are kept per symbol and day in a map shared by calls. A
 * failed request yields no finding for its position, and one that shows the market out of reach
 * ends the search for those not yet begun.
 */
import { runPool } from "../../../core/format/async";
import { dayKey } from "../../../core/format/calendar";
import { ownValue } from "../../../core/format/ownValue";
import { replayJournal } from "../../../core/journal/engine";
import { changesShares, isTrade, type SecurityEntry } from "../../../core/journal/families";
import { type JournalSecurity, securitiesOfJournal } from "../../../core/journal/journalSecurities";
import { dayOfEntry } from "../../../core/journal/reading/told";
import type { Transaction } from "../../../core/journal/records";
import {
  type MarketSplit,
  type UntoldSplit,
  untoldSplits,
} from "../../../core/journal/untoldSplits";
import { fetchSplits } from "../../../core/market/marketData";
import { fetchSharePriceOfDay } from "../../../core/market/rateOfDay";
import { toDataServiceTicker } from "../../../core/market/symbols";
import { isCryptoAsset } from "../../../core/reference/cryptos";
import { tickerCurrencyFromSuffix } from "../../../core/reference/exchanges";
import {
  isinOf,
  isMarketSymbol,
  type MarketSymbols,
  symbolOf,
} from "../../../core/reference/securities";
import { RelayError } from "../../../platform/relayClient";

/**
 * Given to both pools. The pool for prices runs inside the one for positions, so this doesn't
 * bound the requests as a whole.
 */
const ASKED_AT_ONCE = 4;

/**
 * Holds promises and not results, so two accounts with the same security share one request even
 * while it is under way.
 */
const known = new Map<string, Promise<MarketSplit[]>>();

/** Asked once a day, however often the journal changes. */
function splitsOf(symbol: string, today: string): Promise<MarketSplit[]> {
  const key = `${symbol} ${today}`;
  const asked =
    known.get(key) ??
    fetchSplits(symbol).then(({ splits }) =>
      splits
        .map(({ date, denominator, numerator }) => {
          // The market's 10 for 1 becomes from 1 to 10: old shares first, new shares second.
          return { day: date.slice(0, 10), from: denominator, to: numerator };
        })
        .filter(({ day }) => day <= today)
        .sort((a, b) => (a.day < b.day ? -1 : 1)),
    );
  known.set(key, asked);
  // A failure is forgotten so that the next call asks again. This catch hangs on a side branch:
  // the caller still receives the rejection.
  asked.catch(() => known.delete(key));
  return asked;
}

/** A bare "ML" in euros may be anybody's: nothing is asked for it until a file tells more. */
function symbolToAsk(security: JournalSecurity, marketSymbols: MarketSymbols): string | undefined {
  if (isCryptoAsset(security)) return undefined;
  // The market symbols are searched a second time by ISIN, for a security that symbolOf can't
  // resolve.
  const found =
    symbolOf(security, marketSymbols) ?? ownValue(marketSymbols, isinOf(security) ?? "");
  return found ?? (isMarketSymbol(security) ? security.ticker : undefined);
}

async function pricesOfTrades(
  entries: readonly SecurityEntry[],
  symbol: string,
  now: Date,
): Promise<Map<string, number>> {
  // Without a known currency for the symbol no day is asked, and the map stays empty.
  const currency = tickerCurrencyFromSuffix(toDataServiceTicker(symbol));
  const trades = entries.filter((entry) => isTrade(entry) && !entry.opening);
  const days = currency ? [...new Set(trades.map(dayOfEntry))] : [];
  const prices = await runPool(days, ASKED_AT_ONCE, async (day) => {
    // A day without a price is left out of the map, so it can't be taken for a price of zero.
    const price = await fetchSharePriceOfDay(symbol, currency ?? "", day, now);
    return price ? ([[day, price]] as const) : [];
  });
  return new Map(prices.flat());
}

/**
 * Other failures, a "status" one included, cost only the position at hand.
 */
const isOutOfReach = (failure: unknown) =>
  failure instanceof RelayError && failure.failure !== "status";

/**
 * Splits that the market knows and the journal doesn't. Never raises: of what got no answer nothing is
 * claimed.
 */
export async function findUntoldSplits(
  entries: readonly Transaction[],
  marketSymbols: MarketSymbols,
  now: Date = new Date(),
): Promise<UntoldSplit[]> {
  const positions = replayJournal(entries);
  const securities = securitiesOfJournal(positions);
  let isReachable = true;
  const found = await runPool(positions, ASKED_AT_ONCE, async ({ key, accountId, entries }) => {
    const security = securities.get(key);
    const symbol = security && symbolToAsk(security, marketSymbols);
    if (!symbol || !isReachable || !entries.some(changesShares)) return [];
    try {
      const splits = await splitsOf(symbol, dayKey(now));
      // A first pass without prices: if no split could be missing, the requests for prices are
      // spared.
      const possible = untoldSplits(entries, { splits, pricesEur: new Map() });
      if (possible.length === 0) return [];
      const pricesEur = await pricesOfTrades(entries, symbol, now);
      const { ticker, isin, name, devise, isListed } = security;
      // The id is built from account, symbol and day, so a later search gives the same split the
      // same id and a dismissal still applies.
      return untoldSplits(entries, { splits, pricesEur }).map((split) => ({
        ...split,
        id: `split:${accountId}:${symbol}:${split.day}`,
        accountId,
        security: { ticker, isin, name, devise, isListed },
      }));
    } catch (failure) {
      if (isOutOfReach(failure)) isReachable = false;
      return [];
    }
  });
  return found.flat();
}
