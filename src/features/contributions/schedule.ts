/*
 * Works out on which days a programme takes its money, which of those days await an answer, and
 * how an amount is split among the shares. listDueInstalments gathers the due dates of programmes
 * that aren't suspended and removes those already answered; recordInstalment adds the answer that
 * takes one off that list. A programme and a date together identify an instalment, through
 * instalmentKey. Months and days are compared as text, which works because they are written year
 * first. The functions return new lists and leave storing to the caller.
 */
import type {
  ContributionInstalment,
  ProgrammeFrequency,
  ProgrammeShare,
  ScheduledContribution,
} from "../../core/accounts/records";
import {
  addMonths,
  dateInMonth,
  dayKey,
  monthKey,
  monthsBetween,
} from "../../core/format/calendar";
import type { SecurityName } from "../../core/reference/securities";
import { FREQUENCY_STEP_MONTHS } from "../../core/wealth/months";

export { FREQUENCY_STEP_MONTHS };

export const PROGRAMME_FREQUENCIES = Object.keys(FREQUENCY_STEP_MONTHS) as ProgrammeFrequency[];

/** An instalment that was due longer ago is no longer proposed. */
const LOOK_BACK_MONTHS = 24;

export interface DueInstalment {
  programmeId: string;
  /** "YYYY-MM-DD" */
  date: string;
}

/**
 * An unknown frequency counts as monthly; without a step the loop over the months couldn't
 * advance.
 */
function stepOf({ frequency }: ScheduledContribution): number {
  return FREQUENCY_STEP_MONTHS[frequency] ?? 1;
}

export function instalmentKey({ programmeId, date }: DueInstalment): string {
  return `${programmeId}@${date}`;
}

/** The days up to today on which the programme takes its money. */
export function dueDatesOfProgramme(programme: ScheduledContribution, now: Date): string[] {
  const { startMonth, endMonth, dayOfMonth, proposerApres } = programme;
  const today = dayKey(now);
  const thisMonth = monthKey(now);
  // An end month still to come doesn't matter yet: the loop stops at this month anyway.
  const lastMonth = endMonth && endMonth < thisMonth ? endMonth : thisMonth;
  // In 2025-06 this is 2023-06, and that month is still included.
  const firstMonth = addMonths(thisMonth, -LOOK_BACK_MONTHS);
  const days: string[] = [];
  // Counts from startMonth even when that is long ago, since the rhythm hangs on it: a step of 3
  // from 2020-02 gives February, May, August and November. Starting at firstMonth could shift
  // these months.
  for (let month = startMonth; month <= lastMonth; month = addMonths(month, stepOf(programme))) {
    const day = dateInMonth(month, dayOfMonth);
    // The day of proposerApres itself counts as settled.
    const isSettled = proposerApres !== undefined && day <= proposerApres;
    if (month >= firstMonth && !isSettled && day <= today) days.push(day);
  }
  return days;
}

/**
 * A "partielle" record leaves the instalment open, so it is proposed until it is confirmed or
 * ignored.
 */
export function isAnswered(
  records: readonly ContributionInstalment[] = [],
  instalment: DueInstalment,
): boolean {
  const key = instalmentKey(instalment);
  return records.some((record) => record.statut !== "partielle" && instalmentKey(record) === key);
}

/** What waits for the user's answer, oldest first. */
export function listDueInstalments(
  programmes: readonly ScheduledContribution[] = [],
  records: readonly ContributionInstalment[] = [],
  now: Date = new Date(),
): DueInstalment[] {
  return programmes
    .filter(({ suspendu }) => !suspendu)
    .flatMap((programme) =>
      dueDatesOfProgramme(programme, now).map((date) => ({ programmeId: programme.id, date })),
    )
    .filter((instalment) => !isAnswered(records, instalment))
    .sort((a, b) => {
      // On the same day the programme's id decides, so the order doesn't depend on that of the
      // programmes.
      if (a.date !== b.date) return a.date < b.date ? -1 : 1;
      return a.programmeId < b.programmeId ? -1 : 1;
    });
}

