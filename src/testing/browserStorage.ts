import { vi } from "vitest";
import type { StorageKey } from "../core/storage/keys";
import { storage } from "../core/storage/storage";

/** A browser's local storage for tests of rules, which run without a page. */
export class FakeLocalStorage {
  private items = new Map<string, string>();
  /** Refuses writes, as a device without any room does. */
  isFull = false;
  /** How many characters it takes in all. */
  room = Number.POSITIVE_INFINITY;
  /** Called before each write, which it can refuse by raising. */
  onWrite: () => void = () => {};

  /** Gives back what is stored now when it is called. */
  remember(): () => void {
    const items = new Map(this.items);
    return () => {
      this.items = new Map(items);
    };
  }

  /** What is stored of a document, null without one. */
  document(key: StorageKey) {
    return JSON.parse(this.getItem(`kvn:${key}`) ?? "null");
  }

  /** Leaves a document as an earlier visit or another window would have. */
  putDocument(key: StorageKey, document: unknown): void {
    this.items.set(`kvn:${key}`, JSON.stringify(document));
  }

  getItem(name: string): string | null {
    return this.items.get(name) ?? null;
  }

  setItem(name: string, value: string): void {
    this.onWrite();
    const growth = name.length + String(value).length - this.lengthOf(name);
    if (this.isFull || (growth > 0 && this.used + growth > this.room)) {
      throw new DOMException("Quota exceeded", "QuotaExceededError");
    }
    this.items.set(name, String(value));
  }

  private lengthOf(name: string): number {
    const value = this.items.get(name);
    return value === undefined ? 0 : name.length + value.length;
  }

  /** In characters, names included. */
  get used(): number {
    return Array.from(this.items.keys(), (name) => this.lengthOf(name)).reduce((a, b) => a + b, 0);
  }

  removeItem(name: string): void {
    this.onWrite();
    this.items.delete(name);
  }

  clear(): void {
    this.items.clear();
  }

  key(index: number): string | null {
    return [...this.items.keys()][index] ?? null;
  }

  get length(): number {
    return this.items.size;
  }
}

export function installLocalStorage(): FakeLocalStorage {
  const local = new FakeLocalStorage();
  Object.defineProperty(globalThis, "localStorage", { value: local, configurable: true });
  return local;
}

/** Another window has written the document: this one hears of it. */
export function tellForeignChange(key: StorageKey): void {
  window.dispatchEvent(Object.assign(new Event("storage"), { key: `kvn:${key}` }));
}

/**
 * These documents can neither be read nor written until the answer is called, as when the
 * desktop's relay has stopped.
 */
export function cutOff(...keys: StorageKey[]): () => void {
  const { load, change } = storage;
  const reach = (asked: readonly StorageKey[]) => {
    const lost = asked.find((key) => keys.includes(key));
    if (lost) throw new Error(`${lost} unreachable`);
  };
  const loading = vi.spyOn(storage, "load").mockImplementation(async (key) => {
    reach([key]);
    return load(key);
  });
  const changing = vi.spyOn(storage, "change").mockImplementation(async (asked, ...rest) => {
    reach(asked);
    await change(asked, ...rest);
  });
  return () => {
    loading.mockRestore();
    changing.mockRestore();
  };
}
