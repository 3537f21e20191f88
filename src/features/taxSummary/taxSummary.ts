import type { Account, Titulaire } from "../../core/accounts/records";
import { accountOwnerId, isPeaTypeAccount, openingDayOf } from "../../core/accounts/rules";
import { roundCents } from "../../core/format/numbers";
import { toMillis } from "../../core/journal/engine";
import { isDividend, isSecurityEntry, isTrade, securityOf } from "../../core/journal/families";
import { isAtRateOfTyping, lacksExchangeRate } from "../../core/journal/lacksExchangeRate";
import { sortTransactions } from "../../core/journal/order";
import { untoldOrders } from "../../core/journal/orderOfDay";
import {
  type Asked,
  type Question,
  questionOfOrder,
  questionsOf,
  questionsOfYear,
} from "../../core/journal/questions";
import {
  computeRealizedGains,
  findSplitsWithoutRatio,
  type GainMethod,
  type RealizedGain,
  type SplitWithoutRatio,
} from "../../core/journal/realizedGains";
import type { DividendEntry, TradeEntry, Transaction } from "../../core/journal/records";
import { securityKey } from "../../core/journal/securityKey";
import { emptyJournal } from "../../core/journal/storedJournal";
import type { UntoldHolding } from "../../core/portfolio/holdings/untoldHoldings";
import { isPayment } from "../../core/portfolio/lines/playSaid";
import type { Position } from "../../core/portfolio/records";
import { isCryptoAsset } from "../../core/reference/cryptos";
import {
  type MarketSymbols,
  type SecurityName,
  symbolOf,
  tickersOf,
} from "../../core/reference/securities";
import { isTaxWrappedAccountType } from "../../core/tax/fiscalRates";
import { peaEligibilityStatus } from "../../core/tax/holdingPeriods";
import { isSettledNextYear } from "../../core/tax/settlement";
import { journalTickerNamer } from "../../core/valuation/shownTicker";
import { i18n } from "../../i18n/i18n";
import { coinsOrFunds, mayBeCoin } from "./coinsOrFunds";
import { dividendLines, foreignCreditSince, type TaxDividendLine } from "./dividendLines";
import { type PartlyKnown, partlyKnown, type TypedLine } from "./partlyKnown";

export interface TaxSummaryOptions {
  year: number;
  accountId?: string | undefined;
  ownerId?: string | undefined;
  /** Shown instead of the holder's id. */
  ownerLabel?: string | undefined;
  /** They tell whose an account is when it names nobody. */
  titulaires?: readonly Titulaire[];
  method?: GainMethod;
  /** The lines of the portfolio: they may know an ISIN, a name or a kind that the journal lacks. */
  securities?: readonly (SecurityName &
    Partial<TypedLine & Pick<Position, "nom" | "type" | "said">>)[];
  marketSymbols?: MarketSymbols;
  /** Rows that nobody could read, and what the user has answered. */
  asked?: Asked;
  /** Securities of which some shares were there before all that is told. */
  untold?: readonly UntoldHolding[];
}

export const ALL_ACCOUNTS = "all-accounts";
export const ALL_OWNERS = "all-titulaires";

/**
 * One year of the taxable securities accounts, in EUR. Each line is rounded to the cent, as it is
 * shown, so that a total is the sum of its lines.
 */
