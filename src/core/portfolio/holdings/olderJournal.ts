import type { Account, AccountAmountDays } from "../../accounts/records";
import { positionsOfAccount } from "../../accounts/rules";
import { latestDay } from "../../format/calendar";
import { computeAccountCash, computeNetContributions } from "../../journal/engine";
import {
  changesShares,
  isSecurityEntry,
  isTrade,
  type SecurityEntry,
} from "../../journal/families";
import { isEntry } from "../../journal/readEntries";
import { sameSecurities } from "../../journal/reading/securityNames";
import { dayOfEntry, isToldByBroker, partOfTyped } from "../../journal/reading/told";
import type { JournalEntry, ToldEntry, TradeEntry } from "../../journal/records";
import { sharesAfter } from "../../journal/sharesBefore";
import { byId, isOlderOpening, type OlderForm } from "../../journal/storedJournal";
import { withoutWrongFields } from "../../storage/storedRecords";
import { isRecord } from "../../storage/storedValues";
import type { Facts } from "../facts";
import { costOfLines } from "../lines/lineCosts";
import { belongsInJournal, positionKey } from "../lines/lines";
import type { Position } from "../records";
import { asEntry } from "./linesInJournal";

/*
 * Earlier versions took what was typed by hand over into the journal, as entries with an id of
 * their own, and went on changing them. Lines that the journal counted kept their last figures
 * without a meaning. Here they become what they were typed as. This file can go one day.
 */

type OlderFacts = Pick<
  Facts,
  "transactions" | "positions" | "accounts" | "marketSymbols" | "fxRates"
>;

interface OlderOpening {
  shares?: string;
  cash?: string;
  contributions?: string;
  typed?: TradeEntry;
}

const usableOpening = withoutWrongFields<OlderOpening>({
  shares: "text",
  cash: "text",
  contributions: "text",
  typed: (value) => isEntry(value) && isTrade(value),
});

function openingOf({ opening }: { opening?: unknown }): OlderOpening {
  return isRecord(opening) ? usableOpening(opening as OlderOpening) : {};
}

/** The line as it was typed, from what the journal made of it. */
function typedLine(
  line: Position,
  opening: readonly SecurityEntry[],
  told: readonly SecurityEntry[],
): Position {
  const asOf = latestDay(opening.map((entry) => openingOf(entry).shares ?? dayOfEntry(entry)));
  const purchase =
    opening.map((entry) => openingOf(entry).typed).find(Boolean) ?? opening.find(isTrade);
  const held = openingOf(opening[0] as SecurityEntry).typed
    ? { quantity: purchase?.quantity ?? 0, costEur: -(purchase?.amountEur ?? 0) }
    : sharesAfter([...opening, ...partOfTyped(told, asOf ?? "")]);
  const { deviseInstrument: devise = line.devise, fxRate: eurRate = 1 } = purchase ?? {};
  const boughtOn = purchase && dayOfEntry(purchase);
  const isDated = boughtOn !== undefined && !told.some((entry) => dayOfEntry(entry) === boughtOn);
  return {
    ...line,
    devise,
    ...(devise !== "EUR" && { eurRate }),
    quantite: held.quantity,
    prixRevient: held.quantity > 0 ? held.costEur / held.quantity / eurRate : 0,
    ...(asOf && { asOf }),
    ...(isDated && asOf && boughtOn < asOf && { dateAchat: boughtOn }),
  };
}

function newLine({ accountId, ticker, isin, instrumentName }: SecurityEntry): Position {
  return {
    ticker,
    nom: instrumentName ?? ticker,
    quantite: 0,
    prixRevient: 0,
    stopLoss: null,
    devise: "EUR",
    type: "ACTION",
    compte: "CTO",
    compteId: accountId,
    ...(isin && { isin }),
  };
}