/** The first day after today, whatever was answered before. */
export function nextInstalmentDate(
  programme: ScheduledContribution,
  now: Date = new Date(),
): string | undefined {
  if (programme.suspendu) return undefined;
  const { startMonth, endMonth, dayOfMonth } = programme;
  const step = stepOf(programme);
  // A start still to come gives 0, so the search begins at startMonth itself.
  const passed = Math.max(0, monthsBetween(startMonth, monthKey(now)));
  // From 2024-01 with a step of 3, in 2024-08, 7 months have passed and 6 are whole steps: the
  // search begins at 2024-07. That day is gone, so the second try gives 2024-10. A second try is
  // enough, as it lies beyond the current month.
  let month = addMonths(startMonth, Math.floor(passed / step) * step);
  // This month's day may have gone by: the next step then holds the date.
  for (let tries = 0; tries < 2; tries += 1) {
    if (endMonth && month > endMonth) return undefined;
    const day = dateInMonth(month, dayOfMonth);
    if (day > dayKey(now)) return day;
    month = addMonths(month, step);
  }
  return undefined;
}

export interface InstalmentShare extends Pick<ProgrammeShare, "ticker" | "nom"> {
  montant: number;
}

/** To the cent: what rounding leaves over goes to the largest share. */
export function splitInstalmentAmount(
  amount: number,
  shares: readonly ProgrammeShare[],
): InstalmentShare[] {
  // Whole cents keep the sum exact; the division by 100 comes last.
  const cents = Math.round(amount * 100);
  // 14.1 % of 1,000 cents comes out as 140.99999999999997.
  const parts = shares.map(({ partPct }) => Math.floor((cents * partPct) / 100 + 1e-6));
  // 10.00 split 33.33, 33.33 and 33.34 gives 333 cents each and leaves 1, so the last share gets
  // 3.34. The rest can be negative, since shares may total 100.01: 10,000 split 50.01 and 50 takes
  // 1.00 back from the first.
  const rest = cents - parts.reduce((sum, part) => sum + part, 0);
  // Among equal shares the first one takes the rest.
  const largest = shares.findIndex(
    ({ partPct }) => partPct === Math.max(...shares.map((share) => share.partPct)),
  );
  return shares.map(({ ticker, nom }, index) => ({
    ticker,
    nom,
    montant: ((parts[index] ?? 0) + (index === largest ? rest : 0)) / 100,
  }));
}

function withoutInstalment(
  records: readonly ContributionInstalment[],
  instalment: DueInstalment,
): ContributionInstalment[] {
  return records.filter((record) => instalmentKey(record) !== instalmentKey(instalment));
}

export function recordInstalment(
  records: readonly ContributionInstalment[] = [],
  { programmeId, date }: DueInstalment,
  statut: "confirmee" | "ignoree",
  now: Date = new Date(),
): ContributionInstalment[] {
  const record = { programmeId, date, statut, traiteeLe: now.toISOString() };
  // Removing before adding keeps one record per instalment; a partial record goes, along with its
  // list of paid lines.
  return [...withoutInstalment(records, record), record];
}

/** Stored as "partielle": its lines were recorded one by one, and not all of them. */
export function paidLinesOfInstalment(
  records: readonly ContributionInstalment[] = [],
  instalment: DueInstalment,
): SecurityName[] {
  const partial = records.find(
    (record) =>
      record.statut === "partielle" && instalmentKey(record) === instalmentKey(instalment),
  );
  // Without a partial record the list is empty, as if no line had been paid.
  return (partial?.lignesVersees ?? []).map((ticker) => ({ ticker }));
}

export function deleteProgramme(
  programmes: readonly ScheduledContribution[] = [],
  records: readonly ContributionInstalment[] = [],
  programmeId: string,
): { programmes: ScheduledContribution[]; traitees: ContributionInstalment[] } {
  // The programme's answers go with it, so both lists have to be stored.
  return {
    programmes: programmes.filter(({ id }) => id !== programmeId),
    traitees: records.filter((record) => record.programmeId !== programmeId),
  };
}
