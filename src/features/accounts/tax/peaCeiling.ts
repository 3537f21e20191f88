import type { Account, Titulaire } from "../../../core/accounts/records";
import {
  accountOwnerId,
  activeAccountsOfType,
  hasKnownContributions,
} from "../../../core/accounts/rules";
import {
  PEA_CEILING,
  PEA_PME_COMBINED_CEILING,
  peaPmeRemainingRoom,
  peaRemainingRoom,
} from "../../../core/tax/withdrawals";

interface PeaCeiling {
  ceilingEur: number;
  usedEur: number;
  leftEur: number;
  /** At most 100. */
  usedPct: number;
  /** What the holder's other plan takes of the ceiling that both share. */
  otherContributionsEur: number;
  /** Of the plans that share the ceiling, one that holds something, though nobody has told what was paid in. */
  unknownPlan: Account | undefined;
}

/** Each holder has ceilings of his own: the PEA of a spouse takes no room. */
export function peaCeilingOf(
  account: Account,
  allAccounts: readonly Account[],
  titulaires: readonly Titulaire[],
  isEmpty: (account: Account) => boolean,
): PeaCeiling {
  const ownEur = account.apportsNets;
  const isPme = account.type === "pea-pme";
  const ownerId = accountOwnerId(account, titulaires);
  const otherType = isPme ? "pea" : "pea-pme";
  const [other] = activeAccountsOfType(allAccounts, titulaires, otherType, ownerId);
  const otherContributionsEur = other?.apportsNets ?? 0;
  const ceilingEur = isPme ? PEA_PME_COMBINED_CEILING : PEA_CEILING;
  const usedEur = isPme ? otherContributionsEur + ownEur : ownEur;
  const commonRoomEur = peaPmeRemainingRoom(otherContributionsEur, ownEur);
  return {
    ceilingEur,
    usedEur,
    leftEur: isPme ? commonRoomEur : Math.min(peaRemainingRoom(ownEur), commonRoomEur),
    usedPct: Math.min(100, (usedEur / ceilingEur) * 100),
    otherContributionsEur,
    unknownPlan: [account, other].find(
      (plan) => plan && !hasKnownContributions(plan) && !isEmpty(plan),
    ),
  };
}
