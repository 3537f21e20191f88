import type { FxRates, Quote } from "../market/records";
import { unitCostEurOf } from "../portfolio/lineCosts";
import type { Position } from "../portfolio/records";
import { convertToEur, eurRateOf } from "../reference/currencies";
import { UNCATEGORIZED_SECTOR_ID } from "../reference/sectors";
import { type FiscalRates, taxRateForRegime } from "../tax/fiscalRates";
import type { EffectivePosition } from "./effectivePositions";

export type PositionSignal = "gain" | "perte" | "normal";

type MarketFields = Omit<
  Quote,
  "ticker" | "prix" | "devise" | "variation" | "variationPct" | "timestamp"
>;

/** An effective position with what it is worth. */
export interface ValuedPosition extends EffectivePosition, Partial<MarketFields> {
  coursActuel: number;
  coursActuelDevise: string;
  coursActuelEUR: number;
  /** False when the line counts at its cost for want of a quote: its price and gain aren't known. */
  quoteDisponible: boolean;
  /** In `coursActuelDevise`. */
  valeurTotale: number;
  valeurTotaleEUR: number;
  plusValueEUR: number;
  /** Null where there is a gain and no cost to compare it with. */
  plusValuePct: number | null;
  /** In the line's currency; in EUR when its price has another one. */
  plusValue: number;
  signal: PositionSignal;
  variation24h?: number;
  variationPct24h?: number;
  lastUpdate: string;
  /** Stands for an instrument that nobody here holds. */
  horsPortefeuille?: true;
}

export interface PortfolioSummary {
  valeurTotaleEUR: number;
  plusValueTotaleEUR: number;
  plusValuePct: number | null;
  nombrePositions: number;
  /** Sector id to value in EUR. */
  repartitionParSecteur: Record<string, number>;
  /** Currency of the lines to value in EUR. */
  repartitionParDevise: Record<string, number>;
  economieFiscalePEA: number;
  /** Change since the previous close; null when no position has one. */
  delta24hEUR: number | null;
}

type PricedField = "coursActuel" | "plusValueEUR" | "plusValuePct" | "plusValue";

/** The price of a line, or what it has gained; null when neither the market nor the user has priced it. */
export function knownFigure<Field extends PricedField>(
  line: Pick<ValuedPosition, "quoteDisponible" | Field>,
  field: Field,
): ValuedPosition[Field] | null {
  return line.quoteDisponible ? line[field] : null;
}

/** What a line has brought: of one that was sold, its sales tell. */
export function gainOfLine(line: ValuedPosition): number | null {
  const { isClosed, realizedGainEur, plusValueEUR } = line;
  return isClosed ? realizedGainEur || plusValueEUR : knownFigure(line, "plusValueEUR");
}

/** Nothing is left of a sold line that a percentage could refer to. */
export function gainPercentOfLine(line: ValuedPosition): number | null {
  return line.isClosed ? null : knownFigure(line, "plusValuePct");
}

/** Those that a total counts at their cost for want of a price. */
export function linesAtCost(positions: readonly ValuedPosition[]): ValuedPosition[] {
  return positions.filter(
    ({ quoteDisponible, isClosed, quantite }) => !quoteDisponible && !isClosed && quantite > 0,
  );
}

/** Whether a gain of these lines together says anything: at cost alone it would always be 0. */
export function isGainKnown(positions: readonly ValuedPosition[]): boolean {
  return positions.length === 0 || positions.some(({ quoteDisponible }) => quoteDisponible);
}

/** What a user would type as the line's price: gold is quoted in dollars and mostly held in euros. */
export function priceInLineCurrency(
  line: Pick<ValuedPosition, "devise" | "coursActuel" | "coursActuelDevise" | "coursActuelEUR">,
  fxRates: FxRates | null,
): number {
  const { devise, coursActuel, coursActuelDevise, coursActuelEUR } = line;
  if (coursActuelDevise === devise) return coursActuel;
  const rate = eurRateOf(devise, fxRates);
  if (rate === null) return coursActuel;
  return Number((coursActuelEUR / rate).toPrecision(8));
}

/** For lists that name a single currency for the cost, the price and the value of a line. */
export function inLineCurrency(line: ValuedPosition, fxRates: FxRates | null): ValuedPosition {
  const coursActuel = priceInLineCurrency(line, fxRates);
  return { ...line, coursActuel, valeurTotale: coursActuel * line.quantite };
}

/** Cost and price in one currency. */
export function positionSignal(
  { prixRevient }: Pick<Position, "prixRevient">,
  price: number,
): PositionSignal {
  if (price > prixRevient) return "gain";
  return price < prixRevient ? "perte" : "normal";
}

