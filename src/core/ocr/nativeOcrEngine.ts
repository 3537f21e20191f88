import { nativeTextRecognition } from "../../platform/nativeBridge";
import { blobToBase64 } from "../files/saveFile";
import { withTimeout } from "../format/async";
import type { OcrEngine } from "./records";

const TIMEOUT_MS = 30_000;

export const nativeOcrEngine: OcrEngine = {
  recognize: async (image, { onProgress, timeoutMs = TIMEOUT_MS } = {}) => {
    onProgress?.(0);
    const base64 = await blobToBase64(image);
    const { text } = await withTimeout(nativeTextRecognition().recognize({ base64 }), timeoutMs);
    onProgress?.(1);
    return text ?? "";
  },
};
