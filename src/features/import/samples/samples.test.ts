import { readdirSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { isEntry } from "../../../core/journal/readEntries";
import { readImportFile } from "../files/readImportFile";
import { runImport } from "../registry";

const bytesOf = (name: string) => readFileSync(new URL(name, import.meta.url));
const importFile = async (bytes: Uint8Array, name: string) =>
  runImport(await readImportFile(new File([bytes as BlobPart], name)), "a");

test.each([
  ["bank-statement.csv", "bankStatement", 0],
  ["bourse-direct-movements.csv", "bourseDirect", 5],
  ["bourse-direct-positions.csv", "bourseDirect", 5],
  ["degiro-transactions.csv", "degiro", 2],
  ["fortuneo.csv", "fortuneo", 5],
  ["interactive-brokers.csv", "ibkr", 4],
  ["linxea.csv", "linxea", 3],
  ["other-broker.csv", "generic", 3],
  ["swissquote.csv", "swissquote", 3],
  ["trade-republic.csv", "tr", 5],
  ["trading-212.csv", "t212", 5],
])("%s is recognised, and every line of it read", async (name, brokerId, parsed) => {
  const { summary, errors, ...result } = await importFile(bytesOf(name), name);
  expect([result.brokerId, summary.parsed]).toEqual([brokerId, parsed]);
  expect(errors).toHaveLength(parsed === 0 ? 1 : 0);
});

type Damage = (bytes: Buffer) => Uint8Array;
const changeLines = (change: (line: string) => string) => (bytes: Buffer) =>
  Buffer.from(bytes.toString("latin1").split("\n").map(change).join("\n"), "latin1");

const DAMAGES: [string, Damage][] = [
  ["cut off", (bytes) => bytes.subarray(0, bytes.length * 0.7)],
  ["with other separators", changeLines((line) => line.replace(/[;,]/g, "\t"))],
  ["with commas for semicolons", changeLines((line) => line.replaceAll(";", ","))],
  ["in another encoding", (bytes) => Buffer.from(bytes.toString("latin1"), "utf16le")],
  ["with shifted cells", changeLines((line) => (/\d{4}/.test(line) ? `;,${line}` : line))],
  [
    "with reversed cells",
    changeLines((line) =>
      /\d{4}/.test(line)
        ? line
            .split(/([;,])/)
            .reverse()
            .join("")
        : line,
    ),
  ],
  [
    "with noise in it",
    (bytes) => bytes.map((byte, place) => (place % 7 === 3 ? (place * 31) % 256 : byte)),
  ],
];

test.each(DAMAGES)(
  "a file %s gives nothing that the journal couldn't keep",
  async (_name, damage) => {
    for (const name of readdirSync(new URL(".", import.meta.url)).filter((file) =>
      file.endsWith(".csv"),
    )) {
      const {
        transactions,
        positions = [],
        errors,
        warnings,
      } = await importFile(damage(bytesOf(name)), name);
      expect(
        transactions.filter((entry) => !isEntry(entry)),
        name,
      ).toEqual([]);
      expect(new Set(transactions.map(({ id }) => id)).size).toBe(transactions.length);
      const isTold = errors.length + warnings.length > 0;
      expect(isTold || transactions.length + positions.length > 0, name).toBe(true);
    }
  },
);
