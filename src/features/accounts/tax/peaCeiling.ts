import type { Account, Titulaire } from "../../../core/accounts/records";
import { accountOwnerId, activeAccountsOfType } from "../../../core/accounts/rules";
import {
  PEA_CEILING,
  PEA_PME_COMBINED_CEILING,
  peaPmeRemainingRoom,
  peaRemainingRoom,
} from "../../../core/tax/withdrawals";

export interface PeaCeiling {
  ceilingEur: number;
  usedEur: number;
  leftEur: number;
  /** At most 100. */
  usedPct: number;
  /** What the holder's PEA takes of the ceiling that a PEA-PME shares with it. */
  peaContributionsEur: number;
}

/** Each holder has ceilings of his own: the PEA of a spouse takes no room. */
export function peaCeilingOf(
  account: Account,
  allAccounts: readonly Account[],
  titulaires: readonly Titulaire[],
): PeaCeiling {
  const ownEur = account.apportsNets;
  const isPme = account.type === "pea-pme";
  const ownerId = accountOwnerId(account, titulaires);
  const pea = isPme ? activeAccountsOfType(allAccounts, titulaires, "pea", ownerId)[0] : undefined;
  const peaContributionsEur = pea?.apportsNets ?? 0;
  const ceilingEur = isPme ? PEA_PME_COMBINED_CEILING : PEA_CEILING;
  const usedEur = peaContributionsEur + ownEur;
  return {
    ceilingEur,
    usedEur,
    leftEur: isPme ? peaPmeRemainingRoom(peaContributionsEur, ownEur) : peaRemainingRoom(ownEur),
    usedPct: Math.min(100, (usedEur / ceilingEur) * 100),
    peaContributionsEur,
  };
}
