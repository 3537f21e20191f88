import { isNativePlatform } from "../../platform/shells";

export interface OcrOptions {
  /** Both engines read French, whatever is asked for. */
  lang?: string | undefined;
  /** Gets a fraction from 0 to 1. */
  onProgress?: ((progress: number) => void) | undefined;
  /** Of the whole recognition; each engine has a limit of its own. */
  timeoutMs?: number | undefined;
}

export interface OcrEngine {
  /** The text on a picture, empty when there is none. */
  recognize: (image: Blob, options?: OcrOptions) => Promise<string>;
}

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
