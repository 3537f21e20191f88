import { expect, vi } from "vitest";
import { findAccount, positionsOfAccount } from "../core/accounts/rules";
import { isSplit } from "../core/journal/families";
import type { TypedChoice } from "../core/journal/importing/typedDecision";
import { findToldAlready } from "../core/journal/importing/typedOverlap";
import { computeRealizedGains } from "../core/journal/realizedGains";
import type { JournalEntry } from "../core/journal/records";
import { transactionStore } from "../core/journal/transactionStore";
import { deriveAccountsFromJournal } from "../core/portfolio/accounts/derivedAccounts";
import { enteringInJournal, leavingJournal } from "../core/portfolio/entering/enteringInJournal";
import { portfolioStore } from "../core/portfolio/portfolioStore";
import type { Position } from "../core/portfolio/records";
import { changeTogether } from "../core/storage/changeTogether";
import { deriveEffectivePositions } from "../core/valuation/effectivePositions";
import { withRatesOfDay } from "../features/import/dialog/ratesOfDay";
import { readImportFile } from "../features/import/files/readImportFile";
import type { ParseResult } from "../features/import/records";
import { runImport } from "../features/import/registry";
import { account } from "./accounts";
import { installLocalStorage } from "./browserStorage";
import { setDay } from "./clock";
import { currentHoldings } from "./holdings";
import { importResult } from "./importResult";
import { RATES } from "./knownMarket";
import { position } from "./positions";
import {
  isCorporateAction,
  isMove,
  isPayment,
  LAST_DAY,
  type Operation,
  SECURITIES,
  type Security,
  type Split,
  type Trade,
  type Truth,
} from "./trueHistory";

/*
 * Tells the application what happened in one account, through the doors that its screens use, and
 * asks what it then shows.
 */

/** The account that is told of. */
let accountId = "cto";

export function turnTo(account: string): void {
  accountId = account;
}

export const toldAccount = () => accountId;

const { getState } = portfolioStore;

/** The test gives the real time back when it has ended. */
export async function startWithEmptyAccount(...others: string[]): Promise<void> {
  turnTo("cto");
  vi.useFakeTimers({ toFake: ["Date"] });
  vi.spyOn(console, "info").mockReturnValue();
  installLocalStorage();
  await transactionStore.getState().clearAll();
  portfolioStore.setState({
    hydrated: true,
    positions: [],
    accounts: [accountId, ...others].map((id) => account(id)),
    marketSymbols: {},
    priceSymbols: {},
    fxRates: RATES,
  });
}

/** Fortuneo's files know names alone: the preview proposes symbols, and the user confirms them. */
function confirmedSymbols({ brokerId, transactions }: ParseResult): Record<string, string> {
  const symbols = transactions.flatMap((entry) => {
    if (brokerId !== "fortuneo" || !("instrumentName" in entry) || !entry.ticker) return [];
    const listed = Object.values(SECURITIES).find(
      ({ name, currency }) => name.toUpperCase() === entry.instrumentName && currency === "EUR",
    );
    return listed ? [[entry.ticker, listed.symbol]] : [];
  });
  return Object.fromEntries(symbols);
}

/** What was typed too counts once: with the user's figures, unless he takes the broker's. */
export async function readFile(
  told: string | File,
  typed: TypedChoice = "typed",
  areArrivalsOnTop?: boolean,
): Promise<void> {
  setDay(LAST_DAY);
  const file = told instanceof File ? told : new File([told], "export.csv");
  const result = await withRatesOfDay(runImport(await readImportFile(file), accountId));
  await importResult(result, accountId, {
    symbols: confirmedSymbols(result),
    typed,
    areArrivalsOnTop,
  });
}

/** What the user calls a security. */
export type TickerOf = (security: Security) => string;
/** As people say it: "TTE", paid in euros. */
export const bareSymbol: TickerOf = ({ symbol }) => symbol.split(".")[0] ?? "";
const listedSymbol: TickerOf = ({ symbol }) => symbol;

export function typedEntry(operation: Operation, tickerOf = listedSymbol): JournalEntry {
  const { id, day, type, amountEur } = operation;
  const base = {
    // A split happens in every account.
    id: `manual:${type.toLowerCase()}:${id}${accountId === "cto" ? "" : `:${accountId}`}`,
    date: `${day}T23:59:39.000Z`,
    accountId,
    source: "manual" as const,
  };
  if (isPayment(operation)) return { ...base, type: operation.type, amountEur };
  const { security } = operation;
  const named = {
    ...base,
    ticker: tickerOf(security),
    instrumentName: security.name,
    ...(security.isListed && { isListed: true }),
  };
  if (operation.type === "SPLIT") {
    const { from, to } = operation;
    return { ...named, type: to > from ? "SPLIT" : "REVERSE_SPLIT", ratio: { from, to } };
  }
  if (isMove(operation)) {
    const moved = { type: "CORRECTION", amountEur: 0, reason: "other" } as const;
    if (type === "LEAVING") return { ...named, ...moved, quantity: -operation.quantity };
    // The account may hold nothing yet that says which of two shares called "TTE" it is.
    return { ...named, isin: security.isin, ...moved, quantity: operation.quantity };
  }
  if (isCorporateAction(operation)) throw new Error(`Nobody types: ${type}`);
  const fxRate = RATES[security.currency];
  const paid = { ...named, deviseInstrument: security.currency, fxRate, amountEur };
  if (operation.type === "DIVIDEND") {
    return { ...paid, type: operation.type, amountLocal: amountEur / fxRate };
  }
  const { quantity, priceEur, feeEur } = operation;
  return { ...paid, type: operation.type, quantity, priceLocal: priceEur / fxRate, feeEur };
}

