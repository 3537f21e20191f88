import type { Titulaire } from "../../accounts/records";
import type { ChangeableDocument } from "../../storage/changeTogether";
import type { Typed } from "../facts";

/** What the account actions read and change of the portfolio store. */
export interface AccountsState extends Typed {
  titulaires: Titulaire[];
  /** A holder's id, or "all" for the whole household. */
  activeTitulaireId: string;
}

export interface AccountActionContext {
  get: () => AccountsState;
  set: (patch: Partial<AccountsState>) => void;
  /** Waits for a running load; raises when the portfolio document couldn't be loaded. */
  whenLoaded: () => Promise<void>;
  /**
   * Changes the portfolio document: the update gets the state as it is once earlier changes
   * are written. Memory follows when the write succeeded; else this raises.
   */
  savePortfolio: (update: (state: AccountsState) => Partial<AccountsState> | null) => Promise<void>;
  /**
   * For a step that reads or changes other documents too: see `changingAll`. Such a change says
   * itself on which day its figures were true.
   */
  portfolio: ChangeableDocument<AccountsState>;
}
