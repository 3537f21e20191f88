import type { FileOverview, ImportTasks } from "../reader/importTasks";
import type { ImportMessage, ParseOptions, ParseResult } from "../records";
import { typesAndDates } from "../toolbox/collector";
import { withRatesOfDay } from "./ratesOfDay";

/** What a file tells of one account at the broker. */
export interface FilePart {
  /** Nothing where the file covers one account alone. */
  sourceId?: string | undefined;
  result: ParseResult;
}

/** Reads each row of the file once, whatever accounts it will go to. */
export async function readParts(
  reader: Pick<ImportTasks, "parse">,
  { sources }: FileOverview,
  options: ParseOptions,
): Promise<FilePart[]> {
  const parts: FilePart[] = [];
  for (const sourceId of sources.length > 1 ? sources.map(({ id }) => id) : [undefined]) {
    const result = await withRatesOfDay(await reader.parse({ ...options, sourceId }));
    parts.push({ sourceId, result });
  }
  return parts;
}

/** A message about the whole file, or about a row of no account, stands in every part. */
function withoutRepeats(messages: readonly ImportMessage[]): ImportMessage[] {
  const keyOf = ({ row, reason }: ImportMessage) => `${row} ${reason}`;
  return [...new Map(messages.map((message) => [keyOf(message), message])).values()];
}

interface PartsOfFile {
  parts: readonly FilePart[];
  overview: Pick<FileOverview, "rowCount">;
}

/** The whole file, as its preview shows it. */
export function joinParts({ parts, overview: { rowCount } }: PartsOfFile): ParseResult {
  const results = parts.map(({ result }) => result);
  const [first] = results;
  if (!first) throw new Error("A file has one part at least");
  if (results.length === 1) return first;
  const transactions = results.flatMap((result) => result.transactions);
  // One event in two accounts is one question.
  const receipts = new Map(
    results
      .flatMap(({ meta }) => meta?.scissionsAReaffecter ?? [])
      .map((record) => [record.transactionId, record]),
  );
  const positions = results.flatMap((result) => result.positions ?? []);
  const parsed = transactions.length + positions.length;
  return {
    ...first,
    transactions,
    ...(first.positions && { positions }),
    entryRows: results.flatMap(({ entryRows }) => entryRows),
    warnings: withoutRepeats(results.flatMap(({ warnings }) => warnings)),
    errors: withoutRepeats(results.flatMap(({ errors }) => errors)),
    summary: {
      totalRows: rowCount,
      parsed,
      skipped: rowCount - parsed,
      ...typesAndDates(transactions),
      accountIdCandidates: [
        ...new Set(results.flatMap(({ summary }) => summary.accountIdCandidates)),
      ],
    },
    meta: { ...first.meta, scissionsAReaffecter: [...receipts.values()] },
  };
}
