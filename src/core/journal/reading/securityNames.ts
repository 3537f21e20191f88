import { earliestDay, latestDay } from "../../format/calendar";
import { groupBy } from "../../format/groupBy";
import {
  groupSecurities,
  isinOf,
  isMarketSymbol,
  type MarketSymbols,
  type SecurityName,
} from "../../reference/securities";
import { isIsin } from "../../reference/tickerKinds";
import {
  isCorporateAction,
  isMerger,
  isSecurityEntry,
  type SecurityEntry,
  securityOf,
} from "../families";
import type { JournalEntry, ToldEntry } from "../records";
import { dayOfEntry } from "./told";
import type { EmptyLine, TypedAccount, TypedShares } from "./typedAccount";

export type ToldSecurity = ToldEntry & SecurityEntry;

/** A security of an account with all that was said of it, under whatever name. */
export interface Security {
  /** The one that it is shown under. */
  ticker: string;
  told: ToldSecurity[];
  typed: TypedShares[];
  emptyLines: EmptyLine[];
}

/** A name that an account knows a security by, with what was said of it under that name. */
class NameInUse implements SecurityName {
  readonly ticker;
  readonly isin;
  readonly name;
  readonly devise;
  readonly isListed;
  readonly told: SecurityEntry[] = [];
  readonly typed: TypedShares[] = [];
  /** Once all names are known. */
  security: Security | undefined;

  constructor({ ticker, isin, name, devise, isListed }: SecurityName) {
    this.ticker = ticker;
    this.isin = isin;
    this.name = name;
    this.devise = devise;
    this.isListed = isListed;
  }

  get isUsers(): boolean {
    const isNamedByUser = ({ source, asRead }: SecurityEntry) =>
      source === "manual" || asRead?.ticker !== undefined;
    return this.typed.length > 0 || this.told.some(isNamedByUser);
  }

  /** Few are asked for theirs: only a security that is called in several ways may have changed. */
  get days(): SecurityName["days"] {
    const days = [...this.told.map(dayOfEntry), ...this.typed.map(({ day }) => day)];
    return [earliestDay(days) ?? "", latestDay(days) ?? ""];
  }

  get changedOn(): string[] {
    return this.told.filter(isCorporateAction).map(dayOfEntry);
  }

  get exchanges(): string[] {
    return this.told
      .filter(isMerger)
      .flatMap(({ brokerCorporateActionId }) => brokerCorporateActionId ?? []);
  }
}

/** Every name of an account's securities. */
class AccountNames {
  private readonly byTicker = new Map<string, NameInUse[]>();
  private readonly all: NameInUse[] = [];

  tell(entry: SecurityEntry): NameInUse {
    const used = this.note(securityOf(entry));
    used.told.push(entry);
    return used;
  }

  type(line: TypedShares): NameInUse {
    const used = this.note(line);
    used.typed.push(line);
    return used;
  }

  find({ ticker, isin, name, devise, isListed }: SecurityName): NameInUse | undefined {
    return this.byTicker
      .get(ticker)
      ?.find(
        (other) =>
          other.isin === isin &&
          other.name === name &&
          other.devise === devise &&
          other.isListed === isListed,
      );
  }

  private note(named: SecurityName): NameInUse {
    const known = this.find(named);
    if (known) return known;
    const used = new NameInUse(named);
    const alike = this.byTicker.get(named.ticker);
    if (alike) alike.push(used);
    else this.byTicker.set(named.ticker, [used]);
    this.all.push(used);
    return used;
  }

  /** Tells each name its security. Answers with them in the order in which they were first named. */
  findSecurities(marketSymbols?: MarketSymbols): Security[] {
    const groups = groupSecurities(this.all, marketSymbols);
    const ofGroups = groupBy(this.all.entries(), ([index]) => groups[index]);
    const named = Array.from(ofGroups.values(), (found) => found.map(([, name]) => name));
    const tickers = shownTickers(named);
    return named.map((names, index) => {
      const ticker = tickers[index] ?? "";
      const security: Security = { ticker, told: [], typed: [], emptyLines: [] };
      for (const name of names) name.security = security;
      return security;
    });
  }

