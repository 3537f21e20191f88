import { positionAccountId } from "../../accounts/rules";
import { isOfMoneyAlone } from "../../journal/families";
import type { JournalEntry, TradeEntry } from "../../journal/records";
import { isSameSecurity } from "../../reference/securities";
import { nameOfLine } from "../lines/lines";
import { isOneSum } from "../lines/playSaid";
import { withMoneyOfEntry } from "../lines/saidOfLine";
import type { LinePayment, Position } from "../records";

/*
 * A fund in euros is one sum, and its trades are money alone. The journal keeps what they do to the
 * account's cash, and the fund's line what they do to the fund, among all else that is said of its value:
 * so a later statement holds them, whichever was entered first.
 */

type Traded = Pick<TradeEntry, "accountId" | "ticker" | "isin" | "instrumentName">;

/** The fund of an account that is followed as one sum, by any of its names. */
export function findSum(
  positions: readonly Position[],
  { accountId, ticker, isin, instrumentName: name }: Traded,
): Position | undefined {
  return positions.find(
    (line) =>
      isOneSum(line) &&
      positionAccountId(line) === accountId &&
      isSameSecurity(nameOfLine(line), { ticker, isin, name }),
  );
}

function movedBy({ date, amountEur, fxRate, onTopOf }: TradeEntry): LinePayment {
  const montant = -amountEur / (fxRate || 1);
  return { date: date.slice(0, 10), montant, ...(onTopOf && { onTopOf }) };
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
