/** A browser's local storage for tests of rules, which run without a page. */
export class FakeLocalStorage {
  private readonly items = new Map<string, string>();
  /** Refuses writes, as a full device does. */
  isFull = false;

  getItem(name: string): string | null {
    return this.items.get(name) ?? null;
  }

  setItem(name: string, value: string): void {
    if (this.isFull) throw new Error("QuotaExceededError");
    this.items.set(name, String(value));
  }

  removeItem(name: string): void {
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
  const storage = new FakeLocalStorage();
  Object.defineProperty(globalThis, "localStorage", { value: storage, configurable: true });
  return storage;
}
