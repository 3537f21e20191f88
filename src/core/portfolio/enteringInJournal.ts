import { i18n } from "../../i18n/i18n";
import { loadJournal } from "../accounts/accountActions";
import {
  type BuyWithDepositInput,
  buildBuy,
  buildBuyWithDeposit,
  dateOfManualEntry,
  handKeptIds,
} from "../journal/manualEntries";
import type { Transaction } from "../journal/records";
import { withTickerOfJournal } from "../journal/tickerOfJournal";
import { transactionStore, withEntries } from "../journal/transactionStore";
import { fetchRateOfDay } from "../market/rateOfDay";
import { eurRateOf } from "../reference/currencies";
import type { DocumentChange } from "../storage/changeTogether";
import { type HandKeptShares, handKeptSharesBefore } from "../valuation/handKeptShares";
import { findLine } from "./lines";
import { portfolioStore } from "./portfolioStore";
import type { Position } from "./records";
import { typedAmountsBefore } from "./typedAmounts";

/**
 * The changes that bring entries into the journal, or new versions of those that it has, for
 * `changeTogether`. Once the journal knows a security it alone says how many shares there are:
 * what the account holds of it by hand enters with them, and so do the amounts typed for an
 * account that had no journal.
 */
export async function enteringInJournal(typed: readonly Transaction[]): Promise<DocumentChange[]> {
  const journal = await loadJournal();
  const { positions: lines, accounts, fxRates, marketSymbols } = portfolioStore.getState();
  const added = typed.map((entry) => withTickerOfJournal(entry, journal, marketSymbols));
  const holdings = { lines, journal, accounts };
  const handKept = handKeptSharesBefore(added, holdings);
  const shares = await entriesOfHandKept(handKept);
  const notes = i18n.t("manualTx.handKeptCashNote");
  const moved = linesMovedBefore(lines, handKept)?.positions ?? lines;
  const cash = typedAmountsBefore({
    ...holdings,
    lines: moved,
    added,
    handKept: shares,
    fxRates,
    notes,
  });
  return [
    transactionStore.changing((data) => withEntries(data, [...cash, ...shares, ...added])),
    portfolioStore.changing(({ positions }) => linesMovedBefore(positions, handKept)),
  ];
}

async function entriesOfHandKept(handKept: readonly HandKeptShares[]): Promise<Transaction[]> {
  const entries: Transaction[] = [];
  for (const shares of handKept) {
    const purchase = await purchaseOf(shares);
    const makeId = handKeptIds();
    const notes = i18n.t("manualTx.handKeptNote");
    if (purchase.priceLocal > 0) {
      const { deposit, buy } = buildBuyWithDeposit(purchase, makeId);
      entries.push({ ...deposit, notes }, { ...buy, notes });
    } else {
      entries.push({ ...buildBuy(purchase, makeId), notes });
    }
  }
  return entries;
}

async function purchaseOf({ line, entry, day }: HandKeptShares): Promise<BuyWithDepositInput> {
  const currency = "deviseInstrument" in entry ? entry.deviseInstrument : line.devise;
  const rateOf = async (devise: string) => {
    const { fxRates } = portfolioStore.getState();
    const typedRate = "fxRate" in entry && devise === currency ? entry.fxRate : null;
    const rate = (await fetchRateOfDay(devise, day)) ?? typedRate ?? eurRateOf(devise, fxRates);
    if (!rate) throw new Error(i18n.t("manualTx.handKeptNoRate", { devise }));
    return rate;
  };
  const fxRate = await rateOf(currency);
  const isSameCurrency = currency === line.devise;
  const costInCurrency = isSameCurrency ? 1 : (await rateOf(line.devise)) / fxRate;
  return {
    accountId: entry.accountId,
    date: day,
    ticker: entry.ticker,
    isin: line.isin,
    instrumentName: line.nom,
    quantity: line.quantite,
    priceLocal: line.prixRevient * costInCurrency,
    deviseInstrument: currency,
    fxRate,
  };
}

/** A line younger than what the journal says of its security would count as bought afterwards. */
function linesMovedBefore(
  positions: readonly Position[],
  handKept: readonly HandKeptShares[],
): { positions: Position[] } | null {
  const days = new Map(
    handKept
      .filter(({ line, entry }) => (line.createdAt ?? "") > entry.date)
      .map(({ line, day }) => [findLine(positions, line), day]),
  );
  if (days.size === 0) return null;
  return {
    positions: positions.map((line) => {
      const day = days.get(line);
      return day ? { ...line, createdAt: dateOfManualEntry(day) } : line;
    }),
  };
}
