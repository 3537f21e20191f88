/*
 * Shows one valued line's sector in a dropdown and stores another choice through changeLine. A
 * choice runs move, which tells the caller first and then saves if the sector really differs.
 */
import type { ComponentProps } from "react";
import { changeLine } from "../../core/portfolio/lines/changeLine";
import { UNCATEGORIZED_SECTOR_ID } from "../../core/reference/sectors";
import { alertSaveFailure } from "../../core/requests/saveFailure";
import type { ValuedPosition } from "../../core/valuation/valuation";
import { Select } from "../../ui/Select";
import { useSectors } from "./useSectors";

interface LineSectorSelectProps
  extends Pick<ComponentProps<"select">, "aria-label" | "autoFocus" | "className" | "onBlur"> {
  line: ValuedPosition;
  onChosen?: () => void;
}

/** Moves a line to another sector. */
export function LineSectorSelect({ line, onChosen, ...native }: LineSectorSelectProps) {
  const sectors = useSectors();
  // A line with no sector counts as uncategorized, both for the option shown and for the
  // comparison in move.
  const current = line.secteur || UNCATEGORIZED_SECTOR_ID;
  const move = async (secteur: string) => {
    // Runs before the save and doesn't wait for it, so the caller hears of the choice even if
    // saving then fails.
    onChosen?.();
    if (secteur === current) return;
    await changeLine(line, { secteur }).catch(alertSaveFailure);
  };
  return (
    <Select {...native} value={current} onChange={(event) => void move(event.target.value)}>
      {sectors.map(({ id, label }) => (
        <option key={id} value={id}>
          {label}
        </option>
      ))}
      {/* A sector that the quotes brought may be none of the usual ones. */}
      {!sectors.some(({ id }) => id === current) && <option value={current}>{current}</option>}
    </Select>
  );
}
