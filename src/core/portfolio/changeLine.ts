import { positionAccountId } from "../accounts/rules";
import type { PositionChanges } from "./lines";
import { portfolioStore } from "./portfolioStore";
import type { Position } from "./records";

/** Writes to the line itself, or makes the stored line that a holding of the journal lacks. */
export async function changeLine(line: Position, changes: PositionChanges): Promise<void> {
  const { updatePositionById, updatePosition } = portfolioStore.getState();
  const { id, ticker, compte, type, nom } = line;
  if (id) await updatePositionById(id, changes);
  else await updatePosition(ticker, compte, { ...changes, type, nom }, positionAccountId(line));
}
