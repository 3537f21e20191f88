/** Records of one instant keep their order. */
export function newestFirst<Item extends { createdAt: string }>(records: readonly Item[]): Item[] {
  const instant = ({ createdAt }: Item) => Date.parse(createdAt) || 0;
  return records.toSorted((a, b) => instant(b) - instant(a));
}

/** Merges the patch into the record with that id; a field set to undefined leaves it. */
export function withPatch<Item extends { id: string }>(
  records: readonly Item[],
  id: string,
  patch: { [Field in keyof Item]?: Item[Field] | undefined },
): Item[] {
  return records.map((record) => {
    if (record.id !== id) return record;
    const merged = { ...record, ...patch } as Item;
    for (const field of Object.keys(patch) as (keyof Item)[]) {
      if (patch[field] === undefined) delete merged[field];
    }
    return merged;
  });
}
