/*
 * Runs the sample files through the real reading and parsing, first intact and then damaged.
 * Intact files must reach the expected importer with the expected count, and their ids must
 * survive a change of account. Damaged ones may be misread, but must still give valid entries with
 * distinct ids, or some message.
 */
import { readdirSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { isEntry } from "../../../core/journal/readEntries";
import { readImportFile } from "../files/readImportFile";
import type { ImportedTransaction } from "../records";
import { runImport } from "../registry";
import { forAccount } from "../toolbox/ids";

const bytesOf = (name: string) => readFileSync(new URL(name, import.meta.url));
const importFile = async (bytes: Uint8Array, name: string, accountId = "a") =>
  runImport(await readImportFile(new File([bytes as BlobPart], name)), accountId);

// The number is `summary.parsed`, entries and positions together. Where it is 0, exactly one error
// is expected instead.
test.each([
  ["bank-statement.csv", "bankStatement", 0],
  ["bourse-direct-movements.csv", "bourseDirect", 5],
  ["bourse-direct-positions.csv", "bourseDirect", 5],
  ["degiro-transactions.csv", "degiro", 2],
  ["fortuneo.csv", "fortuneo", 5],
  ["interactive-brokers.csv", "ibkr", 4],
  ["linxea.csv", "linxea", 3],
  ["other-broker.csv", "generic", 3],
  ["saxo.csv", "saxo", 4],
  ["swissquote.csv", "swissquote", 3],
  ["trade-republic.csv", "tr", 5],
  ["trading-212.csv", "t212", 5],
])("%s is recognised, and every line of it read", async (name, brokerId, parsed) => {
  const { summary, errors, ...result } = await importFile(bytesOf(name), name);
  const { transactions } = await importFile(bytesOf(name), name, "b");
  const idsOf = (entries: ImportedTransaction[]) => entries.map(({ id }) => id);
  // A hashed key contains the account, so `forAccount` must hash it again and keep any "#dup2"
  // ending; other keys only get the new account in front.
  const moved = transactions.map((entry) => forAccount(entry, "a"));
  expect(idsOf(moved)).toEqual(idsOf(result.transactions));
  expect([result.brokerId, summary.parsed]).toEqual([brokerId, parsed]);
  expect(errors).toHaveLength(parsed === 0 ? 1 : 0);
});

type Damage = (file: Buffer) => Uint8Array;

/** All but the header and what stands above it. */
const changeRows = (change: (row: string) => string) => (file: Buffer) => {
  // Latin-1 gives every byte a character, so decoding can't fail whatever the file's encoding.
  const lines = file.toString("latin1").split("\n");
  // Four digits in a row, such as a year, mark a data row: "Date;Amount" stays as it is.
  return Buffer.from(lines.map((line) => (/\d{4}/.test(line) ? change(line) : line)).join("\n"));
};
/**
 * The capturing group keeps the separators in the split, so "a;b,c" becomes "c,b;a".
 */
const reversed = (row: string) =>
  row
    .split(/([;,])/)
    .toReversed()
    .join("");

/**
 * Each damage is deterministic, so a failure can be repeated: the noise replaces bytes 3, 10, 17
 * and so on, byte 3 with 93.
 */
const DAMAGES: [string, Damage][] = [
  ["cut off", (file) => file.subarray(0, file.length * 0.7)],
  ["with other separators", (file) => Buffer.from(file.toString().replace(/[;,]/g, "\t"))],
  ["with commas for semicolons", (file) => Buffer.from(file.toString().replaceAll(";", ","))],
  ["in another encoding", (file) => Buffer.from(file.toString(), "utf16le")],
  ["with shifted columns", changeRows((row) => `;,${row}`)],
  ["with columns in reverse", changeRows(reversed)],
  ["with noise in it", (file) => file.map((byte, at) => (at % 7 === 3 ? (at * 31) % 256 : byte))],
];

test.each(DAMAGES)(
  "a file %s gives what the journal can keep, or says why not",
  async (_, damage) => {
    const folder = new URL(".", import.meta.url);
    // Samples are found by listing the folder, so a new CSV file is covered here without being
    // named.
    for (const name of readdirSync(folder).filter((file) => file.endsWith(".csv"))) {
      const result = await importFile(damage(bytesOf(name)), name);
      const { transactions, positions = [], errors, warnings } = result;
      expect(transactions.every(isEntry), name).toBe(true);
      expect(new Set(transactions.map(({ id }) => id)).size).toBe(transactions.length);
      const told = [...transactions, ...positions, ...errors, ...warnings];
      // An empty result would leave the user without any explanation; `finish` adds an error when
      // nothing else was gathered.
      expect(told, name).not.toHaveLength(0);
    }
  },
);
