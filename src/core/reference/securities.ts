import { earliestDay, latestDay } from "../format/calendar";
import { ownValue } from "../format/ownValue";
import { withoutAccents } from "../format/text";
import { listingOf, tickerCurrencyFromSuffix } from "./exchanges";
import { isIsin, isManualTicker } from "./tickerKinds";

/** From a ticker as somebody wrote it to the symbol that the market knows it by. */
export type MarketSymbols = Readonly<Record<string, string>>;

/** What somebody calls a security: a file, an entry or a line of the user's, the market. */
export interface SecurityName {
  /** A symbol, an ISIN, or a text made of the name. */
  ticker: string;
  isin?: string | undefined;
  name?: string | undefined;
  devise?: string | undefined;
  /** The symbol comes from the market itself: a bare one is an American listing. */
  isListed?: boolean | undefined;
  /** What else it is called where it is held. */
  otherTickers?: readonly string[] | undefined;
  /** The first and the last day ("YYYY-MM-DD") on which it was called so. */
  days?: readonly [first: string, last: string] | undefined;
  /** Days of splits and mergers: a security may have another ISIN afterwards. */
  changedOn?: readonly string[] | undefined;
  /** What brokers call the exchanges that it was in: its shares went there, or came. */
  exchanges?: readonly string[] | undefined;
}

/** Enough to find what is kept by ticker. */
export type SecurityTickers = Pick<SecurityName, "ticker" | "otherTickers">;

export const tickersOf = ({ ticker, otherTickers = [] }: SecurityTickers) => [
  ticker,
  ...otherTickers,
];

/**
 * What is kept of a security by its ticker. That may be another one by now, since a file has named
 * it better: what was kept under the former one is found all the same.
 */
export function valueOfSecurity<Value>(
  record: Readonly<Record<string, Value>>,
  security: SecurityTickers,
): Value | undefined {
  const ticker = tickersOf(security).find((name) => Object.hasOwn(record, name));
  return ticker === undefined ? undefined : record[ticker];
}

/** What the market knows a security by, where its own ticker is none of its symbols. */
export function symbolOf(security: SecurityName, marketSymbols: MarketSymbols) {
  const { ticker, isListed } = security;
  const isSymbol = hasSuffix(ticker) || isListed;
  return isSymbol ? ownValue(marketSymbols, ticker) : valueOfSecurity(marketSymbols, security);
}

/** Of a symbol that the market's search gave: a bare one is the American share, whatever pays for it. */
export const listedMark = (ticker: string): { isListed?: true } =>
  ticker.includes(".") ? {} : { isListed: true };

/** As the market writes it: a bare symbol is that of an American share, if somebody says that it is one. */
export function isMarketSymbol({ ticker, isListed, devise }: SecurityName): boolean {
  if (isIsin(ticker) || isManualTicker(ticker) || /\s/.test(ticker)) return false;
  return hasSuffix(ticker) || isListed === true || devise === "USD";
}

/** A broker's file may give the ISIN in the place of a ticker. */
export function isinOf({ ticker, isin }: Pick<SecurityName, "ticker" | "isin">) {
  return (isin || (isIsin(ticker) ? ticker : undefined))?.toUpperCase();
}

/** Whatever names and symbols say. One of them may lack it, and then it tells nothing. */
export function hasOtherIsin(one: SecurityName, other: SecurityName): boolean {
  const [isin, otherIsin] = [isinOf(one), isinOf(other)];
  return isin !== undefined && otherIsin !== undefined && isin !== otherIsin;
}

const LEGAL_FORMS = new Set(
  (
    "sa se sas sca nv bv plc inc incorporated corp corporation co company ltd limited llc lp ag " +
    "kgaa gmbh spa ab asa as oyj publ the"
  ).split(" "),
);

