/** A random UUID; where the platform offers none, a text that begins with the kind of record. */
export function newId(kind: string): string {
  // Browsers offer it to secure pages alone.
  if ("randomUUID" in (globalThis.crypto ?? {})) return crypto.randomUUID();
  return `${kind}-${Date.now()}-${Math.random().toString(36).slice(2, 9)}`;
}
