/*
 * Serves three routes: the list of investors and benchmarks, one quarter's filing beside the
 * quarter before, and the growth of the filed portfolios against a benchmark. What they know of
 * filings, tickers, splits and prices comes through the functions of FilingSources. The order of
 * calls follows from what each needs: quarters first, then their holdings, whose CUSIPs lead to
 * tickers, and tickers to splits or prices. When a source couldn't tell all, a filing is still
 * shown with a mark, while a performance may be withheld.
 */
import type {
  Benchmark,
  Investor,
  InvestorFiling,
  InvestorPerformance,
  InvestorsAnswer,
} from "../../src/core/market/investorRecords";
import type { PriceHistoryPoint } from "../../src/core/market/records";
import { HttpError, type Routes } from "../router";
import { compareQuarters, type FiledHolding, quarterEnd } from "./holdings";
import { measurePerformance, pricedTicker } from "./performance";
import { inSharesOfNow, type ReadSplits } from "./splits";

const QUARTERS_SHOWN = 8;
const QUARTERS_MEASURED = 13; // three years, and the quarter that is still running

const BENCHMARKS: (Benchmark & { ticker: string })[] = [
  benchmark("sp500", "SPY", "S&P 500", "S&P 500"),
  benchmark("usa", "VTI", "Tout le marché américain", "Whole US market"),
  benchmark("monde", "URTH", "Pays développés (MSCI World)", "Developed countries (MSCI World)"),
  benchmark("acwi", "ACWI", "Pays développés et émergents", "Developed and emerging countries"),
  benchmark("total", "VT", "Monde entier", "Whole world"),
];

/**
 * Has to stay a function declaration: BENCHMARKS calls it while the module loads, and a const
 * defined down here would not be set yet.
 */
function benchmark(id: string, ticker: string, labelFr: string, labelEn: string) {
  return { id, ticker, labelFr: `${labelFr} – ${ticker}`, labelEn: `${labelEn} – ${ticker}` };
}

export interface KnownQuarter {
  /** Last day of the quarter. */
  period: string;
  filedOn: string;
  sourceUrl: string;
  read: () => Promise<FiledHolding[]>;
}

export interface KnownQuarters {
  /** Newest first. */
  quarters: KnownQuarter[];
  /** Set when the register can't be asked now: the instant at which it told this. */
  seenAt?: string | undefined;
}

export interface KnownTickers {
  /** By CUSIP; null where nobody knows one. */
  tickers: Map<string, string | null>;
  isComplete: boolean;
}

interface KnownPrices {
  /** By ticker, oldest first; none for what has no history. */
  prices: Map<string, PriceHistoryPoint[]>;
  /** False when some history couldn't be read just now. */
  isComplete: boolean;
}

/** Where the filings, the tickers of their securities and the prices come from. */
export interface FilingSources {
  investors: readonly Investor[];
  quartersOf: (investorId: string) => Promise<KnownQuarters>;
  tickersOf: (cusips: readonly string[]) => Promise<KnownTickers>;
  splitsOf: ReadSplits;
  pricesOf: (tickers: readonly string[]) => Promise<KnownPrices>;
  clock: () => Date;
}

export function filingRoutes(sources: FilingSources): Routes {
  const requireInvestor = (id = "") => {
    if (!sources.investors.some((investor) => investor.id === id)) {
      throw new HttpError(404, `Investisseur inconnu : ${id}`);
    }
    return id;
  };
  return {
    "GET /investors": (): InvestorsAnswer => ({
      investisseurs: [...sources.investors],
      benchmarks: BENCHMARKS.map(({ ticker: _, ...shown }) => shown),
      benchmarkDefaut: "sp500",
    }),
    "GET /investors/:id": ({ params, query }) =>
      readFiling(sources, requireInvestor(params.id), query.get("periode")),
    "GET /investors/:id/performance": ({ params, query }) => {
      const id = requireInvestor(params.id);
      // Without a benchmark in the query this looks for null and ends in the 404: the default
      // named by the list is not applied here.
      const asked = BENCHMARKS.find((known) => known.id === query.get("benchmark"));
      if (!asked) throw new HttpError(404, `Indice inconnu : ${query.get("benchmark")}`);
      return readPerformance(sources, id, asked.ticker);
    },
  };
}

