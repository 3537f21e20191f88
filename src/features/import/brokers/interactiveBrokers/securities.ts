import { EXCHANGES } from "../../../../core/reference/exchangeTable";
import { isIsin } from "../../../../core/reference/tickerKinds";
import { namedSecurity, tickerOfSecurity } from "../../toolbox/securities";
import type { StatementRecord } from "./statementRecords";

/** "AAA(US0000000001) Cash Dividend …" */
export function parseIbkrDescription(text: string): { symbol: string; isin: string } {
  const opening = text.indexOf("(");
  const isin = /\(([A-Z]{2}[A-Z0-9]{9}[0-9])\)/.exec(text)?.[1] ?? "";
  return { symbol: opening > 0 ? text.slice(0, opening).trim() : "", isin };
}

/** What a row calls its security. */
export interface NamedSecurity {
  symbol: string;
  isin?: string | undefined;
  name?: string | undefined;
  currency: string;
}

/** The fields of an entry that name it. Nothing else is known of a security without symbol and ISIN. */
export function securityFields({ symbol, isin, name = symbol, currency }: NamedSecurity) {
  const named = { symbol: symbol || undefined, isin: isin || undefined, currency };
  return namedSecurity({ ticker: tickerOfSecurity(named) ?? "", isin, instrumentName: name });
}

/** A security as the statement describes it. */
interface Instrument {
  symbols: readonly string[];
  isin: string | undefined;
  name?: string;
}

/** The shares of one symbol have another ISIN since. */
export interface NewIsin {
  at: string;
  from: string;
  to: string;
}

const currencyOfSeat = (isin = "") =>
  EXCHANGES.find(({ shown }) => shown.countryCode === isin.slice(0, 2))?.currency;

interface Described {
  /** Of the section that describes them. */
  instruments: readonly StatementRecord[];
  /** Whose description names an ISIN. */
  named: readonly StatementRecord[];
  trades: readonly StatementRecord[];
  newIsins: readonly NewIsin[];
}

export interface FindSecurity {
  /** By its symbol and the currency that it is traded in. "several": the statement doesn't say which. */
  traded: (symbol: string, currency: string, at: string) => NamedSecurity | "several";
  /** By its own ISIN, where the row has one. */
  named: (symbol: string, currency: string, isin: string, at: string) => NamedSecurity;
}

/** One symbol may be two companies: "AI" is Air Liquide in euros and C3.ai in dollars. */
export function createSecurityFinder(described: Described): FindSecurity {
  const newIsins = described.newIsins.toSorted((a, b) => (a.at < b.at ? -1 : 1));
  const latest = (isin: string | undefined) =>
    newIsins.reduce((last, { from, to }) => (last === from ? to : last), isin);
  const isinAt = (isin: string | undefined, day: string) =>
    newIsins.reduceRight((last, { at, from, to }) => (last === to && day < at ? from : last), isin);

  const instruments: Instrument[] = described.instruments.map(({ field }) => ({
    symbols: field("Symbol")
      .split(",")
      .map((symbol) => symbol.trim()),
    isin: isIsin(field("Security ID")) ? field("Security ID") : undefined,
    name: field("Description"),
  }));
  /** The ISINs that rows name in a currency, beside the symbol. */
  const isNamedIn = new Set<string>();
  for (const { field } of described.named) {
    const { symbol, isin } = parseIbkrDescription(field("Description"));
    if (!isin) continue;
    isNamedIn.add(`${field("Currency")} ${latest(isin)}`);
    const isKnown = instruments.some((known) => known.isin === isin);
    if (!isKnown) instruments.push({ symbols: [symbol], isin });
  }
  const tradedIn = (symbol: string) =>
    described.trades
      .filter(({ field }) => field("Symbol") === symbol)
      .map(({ field }) => field("Currency"));

  /** Each in its latest form. */
  function withSymbol(symbol: string): Instrument[] {
    const alike = new Map<string | undefined, Instrument>();
    for (const known of instruments) {
      if (!known.symbols.includes(symbol)) continue;
      const isin = latest(known.isin);
      alike.set(isin, { ...known, isin });
    }
    return [...alike.values()];
  }

  function pick(symbol: string, currency: string): Instrument | undefined | "several" {
    const all = withSymbol(symbol);
    if (all.length < 2) return all[0];
    const seatOf = ({ isin }: Instrument) => currencyOfSeat(isin);
    const others = tradedIn(symbol).filter((other) => other !== currency);
    const signs: ((one: Instrument) => boolean)[] = [
      (one) => seatOf(one) === currency,
      ({ isin }) => isNamedIn.has(`${currency} ${isin}`),
      // A fund of Luxembourg is quoted anywhere.
      (one) => seatOf(one) === undefined,
      // A company of Canada may be traded in dollars, when the French one is in euros.
      (one) => !others.includes(seatOf(one) ?? ""),
    ];
    for (const isMeant of signs) {
      const [found, another] = all.filter(isMeant);
      if (found && !another) return found;
    }
    return "several";
  }

  const nameOf = (isin: string | undefined) =>
    instruments.find((known) => known.isin === isin && known.name)?.name;
  return {
    traded: (symbol, currency, at) => {
      const found = pick(symbol, currency);
      // A bare symbol is an American listing anyway.
      if (found === "several") return currency === "USD" ? { symbol, currency } : found;
      const isin = isinAt(found?.isin, at);
      return { symbol, isin, name: nameOf(isin) || found?.name || undefined, currency };
    },
    named: (symbol, currency, isin, at) => {
      const found = isin ? undefined : pick(symbol, currency);
      const known = isin || (found === "several" ? "" : isinAt(found?.isin, at));
      return { symbol, isin: known, name: nameOf(known) || undefined, currency };
    },
  };
}
