import type { Account } from "../../../core/accounts/records";
import { isContract, isPeaTypeAccount } from "../../../core/accounts/rules";
import { latestDay } from "../../../core/format/calendar";
import {
  isOfMoneyAlone,
  isSecurityEntry,
  isTrade,
  securityOf,
} from "../../../core/journal/families";
import { isSameImportedRow } from "../../../core/journal/importing/importedRows";
import { findToldAlready } from "../../../core/journal/importing/typedOverlap";
import { paymentFor } from "../../../core/journal/manualEntries";
import { isCancelledByHand, takesBack } from "../../../core/journal/reading/counterEntries";
import { sameSecurities } from "../../../core/journal/reading/securityNames";
import { dayOfEntry, isOnTop } from "../../../core/journal/reading/told";
import type { JournalEntry, ToldEntry } from "../../../core/journal/records";
import { datedFigures, dayTypedAfter } from "../../../core/portfolio/entering/datedFigures";
import { findSum, withoutMoneyOf } from "../../../core/portfolio/entering/moneyMoved";
import type { Facts } from "../../../core/portfolio/facts";
import { dayOfValue, isHeldByValue } from "../../../core/portfolio/lines/saidOfLine";
import { type PeaEligibility, peaEligibility } from "../../../core/reference/peaEligibility";
import { isSameSecurity } from "../../../core/reference/securities";
import { entryOfForm, withSuccessor } from "../form/buildManualTransaction";
import type { ManualTxForm } from "../form/formFields";

/** What the instrument information said of the chosen security. */
export interface PickedSecurity {
  exchange?: string | undefined;
  kind?: "ETF" | "ACTION" | undefined;
}

const GUARDED_TYPES = ["BUY", "SELL", "DIVIDEND", "DIVIDEND_DRIP"];

/** True where the guard has nothing to say. */
export function peaStatus(
  form: ManualTxForm,
  account: Pick<Account, "type"> | undefined,
  picked: PickedSecurity,
): PeaEligibility {
  const isGuarded = isPeaTypeAccount(account) && GUARDED_TYPES.includes(form.type);
  if (!isGuarded || !form.ticker.trim()) return true;
  return peaEligibility({
    ticker: form.ticker,
    devise: form.deviseInstrument,
    bourse: picked.exchange,
    type: picked.kind ?? (form.instrumentType === "Etf" ? "ETF" : undefined),
  });
}

/** The day on which the user typed figures that may hold the operation already. */
export function typedAfterEntry(form: ManualTxForm, facts: Facts): string | undefined {
  if (form.type === "FX_CONVERSION") return undefined;
  if (form.isOfMoney) return moneyTypedAfter(form, facts);
  const { accountId, date: day, ticker, isin, instrumentName: name } = form;
  const { deviseInstrument: devise, listedTicker } = form;
  const isListed = listedTicker !== "";
  const security = ticker.trim() ? { ticker, isin, name, devise, isListed } : undefined;
  return dayTypedAfter({ day, security }, datedFigures(accountId, facts), facts.marketSymbols);
}

/** The last value of a fund in euros may hold what happened on its very day; so may the account's amounts. */
function moneyTypedAfter({ type, ...form }: ManualTxForm, facts: Facts): string | undefined {
  const fund = findSum(facts.positions, form);
  const ofAccount = datedFigures(form.accountId, facts).filter(({ security }) => !security);
  const days = [
    ...(fund ? [dayOfValue(fund)] : []),
    ...(type === "INTEREST" ? [] : ofAccount.map(({ day }) => day)),
  ];
  return latestDay(days.filter((day) => day && day >= form.date));
}

/**
 * Whether what was typed since holds an entry: as the user has said, or as it is likely. A fund that is worth
 * less than its purchase, as a new one of 0 €, doesn't hold that.
 */
export function isHeldSince(
  entry: JournalEntry,
  typedAfter: string,
  { positions, transactions }: Facts,
): boolean {
  const stored = transactions.get(entry.id);
  const fund = isOfMoneyAlone(entry) && findSum(positions, entry);
  if (entry.type === "BUY" && fund) {
    const [before = fund] = withoutMoneyOf([fund], entry.id);
    const isValuedSince = (dayOfValue(before) ?? "") >= dayOfEntry(entry);
    const isWorthLess = (before.coursManuel ?? 0) < -entry.amountEur / (entry.fxRate || 1);
    if (isValuedSince && isWorthLess) return false;
  }
  if (!stored) return true;
  const day = dayOfEntry(entry);
  const isOfSameDay = fund && typedAfter === day && dayOfEntry(stored) === day;
  return isOfSameDay ? isHeldByValue(fund, entry.id) : !isOnTop(entry, typedAfter);
}

/** The row of a broker that tells already what the form says. */
export function rowToldAlready(form: ManualTxForm, facts: Facts): ToldEntry | undefined {
  const entry = entryOfForm(form, () => "new");
  // Of what is paid into a fund the broker tells the deposit, too.
  const payment = form.type === "CASH_DEPOSIT" && isTrade(entry) ? [paymentFor(entry)] : [];
  return findToldAlready([...withSuccessor(entry, form), ...payment], facts)[0];
}

/** What an account has already of an entry that the user moves there: one file may be read into both. */
export function rowToldThere(
  moved: JournalEntry,
  { transactions, marketSymbols }: Facts,
): ToldEntry | undefined {
  const there = [...transactions.values()].filter(
    ({ id, accountId }) => id !== moved.id && accountId === moved.accountId,
  );
  const isSame = sameSecurities([moved, ...(there as JournalEntry[])], marketSymbols);
  return there.find((other) => isSameImportedRow(other as JournalEntry, moved, isSame));
}

/** The user cancels an order, and none is like it: the shares and the money move, but its gain stays. */
export function isOrderMissing(form: ManualTxForm, { transactions }: Facts): boolean {
  const entry = entryOfForm(form, () => "new");
  if (!isCancelledByHand(entry)) return false;
  const security = securityOf(entry);
  return ![...transactions.values()].some(
    (order) =>
      order.accountId === entry.accountId &&
      isSecurityEntry(order) &&
      takesBack(entry, order) &&
      isSameSecurity(securityOf(order), security),
  );
}

/** Whether it is one of a contract without shares, as one in euros: the form asks for an amount then. */
export const isFundTraded = (form: ManualTxForm, account: Account | undefined, facts: Facts) =>
  (form.type === "BUY" || form.type === "SELL") &&
  form.ticker !== "" &&
  isContract(account) &&
  findSum(facts.positions, form) !== undefined;

/** What an entry says of shares. */
export const SHARE_FIELDS: readonly (keyof ManualTxForm)[] = [
  "date",
  "accountId",
  "ticker",
  "metalPreset",
  "quantity",
  "drippedQuantity",
  "ratioFrom",
  "ratioTo",
];
