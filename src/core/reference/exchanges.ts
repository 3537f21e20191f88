import { isIsin, isManualTicker } from "./tickerKinds";

export interface ExchangeRow {
  /** ISO 3166-1 alpha-2 */
  countryCode: string;
  flag: string;
  city: string;
  fullName: string;
}

export interface ResolvedExchange extends ExchangeRow {
  resolvedFrom: "exchange" | "tickerSuffix";
}

function flagOf(countryCode: string): string {
  const firstSymbol = 0x1f1e6;
  const letters = [...countryCode].map((letter) => letter.charCodeAt(0) - "A".charCodeAt(0));
  return String.fromCodePoint(...letters.map((letter) => firstSymbol + letter));
}

function exchange(countryCode: string, city: string, fullName: string): ExchangeRow {
  return { countryCode, flag: flagOf(countryCode), city, fullName };
}

/** Keyed by the exchange code that the finance data service gives with a quote. */
export const EXCHANGES_BY_CODE = {
  NMS: exchange("US", "Nasdaq", "NASDAQ Global Select Market"),
  NGM: exchange("US", "Nasdaq", "NASDAQ Global Market"),
  NCM: exchange("US", "Nasdaq", "NASDAQ Capital Market"),
  NAS: exchange("US", "Nasdaq", "NASDAQ"),
  NYQ: exchange("US", "NYSE", "New York Stock Exchange"),
  ASE: exchange("US", "NYSE American", "NYSE American (ex-AMEX)"),
  PCX: exchange("US", "NYSE Arca", "NYSE Arca"),
  BATS: exchange("US", "BATS US", "BATS Exchange"),
  PNK: exchange("US", "OTC US", "OTC Pink (Pink Sheets)"),
  OQB: exchange("US", "OTC US", "OTC Bulletin Board"),
  OEM: exchange("US", "OTC US", "OTC Emerging Markets"),
  OOTC_NI: exchange("US", "OTC US", "OTC Markets"),
  TOR: exchange("CA", "Toronto", "Toronto Stock Exchange (TSX)"),
  VAN: exchange("CA", "TSX-V", "TSX Venture Exchange"),
  CNQ: exchange("CA", "CSE", "Canadian Securities Exchange"),
  NEO: exchange("CA", "Cboe Canada", "Cboe Canada (ex-NEO)"),
  PAR: exchange("FR", "Paris", "Euronext Paris"),
  AMS: exchange("NL", "Amsterdam", "Euronext Amsterdam"),
  BRU: exchange("BE", "Bruxelles", "Euronext Brussels"),
  LIS: exchange("PT", "Lisbonne", "Euronext Lisbon"),
  MIL: exchange("IT", "Milan", "Borsa Italiana (Euronext Milan)"),
  MCE: exchange("ES", "Madrid", "Bolsa de Madrid"),
  IST: exchange("TR", "Istanbul", "Borsa Istanbul"),
  LSE: exchange("GB", "Londres", "London Stock Exchange"),
  IOB: exchange("GB", "LSE IOB", "LSE International Order Book"),
  GER: exchange("DE", "Xetra", "XETRA / Frankfurt"),
  FRA: exchange("DE", "Francfort", "Frankfurt Stock Exchange"),
  HAM: exchange("DE", "Hambourg", "Hamburg Stock Exchange"),
  BER: exchange("DE", "Berlin", "Berlin Stock Exchange"),
  MUN: exchange("DE", "Munich", "Munich Stock Exchange"),
  EBS: exchange("CH", "SIX Suisse", "SIX Swiss Exchange"),
  VIE: exchange("AT", "Vienne", "Wiener Börse"),
  STO: exchange("SE", "Stockholm", "Nasdaq Stockholm"),
  HEL: exchange("FI", "Helsinki", "Nasdaq Helsinki"),
  CPH: exchange("DK", "Copenhague", "Nasdaq Copenhagen"),
  OSL: exchange("NO", "Oslo", "Oslo Børs"),
  ICE: exchange("IS", "Reykjavík", "Nasdaq Iceland"),
  JPX: exchange("JP", "Tokyo", "Japan Exchange Group (TSE)"),
  TYO: exchange("JP", "Tokyo", "Tokyo Stock Exchange"),
  OSA: exchange("JP", "Osaka", "Osaka Securities Exchange"),
  HKG: exchange("HK", "Hong Kong", "Hong Kong Stock Exchange"),
  SHH: exchange("CN", "Shanghai", "Shanghai Stock Exchange"),
  SHG: exchange("CN", "Shanghai", "Shanghai Stock Exchange"),
  SHZ: exchange("CN", "Shenzhen", "Shenzhen Stock Exchange"),
  KSC: exchange("KR", "Séoul", "Korea Stock Exchange (KOSPI)"),
  KOE: exchange("KR", "Séoul", "KOSDAQ"),
  TAI: exchange("TW", "Taipei", "Taiwan Stock Exchange"),
  TWO: exchange("TW", "Taipei", "Taipei Exchange (OTC Taiwan)"),
  NSI: exchange("IN", "NSE Inde", "National Stock Exchange of India"),
  BSE: exchange("IN", "BSE Bombay", "Bombay Stock Exchange"),
  SET: exchange("TH", "Bangkok", "Stock Exchange of Thailand"),
  JKT: exchange("ID", "Jakarta", "Indonesia Stock Exchange"),
  KLS: exchange("MY", "Kuala Lumpur", "Bursa Malaysia"),
  SES: exchange("SG", "Singapour", "Singapore Exchange"),
  ASX: exchange("AU", "Sydney", "Australian Securities Exchange"),
  CXA: exchange("AU", "Cboe AU", "Cboe Australia (ex-Chi-X)"),
  NZE: exchange("NZ", "NZX", "New Zealand Exchange"),
  SAO: exchange("BR", "São Paulo", "B3 (ex-Bovespa)"),
  MEX: exchange("MX", "Mexico", "Bolsa Mexicana de Valores"),
  BUE: exchange("AR", "Buenos Aires", "Bolsas y Mercados Argentinos"),
  SGO: exchange("CL", "Santiago", "Bolsa de Comercio de Santiago"),
  JNB: exchange("ZA", "Johannesburg", "Johannesburg Stock Exchange"),
  TLV: exchange("IL", "Tel Aviv", "Tel Aviv Stock Exchange"),
  DOH: exchange("QA", "Doha", "Qatar Stock Exchange"),
  DFM: exchange("AE", "Dubai", "Dubai Financial Market"),
} satisfies Record<string, ExchangeRow>;

