/*
 * Works out the tax that withdrawals cost, account by account. Positions or capital bricks first
 * become tax entries, a value with its latent gain, which can be scaled to another capital. The
 * projection turns these into mutable holdings with their tax rules and hands runTaxedYears the
 * callbacks that grow, fill and empty them. The callbacks share the same account objects, so what
 * one changes, the next one sees. The amount asked of a withdrawal is what must remain after tax.
 */
import type { Account, AccountType } from "../../../core/accounts/records";
import { findAccount, gainOfAccount } from "../../../core/accounts/rules";
import {
  type FiscalRates,
  gainRatesOf,
  PRINCIPAL_TAX_RATES,
  regimeOfAccountType,
  type TaxRegime,
  taxRateForRegime,
} from "../../../core/tax/fiscalRates";
import { avAllowanceFor, type Foyer } from "../../../core/tax/withdrawals";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { i18n } from "../../../i18n/i18n";
import type { CapitalBrick } from "./perimeter";
import { clamp, type ProjectionInputs } from "./projection";
import {
  gainShareOf,
  type Holding,
  NOTHING_EUR,
  runTaxedYears,
  type TaxedOutcome,
  takeOut,
  worthOf,
} from "./taxedProjection";

export interface TaxAccountEntry {
  id: string;
  label: string;
  type: AccountType;
  regime: TaxRegime;
  valeur: number;
  plusValueLatente: number;
  /** The user's own rate, in percent. */
  tauxOverridePct?: number;
}

type WithdrawalOrder = "cto-first" | "pea-first";

export const WITHDRAWAL_ORDER_LABEL_KEYS: Record<WithdrawalOrder, string> = {
  "cto-first": "projectionFiscaliteFr.ordreRetrait.ctoFirst",
  "pea-first": "projectionFiscaliteFr.ordreRetrait.peaFirst",
};

interface MultiAccountTaxInputs extends Omit<ProjectionInputs, "capitalInitial"> {
  comptes: readonly TaxAccountEntry[];
  /** The most taxed first, unless told otherwise. */
  ordreRetrait?: WithdrawalOrder;
  foyer?: Foyer;
}

interface TaxAccountResult {
  id: string;
  label: string;
  regime: TaxRegime;
  valeurInitiale: number;
  impotTotal: number;
  /** On gains, the allowance not counted. */
  taux: number;
  /**
   * Present when the principal is taxed too.
   */
  tauxPrincipal?: number;
}

interface MultiAccountTaxResult extends TaxedOutcome {
  ordreRetrait: WithdrawalOrder;
  parCompte: TaxAccountResult[];
}

const ORPHANS_ID = "__autre__";

/** The accounts that hold something, with their share of gain; lines of unknown accounts come last. */
export function accountsForTaxProjection(
  positions: readonly Pick<ValuedPosition, "compteId" | "valeurTotaleEUR" | "plusValueEUR">[],
  accounts: readonly Account[],
): TaxAccountEntry[] {
  // Positions without an account id share the undefined key and so end up with the orphans.
  const groups = new Map<string | undefined, { value: number; gain: number }>();
  for (const { compteId, valeurTotaleEUR, plusValueEUR } of positions) {
    const group = groups.get(compteId) ?? { value: 0, gain: 0 };
    const value = group.value + (valeurTotaleEUR || 0);
    groups.set(compteId, { value, gain: group.gain + (plusValueEUR || 0) });
  }
  const entries: TaxAccountEntry[] = [];
  for (const { id, label, type, tauxImpositionMoyenPct: own } of accounts) {
    const group = groups.get(id);
    if (!group || group.value <= 0) continue;
    // What stays in the map after this loop belongs to no listed account or has no positive value;
    // the filter below drops the latter.
    groups.delete(id);
    entries.push({
      id,
      label,
      type,
      regime: regimeOfAccountType(type),
      valeur: group.value,
      plusValueLatente: clamp(group.gain, 0, group.value),
      ...(own !== undefined && Number.isFinite(own) && own >= 0 && { tauxOverridePct: own }),
    });
  }
  const orphans = [...groups.values()].filter(({ value }) => value > 0);
  const valeur = orphans.reduce((sum, { value }) => sum + value, 0);
  if (valeur <= 0) return entries;
  // Gains and losses of the orphan groups offset each other before the clamp: 300 and -100 leave
  // 200, and an overall loss counts as no gain.
  const gain = orphans.reduce((sum, group) => sum + group.gain, 0);
  const label = i18n.t("projectionFiscaliteFr.orphanLabel");
  const cto = { id: ORPHANS_ID, label, type: "cto", regime: "cto" } as const;
  return [...entries, { ...cto, valeur, plusValueLatente: clamp(gain, 0, valeur) }];
}

