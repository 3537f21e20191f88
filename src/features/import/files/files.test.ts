import { deflateRawSync } from "node:zlib";
import { utils, write } from "@e965/xlsx";
import { describe, expect, it, test } from "vitest";
import { detectCsvDelimiter, tokenizeCsv } from "./csv";
import { readImportFile } from "./readImportFile";
import { inflateRawEntry } from "./zip";

const open = (content: BlobPart, name: string) => readImportFile(new File([content], name));

/** An archive with one file; `size` and `offset` lie where a case asks for it. */
function zip(name: string, content: Uint8Array, { method = 8, size, offset }: ZipLies = {}) {
  const data = method === 8 ? deflateRawSync(content) : content;
  const path = Buffer.from(name);
  const local = Buffer.alloc(30);
  local.writeUInt32LE(0x04034b50, 0);
  local.writeUInt16LE(path.length, 26);
  const entry = Buffer.alloc(46);
  entry.writeUInt32LE(0x02014b50, 0);
  entry.writeUInt16LE(method, 10);
  entry.writeUInt32LE(size ?? data.length, 20);
  entry.writeUInt16LE(path.length, 28);
  const end = Buffer.alloc(22);
  end.writeUInt32LE(0x06054b50, 0);
  end.writeUInt16LE(1, 10);
  end.writeUInt32LE(offset ?? 30 + path.length + data.length, 16);
  return Buffer.concat([local, path, data, entry, path, end]) as BlobPart;
}
interface ZipLies {
  method?: number;
  size?: number;
  offset?: number;
}

describe("a CSV file", () => {
  it("keeps quoted delimiters, line breaks and quotes in their field", () => {
    expect(tokenizeCsv('a;"b;""c""\nd"\r\n;x', ";")).toEqual([
      ["a", 'b;"c"\nd'],
      ["", "x"],
    ]);
    expect(['a,b;"c"', '"a;b",c', "a"].map(detectCsvDelimiter)).toEqual([";", ",", ";"]);
  });

  it("is read in the encoding of older exports too", async () => {
    const latin = Buffer.from("Libellé;Opération\nL’Oréal;Achat", "latin1");
    const { sheets } = await open(latin as BlobPart, "export.CSV");
    expect(sheets[0]?.columns).toEqual(["Libellé", "Opération"]);
  });

  it("is refused when it is empty", async () => {
    await expect(open("\n \n", "a.csv")).rejects.toThrow("Fichier CSV vide.");
    await expect(open("x", "a.txt")).rejects.toThrow("Format de fichier non reconnu : « a.txt »");
  });
});

test("a spreadsheet's dates are the days that it shows, below a preamble", async () => {
  const day = new Date(Date.UTC(2024, 2, 15));
  const rows = [["Mon compte"], [], ["Date", "ISIN", "Montant"], [day, "FR0000121014", 12.5]];
  const book = utils.book_new();
  utils.book_append_sheet(book, utils.aoa_to_sheet(rows, { UTC: true }), "Feuille");
  const { sheets } = await open(write(book, { bookType: "xlsx", type: "array" }), "a.xlsx");
  expect(sheets[0]?.columns).toEqual(["Date", "ISIN", "Montant"]);
  expect([...(sheets[0]?.rows[0]?.values() ?? [])]).toEqual(["2024-03-15", "FR0000121014", 12.5]);
});

describe("an archive", () => {
  const csv = Buffer.from("a;b\n1;2");

  it.each([8, 0])("gives the table in it, with method %i", async (method) => {
    const { sheets } = await open(zip("dossier/Export.CSV", csv, { method }), "a.zip");
    expect(sheets[0]?.columns).toEqual(["a", "b"]);
  });

  it.each<[string, BlobPart, string]>([
    ["without a table", zip("a.pdf", csv), "aucun fichier .csv/.xlsx importable"],
    ["cut off", "PK", "répertoire central introuvable"],
    ["whose directory lies outside", zip("a.csv", csv, { offset: 9e8 }), "corrompue"],
    ["whose file is longer than itself", zip("a.csv", csv, { size: 9e8 }), "local corrompu"],
  ])("%s is refused with its reason", async (_name, content, reason) => {
    await expect(open(content, "a.zip")).rejects.toThrow(reason);
  });

  it("that grows without end isn't followed there", async () => {
    const endless = deflateRawSync(Buffer.alloc(1_000_000));
    await expect(inflateRawEntry(endless, 100_000)).rejects.toThrow("trop volumineuse");
  });
});

it("a file of nothing but columns and lines is soon done with", async () => {
  const noise = `${",".repeat(500_000)}\n`.repeat(2) + "1\n".repeat(100_000);
  const { sheets } = await open(noise, "a.csv");
  expect(sheets[0]?.columns.length).toBeLessThan(1_000);
});
