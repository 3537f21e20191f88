import { useEffect, useState } from "react";
import { findLine } from "../../core/portfolio/lines/lines";
import { usePositionsWithQuotes } from "../../core/valuation/hooks";
import { closePositionDetail, openPositionDetail, type PositionKey } from "../requests/openers";
import { PositionDetailDialog } from "./PositionDetailDialog";

/** The detail of a held line, which follows whatever happens to the line. */
export function HeldPositionDialog({ shown }: { shown: PositionKey }) {
  const lines = usePositionsWithQuotes({ includeClosed: true });
  // A correction changes the ticker by which the line is known.
  const [newTicker, setNewTicker] = useState<string>();
  const named = findLine(lines, shown);
  const renamed = newTicker ? { ...shown, ticker: newTicker } : undefined;
  const line = named ?? (renamed && findLine(lines, renamed));
  const isRenamed = !named && line !== undefined;
  useEffect(() => {
    if (isRenamed) openPositionDetail(line);
    // Deleted, here or elsewhere: no other line opens in its place.
    else if (!line) closePositionDetail();
  }, [line, isRenamed]);
  return line ? (
    <PositionDetailDialog
      position={line}
      onClose={closePositionDetail}
      onCorrecting={setNewTicker}
    />
  ) : null;
}
