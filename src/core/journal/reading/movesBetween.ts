import { daysBetween } from "../../format/calendar";
import { groupBy } from "../../format/groupBy";
import { nearAmounts } from "../../format/nearAmounts";
import { isSameList } from "../../format/sameList";
import { isSameSecurity, type SecurityName } from "../../reference/securities";
import { isCorrection, isTrade, securityOf } from "../families";
import { SHARE_TOLERANCE } from "../order";
import type { CorrectionEntry, ToldEntry, TradeEntry } from "../records";
import { securityKey } from "../securityKey";
import { costOf, heldBefore } from "./exchanges";
import { entriesOf } from "./exchangesInTurn";
import { LONGEST_WAY_DAYS, withCostOfArrival } from "./movedShares";
import type { ReadSecurity } from "./readSecurities";
import { asBefore } from "./rowMeanings";
import type { ToldSecurity } from "./securityNames";
import { dayOfEntry, isToldByBroker } from "./told";

/*
 * Shares that go from one of the user's accounts to another, as he enters it or as a broker tells it: their
 * cost goes along.
 */

interface AccountWithSecurities {
  securities: readonly ReadSecurity[];
}

type MovedShares = ToldSecurity & (CorrectionEntry | TradeEntry);

interface Side {
  accountId: string;
  /** As its account shows it. */
  ticker: string;
  name: SecurityName;
  entry: MovedShares;
}

interface Move {
  went: Side;
  came: Side;
}

/** The broker that they have come to doesn't know what they have cost. */
const isReceivedAlone = (entry: ToldSecurity) =>
  isTrade(entry) && entry.isReceived === true && entry.isCostUnknown === true;

const isMoved = (entry: ToldSecurity): entry is MovedShares =>
  isReceivedAlone(entry) ||
  (isCorrection(entry) &&
    (!isToldByBroker(entry) || entry.isSent === true) &&
    Boolean(entry.quantity) &&
    entry.amountEur === 0 &&
    entry.costEur === undefined);

function sidesOf(accountId: string, { securities }: AccountWithSecurities): Side[] {
  return securities.flatMap(({ security: { ticker, told } }) => {
    const moved = told.filter(isMoved);
    if (moved.length === 0) return [];
    const isin = told.find((entry) => entry.isin)?.isin;
    return moved.map((entry) => ({
      accountId,
      ticker,
      name: { ...securityOf(entry), ticker, isin },
      entry,
    }));
  });
}

const wayOf = ({ went, came }: Move) => daysBetween(dayOfEntry(went.entry), dayOfEntry(came.entry));

/** The shortest way first. Shares that come before they leave are a statement's whim: any other is likelier. */
const byLikelihood = (a: Move, b: Move) =>
  Number(wayOf(a) < 0) - Number(wayOf(b) < 0) || Math.abs(wayOf(a)) - Math.abs(wayOf(b));

function findMoves(accounts: ReadonlyMap<string, AccountWithSecurities>): Move[] {
  const sides = [...accounts].flatMap(([id, account]) => sidesOf(id, account));
  const quantityOf = ({ entry }: Side) => entry.quantity ?? 0;
  const goneOf = nearAmounts(
    sides.filter((side) => quantityOf(side) < 0),
    quantityOf,
    SHARE_TOLERANCE,
  );
  const moves = sides
    .filter((side) => quantityOf(side) > 0)
    .flatMap((came) => goneOf(-quantityOf(came)).map((went) => ({ went, came })))
    .filter(
      ({ went, came }) =>
        went.accountId !== came.accountId &&
        Math.abs(quantityOf(went) + quantityOf(came)) < SHARE_TOLERANCE &&
        Math.abs(wayOf({ went, came })) <= LONGEST_WAY_DAYS &&
        isSameSecurity(went.name, came.name),
    )
    .sort(byLikelihood);
  const known = new Set<Side>();
  return moves.filter(({ went, came }) => {
    if (known.has(went) || known.has(came)) return false;
    known.add(went).add(came);
    return true;
  });
}

/** With the cost that they bring along, as far as the account that they have left knows it. */
function withCost(came: MovedShares, cost: ReturnType<typeof costOf>): ToldSecurity {
  if (isTrade(came)) {
    const { isCostUnknown, carried } = cost;
    return isCostUnknown || !carried ? came : withCostOfArrival(came, carried.costEur);
  }
  const { isCostUnknown: _, ...entry } = came;
  return { ...entry, ...cost };
}

type Arrivals = ReadonlyMap<ToldEntry, ToldSecurity>;

/** Each arrival with the cost of the shares that left, as far as their account knows it. */
function readArrivals(
  moves: readonly Move[],
  accounts: ReadonlyMap<string, AccountWithSecurities>,
): Arrivals {
  const wentFrom = groupBy(moves, ({ went }) => securityKey(went.accountId, went.ticker));
  const before = new Map(
    [...accounts].flatMap(([accountId, { securities }]) =>
      securities.flatMap((security) => {
        const gone = wentFrom.get(securityKey(accountId, security.security.ticker)) ?? [];
        if (gone.length === 0) return [];
        return [
          ...heldBefore(
            gone.map(({ went }) => went.entry),
            entriesOf(security),
          ),
        ];
      }),
    ),
  );
  return new Map(
    moves.flatMap(({ went, came }) => {
      const held = before.get(went.entry);
      const cost = held ? costOf(held, came.entry, went.entry.quantity) : {};
      if (!cost.carried) return [];
      const [meaning = came.entry] = asBefore(came.entry, [withCost(came.entry, cost)]);
      return [[came.entry, meaning] as const];
    }),
  );
}

/** What left an account may have come from another one before: each turn settles one more of the moves. */
export function readMovesBetween<Account extends AccountWithSecurities>(
  accounts: ReadonlyMap<string, Account>,
  readAgain: (accountId: string, account: Account, arrivals: Arrivals) => Account,
): ReadonlyMap<string, Account> {
  const moves = findMoves(accounts);
  let known: Arrivals = new Map();
  let read = accounts;
  for (let turn = 0; turn <= moves.length; turn += 1) {
    const arrivals = readArrivals(moves, read);
    if (isSameList([...known.values()], [...arrivals.values()])) break;
    known = arrivals;
    const changed = new Set(moves.map(({ came }) => came.accountId));
    read = new Map(
      Array.from(accounts, ([id, account]) => [
        id,
        changed.has(id) ? readAgain(id, account, arrivals) : account,
      ]),
    );
  }
  return read;
}
