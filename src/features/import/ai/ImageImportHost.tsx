/*
 * Mounts the import dialog for as long as the shared store has shown set, and requests its code
 * through a dynamic import rather than with this module.
 */
import { useStore } from "zustand";
import { lazy } from "../../../ui/lazy";
import { closeScreenshotImport, screenshotImportStore } from "../../requests/openers";

const ImageImportDialog = lazy(() =>
  import("./ImageImportDialog").then((module) => ({ default: module.ImageImportDialog })),
);

export function ImageImportHost() {
  const shown = useStore(screenshotImportStore, (state) => state.shown);
  if (!shown) return null;
  return <ImageImportDialog onClose={closeScreenshotImport} />;
}
