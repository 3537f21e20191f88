import { useCallback, useState } from "react";
import type { ValuedPosition } from "../../core/valuation/valuation";
import { openPositionDetail } from "../requests/openers";
import { RepartitionChart } from "./RepartitionChart";
import { SectorDrilldownDialog } from "./SectorDrilldownDialog";
import type { AllocationSlice } from "./slices";

/**
 * How the value is spread over the sectors, each of which opens into its lines. Which one is open
 * is known here alone, so that no chart is drawn anew for it.
 */
export function SectorBreakdown({ positions }: { positions: readonly ValuedPosition[] }) {
  const [sectorKey, setSectorKey] = useState<string | null>(null);
  const openSector = useCallback(({ key }: AllocationSlice) => setSectorKey(key), []);
  return (
    <>
      <RepartitionChart positions={positions} groupBy="secteur" onSegmentClick={openSector} />
      <SectorDrilldownDialog
        sectorKey={sectorKey}
        onClose={() => setSectorKey(null)}
        allPositions={positions}
        onSelectPosition={(line) => {
          setSectorKey(null);
          openPositionDetail(line);
        }}
      />
    </>
  );
}
