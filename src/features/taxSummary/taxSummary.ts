import type { Account, Titulaire } from "../../core/accounts/records";
import { accountOwnerId } from "../../core/accounts/rules";
import { toMillis } from "../../core/journal/engine";
import { isDividend } from "../../core/journal/families";
import {
  computeRealizedGains,
  findSplitsWithoutRatio,
  type GainMethod,
  type RealizedGain,
  type SplitWithoutRatio,
} from "../../core/journal/realizedGains";
import type { DividendEntry, Transaction } from "../../core/journal/records";
import { foreignTaxCredit } from "./foreignTaxCredit";

export interface TaxSummaryOptions {
  year: number;
  accountId?: string | undefined;
  ownerId?: string | undefined;
  /** Shown instead of the holder's id. */
  ownerLabel?: string | undefined;
  /** They tell whose an account is when it names nobody. */
  titulaires?: readonly Titulaire[];
  method?: GainMethod;
}

export interface TaxDividendLine {
  date: string;
  accountLabel: string;
  ticker: string;
  /** What reached the account. */
  amountEur: number;
  withholdingTaxEur: number;
  socialTaxEur: number;
  advancedIncomeTaxEur: number;
  grossEur: number;
  /** The journal entry that the line stands for. */
  entry: DividendEntry;
}

export const ALL_ACCOUNTS = "all-accounts";
export const ALL_OWNERS = "all-titulaires";

/** One year of the taxable securities accounts. Every amount is in EUR and unrounded. */
export interface TaxSummary {
  year: number;
  accountFilter: string;
  ownerFilter: string;
  method: GainMethod;
  sales: RealizedGain[];
  dividends: TaxDividendLine[];
  problematicSplits: SplitWithoutRatio[];
  /** Sales of more than was held: their gain is too high. */
  oversoldSales: RealizedGain[];
  totalRealizedGainEur: number;
  totalProceedsEur: number;
  totalProceedsGrossEur: number;
  totalFeesEur: number;
  totalCostBasisEur: number;
  totalDividendsNetEur: number;
  totalDividendsGrossEur: number;
  totalWithholdingTaxEur: number;
  totalWithholdingTaxImputableEur: number;
  totalSocialTaxEur: number;
  totalDividendsGrossSubjectToFrenchPsEur: number;
  totalAdvancedIncomeTaxEur: number;
}

/**
 * The accounts that the return's boxes for securities leave out. Only a securities account
 * is declared sale by sale; crypto assets and metals have forms of their own.
 */
export function exemptAccountIds(accounts: readonly Account[]): Set<string> {
  return new Set(accounts.filter(({ type }) => type !== "cto").map(({ id }) => id));
}

export function ownerAccountIds(
  accounts: readonly Account[],
  { ownerId, titulaires = [] }: Pick<TaxSummaryOptions, "ownerId" | "titulaires">,
): Set<string> | undefined {
  if (!ownerId) return undefined;
  const owned = accounts.filter((account) => accountOwnerId(account, titulaires) === ownerId);
  return new Set(owned.map(({ id }) => id));
}

export function filterByAccountIds(
  entries: readonly Transaction[],
  accountIds: ReadonlySet<string> | undefined,
): readonly Transaction[] {
  return accountIds ? entries.filter(({ accountId }) => accountIds.has(accountId)) : entries;
}

const sum = <Line>(lines: readonly Line[], amount: (line: Line) => number) =>
  lines.reduce((total, line) => total + amount(line), 0);

