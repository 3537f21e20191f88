import { groupSecurities, type MarketSymbols, type SecurityName } from "../../reference/securities";
import { isIsin } from "../../reference/tickerKinds";
import { isCorporateAction, isSecurityEntry, type SecurityEntry, securityOf } from "../families";
import type { JournalEntry, ToldEntry } from "../records";
import { dayOfEntry } from "./told";
import type { TypedShares } from "./typedFigures";

export type ToldSecurity = ToldEntry & SecurityEntry;

interface NameInUse extends SecurityName {
  days: [first: string, last: string];
  changedOn: string[];
  isUsers: boolean;
}

/** A security of an account with all that was said of it, under whatever name. */
export interface Security {
  /** The one that it is shown under. */
  ticker: string;
  told: ToldSecurity[];
  typed: TypedShares[];
}

/** Every entry of an account, and under what name it stands. */
class AccountNames {
  private readonly byTicker = new Map<string, NameInUse[]>();
  readonly all: NameInUse[] = [];

  nameIn(entry: SecurityEntry): NameInUse {
    const day = dayOfEntry(entry);
    const used = this.note(securityOf(entry), day, entry.source === "manual");
    if (isCorporateAction(entry)) used.changedOn.push(day);
    return used;
  }

  find({ ticker, isin, name, devise, isListed }: SecurityName, isUsers: boolean) {
    return this.byTicker
      .get(ticker)
      ?.find(
        (other) =>
          other.isin === isin &&
          other.name === name &&
          other.devise === devise &&
          other.isListed === isListed &&
          other.isUsers === isUsers,
      );
  }

  note(named: SecurityName, day: string, isUsers: boolean): NameInUse {
    const known = this.find(named, isUsers);
    if (known) {
      if (day < known.days[0]) known.days[0] = day;
      if (day > known.days[1]) known.days[1] = day;
      return known;
    }
    const used = { ...named, days: [day, day] as [string, string], changedOn: [], isUsers };
    const alike = this.byTicker.get(named.ticker);
    if (alike) alike.push(used);
    else this.byTicker.set(named.ticker, [used]);
    this.all.push(used);
    return used;
  }
}

/** The symbol that the user gave, else a listed one, else the ISIN. */
function shownTicker(names: readonly NameInUse[]): string {
  const doubtOf = ({ ticker, isUsers, name }: NameInUse) => {
    if (isIsin(ticker)) return 4;
    if (/\s/.test(ticker) || ticker === name?.toUpperCase()) return 5;
    return (ticker.includes(".") ? 0 : 2) + (isUsers ? 0 : 1);
  };
  const [first] = names.toSorted(
    (a, b) => doubtOf(a) - doubtOf(b) || (a.ticker < b.ticker ? -1 : Number(a.ticker > b.ticker)),
  );
  return first?.ticker ?? "";
}

/** The securities of one account, in the order in which they were first named. */
export function securitiesOf(
  entries: readonly ToldSecurity[],
  typed: readonly TypedShares[],
  marketSymbols: MarketSymbols,
): Security[] {
  const names = new AccountNames();
  const namesOfEntries = entries.map((entry) => names.nameIn(entry));
  const namesOfTyped = typed.map((line) => names.note(line, line.day, true));
  const groups = groupSecurities(names.all, marketSymbols);
  const securities = new Map<number, Security & { names: NameInUse[] }>();
  const securityOfName = new Map(
    names.all.map((used, index) => {
      const group = groups[index] ?? -1;
      const known = securities.get(group) ?? { ticker: "", told: [], typed: [], names: [] };
      securities.set(group, known);
      known.names.push(used);
      return [used, known];
    }),
  );
  for (const [index, entry] of entries.entries()) {
    securityOfName.get(namesOfEntries[index] as NameInUse)?.told.push(entry);
  }
  for (const [index, line] of typed.entries()) {
    securityOfName.get(namesOfTyped[index] as NameInUse)?.typed.push(line);
  }
  return [...securities.values()].map(({ names: own, told, typed: lines }) => {
    return { ticker: shownTicker(own), told, typed: lines };
  });
}

/**
 * For entries that aren't read together: tells whether two of them are about one security. Those
 * that are about none are alike.
 */
export function sameSecurities(
  entries: readonly JournalEntry[],
  marketSymbols?: MarketSymbols,
): (one: JournalEntry, other: JournalEntry) => boolean {
  const accounts = new Map<string, AccountNames>();
  const groupOf = new Map<NameInUse, number>();
  for (const entry of entries) {
    if (!isSecurityEntry(entry)) continue;
    const names = accounts.get(entry.accountId) ?? new AccountNames();
    accounts.set(entry.accountId, names);
    names.nameIn(entry);
  }
  for (const { all } of accounts.values()) {
    const groups = groupSecurities(all, marketSymbols);
    for (const [index, used] of all.entries()) groupOf.set(used, groups[index] ?? -1);
  }
  const securityOfEntry = (entry: JournalEntry) => {
    if (!isSecurityEntry(entry)) return undefined;
    const used = accounts.get(entry.accountId)?.find(securityOf(entry), entry.source === "manual");
    return used && groupOf.get(used);
  };
  return (one, other) =>
    one.accountId === other.accountId && securityOfEntry(one) === securityOfEntry(other);
}
