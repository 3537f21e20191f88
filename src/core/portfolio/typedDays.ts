import { type Account, type AccountAmountDays, AMOUNT_DAYS } from "../accounts/records";
import { positionKey } from "./lines";
import { daysOfLine, withValueOf } from "./payments";
import type { Position } from "./records";

interface TypedFigures {
  positions: Position[];
  accounts: Account[];
}

const isSameLine = (line: Position, former: Position) =>
  line.quantite === former.quantite && line.prixRevient === former.prixRevient;

/**
 * Notes on which day the lines, the cash and the contributions of a change were typed: an
 * operation of the time before is part of them, a later one comes on top. Figures that stay
 * keep their day, and what brings a day of its own keeps that.
 */
export function withTypedDays<Change extends Partial<TypedFigures>>(
  before: TypedFigures,
  change: Change,
  today: string,
): Change {
  const dated = { ...change };
  if (change.positions && change.positions !== before.positions) {
    const formerLines = new Map(before.positions.map((line) => [positionKey(line), line]));
    dated.positions = change.positions.map((line) => {
      const former = formerLines.get(positionKey(line));
      if (line === former) return line;
      return former ? withLineDays(line, former, today) : { ...line, asOf: line.asOf ?? today };
    });
  }
  if (change.accounts && change.accounts !== before.accounts) {
    const formerAccounts = new Map(before.accounts.map((account) => [account.id, account]));
    dated.accounts = change.accounts.map((account) =>
      withAmountDays(account, formerAccounts.get(account.id), today),
    );
  }
  return dated;
}

/** The value of a line that is valued by hand has a day of its own: a new cost says nothing of it. */
function withLineDays(line: Position, former: Position, today: string): Position {
  const { asOf, coursManuel, coursManuelDate, valorisationManuelle } = line;
  const isNews = !asOf || (asOf === former.asOf && !isSameLine(line, former));
  const dated = isNews ? { ...line, asOf: today } : line;
  if (!valorisationManuelle || coursManuel === undefined) return dated;
  const isValued = coursManuel !== former.coursManuel || coursManuelDate !== former.coursManuelDate;
  if (isValued) return withValueOf(dated, coursManuelDate?.slice(0, 10) ?? today);
  return isNews ? { ...dated, coursManuelAsOf: daysOfLine(former).value } : dated;
}

/** An amount of zero that nobody typed has no day: it isn't known. */
function withAmountDays(account: Account, former: Account | undefined, today: string): Account {
  if (account === former) return account;
  const days: AccountAmountDays = {};
  for (const [amount, day] of AMOUNT_DAYS) {
    const isChanged = account[amount] !== (former?.[amount] ?? 0);
    const hasOwnDay = account[day] !== undefined && account[day] !== former?.[day];
    if (isChanged && !hasOwnDay) days[day] = today;
  }
  if (Object.keys(days).length === 0) return account;
  const { apportsAjoutes, ...others } = account;
  const isStill = !days.apportsNetsAsOf && apportsAjoutes;
  return { ...others, ...days, ...(isStill && { apportsAjoutes }) };
}

// What was stored before the days were was true when this version first read it.

export function withMissingLineDays(lines: readonly Position[], today: string): Position[] {
  return lines.map((line) => {
    if (line.asOf) return line;
    const readOn = line.valorisationManuelle ? line.coursManuelDate?.slice(0, 10) : undefined;
    return { ...line, asOf: readOn ?? today };
  });
}

export function withMissingAmountDays(accounts: readonly Account[], today: string): Account[] {
  return accounts.map((account) => {
    const missing = AMOUNT_DAYS.filter(([amount, day]) => account[amount] !== 0 && !account[day]);
    const days = Object.fromEntries(missing.map(([, day]) => [day, today]));
    return missing.length > 0 ? { ...account, ...days } : account;
  });
}
