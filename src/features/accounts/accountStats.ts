import type { Account } from "../../core/accounts/records";
import { gainOfAccount, isPeaTypeAccount, openingDayOf } from "../../core/accounts/rules";
import { percentOfMoney, sum } from "../../core/format/numbers";
import { type FiscalRates, latentTaxFamily } from "../../core/tax/fiscalRates";
import { peaEligibilityStatus } from "../../core/tax/holdingPeriods";
import { computeLatentTax, type LatentTax } from "../../core/tax/latentTax";
import {
  isGainKnown,
  linesAtCost,
  linesWithoutCost,
  summarizePortfolio,
  type ValuedPosition,
} from "../../core/valuation/valuation";

/** The figures of one account, in EUR. Null stands for what can't be told. */
export interface AccountStats {
  valeurPositionsEUR: number;
  /** Positions and cash. */
  valeurTotale: number;
  plusValueLatenteEUR: number | null;
  plusValueLatentePct: number | null;
  /** Against the net contributions, in percent. */
  perfGlobale: number | null;
  gainGlobal: number | null;
  nbPositions: number;
  /** Of them, those that count at their cost for want of a quote. */
  nbSansCours: number;
  /** Those whose gain isn't counted, for want of a cost. */
  nbSansCout: number;
  /** Since the previous close. */
  delta24hEUR: number | null;
  delta24hPct: number | null;
  /** On what a withdrawal of everything would be taxed. */
  gainImposableEUR: number;
  impotLatentEUR: number | null;
  valeurNetteFiscaliteEUR: number;
  tauxImpositionEffectifPct: number | null;
}

export function computeAccountStats(
  positions: readonly ValuedPosition[],
  account: Account,
  rates: FiscalRates,
  now = new Date(),
): AccountStats {
  const summary = summarizePortfolio(positions);
  const { valeurTotaleEUR, plusValueTotaleEUR, delta24hEUR } = summary;
  const valeurTotale = valeurTotaleEUR + account.liquidites;
  const gainGlobal = gainOfAccount(account, valeurTotale);
  const previousValue = valeurTotale - (delta24hEUR ?? 0);
  const gainImposableEUR = taxedGainOf(account, positions, gainGlobal);
  const tax = latentTaxOf(account, positions, gainImposableEUR, rates, now);
  return {
    valeurPositionsEUR: valeurTotaleEUR,
    valeurTotale,
    plusValueLatenteEUR: isGainKnown(positions) ? plusValueTotaleEUR : null,
    plusValueLatentePct: isGainKnown(positions) ? summary.plusValuePct : null,
    perfGlobale: gainGlobal === null ? null : percentOfMoney(gainGlobal, account.apportsNets),
    gainGlobal,
    nbPositions: positions.length,
    nbSansCours: linesAtCost(positions).length,
    nbSansCout: linesWithoutCost(positions).length,
    delta24hEUR,
    delta24hPct: delta24hEUR === null ? null : percentOfMoney(delta24hEUR, previousValue),
    gainImposableEUR,
    impotLatentEUR: tax?.impotLatent ?? null,
    valeurNetteFiscaliteEUR: valeurTotale - (tax?.impotLatent ?? 0),
    tauxImpositionEffectifPct: tax ? tax.taux * 100 : null,
  };
}

function taxedGainOf(
  { type }: Account,
  positions: readonly ValuedPosition[],
  gainGlobal: number | null,
): number {
  const family = latentTaxFamily(type);
  // What was sold within a plan is taxed once the money leaves it.
  if (family === "pea" && gainGlobal !== null) return Math.max(0, gainGlobal);
  const gains = positions.map((position) => position.plusValueEUR);
  // Losses are set off against gains where the law does so.
  return family ? Math.max(0, sum(gains)) : sum(gains.map((gain) => Math.max(0, gain)));
}

function latentTaxOf(
  account: Account,
  positions: readonly ValuedPosition[],
  plusValueEUR: number,
  rates: FiscalRates,
  now: Date,
): LatentTax | null {
  const { type, tauxImpositionMoyenPct } = account;
  const openedOn = isPeaTypeAccount(account) && openingDayOf(account);
  const isYoungPea = openedOn && peaEligibilityStatus(openedOn, now).status !== "eligible";
  // Money taken out of a PEA before five years is taxed like that of a securities account.
  const regime = isYoungPea ? "cto" : latentTaxFamily(type);
  const grossBaseEUR =
    type === "metaux" ? sum(positions.map((position) => position.valeurTotaleEUR)) : undefined;
  return computeLatentTax(
    { plusValueEUR, regime, overrideRatePct: tauxImpositionMoyenPct, grossBaseEUR },
    rates,
  );
}

const TYPE_RANKS: Partial<Record<Account["type"], number>> = { pea: 0, "pea-pme": 1 };
const LAST_RANK = 2;

const compareCodes = (a: string, b: string) => (a < b ? -1 : Number(a > b));

/** PEA first, then the oldest; of the archived ones the latest closed first. */
export function orderAccounts(accounts: readonly Account[]): {
  active: Account[];
  archived: Account[];
} {
  const rank = ({ type }: Account) => TYPE_RANKS[type] ?? LAST_RANK;
  return {
    active: accounts
      .filter((account) => !account.archivedAt)
      .sort((a, b) => rank(a) - rank(b) || compareCodes(a.createdAt, b.createdAt)),
    archived: accounts
      .filter((account) => account.archivedAt)
      .sort((a, b) => compareCodes(b.archivedAt ?? "", a.archivedAt ?? "")),
  };
}
