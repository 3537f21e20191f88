import { groupBy } from "../../core/format/groupBy";
import { roundCents, sum } from "../../core/format/numbers";
import { isDividend, isSecurityEntry, securityOf } from "../../core/journal/families";
import { isCounterEntry, takesBack } from "../../core/journal/reading/counterEntries";
import type { DividendEntry, Transaction } from "../../core/journal/records";
import {
  findSecurity,
  isinOf,
  type MarketSymbols,
  type SecurityName,
  symbolOf,
} from "../../core/reference/securities";
import { splitHeldBack } from "../../core/tax/dividendTaxes";
import { foreignTaxCredit } from "../../core/tax/foreignTaxCredit";
import { foreignTaxOf, heldBackFrom } from "../journal/form/dividendForm";

export interface TaxDividendLine {
  date: string;
  ticker: string;
  /** What reached the account. */
  amountEur: number;
  withholdingTaxEur: number;
  socialTaxEur: number;
  advancedIncomeTaxEur: number;
  grossEur: number;
  /** As the market calls it. */
  security: SecurityName;
  /** The journal entry that the line stands for. */
  entry: DividendEntry;
}

/** All that were ever paid, oldest first, each with its taxes as far as anybody has told them. */
export function dividendLines(
  entries: readonly Transaction[],
  securities: readonly SecurityName[],
  marketSymbols: MarketSymbols,
): TaxDividendLine[] {
  const securityFor = securityFinder(entries, securities, marketSymbols);
  const dividends = entries
    .filter(isDividend)
    .map((entry) => {
      const security = securityFor(entry);
      return { security, entry: { ...entry, ...(security.isin && { isin: security.isin }) } };
    })
    .sort((a, b) => (a.entry.date < b.entry.date ? -1 : Number(a.entry.date > b.entry.date)));
  const foreignShareOf = foreignShareFinder(dividends);
  return dividends.map((paid) =>
    lineOf({ ...paid, entry: withTaxesTold(paid, foreignShareOf(paid)) }),
  );
}

/** Not every entry of a security repeats its ISIN, and some brokers know it by its name alone. */
function securityFinder(
  entries: readonly Transaction[],
  securities: readonly SecurityName[],
  marketSymbols: MarketSymbols,
) {
  const known = new Map<string, SecurityName>();
  const learn = (security: SecurityName) => {
    if (security.isin) known.set(`${security.ticker}|${security.isin}`, security);
  };
  for (const entry of entries) if (isSecurityEntry(entry)) learn(securityOf(entry));
  securities.forEach(learn);
  const list = [...known.values()];
  const found = new Map<string, string | undefined>();
  const findIsin = (security: SecurityName) => {
    const key = `${security.ticker}|${security.devise}`;
    if (!found.has(key)) found.set(key, findSecurity(list, security)?.isin);
    return found.get(key);
  };
  return (entry: DividendEntry): SecurityName => {
    const security = securityOf(entry);
    const ticker = symbolOf(security, marketSymbols) ?? security.ticker;
    return { ...security, ticker, isin: isinOf(security) ?? findIsin(security) };
  };
}

interface PaidDividend {
  security: SecurityName;
  entry: DividendEntry;
}

/** Another country keeps the same part of all dividends of a security: the user says it of one of them. */
function foreignShareFinder(dividends: readonly PaidDividend[]) {
  const keyOf = ({ security }: PaidDividend) => isinOf(security) ?? security.ticker;
  const answers = groupBy(
    dividends.flatMap((paid) => {
      const { source, userEdited, date, amountEur } = paid.entry;
      const foreignEur = source === "manual" || userEdited ? foreignTaxOf(paid.entry) : undefined;
      const grossEur = amountEur + (heldBackFrom(paid.entry) ?? 0);
      if (foreignEur === undefined || grossEur <= 0) return [];
      return { key: keyOf(paid), date, share: foreignEur / grossEur };
    }),
    ({ key }) => key,
  );
  return (paid: PaidDividend): number | undefined => {
    const ofSecurity = answers.get(keyOf(paid)) ?? [];
    return (ofSecurity.findLast(({ date }) => date <= paid.entry.date) ?? ofSecurity[0])?.share;
  };
}

