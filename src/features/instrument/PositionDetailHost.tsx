import { lazy, Suspense } from "react";
import { useStore } from "zustand";
import { positionDetailStore } from "../../core/requests/openers";

const PositionDetailDialog = lazy(() =>
  import("./PositionDetailDialog").then((module) => ({ default: module.PositionDetailDialog })),
);

/** Draws the line that some list has opened, over whatever page. */
export function PositionDetailHost() {
  const shown = useStore(positionDetailStore, (state) => state.shown);
  if (!shown) return null;
  return (
    <Suspense>
      <PositionDetailDialog shown={shown} />
    </Suspense>
  );
}
