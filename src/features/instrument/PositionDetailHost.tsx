/*
 * Mounts the dialog for whichever instrument the two stores mark as shown. A held position and a
 * researched instrument come from separate stores, so opening or closing one leaves the other
 * alone.
 */
import { useStore } from "zustand";
import { lazy } from "../../ui/lazy";
import {
  closeInstrumentResearch,
  instrumentResearchStore,
  positionDetailStore,
} from "../requests/openers";

/**
 * The module exports its component by name, so it is handed on as `default` here.
 */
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
  // The ticker as key makes React build a new dialog when another instrument is researched, so no
  // state of the previous one carries over.
  return (
    <>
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
    </>
  );
}
