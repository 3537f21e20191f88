const MAX_ENTRIES = 1000;

export type Remember = <Answer>(
  key: string,
  keptMs: number,
  load: () => Promise<Answer>,
) => Promise<Answer>;

/** Same questions share one request and its answer. Failures and empty answers are asked again. */
export function createMemoryCache(): Remember {
  const entries = new Map<string, { answer: Promise<unknown>; expiresAt: number }>();

  return <Answer>(key: string, keptMs: number, load: () => Promise<Answer>) => {
    const known = entries.get(key);
    if (known && known.expiresAt > Date.now()) return known.answer as Promise<Answer>;
    const answer = load();
    const entry = { answer, expiresAt: Date.now() + keptMs };
    const forget = () => {
      if (entries.get(key) === entry) entries.delete(key);
    };
    answer.then((value) => isEmpty(value) && forget(), forget);
    entries.delete(key); // a renewed answer counts as the youngest
    entries.set(key, entry);
    const [oldest] = entries.keys();
    if (entries.size > MAX_ENTRIES && oldest !== undefined) entries.delete(oldest);
    return answer;
  };
}

function isEmpty(value: unknown): boolean {
  return value === null || (Array.isArray(value) && value.length === 0);
}
