/** A browser's local storage for tests of rules, which run without a page. */
export class FakeLocalStorage {
  private items = new Map<string, string>();
  /** Refuses writes, as a full device does. */
  isFull = false;
  /** Called before each write, which it can refuse by raising. */
  onWrite: () => void = () => {};

  /** Gives back what is stored now when it is called. */
  remember(): () => void {
    const items = new Map(this.items);
    return () => {
      this.items = new Map(items);
    };
  }

  getItem(name: string): string | null {
    return this.items.get(name) ?? null;
  }

  setItem(name: string, value: string): void {
    this.onWrite();
    if (this.isFull) throw new Error("QuotaExceededError");
    this.items.set(name, String(value));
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
  const storage = new FakeLocalStorage();
  Object.defineProperty(globalThis, "localStorage", { value: storage, configurable: true });
  return storage;
}
