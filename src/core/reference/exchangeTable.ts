/** What the chip beside an instrument shows of its market. */
export interface ExchangeRow {
  /** ISO 3166-1 alpha-2 */
  countryCode: string;
  /**
   * Worked out from countryCode by flagOf, so no row of the table writes a flag and the two can't
   * disagree.
   */
  flag: string;
  /**
   * A short label rather than strictly a city: the American rows have "Nasdaq" or "OTC US" here.
   */
  city: string;
  /**
   * Tells apart what shares a suffix: the code "TYO" shows "Tokyo Stock Exchange", while a ticker
   * in ".T" shows the first row's "Tokyo Stock Exchange (TSE)".
   */
  fullName: string;
}

/** The coarser vocabulary of a line's `bourse`, in the order in which the forms offer it. */
export const TX_EXCHANGES = [
  "EURONEXT",
  "NASDAQ",
  "NYSE",
  "TSX",
  "TSXV",
  "ASX",
  "HKEX",
  "LSE",
] as const;
/**
 * Follows from the list above, which needs its "as const" for this: without it the type would
 * widen to string and a misspelt group in the table would still compile.
 */
export type ExchangeGroup = (typeof TX_EXCHANGES)[number];

/**
 * One row of the table, found by three separate keys: serviceCode, suffix or one of marketCodes.
 * The lookups in exchanges.ts leave out an empty serviceCode or suffix, so a row may lack either.
 * A repeated suffix is settled by the order of the rows, but a market code written in two rows
 * would go to the later one.
 */
export interface Exchange {
  /** What the finance data service calls it; empty when it gives none. */
  serviceCode: string;
  /** With its dot; empty for tickers that have none. */
  suffix: string;
  /**
   * What a ticker of this suffix is taken to trade in. It belongs to the exchange and not to the
   * country: ".L" and ".IL" are both of GB, yet the first has GBP and the second USD.
   */
  currency: string;
  /**
   * Null where none of TX_EXCHANGES fits. The exchange is still known then: "7203.T" gives no
   * group, but its currency is JPY and its country JP.
   */
  group: ExchangeGroup | null;
  /** What brokers and terminals write for it, after a colon or in a column of its own. */
  marketCodes: readonly string[];
  /**
   * The only part that resolveExchange hands on; the keys, the currency and the group stay out of
   * its answer.
   */
  shown: ExchangeRow;
}

/**
 * A flag is a pair of regional indicator symbols, one for each letter of the country code. "FR"
 * gives the distances 5 and 17 from "A", hence U+1F1EB and U+1F1F7, which are drawn together as
 * the French flag. The code must be in capitals: a small "f" would be 37 away and land outside the
 * 26 symbols.
 */
function flagOf(countryCode: string): string {
  // The symbol for "A"; those for the other letters follow it in the order of the alphabet.
  const firstSymbol = 0x1f1e6;
  const letters = [...countryCode].map((letter) => letter.charCodeAt(0) - "A".charCodeAt(0));
  // These values lie above 0xFFFF, so String.fromCharCode would cut them off and give other
  // characters.
  return String.fromCodePoint(...letters.map((letter) => firstSymbol + letter));
}

/**
 * Keeps a row of the table short: country and currency come as one pair, which rows can share, and
 * the market codes as one string with blanks between them. "FP XPAR XBPS" becomes three codes that
 * all lead to Paris. Codes and suffixes must be in capitals, because the lookups put what they are
 * asked for in capitals and compare exactly.
 */
function at(
  serviceCode: string,
  suffix: string,
  [countryCode, currency]: readonly [countryCode: string, currency: string],
  group: ExchangeGroup | null,
  marketCodes: string,
  city: string,
  fullName: string,
): Exchange {
  // Splitting an empty string gives one empty code, not none. Without the filter below, each row
  // that has no market codes would be entered under "", and a blank market would find an exchange.
  return {
    serviceCode,
    suffix,
    currency,
    group,
    marketCodes: marketCodes.split(" ").filter(Boolean),
    shown: { countryCode, flag: flagOf(countryCode), city, fullName },
  };
}

