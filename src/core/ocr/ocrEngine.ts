import { isNativePlatform } from "../../platform/shells";
import type { OcrEngine } from "./records";

/** The phone's own recognizer where there is one. Each engine is loaded on first use. */
export async function getOcrEngine(): Promise<OcrEngine> {
  if (isNativePlatform()) return (await import("./nativeOcrEngine")).nativeOcrEngine;
  return (await import("./workerOcrEngine")).workerOcrEngine;
}

/** Gives back the memory that the French model takes. Never fails. */
export async function disposeOcrEngine(): Promise<void> {
  if (isNativePlatform()) return;
  const { endWorker } = await import("./workerOcrEngine");
  await endWorker();
}
