/*
 * Turns valued positions and account records into the totals of the overview, and picks the lines
 * that did best and worst. Cash, contributions, performance and tax are summed over the accounts
 * that aren't archived, while the value of the holdings comes from the positions as they are
 * passed, so the caller decides which lines count. A figure that can't be known stays null instead
 * of passing for zero. Nothing is stored or changed here.
 */
import type { Account } from "../../core/accounts/records";
import { hasKnownContributions, positionsOfAccount } from "../../core/accounts/rules";
import { percentOfMoney, roundCents } from "../../core/format/numbers";
import type { FiscalRates } from "../../core/tax/fiscalRates";
import {
  isGainKnown,
  summarizePortfolio,
  type ValuedPosition,
} from "../../core/valuation/valuation";
import { computeAccountStats } from "../accounts/accountStats";

/** In EUR; null stands for what can't be told. */
export interface OverviewFigures {
  cash: number;
  netContributions: number;
  totalAssets: number;
  performancePct: number | null;
  /** What these accounts hold was paid for, but nobody says how much: they count in no performance. */
  unmeasured: Account[];
  gain: number | null;
  /** What selling everything today would cost in taxes. */
  latentTax: number;
  dayChange: number | null;
  dayChangePct: number | null;
  unrealizedGain: number | null;
  unrealizedGainPct: number | null;
}

/** Archived accounts count nowhere. */
export function overviewFigures(
  positions: readonly ValuedPosition[],
  accounts: readonly Account[],
  rates: FiscalRates,
  now = new Date(),
): OverviewFigures {
  const active = accounts.filter(({ archivedAt }) => !archivedAt);
  // Adds up one amount per active account; with no account the sum is 0.
  const sum = (read: (account: Account) => number) =>
    active.reduce((total, account) => total + read(account), 0);
  const summary = summarizePortfolio(positions);
  const cash = sum(({ liquidites }) => liquidites);
  const netContributions = sum((account) =>
    hasKnownContributions(account) ? account.apportsNets : 0,
  );
  const totalAssets = summary.valeurTotaleEUR + cash;
  const assetsOf = (account: Account) =>
    summarizePortfolio(positionsOfAccount(positions, account.id)).valeurTotaleEUR +
    account.liquidites;
  // An account whose assets round to 0.00 has nothing to measure, so it isn't listed. Rounding
  // comes first because a remainder such as 0.001 would otherwise count as assets.
  const unmeasured = active.filter(
    (account) => !hasKnownContributions(account) && roundCents(assetsOf(account)) !== 0,
  );
  // Assets must cover the same accounts as the contributions. With 1200 held for 1000 paid in, and
  // 500 in an unmeasured account, the total is 1700 but the gain is 200, not 700.
  const measuredAssets = sum((account) => (unmeasured.includes(account) ? 0 : assetsOf(account)));
  const gain = active.some(hasKnownContributions) ? measuredAssets - netContributions : null;
  const dayChange = summary.delta24hEUR;
  // Yesterday's assets, the base of the day's percentage: 1010 today after a change of +10 gives
  // 1000. An unknown change counts as 0 here, and its percentage is null below.
  const previousAssets = totalAssets - (dayChange ?? 0);
  const isUnrealizedKnown = isGainKnown(positions);
  return {
    cash,
    netContributions,
    totalAssets,
    gain,
    unmeasured,
    performancePct: gain === null ? null : percentOfMoney(gain, netContributions),
    latentTax: sum((account) => {
      const held = positionsOfAccount(positions, account.id);
      // The floor applies to each account before the sum, so a negative amount in one can't reduce
      // the tax of another.
      return Math.max(0, computeAccountStats(held, account, rates, now).impotLatentEUR ?? 0);
    }),
    dayChange,
    dayChangePct: dayChange === null ? null : percentOfMoney(dayChange, previousAssets),
    unrealizedGain: isUnrealizedKnown ? summary.plusValueTotaleEUR : null,
    unrealizedGainPct: isUnrealizedKnown ? summary.plusValuePct : null,
  };
}

const LISTED = 3;

/** The three best and the three worst; a line at exactly 0 % is neither. */
export function bestAndWorst(positions: readonly ValuedPosition[]) {
  const priced = positions.filter(({ quoteDisponible }) => quoteDisponible);
  // An unknown gain reads as 0, which puts the line in neither list.
  const percentOf = ({ plusValuePct }: ValuedPosition) => plusValuePct ?? 0;
  // Sorted from best to worst into a new array, as the input is readonly. The worst lines are
  // therefore at the end: of 5, -1, -4, -6, -9 the last three are taken and reversed into -9, -6,
  // -4.
  const sorted = priced.toSorted((a, b) => percentOf(b) - percentOf(a));
  return {
    best: sorted.filter((line) => percentOf(line) > 0).slice(0, LISTED),
    worst: sorted
      .filter((line) => percentOf(line) < 0)
      .slice(-LISTED)
      .reverse(),
  };
}