/** Also in the place of an entry that has its id. */
export async function enter(entry: JournalEntry): Promise<void> {
  setDay(entry.date.slice(0, 10));
  await changeTogether(await enteringInJournal([entry]));
}

/** The dialog says what a file has told already: then nobody enters it. */
export async function enterUntold(entry: JournalEntry): Promise<void> {
  const { transactions } = transactionStore.getState();
  const { marketSymbols } = getState();
  if (findToldAlready([entry], { transactions, marketSymbols }).length === 0) await enter(entry);
}

export async function remove({ id }: JournalEntry): Promise<void> {
  await changeTogether(leavingJournal(id));
}

/** The user completes the split that the journal shows, or enters it. */
export async function enterRatio(split: Split): Promise<void> {
  const { day, from, to } = split;
  const told = [...transactionStore.getState().transactions.values()].filter(isSplit);
  const known = told.find((entry) => entry.accountId === accountId && entry.date.startsWith(day));
  if (!known) return enter(typedEntry(split));
  // The ratio that he corrects may have been that of another split.
  const { splitDay: _, ...row } = known;
  await enter({ ...row, ratio: { from, to }, userEdited: true });
}

/** A line without shares lends its words to what the journal holds. */
export function addWords({ symbol: ticker, name: nom, currency: devise }: Security): Promise<void> {
  const line = { ticker, nom, devise, quantite: 0, prixRevient: 0, compteId: accountId };
  return getState().addPosition(position({ ...line, compte: "CTO" }));
}

/** Types what the account holds on a day. */
export async function typeFigures(
  truth: Truth,
  day: string,
  tickerOf = listedSymbol,
): Promise<void> {
  setDay(day);
  for (const [security, { quantity, costEur }] of truth.shares) {
    const { name: nom, currency: devise, isListed } = security;
    const prixRevient = costEur / quantity / RATES[devise];
    const named = { ticker: tickerOf(security), nom, devise, ...(isListed && { isListed }) };
    const line = { ...named, quantite: quantity, prixRevient };
    await getState().addPosition(position({ ...line, compte: "CTO", compteId: accountId }));
  }
  await getState().setAccountLiquidites(accountId, truth.cashEur);
  await getState().setAccountApportsNets(accountId, truth.contributionsEur);
}

/** A purchase is added to what an account holds, beside the journal: all that he paid for it was paid in. */
export async function addPurchase({ day, security, quantity, amountEur }: Trade): Promise<void> {
  setDay(day);
  const { name: nom, currency: devise, symbol: ticker, isListed } = security;
  const prixRevient = -amountEur / quantity / RATES[devise];
  const named = { ticker, nom, devise, ...(isListed && { isListed }) };
  const line = { ...named, quantite: quantity, prixRevient, compte: "CTO", compteId: accountId };
  await getState().addPosition(position(line as Partial<Position>), { isPaidIn: true });
}

export interface Figures {
  /** Whatever they are called: two securities that are taken for one show as one. */
  shares: readonly (readonly [quantity: number, costEur: number])[];
  cashEur: number;
  contributionsEur: number;
  /** Of the sales whose cost is known: the tax summary asks for that of others. */
  gains: readonly number[];
}

function shown(): Figures {
  const holdings = currentHoldings();
  const account = findAccount(deriveAccountsFromJournal(holdings), accountId);
  const lines = positionsOfAccount(deriveEffectivePositions(holdings), accountId);
  return {
    shares: lines.map(({ quantite, prixRevient, prixRevientEurHistorique, devise }) => {
      const inEur = prixRevientEurHistorique ?? prixRevient * (devise === "USD" ? RATES.USD : 1);
      return [quantite, quantite * inEur];
    }),
    cashEur: account?.liquidites ?? 0,
    contributionsEur: account?.apportsNets ?? 0,
    gains: computeRealizedGains(holdings.journal, { accountId })
      .filter(({ oversoldQty, isCostUnknown }) => !oversoldQty && !isCostUnknown)
      .map(({ gainEur }) => gainEur),
  };
}

/** In one order, and each figure as it is or as a pattern. */
function comparable({ shares, gains, ...money }: Figures, amount: (value: number) => unknown) {
  return {
    shares: shares
      .toSorted(([, costEur], [, otherEur]) => costEur - otherEur)
      .map((held) => held.map(amount)),
    cashEur: amount(money.cashEur),
    contributionsEur: amount(money.contributionsEur),
    gains: gains.toSorted((gainEur, otherEur) => gainEur - otherEur).map(amount),
  };
}

/** Within some cents: two ways of adding up differ by less. The story tells a failure. */
export function expectShown(figures: Figures, story: string): void {
  const near = (value: number) => expect.closeTo(value, 1);
  const asItIs = (value: number) => value;
  expect(comparable(shown(), asItIs), story).toEqual(comparable(figures, near));
}
