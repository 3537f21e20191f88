import {
  envelopeOfAccountType,
  findAccount,
  hasKnownContributions,
  positionAccountId,
} from "../../accounts/rules";
import { addDays, dayKey, earliestDay } from "../../format/calendar";
import { roundCents } from "../../format/numbers";
import { isOfMoneyAlone, lacksCost } from "../../journal/families";
import { buildBuy, buildBuyWithDeposit } from "../../journal/manualEntries";
import { openingPaymentId } from "../../journal/reading/openingMoney";
import { dayOfEntry } from "../../journal/reading/told";
import type { JournalEntry, Shares, TradeEntry, Transaction } from "../../journal/records";
import { withTypedAmounts } from "../accounts/changedAccounts";
import { withLessPaidIn } from "../accounts/contributions";
import { withoutStoredAmounts } from "../accounts/storedAmounts";
import { hasShares, type PositionChanges, positionKey, withChanges } from "../lines/lines";
import {
  withMoreShares,
  withOtherPurchase,
  withoutShares,
  withoutSharesOf,
  withSharesOf,
} from "../lines/saidOfLine";
import type { Position } from "../records";
import type { PortfolioState } from "../state";

/*
 * The journal shows what the user typed as entries. He corrects and deletes them there as he does
 * with others, and thereby the figures that they come from.
 */

export type Figures = Pick<PortfolioState, "positions" | "accounts" | "liquidites" | "apportsNets">;

const isLineOf = (figure: JournalEntry) => (line: Position) =>
  positionAccountId(line) === figure.accountId &&
  figure.opening?.lines?.includes(positionKey(line)) === true;

const quantityOf = (entry: JournalEntry) => ("quantity" in entry ? (entry.quantity ?? 0) : 0);
const amountOf = (entry: JournalEntry) => ("amountEur" in entry ? (entry.amountEur ?? 0) : 0);

/** Another security brings its own words and price: those of the former one would mislead. */
function otherSecurity(after: TradeEntry): PositionChanges {
  const { ticker, instrumentName, instrumentType, isListed } = after;
  return {
    ticker,
    nom: instrumentName || ticker,
    ...(instrumentType && { type: instrumentType === "Etf" ? "ETF" : "ACTION" }),
    isListed,
    secteur: undefined,
    bourse: undefined,
    stopLoss: null,
    valorisationManuelle: undefined,
    coursManuel: undefined,
    coursManuelDate: undefined,
  };
}

/**
 * What the user has said of an opening by correcting it. A figure that he left alone wasn't said: what
 * he had typed goes on holding, and so does what was typed since.
 */
function saidOfOpening(before: TradeEntry, after: TradeEntry): "words" | "cost" | "shares" {
  const { day, heldOn = day, added } = before.opening ?? {};
  const isSame = (...fields: (keyof TradeEntry)[]) =>
    fields.every((field) => after[field] === before[field]);
  if (!isSame("ticker", "deviseInstrument", "quantity")) return "shares";
  if (isSame("priceLocal", "fxRate", "amountEur")) return "words";
  const isLaterPart = added && !isAddedTo(after, added);
  // Where nothing is told in between, the opening is the very figure that he typed.
  return heldOn === day || isLaterPart ? "shares" : "cost";
}

/** What the user has changed of its entry changes the purchase, of which a file may tell a part. */
function withCorrectedPurchase(line: Position, before: TradeEntry, after: TradeEntry): Position {
  const costOf = ({ quantity, priceLocal }: TradeEntry) => quantity * priceLocal;
  return withOtherPurchase(named(line, before, after), before.opening?.day ?? "", {
    date: dayOfEntry(after),
    parts: after.quantity - before.quantity,
    montant: costOf(after) - costOf(before),
  });
}

const isAddedTo = ({ quantity, amountEur }: TradeEntry, added: Shares) =>
  quantity > added.quantity && -amountEur >= added.costEur;

/** What the user has changed of what its entry calls the security. */
function named(line: Position, before: TradeEntry, after: TradeEntry): Position {
  const { ticker, isin, deviseInstrument } = after;
  return withChanges(line, {
    devise: deviseInstrument,
    ...(ticker !== before.ticker && otherSecurity(after)),
    ...(isin !== before.isin && { isin }),
    eurRate: line.eurRate,
  });
}

