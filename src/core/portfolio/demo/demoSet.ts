/*
 * Builds a made-up portfolio as constants worked out once, when the module loads. The rows of
 * LINES become positions, and trade() looks those positions up to fill in the journal, so the
 * order of declarations matters. Cash, quantities and quotes are typed by hand beside the journal
 * and nothing recomputes them: a change to one trade has to be carried over to the others. The ids
 * in ACCOUNT_IDS tie accounts, positions and journal entries together. Quotes are handed out by a
 * function, which gives its caller fresh outer objects.
 */
import type { Account, CashByEnvelope, Envelope } from "../../accounts/records";
import { CTO_DEFAULT_ACCOUNT_ID, PEA_DEFAULT_ACCOUNT_ID } from "../../accounts/records";
import type { CashEntry, DividendEntry, TradeEntry, Transaction } from "../../journal/records";
import type { Quote } from "../../market/records";
import { FX_SNAPSHOT } from "../../reference/currencies";
import type { Liability, WealthItem } from "../../wealth/records";
import type { InstrumentType, Position } from "../records";

/**
 * Both accounts are opened before the first deposit of the journal, which is dated 30 October
 * 2025.
 */
const OPENED_AT = "2025-01-15T00:00:00.000Z";

/**
 * What the journal leaves in each account. PEA: 7000 paid in, less 1760 + 1740 + 1800 of
 * purchases, plus a dividend of 23.70, makes 1723.70. CTO: 6000, less 5479.10 of purchases, plus a
 * sale of 846 and a net dividend of 0.48, makes 1367.38.
 */
export const DEMO_CASH: CashByEnvelope = { PEA: 1723.7, CTO: 1367.38 };
/**
 * In euros. deposit() turns these same amounts into the first journal entries, so contributions
 * and journal can't drift apart.
 */
export const DEMO_CONTRIBUTIONS: CashByEnvelope = { PEA: 7000, CTO: 6000 };

/**
 * Typed by Envelope, so that an envelope without an account id doesn't compile. Accounts,
 * positions and journal entries all take their id from here.
 */
const ACCOUNT_IDS: Record<Envelope, string> = {
  PEA: PEA_DEFAULT_ACCOUNT_ID,
  CTO: CTO_DEFAULT_ACCOUNT_ID,
};

/** Without their labels, which follow the interface language. */
export const DEMO_ACCOUNTS: Omit<Account, "label">[] = (["PEA", "CTO"] as const).map(
  (envelope) => ({
    id: ACCOUNT_IDS[envelope],
    type: envelope === "PEA" ? "pea" : "cto",
    currency: "EUR",
    liquidites: DEMO_CASH[envelope],
    apportsNets: DEMO_CONTRIBUTIONS[envelope],
    createdAt: OPENED_AT,
    ownerId: "moi",
  }),
);

/**
 * One row of LINES. The order has to match the destructuring in DEMO_POSITIONS: several neighbours
 * are plain strings, so two that are swapped would still compile. The unit cost and the stop-loss
 * are in the currency of the row, not in euros.
 */
type LineRow = [
  ticker: string,
  name: string,
  envelope: Envelope,
  type: InstrumentType,
  exchange: string,
  currency: string,
  quantity: number,
  unitCost: number,
  stopLoss: number | null,
  sector: string,
  notes: string,
];

/**
 * Quantities are what the journal leaves: for CCJ, 30 + 10 bought less 15 sold makes 25. The unit
 * cost of NVDA is the weighted mean of its two purchases, (5 × 80 + 10 × 95) / 15 = 90.
 */