export function fromOlderJournal(facts: OlderFacts, form: OlderForm): OlderFacts {
  if (form === "none") return facts;
  const entries = [...facts.transactions.values()];
  const told = entries.filter((entry) => !isOlderOpening(entry));
  const openings = entries.filter(isOlderOpening);
  const ofShares = (entry: JournalEntry): entry is SecurityEntry =>
    isSecurityEntry(entry) && changesShares(entry);
  const counted = told.filter(ofShares);
  const linesAsEntries = new Map(facts.positions.map((line) => [line, asEntry(line)]));
  const isSame = sameSecurities(
    [...entries.filter(ofShares), ...linesAsEntries.values()],
    facts.marketSymbols,
  );

  const left = new Set(openings.filter(ofShares));
  const kept = new Set<Position>();
  const positions = facts.positions.map((line) => {
    const entry = linesAsEntries.get(line) as TradeEntry;
    const opening = [...left].filter((other) => isSame(other, entry));
    const ofLine = counted.filter((other) => isSame(other, entry));
    for (const one of opening) left.delete(one);
    if (opening.length > 0) return typedLine(line, opening, ofLine);
    const isOutdated = ofLine.some(({ date }) => (line.createdAt ?? "") <= date);
    if (form === "all" && isOutdated) return { ...line, quantite: 0, prixRevient: 0 };
    kept.add(line);
    return line;
  });
  while (left.size > 0) {
    const [first] = left as Set<SecurityEntry>;
    if (!first) break;
    const opening = [...left].filter((other) => isSame(other, first));
    for (const one of opening) left.delete(one);
    const ofSecurity = counted.filter((other) => isSame(other, first));
    positions.push(typedLine(newLine(first), opening, ofSecurity));
  }
  const accounts = facts.accounts.map((account) => {
    const lines = positionsOfAccount(positions, account.id).filter(({ quantite }) => quantite > 0);
    const apart = lines.filter((line) => kept.has(line));
    return typedAccount(account, entries, { lines, apart }, facts.fxRates);
  });
  // Where a file told more than was typed, nobody noted whether it lacked some of its rows: the
  // typed figure goes on holding.
  const opened = new Set(openings.map(({ accountId }) => accountId));
  const isOfPartialFile = (entry: JournalEntry) =>
    isToldByBroker(entry) && opened.has(entry.accountId);
  const transactions = told.map((entry) =>
    isOfPartialFile(entry) ? { ...entry, isOfPartialFile: true } : entry,
  );
  return {
    transactions: byId(transactions),
    positions,
    accounts,
    marketSymbols: facts.marketSymbols,
    fxRates: facts.fxRates,
  };
}

/** The account with the cash and the contributions that were typed, if any were. */
function typedAccount(
  account: Account,
  entries: readonly ToldEntry[],
  /** What they hold, and which of it the journal didn't count: that was added to the contributions. */
  { lines, apart }: Record<"lines" | "apart", readonly Position[]>,
  fxRates: Facts["fxRates"],
): Account {
  const ofAccount: JournalEntry[] = entries.filter(({ accountId }) => accountId === account.id);
  if (ofAccount.length === 0) return account;
  const opening = ofAccount.filter(isOlderOpening);
  const told = ofAccount.filter((entry) => !isOlderOpening(entry));
  const ofMoney = opening.filter((entry) => !isSecurityEntry(entry));
  // The first ones have their date alone, and a deposit for each purchase.
  const undated = ofMoney.filter((entry) => !entry.opening);
  const isTyped = undated.some(({ type }) => type === "CORRECTION");
  const cashTypedOn = latestDay([
    ...ofMoney.map((entry) => openingOf(entry).cash),
    ...undated.map(dayOfEntry),
  ]);
  const paidInDay = latestDay([
    ...ofMoney.map((entry) => openingOf(entry).contributions),
    ...(isTyped ? undated.map(dayOfEntry) : []),
    // Without an entry beside them they showed as what had been paid in.
    ...(told.length === 0 ? [cashTypedOn] : []),
  ]);
  // Cash that a file had outdone was from then on what that told.
  const cashDay = cashTypedOn ?? paidInDay;
  const until = (day: string) => [...opening, ...partOfTyped(told, day)];
  const { liquiditesAsOf: _cash, apportsNetsAsOf: _paidIn, ...others } = account;
  const days: AccountAmountDays = {
    ...(cashDay && { liquiditesAsOf: cashDay }),
    ...(paidInDay && { apportsNetsAsOf: paidInDay }),
  };
  const amounts = {
    liquidites: cashDay ? computeAccountCash(until(cashDay), account.id) : 0,
    apportsNets: paidInDay
      ? computeNetContributions(until(paidInDay), account.id) + costOfLines(apart, fxRates)
      : 0,
  };
  // Shares that were typed when the journal had begun were paid for on top of it.
  const besideJournal = cashDay ? [] : lines.filter(belongsInJournal);
  const notes = besideJournal.map((line) => ({
    date: line.asOf ?? "",
    montantEur: costOfLines([line], fxRates),
    ligne: positionKey(line),
  }));
  const typed = { ...amounts, ...days, ...(notes.length > 0 && { apportsAjoutes: notes }) };
  return account.archivedAt ? { ...account, typedBeforeArchive: typed } : { ...others, ...typed };
}
