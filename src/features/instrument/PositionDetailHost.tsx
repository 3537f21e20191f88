import { lazy, Suspense, useEffect } from "react";
import { useLocation } from "react-router";
import { useStore } from "zustand";
import {
  closeInstrumentResearch,
  closePositionDetail,
  instrumentResearchStore,
  positionDetailStore,
} from "../../core/requests/openers";

const HeldPositionDialog = lazy(() =>
  import("./HeldPositionDialog").then((module) => ({ default: module.HeldPositionDialog })),
);
const PositionDetailDialog = lazy(() =>
  import("./PositionDetailDialog").then((module) => ({ default: module.PositionDetailDialog })),
);

/** Draws the instrument that some list has opened, over whatever page. */
export function PositionDetailHost() {
  const held = useStore(positionDetailStore, (state) => state.shown);
  const researched = useStore(instrumentResearchStore, (state) => state.shown);
  useCloseOnLeave();
  return (
    <Suspense>
      {held && <HeldPositionDialog shown={held} />}
      {researched && (
        <PositionDetailDialog
          key={researched.instrument.ticker}
          position={researched.instrument}
          researchMode
          readOnly={researched.isReadOnly}
          onClose={closeInstrumentResearch}
        />
      )}
    </Suspense>
  );
}

/** A link of the detail leads to another page, which mustn't open behind it. */
function useCloseOnLeave(): void {
  const { pathname, search } = useLocation();
  // biome-ignore lint/correctness/useExhaustiveDependencies: each address is a page of its own
  useEffect(
    () => () => {
      closePositionDetail();
      closeInstrumentResearch();
    },
    [pathname, search],
  );
}
