/** The markets of each ticker suffix, by the codes that stand behind the colon of a symbol. */
const MICS: Readonly<Record<string, string>> = {
  "": "xnas xnys arcx bats xase",
  ".TO": "xtse",
  ".V": "xtsx",
  ".CO": "xcse",
  ".PA": "xpar",
  ".AS": "xams",
  ".BR": "xbru",
  ".LS": "xlis",
  ".MI": "xmil",
  ".F": "xfra",
  ".DE": "xetra xetr",
  ".OL": "xosl",
  ".ST": "xsto",
  ".HE": "xhel",
  ".MC": "xmad",
  ".SW": "xswx xvtx",
  ".L": "xlon",
  ".AX": "xasx",
  ".HK": "xhkg",
  ".SS": "xshg xssc",
  ".SZ": "xshe xszc xsec",
  ".T": "xtks xjpx",
  ".SI": "xses",
  ".KL": "xkls",
  ".KS": "xkrx",
  ".JO": "xjse",
  ".TA": "xtae",
};

const SAXO_MIC_SUFFIXES = new Map(
  Object.entries(MICS).flatMap(([suffix, mics]) => mics.split(" ").map((mic) => [mic, suffix])),
);

export interface MappedSymbol {
  ticker: string;
  isKnownMarket: boolean;
}

/** "AIR:xpar" is AIR.PA for the market data. */
export function mapSaxoSymbol(symbol: string): MappedSymbol {
  const [code = "", ...market] = symbol.split(":");
  const mic = market.join(":").toLowerCase();
  const suffix = SAXO_MIC_SUFFIXES.get(mic);
  if (suffix === undefined) return { ticker: code, isKnownMarket: false };
  const isNumbered = mic === "xhkg" && /^\d+$/.test(code);
  const listed = isNumbered ? code.replace(/^0+(?=\d)/, "").padStart(4, "0") : code;
  return { ticker: listed + suffix, isKnownMarket: true };
}
