import { positionAccountId } from "../../accounts/rules";
import { portfolioStore } from "../portfolioStore";
import type { Position } from "../records";
import { type LineChange, withChanges } from "./lines";

/** Writes to the line itself, or makes the stored line that a holding of the journal lacks. */
export async function changeLine(line: Position, change: LineChange): Promise<void> {
  const { updatePositionById, updatePosition } = portfolioStore.getState();
  const { id, ticker, compte, type, nom } = line;
  const named: LineChange =
    typeof change === "function"
      ? (stored) => change(withChanges(stored, { type, nom }))
      : { ...change, type, nom };
  if (id) await updatePositionById(id, change);
  else await updatePosition(ticker, compte, named, positionAccountId(line));
}