/**
 * These pairs serve the countries that have several rows. "as const" keeps each a tuple of two; as
 * a plain string[] it wouldn't fit the parameter of at().
 */
const AUSTRALIA = ["AU", "AUD"] as const;
/**
 * For London's main market alone: the order book in ".IL" writes out its own pair, as it trades in
 * USD.
 */
const BRITAIN = ["GB", "GBP"] as const;
const CANADA = ["CA", "CAD"] as const;
const CHINA = ["CN", "CNY"] as const;
const GERMANY = ["DE", "EUR"] as const;
const INDIA = ["IN", "INR"] as const;
const JAPAN = ["JP", "JPY"] as const;
const KOREA = ["KR", "KRW"] as const;
const SPAIN = ["ES", "EUR"] as const;
const TAIWAN = ["TW", "TWD"] as const;
const USA = ["US", "USD"] as const;

/**
 * Stands for a ticker without a suffix, and through the table for ".US" too. Such a ticker doesn't
 * tell Nasdaq from NYSE, so "AAPL" counts as NYSE in its group while the name shown mentions both.
 */
export const US_DEFAULT = at("", ".US", USA, "NYSE", "", "US", "NYSE / Nasdaq (États-Unis)");

/**
 * Every exchange that we know, on one line. Where several share a suffix, the first one stands for
 * it. All European exchanges are of one group, EURONEXT: a PEA accepts them alike.
 */