/** What was held back in one sum, told apart as the form would do it today. */
function withTaxesTold(
  { entry, security }: PaidDividend,
  foreignShare: number | undefined,
): DividendEntry {
  const { date, amountEur, withholdingTaxEur = 0, untoldTax } = entry;
  if (untoldTax !== "kind") return entry;
  // What a broker takes back is split as it was when it was paid.
  const sign = Math.sign(amountEur + withholdingTaxEur);
  const grossEur = sign * (amountEur + withholdingTaxEur);
  const held = { day: date, security, heldEur: sign * withholdingTaxEur, grossEur };
  const alone = splitHeldBack(held);
  const taxes =
    alone.untoldTax && foreignShare !== undefined
      ? splitHeldBack({ ...held, foreignEur: roundCents(foreignShare * grossEur) })
      : alone;
  if (taxes.untoldTax) return entry;
  const { untoldTax: _, ...told } = entry;
  return {
    ...told,
    withholdingTaxEur: sign * (taxes.withholdingTaxEur ?? 0),
    socialTaxEur: sign * (taxes.socialTaxEur ?? 0),
    advancedIncomeTaxEur: sign * (taxes.advancedIncomeTaxEur ?? 0),
  };
}

function lineOf({ entry, security }: PaidDividend): TaxDividendLine {
  const { date, ticker } = entry;
  const amountEur = roundCents(entry.amountEur);
  const withholdingTaxEur = roundCents(entry.withholdingTaxEur ?? 0);
  const socialTaxEur = roundCents(entry.socialTaxEur ?? 0);
  const advancedIncomeTaxEur = roundCents(entry.advancedIncomeTaxEur ?? 0);
  return {
    date,
    ticker,
    amountEur,
    withholdingTaxEur,
    socialTaxEur,
    advancedIncomeTaxEur,
    grossEur: roundCents(amountEur + withholdingTaxEur + socialTaxEur + advancedIncomeTaxEur),
    security,
    entry,
  };
}

/**
 * The lines of each dividend: its tax may be corrected weeks later, and a broker may take all of it back
 * and pay it anew.
 */
function byDividend(lines: readonly TaxDividendLine[]): TaxDividendLine[][] {
  const ofDays = groupBy(lines, ({ entry }) => {
    const { accountId, ticker, date, valueDate = date } = entry;
    return [accountId, ticker, valueDate.slice(0, 10)].join("|");
  });
  const dividends: TaxDividendLine[][] = [];
  for (const ofDay of ofDays.values()) {
    const back = ofDay.map(({ entry }) => entry).find(isCounterEntry);
    const isMeant = ({ entry }: TaxDividendLine) =>
      back?.accountId === entry.accountId && back.ticker === entry.ticker && takesBack(back, entry);
    const meant = back && dividends.findLast((paid) => paid.some(isMeant));
    if (meant) meant.push(...ofDay);
    else dividends.push(ofDay);
  }
  return dividends;
}

function creditOf(lines: readonly TaxDividendLine[]): number {
  const [first] = lines;
  if (!first) return 0;
  const withheldEur = sum(lines.map((line) => line.withholdingTaxEur));
  const grossEur = sum(lines.map((line) => line.grossEur));
  return roundCents(
    foreignTaxCredit(roundCents(withheldEur), roundCents(grossEur), first.security),
  );
}

/** What a year adds to the credit of each dividend, or takes back of what an earlier year has had. */
export function foreignCreditSince(firstDay: string, lines: readonly TaxDividendLine[]): number {
  const credits = byDividend(lines).map(
    (paid) => creditOf(paid) - creditOf(paid.filter(({ date }) => date < firstDay)),
  );
  return roundCents(sum(credits));
}
