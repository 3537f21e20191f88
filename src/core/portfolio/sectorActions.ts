/*
 * Keeps the user's own sectors and the sector recorded for a ticker. Changes go through
 * `savePortfolio` as functions of the state, so they build on what is there when they are applied.
 * Discovery asks the market only about tickers whose sector is unknown, and saves only what
 * differs.
 */
import { ownValue } from "../format/ownValue";
import { fetchTickerInfoBatch } from "../market/marketData";
import { KNOWN_SECTOR_IDS, type Sector, UNCATEGORIZED_SECTOR_ID } from "../reference/sectors";
import type { PortfolioActionContext } from "./actionContext";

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

  // A ticker without an entry and one stored as uncategorized count alike, so both are asked about
  // again.
  function isUnknown(ticker: string): boolean {
    return (
      (ownValue(get().tickerSectors, ticker) ?? UNCATEGORIZED_SECTOR_ID) === UNCATEGORIZED_SECTOR_ID
    );
  }

  async function discover(tickers: readonly string[]): Promise<void> {
    await whenLoaded();
    const { isDemoMode } = get();
    const asked = tickers.filter((ticker) => ticker && isUnknown(ticker));
    if (asked.length === 0) return;
    const answer = await fetchTickerInfoBatch(asked);
    // If demo mode was switched during the request, the answer belongs to the other portfolio and
    // is dropped.
    if (get().isDemoMode !== isDemoMode) return;
    await savePortfolio((state) => {
      const tickerSectors = { ...state.tickerSectors };
      let isChanged = false;
      for (const [ticker, { secteur }] of Object.entries(answer)) {
        if (secteur !== UNCATEGORIZED_SECTOR_ID && KNOWN_SECTOR_IDS.has(secteur)) {
          // Must come before the assignment, which would make both sides equal. Once true, it
          // stays true for the remaining tickers.
          isChanged ||= ownValue(tickerSectors, ticker) !== secteur;
          tickerSectors[ticker] = secteur;
        } else if (ownValue(tickerSectors, ticker) === UNCATEGORIZED_SECTOR_ID) {
          // An entry that says only "uncategorized" means the same as none, so it is removed.
          isChanged = true;
          delete tickerSectors[ticker];
        }
      }
      return isChanged ? { tickerSectors } : null;
    });
  }

  return {
    addCustomSector: (sector) =>
      changeCustomSectors((sectors) => [...sectors, { ...sector, isBuiltin: false }]),

    removeCustomSector: (id) =>
      changeCustomSectors((sectors) => sectors.filter((sector) => sector.id !== id)),

    // `isBuiltin: false` comes last, so the changes can't turn a user's sector into a built-in
    // one.
    updateCustomSector: (id, changes) =>
      changeCustomSectors((sectors) =>
        sectors.map((sector) =>
          sector.id === id ? { ...sector, ...changes, isBuiltin: false } : sector,
        ),
      ),

    discoverTickerSectors: (tickers) =>
      discover(tickers).catch((error) => console.warn("[discoverTickerSectors]", error)),
  };
}
