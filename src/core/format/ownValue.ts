/**
 * Looks up by a text from outside, such as a ticker: one named "constructor" has no value of its
 * own until it is given one.
 */
export function ownValue<Value>(
  record: Readonly<Record<string, Value>>,
  key: string,
): Value | undefined {
  return Object.hasOwn(record, key) ? record[key] : undefined;
}
