/** Codes that brokers and terminals write after a colon, to the suffix of the finance data service. */
const SUFFIX_BY_CODE: Readonly<Record<string, string>> = {
  ...codes("", "US UN UW UQ UR UA UP XNAS XNYS XASE ARCX"),
  ...codes(".PA", "FP XPAR"),
  ...codes(".AS", "NA XAMS"),
  ...codes(".BR", "BB XBRU"),
  ...codes(".LS", "PL XLIS"),
  ...codes(".MI", "IM XMIL"),
  ...codes(".MC", "SM XMAD XMCE"),
  ...codes(".DE", "GR GY XETR"),
  ...codes(".F", "GF XFRA"),
  ...codes(".L", "LN XLON"),
  ...codes(".SW", "SW SE XSWX XVTX"),
  ...codes(".VI", "AV XWBO"),
  ...codes(".ST", "SS XSTO XOME"),
  ...codes(".HE", "FH XHEL"),
  ...codes(".CO", "DC XCSE"),
  ...codes(".OL", "NO XOSL"),
  ...codes(".TO", "CN CT XTSE"),
  ...codes(".V", "CV XTSX"),
  ...codes(".AX", "AU AT XASX"),
  ...codes(".HK", "HK XHKG"),
  ...codes(".SS", "CG XSHG XSSC"),
  ...codes(".SZ", "CS XSHE XSEC"),
  ...codes(".T", "JP JT XTKS"),
  ...codes(".SI", "SP XSES"),
};

/**
 * Must stay a function declaration: the table above calls it while the module loads, which works
 * only because declarations are hoisted.
 */
function codes(suffix: string, names: string): Record<string, string> {
  return Object.fromEntries(names.split(" ").map((name) => [name, suffix]));
}

/**
 * Gives null for a code that the table doesn't have.
 */
export function symbolOnMarket(ticker: string, code: string): string | null {
  const market = code.toUpperCase();
  const suffix = Object.hasOwn(SUFFIX_BY_CODE, market) ? SUFFIX_BY_CODE[market] : undefined;
  // Compares with `undefined` because the suffix of American markets is an empty string, which is
  // a valid result: `brk-b` with `US` gives `BRK-B`.
  if (suffix === undefined) return null;
  // Hong Kong numbers have at least four digits, so `700` becomes `0700.HK`.
  const name = suffix === ".HK" ? ticker.padStart(4, "0") : ticker.toUpperCase();
  return name + suffix;
}
