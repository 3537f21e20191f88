import { i18n } from "../../i18n/i18n";
import { findBySynonym, type SearchResult } from "./localSearch";

export const CRYPTO_SECTOR_ID = "crypto";

export interface CryptoAsset {
  ticker: string;
  key: string;
  name: string;
  emoji: string;
  synonyms: readonly string[];
}

/** The assets that the search finds without asking anybody. */
export const CRYPTO_MAJORS: readonly CryptoAsset[] = [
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
  return { ticker: `${key.toUpperCase()}-USD`, key, name, emoji, synonyms };
}

/** The market quotes a crypto asset against a currency: "SOL-USD". A class of shares has one letter there. */
export function isCryptoTicker(ticker: string): boolean {
  return /^[A-Z0-9]+-(USD|EUR|GBP|CHF|CAD|JPY)$/i.test(ticker);
}

export function cryptoLabel(crypto: CryptoAsset): string {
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
