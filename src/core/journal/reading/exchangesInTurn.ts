import { groupBy } from "../../format/groupBy";
import type { SecurityEntry } from "../families";
import { entryOf, type HeldBefore, heldBefore, readExchange } from "./exchanges";
import { type Exchanges, findExchanges } from "./findExchanges";
import type { ReadSecurity } from "./readSecurities";
import { asBefore, type RowMeanings, withMeanings } from "./rowMeanings";
import type { Security } from "./securityNames";

/** By the id of the row that tells what went. */
type HeldBeforeAll = ReadonlyMap<string, HeldBefore>;

interface ReadWithExchanges {
  securities: readonly ReadSecurity[];
  exchanged: RowMeanings;
  heldBefore: HeldBeforeAll;
}

function meaningsOf({ all, readings }: Exchanges, held: HeldBeforeAll): RowMeanings {
  const read = all.flatMap((exchange) => readExchange(exchange, held.get(exchange.went.entry.id)));
  return new Map([...readings, ...read].map(([row, meaning]) => [row, asBefore(row, meaning)]));
}

export const entriesOf = ({ opening, security, meanings }: ReadSecurity): SecurityEntry[] => [
  ...opening,
  ...security.told.flatMap((entry): SecurityEntry[] => {
    const meaning = meanings.has(entry) ? meanings.get(entry) : entry;
    return meaning ? [meaning as SecurityEntry] : [];
  }),
];

/**
 * What came in an exchange has the cost of what went, and that may have come in another one before: each
 * turn settles one more of them.
 */
export function readWithExchanges(
  found: readonly Security[],
  last: readonly ReadSecurity[] | undefined,
  read: (
    securities: readonly Security[],
    known?: readonly ReadSecurity[],
  ) => readonly ReadSecurity[],
): ReadWithExchanges {
  const exchanges = findExchanges(found);
  const departures = groupBy(exchanges.all, ({ went }) => went.ticker);
  const turn = (
    held: HeldBeforeAll,
    known: readonly ReadSecurity[] | undefined,
  ): ReadWithExchanges => {
    const exchanged = meaningsOf(exchanges, held);
    const securities = read(
      found.map((security) => withMeanings(security, exchanged)),
      known,
    );
    const before = new Map(
      securities.flatMap((security) => {
        const gone = departures.get(security.security.ticker) ?? [];
        return gone.length > 0 ? [...heldBefore(gone.map(entryOf), entriesOf(security))] : [];
      }),
    );
    const heldBeforeAll = exchanges.all.flatMap((exchange): [string, HeldBefore][] => {
      const known = before.get(entryOf(exchange));
      return known ? [[exchange.went.entry.id, known]] : [];
    });
    return { securities, exchanged, heldBefore: new Map(heldBeforeAll) };
  };

  // Not from what was held the last time: less was told then, and what was missing would confirm itself.
  let known: HeldBeforeAll = new Map();
  let outcome = turn(known, last);
  for (let turns = 0; turns <= exchanges.all.length; turns += 1) {
    if (JSON.stringify([...outcome.heldBefore]) === JSON.stringify([...known])) break;
    known = outcome.heldBefore;
    outcome = turn(known, outcome.securities);
  }
  return outcome;
}
