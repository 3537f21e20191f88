/*
 * What is bought and sold in true histories.
 */

/** What one dollar is worth in all of them. */
export const EUR_PER_USD = 0.8;

export interface Security {
  /** Without its legal form, which some brokers add. */
  name: string;
  legalForm: string;
  isin: string;
  /** As the market knows it: a bare one is listed in America. */
  symbol: string;
  place: string;
  currency: "EUR" | "USD";
  /** Where the same share is listed too. */
  elsewhere?: Listing;
  /** The company has taken another name since: some brokers go on calling it so. */
  formerly?: Listing & { name: string };
  /** What the market's search calls it, where its brokers don't. */
  foundAs?: string;
  /** As somebody types it who has found its symbol by a search. */
  isListed?: true;
}

interface Listing {
  symbol: string;
  place: string;
}

function security(
  [name, legalForm]: [name: string, legalForm: string],
  isin: string,
  symbol: string,
  place: string,
  others: Pick<Security, "elsewhere" | "formerly" | "foundAs"> = {},
): Security {
  const currency = symbol.includes(".") ? "EUR" : "USD";
  return { name, legalForm, isin, symbol, place, currency, ...others };
}

export const SECURITIES = {
  alphabetA: security(["Alphabet", "Inc."], "US02079K3059", "GOOGL", "xnas"),
  alphabetC: security(["Alphabet", "Inc."], "US02079K1079", "GOOG", "xnas"),
  total: security(["TotalEnergies", "SE"], "FR0000120271", "TTE.PA", "xpar"),
  totalInNewYork: security(["TotalEnergies", "SE"], "US89151E1091", "TTE", "xnys"),
  michelin: security(["Michelin", "SCA"], "FR001400AJ45", "ML.PA", "xpar"),
  moneyLion: security(["MoneyLion", "Inc."], "US60938K3041", "ML", "xnys"),
  airLiquide: security(["Air Liquide", "SA"], "FR0000120073", "AI.PA", "xpar"),
  c3: security(["C3.ai", "Inc."], "US12468P1049", "AI", "xnys"),
  bnp: security(["BNP Paribas", "SA"], "FR0000131104", "BNP.PA", "xpar"),
  fundOfBnp: security(["BNP Paribas Easy S&P 500", ""], "FR0011550185", "ESE.PA", "xpar"),
  worldAcc: security(["Vanguard FTSE All-World Acc", ""], "IE00BK5BQT80", "VWCE.DE", "xetr"),
  worldDist: security(["Vanguard FTSE All-World", ""], "IE00B3RBWM25", "VWRL.AS", "xams"),
  airbus: security(["Airbus", "SE"], "NL0000235190", "AIR.PA", "xpar", {
    elsewhere: { symbol: "AIR.DE", place: "xetr" },
  }),
  essilor: security(["EssilorLuxottica", "SA"], "FR0000121667", "EL.PA", "xpar"),
  esteeLauder: security(["Estee Lauder", "Companies Inc."], "US5184391044", "EL", "xnys", {
    foundAs: "The Estée Lauder Companies Inc.",
  }),
  tsmc: security(["TSMC (ADR)", ""], "US8740391003", "TSM", "xnys", {
    foundAs: "Taiwan Semiconductor Manufacturing Company Limited",
  }),
  world: security(["Core MSCI World USD (Acc)", ""], "IE00B4L5Y983", "IWDA.AS", "xams", {
    elsewhere: { symbol: "EUNL.DE", place: "xetr" },
    foundAs: "iShares Core MSCI World UCITS ETF USD (Acc)",
  }),
  engie: security(["Engie", "SA"], "FR0010208488", "ENGI.PA", "xpar", {
    formerly: { symbol: "GSZ.PA", place: "xpar", name: "GDF Suez" },
  }),
  bitcoin: security(["Bitcoin", ""], "XF000BTC0017", "BTC-USD", ""),
  peugeot: security(["Peugeot", "SA"], "FR0000121501", "UG.PA", "xpar"),
  stellantis: security(["Stellantis", "NV"], "NL00150001Q9", "STLAP.PA", "xpar"),
  vmware: security(["VMware", "Inc."], "US9285634021", "VMW", "xnys"),
  broadcom: security(["Broadcom", "Inc."], "US11135F1012", "AVGO", "xnas"),
  atosBefore: security(["Atos", "SE"], "FR0000051732", "ATO.PA", "xpar"),
  atos: security(["Atos", "SE"], "FR001400X2S4", "ATO.PA", "xpar"),
};

/** What shares become when their company is merged, or gets another ISIN. */
export const SUCCESSORS: ReadonlyMap<Security, Security> = new Map([
  [SECURITIES.peugeot, SECURITIES.stellantis],
  [SECURITIES.vmware, SECURITIES.broadcom],
  [SECURITIES.atosBefore, SECURITIES.atos],
]);

export const isCrypto = ({ isin }: Pick<Security, "isin">) => isin.startsWith("XF000");

/** Those of one group are easily taken for one another. */
export const LOOKALIKES: readonly (readonly Security[])[] = [
  [SECURITIES.alphabetA, SECURITIES.alphabetC],
  [SECURITIES.total, SECURITIES.totalInNewYork],
  [SECURITIES.michelin, SECURITIES.moneyLion],
  [SECURITIES.airLiquide, SECURITIES.c3, SECURITIES.airbus],
  [SECURITIES.bnp, SECURITIES.fundOfBnp],
  [SECURITIES.worldAcc, SECURITIES.worldDist],
];

/** With those that people call otherwise than their brokers do. */
export const OF_MANY_NAMES: readonly (readonly Security[])[] = [
  ...LOOKALIKES,
  [SECURITIES.essilor, SECURITIES.esteeLauder],
  [SECURITIES.tsmc, SECURITIES.world],
  [SECURITIES.engie, SECURITIES.world],
];