export function taxSummary(
  entries: readonly Transaction[],
  accounts: readonly Account[],
  options: TaxSummaryOptions,
): TaxSummary {
  const { year, accountId, ownerId, ownerLabel, method = "cmp" } = options;
  const exempt = exemptAccountIds(accounts);
  // Entries of an account that is gone are declared all the same.
  const declared = filterByAccountIds(entries, ownerAccountIds(accounts, options)).filter(
    (entry) => !exempt.has(entry.accountId),
  );
  const fromDate = `${year}-01-01T00:00:00.000Z`;
  const toDate = `${year}-12-31T23:59:59.999Z`;
  const sales = computeRealizedGains(declared, { accountId, fromDate, toDate, method });
  const dividends = declared
    .filter(isDividend)
    .filter((entry) => {
      const instant = toMillis(entry.date);
      const isInYear = instant >= toMillis(fromDate) && instant <= toMillis(toDate);
      return isInYear && (!accountId || entry.accountId === accountId);
    })
    .map((entry) => dividendLine(entry, accountLabel(accounts, entry.accountId)))
    .sort((a, b) => (a.date < b.date ? -1 : Number(a.date > b.date)));

  return {
    year,
    accountFilter: accountId ?? ALL_ACCOUNTS,
    ownerFilter: ownerId ? ownerLabel || ownerId : ALL_OWNERS,
    method,
    sales,
    dividends,
    problematicSplits: findSplitsWithoutRatio(declared, { year, accountId }),
    oversoldSales: sales.filter(({ oversoldQty = 0 }) => oversoldQty > 0),
    totalRealizedGainEur: sum(sales, (sale) => sale.gainEur),
    totalProceedsEur: sum(sales, (sale) => sale.proceedsEur),
    totalProceedsGrossEur: sum(sales, (sale) => sale.proceedsGrossEur),
    totalFeesEur: sum(sales, (sale) => sale.feeEur),
    totalCostBasisEur: sum(sales, (sale) => sale.costBasisEur),
    totalDividendsNetEur: sum(dividends, (line) => line.amountEur),
    totalDividendsGrossEur: sum(dividends, (line) => line.grossEur),
    totalWithholdingTaxEur: sum(dividends, (line) => line.withholdingTaxEur),
    totalWithholdingTaxImputableEur: sum(dividends, (line) =>
      foreignTaxCredit(line.withholdingTaxEur, line.grossEur, line.ticker),
    ),
    totalSocialTaxEur: sum(dividends, (line) => line.socialTaxEur),
    totalDividendsGrossSubjectToFrenchPsEur: sum(dividends, (line) =>
      line.socialTaxEur === 0 ? 0 : line.grossEur,
    ),
    totalAdvancedIncomeTaxEur: sum(dividends, (line) => line.advancedIncomeTaxEur),
  };
}

/** The account's label, or its id once it is gone. */
export function accountLabel(accounts: readonly Account[], accountId: string): string {
  return accounts.find(({ id }) => id === accountId)?.label ?? accountId;
}

function dividendLine(entry: DividendEntry, label: string): TaxDividendLine {
  const { date, ticker, amountEur } = entry;
  const { withholdingTaxEur = 0, socialTaxEur = 0, advancedIncomeTaxEur = 0 } = entry;
  return {
    date,
    accountLabel: label,
    ticker,
    amountEur,
    withholdingTaxEur,
    socialTaxEur,
    advancedIncomeTaxEur,
    grossEur: amountEur + withholdingTaxEur + socialTaxEur + advancedIncomeTaxEur,
    entry,
  };
}

export type TaxBoxCode = "3VG" | "3VH" | "2DC" | "2CG" | "2AB" | "2CA" | "2BH" | "2CK";

export interface TaxBox {
  code: TaxBoxCode;
  /** Null: only the broker's own form has it. */
  amountEur: number | null;
}

/** The boxes of form 2042, in the order in which they are shown. */
export function taxBoxes(summary: TaxSummary): TaxBox[] {
  const gain = summary.totalRealizedGainEur;
  const known = (amountEur: number) => (amountEur === 0 ? null : amountEur);
  return [
    { code: gain >= 0 ? "3VG" : "3VH", amountEur: Math.abs(gain) },
    { code: "2DC", amountEur: summary.totalDividendsGrossEur },
    { code: "2CG", amountEur: known(summary.totalDividendsGrossSubjectToFrenchPsEur) },
    { code: "2AB", amountEur: known(summary.totalWithholdingTaxImputableEur) },
    { code: "2CA", amountEur: null },
    { code: "2BH", amountEur: null },
    { code: "2CK", amountEur: known(summary.totalAdvancedIncomeTaxEur) },
  ];
}
