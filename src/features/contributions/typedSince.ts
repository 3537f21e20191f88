import type { Account } from "../../core/accounts/records";
import { findAccount, hasKnownContributions, positionAccountId } from "../../core/accounts/rules";
import { latestDay } from "../../core/format/calendar";
import { accountHasTicker } from "../../core/journal/engine";
import { isOfMoneyAlone } from "../../core/journal/families";
import { findSum } from "../../core/portfolio/entering/moneyMoved";
import { typedFigures } from "../../core/portfolio/holdings/typedFigures";
import { currentEntries } from "../../core/portfolio/journal";
import { nameOfLine } from "../../core/portfolio/lines/lines";
import { isOneSum } from "../../core/portfolio/lines/playSaid";
import { figuresPaidInto, isWhollyToldAfter } from "../../core/portfolio/lines/saidOfLine";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import type { Position } from "../../core/portfolio/records";
import { isSameSecurity } from "../../core/reference/securities";
import type { ContributionMode, VersementForm } from "./contribution";

export function contributionModeOf(line: Position): ContributionMode {
  const entries = currentEntries();
  if (accountHasTicker(entries, positionAccountId(line), line)) return "journal";
  if (!isOneSum(line)) return "parts";
  const isTold = entries.some((entry) => isOfMoneyAlone(entry) && findSum([line], entry));
  return isTold ? "valeurAuJournal" : "valeurGlobale";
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

/** Of that very day they may hold a contribution, too. */
const HOLDING_THEIR_DAY: Record<ContributionMode, readonly TypedFigure["figure"][]> = {
  parts: [],
  valeurGlobale: ["value"],
  journal: [],
  valeurAuJournal: ["value", "contributions"],
};

/** What the user typed after the day of a contribution: it may hold that already. */
export function typedSince(line: Position, date: string): TypedFigure[] {
  if (date === "") return [];
  const ofDay = HOLDING_THEIR_DAY[contributionModeOf(line)];
  return typedOf(line).filter(
    ({ figure, day }) => day > date || (day === date && ofDay.includes(figure)),
  );
}

/** The last day on which he did. */
export const dayTypedSince = (line: Position, date: string) =>
  latestDay(typedSince(line, date).map(({ day }) => day));

/** What the question proposes: a new fund of 0 € holds no contribution yet. */
export const isLikelyHeld = (line: Position) => !(isOneSum(line) && !line.coursManuel);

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