/** Not its lines: where withdrawals alone are taxed, a gain stays one when it moves to another line. */
export function isTaxedAsWhole({ regime }: Pick<TaxAccountEntry, "regime">): boolean {
  return regime !== "cto";
}

/** What the projected capital is made of, each part at its own value. Savings pay no tax. */
export function taxEntriesOfCapital(
  bricks: readonly CapitalBrick[],
  invested: readonly TaxAccountEntry[],
  accounts: readonly Account[],
): TaxAccountEntry[] {
  return bricks
    .filter(({ inclus, montantEUR }) => inclus && montantEUR > 0)
    .map(({ id, label, montantEUR: valeur }) => {
      const account = findAccount(accounts, id);
      const held = { id, label, valeur, plusValueLatente: 0 };
      // A brick that matches no account goes untaxed: its own rate of 0 makes taxRules return 0
      // for the principal and for the gain.
      if (!account) return { ...held, type: "cto", regime: "cto", tauxOverridePct: 0 };
      const { type } = account;
      // An included account may have no entry among the invested ones, for instance when it holds
      // cash alone; it then starts without a gain.
      const entry = invested.find((other) => other.id === id) ?? {
        ...held,
        type,
        regime: regimeOfAccountType(type),
      };
      const wholeGain = isTaxedAsWhole(entry) ? gainOfAccount(account, valeur) : null;
      // A "cto" keeps the gain of its lines, and so does an account for which gainOfAccount
      // returns null.
      const gain = wholeGain ?? entry.plusValueLatente;
      // The brick's amount replaces the entry's value, so the gain is bounded again: above the
      // value, it would make the principal negative.
      return { ...entry, valeur, plusValueLatente: clamp(gain, 0, valeur) };
    });
}

/** The same accounts for another capital, each with its share of gain. */
export function scaleTaxAccounts(
  accounts: readonly TaxAccountEntry[],
  targetCapital: number,
): TaxAccountEntry[] {
  const total = accounts.reduce((sum, { valeur }) => sum + valeur, 0);
  // Without a positive total there are no proportions to keep, so the entries come back as they
  // are, in a new array.
  if (total <= 0 || targetCapital <= 0) return [...accounts];
  // For 60,000 and 40,000 scaled to 50,000, the factor is 0.5: values and gains are halved, and
  // the share of gain stays the same.
  const factor = targetCapital / total;
  return accounts.map((account) => ({
    ...account,
    valeur: account.valeur * factor,
    plusValueLatente: account.plusValueLatente * factor,
  }));
}

interface TaxRules {
  principal: number;
  gain: number;
  /** On the yearly gains above the allowance. */
  extra: number;
  allowance: number;
}

function taxRules(account: TaxAccountEntry, rates: FiscalRates, foyer: Foyer): TaxRules {
  const { regime, tauxOverridePct: ownPct } = account;
  // From percent to a fraction: 30 becomes 0.3. A rate of 0 is a real choice and must not read as
  // undefined.
  const own = ownPct !== undefined && ownPct >= 0 ? ownPct / 100 : undefined;
  const none = { extra: 0, allowance: 0 };
  if (regime === "per") {
    // Here the user's rate replaces the one on the principal, while gains keep the regime's rate.
    // For the other regimes it replaces the rate on gains.
    const principal = own ?? PRINCIPAL_TAX_RATES.per;
    return { principal, gain: taxRateForRegime("per", rates), ...none };
  }
  // With a rate of the user's own, an "av" account skips this case and is taxed at that flat rate,
  // without allowance.
  if (regime === "av" && own === undefined) {
    const { levies, incomeTax } = gainRatesOf("av", rates);
    return { principal: 0, gain: levies, extra: incomeTax, allowance: avAllowanceFor(foyer) };
  }
  return { principal: 0, gain: own ?? taxRateForRegime(regime, rates), ...none };
}

interface TaxedAccount extends Holding {
  rules: TaxRules;
  result: TaxAccountResult;
}

/**
 * A withdrawal takes gain and principal in the account's proportions. With a gain share of 0.4, a
 * gain rate of 0.2, an extra rate of 0.1 and an allowance of 1,000, a gross of 10,000 has a gain
 * of 4,000 and costs 800 + 300 = 1,100.
 */
function taxOf(gross: number, gainShare: number, rules: TaxRules): number {
  const gain = gross * gainShare;
  return (
    gross * (1 - gainShare) * rules.principal +
    gain * rules.gain +
    Math.max(0, gain - rules.allowance) * rules.extra
  );
}

