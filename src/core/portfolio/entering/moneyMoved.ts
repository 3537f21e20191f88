import { i18n } from "../../../i18n/i18n";
import { positionAccountId } from "../../accounts/rules";
import { isOfMoneyAlone, isTrade, type MoneyEntry } from "../../journal/families";
import { isOnTop } from "../../journal/reading/told";
import type { JournalEntry } from "../../journal/records";
import { fetchRateOfDay } from "../../market/rateOfDay";
import { isSameSecurity } from "../../reference/securities";
import { nameOfLine } from "../lines/lines";
import { isOneSum } from "../lines/playSaid";
import { dayOfValue, withMoneyOfEntry, withoutEntryOf } from "../lines/saidOfLine";
import type { LinePayment, Position } from "../records";

/*
 * A fund in euros is one sum, and its entries are money alone. The journal keeps what they do to the account's
 * cash and contributions, and the fund's line what they do to the fund, among all else that is said of its
 * value: so a later statement holds them, whichever was entered first.
 */

type Named = Pick<MoneyEntry, "accountId" | "ticker" | "isin" | "instrumentName">;

/** The fund of an account that is followed as one sum, by any of its names. */
export function findSum<Line extends Position>(
  positions: readonly Line[],
  { accountId, ticker, isin, instrumentName: name }: Named,
): Line | undefined {
  return positions.find(
    (line) =>
      isOneSum(line) &&
      positionAccountId(line) === accountId &&
      isSameSecurity(nameOfLine(line), { ticker, isin, name }),
  );
}

/** What is bought of a fund goes into it, and what it earns, too: the account pays for the first alone. */
function movedBy(entry: MoneyEntry): LinePayment {
  const { date, amountEur, fxRate, onTopOf, type } = entry;
  const amount = amountEur / (fxRate || 1);
  return {
    date: date.slice(0, 10),
    montant: isTrade(entry) ? -amount : amount,
    ...((type === "INTEREST" || type === "FEE") && { isInterest: true }),
    ...(onTopOf !== undefined && { onTopOf }),
  };
}

/** Raises where the market doesn't tell it. */
export async function requireRateOfDay(devise: string, day: string): Promise<number> {
  const fxRate = await fetchRateOfDay(devise, day);
  if (fxRate === null) throw new Error(i18n.t("versement.validation.noRate", { devise }));
  return fxRate;
}

/** A fund in another currency: what was paid in euros was worth so much there on that day. */
export async function withRateOfFund<Entry extends JournalEntry>(
  entry: Entry,
  positions: readonly Position[],
): Promise<Entry> {
  if (!isOfMoneyAlone(entry)) return entry;
  const { devise = "EUR" } = findSum(positions, entry) ?? {};
  if (devise === "EUR" || (isTrade(entry) && entry.deviseInstrument === devise)) return entry;
  const fxRate = await requireRateOfDay(devise, entry.date.slice(0, 10));
  return { ...entry, ...(isTrade(entry) && { deviseInstrument: devise }), fxRate };
}

/** Whether so much can't have come out of its fund on that day. */
export function isFundWorthLess(entry: JournalEntry, positions: Position[]): boolean {
  if (!isOfMoneyAlone(entry)) return false;
  const fund = findSum(withoutMoneyOf(positions, entry.id), entry);
  const { montant } = movedBy(entry);
  const valuedOn = (fund && dayOfValue(fund)) ?? "";
  const isHeld = valuedOn >= entry.date.slice(0, 10) && !isOnTop(entry, valuedOn);
  return fund !== undefined && !isHeld && -montant > (fund.coursManuel ?? 0) + 0.005;
}

/** The lines with what an entry moves; the very list where that is nothing, and was nothing before. */
function withMoneyOf(positions: Position[], id: string, entry?: JournalEntry): Position[] {
  const moved = entry && isOfMoneyAlone(entry) ? entry : undefined;
  const fund = moved && findSum(positions, moved);
  const isTold = ({ versements = [] }: Position) => versements.some((one) => one.entry === id);
  if (!fund && !positions.some(isTold)) return positions;
  return positions.map((line) =>
    withMoneyOfEntry(line, id, moved && line === fund ? movedBy(moved) : undefined),
  );
}

/** After these entries were entered, or corrected. */
export const withMoneyMoved = (positions: Position[], entries: readonly JournalEntry[]) =>
  entries.reduce((lines, entry) => withMoneyOf(lines, entry.id, entry), positions);

export const withoutMoneyOf = (positions: Position[], id: string) => withMoneyOf(positions, id);

/** The money stays in its fund, as if it had been typed there. */
export const withMoneyTyped = (positions: Position[], id: string) =>
  positions.map((line) => withoutEntryOf(line, id));
