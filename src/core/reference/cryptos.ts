import { i18n } from "../../i18n/i18n";
import { CURRENCY_CODES } from "./currencies";
import { findBySynonym, type SearchResult } from "./localSearch";
import type { SecurityName } from "./securities";

export const CRYPTO_SECTOR_ID = "crypto";

interface CryptoAsset {
  ticker: string;
  key: string;
  name: string;
  emoji: string;
  synonyms: readonly string[];
}

/** The assets that the search finds without asking anybody. */
const CRYPTO_MAJORS: readonly CryptoAsset[] = [
  asset("btc", "Bitcoin", "₿", ["btc", "bitcoin", "xbt"]),
  asset("eth", "Ethereum", "Ξ", ["eth", "ethereum", "ether"]),
  asset("sol", "Solana", "◎", ["sol", "solana"]),
  asset("xrp", "XRP", "💠", ["xrp", "ripple"]),
  asset("bnb", "BNB", "💠", ["bnb", "binance"]),
  asset("ada", "Cardano", "💠", ["ada", "cardano"]),
  asset("doge", "Dogecoin", "🐕", ["doge", "dogecoin"]),
  asset("dot", "Polkadot", "💠", ["dot", "polkadot"]),
  asset("avax", "Avalanche", "💠", ["avax", "avalanche"]),
  asset("matic", "Polygon", "💠", ["matic", "polygon"]),
  asset("ltc", "Litecoin", "💠", ["ltc", "litecoin"]),
  asset("link", "Chainlink", "🔗", ["link", "chainlink"]),
];

function asset(key: string, name: string, emoji: string, synonyms: string[]): CryptoAsset {
  return { ticker: pairOfCoin(key), key, name, emoji, synonyms };
}

/** "BTC-USD", as the market lists what is traded against a currency. */
const PAIR = new RegExp(`^[A-Z0-9]+-(${CURRENCY_CODES.join("|")})$`, "i");
/** Some brokers write a code of this form in the place of an ISIN: "XF000BTC0017". */
const CODE = /^XF000/i;

/** A bare "BTC" may also be a fund of New York: there the name tells, unless it has an ISIN. */
export function isCryptoAsset({ ticker, isin = "", name = "" }: SecurityName): boolean {
  if (PAIR.test(ticker) || CODE.test(isin || ticker)) return true;
  const text = name.trim().toLowerCase();
  return isin === "" && CRYPTO_MAJORS.some((known) => known.name.toLowerCase() === text);
}

/** Without a name or an ISIN "BTC" may be the coin, or a fund of New York: only the user knows. */
export function isCoinOrFund(security: SecurityName): boolean {
  const { ticker, isin = "", name = "", isListed } = security;
  const symbol = ticker.trim().toLowerCase();
  const isNamed = name !== "" && name.trim().toLowerCase() !== symbol;
  if (isin || isListed || isNamed || isCryptoAsset(security)) return false;
  return CRYPTO_MAJORS.some(({ key }) => key === symbol);
}

/** What the market lists the coin as. */
export function pairOfCoin(ticker: string): string {
  return `${ticker.trim().toUpperCase()}-USD`;
}

function cryptoLabel(crypto: CryptoAsset): string {
  return i18n.t(`crypto.name.${crypto.key}`, { defaultValue: crypto.name });
}

export function searchCryptos(query: string): SearchResult[] {
  return findBySynonym(CRYPTO_MAJORS, query).map((crypto) => ({
    ticker: crypto.ticker,
    nom: `${crypto.emoji} ${cryptoLabel(crypto)}`,
    type: "CRYPTO",
    exchange: null,
    sector: CRYPTO_SECTOR_ID,
    industry: null,
  }));
}
