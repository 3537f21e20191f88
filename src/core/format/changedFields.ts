/**
 * What a form says: the fields that aren't as it showed them when it was opened, if there are any.
 * What the user left alone he hasn't said, and somebody else may have changed it since.
 */
export function changedFields<Fields extends object>(
  shown: Fields,
  typed: Fields,
): Partial<Fields> | undefined {
  const fields = Object.keys({ ...shown, ...typed }) as (keyof Fields)[];
  const changed = fields.filter((field) => typed[field] !== shown[field]);
  if (changed.length === 0) return undefined;
  return Object.fromEntries(changed.map((field) => [field, typed[field]])) as Partial<Fields>;
}
