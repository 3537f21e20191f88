import type { Account, TypedAmounts } from "../../accounts/records";
import { envelopeOfDefaultAccount, findAccount } from "../../accounts/rules";
import type { AccountsState } from "./actionContext";

export function withAccount(
  accounts: readonly Account[],
  id: string,
  change: (account: Account) => Account,
): Account[] {
  return accounts.map((account) => (account.id === id ? change(account) : account));
}

/** Sets the field, or removes it when there is no value. */
export function withField<
  Field extends
    | "broker"
    | "archivedAt"
    | "tauxImpositionMoyenPct"
    | "versementsProgrammes"
    | "echeancesVersement",
>(account: Account, field: Field, value: Account[Field] | undefined): Account {
  const changed: Account = { ...account };
  delete changed[field];
  return value === undefined ? changed : { ...changed, [field]: value };
}

/** Cash and contributions that the user types, or that an archived account keeps. */
export type AccountAmounts = Partial<TypedAmounts>;

/** The default accounts mirror the cash maps, which win at the next load: both change together. */
export function withAmounts(
  state: Pick<AccountsState, "accounts" | "liquidites" | "apportsNets">,
  id: string,
  amounts: AccountAmounts,
): Pick<AccountsState, "accounts" | "liquidites" | "apportsNets"> {
  const { liquidites, apportsNets } = state;
  const { liquidites: cashEur, apportsNets: contributionsEur } = amounts;
  const envelope = envelopeOfDefaultAccount(id);
  return {
    accounts: withAccount(state.accounts, id, (account) => ({ ...account, ...amounts })),
    liquidites:
      envelope && cashEur !== undefined ? { ...liquidites, [envelope]: cashEur } : liquidites,
    apportsNets:
      envelope && contributionsEur !== undefined
        ? { ...apportsNets, [envelope]: contributionsEur }
        : apportsNets,
  };
}

/** What the user typed of an account: an archived one keeps it beside the figures that it shows. */
export function withTypedAmounts(
  state: Pick<AccountsState, "accounts" | "liquidites" | "apportsNets">,
  id: string,
  typed: AccountAmounts,
): Pick<AccountsState, "accounts" | "liquidites" | "apportsNets"> {
  const { accounts, liquidites, apportsNets } = state;
  const before = findAccount(accounts, id)?.typedBeforeArchive;
  if (!before) return withAmounts(state, id, typed);
  const typedBeforeArchive = { ...before, ...typed };
  const kept = withAccount(accounts, id, (account) => ({ ...account, typedBeforeArchive }));
  return { accounts: kept, liquidites, apportsNets };
}