/** By hand or by the market. What nobody has priced counts at its own cost, and has gained nothing. */
function priceOf(position: EffectivePosition, quote: Quote | undefined, fxRates: FxRates | null) {
  const { prixRevient, devise, coursManuel } = position;
  const known = (price: number, currency: string) => ({
    price,
    currency,
    priceEur: convertToEur(price, currency, fxRates),
  });
  if (position.valorisationManuelle) return known(coursManuel ?? prixRevient, devise);
  if (quote) return known(quote.prix, quote.devise || devise);
  return { price: prixRevient, currency: devise, priceEur: unitCostEurOf(position, fxRates) };
}

function quoteFieldsOf(quote: Quote) {
  const { ticker, prix, devise, variation, variationPct, timestamp, ...market } = quote;
  return { variation24h: variation, variationPct24h: variationPct, ...market };
}

/** Shares that cost nothing have gained, but no percentage of anything. */
function gainPercent(gainEur: number, costEur: number): number | null {
  if (costEur > 0) return (gainEur / costEur) * 100;
  return gainEur === 0 ? 0 : null;
}

export function valuePosition(
  position: EffectivePosition,
  storedQuote: Quote | undefined,
  fxRates: FxRates | null,
  now = new Date(),
): ValuedPosition {
  const isValuedByHand = position.valorisationManuelle === true;
  // A price of 0 means that the service didn't know it.
  const quote = !isValuedByHand && storedQuote && storedQuote.prix > 0 ? storedQuote : undefined;
  const { price, currency, priceEur } = priceOf(position, quote, fxRates);
  const unitCostEur = unitCostEurOf(position, fxRates);
  const costEur = unitCostEur * position.quantite;
  const valeurTotaleEUR = priceEur * position.quantite;
  const plusValueEUR = valeurTotaleEUR - costEur;
  const isSameCurrency = currency === position.devise;
  // Every quote refresh makes hundreds of these: merging records is quick, adding fields one by one is not.
  const value = {
    lastUpdate:
      quote?.timestamp || (isValuedByHand && position.coursManuelDate) || now.toISOString(),
    coursActuel: price,
    coursActuelDevise: currency,
    coursActuelEUR: priceEur,
    quoteDisponible: isValuedByHand || quote !== undefined,
    valeurTotale: price * position.quantite,
    valeurTotaleEUR,
    plusValueEUR,
    plusValuePct: gainPercent(plusValueEUR, costEur),
    plusValue: isSameCurrency ? (price - position.prixRevient) * position.quantite : plusValueEUR,
    signal: isSameCurrency
      ? positionSignal(position, price)
      : positionSignal({ prixRevient: unitCostEur }, priceEur),
  };
  return { ...position, ...(quote && quoteFieldsOf(quote)), ...value };
}

function sumBy(
  positions: readonly ValuedPosition[],
  groupOf: (position: ValuedPosition) => string,
): Record<string, number> {
  const sums: Record<string, number> = {};
  for (const position of positions) {
    const group = groupOf(position);
    sums[group] = (sums[group] ?? 0) + position.valeurTotaleEUR;
  }
  return sums;
}

/** From today's value back to the previous close; null for a position without a day change. */
function dayChangeEur({ variationPct24h: pct, valeurTotaleEUR }: ValuedPosition): number | null {
  if (pct === undefined || !Number.isFinite(pct) || pct <= -100 || !(valeurTotaleEUR > 0)) {
    return null;
  }
  return (valeurTotaleEUR * pct) / (100 + pct);
}

export function summarizePortfolio(
  positions: readonly ValuedPosition[],
  rates?: FiscalRates,
): PortfolioSummary {
  const sum = (amounts: readonly number[]) => amounts.reduce((total, eur) => total + eur, 0);
  const valeurTotaleEUR = sum(positions.map((position) => position.valeurTotaleEUR));
  const plusValueTotaleEUR = sum(positions.map((position) => position.plusValueEUR));
  const costEur = valeurTotaleEUR - plusValueTotaleEUR;
  const dayChanges = positions.map(dayChangeEur).filter((change) => change !== null);
  return {
    valeurTotaleEUR,
    plusValueTotaleEUR,
    plusValuePct: gainPercent(plusValueTotaleEUR, costEur),
    nombrePositions: positions.length,
    repartitionParSecteur: sumBy(
      positions,
      (position) => position.secteur || UNCATEGORIZED_SECTOR_ID,
    ),
    repartitionParDevise: sumBy(positions, (position) => position.devise),
    economieFiscalePEA:
      Math.max(0, plusValueTotaleEUR) *
      (taxRateForRegime("cto", rates) - taxRateForRegime("pea", rates)),
    delta24hEUR: dayChanges.length > 0 ? sum(dayChanges) : null,
  };
}