export const EXCHANGES: readonly Exchange[] = [
  US_DEFAULT,
  at("NMS", "", USA, "NASDAQ", "UW", "Nasdaq", "NASDAQ Global Select Market"),
  at("NGM", "", USA, "NASDAQ", "UQ", "Nasdaq", "NASDAQ Global Market"),
  at("NCM", "", USA, "NASDAQ", "UR", "Nasdaq", "NASDAQ Capital Market"),
  at("NAS", "", USA, "NASDAQ", "XNAS", "Nasdaq", "NASDAQ"),
  at("NYQ", "", USA, "NYSE", "US UN XNYS", "NYSE", "New York Stock Exchange"),
  at("ASE", "", USA, "NYSE", "UA XASE", "NYSE American", "NYSE American (ex-AMEX)"),
  at("PCX", "", USA, "NYSE", "UP ARCX", "NYSE Arca", "NYSE Arca"),
  at("BATS", "", USA, null, "BATS", "BATS US", "BATS Exchange"),
  at("PNK", "", USA, null, "", "OTC US", "OTC Pink (Pink Sheets)"),
  at("OQB", "", USA, null, "", "OTC US", "OTC Bulletin Board"),
  at("OEM", "", USA, null, "", "OTC US", "OTC Emerging Markets"),
  at("OOTC_NI", "", USA, null, "", "OTC US", "OTC Markets"),
  at("TOR", ".TO", CANADA, "TSX", "CN CT XTSE", "Toronto", "Toronto Stock Exchange (TSX)"),
  at("VAN", ".V", CANADA, "TSXV", "CV XTSX", "TSX-V", "TSX Venture Exchange"),
  at("CNQ", ".CN", CANADA, "TSXV", "", "CSE", "Canadian Securities Exchange"),
  at("NEO", ".NE", CANADA, null, "", "Cboe Canada", "Cboe Canada (ex-NEO)"),
  at("PAR", ".PA", ["FR", "EUR"], "EURONEXT", "FP XPAR XBPS", "Paris", "Euronext Paris"),
  at("AMS", ".AS", ["NL", "EUR"], "EURONEXT", "NA XAMS", "Amsterdam", "Euronext Amsterdam"),
  at("BRU", ".BR", ["BE", "EUR"], "EURONEXT", "BB XBRU", "Bruxelles", "Euronext Brussels"),
  at("LIS", ".LS", ["PT", "EUR"], "EURONEXT", "PL XLIS", "Lisbonne", "Euronext Lisbon"),
  at(
    "MIL",
    ".MI",
    ["IT", "EUR"],
    "EURONEXT",
    "IM XMIL",
    "Milan",
    "Borsa Italiana (Euronext Milan)",
  ),
  at("MCE", ".MC", SPAIN, "EURONEXT", "SM XMAD XMCE", "Madrid", "Bolsa de Madrid"),
  at("", ".MA", SPAIN, "EURONEXT", "", "Madrid", "Bolsa de Madrid"),
  at("IST", ".IS", ["TR", "TRY"], null, "", "Istanbul", "Borsa Istanbul"),
  at("LSE", ".L", BRITAIN, "LSE", "LN XLON", "Londres", "London Stock Exchange"),
  at("IOB", ".IL", ["GB", "USD"], "LSE", "LI", "LSE IOB", "LSE International Order Book"),
  at("GER", ".DE", GERMANY, "EURONEXT", "GR GY XETR XETRA", "Xetra", "XETRA / Frankfurt"),
  at("FRA", ".F", GERMANY, "EURONEXT", "GF XFRA", "Francfort", "Frankfurt Stock Exchange"),
  at("HAM", ".HA", GERMANY, "EURONEXT", "", "Hambourg", "Hamburg Stock Exchange"),
  at("", ".HM", GERMANY, "EURONEXT", "GH", "Hambourg", "Hamburg Stock Exchange"),
  at("BER", ".BE", GERMANY, "EURONEXT", "GB", "Berlin", "Berlin Stock Exchange"),
  at("MUN", ".MU", GERMANY, "EURONEXT", "GM", "Munich", "Munich Stock Exchange"),
  at("", ".DU", GERMANY, "EURONEXT", "GD", "Düsseldorf", "Düsseldorf Stock Exchange"),
  at("", ".SG", GERMANY, "EURONEXT", "GS", "Stuttgart", "Stuttgart Stock Exchange"),
  at("EBS", ".SW", ["CH", "CHF"], null, "SW SE XSWX XVTX", "SIX Suisse", "SIX Swiss Exchange"),
  at("VIE", ".VI", ["AT", "EUR"], "EURONEXT", "AV XWBO", "Vienne", "Wiener Börse"),
  at("STO", ".ST", ["SE", "SEK"], "EURONEXT", "SS XSTO XOME", "Stockholm", "Nasdaq Stockholm"),
  at("HEL", ".HE", ["FI", "EUR"], "EURONEXT", "FH XHEL", "Helsinki", "Nasdaq Helsinki"),
  at("CPH", ".CO", ["DK", "DKK"], "EURONEXT", "DC XCSE", "Copenhague", "Nasdaq Copenhagen"),
  at("OSL", ".OL", ["NO", "NOK"], "EURONEXT", "NO XOSL", "Oslo", "Oslo Børs"),
  at("ICE", ".IC", ["IS", "ISK"], "EURONEXT", "", "Reykjavík", "Nasdaq Iceland"),
  at("", ".AT", ["GR", "EUR"], "EURONEXT", "", "Athènes", "Athens Stock Exchange"),
  at("", ".PR", ["CZ", "CZK"], "EURONEXT", "", "Prague", "Prague Stock Exchange"),
  at("", ".WA", ["PL", "PLN"], "EURONEXT", "", "Varsovie", "Warsaw Stock Exchange"),
  at("", ".BD", ["HU", "HUF"], "EURONEXT", "", "Budapest", "Budapest Stock Exchange"),
  at("", ".RO", ["RO", "RON"], "EURONEXT", "", "Bucarest", "Bucharest Stock Exchange"),
  at("", ".LJ", ["SI", "EUR"], "EURONEXT", "", "Ljubljana", "Ljubljana Stock Exchange"),
  at("", ".ZA", ["HR", "EUR"], "EURONEXT", "", "Zagreb", "Zagreb Stock Exchange"),
  at("", ".T", JAPAN, null, "JP JT XTKS XJPX", "Tokyo", "Tokyo Stock Exchange (TSE)"),
  at("JPX", ".T", JAPAN, null, "", "Tokyo", "Japan Exchange Group (TSE)"),
  at("TYO", ".T", JAPAN, null, "", "Tokyo", "Tokyo Stock Exchange"),
  at("OSA", ".T", JAPAN, null, "", "Osaka", "Osaka Securities Exchange"),
  at("HKG", ".HK", ["HK", "HKD"], "HKEX", "HK XHKG", "Hong Kong", "Hong Kong Stock Exchange"),
  at("SHH", ".SS", CHINA, null, "CG XSHG XSSC", "Shanghai", "Shanghai Stock Exchange"),
  at("SHG", ".SS", CHINA, null, "", "Shanghai", "Shanghai Stock Exchange"),
  at("SHZ", ".SZ", CHINA, null, "CS XSHE XSZC XSEC", "Shenzhen", "Shenzhen Stock Exchange"),
  at("KSC", ".KS", KOREA, null, "XKRX", "Séoul", "Korea Stock Exchange (KOSPI)"),
  at("KOE", ".KQ", KOREA, null, "", "Séoul", "KOSDAQ"),
  at("TAI", ".TW", TAIWAN, null, "", "Taipei", "Taiwan Stock Exchange"),
  at("TWO", ".TWO", TAIWAN, null, "", "Taipei", "Taipei Exchange (OTC Taiwan)"),
  at("NSI", ".NS", INDIA, null, "", "NSE Inde", "National Stock Exchange of India"),
  at("BSE", ".BO", INDIA, null, "", "BSE Bombay", "Bombay Stock Exchange"),
  at("SET", ".BK", ["TH", "THB"], null, "", "Bangkok", "Stock Exchange of Thailand"),
  at("JKT", ".JK", ["ID", "IDR"], null, "", "Jakarta", "Indonesia Stock Exchange"),
  at("KLS", ".KL", ["MY", "MYR"], null, "XKLS", "Kuala Lumpur", "Bursa Malaysia"),
  at("SES", ".SI", ["SG", "SGD"], null, "SP XSES", "Singapour", "Singapore Exchange"),
  at("ASX", ".AX", AUSTRALIA, "ASX", "AU AT XASX", "Sydney", "Australian Securities Exchange"),
  at("CXA", "", AUSTRALIA, null, "", "Cboe AU", "Cboe Australia (ex-Chi-X)"),
  at("NZE", ".NZ", ["NZ", "NZD"], null, "", "NZX", "New Zealand Exchange"),
  at("SAO", ".SA", ["BR", "BRL"], null, "", "São Paulo", "B3 (ex-Bovespa)"),
  at("MEX", ".MX", ["MX", "MXN"], null, "", "Mexico", "Bolsa Mexicana de Valores"),
  at("BUE", ".BA", ["AR", "ARS"], null, "", "Buenos Aires", "Bolsas y Mercados Argentinos"),
  at("SGO", ".SN", ["CL", "CLP"], null, "", "Santiago", "Bolsa de Comercio de Santiago"),
  at("JNB", ".JO", ["ZA", "ZAR"], null, "XJSE", "Johannesburg", "Johannesburg Stock Exchange"),
  at("TLV", ".TA", ["IL", "ILS"], null, "XTAE", "Tel Aviv", "Tel Aviv Stock Exchange"),
  at("DOH", ".QA", ["QA", "QAR"], null, "", "Doha", "Qatar Stock Exchange"),
  at("DFM", "", ["AE", "AED"], null, "", "Dubai", "Dubai Financial Market"),
];
