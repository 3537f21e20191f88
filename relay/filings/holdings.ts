import { addMonths, dateInMonth } from "../../src/core/format/calendar";
import type { FilingHolding, HoldingStatus } from "../../src/core/market/investorRecords";

/** One line of the form. */
export interface FiledLine {
  cusip: string;
  issuer: string;
  titleOfClass: string;
  /** "Put", "Call", or null for the security itself. */
  option: string | null;
  valueUsd: number;
  quantity: number;
  /** "SH" for shares, "PRN" for a principal amount. */
  quantityType: string;
}

/** A line of the filing: all that the form says of one security, or of the options on it. */
export interface FiledHolding extends FiledLine {
  formLines: number;
}

/** The last day of the quarter that many quarters later, or earlier. */
export function quarterEnd(period: string, quartersLater: number): string {
  return dateInMonth(addMonths(period.slice(0, 7), 3 * quartersLater), 31);
}

/**
 * Some firms go on filing thousands of dollars where the form wants dollars. Their average share would
 * then cost cents, which no portfolio's does. All lines of a quarter are judged together, as a few
 * warrants that were sent in later do cost cents.
 */
export function inDollars(lines: readonly FiledLine[]): readonly FiledLine[] {
  const shares = lines.filter(({ quantityType }) => quantityType === "SH");
  const quantity = shares.reduce((sum, line) => sum + line.quantity, 0);
  if (sumUsd(shares) >= quantity) return lines;
  return lines.map((line) => ({ ...line, valueUsd: line.valueUsd * 1000 }));
}

/** The form repeats a security for each manager who looks after a part of it. */
export function groupLines(lines: readonly FiledLine[]): FiledHolding[] {
  const holdings = new Map<string, FiledHolding>();
  for (const line of lines) {
    const key = holdingKey(line);
    const known = holdings.get(key);
    if (known) {
      known.valueUsd += line.valueUsd;
      known.quantity += line.quantity;
      known.formLines += 1;
    } else holdings.set(key, { ...line, formLines: 1 });
  }
  return [...holdings.values()].sort((a, b) => b.valueUsd - a.valueUsd);
}

/** Without the class: firms write that of one security in several ways. */
export function holdingKey({ cusip, option }: FiledLine): string {
  return `${cusip}|${option?.toLowerCase() ?? ""}`;
}

const sumUsd = (holdings: readonly FiledLine[]) =>
  holdings.reduce((sum, { valueUsd }) => sum + valueUsd, 0);

const shareOf = (part: number, whole: number) => (whole > 0 ? part / whole : 0);

/** The holdings beside those of the quarter before, and after them what was sold since. */
export function compareQuarters(
  current: readonly FiledHolding[],
  previous: readonly FiledHolding[] | undefined,
  tickers: ReadonlyMap<string, string | null>,
): { positions: FilingHolding[]; totalActions: number; nbOptions: number } {
  const before = new Map(previous?.map((holding) => [holdingKey(holding), holding]));
  const held = new Set(current.map(holdingKey));
  const totalUsd = sumUsd(current);
  const equitiesUsd = sumUsd(current.filter(({ option }) => !option));

  const describe = (holding: FiledHolding, statut: HoldingStatus, filedUsd: number) => ({
    cusip: holding.cusip,
    classe: holding.titleOfClass,
    option: holding.option,
    ticker: tickers.get(holding.cusip) ?? null,
    nom: holding.issuer,
    valeur: holding.valueUsd,
    quantite: holding.quantity,
    typeQuantite: holding.quantityType,
    quantitePrecedente: null,
    valeurPrecedente: null,
    poids: null,
    poidsDepose: shareOf(holding.valueUsd, filedUsd),
    lignesDeposees: holding.formLines,
    statut,
  });

  const positions: FilingHolding[] = current.map((holding) => {
    const earlier = before.get(holdingKey(holding));
    return {
      ...describe(holding, previous ? changeOf(holding, earlier) : "inconnu", totalUsd),
      quantitePrecedente: earlier?.quantity ?? null,
      valeurPrecedente: earlier?.valueUsd ?? null,
      poids: holding.option ? null : shareOf(holding.valueUsd, equitiesUsd),
    };
  });
  const previousUsd = sumUsd(previous ?? []);
  const sold = (previous ?? [])
    .filter((holding) => !held.has(holdingKey(holding)))
    .map((holding) => describe(holding, "sortie", previousUsd));
  return {
    positions: [...positions, ...sold],
    totalActions: equitiesUsd,
    nbOptions: current.filter(({ option }) => option).length,
  };
}

function changeOf(holding: FiledHolding, earlier: FiledHolding | undefined): HoldingStatus {
  if (!earlier) return "nouvelle";
  if (holding.quantity === earlier.quantity) return "inchangee";
  return holding.quantity > earlier.quantity ? "renforcee" : "allegee";
}