/** The gross amount that leaves this much after tax, below or above the allowance. */
function grossFor(net: number, gainShare: number, rules: TaxRules): number {
  // Share of each gross euro that is kept while the gain stays within the allowance. This function
  // inverts taxOf, so the two must change together.
  const keptBelow = 1 - (1 - gainShare) * rules.principal - gainShare * rules.gain;
  // Gross amount whose gain uses up the allowance; with almost no gain, no amount reaches it.
  const grossAtAllowance = gainShare > 1e-12 ? rules.allowance / gainShare : Infinity;
  if (net <= grossAtAllowance * keptBelow) return keptBelow > 0 ? net / keptBelow : net;
  const keptAbove = keptBelow - gainShare * rules.extra;
  // With the figures of taxOf's example, 0.88 is kept of each euro and (8,900 - 100) / 0.88 gives
  // back 10,000. Where extra is 0, this equals the result of the branch above.
  return keptAbove > 0 ? (net - rules.allowance * rules.extra) / keptAbove : net;
}

/** Pays up to `wanted` out of one account. */
function withdrawFrom(account: TaxedAccount, wanted: number) {
  const value = worthOf(account);
  const share = gainShareOf(account);
  // Bounded by what the whole account would leave after tax, so the caller can ask the next
  // account for the rest.
  const net = Math.min(wanted, Math.max(0, value - taxOf(value, share, account.rules)));
  const gross = Math.min(value, grossFor(net, share, account.rules));
  const tax = taxOf(gross, share, account.rules);
  // Value and share had to be read before this, as the tax is that of the account before the
  // withdrawal.
  takeOut(account, gross);
  account.result.impotTotal += tax;
  return { net, gross, tax };
}

/** The user's accounts, each with its own tax, drawn one after the other. */
export function runTaxedMultiAccountProjection(
  inputs: MultiAccountTaxInputs,
  rates: FiscalRates,
): MultiAccountTaxResult {
  const { comptes, ordreRetrait = "cto-first", foyer = "seul", ...plan } = inputs;
  const accounts = comptes.map((account): TaxedAccount => {
    const { id, label, regime, plusValueLatente } = account;
    const valeurInitiale = Math.max(0, account.valeur);
    // Bounded so that principal and gain are both at least 0 and add up to the initial value.
    const gain = clamp(plusValueLatente, 0, valeurInitiale);
    const rules = taxRules(account, rates, foyer);
    const taux = rules.gain + rules.extra;
    const result = { id, label, regime, valeurInitiale, impotTotal: 0, taux };
    return {
      principal: valeurInitiale - gain,
      gain,
      rules,
      result: { ...result, ...(rules.principal > 0 && { tauxPrincipal: rules.principal }) },
    };
  });
  const direction = ordreRetrait === "cto-first" ? -1 : 1;
  // The order depends on the rate on gains, extra included, and not on the regime's name; tax on
  // the principal plays no part. Equal rates keep the order of `comptes`. The sorted list holds
  // the same objects as `accounts`.
  const inOrder = accounts.toSorted((a, b) => direction * (a.result.taux - b.result.taux));
  const total = () => accounts.reduce((sum, account) => sum + worthOf(account), 0);

  const outcome = runTaxedYears({
    inputs: {
      ...plan,
      capitalInitial: total(),
      dureeMaxAnnees: Math.round(plan.dureeMaxAnnees ?? 50),
    },
    total,
    grow: () => {
      // The whole return goes to the gain, so the taxable share rises with time: 800 of principal
      // and 200 of gain at 5% become 800 and 250.
      for (const account of accounts) account.gain += worthOf(account) * plan.rendementAnnuel;
    },
    save: (contribution) => {
      // Read once, before any account receives its part; a total that grew during the loop would
      // make the shares add up to less than 1.
      const invested = total();
      const { length } = accounts;
      for (const account of accounts) {
        // Accounts of 30,000 and 10,000 get 3,000 and 1,000 out of 4,000. When all are empty, they
        // get equal parts.
        const share = invested > 0 ? worthOf(account) / invested : 1 / length;
        account.principal += contribution * share;
      }
    },
    withdraw: (wanted) => {
      const year = { gross: 0, tax: 0 };
      let missing = wanted;
      for (const account of inOrder) {
        if (missing <= NOTHING_EUR) break;
        if (worthOf(account) <= 1e-9) continue;
        const { net, gross, tax } = withdrawFrom(account, missing);
        // Counted after tax: the tax comes on top, out of the same account, and doesn't reduce
        // what is still owed.
        missing -= net;
        year.gross += gross;
        year.tax += tax;
      }
      // Tells that all accounts together couldn't pay the amount; the tolerance keeps a rounding
      // remainder from counting as a shortfall.
      return { ...year, isExhausted: missing > NOTHING_EUR };
    },
  });
  // Read after the run, since withdrawFrom adds to each impotTotal on the way. The results follow
  // the order of `comptes`, not that of the withdrawals.
  return { ...outcome, ordreRetrait, parCompte: accounts.map(({ result }) => result) };
}
