/*
 * Picks the single view that fits the planner's mode and hands it the whole projection; a mode
 * other than the two tested here ends in the longevity view.
 */
import { CapitalLongevity } from "./CapitalLongevity";
import { DepartureDate } from "./DepartureDate";
import { RequiredSavings } from "./RequiredSavings";
import type { Projection } from "./useProjection";

/** The answer to the question that the planner asks. */
export function Results({ projection }: { projection: Projection }) {
  const { mode } = projection.state;
  if (mode === "epargner") return <RequiredSavings projection={projection} />;
  if (mode === "decrocher") return <DepartureDate projection={projection} />;
  return <CapitalLongevity projection={projection} />;
}
