/*
 * Edits the user's custom sectors, and fills in sectors and the ETF kind from the market's
 * instrument information. Discovery picks the tickers still without a usable sector, asks for them
 * in one batch and merges the answer into the portfolio. Both paths hand savePortfolio a function,
 * so a change builds on the state given at saving and not on a copy read earlier. A failed
 * discovery is only logged, whereas a failed edit reaches the caller.
 */
import { ownValue } from "../../format/ownValue";
import { fetchTickerInfoBatch } from "../../market/marketData";
import { KNOWN_SECTOR_IDS, type Sector, UNCATEGORIZED_SECTOR_ID } from "../../reference/sectors";
import { isIsin } from "../../reference/tickerKinds";
import type { PortfolioActionContext } from "../actionContext";
import { quotedSymbols } from "./marketSymbols";

const MANAGED_FUND_SECTOR_ID = "fonds_geres";

export interface SectorActions {
  addCustomSector: (sector: Sector) => Promise<void>;
  removeCustomSector: (id: string) => Promise<void>;
  updateCustomSector: (id: string, changes: Partial<Sector>) => Promise<void>;
  /** Records what the instrument information says of tickers without a sector. Never raises. */
  discoverTickerSectors: (tickers: readonly string[]) => Promise<void>;
}

export function createSectorActions(context: PortfolioActionContext): SectorActions {
  const { get, whenLoaded, savePortfolio } = context;

  const changeCustomSectors = (change: (sectors: Sector[]) => Sector[]) =>
    savePortfolio(({ customSectors }) => ({ customSectors: change(customSectors) }));

  // An ISIN without a symbol is never asked for. Once it has one, "fonds_geres" counts as unknown
  // too, so a sector noted earlier can be replaced; on a ticker that is no ISIN, the same sector
  // is final.
  function isUnknown(ticker: string): boolean {
    const { tickerSectors, marketSymbols, priceSymbols } = get();
    const sector = ownValue(tickerSectors, ticker) ?? UNCATEGORIZED_SECTOR_ID;
    if (!isIsin(ticker)) return sector === UNCATEGORIZED_SECTOR_ID;
    // The market takes any bare ISIN for a managed fund: it is asked under the symbol alone.
    const isKnownToMarket = Object.hasOwn(quotedSymbols(marketSymbols, priceSymbols), ticker);
    return isKnownToMarket && [UNCATEGORIZED_SECTOR_ID, MANAGED_FUND_SECTOR_ID].includes(sector);
  }

  async function discover(tickers: readonly string[]): Promise<void> {
    await whenLoaded();
    // Compared again after the request: an answer asked for in one mode must not be written into
    // the other's portfolio.
    const { isDemoMode } = get();
    const asked = tickers.filter((ticker) => ticker && isUnknown(ticker));
    if (asked.length === 0) return;
    const answer = await fetchTickerInfoBatch(asked);
    if (get().isDemoMode !== isDemoMode) return;
    await savePortfolio((state) => {
      // Copies, so that the stored maps stay untouched when nothing turns out to be new.
      const tickerSectors = { ...state.tickerSectors };
      const marketKinds = { ...state.marketKinds };
      let isChanged = false;
      for (const [ticker, { secteur, type }] of Object.entries(answer)) {
        // Other kinds are not noted here.
        if (type === "ETF" && ownValue(marketKinds, ticker) !== type) {
          isChanged = true;
          marketKinds[ticker] = type;
        }
        if (secteur !== UNCATEGORIZED_SECTOR_ID && KNOWN_SECTOR_IDS.has(secteur)) {
          // Once true it stays true, whatever later tickers bring.
          isChanged ||= ownValue(tickerSectors, ticker) !== secteur;
          tickerSectors[ticker] = secteur;
        } else if (ownValue(tickerSectors, ticker) === UNCATEGORIZED_SECTOR_ID) {
          // Dropping the placeholder loses nothing, as isUnknown reads a missing sector the same
          // way. Any other stored sector stays when the answer has none to offer.
          isChanged = true;
          delete tickerSectors[ticker];
        }
      }
      return isChanged ? { tickerSectors, marketKinds } : null;
    });
  }

  return {
    // The flag comes after the spread, so a sector passed in as built-in is still stored as
    // custom.
    addCustomSector: (sector) =>
      changeCustomSectors((sectors) => [...sectors, { ...sector, isBuiltin: false }]),

    removeCustomSector: (id) =>
      changeCustomSectors((sectors) => sectors.filter((sector) => sector.id !== id)),

    updateCustomSector: (id, changes) =>
      changeCustomSectors((sectors) =>
        sectors.map((sector) =>
          sector.id === id ? { ...sector, ...changes, isBuiltin: false } : sector,
        ),
      ),

    // refreshQuotes awaits this in one Promise.all with the quotes, where a rejection would
    // discard their answer.
    discoverTickerSectors: (tickers) =>
      discover(tickers).catch((error) => console.warn("[discoverTickerSectors]", error)),
  };
}
