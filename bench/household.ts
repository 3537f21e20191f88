/*
 * Generates a repeatable household for the benchmarks: two accounts, a fixed set of securities,
 * and as many journal entries as the caller asks for, spread evenly over ten years. One seeded
 * generator feeds first the securities and then the entries, so the order and number of draws
 * decide every later figure. The entries are written to JSON and parsed back, and both forms are
 * returned. Positions and quotes come from the securities alone and are not derived from the
 * journal.
 */
import { INSTRUMENTS } from "../relay/sample/instruments";
import type { Account } from "../src/core/accounts/records";
import type { JournalEntry } from "../src/core/journal/records";
import type { FxRates, Quote } from "../src/core/market/records";
import type { Position } from "../src/core/portfolio/records";

const SECURITY_COUNT = 300;
const FIRST_DAY = Date.UTC(2016, 0, 4);
const YEARS = 10;
const DAY_MS = 86_400_000;
const OPENED_AT = new Date(FIRST_DAY).toISOString();

/**
 * This is 2025. Years count 365 days here, so the latest possible entry falls on day 3,649 after 4
 * January 2016, which is 31 December 2025, still inside this year.
 */
export const LAST_YEAR = 2016 + YEARS - 1;

export interface Household {
  accounts: Account[];
  positions: Position[];
  journal: ReadonlyMap<string, JournalEntry>;
  /** The same journal as the text that lies on the disk. */
  storedJournal: string;
  quotes: Record<string, Quote>;
  fxRates: FxRates;
}

/** The same figures at every run, so that two runs can be compared. */
function steadyRandom(): () => number {
  let seed = 42;
  return () => {
    // The product stays below 2^53, so the arithmetic is exact. The modulus is prime and the seed
    // starts above zero, so the result lies strictly between 0 and 1: the first is 705,894 /
    // 2,147,483,647, about 0.0003.
    seed = (seed * 16_807) % 2_147_483_647;
    return seed / 2_147_483_647;
  };
}

const FX_RATES: FxRates = { EUR: 1, USD: 0.92 };

/** The first securities are some whose prices and dividends the relay's sample data know. */
const knownTickers = (devise: Security["devise"]) =>
  INSTRUMENTS.filter(({ kind, currency }) => kind === "EQUITY" && currency === devise).map(
    ({ symbol }) => symbol,
  );
/**
 * Both lists may be shorter than the 150 securities that each currency needs; makeHousehold fills
 * the rest with made-up tickers.
 */
const KNOWN_TICKERS = { EUR: knownTickers("EUR"), USD: knownTickers("USD") };

interface Security {
  ticker: string;
  accountId: string;
  devise: "EUR" | "USD";
  price: number;
}

function makeAccount(id: string, type: Account["type"]): Account {
  const amounts = { liquidites: 0, apportsNets: 0 };
  return { id, type, label: id, currency: "EUR", ...amounts, createdAt: OPENED_AT };
}