const LINES: LineRow[] = [
  [
    "DCAM.PA",
    "Amundi MSCI World UCITS ETF",
    "PEA",
    "ETF",
    "EURONEXT",
    "EUR",
    80,
    22,
    null,
    "etf_diversifie",
    "Le socle diversifié du PEA : une seule ligne pour les actions du monde entier.",
  ],
  [
    "TTE.PA",
    "TotalEnergies",
    "PEA",
    "ACTION",
    "EURONEXT",
    "EUR",
    30,
    58,
    50,
    "energie",
    "Une valeur de rendement, avec un stop-loss posé sous le prix de revient.",
  ],
  [
    "ASML.AS",
    "ASML Holding",
    "PEA",
    "ACTION",
    "EURONEXT",
    "EUR",
    3,
    600,
    null,
    "tech_memoire",
    "Une valeur de croissance européenne, éligible au PEA.",
  ],
  [
    "NVDA",
    "NVIDIA Corporation",
    "CTO",
    "ACTION",
    "NASDAQ",
    "USD",
    15,
    90,
    null,
    "tech_memoire",
    "Achetée en deux fois : le prix de revient est une moyenne pondérée.",
  ],
  [
    "NEM",
    "Newmont Corporation",
    "CTO",
    "ACTION",
    "NYSE",
    "USD",
    30,
    38,
    null,
    "or",
    "Une exposition à l'or par une société minière.",
  ],
  [
    "CCJ",
    "Cameco Corporation",
    "CTO",
    "ACTION",
    "NYSE",
    "USD",
    25,
    45,
    38,
    "uranium",
    "Une partie a été vendue : la plus-value réalisée figure dans le journal.",
  ],
  [
    "CDE",
    "Coeur Mining",
    "CTO",
    "ACTION",
    "NYSE",
    "USD",
    100,
    8,
    null,
    "argent",
    "Une petite société minière, plus risquée, actuellement en perte.",
  ],
  [
    "MRNA",
    "Moderna",
    "CTO",
    "ACTION",
    "NASDAQ",
    "USD",
    8,
    110,
    70,
    "sante",
    "En perte et proche de son stop-loss : l'alerte se voit dans le tableau.",
  ],
];

/**
 * Gives the rows the field names of a stored position. It must stand above DEMO_TRANSACTIONS,
 * whose trades search it while the module loads. The shared purchase date is the day of the first
 * trades.
 */
export const DEMO_POSITIONS: Position[] = LINES.map(
  ([
    ticker,
    nom,
    compte,
    type,
    bourse,
    devise,
    quantite,
    prixRevient,
    stopLoss,
    secteur,
    notes,
  ]) => ({
    ticker,
    nom,
    quantite,
    prixRevient,
    stopLoss,
    devise,
    type,
    compte,
    bourse,
    secteur,
    compteId: ACCOUNT_IDS[compte],
    dateAchat: "2025-11-01",
    notes,
  }),
);

/**
 * Fixed ids, the same at every load. The rank tells apart entries of one subject and kind: the
 * second purchase of NVDA is demo-tx-nvda-buy-02. Two entries with the same subject, kind and rank
 * would share an id.
 */
function entryId(subject: string, kind: string, rank: number): string {
  // Drops the exchange suffix, so TTE.PA gives tte; an envelope or a ticker without a dot is kept
  // whole.
  const name = subject.split(".")[0]?.toLowerCase();
  return `demo-tx-${name}-${kind}-${String(rank).padStart(2, "0")}`;
}

/**
 * The whole contribution arrives in one payment, two days before the first purchases, so the cash
 * is there when they are made.
 */
function deposit(envelope: Envelope): CashEntry {
  return {
    id: entryId(envelope, "deposit", 1),
    type: "CASH_DEPOSIT",
    date: "2025-10-30T09:00:00.000Z",
    accountId: ACCOUNT_IDS[envelope],
    source: "demo",
    amountEur: DEMO_CONTRIBUTIONS[envelope],
    notes: `Versement initial ${envelope} (démo)`,
  };
}

/**
 * Price is in the currency of the security, and fxRate is the number of euros for one unit of that
 * currency, 1 for a line in euros. Without a kind and a rank, it is a first purchase.
 */
interface Trade {
  day: string;
  ticker: string;
  quantity: number;
  price: number;
  fxRate: number;
  kind?: "buy" | "sell";
  rank?: number;
}