/** "TotalEnergies SE" and "TOTALENERGIES" are one name, "BNP Paribas Easy S&P 500" is another than "BNP Paribas". */
export function plainName(name: string | undefined): string {
  const words = withoutAccents(name ?? "")
    .toLowerCase()
    .replace(/[.'’]/g, "")
    .split(/[^a-z0-9]+/);
  return words.filter((word) => !LEGAL_FORMS.has(word)).join("");
}

const lettersOf = (text: string) => plainName(text.replaceAll(".", " "));

const hasSuffix = (symbol: string) => symbol.includes(".");
const isBare = (symbol: string | undefined) => symbol !== undefined && !hasSuffix(symbol);

/** Names that are known to mean one security. */
interface Cluster {
  /** Where they stand in the list, and what they say. */
  members: readonly number[];
  named: readonly SecurityName[];
  /** Each text once. Lists, as most of them have one: a start makes thousands. */
  isins: readonly string[];
  symbols: readonly string[];
  names: readonly string[];
  /** Those that say more than the ticker. */
  properNames: readonly string[];
  /** Of a bare symbol: the currencies that say in which market it is meant. */
  currencies: readonly string[];
  isAmerican: boolean;
}

const listOf = (text: string | undefined) => (text ? [text] : []);

function clusterOf(named: SecurityName, index: number, marketSymbols: MarketSymbols): Cluster {
  const { ticker, name, devise, isListed = false } = named;
  const isin = isinOf(named);
  const given = ownValue(marketSymbols, ticker);
  // A broker may call a company by its former symbol: that of its ISIN tells more.
  const ofIsin = isin && isin !== ticker ? ownValue(marketSymbols, isin) : undefined;
  const plain = plainName(name);
  // Some files know a security by its name alone, and make its ticker of that.
  const hasWords = /\s/.test(ticker);
  const isNameRepeated = plain !== "" && lettersOf(ticker) === plain;
  const isMadeOfName = hasWords || (isNameRepeated && !hasSuffix(ticker));
  const isSymbol = !isMadeOfName && !isIsin(ticker) && !isManualTicker(ticker);
  const symbol = given ?? (isSymbol ? ticker : undefined);
  const isListedSymbol = isListed || given !== undefined || devise === "USD";
  const symbols = listOf(symbol?.trim().toUpperCase());
  if (ofIsin && ofIsin !== symbols[0]) symbols.push(ofIsin);
  const names = listOf(plain);
  return {
    members: [index],
    named: [named],
    isins: listOf(isin),
    symbols,
    names,
    properNames: isNameRepeated && !hasWords && !given ? [] : names,
    currencies: listOf(devise),
    isAmerican: (isBare(symbol) && isListedSymbol) || isBare(ofIsin),
  };
}

const overlap = (one: readonly string[], other: readonly string[]) =>
  one.some((text) => other.includes(text));

/** The first and the last day on which they were called so; empty where nobody tells. */
function daysOf({ named }: Cluster): [first: string, last: string] {
  const days = named.flatMap((one) => one.days ?? []);
  return [earliestDay(days) ?? "", latestDay(days) ?? ""];
}

const MONTH_MS = 31 * 86_400_000;
const isBeforeOrNear = (day: string, other: string) =>
  day <= other || Date.parse(day) - Date.parse(other) < MONTH_MS;

/** A split or a merger lies between the time of the one ISIN and that of the other. */
function hasChangedBetween(one: Cluster, other: Cluster): boolean {
  const [first, second] = [daysOf(one), daysOf(other)];
  const [before, after] = first[1] <= second[1] ? [first, second] : [second, first];
  return [...one.named, ...other.named]
    .flatMap(({ changedOn = [] }) => changedOn)
    .some((day) => isBeforeOrNear(before[1], day) && isBeforeOrNear(day, after[0]));
}

/** The shares of the one have become those of the other. */
const areExchanged = (one: Cluster, other: Cluster) =>
  one.named.some(({ exchanges = [] }) =>
    other.named.some((known) => overlap(exchanges, known.exchanges ?? [])),
  );

/** Two ISINs are two securities, whatever names and symbols say, unless one has followed the other. */
function isPossible(one: Cluster, other: Cluster): boolean {
  const hasBoth = one.isins.length > 0 && other.isins.length > 0;
  if (!hasBoth || overlap(one.isins, other.isins)) return true;
  return (
    overlap(one.symbols, other.symbols) &&
    (areExchanged(one, other) || hasChangedBetween(one, other))
  );
}

/** As the market writes them: a bare one is that of an American share. */
const listedSymbols = ({ symbols, isAmerican }: Cluster) =>
  symbols.filter((symbol) => isAmerican || hasSuffix(symbol));

/** "L'Air Liquide" and "Air Liquide", "Total" and "TotalEnergies". */
const areNamedAlike = (one: Cluster, other: Cluster) =>
  one.properNames.some((name) =>
    other.properNames.some((known) => known.includes(name) || name.includes(known)),
  );

/**
 * "ML" is Michelin in Paris and another company in New York, whatever currency was paid. A symbol of
 * the market is one company's alone.
 */
function isOtherCompany(one: Cluster, other: Cluster): boolean {
  const areNamed = one.properNames.length > 0 && other.properNames.length > 0;
  if (!areNamed || overlap(listedSymbols(one), listedSymbols(other))) return false;
  return !areNamedAlike(one, other);
}

const marketOf = (symbol: string) => (hasSuffix(symbol) ? (listingOf(symbol)?.suffix ?? "") : "");

/** One company may have several shares in one market, and another right in New York. */
function areOtherListings(one: Cluster, other: Cluster): boolean {
  if (one.symbols.length === 0 || other.symbols.length === 0) return false;
  const markets = one.symbols.map(marketOf);
  const isOther = (symbol: string) => marketOf(symbol) === "" || markets.includes(marketOf(symbol));
  return markets.includes("") || other.symbols.some(isOther);
}

function join(clusters: readonly Cluster[]): Cluster {
  const all = (textsOf: (cluster: Cluster) => readonly string[]) => [
    ...new Set(clusters.flatMap(textsOf)),
  ];
  return {
    members: clusters.flatMap(({ members }) => members),
    named: clusters.flatMap(({ named }) => named),
    isins: all(({ isins }) => isins),
    symbols: all(({ symbols }) => symbols),
    names: all(({ names }) => names),
    properNames: all(({ properNames }) => properNames),
    currencies: all(({ currencies }) => currencies),
    isAmerican: clusters.some(({ isAmerican }) => isAmerican),
  };
}

type MayJoin = (one: Cluster, other: Cluster) => boolean;

/** Those that have a name in common become one, unless one of them speaks against another. */
function joinByName(
  clusters: readonly Cluster[],
  namesOf: (cluster: Cluster) => readonly string[],
  mayJoin: MayJoin,
  settle: (alike: readonly Cluster[]) => readonly (readonly Cluster[])[] = () => [],
): Cluster[] {
  const current = new Set(clusters);
  const owners = new Map<string, Cluster[]>();
  for (const cluster of clusters) {
    for (const name of namesOf(cluster)) {
      const owning = owners.get(name);
      if (owning) owning.push(cluster);
      else owners.set(name, [cluster]);
    }
  }
  const successor = new Map<Cluster, Cluster>();
  const now = (cluster: Cluster): Cluster => {
    const next = successor.get(cluster);
    return next ? now(next) : cluster;
  };
  for (const owning of owners.values()) {
    if (owning.length < 2) continue; // most names are nobody else's
    const alike = [...new Set(owning.map(now))];
    if (alike.length < 2) continue;
    const isOne = alike.every((one, index) =>
      alike.slice(index + 1).every((other) => mayJoin(one, other)),
    );
    for (const group of isOne ? [alike] : settle(alike)) {
      if (group.length < 2) continue;
      const whole = join(group);
      for (const part of group) {
        successor.set(part, whole);
        current.delete(part);
      }
      current.add(whole);
    }
  }
  return [...current];
}

function distance(one: Cluster, other: Cluster): number {
  const [[first, last], [otherFirst, otherLast]] = [daysOf(one), daysOf(other)];
  return (
    Math.max(0, Date.parse(first) - Date.parse(otherLast) || 0) +
    Math.max(0, Date.parse(otherFirst) - Date.parse(last) || 0)
  );
}

/**
 * One symbol that has been two securities, as after a company's end: a row that says nothing more
 * belongs to the one that has its name, else to the one of its time.
 */
function settleBySymbol(alike: readonly Cluster[]): readonly (readonly Cluster[])[] {
  const fits = (cluster: Cluster, group: readonly Cluster[]) =>
    group.every((other) => isOneSymbol(cluster, other));
  const isOpen = (cluster: Cluster) => fits(cluster, alike);
  const groups: Cluster[][] = [];
  for (const cluster of alike.filter((one) => !isOpen(one))) {
    const group = groups.find((known) => fits(cluster, known));
    if (group) group.push(cluster);
    else groups.push([cluster]);
  }
  const decided = groups.map((group) => join(group));
  for (const cluster of alike.filter(isOpen)) {
    const doubtOf = (other: Cluster) =>
      overlap(other.names, cluster.names) ? -1 : distance(cluster, other);
    const nearest = decided.toSorted((a, b) => doubtOf(a) - doubtOf(b))[0];
    groups[nearest ? decided.indexOf(nearest) : -1]?.push(cluster);
  }
  return groups;
}

const isOneSymbol: MayJoin = (one, other) => isPossible(one, other) && !isOtherCompany(one, other);

/** "TTE" paid in euros is "TTE.PA", if that is the only one of this name in euros. */
function joinBareSymbols(clusters: readonly Cluster[]): Cluster[] {
  const listings = new Map<string, Cluster[]>();
  const rootsOf = ({ symbols }: Cluster, isWanted: (symbol: string) => boolean) =>
    symbols.filter(isWanted).map((symbol) => symbol.split(".")[0] ?? "");
  for (const cluster of clusters) {
    for (const root of rootsOf(cluster, hasSuffix)) {
      listings.set(root, [...(listings.get(root) ?? []), cluster]);
    }
  }
  const joining = new Map<Cluster, Cluster[]>();
  const left = clusters.filter((cluster) => {
    const bare = cluster.isAmerican ? [] : rootsOf(cluster, (symbol) => !hasSuffix(symbol));
    const isMeant = (listing: Cluster) =>
      listing !== cluster &&
      isOneSymbol(cluster, listing) &&
      (cluster.currencies.length === 0 ||
        listing.symbols.some((symbol) =>
          cluster.currencies.includes(tickerCurrencyFromSuffix(symbol) ?? ""),
        ));
    const meant = [...new Set(bare.flatMap((root) => listings.get(root) ?? []))].filter(isMeant);
    const named = meant.filter(({ names }) => overlap(names, cluster.names));
    const [only, another] = named.length > 0 ? named : meant;
    if (!only || another || cluster.symbols.some(hasSuffix)) return true;
    joining.set(only, [...(joining.get(only) ?? []), cluster]);
    return false;
  });
  return left.map((cluster) => {
    const joined = joining.get(cluster);
    return joined ? join([cluster, ...joined]) : cluster;
  });
}

const bareSymbols = ({ symbols }: Cluster) => symbols.filter((symbol) => !hasSuffix(symbol));

/**
 * "TTE" in euros is first of all "TTE.PA", and only then the share of New York. Where no currency
 * tells, as of a split, the American share has precedence, unless it is called otherwise.
 */
function vagueSymbols(clusters: readonly Cluster[]) {
  const american = clusters.filter(({ isAmerican }) => isAmerican);
  const namesOf = new Map<string, string[]>();
  for (const cluster of american) {
    for (const symbol of bareSymbols(cluster)) {
      namesOf.set(symbol, [...(namesOf.get(symbol) ?? []), ...cluster.names]);
    }
  }
  return ({ isAmerican, symbols, names, currencies }: Cluster, symbol: string): boolean => {
    if (isAmerican || hasSuffix(symbol) || !symbols.includes(symbol)) return false;
    const known = namesOf.get(symbol);
    const isNamedOtherwise = names.length > 0 && known !== undefined && !overlap(names, known);
    return currencies.length > 0 || isNamedOtherwise;
  };
}

/**
 * Tells which names are one security: the answer has a number for each of them, the same for
 * those that belong together. It is the only place that says so, and the order doesn't matter.
 */
export function groupSecurities(
  names: readonly SecurityName[],
  marketSymbols: MarketSymbols = {},
): number[] {
  const keyOf = ({ ticker, isin, name, devise }: SecurityName) =>
    [ticker, isin, name, devise].join("\n");
  const order = names.map((_, index) => index);
  const keys = names.map(keyOf);
  order.sort((a, b) => ((keys[a] ?? "") < (keys[b] ?? "") ? -1 : 1));
  let clusters = order.flatMap((index) => {
    const named = names[index];
    return named ? [clusterOf(named, index, marketSymbols)] : [];
  });
  clusters = joinByName(
    clusters,
    ({ isins }) => isins,
    () => true,
  );
  const isVague = vagueSymbols(clusters);
  const textsOf = (cluster: Cluster) => {
    const tickers = cluster.named.map(({ ticker }) => ticker.trim().toUpperCase());
    const texts = new Set([...cluster.symbols, ...tickers]);
    return Array.from(texts, (text) => (isVague(cluster, text) ? `${text} ?` : text));
  };
  clusters = joinByName(clusters, textsOf, isOneSymbol, settleBySymbol);
  clusters = joinBareSymbols(clusters);
  const symbolsOfBare = (one: Cluster) => (one.symbols.some(hasSuffix) ? [] : one.symbols);
  clusters = joinByName(clusters, symbolsOfBare, isOneSymbol, settleBySymbol);
  clusters = joinByName(
    clusters,
    (one) => one.names,
    (one, other) => isPossible(one, other) && !areOtherListings(one, other),
  );
  const groups = new Array<number>(names.length).fill(-1);
  for (const [group, { members }] of clusters.entries()) {
    for (const index of members) groups[index] = group;
  }
  return groups;
}

const isCalled = (one: SecurityName, other: SecurityName) =>
  one.otherTickers?.includes(other.ticker) || other.otherTickers?.includes(one.ticker);

const rootOf = ({ ticker }: SecurityName) => ticker.trim().toUpperCase().split(".")[0];

/** The same for two names alone: what others would tell of them isn't known here. */
export function isSameSecurity(one: SecurityName, other: SecurityName): boolean {
  if (isCalled(one, other)) return true;
  const isLike =
    rootOf(one) === rootOf(other) ||
    (isinOf(one) !== undefined && isinOf(one) === isinOf(other)) ||
    (plainName(one.name) !== "" && plainName(one.name) === plainName(other.name));
  if (!isLike) return false; // most pairs have nothing in common
  const [first, second] = groupSecurities([one, other]);
  return first === second;
}

/** What is written alike comes first. */
export function findSecurity<Named extends SecurityName>(
  list: readonly Named[],
  wanted: SecurityName,
): Named | undefined {
  return (
    list.find(({ ticker }) => ticker === wanted.ticker) ??
    list.find((named) => isSameSecurity(named, wanted))
  );
}