/** Keyed by the ticker's suffix, without its dot. */
export const EXCHANGES_BY_SUFFIX = {
  TO: EXCHANGES_BY_CODE.TOR,
  V: EXCHANGES_BY_CODE.VAN,
  CN: EXCHANGES_BY_CODE.CNQ,
  NE: EXCHANGES_BY_CODE.NEO,
  PA: EXCHANGES_BY_CODE.PAR,
  AS: EXCHANGES_BY_CODE.AMS,
  BR: EXCHANGES_BY_CODE.BRU,
  LS: EXCHANGES_BY_CODE.LIS,
  MI: EXCHANGES_BY_CODE.MIL,
  MC: EXCHANGES_BY_CODE.MCE,
  IS: EXCHANGES_BY_CODE.IST,
  L: EXCHANGES_BY_CODE.LSE,
  IL: EXCHANGES_BY_CODE.IOB,
  DE: EXCHANGES_BY_CODE.GER,
  F: EXCHANGES_BY_CODE.FRA,
  HA: EXCHANGES_BY_CODE.HAM,
  BE: EXCHANGES_BY_CODE.BER,
  MU: EXCHANGES_BY_CODE.MUN,
  SW: EXCHANGES_BY_CODE.EBS,
  VI: EXCHANGES_BY_CODE.VIE,
  ST: EXCHANGES_BY_CODE.STO,
  HE: EXCHANGES_BY_CODE.HEL,
  CO: EXCHANGES_BY_CODE.CPH,
  OL: EXCHANGES_BY_CODE.OSL,
  IC: EXCHANGES_BY_CODE.ICE,
  T: exchange("JP", "Tokyo", "Tokyo Stock Exchange (TSE)"),
  HK: EXCHANGES_BY_CODE.HKG,
  SS: EXCHANGES_BY_CODE.SHH,
  SZ: EXCHANGES_BY_CODE.SHZ,
  KS: EXCHANGES_BY_CODE.KSC,
  KQ: EXCHANGES_BY_CODE.KOE,
  TW: EXCHANGES_BY_CODE.TAI,
  TWO: EXCHANGES_BY_CODE.TWO,
  NS: EXCHANGES_BY_CODE.NSI,
  BO: EXCHANGES_BY_CODE.BSE,
  BK: EXCHANGES_BY_CODE.SET,
  JK: EXCHANGES_BY_CODE.JKT,
  KL: EXCHANGES_BY_CODE.KLS,
  SI: EXCHANGES_BY_CODE.SES,
  AX: EXCHANGES_BY_CODE.ASX,
  NZ: EXCHANGES_BY_CODE.NZE,
  SA: EXCHANGES_BY_CODE.SAO,
  MX: EXCHANGES_BY_CODE.MEX,
  BA: EXCHANGES_BY_CODE.BUE,
  SN: EXCHANGES_BY_CODE.SGO,
  JO: EXCHANGES_BY_CODE.JNB,
  TA: EXCHANGES_BY_CODE.TLV,
  QA: EXCHANGES_BY_CODE.DOH,
} satisfies Record<string, ExchangeRow>;