  /** For what joins nothing together: the security that each of the lines is called like. */
  findSecuritiesOf(lines: readonly EmptyLine[], marketSymbols: MarketSymbols) {
    const groups = groupSecurities([...this.all, ...lines], marketSymbols);
    const found = new Map(this.all.map(({ security }, index) => [groups[index], security]));
    return lines.map((_, index) => found.get(groups[this.all.length + index]));
  }
}

/**
 * One for each security, and each another one: the journal tells them apart by it. Of two that go by
 * "AI" the American share is quoted so, and the other is known by its ISIN or its name.
 */
function shownTickers(securities: readonly (readonly NameInUse[])[]): string[] {
  const tickers = securities.map(shownTicker);
  const sharing = groupBy(tickers.keys(), (index) => tickers[index] ?? "");
  for (const [ticker, indexes] of sharing) {
    if (indexes.length < 2) continue;
    const claimOf = (index: number) => {
      const names = securities[index] ?? [];
      const isQuotedSo = names.some((name) => name.ticker === ticker && isMarketSymbol(name));
      return `${isQuotedSo ? 0 : 1} ${otherTicker(names)}`;
    };
    const [, ...others] = indexes.toSorted((a, b) => (claimOf(a) < claimOf(b) ? -1 : 1));
    for (const index of others) tickers[index] = otherTicker(securities[index] ?? []) || ticker;
  }
  return tickers;
}

const otherTicker = (names: readonly NameInUse[]): string =>
  names.map(isinOf).filter(Boolean).sort()[0] ??
  names
    .map(({ name = "" }) => name.toUpperCase())
    .sort()
    .at(-1) ??
  "";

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
  { shares, emptyLines = [] }: TypedAccount,
  marketSymbols: MarketSymbols,
): Security[] {
  const names = new AccountNames();
  const namesOfEntries = entries.map((entry) => names.tell(entry));
  const namesOfTyped = shares.map((line) => names.type(line));
  const securities = names.findSecurities(marketSymbols);
  entries.forEach((entry, index) => {
    namesOfEntries[index]?.security?.told.push(entry);
  });
  shares.forEach((line, index) => {
    namesOfTyped[index]?.security?.typed.push(line);
  });
  const byTicker = new Map(securities.map((security) => [security.ticker, security]));
  const isLeft = (line: EmptyLine) => {
    const security = names.find(line)?.security ?? byTicker.get(line.ticker);
    security?.emptyLines.push(line);
    return !security;
  };
  const left = emptyLines.filter(isLeft);
  if (left.length > 0) {
    const found = names.findSecuritiesOf(left, marketSymbols);
    left.forEach((line, index) => {
      found[index]?.emptyLines.push(line);
    });
  }
  return securities;
}

/**
 * For entries that aren't read together: tells whether two of them are about one security. Those
 * that are about none are alike.
 */
export function sameSecurities(
  entries: Iterable<JournalEntry>,
  marketSymbols?: MarketSymbols,
): (one: JournalEntry, other: JournalEntry) => boolean {
  const accounts = new Map<string, AccountNames>();
  for (const entry of entries) {
    if (!isSecurityEntry(entry)) continue;
    const names = accounts.get(entry.accountId) ?? new AccountNames();
    accounts.set(entry.accountId, names);
    names.tell(entry);
  }
  for (const names of accounts.values()) names.findSecurities(marketSymbols);
  const securityOfEntry = (entry: JournalEntry) =>
    isSecurityEntry(entry)
      ? accounts.get(entry.accountId)?.find(securityOf(entry))?.security
      : undefined;
  return (one, other) =>
    one.accountId === other.accountId && securityOfEntry(one) === securityOfEntry(other);
}
