import type { Account, CashByEnvelope, Titulaire } from "../../accounts/records";
import type { Refusal } from "../../format/refusal";
import type { FxRates } from "../../market/records";
import type { DocumentChange } from "../../storage/changeTogether";
import type { Position } from "../records";

/** What the account actions read and change of the portfolio store. */
export interface AccountsState {
  positions: Position[];
  accounts: Account[];
  titulaires: Titulaire[];
  /** A holder's id, or "all" for the whole household. */
  activeTitulaireId: string;
  liquidites: CashByEnvelope;
  apportsNets: CashByEnvelope;
  fxRates: FxRates | null;
  marketSymbols: Readonly<Record<string, string>>;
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
  /** The same as a part of a larger change: see `changeTogether`. */
  changingPortfolio: (
    update: (state: AccountsState) => Partial<AccountsState> | null,
  ) => DocumentChange;
  /** For a change that says itself on which day its figures were true. */
  changingDatedPortfolio: (
    update: (state: AccountsState) => Partial<AccountsState> | null,
  ) => DocumentChange;
}

/** Judges and changes in one step, so that nothing comes between the two. */
export async function changeUnlessRefused(
  { savePortfolio }: Pick<AccountActionContext, "savePortfolio">,
  decide: (state: AccountsState) => Refusal | Partial<AccountsState>,
): Promise<{ ok: true } | Refusal> {
  const refusals: Refusal[] = [];
  await savePortfolio((state) => {
    const decision = decide(state);
    if (!("ok" in decision)) return decision;
    refusals.push(decision);
    return null;
  });
  return refusals[0] ?? { ok: true };
}
