import { positionAccountId } from "../../accounts/rules";
import { dayKey } from "../../format/calendar";
import { fetchRateOfDay } from "../../market/rateOfDay";
import type { Position } from "../records";
import { dayOfLine, positionKey } from "./lines";
import { withSaid } from "./saidOfLine";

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
  // A list of positions may have dozens of one currency.
  const asked = new Map<string, Promise<number | null>>();
  const rateOfDay = (devise: string, day: string) => {
    const rate = asked.get(devise + day) ?? fetchRateOfDay(devise, day);
    asked.set(devise + day, rate);
    return rate;
  };
  const rates = await Promise.all(
    lacking.map(async (line) => {
      const { devise, dateAchat, asOf, createdAt } = line;
      const day = (dateAchat ?? asOf ?? createdAt)?.slice(0, 10) ?? dayKey(new Date());
      const rate = await rateOfDay(devise, day);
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
