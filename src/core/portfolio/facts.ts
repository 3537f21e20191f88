import type { Reading } from "../journal/reading/journalReader";
import type { Transaction } from "../journal/records";
import type { ToldJournal } from "../journal/storedJournal";
import type { PortfolioState } from "./state";

/** What the user typed of his accounts, and what the market says of it. */
export type Typed = Pick<
  PortfolioState,
  | "positions"
  | "accounts"
  | "liquidites"
  | "apportsNets"
  | "fxRates"
  | "marketSymbols"
  | "priceSymbols"
  | "marketKinds"
  | "tickerSectors"
>;

/** All that was said: what was told, and what the user typed. */
export interface Facts extends Typed, ToldJournal {}

/** What the accounts hold: the journal as it is read, and beside it what was typed. */
export interface Holdings extends Typed {
  journal: readonly Transaction[];
  securityOfLine: Reading["securityOfLine"];
}