export const US_DEFAULT_EXCHANGE = exchange("US", "US", "NYSE / Nasdaq (États-Unis)");

function lookUp<Row>(table: Record<string, Row>, key: string): Row | undefined {
  return Object.hasOwn(table, key) ? table[key] : undefined;
}

/** The market to show beside an instrument. */
export function resolveExchange(instrument: {
  exchange?: string | null | undefined;
  ticker?: string | null | undefined;
}): ResolvedExchange | undefined {
  const code = instrument.exchange?.trim().toUpperCase() ?? "";
  const byCode = lookUp<ExchangeRow>(EXCHANGES_BY_CODE, code);
  if (byCode) return { ...byCode, resolvedFrom: "exchange" };

  const ticker = instrument.ticker?.trim().toUpperCase() ?? "";
  const dot = ticker.lastIndexOf(".");
  const suffix = dot > 0 ? ticker.slice(dot + 1) : "";
  const bySuffix = lookUp<ExchangeRow>(EXCHANGES_BY_SUFFIX, suffix);
  if (bySuffix) return { ...bySuffix, resolvedFrom: "tickerSuffix" };

  if (/^[A-Z]{1,5}$/.test(ticker)) return { ...US_DEFAULT_EXCHANGE, resolvedFrom: "tickerSuffix" };
  return undefined;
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
export type ExchangeGroup = (typeof TX_EXCHANGES)[number];

/** All European exchanges count as one group: a PEA accepts them alike. */
const EURONEXT_SUFFIXES =
  ".PA .AS .BR .LS .MI .DE .F .MU .DU .BE .HM .HA .SG .MC .MA .VI .ST .HE .CO .OL .IC .AT .PR .WA .BD .RO .LJ .ZA".split(
    " ",
  );

const GROUP_BY_SUFFIX: Record<string, ExchangeGroup> = {
  ...Object.fromEntries(EURONEXT_SUFFIXES.map((suffix) => [suffix, "EURONEXT"] as const)),
  ".L": "LSE",
  ".IL": "LSE",
  ".US": "NYSE",
  ".TO": "TSX",
  ".V": "TSXV",
  ".CN": "TSXV",
  ".AX": "ASX",
  ".HK": "HKEX",
};

export function exchangeFromTickerSuffix(
  ticker: string | null | undefined,
): ExchangeGroup | undefined {
  const symbol = ticker?.trim().toUpperCase();
  if (!symbol || isIsin(symbol) || isManualTicker(ticker)) return undefined;
  const dot = symbol.lastIndexOf(".");
  return dot < 0 ? "NYSE" : lookUp(GROUP_BY_SUFFIX, symbol.slice(dot));
}

/** Tickers that the finance data service knows under another symbol. */
export const TICKER_ALIASES: Readonly<Record<string, string>> = {
  "AMUNDI-WORLD": "DCAM.PA",
  "AMUNDI-ASIA": "PAASI.PA",
  "VANECK-URANIUM": "NUCL.PA",
  NXE: "NXE.TO",
  DNN: "DML.TO",
  ATHA: "SASK.V",
  SYH: "SYH.V",
  STUD: "STUD.V",
  HSLV: "HSLV.TO",
  "HSLV.V": "HSLV.TO",
  "2899.HK": "601899.SS",
  "601899": "601899.SS",
};
