/*
 * Gives the factual criterion of a company: juniors go to their own grading, mature companies get
 * up to four notes from 1 to 4. Those notes are averaged by the coefficients of the settings,
 * turned into a score around 0, then into a signal. A note that is null drops out together with
 * its coefficient, so missing data neither raise nor lower the mean.
 */
import type { Fundamentals } from "../../core/market/fundamentals";
import type { ExpertSettings } from "../../core/settings/records";
import { finiteOrNull } from "./figures";
import { juniorFactualCriterion } from "./juniorFactualCriterion";
import type { LatestAverages } from "./movingAverages";
import { estimateRoic } from "./roic";
import { type VerdictCriterion, verdictFromScore } from "./verdictCriterion";

type Thresholds = ExpertSettings["factualThresholds"];
type FactualSettings = Pick<ExpertSettings, "factualCoefficients" | "factualThresholds">;
type MaybeFundamentals = Fundamentals | null | undefined;

/** From 1 (worst) to 4 (best); null when the data are missing. */
type SubNote = 1 | 2 | 3 | 4 | null;

export function selectFactualCriterion(
  isJunior: boolean,
  fundamentals: MaybeFundamentals,
  averages: LatestAverages,
  settings: FactualSettings,
): VerdictCriterion {
  return isJunior
    ? juniorFactualCriterion(fundamentals)
    : factualCriterion(fundamentals, averages, settings);
}

/** Of a mature company: the trend of its price, its debt, its growth and its profits. */
export function factualCriterion(
  fundamentals: MaybeFundamentals,
  averages: LatestAverages,
  { factualCoefficients: coefficients, factualThresholds: thresholds }: FactualSettings,
): VerdictCriterion {
  // The price trend must stay first: the destructuring below skips the first entry to keep those
  // about the company.
  const subNotes = [
    { note: scoreMaCriterion(averages, thresholds.ma), coefficient: coefficients.ma },
    { note: scoreDebtCriterion(fundamentals, thresholds.debt), coefficient: coefficients.debt },
    { note: scoreGrowthCriterion(fundamentals), coefficient: coefficients.growth },
    {
      note: scoreProfitCriterion(fundamentals, thresholds.profit),
      coefficient: coefficients.profit,
    },
  ];
  // A coefficient of 0 switches a note off. Since at least one counted note is required below, the
  // total coefficient is above 0 when it divides.
  const isCounted = ({ note, coefficient }: (typeof subNotes)[number]) =>
    note !== null && coefficient > 0;
  const [, ...ofTheCompany] = subNotes;
  // The course of a price alone says nothing about the company behind it.
  if (!ofTheCompany.some(isCounted)) return { id: "factual", signal: "unknown" };

  let weighted = 0;
  let totalCoefficient = 0;
  for (const { note, coefficient } of subNotes.filter(isCounted)) {
    weighted += (note ?? 0) * coefficient;
    totalCoefficient += coefficient;
  }
  const score = noteToScore(weighted / totalCoefficient);
  return { id: "factual", signal: verdictFromScore(score) };
}

/** A note of 2 is neutral; what lies below counts twice. */
export function noteToScore(note: number): number {
  // Notes from 1 to 4 give scores from −2 to 2: a 3 becomes 1, a 1 becomes −2.
  return note >= 2 ? note - 2 : 2 * (note - 2);
}

export function scoreMaCriterion(
  { ma50, ma200 }: LatestAverages,
  thresholds: Thresholds["ma"],
): SubNote {
  // The 200-day average is required, the 50-day one is optional and then simply not held against
  // the price.
  if (!ma200) return null;
  if (ma200.days <= -thresholds.daysBelowMA200ForNote1) return 1;
  if (ma200.days <= 0 || (ma50 && ma50.days <= 0)) return 2;
  // The shorter of the two stretches decides, so a long rise above one average can't hide a recent
  // crossing of the other.
  const daysAboveBoth = Math.min(ma200.days, ma50?.days ?? ma200.days);
  if (daysAboveBoth >= thresholds.daysBothAboveForNote4) return 4;
  return daysAboveBoth >= thresholds.daysBothAboveForNote3 ? 3 : 2;
}

