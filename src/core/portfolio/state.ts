import { ALL_TITULAIRES, EMPTY_CASH } from "../accounts/records";
import { defaultTitulaires } from "../accounts/rules";
import type { FxRates, Quote } from "../market/records";
import { DEFAULT_SETTINGS } from "../settings/normalize";
import type { Settings } from "../settings/records";
import type { PortfolioDocument } from "./records";

/** The stored document "history": the quotes that the next start shows at once. */
export interface QuotesCache {
  quotes: Record<string, Quote>;
  fxRates: FxRates | null;
  lastUpdate: string | null;
  /** A restore has put other securities in place: the next start asks for all, however fresh these are. */
  isRefreshDue?: boolean;
}

/** What the portfolio store holds: three stored documents and what the session adds to them. */
export interface PortfolioState extends PortfolioDocument, QuotesCache {
  /** True once the stored portfolio was read; before that nothing is written over it. */
  hydrated: boolean;
  settings: Settings;
  _settingsLoaded: boolean;
  /** A holder's id, or "all" for the whole household; never stored. */
  activeTitulaireId: string;
  /** A refresh of the quotes that the user asked for is running. */
  loading: boolean;
  backgroundRefreshing: boolean;
  /** Tickers that the last refresh left without a quote. */
  quotesUnresolved: number;
  /** The last failure to show, until the next refresh. */
  error: string | null;
}

export interface StoreAccess {
  get: () => PortfolioState;
  set: (patch: Partial<PortfolioState>) => void;
}

export function emptyPortfolio(): PortfolioDocument {
  return {
    positions: [],
    liquidites: { ...EMPTY_CASH },
    apportsNets: { ...EMPTY_CASH },
    accounts: [],
    titulaires: defaultTitulaires(),
    customSectors: [],
    tickerSectors: {},
    marketSymbols: {},
    priceSymbols: {},
    marketKinds: {},
    isDemoMode: false,
    unreadable: {},
  };
}

export function initialState(): PortfolioState {
  return {
    ...emptyPortfolio(),
    quotes: {},
    fxRates: null,
    lastUpdate: null,
    hydrated: false,
    settings: DEFAULT_SETTINGS,
    _settingsLoaded: false,
    activeTitulaireId: ALL_TITULAIRES,
    loading: false,
    backgroundRefreshing: false,
    quotesUnresolved: 0,
    error: null,
  };
}
