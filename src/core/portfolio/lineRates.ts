import { positionAccountId } from "../accounts/rules";
import { fetchRateOfDay } from "../market/rateOfDay";
import { positionKey } from "./lines";
import type { Position } from "./records";
import { withSaid } from "./saidOfLine";
import { dayOfLine } from "./typedFigures";

const lacksRate = ({ devise, quantite, eurRate, prixRevientEurHistorique }: Position) =>
  devise !== "EUR" && quantite > 0 && !eurRate && !prixRevientEurHistorique;

/** By the keys of the lines: what their currency was worth when they were bought, or typed. */
export type LineRates = ReadonlyMap<string, number>;

/** Asks for the rates that foreign lines of these accounts lack; what nobody knows stays open. */
export async function findLineRates(
  lines: readonly Position[],
  accountIds: ReadonlySet<string>,
): Promise<LineRates> {
  const lacking = lines.filter(
    (line) => accountIds.has(positionAccountId(line)) && lacksRate(line),
  );
  const rates = await Promise.all(
    lacking.map(async (line) => {
      const { devise, dateAchat, asOf, createdAt } = line;
      const day = (dateAchat ?? asOf ?? createdAt)?.slice(0, 10);
      const rate = day ? await fetchRateOfDay(devise, day) : null;
      return rate ? [[positionKey(line), rate] as const] : [];
    }),
  );
  return new Map(rates.flat());
}

/** Null when no line lacks one any more. */
export function withLineRates(lines: readonly Position[], rates: LineRates): Position[] | null {
  const isConcerned = (line: Position) => rates.has(positionKey(line)) && lacksRate(line);
  if (!lines.some(isConcerned)) return null;
  return lines.map((line) => {
    const eurRate = rates.get(positionKey(line));
    const date = dayOfLine(line);
    return eurRate && isConcerned(line) ? withSaid(line, { date, eurRate }) : line;
  });
}