export function scoreDebtCriterion(
  fundamentals: MaybeFundamentals,
  { yearsForNote3, yearsForNote1 }: Thresholds["debt"],
): SubNote {
  const cash = finiteOrNull(fundamentals?.totalCash);
  const debt = finiteOrNull(fundamentals?.totalDebt);
  if (cash === null || debt === null) return null;
  if (debt === 0 || cash >= debt) return 4;
  const paybackYears = finiteOrNull(fundamentals?.debtPaybackYears);
  // Debt above cash with no known payback time gets the worst note, not null.
  if (paybackYears === null || paybackYears > yearsForNote1) return 1;
  return paybackYears < yearsForNote3 ? 3 : 2;
}

export function scoreGrowthCriterion(fundamentals: MaybeFundamentals): SubNote {
  const revenue = fundamentals?.revenueHistory3y ?? [];
  const ebitda = fundamentals?.ebitdaHistory3y ?? [];
  if (revenue.length < 2) return null;
  // Index 0 is the newest year. Revenue and EBITDA must move together for a 4, 3 or 1; an unknown
  // EBITDA counts as 0, neither up nor down, and leaves a 2.
  const latest = [direction(revenue[0], revenue[1]), direction(ebitda[0], ebitda[1])];
  const earlier = [direction(revenue[1], revenue[2]), direction(ebitda[1], ebitda[2])];
  const isUp = (change: number) => change > 0;
  if (latest.every(isUp)) return earlier.every(isUp) ? 4 : 3;
  return latest.every((change) => change < 0) ? 1 : 2;
}

/** 1 up, −1 down; 0 when there is nothing to compare with. */
function direction(newer: number | undefined, older: number | undefined): number {
  // An older figure of 0 is treated like a missing one, so a rise from 0 counts as no change.
  return newer === undefined || !older ? 0 : Math.sign(newer - older);
}

export function scoreProfitCriterion(
  fundamentals: MaybeFundamentals,
  { pctForNote4, pctForNote3 }: Thresholds["profit"],
): SubNote {
  const profitMargin = finiteOrNull(fundamentals?.profitMargins);
  // The net margin is the entry condition. It also guarantees one note in the list below, so the
  // mean never divides by zero.
  if (!fundamentals || profitMargin === null) return null;
  const notes = [
    noteAbove(profitMargin, [pctForNote4, pctForNote3, 0]),
    operatingNote(fundamentals),
    noteAbove(finiteOrNull(fundamentals.returnOnEquity), [0.15, 0.1, 0.05]),
    noteAbove(estimateRoic(fundamentals).roic, [0.2, 0.12, 0.07]),
  ].filter((note) => note !== null);
  const mean = notes.reduce<number>((sum, note) => sum + note, 0) / notes.length;
  // Halves round up: notes of 4 and 3 average 3.5 and give a 4.
  return Math.round(mean) as SubNote;
}

function operatingNote(fundamentals: Fundamentals): SubNote {
  const operatingMargin = finiteOrNull(fundamentals.operatingMargins);
  if (operatingMargin !== null) return noteAbove(operatingMargin, [0.2, 0.1, 0.03]);
  const ebitda = finiteOrNull(fundamentals.ebitda);
  const revenue = finiteOrNull(fundamentals.totalRevenue);
  if (ebitda === null || revenue === null || revenue <= 0) return null;
  return noteAbove(ebitda / revenue, [0.3, 0.2, 0.1]);
}

/** The bounds are those of the notes 4, 3 and 2. */
function noteAbove(
  value: number | null,
  [forNote4, forNote3, forNote2]: readonly [number, number, number],
): SubNote {
  if (value === null) return null;
  // A value equal to a bound gets the lower note: a net margin of exactly 0 is a 1.
  if (value > forNote4) return 4;
  if (value > forNote3) return 3;
  return value > forNote2 ? 2 : 1;
}
