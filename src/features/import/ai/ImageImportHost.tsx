import { Suspense } from "react";
import { useStore } from "zustand";
import { closeScreenshotImport, screenshotImportStore } from "../../../core/requests/openers";
import { lazy } from "../../../ui/lazy";

const ImageImportDialog = lazy(() =>
  import("./ImageImportDialog").then((module) => ({ default: module.ImageImportDialog })),
);

export function ImageImportHost() {
  const shown = useStore(screenshotImportStore, (state) => state.shown);
  if (!shown) return null;
  return (
    <Suspense>
      <ImageImportDialog onClose={closeScreenshotImport} />
    </Suspense>
  );
}
