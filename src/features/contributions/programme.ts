/*
 * Turns the typed form of a recurring contribution into checked fields, and merges such fields
 * into a stored programme. validateProgramme stops at the first rule that fails and returns a
 * refusal with its message key; otherwise the amount comes back rounded and the shares parsed.
 * applyProgrammeEdit takes fields of that shape, keeps the identity of the stored record and works
 * out from the instalment records where proposals resume. Neither writes to a store: callers
 * receive new objects.
 */
import type {
  ContributionInstalment,
  ProgrammeFrequency,
  ProgrammeShare,
  ScheduledContribution,
} from "../../core/accounts/records";
import { monthsBetween } from "../../core/format/calendar";
import { roundCents } from "../../core/format/numbers";
import { parseAmount } from "../../core/format/parseAmount";
import { type Refusal, refuse } from "../../core/format/refusal";
import { findSecurity } from "../../core/reference/securities";
import { positiveAmount } from "./contribution";

/** A programme's fields as typed. */
export interface ProgrammeForm {
  montant: string;
  frequency: ProgrammeFrequency;
  dayOfMonth: string;
  startMonth: string;
  endMonth: string;
  repartition: { ticker: string; nom?: string | undefined; partPct: string }[];
}

type ProgrammeFields = Pick<
  ScheduledContribution,
  "montant" | "frequency" | "dayOfMonth" | "startMonth" | "endMonth" | "repartition"
>;

const MONTH = /^\d{4}-(0[1-9]|1[0-2])$/;

/**
 * Text that can't be read counts as 0, so a half-filled form still has a total.
 */
export function totalOfShares(shares: readonly string[]): number {
  return roundCents(shares.reduce((total, share) => total + (parseAmount(share) ?? 0), 0));
}

/**
 * Three shares of 33.33 add up to 99.99 and pass; 99.98 is 0.02 away and fails.
 */
export function isWhole(totalPct: number): boolean {
  return Math.abs(totalPct - 100) < 0.0101; // 99.99 is 0.010000000000005 away
}

export function validateProgramme(
  form: ProgrammeForm,
): { ok: true; programme: ProgrammeFields } | Refusal {
  const refuseFor = (reason: string, values?: Record<string, unknown>) =>
    refuse(`versementsProgrammes.validation.${reason}`, values);
  const { frequency, startMonth, endMonth } = form;

  const montant = positiveAmount(form.montant);
  if (!montant) return refuseFor("amountInvalid");
  const dayOfMonth = Number(form.dayOfMonth);
  if (!Number.isInteger(dayOfMonth) || dayOfMonth < 1 || dayOfMonth > 31) {
    return refuseFor("dayInvalid");
  }
  if (!MONTH.test(startMonth)) return refuseFor("startRequired");
  if (endMonth && !MONTH.test(endMonth)) return refuseFor("endInvalid");
  if (endMonth && monthsBetween(startMonth, endMonth) < 0) return refuseFor("endBeforeStart");

  // A row without a ticker or a positive share is dropped, not refused. The rows that remain must
  // still reach 100 on their own.
  const repartition: ProgrammeShare[] = form.repartition.flatMap(({ ticker, nom, partPct }) => {
    const share = positiveAmount(partPct);
    return ticker && share ? [{ ticker, nom, partPct: share }] : [];
  });
  if (repartition.length === 0) return refuseFor("noSupport");
  // Each share is looked up only among those after it, otherwise it would match itself.
  const isNamedTwice = repartition.some((share, index) =>
    findSecurity(repartition.slice(index + 1), share),
  );
  if (isNamedTwice) return refuseFor("duplicateSupport");
  const total = roundCents(repartition.reduce((sum, { partPct }) => sum + partPct, 0));
  if (!isWhole(total)) return refuseFor("sharesNot100", { total });

  // An empty endMonth adds no key at all, which leaves the programme open-ended.
  const programme = {
    montant: roundCents(montant),
    frequency,
    dayOfMonth,
    startMonth,
    ...(endMonth && { endMonth }),
    repartition,
  };
  return { ok: true, programme };
}

/** A new rhythm never proposes again what was answered under the old one. */
export function applyProgrammeEdit(
  stored: ScheduledContribution,
  edited: ProgrammeFields,
  records: readonly ContributionInstalment[] = [],
): ScheduledContribution {
  const isRescheduled =
    stored.startMonth !== edited.startMonth ||
    stored.dayOfMonth !== edited.dayOfMonth ||
    stored.frequency !== edited.frequency;
  // Dates written year first sort correctly as text, so the last one is the latest.
  const lastAnswered = records
    .filter(({ programmeId }) => programmeId === stored.id)
    .map(({ date }) => date)
    .sort()
    .at(-1);
  // Moving from day 5 to day 20 after an answer for 2024-03-05 sets the limit to that day, so
  // 2024-03-20 can still be proposed. Without a reschedule, or without any record, the stored
  // limit stays.
  const proposerApres = (isRescheduled ? lastAnswered : undefined) ?? stored.proposerApres;
  // Built on the edited fields alone: an end month that was cleared must not come back from the
  // stored programme.
  return {
    ...edited,
    id: stored.id,
    createdAt: stored.createdAt,
    ...(stored.suspendu && { suspendu: true }),
    ...(proposerApres && { proposerApres }),
  };
}
