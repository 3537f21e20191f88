import { percentOfMoney, roundCents, sum } from "../format/numbers";
import type { FxRates, Quote } from "../market/records";
import { unitCostEurOf } from "../portfolio/lines/lineCosts";
import { convertToEur, eurRateOf } from "../reference/currencies";
import { UNCATEGORIZED_SECTOR_ID } from "../reference/sectors";
import type { EffectivePosition } from "./effectivePositions";

type PositionSignal = "gain" | "perte" | "normal";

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
  /** Change since the previous close; null when no position has one. */
  delta24hEUR: number | null;
}

type ToldField = "coursActuel" | "prixRevient" | "valeurTotale" | "valeurTotaleEUR";
type GainField = "plusValueEUR" | "plusValuePct" | "plusValue";

type KnownBy = "quoteDisponible" | "isCostUnknown" | "isClosed";

function isKnown(
  { quoteDisponible, isCostUnknown, isClosed }: Pick<ValuedPosition, KnownBy>,
  field: ToldField | GainField,
): boolean {
  if (field === "coursActuel") return quoteDisponible;
  if (field === "prixRevient") return !isCostUnknown;
  // Without a price it counts at its cost.
  if (field === "valeurTotale" || field === "valeurTotaleEUR") {
    return quoteDisponible || !isCostUnknown || isClosed === true;
  }
  return quoteDisponible && !isCostUnknown;
}

/** What a line costs, is worth or has gained; null where nobody has told the cost or the price for it. */
export function knownFigure<Field extends ToldField | GainField>(
  line: Pick<ValuedPosition, KnownBy | Field>,
  field: Field,
): ValuedPosition[Field] | null {
  return isKnown(line, field) ? line[field] : null;
}

/** What a line has brought: of one that was sold, its sales tell. */
export function gainOfLine(line: ValuedPosition): number | null {
  const { isClosed, isCostUnknown, realizedGainEur, plusValueEUR } = line;
  if (!isClosed) return knownFigure(line, "plusValueEUR");
  return isCostUnknown ? null : realizedGainEur || plusValueEUR;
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

/** Those whose gain no total counts, for want of a cost. */
export function linesWithoutCost(positions: readonly ValuedPosition[]): ValuedPosition[] {
  return positions.filter(({ isCostUnknown }) => isCostUnknown);
}

/** Whether a gain of these lines together says anything: without any that is known it would always be 0. */
export function isGainKnown(positions: readonly ValuedPosition[]): boolean {
  return (
    positions.length === 0 || positions.some((line) => knownFigure(line, "plusValueEUR") !== null)
  );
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
function signalOf(cost: number, price: number): PositionSignal {
  if (price > cost) return "gain";
  return price < cost ? "perte" : "normal";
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

/** Of one unit. Where nobody has told it, it counts as the price: nobody knows of any gain. */
function costOf(
  position: EffectivePosition,
  { price, priceEur }: ReturnType<typeof priceOf>,
  fxRates: FxRates | null,
) {
  return position.isCostUnknown
    ? { cost: price, costEur: priceEur }
    : { cost: position.prixRevient, costEur: unitCostEurOf(position, fxRates) };
}

function quoteFieldsOf(quote: Quote) {
  const { ticker, prix, devise, variation, variationPct, timestamp, ...market } = quote;
  return { variation24h: variation, variationPct24h: variationPct, ...market };
}

/** Shares that cost nothing have gained, but no percentage of anything. */
function gainPercent(gainEur: number, costEur: number): number | null {
  return percentOfMoney(gainEur, costEur) ?? (roundCents(gainEur) === 0 ? 0 : null);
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
  const priced = priceOf(position, quote, fxRates);
  const { price, currency, priceEur } = priced;
  const unit = costOf(position, priced, fxRates);
  const costEur = unit.costEur * position.quantite;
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
    plusValue: isSameCurrency ? (price - unit.cost) * position.quantite : plusValueEUR,
    signal: isSameCurrency ? signalOf(unit.cost, price) : signalOf(unit.costEur, priceEur),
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

export function summarizePortfolio(positions: readonly ValuedPosition[]): PortfolioSummary {
  const valeurTotaleEUR = sum(positions.map((position) => position.valeurTotaleEUR));
  const plusValueTotaleEUR = sum(positions.map((position) => position.plusValueEUR));
  const withCost = positions.filter(({ isCostUnknown }) => !isCostUnknown);
  const costEur = sum(withCost.map((position) => position.valeurTotaleEUR - position.plusValueEUR));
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
    delta24hEUR: dayChanges.length > 0 ? sum(dayChanges) : null,
  };
}
