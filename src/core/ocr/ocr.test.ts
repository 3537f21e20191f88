import { afterEach, expect, test, vi } from "vitest";

const tesseract = vi.hoisted(() => ({ createWorker: vi.fn(), OEM: { LSTM_ONLY: 1 } }));
vi.mock("tesseract.js", () => tesseract);

// Loaded before the tests begin: on a busy machine that takes longer than they may.
import "./nativeOcrEngine";
import "./workerOcrEngine";
import { disposeOcrEngine, getOcrEngine } from "./ocrEngine";

const photo = new Blob(["photo"]);
const engineWorker = (recognize: () => Promise<unknown>) => ({
  recognize,
  terminate: vi.fn(async () => {}),
});
const reads = (text: string | null) => engineWorker(async () => ({ data: { text } }));

afterEach(async () => {
  vi.unstubAllGlobals();
  await disposeOcrEngine();
  tesseract.createWorker.mockReset();
});

test("recognitions share one worker until it is disposed of", async () => {
  const worker = reads(null);
  tesseract.createWorker.mockResolvedValue(worker);
  const engine = await getOcrEngine();
  const texts = await Promise.all([engine.recognize(photo), engine.recognize(photo)]);
  expect(texts).toEqual(["", ""]);
  expect(tesseract.createWorker).toHaveBeenCalledOnce();
  await disposeOcrEngine();
  expect(worker.terminate).toHaveBeenCalledOnce();
});

test("a recognition that takes too long ends its worker, and the next one starts afresh", async () => {
  const stuck = engineWorker(() => new Promise(() => {}));
  tesseract.createWorker.mockResolvedValueOnce(stuck).mockResolvedValueOnce(reads("TOTAL 5,00"));
  const engine = await getOcrEngine();
  await expect(engine.recognize(photo, { timeoutMs: 5 })).rejects.toThrow("Délai dépassé (5 ms)");
  expect(await engine.recognize(photo)).toBe("TOTAL 5,00");
  expect(stuck.terminate).toHaveBeenCalledOnce();
});

test("French data that can't be fetched are a failure at once", async () => {
  tesseract.createWorker.mockImplementationOnce((_language, _mode, { errorHandler }) => {
    errorHandler("Network error");
    return new Promise(() => {});
  });
  const engine = await getOcrEngine();
  await expect(engine.recognize(photo)).rejects.toThrow("Network error");
});

test("a phone's own recognizer gets the picture in base64", async () => {
  const recognize = vi.fn(async () => ({ text: "MERCI" }));
  vi.stubGlobal("kvnNative", { isNativePlatform: () => true, textRecognition: { recognize } });
  vi.stubGlobal(
    "FileReader",
    class {
      result = "data:image/png;base64,cGhvdG8=";
      onload = () => {};
      readAsDataURL = () => queueMicrotask(() => this.onload());
    },
  );
  const onProgress = vi.fn();
  expect(await (await getOcrEngine()).recognize(photo, { onProgress })).toBe("MERCI");
  expect(recognize).toHaveBeenCalledWith({ base64: "cGhvdG8=" });
  expect(onProgress.mock.calls).toEqual([[0], [1]]);
});
