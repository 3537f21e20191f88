import { i18n } from "../../../i18n/i18n";
import type { AddedContribution } from "../../accounts/records";
import { findAccount, hasKnownContributions, positionAccountId } from "../../accounts/rules";
import { dayKey } from "../../format/calendar";
import { roundCents } from "../../format/numbers";
import type { JournalEntry } from "../../journal/records";
import type { FxRates } from "../../market/records";
import { isBuiltInRate } from "../../reference/currencies";
import type { AccountAmounts } from "../accounts/changedAccounts";
import { withAddedContribution, withRenamedLines } from "../accounts/contributions";
import type { Typed } from "../facts";
import { hasEntries, linesToldByJournal } from "../holdings/linesInJournal";
import type { Position } from "../records";
import { costOfLines, rateOfLine } from "./lineCosts";
import { type LineRates, withLineRates } from "./lineRates";
import { dayOfLine, hasShares, positionKey } from "./lines";
import { mergeSnapshot, pricedByList, type SnapshotLine } from "./snapshotImport";

/** What was paid for shares that were added to a line, or are all of it. Raises when no market tells it. */
export function paymentFor(
  line: Position,
  added: Position,
  fxRates: FxRates | null,
): AddedContribution {
  const { asOf: date = "", devise } = added;
  if (rateOfLine(added) === undefined && isBuiltInRate(devise, fxRates)) {
    throw new Error(i18n.t("versement.validation.noRate", { devise }));
  }
  const montantEur = roundCents(costOfLines([added], fxRates));
  return { date, montantEur, ligne: positionKey(line) };
}

function alreadyPaidFor(line: Position, fxRates: FxRates | null): AddedContribution {
  const alreadyPaidEur = roundCents(costOfLines([line], fxRates));
  return { date: dayOfLine(line), montantEur: 0, ligne: positionKey(line), alreadyPaidEur };
}

const isPaidInTyped = ({ accounts }: AccountAmounts, line: Position) => {
  const account = findAccount(accounts, positionAccountId(line));
  return account !== undefined && hasKnownContributions(account);
};

/**
 * A list tells new lines, and not what has paid for them. Where the user typed his contributions these
 * hold it already: the money may have been in another fund, or in the cash.
 */
const withLinesPaidIn = (
  listed: readonly Position[],
  state: AccountAmounts & Pick<Typed, "fxRates">,
) =>
  listed.reduce<AccountAmounts>((paid, line) => {
    const payment = isPaidInTyped(state, line)
      ? alreadyPaidFor(line, state.fxRates)
      : paymentFor(line, line, state.fxRates);
    return withAddedContribution(paid, positionAccountId(line), payment, { isBesideJournal: true });
  }, state);

/** Those of the lines, and of the list, whose operations the journal tells: what was typed may know their names. */
export const toldWithList = (
  { positions, marketSymbols }: Pick<Typed, "positions" | "marketSymbols">,
  journal: ReadonlyMap<string, JournalEntry>,
  listed: readonly Position[],
) => linesToldByJournal([...listed, ...positions], journal.values(), marketSymbols);

/** With a list of positions in it, but for those whose operations the journal tells. Raises when a rate is missing. */
export function withSnapshot(
  state: Typed,
  journal: ReadonlyMap<string, JournalEntry>,
  snapshot: readonly SnapshotLine[],
  rates: LineRates = new Map(),
) {
  const lines = snapshot.map(({ line }) => line);
  const told = toldWithList(state, journal, lines);
  const news = snapshot.filter(({ line }) => !told.has(line));
  const today = dayKey(new Date());
  const counted = snapshot.filter(({ line }) => told.has(line));
  const priced = pricedByList(state.positions, counted, today);
  const valued = state.positions.map((line) => priced.get(line) ?? line);
  const merged = mergeSnapshot(valued, news, today);
  const positions = withLineRates(merged, rates) ?? merged;
  const paidFor = positions.filter((line, index) => {
    // Each stored line has its place still, whatever it is called now.
    const before = state.positions[index];
    const isNew = hasShares(line) && !(before && hasShares(before));
    return isNew && (isPaidInTyped(state, line) || hasEntries(journal, positionAccountId(line)));
  });
  const renamed = state.positions.flatMap((line, index) => {
    const [before, now] = [positionKey(line), positionKey(positions[index] ?? line)];
    return before === now ? [] : [[before, now] as const];
  });
  const known = withRenamedLines(state, new Map(renamed));
  const { accounts, liquidites, apportsNets } = withLinesPaidIn(paidFor, known);
  const takenCount = news.length + priced.size;
  return { news, takenCount, positions, accounts, liquidites, apportsNets };
}