export interface TaxSummary {
  year: number;
  /** What people call the security of a ticker. */
  nameOf: (ticker: string) => string;
  accountFilter: string;
  ownerFilter: string;
  method: GainMethod;
  sales: RealizedGain[];
  dividends: TaxDividendLine[];
  problematicSplits: SplitWithoutRatio[];
  /** Sales of more than was held: their gain is too high. */
  oversoldSales: RealizedGain[];
  /** Sales of shares whose cost nobody has told: it counts as none, and their gain is too high. */
  salesWithoutCost: RealizedGain[];
  /** Sales seem covered by purchases, but their cost lacks the shares that were there before. */
  untoldShares: UntoldHolding[];
  /** Amounts in another currency that were taken for euros. */
  entriesWithoutRate: (TradeEntry | DividendEntry)[];
  /** Purchases in another currency whose day, and so whose rate, nobody has told. */
  entriesAtTypedRate: TradeEntry[];
  /** What only the user can say of the year's securities, and what he has set aside of it. */
  questions: Question[];
  /** Of the sales, those that January settles: the law counts them in the next year. */
  settledNextYear: RealizedGain[];
  /** Last year's, which the law counts in this one. */
  settledThisYear: RealizedGain[];
  /** Their tax may be foreign or French, which no file tells: they have no part in the credit. */
  dividendsOfMixedTax: TaxDividendLine[];
  /** Only what was received is known of them: what they were before tax may be more. */
  dividendsAfterTax: TaxDividendLine[];
  /** Of these, sales and dividends of the year may be missing. */
  partlyKnown: PartlyKnown[];
  /** Envelopes with a taxed withdrawal: its boxes stand in the form of whoever keeps them. */
  taxedWithdrawals: Account[];
  /** Crypto-assets that the year brought money for, by name: wherever they are held, their forms are others. */
  cryptoLeftOut: string[];
  /** The accounts that received interest, by their labels: no box here counts it. */
  interestLeftOut: string[];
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
function exemptAccountIds(accounts: readonly Account[]): Set<string> {
  return new Set(accounts.filter(({ type }) => type !== "cto").map(({ id }) => id));
}

function ownerAccountIds(
  accounts: readonly Account[],
  { ownerId, titulaires = [] }: Pick<TaxSummaryOptions, "ownerId" | "titulaires">,
): Set<string> | undefined {
  if (!ownerId) return undefined;
  const owned = accounts.filter((account) => accountOwnerId(account, titulaires) === ownerId);
  return new Set(owned.map(({ id }) => id));
}

function filterByAccountIds(
  entries: readonly Transaction[],
  accountIds: ReadonlySet<string> | undefined,
): readonly Transaction[] {
  return accountIds ? entries.filter(({ accountId }) => accountIds.has(accountId)) : entries;
}

const sum = <Line>(lines: readonly Line[], amount: (line: Line) => number) =>
  roundCents(lines.reduce((total, line) => total + amount(line), 0));

/** What a sale has brought is the difference of the two amounts beside it. */
function inCents(sale: RealizedGain): RealizedGain {
  const proceedsEur = roundCents(sale.proceedsEur);
  const feeEur = roundCents(sale.feeEur);
  const costBasisEur = roundCents(sale.costBasisEur);
  return {
    ...sale,
    proceedsEur,
    feeEur,
    proceedsGrossEur: roundCents(proceedsEur + feeEur),
    costBasisEur,
    gainEur: roundCents(proceedsEur - costBasisEur),
  };
}

export function taxSummary(
  entries: readonly Transaction[],
  accounts: readonly Account[],
  options: TaxSummaryOptions,
): TaxSummary {
  const { year, accountId, ownerId, ownerLabel, method = "cmp" } = options;
  const { securities = [], marketSymbols = {}, asked = emptyJournal(), untold = [] } = options;
  const exempt = exemptAccountIds(accounts);
  const ownIds = ownerAccountIds(accounts, options);
  const owned = filterByAccountIds(entries, ownIds);
  const isCrypto = cryptoFinder(accounts, exempt, securities, marketSymbols);
  // Entries of an account that is gone are declared all the same.
  const taxed = owned.filter((entry) => !exempt.has(entry.accountId) && !isCrypto(entry));
  const isOpen = (entry: Transaction) => isSecurityEntry(entry) && mayBeCoin(entry, marketSymbols);
  const declared = taxed.filter((entry) => !isOpen(entry));
  const fromDate = `${year}-01-01T00:00:00.000Z`;
  const toDate = `${year}-12-31T23:59:59.999Z`;
  const lastDecember = `${year - 1}-12-01T00:00:00.000Z`;
  const gains = computeRealizedGains(declared, {
    accountId,
    fromDate: lastDecember,
    toDate,
    method,
  }).map(inCents);
  const isOfLastYear = ({ date }: RealizedGain) => toMillis(date) < toMillis(fromDate);
  const sales = gains.filter((sale) => !isOfLastYear(sale));
  const isSettledLater = settlementFinder(marketSymbols);
  const settledThisYear = gains.filter(isOfLastYear).filter(isSettledLater);
  const isOfYear = (entry: OfAccount) => {
    const instant = toMillis(entry.date);
    const isInYear = instant >= toMillis(fromDate) && instant <= toMillis(toDate);
    return isInYear && (!accountId || entry.accountId === accountId);
  };
  const paidSoFar = dividendLines(declared, securities, marketSymbols).filter(
    ({ entry }) =>
      toMillis(entry.date) <= toMillis(toDate) && (!accountId || entry.accountId === accountId),
  );
  const dividends = paidSoFar.filter(({ entry }) => isOfYear(entry));
  const isOfMixedTax = ({ entry }: TaxDividendLine) => entry.untoldTax === "kind";
  const tradesOfSold = tradesOf(sales, declared);
  const isInScope = (id: string) =>
    !exempt.has(id) && (ownIds?.has(id) ?? true) && (!accountId || id === accountId);

  return {
    year,
    nameOf: journalTickerNamer(entries, securities, marketSymbols),
    accountFilter: accountId ?? ALL_ACCOUNTS,
    ownerFilter: ownerId ? ownerLabel || ownerId : ALL_OWNERS,
    method,
    sales,
    dividends,
    problematicSplits: findSplitsWithoutRatio(declared, { year, accountId }),
    oversoldSales: sales.filter(({ oversoldQty = 0 }) => oversoldQty > 0),
    salesWithoutCost: sales.filter(
      ({ isCostUnknown, oversoldQty }) => isCostUnknown && !oversoldQty,
    ),
    untoldShares: untold.filter(({ security: { key }, since }) =>
      sales.some(
        (sale) =>
          securityKey(sale.accountId, sale.ticker) === key &&
          sale.date.slice(0, 10) >= since &&
          !isGainInDoubt(sale),
      ),
    ),
    entriesWithoutRate: sortTransactions([
      ...tradesOfSold.filter(lacksExchangeRate),
      ...dividends.map(({ entry }) => entry).filter(lacksExchangeRate),
    ]),
    questions: [
      // The splits without a ratio are listed with the sales that hang on them.
      ...questionsOfYear(questionsOf(declared, asked), declared, year).filter(
        ({ kind }) => kind !== "splitSize",
      ),
      ...(method === "cmp" ? untoldOrders(declared, year).map(questionOfOrder) : []),
      ...coinsOrFunds(taxed.filter(isOfYear), marketSymbols),
    ].filter((question) => isInScope(question.accountId)),
    entriesAtTypedRate: tradesOfSold.filter(isAtRateOfTyping),
    settledNextYear: sales.filter(isSettledLater),
    settledThisYear,
    dividendsOfMixedTax: dividends.filter(isOfMixedTax),
    dividendsAfterTax: dividends.filter(({ entry }) => entry.untoldTax === "amount"),
    partlyKnown: partlyKnown(
      accounts.filter(({ id }) => isInScope(id)),
      declared,
      securities,
      year,
    ),
    taxedWithdrawals: taxedWithdrawals(
      [...owned.filter(isWithdrawal), ...withdrawalsFromFunds(securities, accounts)]
        .filter((entry) => ownIds?.has(entry.accountId) ?? true)
        .filter(isOfYear),
      accounts,
    ),
    cryptoLeftOut: namesOfPaying(owned.filter(isOfYear).filter(isCrypto)),
    interestLeftOut: [
      ...new Set(
        declared
          .filter((entry) => entry.type === "INTEREST" && entry.amountEur > 0)
          .filter(isOfYear)
          .map((entry) => accountLabel(accounts, entry.accountId)),
      ),
    ],
    totalRealizedGainEur: sum(sales, (sale) => sale.gainEur),
    totalProceedsEur: sum(sales, (sale) => sale.proceedsEur),
    totalProceedsGrossEur: sum(sales, (sale) => sale.proceedsGrossEur),
    totalFeesEur: sum(sales, (sale) => sale.feeEur),
    totalCostBasisEur: sum(sales, (sale) => sale.costBasisEur),
    totalDividendsNetEur: sum(dividends, (line) => line.amountEur),
    totalDividendsGrossEur: sum(dividends, (line) => line.grossEur),
    totalWithholdingTaxEur: sum(dividends, (line) => line.withholdingTaxEur),
    totalWithholdingTaxImputableEur: foreignCreditSince(
      fromDate,
      paidSoFar.filter((line) => !isOfMixedTax(line)),
    ),
    totalSocialTaxEur: sum(dividends, (line) => line.socialTaxEur),
    totalDividendsGrossSubjectToFrenchPsEur: sum(dividends, (line) =>
      line.socialTaxEur === 0 ? 0 : line.grossEur,
    ),
    totalAdvancedIncomeTaxEur: sum(dividends, (line) => line.advancedIncomeTaxEur),
  };
}

function settlementFinder(marketSymbols: MarketSymbols) {
  return ({ entry }: RealizedGain): boolean => {
    const { date, valueDate, asRead } = entry;
    const security = securityOf(entry);
    const ticker = symbolOf(security, marketSymbols) ?? security.ticker;
    // The broker's value date isn't that of the day to which the user has corrected the sale.
    const told = asRead?.date ? undefined : valueDate;
    return isSettledNextYear({ date, valueDate: told, security: { ...security, ticker } });
  };
}

/**
 * Finds the crypto-assets of securities accounts and wallets. A line of the portfolio may know better
 * than the symbol, and a wallet holds nothing else.
 */
function cryptoFinder(
  accounts: readonly Account[],
  exempt: ReadonlySet<string>,
  securities: NonNullable<TaxSummaryOptions["securities"]>,
  marketSymbols: MarketSymbols,
) {
  const wallets = new Set(accounts.filter(({ type }) => type === "crypto").map(({ id }) => id));
  const lines = securities.filter(({ type }) => type === "CRYPTO").flatMap(tickersOf);
  const tickers = new Set(lines);
  return (entry: Transaction): boolean => {
    if (!isSecurityEntry(entry)) return false;
    if (exempt.has(entry.accountId)) return wallets.has(entry.accountId);
    const security = securityOf(entry);
    const ticker = symbolOf(security, marketSymbols) ?? entry.ticker;
    return tickers.has(entry.ticker) || isCryptoAsset({ ...security, ticker });
  };
}

function namesOfPaying(entries: readonly Transaction[]): string[] {
  const paying = entries
    .filter(isSecurityEntry)
    .filter((entry) => entry.type === "SELL" || isDividend(entry));
  return [...new Set(paying.map(({ instrumentName, ticker }) => instrumentName || ticker))];
}

/** Those that the gains are made of. */
function tradesOf(sales: readonly RealizedGain[], entries: readonly Transaction[]): TradeEntry[] {
  const sold = new Set(sales.map(({ accountId, ticker }) => securityKey(accountId, ticker)));
  const last = sales.at(-1)?.date ?? "";
  return entries.filter(isTrade).filter(({ accountId, ticker, date }) => {
    return date <= last && sold.has(securityKey(accountId, ticker));
  });
}

type OfAccount = Pick<Transaction, "accountId" | "date">;

const isWithdrawal = ({ type, opening }: Transaction) => type === "CASH_WITHDRAWAL" && !opening;

/** What the first versions took out of a fund that the user values himself isn't in the journal. */
function withdrawalsFromFunds(
  lines: NonNullable<TaxSummaryOptions["securities"]>,
  accounts: readonly Account[],
): OfAccount[] {
  const ofLines = lines.flatMap(({ compteId: accountId = "", said = [] }) =>
    said
      .filter(isPayment)
      .flatMap(({ date, montant, entry }) => (montant < 0 && !entry ? { accountId, date } : [])),
  );
  // A fund that is gone has left its note on the account.
  const ofAccounts = accounts.flatMap(({ id: accountId, apportsAjoutes = [] }) =>
    apportsAjoutes.flatMap(({ date, montantEur }) => (montantEur < 0 ? { accountId, date } : [])),
  );
  return [...ofLines, ...ofAccounts];
}

/**
 * A plan for shares that is older than five years pays out without income tax. What an account
 * began with is the balance of many years, not a withdrawal of this one.
 */
function taxedWithdrawals(withdrawals: readonly OfAccount[], accounts: readonly Account[]) {
  return accounts.flatMap((account) => {
    const { id, type, label } = account;
    const ofAccount = withdrawals.filter(({ accountId }) => accountId === id);
    if (!isTaxWrappedAccountType(type) || ofAccount.length === 0) return [];
    if (!isPeaTypeAccount(account)) return [account];
    const openedOn = openingDayOf(account);
    if (!openedOn) return [{ ...account, label: i18n.t("ifuExport.ifYoung", { label }) }];
    const isYoung = ofAccount.some(({ date }) => {
      const day = new Date(`${date.slice(0, 10)}T00:00`);
      return peaEligibilityStatus(openedOn, day).status !== "eligible";
    });
    return isYoung ? [account] : [];
  });
}

/** The account's label, or its id once it is gone. */
export function accountLabel(accounts: readonly Account[], accountId: string): string {
  return accounts.find(({ id }) => id === accountId)?.label ?? accountId;
}

/** Each security once. */
export const namesOfDividends = (
  { nameOf }: Pick<TaxSummary, "nameOf">,
  dividends: readonly TaxDividendLine[],
) => [...new Set(dividends.map(({ ticker }) => nameOf(ticker)))];

export type TaxBoxCode = "3VG" | "3VH" | "2DC" | "2CG" | "2AB" | "2CA" | "2BH" | "2CK";

export interface TaxBox {
  code: TaxBoxCode;
  /** Null: only the broker's own form has it. */
  amountEur: number | null;
}

const boxOfGain = (gainEur: number): TaxBox => ({
  code: gainEur >= 0 ? "3VG" : "3VH",
  amountEur: Math.abs(gainEur),
});

/** Nobody knows all that the shares have cost: the summary of the sale's own year says what to do. */
export const isGainInDoubt = ({ oversoldQty = 0, isCostUnknown }: RealizedGain) =>
  oversoldQty > 0 || isCostUnknown === true;

/** What the broker's own form has there: he counts a sale in the year that settles it. */
export function settledGainBox(summary: TaxSummary): TaxBox {
  const { totalRealizedGainEur, settledNextYear, settledThisYear } = summary;
  const gainOf = (sales: readonly RealizedGain[]) => sum(sales, ({ gainEur }) => gainEur);
  return boxOfGain(
    roundCents(totalRealizedGainEur - gainOf(settledNextYear) + gainOf(settledThisYear)),
  );
}

/** The boxes of form 2042, in the order in which they are shown. */
export function taxBoxes(summary: TaxSummary): TaxBox[] {
  const known = (amountEur: number) => (amountEur === 0 ? null : amountEur);
  return [
    boxOfGain(summary.totalRealizedGainEur),
    { code: "2DC", amountEur: summary.totalDividendsGrossEur },
    { code: "2BH", amountEur: known(summary.totalDividendsGrossSubjectToFrenchPsEur) },
    { code: "2AB", amountEur: known(summary.totalWithholdingTaxImputableEur) },
    { code: "2CA", amountEur: null },
    { code: "2CG", amountEur: null },
    { code: "2CK", amountEur: known(summary.totalAdvancedIncomeTaxEur) },
  ];
}

/** For how many reasons the boxes may be wrong: the user can clear each of them up. */
export function countOpenPoints(summary: TaxSummary): number {
  const lists: (readonly unknown[])[] = [
    summary.questions.filter(({ isDismissed }) => !isDismissed),
    summary.problematicSplits,
    summary.oversoldSales,
    summary.salesWithoutCost,
    summary.untoldShares,
    summary.entriesWithoutRate,
    summary.entriesAtTypedRate,
    summary.dividendsAfterTax,
    namesOfDividends(summary, summary.dividendsOfMixedTax),
    summary.partlyKnown,
  ];
  return lists.reduce((count, list) => count + list.length, 0);
}
