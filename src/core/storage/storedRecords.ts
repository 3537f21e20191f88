import { isRecord } from "./storedValues";

type Kind =
  | "text"
  /** A text by which tables are looked up: every one of them would answer to "constructor". */
  | "name"
  | "amount"
  | "yes or no"
  | readonly string[]
  | ((value: unknown) => boolean);

function isOfKind(value: unknown, kind: Kind): boolean {
  if (kind === "text") return typeof value === "string";
  if (kind === "name") return typeof value === "string" && !(value in Object.prototype);
  if (kind === "amount") return typeof value === "number" && Number.isFinite(value);
  if (kind === "yes or no") return typeof value === "boolean";
  return typeof kind === "function" ? kind(value) : kind.includes(value as string);
}

/**
 * Tells whether a stored value can serve as a record of this type. Names the fields that no
 * screen can do without; older records may lack the others.
 */
export function hasFields<Item extends object>(fields: { [Field in keyof Item]?: Kind }) {
  const kinds = fields as Record<string, Kind>;
  return (value: unknown): value is Item => {
    if (!isRecord(value)) return false;
    for (const field in kinds) {
      if (!isOfKind(value[field], kinds[field] as Kind)) return false;
    }
    return true;
  };
}

/** Of a record that can be of several types. */
type FieldOfAny<Item> = Item extends Item ? keyof Item : never;

/**
 * Lets a field that a record can do without count as missing when its value is of another
 * kind: screens trust the kinds, and one such field would keep all of them from opening.
 */
export function withoutWrongFields<Item extends object>(
  fields: { [Field in FieldOfAny<Item>]?: Kind },
) {
  const kinds = new Map(Object.entries(fields) as [string, Kind][]);
  return (record: Item): Item => {
    // A journal has thousands of records with a dozen fields each: no list of them is made here.
    for (const field in record) {
      if (isWrong(field, record[field])) return withoutWrong(record);
    }
    return record;
  };

  function isWrong(field: string, value: unknown): boolean {
    const kind = kinds.get(field);
    return kind !== undefined && value !== undefined && !isOfKind(value, kind);
  }

  function withoutWrong(record: Item): Item {
    const kept = Object.entries(record).filter(([field, value]) => !isWrong(field, value));
    return Object.fromEntries(kept) as Item;
  }
}

interface StoredRecords<Item> {
  records: Item[];
  /** Goes back into the document as it is: the version that wrote it can read it. */
  unreadable: unknown[];
}

/** Parts a stored list into records and what can't be read as one, which the log then tells. */
export function readRecords<Item>(
  stored: unknown,
  isUsable: (value: unknown) => value is Item,
  storeName: string,
): StoredRecords<Item> {
  const records: Item[] = [];
  const unreadable: unknown[] = [];
  for (const value of Array.isArray(stored) ? stored : []) {
    if (isUsable(value)) records.push(value);
    else unreadable.push(value);
  }
  if (unreadable.length > 0) {
    const count = unreadable.length;
    console.error(
      `[${storeName}.init] ${count} enregistrement(s) illisible(s), laissé(s) tels quels.`,
    );
  }
  return { records, unreadable };
}
