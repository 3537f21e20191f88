import type { Account } from "../../core/accounts/records";
import { findAccount, hasKnownContributions, positionAccountId } from "../../core/accounts/rules";
import { latestDay } from "../../core/format/calendar";
import { accountHasTicker } from "../../core/journal/engine";
import { typedFigures } from "../../core/portfolio/holdings/typedFigures";
import { currentEntries } from "../../core/portfolio/journal";
import { nameOfLine } from "../../core/portfolio/lines/lines";
import { isOneSum } from "../../core/portfolio/lines/playSaid";
import { figuresPaidInto, isWhollyToldAfter } from "../../core/portfolio/lines/saidOfLine";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import type { Position } from "../../core/portfolio/records";
import { isSameSecurity } from "../../core/reference/securities";
import { type ContributionMode, contributionMode, type VersementForm } from "./contribution";

export function contributionModeOf(line: Position): ContributionMode {
  return contributionMode(line, accountHasTicker(currentEntries(), positionAccountId(line), line));
}

/** A figure that the user typed, and the day on which it was true. */
export interface TypedFigure {
  figure: "value" | "units" | "cost" | "contributions";
  day: string;
}

const NAMES = { coursManuel: "value", quantite: "units", prixRevient: "cost" } as const;

export const dayOfContributions = (account: Account | undefined): string =>
  (account && hasKnownContributions(account) && account.apportsNetsAsOf) || "";

/** What he typed of all that a contribution to the line changes. */
function typedOf(line: Position): TypedFigure[] {
  const { positions, accounts, fxRates } = portfolioStore.getState();
  const accountId = positionAccountId(line);
  if (contributionModeOf(line) === "journal") {
    const { shares, contributions } = typedFigures(positions, accounts, fxRates)(accountId);
    const own = shares.filter((share) => isSameSecurity(share, nameOfLine(line)));
    return [
      ...own.map(({ day }) => ({ figure: "units" as const, day })),
      ...(contributions ? [{ figure: "contributions" as const, day: contributions.day }] : []),
    ];
  }
  const paidInDay = dayOfContributions(findAccount(accounts, accountId));
  return [
    ...figuresPaidInto(line).map(({ figure, day }) => ({ figure: NAMES[figure], day })),
    { figure: "contributions", day: paidInDay },
  ];
}

/**
 * What the user typed after the day of a contribution: it may hold that already. So may the value of a fund in
 * euros that he read on that very day.
 */
export function typedSince(line: Position, date: string): TypedFigure[] {
  if (date === "") return [];
  const isOfDay = ({ figure, day }: TypedFigure) =>
    figure === "value" && day === date && isOneSum(line);
  return typedOf(line).filter((typed) => typed.day > date || isOfDay(typed));
}

/** The last day on which he did. */
export const dayTypedSince = (line: Position, date: string) =>
  latestDay(typedSince(line, date).map(({ day }) => day));

type Answer = Pick<VersementForm, "date" | "isIncluded">;

/** Whether a figure of the line holds the contribution already, as the user says. */
export const isHeldBy = (
  line: Position,
  figure: TypedFigure["figure"],
  { date, isIncluded = false }: Answer,
) => isIncluded && typedSince(line, date).some((typed) => typed.figure === figure);

/** What a unit cost changes nothing where units and cost were told later, and together. */
export function needsPrice(line: Position, { date, isIncluded = false }: Answer): boolean {
  const mode = contributionModeOf(line);
  if (mode !== "parts") return mode === "journal";
  return !(isIncluded && isWhollyToldAfter(line, date));
}