/**
 * Takes account, currency, name and type from the position with the same ticker, so a trade can't
 * contradict its line on these.
 */
function trade({
  day,
  ticker,
  quantity,
  price,
  fxRate,
  kind = "buy",
  rank = 1,
}: Trade): TradeEntry {
  const line = DEMO_POSITIONS.find((position) => position.ticker === ticker);
  // Thrown while the module loads: a mistyped ticker stops the import at once instead of leaving a
  // journal entry without a line.
  if (!line) throw new Error(`No demonstration line for ${ticker}`);
  // Decides the sign of the amount: a purchase takes cash out, a sale brings it in. Five NVDA at
  // 80 with a rate of 0.92 give -368; fifteen CCJ sold at 60 with 0.94 give +846.
  const isSale = kind === "sell";
  return {
    id: entryId(ticker, kind, rank),
    type: isSale ? "SELL" : "BUY",
    date: `${day}T10:00:00.000Z`,
    accountId: ACCOUNT_IDS[line.compte],
    source: "demo",
    ticker,
    quantity,
    priceLocal: price,
    deviseInstrument: line.devise,
    fxRate,
    amountEur: (isSale ? 1 : -1) * quantity * price * fxRate,
    instrumentName: line.nom,
    instrumentType: line.type === "ETF" ? "Etf" : "Stock",
    tradeOrderType: isSale ? "Limit" : "Market",
  };
}

/**
 * The gross dividend in euros: 15 shares × 0.04 USD = 0.60 USD, at 0.94, makes 0.564.
 */
const NVDA_DIVIDEND_EUR = 0.6 * 0.94;

/**
 * Amounts follow from the shares held on the day: 30 TTE.PA × 0.79 = 23.70. For NVDA the gross is
 * split into 85 % received, about 0.479, and 15 % withheld, about 0.085; amountEur is the net
 * part, the one that reaches the cash.
 */
const DIVIDENDS: DividendEntry[] = [
  {
    id: entryId("NVDA", "dividend", 1),
    type: "DIVIDEND",
    date: "2025-12-15T10:00:00.000Z",
    accountId: CTO_DEFAULT_ACCOUNT_ID,
    source: "demo",
    ticker: "NVDA",
    amountPerShareLocal: 0.04,
    amountLocal: 0.6,
    deviseInstrument: "USD",
    fxRate: 0.94,
    amountEur: NVDA_DIVIDEND_EUR * 0.85,
    withholdingTaxEur: NVDA_DIVIDEND_EUR * 0.15,
    instrumentName: "NVIDIA Corporation",
    instrumentType: "Stock",
  },
  {
    id: entryId("TTE.PA", "dividend", 1),
    type: "DIVIDEND",
    date: "2025-12-19T10:00:00.000Z",
    accountId: PEA_DEFAULT_ACCOUNT_ID,
    source: "demo",
    ticker: "TTE.PA",
    amountPerShareLocal: 0.79,
    amountLocal: 23.7,
    deviseInstrument: "EUR",
    fxRate: 1,
    amountEur: 23.7,
    instrumentName: "TotalEnergies",
    instrumentType: "Stock",
  },
];

/**
 * Has to stay after the deposits and agree with the purchase date written in DEMO_POSITIONS.
 */
const FIRST_DAY = "2025-11-01";

/**
 * In order of date, deposits first and dividends last. Rank 2 marks the second purchases of CCJ
 * and NVDA; the sale of CCJ needs no rank, since its kind already sets its id apart.
 */
