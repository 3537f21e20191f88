import type { Account } from "../../../core/accounts/records";
import { isPeaTypeAccount } from "../../../core/accounts/rules";
import { parseAmount } from "../../../core/format/parseAmount";
import { buildBuy, dateOfManualEntry } from "../../../core/journal/manualEntries";
import { computeRealizedGains } from "../../../core/journal/realizedGains";
import type { TradeEntry, Transaction } from "../../../core/journal/records";
import { withTickerOfJournal } from "../../../core/journal/tickerOfJournal";
import { dayTypedAfter, figuresKeptByHand } from "../../../core/portfolio/keptByHand";
import { type PeaEligibility, peaEligibility } from "../../../core/reference/peaEligibility";
import { type Holdings, handKeptSharesBefore } from "../../../core/valuation/handKeptShares";
import type { ManualTxForm } from "../form/manualTxForm";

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
export function typedAfterEntry(form: ManualTxForm, holdings: Holdings): string | undefined {
  if (form.type === "FX_CONVERSION") return undefined;
  const { accountId, date: day, ticker, isin, deviseInstrument: devise } = form;
  const security = ticker.trim() ? { ticker, isin, devise } : undefined;
  return dayTypedAfter({ day, security }, figuresKeptByHand(accountId, holdings));
}

export interface Oversell {
  sold: number;
  held: number;
}

const ROUNDING = 1e-6;

/** Shares that were sold although the journal held none on that day. */
function countUnheldSales(entries: Transaction[]): number {
  return computeRealizedGains(entries).reduce((sum, { oversoldQty = 0 }) => sum + oversoldQty, 0);
}

/**
 * A sale of more than is held would make a gain out of nothing, and a wrong tax return. That
 * may be the sale itself, on its day, or a later one that it leaves without shares. What the
 * account keeps by hand is held too.
 */
export function findOversell(
  form: ManualTxForm,
  holdings: Holdings,
  editedId?: string,
): Oversell | null {
  const { type, date, accountId, ticker } = form;
  const sold = parseAmount(form.quantity);
  if (type !== "SELL" || !date || !accountId || !ticker.trim() || sold === null) return null;
  const typedSale: TradeEntry = {
    id: editedId ?? "",
    type,
    date: dateOfManualEntry(date),
    accountId,
    source: "manual",
    ticker,
    quantity: sold,
    priceLocal: 0,
    deviseInstrument: form.deviseInstrument,
    fxRate: 1,
    amountEur: 0,
  };
  const { journal, marketSymbols = {} } = holdings;
  const sale = withTickerOfJournal(typedSale, journal, marketSymbols);
  const handKept = handKeptSharesBefore([sale], holdings).map(({ line }) =>
    buildBuy({
      accountId,
      date: "0001-01-01", // before whatever is sold
      ticker: sale.ticker,
      quantity: line.quantite,
      priceLocal: 0,
      deviseInstrument: form.deviseInstrument,
      fxRate: 1,
    }),
  );
  const others = journal
    .filter(
      (entry) =>
        entry.id !== editedId &&
        entry.accountId === accountId &&
        "ticker" in entry &&
        entry.ticker === sale.ticker,
    )
    .concat(handKept);
  const unheld = countUnheldSales([...others, sale]) - countUnheldSales(others);
  return unheld > ROUNDING ? { sold, held: Math.max(0, sold - unheld) } : null;
}
