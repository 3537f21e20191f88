import { useStore } from "zustand";
import { ownValue } from "../core/format/ownValue";
import { portfolioStore } from "../core/portfolio/portfolioStore";

/** A ticker of the journal as people know it: by the market's symbol, where that was found. */
export function ShownTicker({ ticker }: { ticker: string }) {
  return useStore(portfolioStore, ({ marketSymbols }) => ownValue(marketSymbols, ticker)) ?? ticker;
}
