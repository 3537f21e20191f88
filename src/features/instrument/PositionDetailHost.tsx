import { lazy, Suspense } from "react";
import { useStore } from "zustand";
import { instrumentResearchStore, positionDetailStore } from "../../core/requests/openers";

const PositionDetailDialog = lazy(() =>
  import("./PositionDetailDialog").then((module) => ({ default: module.PositionDetailDialog })),
);

const ResearchDialog = lazy(() =>
  import("./ResearchDialog").then((module) => ({ default: module.ResearchDialog })),
);

/** Draws the line or the instrument that some list has opened, over whatever page. */
export function PositionDetailHost() {
  const shown = useStore(positionDetailStore, (state) => state.shown);
  const researched = useStore(instrumentResearchStore, (state) => state.shown);
  return (
    <Suspense>
      {shown && <PositionDetailDialog shown={shown} />}
      {researched && <ResearchDialog line={researched} />}
    </Suspense>
  );
}
