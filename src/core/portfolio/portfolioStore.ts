/*
 * Builds the vanilla zustand store that holds the portfolio's state and the actions on it, and
 * creates the one instance the app shares. The document functions come first; together with the
 * store's getter and setter they form a context that is handed to the action factories. Those
 * factories return plain functions, which are spread beside the initial state into one object, so
 * a later group would win over an earlier one of the same name. Once the instance exists, the
 * market module is given a reader that derives symbols from the journal and this state.
 */
import { createStore, type StoreApi } from "zustand/vanilla";
import type { Envelope } from "../accounts/records";
import { defaultAccountIdForEnvelope } from "../accounts/rules";
import { transactionStore } from "../journal/transactionStore";
import { readMarketSymbolsFrom } from "../market/symbols";
import { changing } from "../storage/changeTogether";
import { type AccountActions, createAccountActions } from "./accounts/accountActions";
import type { PortfolioActionContext } from "./actionContext";
import { createDemoActions, type DemoActions } from "./demo/demoMode";
import { createDocumentsLife } from "./documents/documentsLife";
import { readJournal } from "./holdings/readJournal";
import { createPositionActions, type PositionActions } from "./lines/positionActions";
import { createResetAction, type ResetAction } from "./reset";
import { createListedIsinActions, type ListedIsinActions } from "./securities/listedIsins";
import {
  createMarketSymbolActions,
  type MarketSymbolActions,
  symbolsOfAllNames,
} from "./securities/marketSymbols";
import { createQuoteActions, type QuoteActions } from "./securities/quoteActions";
import { createSectorActions, type SectorActions } from "./securities/sectorActions";
import { createSettingsActions, type SettingsActions } from "./settingsActions";
import { initialState, type PortfolioState } from "./state";

interface EnvelopeCashActions {
  setLiquidites: (envelope: Envelope, amountEur: number) => Promise<void>;
  setApportsNets: (envelope: Envelope, amountEur: number) => Promise<void>;
}

interface StartAction {
  /** Loads the stored documents, once for the life of the page. */
  init: () => Promise<void>;
}

type PortfolioStore = PortfolioState &
  StartAction &
  QuoteActions &
  SectorActions &
  PositionActions &
  MarketSymbolActions &
  ListedIsinActions &
  EnvelopeCashActions &
  SettingsActions &
  ResetAction &
  AccountActions &
  DemoActions;

export type { PortfolioState } from "./state";

export function createPortfolioStore() {
  // `init` is split off because it is an action of the store; what remains goes into the context
  // and, as `documents.portfolio`, to the two members added at the end.
  const { init, ...documents } = createDocumentsLife({
    // Both functions look up `store` when called, as it is declared only below. Calling either
    // while `createDocumentsLife` still runs would raise a ReferenceError.
    get: () => store.getState(),
    set: (patch) => store.setState(patch),
  });
  const store: StoreApi<PortfolioStore> = createStore<PortfolioStore>()((setState, getState) => {
    const set = (patch: Partial<PortfolioState>) => setState(patch);
    const context: PortfolioActionContext = { get: getState, set, ...documents };
    const sectorActions = createSectorActions(context);
    const accountActions = createAccountActions(context);
    const symbolActions = createMarketSymbolActions(context);
    // The order counts from here on: the ISIN actions need the symbol actions, and the quote
    // actions need those for sectors and ISINs.
    const isinActions = createListedIsinActions(context, symbolActions);
    return {
      ...initialState(),
      init,
      ...sectorActions,
      ...accountActions,
      ...isinActions,
      ...createQuoteActions(context, { ...sectorActions, ...isinActions }),
      ...createPositionActions(context, sectorActions),
      ...symbolActions,
      ...createSettingsActions(context),
      ...createResetAction(context),
      ...createDemoActions(context),
      // The cash of an envelope is that of its default account.
      setLiquidites: (envelope, amountEur) =>
        accountActions.setAccountLiquidites(defaultAccountIdForEnvelope(envelope), amountEur),
      setApportsNets: (envelope, amountEur) =>
        accountActions.setAccountApportsNets(defaultAccountIdForEnvelope(envelope), amountEur),
    };
  });
  // `Object.assign` returns the same store object, so subscribers and `getState` work on it as
  // before.
  return Object.assign(store, {
    /** The portfolio document's part in a change of several: see `changeTogether`. */
    changing: (update: (state: PortfolioState) => Partial<PortfolioState> | null) =>
      changing(documents.portfolio, update),
    /** For a step that reads or changes other documents too: see `changingAll`. */
    document: documents.portfolio,
  });
}

/** The central store: read it through selectors, change it through its actions only. */
export const portfolioStore = createPortfolioStore();
// A function is handed over instead of a list, so that a call reads journal and portfolio as they
// are at that moment.
readMarketSymbolsFrom(() => {
  const typed = portfolioStore.getState();
  const journal = readJournal(transactionStore.getState(), typed);
  return symbolsOfAllNames(journal, typed.positions, typed.marketSymbols, typed.priceSymbols);
});
