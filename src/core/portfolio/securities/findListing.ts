import { searchTickers } from "../../market/marketData";
import type { SearchResult } from "../../market/records";
import { isFundIdTicker } from "../../market/searchRows";
import type { Position } from "../records";

const RETRY_PAUSE_MS = 1000;
// More would wait in the browser's queue until their time limit.
export const SEARCHES_AT_ONCE = 6;

type HeldAs = Pick<Position, "type" | "valorisationManuelle">;

async function searchListing(isin: string, held?: HeldAs): Promise<SearchResult | undefined> {
  const { results, rewrites } = await searchTickers(isin);
  const isRecognised = rewrites.some(
    ({ reason, from }) => reason === "isin_to_yahoo" && from.toUpperCase() === isin,
  );
  if (!isRecognised) return undefined;
  // A fund entered by its value must not become the share of a company of like name.
  const isManagedFund = held?.valorisationManuelle === true && held.type !== "ETF";
  return isManagedFund ? results.find(isFundIdTicker) : results[0];
}

/** Asks a second time when the first answer names nothing. */
export async function findListing(isin: string, held?: HeldAs) {
  const listing = await searchListing(isin, held);
  if (listing) return listing;
  await new Promise((resolve) => setTimeout(resolve, RETRY_PAUSE_MS));
  return searchListing(isin, held);
}
