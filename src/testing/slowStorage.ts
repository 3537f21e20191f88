import { vi } from "vitest";
import { storage } from "../core/storage/storage";

/** Stored documents that can't be read before `answer` is called. */
export function holdStoredDocuments(documents: Record<string, unknown>): { answer: () => void } {
  let answer = () => {};
  const isAnswered = new Promise<void>((resolve) => {
    answer = resolve;
  });
  vi.spyOn(storage, "load").mockImplementation(async (key) => {
    await isAnswered;
    return documents[key] ?? null;
  });
  return { answer };
}
