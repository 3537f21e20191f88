import frenchDataAddress from "@tesseract.js-data/fra/4.0.0_best_int/fra.traineddata.gz?url";
import { createWorker, OEM, type Worker } from "tesseract.js";
import workerAddress from "tesseract.js/dist/worker.min.js?url";
import coreAddress from "tesseract.js-core/tesseract-core-simd-lstm.wasm.js?url";
import { withTimeout } from "../format/async";
import type { OcrEngine } from "./records";

const TIMEOUT_MS = 45_000;

let sharedWorker: Promise<Worker> | null = null;
let reportProgress: ((progress: number) => void) | undefined;

/** Stays alive between recognitions, with the model loaded, until a failure or `endWorker`. */
export const workerOcrEngine: OcrEngine = {
  recognize: async (image, { onProgress, timeoutMs = TIMEOUT_MS } = {}) => {
    reportProgress = onProgress;
    sharedWorker ??= startWorker();
    const usedWorker = sharedWorker;
    try {
      const reading = usedWorker.then((worker) => worker.recognize(image));
      const { data } = await withTimeout(reading, timeoutMs);
      return data.text ?? "";
    } catch (error) {
      // One that was ended meanwhile fails late, and must leave its successor alone.
      if (sharedWorker === usedWorker) void endWorker();
      throw error;
    } finally {
      if (reportProgress === onProgress) reportProgress = undefined;
    }
  },
};

export async function endWorker(): Promise<void> {
  const ended = sharedWorker;
  sharedWorker = null;
  await ended?.then((worker) => worker.terminate()).catch(() => {});
}

function startWorker(): Promise<Worker> {
  return new Promise((resolve, reject) => {
    createWorker("fra", OEM.LSTM_ONLY, {
      workerPath: workerAddress,
      corePath: coreAddress,
      langPath: frenchDataAddress.replace(/\/[^/]*$/, ""), // the worker adds the name
      workerBlobURL: false,
      cacheMethod: "none",
      logger: ({ status, progress }) => {
        if (status === "recognizing text") reportProgress?.(progress);
      },
      // When the French data can't be fetched, the creation itself never ends.
      errorHandler: (message) => reject(new Error(String(message))),
    }).then(resolve, reject);
  });
}