/** A household that has invested for ten years: mostly purchases, some sales, dividends and splits. */
export function makeHousehold(entryCount: number): Household {
  const random = steadyRandom();
  const accounts = [makeAccount("pea-default", "pea"), makeAccount("cto-default", "cto")];
  const securities = Array.from({ length: SECURITY_COUNT }, (_, index): Security => {
    // Even indexes are euro shares in the PEA, odd ones dollar shares in the CTO. Halving the
    // index walks each ticker list without gaps: index 4 takes the third euro ticker, index 5 the
    // third dollar one, or "US5" if there is none.
    const isFrench = index % 2 === 0;
    const devise = isFrench ? "EUR" : "USD";
    const madeUp = isFrench ? `FR${index}.PA` : `US${index}`;
    return {
      ticker: KNOWN_TICKERS[devise][Math.floor(index / 2)] ?? madeUp,
      accountId: isFrench ? "pea-default" : "cto-default",
      devise,
      price: 10 + Math.floor(random() * 400),
    };
  });

  const entries = Array.from({ length: entryCount }, (_, index) => {
    // Days never decrease with the index. With 1,000 entries, number 500 falls on day 1,825 and
    // the last on day 3,646.
    const day = Math.floor((index / entryCount) * YEARS * 365);
    // A draw is always below 1, so the index stays within the array and the cast holds.
    const security = securities[Math.floor(random() * SECURITY_COUNT)] as Security;
    return makeEntry(security, FIRST_DAY + day * DAY_MS, index, random);
  });
  const storedJournal = JSON.stringify(entries);
  // Parsed records are laid out otherwise in memory than built ones, and those are what a start gives.
  const parsed: JournalEntry[] = JSON.parse(storedJournal);

  return {
    accounts,
    journal: new Map(parsed.map((entry) => [entry.id, entry])),
    storedJournal,
    fxRates: FX_RATES,
    positions: securities.map(({ ticker, accountId, devise, price }) => ({
      ticker,
      nom: `Company ${ticker}`,
      quantite: 10,
      prixRevient: price,
      devise,
      type: "ACTION",
      compte: accountId === "pea-default" ? "PEA" : "CTO",
      compteId: accountId,
      stopLoss: null,
      createdAt: OPENED_AT,
    })),
    quotes: Object.fromEntries(
      securities.map(({ ticker, devise, price }) => [
        ticker,
        {
          ticker,
          prix: price * 1.3,
          devise,
          variation: 1,
          variationPct: 0.5,
          marketState: "CLOSED",
          timestamp: new Date(FIRST_DAY + YEARS * 365 * DAY_MS).toISOString(),
        },
      ]),
    ),
  };
}

function makeEntry(
  { ticker, accountId, devise, price }: Security,
  day: number,
  index: number,
  random: () => number,
): JournalEntry {
  // Every entry takes six draws whatever its kind: one for the security, four in this function's
  // body and one in `identify`. A draw added or left out shifts all figures after it.
  const kind = random();
  const isTypedByHand = random() < 0.3;
  // Both branches draw once, either for the id or for the time of day. The index at the end keeps
  // ids distinct, as the map in makeHousehold needs.
  const identify = (type: string) => ({
    // Entries made by hand share one time of day, so that only their ids order them.
    id: isTypedByHand
      ? `manual:${type}:${Math.floor(random() * 1e12).toString(16)}-${index}`
      : `broker:${type}:${accountId}:${100_000_000 + index}`,
    date: new Date(day + (isTypedByHand ? 10 : 8 + random() * 9) * 3_600_000).toISOString(),
    accountId,
    source: isTypedByHand ? ("manual" as const) : ("broker_import" as const),
  });
  const fxRate = FX_RATES[devise] as number;
  const quantity = 1 + Math.floor(random() * 20);
  // The trade price varies between 0.8 and 1.3 times the security's price. Ten shares at 100 USD
  // with a factor of 1 give 10 * 100 * 0.92 = 920 EUR, and `priceLocal` is worked back from that
  // to 100.
  const amountEur = quantity * price * fxRate * (0.8 + random() * 0.5);
  const trade = {
    ticker,
    quantity,
    priceLocal: amountEur / fxRate / quantity,
    deviseInstrument: devise,
    fxRate,
    feeEur: 1.99,
    instrumentName: `Company ${ticker}`,
    instrumentType: "Stock",
  };

  // The thresholds share out the kinds: 50 % purchases, 20 % sales, 15 % dividends, 0.2 % splits,
  // and deposits for the remaining 14.8 %. Money that leaves the account is negative, so only
  // purchases turn the sign.
  if (kind < 0.5) return { ...identify("buy"), type: "BUY", ...trade, amountEur: -amountEur };
  if (kind < 0.7) return { ...identify("sell"), type: "SELL", ...trade, amountEur };
  if (kind < 0.85) {
    const dividend = { ticker, amountLocal: 12, deviseInstrument: devise, fxRate };
    return { ...identify("dividend"), type: "DIVIDEND", ...dividend, amountEur: 12 * fxRate };
  }
  if (kind < 0.852) {
    return { ...identify("split"), type: "SPLIT", ticker, ratio: { from: 1, to: 2 } };
  }
  return { ...identify("cash_deposit"), type: "CASH_DEPOSIT", amountEur: 500 };
}
