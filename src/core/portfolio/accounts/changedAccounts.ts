import type { Account, TypedAmounts } from "../../accounts/records";
import { envelopeOfDefaultAccount, findAccount } from "../../accounts/rules";
import { dayKey } from "../../format/calendar";
import type { PortfolioState } from "../state";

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

/** The accounts, and the cash maps that the default ones mirror. */
export type AccountAmounts = Pick<PortfolioState, "accounts" | "liquidites" | "apportsNets">;

interface DatedCash {
  liquidites: number;
  liquiditesAsOf: string | undefined;
}

interface DatedContributions {
  apportsNets: number;
  apportsNetsAsOf: string | undefined;
  apportsAjoutes?: TypedAmounts["apportsAjoutes"] | undefined;
  apportsCompris?: TypedAmounts["apportsCompris"] | undefined;
}

/** None is known from that day on, too. */
export const cashOfToday = (liquidites: number): DatedCash => ({
  liquidites,
  liquiditesAsOf: dayKey(new Date()),
});

/** What was paid in until then is part of it. */
export const contributionsOfToday = (
  apportsNets: number,
  held: readonly string[] = [],
): DatedContributions => ({
  apportsNets,
  apportsCompris: held.length > 0 ? held : undefined,
  apportsNetsAsOf: dayKey(new Date()),
  apportsAjoutes: [],
});

/**
 * Other amounts of an account, each with the day on which it was true: an operation of the time before
 * is part of it, a later one comes on top. What nobody has typed has none.
 */
export type AmountChanges = (DatedCash | { liquidites?: never }) &
  (DatedContributions | { apportsNets?: never });

/** As if nobody had ever typed any. */
export const NOTHING_TYPED = {
  liquidites: 0,
  liquiditesAsOf: undefined,
  apportsNets: 0,
  apportsNetsAsOf: undefined,
  apportsAjoutes: undefined,
  apportsCompris: undefined,
};

export function typedAmountsOf(account: TypedAmounts): TypedAmounts {
  const { liquidites, apportsNets, apportsAjoutes, liquiditesAsOf, apportsNetsAsOf } = account;
  const { apportsCompris } = account;
  return {
    liquidites,
    apportsNets,
    ...(apportsAjoutes && { apportsAjoutes }),
    ...(apportsCompris && { apportsCompris }),
    ...(liquiditesAsOf && { liquiditesAsOf }),
    ...(apportsNetsAsOf && { apportsNetsAsOf }),
  };
}

function changed<Typed extends TypedAmounts>(typed: Typed, changes: AmountChanges): Typed {
  const fields = Object.entries({ ...typed, ...changes });
  return Object.fromEntries(fields.filter(([, value]) => value !== undefined)) as unknown as Typed;
}

/** The default accounts mirror the cash maps, which win at the next load: both change together. */
export function withAmounts(
  { accounts, liquidites, apportsNets }: AccountAmounts,
  id: string,
  changes: AmountChanges,
): AccountAmounts {
  const { liquidites: cashEur, apportsNets: contributionsEur } = changes;
  const envelope = envelopeOfDefaultAccount(id);
  return {
    accounts: withAccount(accounts, id, (account) => changed(account, changes)),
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
  state: AccountAmounts,
  id: string,
  changes: AmountChanges,
): AccountAmounts {
  const { accounts, liquidites, apportsNets } = state;
  const before = findAccount(accounts, id)?.typedBeforeArchive;
  if (!before) return withAmounts(state, id, changes);
  const typedBeforeArchive = changed(before, changes);
  const kept = withAccount(accounts, id, (account) => ({ ...account, typedBeforeArchive }));
  return { accounts: kept, liquidites, apportsNets };
}