/**
 * The line with its entry as the user has corrected it. Of 10 shares typed on 1 June a file may tell
 * 4, and the entry shows 6, that were there before the file begins. Who makes 7 of them has 11.
 */
function correctedLine(line: Position, before: TradeEntry, after: TradeEntry): Position {
  const { day = "", heldOn = day, added = { quantity: 0, costEur: 0 } } = before.opening ?? {};
  const { deviseInstrument, quantity, priceLocal, fxRate } = after;
  const boughtOn = dayOfEntry(after);
  const corrected = withChanges(named(line, before, after), {
    ...(boughtOn !== dayOfEntry(before) && { dateAchat: boughtOn }),
    eurRate: line.eurRate,
  });
  const said = saidOfOpening(before, after);
  if (said === "words") return corrected;
  // What was added since is a part of what the entry shows, unless he says that there was less.
  const isAdded = isAddedTo(after, added);
  const quantite = isAdded ? quantity - added.quantity : quantity;
  const costEur = -after.amountEur - (isAdded ? added.costEur : 0);
  if (said === "cost") {
    const unitEur = costEur / quantite;
    return { ...corrected, openingCost: { date: heldOn, typedOn: day, unitEur, fxRate } };
  }
  // The amount in euros is rounded: where it is that of the price, the price says more.
  const isOfPrice = roundCents(quantite * priceLocal * fxRate) === roundCents(costEur);
  const unitCost = isOfPrice ? priceLocal : costEur / quantite / fxRate;
  const figures = {
    date: heldOn,
    quantite,
    prixRevient: quantite > 0 ? unitCost : 0,
    ...(deviseInstrument !== "EUR" && { eurRate: fxRate }),
    ...(heldOn !== day && { typedOn: day }),
  };
  return withSharesOf(corrected, figures, isAdded ? day : dayKey(new Date()));
}

/** What was paid in, or the cash, moves by as much as the user has changed its entry. */
function withCorrectedAmount(
  state: Figures,
  before: JournalEntry,
  after: JournalEntry,
): Partial<Figures> {
  const { accountId, type, opening } = before;
  const account = findAccount(state.accounts, accountId);
  if (!account || opening?.typedEur === undefined) return {};
  if (amountOf(after) === amountOf(before)) return {};
  const typedEur = roundCents(opening.typedEur + amountOf(after) - amountOf(before));
  // What nobody had typed becomes a figure of the time before all that is told.
  const firstDay = addDays(dayOfEntry(before), -1);
  const { liquiditesAsOf = firstDay, apportsNetsAsOf = firstDay } =
    account.typedBeforeArchive ?? account;
  const typed =
    type === "CORRECTION"
      ? { liquidites: typedEur, liquiditesAsOf }
      : { apportsNets: typedEur, apportsNetsAsOf };
  return withTypedAmounts(state, accountId, typed);
}

/**
 * What had been paid in is known by what the lines have cost, until money moves between funds with its gain:
 * before that it is noted on the account.
 */
export function withContributionsKept(
  state: Figures,
  journal: ReadonlyMap<string, Transaction>,
  entry: JournalEntry,
): Figures {
  const { accountId } = entry;
  const account = findAccount(state.accounts, accountId);
  const told = [...journal.values()].filter((other) => other.accountId === accountId);
  const isUnknown = told.length === 0 || told.some(lacksCost) || told.some(isOfMoneyAlone);
  if (!account || isUnknown || hasKnownContributions(account)) return state;
  const { opening } = journal.get(openingPaymentId(accountId)) ?? {};
  const firstDay = earliestDay([entry, ...told].map(dayOfEntry)) ?? "";
  const contributions = {
    apportsNets: roundCents(opening?.typedEur ?? 0),
    apportsNetsAsOf: addDays(firstDay, -1),
  };
  return { ...state, ...withTypedAmounts(state, accountId, contributions) };
}

/** Without what had been paid in before money moved between funds, nobody knows it. */
export const withoutContributions = (state: Figures, accountId: string) =>
  withTypedAmounts(state, accountId, {
    apportsNets: 0,
    apportsNetsAsOf: undefined,
    apportsAjoutes: undefined,
    apportsCompris: undefined,
  });

