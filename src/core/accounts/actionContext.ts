import type { Position } from "../portfolio/records";
import type { Account, CashByEnvelope, Titulaire } from "./records";

/** What the account actions read and change of the portfolio store. */
export interface AccountsState {
  positions: Position[];
  accounts: Account[];
  titulaires: Titulaire[];
  /** A holder's id, or "all" for the whole household. */
  activeTitulaireId: string;
  liquidites: CashByEnvelope;
  apportsNets: CashByEnvelope;
}

export interface AccountActionContext {
  get: () => AccountsState;
  set: (patch: Partial<AccountsState>) => void;
  /** Waits for a running load; raises when the portfolio document couldn't be loaded. */
  whenLoaded: () => Promise<void>;
  /** Makes a change and writes the document. When the write fails the change is taken back and this raises. */
  changePortfolio: (patch: Partial<AccountsState>) => Promise<void>;
}
