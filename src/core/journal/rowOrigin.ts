import type { ToldEntry } from "./records";

/*
 * What the ids of imported rows are made of. They stay as they are: stored entries have them, and
 * later imports find their rows by them.
 */

/** The importer of tables that may come from any broker. */
export const ANY_BROKER = "generic";
/** Before a hash of what the row says, where the broker gives it no reference. */
export const HASHED = "hash-";
/** Before its line in the file, which is another row's in the next one. */
export const NUMBERED = "sys-";

/**
 * What stands where a row has no reference: zeros, the number of its line, its day or a hash. DEGIRO's first
 * importer could take the amount beside it for the reference.
 */
const MADE_UP = new RegExp(`^(${HASHED}|${NUMBERED}|0*$|-?\\d+\\.\\d+$)|\\d{4}-\\d{2}-\\d{2}`);
const RANK = /#(dup)?\d+$/;

interface Origin {
  /** The importer that has read the row. */
  importer: string;
  /** The broker's own, of the order or the operation. */
  reference: string | undefined;
}

/** An id says which importer has read the row, and by what he knows it: "tr:buy:cto:REF". */
function partsOf({ id }: Pick<ToldEntry, "id">) {
  const [importer = "", , , ...key] = id.replace(RANK, "").split(":");
  return { importer, reference: key.join(":") };
}

/** Tables of any broker had ids like this one's for a time. */
const LIKE_ANY = "tr";

export function originOf(entry: Pick<ToldEntry, "id" | "isWithoutPayments">): Origin {
  const { importer, reference } = partsOf(entry);
  // His own files tell of payments.
  const isOfAnyBroker = importer === LIKE_ANY && entry.isWithoutPayments;
  return {
    importer: isOfAnyBroker ? ANY_BROKER : importer,
    reference: MADE_UP.test(reference) ? undefined : reference,
  };
}

/** In the next file its line, or the zeros of all that no order has made, may be another row's. */
export const hasIdOfAnyRow = (entry: Pick<ToldEntry, "id">) =>
  entry.id.includes(`:${NUMBERED}`) || /^0+$/.test(partsOf(entry).reference);

export function isOfOneBroker(one: Origin, other: Origin): boolean {
  return [one.importer, other.importer].includes(ANY_BROKER) || one.importer === other.importer;
}

/** An order may be filled in several parts. */
export function isOfOneOrder(known: ToldEntry, entry: ToldEntry): boolean {
  const [one, other] = [originOf(known), originOf(entry)];
  return (
    one.reference !== undefined && one.reference === other.reference && isOfOneBroker(one, other)
  );
}

export const isOfOneImporter = (known: ToldEntry, entry: ToldEntry) =>
  originOf(known).importer === originOf(entry).importer;

/** Two references of one broker are two operations, however alike they are. */
export function mayBeOneRow(known: ToldEntry, entry: ToldEntry): boolean {
  const [one, other] = [originOf(known), originOf(entry)];
  const areOrders = one.reference !== undefined && other.reference !== undefined;
  const isOneImporter = one.importer === other.importer;
  return (
    isOfOneBroker(one, other) && !(areOrders && isOneImporter && one.reference !== other.reference)
  );
}

/** The id of a row that has no reference is made of its content, with the amount at the end. */
const hasNoAmount = (entry: Pick<ToldEntry, "id">) => partsOf(entry).reference.endsWith(":");

/**
 * The broker's own file, with his reference, says more than another reading of the same row. A table of prices
 * alone says less than what was paid.
 */
export function saysLess(entry: ToldEntry, known: ToldEntry): boolean {
  const [one, other] = [originOf(entry), originOf(known)];
  // The first importers took such tables for his, and misread some.
  const isPerhapsOfAny = other.importer === LIKE_ANY && other.reference === undefined;
  if (one.importer !== other.importer) return one.importer === ANY_BROKER && !isPerhapsOfAny;
  if (one.reference === undefined && other.reference !== undefined) return true;
  return hasNoAmount(entry) && !hasNoAmount(known);
}