export const DEMO_TRANSACTIONS: Transaction[] = [
  deposit("PEA"),
  deposit("CTO"),
  trade({ day: FIRST_DAY, ticker: "DCAM.PA", quantity: 80, price: 22, fxRate: 1 }),
  trade({ day: FIRST_DAY, ticker: "TTE.PA", quantity: 30, price: 58, fxRate: 1 }),
  trade({ day: FIRST_DAY, ticker: "ASML.AS", quantity: 3, price: 600, fxRate: 1 }),
  trade({ day: FIRST_DAY, ticker: "NVDA", quantity: 5, price: 80, fxRate: 0.92 }),
  trade({ day: FIRST_DAY, ticker: "CCJ", quantity: 30, price: 43, fxRate: 0.92 }),
  trade({ day: FIRST_DAY, ticker: "MRNA", quantity: 8, price: 110, fxRate: 0.92 }),
  trade({ day: FIRST_DAY, ticker: "NEM", quantity: 30, price: 38, fxRate: 0.92 }),
  trade({ day: FIRST_DAY, ticker: "CDE", quantity: 100, price: 8, fxRate: 0.92 }),
  trade({ day: "2025-11-15", ticker: "CCJ", quantity: 10, price: 48, fxRate: 0.93, rank: 2 }),
  trade({ day: "2025-11-20", ticker: "NVDA", quantity: 10, price: 95, fxRate: 0.93, rank: 2 }),
  trade({ day: "2025-12-10", ticker: "CCJ", quantity: 15, price: 60, fxRate: 0.94, kind: "sell" }),
  ...DIVIDENDS,
];

/**
 * One row for each ticker of LINES, with the same currency. Unlike trade(), nothing here fails
 * when a ticker has no row. MRNA at 74 lies below its cost of 110 and just above its stop-loss of
 * 70, as its note says.
 */
const QUOTES: [ticker: string, price: number, currency: string, changePct: number][] = [
  ["DCAM.PA", 24.5, "EUR", 0.8],
  ["TTE.PA", 62, "EUR", -0.5],
  ["ASML.AS", 700, "EUR", 1.2],
  ["NVDA", 128, "USD", 2.1],
  ["NEM", 43, "USD", 0.3],
  ["CCJ", 52, "USD", -1.1],
  ["CDE", 7.1, "USD", -2.4],
  ["MRNA", 74, "USD", 1.5],
];

/**
 * Keyed by ticker. The change in money is derived from the percentage: 128 × 2.1 / 100 = 2.688 for
 * NVDA. Rounding to four decimals cuts off the noise of floating-point arithmetic.
 */
const DEMO_QUOTES: Record<string, Quote> = Object.fromEntries(
  QUOTES.map(([ticker, prix, devise, variationPct]) => [
    ticker,
    {
      ticker,
      prix,
      devise,
      variationPct,
      variation: Number(((prix * variationPct) / 100).toFixed(4)),
      marketState: "CLOSED",
      timestamp: "2025-12-20T16:30:00.000Z",
    },
  ]),
);

/** Its rates are as made up as its prices, and don't pass for a lack of any. */
export function demoQuotes() {
  // The spreads keep a caller that adds or replaces a ticker from altering the module's own table.
  // They are shallow: the quote objects themselves are shared.
  return { quotes: { ...DEMO_QUOTES }, fxRates: { ...FX_SNAPSHOT, builtIn: "" } };
}

/** Labels are keys of `demoMode.items`. */
export const DEMO_WEALTH_ITEMS: Omit<WealthItem, "id" | "createdAt" | "updatedAt">[] = [
  { label: "home", category: "real_estate", value: 285_000, devise: "EUR" },
  { label: "savings", category: "savings", value: 12_400, devise: "EUR" },
  { label: "checking", category: "checking", value: 2_850, devise: "EUR" },
];

/**
 * The day of the month repeats the day in startDate, and 240 months from there run until 2041. The
 * id and createdAt are left to whoever adds the loan.
 */
export const DEMO_LIABILITIES: Omit<Liability, "id" | "createdAt">[] = [
  {
    label: "mortgage",
    type: "mortgage",
    principal: 190_000,
    annualRatePct: 1.65,
    termMonths: 240,
    startDate: "2021-09-05T00:00:00.000Z",
    dayOfMonth: 5,
    devise: "EUR",
    insuranceMonthly: 28,
  },
];
