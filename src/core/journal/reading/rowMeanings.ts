import type { Security, ToldSecurity } from "./securityNames";

/** What a row means, where that isn't itself. */
export type RowMeanings = ReadonlyMap<ToldSecurity, readonly ToldSecurity[]>;

const meanings = new WeakMap<ToldSecurity, { text: string; meaning: readonly ToldSecurity[] }>();

/** The very entries of the last time, so that what is reckoned from them stays known. */
export function asBefore(
  row: ToldSecurity,
  meaning: readonly ToldSecurity[],
): readonly ToldSecurity[] {
  const text = JSON.stringify(meaning);
  const known = meanings.get(row);
  if (known?.text === text) return known.meaning;
  meanings.set(row, { text, meaning });
  return meaning;
}

export function withMeanings(security: Security, read: RowMeanings): Security {
  if (!security.told.some((entry) => read.has(entry))) return security;
  return { ...security, told: security.told.flatMap((entry) => read.get(entry) ?? entry) };
}
