/** Rejects an operation that outlives its limit; no positive limit sets none. */
export function withTimeout<T>(operation: Promise<T>, limitMs?: number): Promise<T> {
  if (!limitMs || limitMs <= 0) return operation;
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error(`Délai dépassé (${limitMs} ms)`)), limitMs);
    operation.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}

/** Runs the task on every item, with at most `limit` running at once. */
export async function runPool<Item, Result>(
  items: readonly Item[],
  limit: number,
  task: (item: Item, index: number) => Promise<Result>,
): Promise<Result[]> {
  const results = new Array<Result>(items.length);
  const queue = items.entries();
  const work = async () => {
    for (const [index, item] of queue) results[index] = await task(item, index);
  };
  const workers = Math.max(1, Math.min(limit, items.length));
  await Promise.all(Array.from({ length: workers }, work));
  return results;
}

/**
 * Tries the first item alone, so that a service that is down is asked once; its
 * failure is raised. The others then run together, and each has its own outcome.
 */
export async function firstThenParallel<Item, Result>(
  items: readonly Item[],
  task: (item: Item) => Promise<Result>,
): Promise<PromiseSettledResult<Result>[]> {
  const [first, ...others] = items;
  if (first === undefined) return [];
  const value = await task(first);
  return [{ status: "fulfilled", value }, ...(await Promise.allSettled(others.map(task)))];
}