async function readFiling(
  { quartersOf, tickersOf, splitsOf }: FilingSources,
  id: string,
  period: string | null,
): Promise<InvestorFiling> {
  const { quarters: known, seenAt } = await quartersOf(id);
  const quarters = known.slice(0, QUARTERS_SHOWN);
  // A period older than the eight shown gives the 404 too, even if it is known; no period means
  // the newest.
  const quarter = period ? quarters.find((filed) => filed.period === period) : quarters[0];
  if (!quarter) throw new HttpError(404, "Aucune déclaration pour ce trimestre.");
  // Looked up in the full list, so that the eighth quarter shown can be compared with a ninth. The
  // date must match exactly: after a skipped quarter nothing is compared and the positions get
  // "inconnu".
  const before = known.find((filed) => filed.period === quarterEnd(quarter.period, -1));
  const holdings = await quarter.read();
  const filedBefore = await before?.read();
  const cusips = [...holdings, ...(filedBefore ?? [])].map(({ cusip }) => cusip);
  // Of both quarters, as what was sold since is listed with its ticker too.
  const { tickers, isComplete } = await tickersOf([...new Set(cusips)]);
  const compared = {
    current: holdings,
    since: before?.period ?? "",
    until: quarter.period,
    tickers,
  };
  // After a 2-for-1 split, 100 shares before and 200 now would read as "renforcee". Restated, the
  // 100 become 200 and the position is "inchangee".
  const restated =
    filedBefore && (await inSharesOfNow({ ...compared, previous: filedBefore }, splitsOf));
  return {
    periode: quarter.period,
    periodes: quarters.map((filed) => filed.period),
    ...compareQuarters(holdings, restated?.previous, tickers),
    deposeLe: quarter.filedOn,
    sourceUrl: quarter.sourceUrl,
    ...((!isComplete || restated?.isComplete === false) && { codesIncomplets: true }),
    ...(seenAt && { registreVuLe: seenAt }),
  };
}

async function readPerformance(
  { quartersOf, tickersOf, pricesOf, clock }: FilingSources,
  id: string,
  benchmarkTicker: string,
): Promise<InvestorPerformance> {
  const { quarters: filed } = await quartersOf(id);
  const quarters = [];
  // The order, newest first, must survive: measurePerformance takes the first complete quarter as
  // the latest and chains back from there.
  for (const { period, read } of filed.slice(0, QUARTERS_MEASURED)) {
    quarters.push({ period, holdings: await read() });
  }
  const holdings = quarters.flatMap((quarter) => quarter.holdings);
  // The same test as in pricedTicker, which can't be used yet as it needs the tickers asked for
  // here.
  const cusips = holdings
    .filter(({ option, quantityType }) => !option && quantityType === "SH")
    .map(({ cusip }) => cusip);
  const { tickers, isComplete } = await tickersOf([...new Set(cusips)]);
  // An unresolved security would count as one without a price and lower the coverage, so nothing
  // is measured.
  if (!isComplete) return { mesurable: false, raison: "resolution_incomplete" };
  const priced = holdings.flatMap((holding) => pricedTicker(holding, tickers) ?? []);
  const known = await pricesOf([...new Set([benchmarkTicker, ...priced])]);
  const { prices } = known;
  const today = clock().toISOString().slice(0, 10);
  const performance = measurePerformance({ quarters, tickers, prices, benchmarkTicker, today });
  // What is left out lowers the coverage that is told; where it leaves too little, it may come later.
  return performance.mesurable || known.isComplete
    ? performance
    : { mesurable: false, raison: "resolution_incomplete" };
}