/** What the user's correction of a figure changes among what he typed, and what it tells the journal. */
export function correctedFigure(before: Transaction, after: JournalEntry) {
  const isMoved = before.type === "BUY" && after.accountId !== before.accountId;
  return {
    told: isMoved && after.type === "BUY" ? boughtElsewhere(after) : [],
    change: (state: Figures) =>
      isMoved
        ? withMovedLines(state, before, after.accountId)
        : withCorrectedFigures(state, before, after),
  };
}

/** Typed shares that belong into another account come on top of whatever that holds. */
function boughtElsewhere(after: TradeEntry): JournalEntry[] {
  const purchase = { ...after, date: dayOfEntry(after), paidEur: -after.amountEur };
  const entries =
    after.amountEur < 0 ? Object.values(buildBuyWithDeposit(purchase)) : [buildBuy(purchase)];
  const onTopOf = dayKey(new Date());
  return entries.map((entry) => ({ ...entry, onTopOf }));
}

function withCorrectedFigures(
  state: Figures,
  before: Transaction,
  after: JournalEntry,
): Partial<Figures> | null {
  if (!before.opening?.lines) return withCorrectedAmount(state, before, after);
  const lines = state.positions.filter(isLineOf(before));
  const [first] = lines;
  if (!first) return null;
  const positions = state.positions.map((line) => {
    if (before.type !== "BUY" || after.type !== "BUY") {
      const more = quantityOf(after) - quantityOf(before);
      return line === first && more !== 0 ? withMoreShares(line, more) : line;
    }
    if (before.opening?.isAdded) {
      return line === first ? withCorrectedPurchase(line, before, after) : line;
    }
    if (line === first) return correctedLine(line, before, after);
    // One of several lines takes all of the shares: the others go on lending their words.
    const isTaken = lines.includes(line) && saidOfOpening(before, after) === "shares";
    return isTaken ? withoutShares(line) : line;
  });
  return { positions };
}

/** The line goes along for its words, and so does what was paid for the shares. */
function withMovedLines(state: Figures, figure: Transaction, accountId: string) {
  const account = findAccount(state.accounts, accountId);
  const isLine = isLineOf(figure);
  const place = { compte: envelopeOfAccountType(account?.type ?? ""), compteId: accountId };
  const { lines = [], day, isAdded, added } = figure.opening ?? {};
  const paidIn = withLessPaidIn(state, figure.accountId, -amountOf(figure), lines, isAdded && day);
  if (isAdded) return { ...withoutFigures(state, figure), ...paidIn };
  const known = new Set(state.positions.map(positionKey));
  return {
    positions: state.positions.flatMap((line) => {
      if (!isLine(line)) return [line];
      const moved = { ...withoutShares(line), ...place };
      // What was added since has an entry of its own, and stays.
      const rest = withoutSharesOf(
        line,
        day ?? "",
        added?.purchases.map((one) => one.day),
      );
      const left = hasShares(rest) ? [rest] : [];
      return !line.id && known.has(positionKey(moved)) ? left : [...left, moved];
    }),
    ...paidIn,
  };
}

/** Shares go with their line; an amount of the account becomes less by what its entry tells. */
export function withoutFigures(state: Figures, figure: Transaction): Partial<Figures> {
  const isLine = isLineOf(figure);
  if (figure.type === "BUY" && figure.opening?.isAdded) {
    return withCorrectedFigures(state, figure, { ...figure, quantity: 0 }) ?? {};
  }
  return figure.opening?.lines
    ? { positions: state.positions.filter((line) => !isLine(line)) }
    : withCorrectedAmount(state, figure, { ...figure, amountEur: 0 } as JournalEntry);
}

/**
 * What was typed of an account counts no more where a file tells the whole story: its cash, what was
 * paid in, and these lines.
 */
export function withoutTypedFigures(
  state: Figures,
  accountId: string,
  told: ReadonlySet<Position>,
): Figures {
  return {
    ...withoutStoredAmounts(state, accountId),
    positions: state.positions.map((line) => (told.has(line) ? withoutShares(line) : line)),
  };
}
