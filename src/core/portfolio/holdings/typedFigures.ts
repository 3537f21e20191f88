/*
 * Reads stored lines and accounts into one record per account, with its shares, empty lines, cash
 * and contributions and the days on which they held. typedFigures converts and groups the lines at
 * once, then hands back a function that builds an account's record when it is first asked for.
 * What was added after a figure's day is listed apart, so that a reader can place it on its own
 * date.
 */
import type { Account, TypedAmounts } from "../../accounts/records";
import {
  hasKnownCash,
  hasKnownContributions,
  isContract,
  positionAccountId,
} from "../../accounts/rules";
import { latestDay } from "../../format/calendar";
import type {
  AddedShares,
  EmptyLine,
  TypedAccount,
  TypedShares,
} from "../../journal/reading/typedAccount";
import type { FxRates } from "../../market/records";
import { eurRateOf } from "../../reference/currencies";
import { exactGrams } from "../../reference/metalPresets";
import { costOfLines, rateOfLine } from "../lines/lineCosts";
import { belongsInJournal, dayOfLine, LONG_AGO, positionKey } from "../lines/lines";
import { firstDayOf, typedOnOf } from "../lines/playSaid";
import { asSaidFirst, withoutMoneyMoved } from "../lines/saidOfLine";
import type { Position } from "../records";

/** What is left of the shares that were added since a day: a withdrawal has taken its part of all that was there. */
function sharesAdded({ versements = [], quantite }: Position, day: string, fxRate: number) {
  // Date order matters, since a withdrawal shrinks only the additions that came before it.
  const later = versements
    .filter(({ date, parts }) => date > day && parts)
    .toSorted((a, b) => (a.date < b.date ? -1 : 1));
  // Undoing the later moves gives what was held on the day itself: 12 now, after +10 and -8, means
  // 10 then.
  let held = later.reduce((left, { parts = 0 }) => left - parts, quantite);
  let added: AddedShares[] = [];
  for (const { date, montant, parts = 0 } of later) {
    if (parts > 0) added.push({ day: date, quantity: parts, costEur: montant * fxRate });
    else {
      // A withdrawal takes the same part of each addition: 8 out of 20 held keep 0.6, so an
      // addition of 10 counts as 6, and its cost shrinks alike. With nothing held, nothing is
      // kept.
      const kept = held > 0 ? Math.max(0, 1 + parts / held) : 0;
      added = added.map((one) => ({
        ...one,
        quantity: one.quantity * kept,
        costEur: one.costEur * kept,
      }));
    }
    held += parts;
  }
  return added.filter(({ quantity }) => quantity > 0);
}

/**
 * Keyed by the line object itself: a changed line must be a new object, or its old figures come
 * back.
 */
const known = new WeakMap<Position, TypedShares>();

/** The same answer for the same line: what doesn't change isn't read again. */
function sharesOfLine(line: Position, fxRates: FxRates | null): TypedShares {
  const rate = rateOfLine(line);
  const fxRate = rate ?? eurRateOf(line.devise, fxRates) ?? 1;
  const last = known.get(line);
  // A line without a rate of its own follows the market's, so its figures are made anew once that
  // moves.
  if (last?.fxRate === fxRate) return last;
  const { ticker, isin, nom, devise, quantite, metalUnit, dateAchat, isListed } = line;
  const day = dayOfLine(line);
  const typedOn = typedOnOf(line);
  const { openingCost } = line;
  const shares: TypedShares = {
    line: positionKey(line),
    ticker,
    isin,
    name: nom,
    devise,
    isListed,
    day,
    since: firstDayOf(line),
    typedOn,
    quantity: exactGrams(quantite, metalUnit),
    costEur: costOfLines([withoutMoneyMoved(line)], fxRates),
    firstCostEur: costOfLines([asSaidFirst(line)], fxRates),
    isCostUnknown: line.isCostUnknown,
    // Figures that were typed since tell the whole cost anew.
    openingCost: openingCost?.typedOn === (typedOn ?? day) ? openingCost : undefined,
    added: sharesAdded(line, day, fxRate),
    fxRate,
    isRateKnown: rate !== undefined,
    boughtOn:
      dateAchat && dateAchat.slice(0, 10) < (typedOn ?? day) ? dateAchat.slice(0, 10) : undefined,
    isApart: !belongsInJournal(line),
  };
  known.set(line, shares);
  return shares;
}

function amountsOf(account: Account): TypedAmounts | undefined {
  // For an archived account this may be undefined; typedAccount then answers with the lines alone.
  return account.archivedAt ? account.typedBeforeArchive : account;
}

function typedAccount(
  account: Account | undefined,
  { shares, emptyLines }: TypedLines,
): TypedAccount {
  const amounts = account && amountsOf(account);
  if (!amounts) return { shares, emptyLines };
  const { liquidites, apportsNets, apportsAjoutes = [], liquiditesAsOf, apportsNetsAsOf } = amounts;
  const lastTyped = latestDay(shares.map(({ day, typedOn }) => typedOn ?? day));
  // Cash without a day of its own borrows that of the contributions, then the latest one on which
  // shares were typed.
  const cashDay = liquiditesAsOf ?? apportsNetsAsOf ?? lastTyped ?? LONG_AGO;
  const paidInDay = apportsNetsAsOf ?? cashDay;
  const isPaidInTyped = hasKnownContributions(amounts);
  // A typed total already holds the additions up to its day; without one, each addition counts by
  // itself.
  const later = apportsAjoutes.filter(({ date }) => !isPaidInTyped || date > paidInDay);
  // Taken off the total below: 5000 typed, with 1000 added after its day, leave 4000 on that day
  // and 1000 on its own date.
  const laterEur = later.reduce((sum, { montantEur }) => sum + montantEur, 0);
  return {
    isContract: isContract(account),
    shares,
    emptyLines,
    cash: hasKnownCash(amounts) ? { eur: liquidites, day: cashDay } : undefined,
    contributions: isPaidInTyped
      ? { eur: apportsNets - laterEur, day: paidInDay, held: amounts.apportsCompris }
      : undefined,
    paidIn: later.map(({ date, montantEur, ligne }) => ({
      day: date,
      eur: montantEur,
      line: ligne,
    })),
  };
}

interface TypedLines {
  shares: TypedShares[];
  emptyLines: EmptyLine[];
}

/** What the user typed, account by account. */
export function typedFigures(
  lines: readonly Position[],
  accounts: readonly Account[],
  fxRates: FxRates | null,
): (accountId: string) => TypedAccount {
  const linesBy = new Map<string, TypedLines>();
  for (const line of lines) {
    const accountId = positionAccountId(line);
    const ofAccount = linesBy.get(accountId) ?? { shares: [], emptyLines: [] };
    linesBy.set(accountId, ofAccount);
    const shares = sharesOfLine(line, fxRates);
    // Lines without shares are kept in a list of their own, so their days don't count towards the
    // latest typed day.
    (line.quantite > 0 ? ofAccount.shares : ofAccount.emptyLines).push(shares);
  }
  // Answers last as long as the returned function: changed lines, accounts or rates need a new
  // call of typedFigures.
  const found = new Map<string, TypedAccount>();
  return (accountId) => {
    const last = found.get(accountId);
    if (last) return last;
    const account = accounts.find(({ id }) => id === accountId);
    const typed = typedAccount(account, linesBy.get(accountId) ?? { shares: [], emptyLines: [] });
    found.set(accountId, typed);
    return typed;
  };
}
