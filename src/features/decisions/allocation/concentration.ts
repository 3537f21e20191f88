/*
 * Finds the companies that weigh too much in the portfolio and tells from which kind of account to
 * sell first. Positions with a usable value are grouped by company across accounts, each group is
 * weighed against the total, and those above the threshold are returned, heaviest first. Each
 * result also splits its value and gain by tax regime, and trimOrderAdvice turns that split into
 * one advice.
 */
import type { Account, Envelope } from "../../../core/accounts/records";
import { findAccount, isPeaTypeAccount, positionAccountId } from "../../../core/accounts/rules";
import { roundCents } from "../../../core/format/numbers";
import { normalizeTicker } from "../../../core/format/text";
import { isinOf } from "../../../core/reference/securities";
import { DEFAULT_CONCENTRATION_THRESHOLD } from "../../../core/settings/normalize";
import { shownTicker } from "../../../core/valuation/shownTicker";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { isSameCompany } from "../sameCompany";
import { isCounted, totalValue } from "./allocationMaths";

type TaxRegime = "pea" | "cto";

interface RegimeShare {
  regime: TaxRegime;
  valueEUR: number;
  /**
   * Negative when the lines together stand at a loss.
   */
  plusValueEUR: number;
}

/** One security that weighs more than the threshold, in whatever accounts it lies. */
export interface ConcentrationLine {
  ticker: string;
  nom: string;
  valueEUR: number;
  pct: number;
  /** How many positions are counted together. */
  lines: number;
  /** "pea" first; empty where neither of the two regimes holds. */
  fiscal: RegimeShare[];
}

type ConcentratedPosition = Pick<
  ValuedPosition,
  | "ticker"
  | "marketSymbol"
  | "isin"
  | "nom"
  | "compte"
  | "compteId"
  | "valeurTotaleEUR"
  | "plusValueEUR"
>;

function regimeOfCompte(compte: Envelope): TaxRegime {
  return compte === "PEA" ? "pea" : "cto";
}

/** Older lines call life insurance a PEA and gold a securities account: their account knows better. */
function regimeOf(line: ConcentratedPosition, accounts: readonly Account[]): TaxRegime | undefined {
  const account = findAccount(accounts, positionAccountId(line));
  // Without a known account, the envelope written on the line is all there is to go by.
  if (!account) return regimeOfCompte(line.compte);
  if (isPeaTypeAccount(account)) return "pea";
  // Other account types give no regime: such a line still counts in the weight of its company, but
  // in no fiscal share.
  return account.type === "cto" ? "cto" : undefined;
}

/**
 * The threshold is in percent and must be exceeded: with 10, groups worth 100 and 900 weigh 10 and
 * 90, and the first is left out.
 */
export function computeConcentration(
  positions: readonly ConcentratedPosition[],
  accounts: readonly Account[],
  threshold = DEFAULT_CONCENTRATION_THRESHOLD,
): ConcentrationLine[] {
  // Leaves out the same positions as the filter below, so the weights add up to 100. When nothing
  // is counted the total is 0, but then there is no group to divide by it.
  const total = totalValue(positions);
  return groupByCompany(positions.filter(isCounted))
    .map((group) => {
      const [first] = group;
      const valueEUR = totalValue(group);
      return {
        ticker: first ? shownTicker(first) : "",
        nom: first?.nom || first?.ticker || "—",
        valueEUR,
        pct: (valueEUR / total) * 100,
        lines: group.length,
        fiscal: regimeShares(group, accounts),
      };
    })
    .filter(({ pct }) => pct > threshold)
    .sort((a, b) => b.valueEUR - a.valueEUR);
}

const onMarket = ({ ticker, marketSymbol = ticker, nom }: ConcentratedPosition) => ({
  ticker: marketSymbol,
  nom,
});

/** One account may know a security by its symbol, and another by its ISIN alone. */
function groupByCompany(positions: readonly ConcentratedPosition[]): ConcentratedPosition[][] {
  const groups: ConcentratedPosition[][] = [];
  const groupsByName = new Map<string, ConcentratedPosition[][]>();
  // A line joins the first group that matches it, or opens a new one. The map narrows the search
  // to groups that share a ticker or an ISIN with the line, and isSame then decides, because a
  // shared normalized ticker alone proves nothing.
  for (const line of positions) {
    const isin = isinOf(line);
    const names = [normalizeTicker(onMarket(line).ticker), isin ?? ""].filter(Boolean);
    const alike = names.flatMap((name) => groupsByName.get(name) ?? []);
    const isSame = (held: ConcentratedPosition) =>
      (isin !== undefined && isinOf(held) === isin) ||
      onMarket(held).ticker === onMarket(line).ticker ||
      isSameCompany(onMarket(held), onMarket(line));
    const group = alike.find((lines) => lines.some(isSame)) ?? [];
    if (group.length === 0) groups.push(group);
    group.push(line);
    // The group is filed under the names of every line in it. A first line with a symbol and an
    // ISIN can so be found by a second that has the ISIN alone, whose own ticker then leads to the
    // group too.
    for (const name of names) {
      const known = groupsByName.get(name) ?? [];
      if (!known.includes(group)) groupsByName.set(name, [...known, group]);
    }
  }
  return groups;
}

function regimeShares(
  group: readonly ConcentratedPosition[],
  accounts: readonly Account[],
): RegimeShare[] {
  // The order of this pair puts "pea" first in the result.
  return (["pea", "cto"] as const).flatMap((regime) => {
    const lines = group.filter((line) => regimeOf(line, accounts) === regime);
    const plusValueEUR = lines.reduce((sum, line) => sum + (line.plusValueEUR || 0), 0);
    return lines.length > 0 ? [{ regime, valueEUR: totalValue(lines), plusValueEUR }] : [];
  });
}

export type TrimOrderAdvice = "pea-first" | "pea-only" | "cto-loss" | "cto-gain";

/** What selling some of it would mean for the tax. */
export function trimOrderAdvice(fiscal: readonly RegimeShare[]): TrimOrderAdvice | undefined {
  const shareOf = (regime: TaxRegime) =>
    fiscal.find((share) => share.regime === regime && share.valueEUR > 0);
  const [pea, cto] = [shareOf("pea"), shareOf("cto")];
  if (pea) return cto ? "pea-first" : "pea-only";
  if (!cto) return undefined;
  // Rounding comes first so that a remainder of sums such as -0.001 isn't taken for a loss: it
  // gives "cto-gain", as a gain of exactly 0 does.
  return roundCents(cto.plusValueEUR) < 0 ? "cto-loss" : "cto-gain";
}
