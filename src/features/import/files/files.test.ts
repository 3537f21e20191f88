/*
 * Builds small CSV, XLSX and ZIP files in memory and checks what the import makes of them. Most
 * cases go through readImportFile, so that choosing the format, finding the header and shaping the
 * rows are tested together; the tokenizer, the delimiter and the size limit are also called
 * directly. The archive cases alter real ZIP bytes, and so lean on the layout of that format.
 */
import { utils, write } from "@e965/xlsx";
import { strFromU8, strToU8, unzipSync, type Zippable, zipSync } from "fflate";
import { describe, expect, it, test } from "vitest";
import { detectCsvDelimiter, tokenizeCsv } from "./csv";
import { readImportFile } from "./readImportFile";
import { spreadsheetToCsvText } from "./spreadsheet";
import { unpackWorkbook } from "./zip";

/**
 * The File gets no type, so the ending of the name alone picks the reader.
 */
const open = (content: BlobPart, name: string) => readImportFile(new File([content], name));

describe("a CSV file", () => {
  it("keeps quoted delimiters, line breaks and quotes in their field", () => {
    expect(tokenizeCsv('a;"b;""c""\nd"\r\n;x', ";")).toEqual([
      ["a", 'b;"c"\nd'],
      ["", "x"],
    ]);
    // A quote inside a name is plain text, but one that opens a name would swallow the lines below
    // until the next quote. Only such an opening quote is dropped: "ACME" CORP keeps its second
    // one, and "q" is still read as a quoted field.
    const lone = 'a;MONITEUR 27" PLUS\nb;TTE\nc;"ACME" CORP\nd;"OR\ne;"q"\nf;"AI';
    const names = ['MONITEUR 27" PLUS', "TTE", 'ACME" CORP', "OR", "q", "AI"];
    expect(tokenizeCsv(lone, ";").map(([, name]) => name)).toEqual(names);
    // Quoted text isn't counted, and a tie goes to the semicolon: the first line has one mark of
    // each kind, the last has none.
    expect(['a,b;"c"', '"a;b",c', "a"].map(detectCsvDelimiter)).toEqual([";", ",", ";"]);
  });

  it("is read in the encoding of older exports too", async () => {
    // In latin1 an é is the single byte 0xE9, which can't be read as UTF-8 here and so sets off
    // the second decoding.
    const latin = Buffer.from("Libellé;Opération\nL’Oréal;Achat", "latin1");
    const { sheets } = await open(latin as BlobPart, "export.CSV");
    expect(sheets[0]?.columns).toEqual(["Libellé", "Opération"]);
  });

  it("is refused when it is empty", async () => {
    await expect(open("\n \n", "a.csv")).rejects.toThrow("Fichier CSV vide.");
    await expect(open("x", "a.txt")).rejects.toThrow("Format de fichier non reconnu : « a.txt »");
  });
});

test("a file without an extension, as phones share them, is known by its type", async () => {
  // What follows the dot begins with a digit, so it is no extension and the type decides.
  const shared = new File(["a;b\n1;2"], "Relevé 12.2026", { type: "text/csv" });
  expect((await readImportFile(shared)).sheets[0]?.columns).toEqual(["a", "b"]);
});

test("a spreadsheet's dates are the days that it shows, below a preamble", async () => {
  const day = new Date(Date.UTC(2024, 2, 15));
  const rows = [["Mon compte"], [], ["Date", "ISIN", "Montant"], [day, "FR0000121014", 12.5]];
  const book = utils.book_new();
  utils.book_append_sheet(book, utils.aoa_to_sheet(rows, { UTC: true }), "Feuille");
  const { sheets } = await open(write(book, { bookType: "xlsx", type: "array" }), "a.xlsx");
  expect(sheets[0]?.columns).toEqual(["Date", "ISIN", "Montant"]);
  // A date at midnight UTC is cut to its ten characters, while the amount stays a number.
  expect([...(sheets[0]?.rows[0]?.values() ?? [])]).toEqual(["2024-03-15", "FR0000121014", 12.5]);
});

test.each(["A1:XFD1048576", "A1"])(
  "a workbook has the cells that are there, though it declares %s",
  async (declared) => {
    const book = utils.book_new();
    utils.book_append_sheet(book, utils.aoa_to_sheet([["Date", "Montant"], [], ["x", 5]]), "A");
    const files = unzipSync(new Uint8Array(write(book, { bookType: "xlsx", type: "array" })));
    const path = "xl/worksheets/sheet1.xml";
    const xml = strFromU8(files[path] ?? new Uint8Array());
    // Only the declared range changes, not the cells. The replacement takes effect as long as the
    // rows above fill A1:B3, so other rows need another text here.
    files[path] = strToU8(xml.replace('ref="A1:B3"', `ref="${declared}"`));
    const hostile = zipSync(files);
    expect(await spreadsheetToCsvText(hostile)).toBe("Date,Montant\nx,5");
    const { sheets } = await open(hostile as BlobPart, "a.xlsx");
    expect(sheets[0]?.rows.map((row) => [...row])).toEqual([
      [
        ["Date", "x"],
        ["Montant", 5],
      ],
    ]);
  },
);

describe("an archive", () => {
  const csv = strToU8("a;b\n1;2");
  const zip = (files: Zippable) => zipSync(files) as BlobPart;

  it("gives the table in it, wherever that lies", async () => {
    const content = zip({
      "lisez-moi.txt": csv,
      "dossier/": new Uint8Array(),
      "x/Export.CSV": csv,
    });
    const { sheets } = await open(content, "a.zip");
    expect(sheets[0]?.columns).toEqual(["a", "b"]);
  });

  it.each<[string, BlobPart, string]>([
    ["without a table", zip({ "a.pdf": csv }), "aucun fichier .csv/.xlsx importable"],
    ["cut off", (zip({ "a.csv": csv }) as Uint8Array).slice(0, -30), "Archive ZIP illisible."],
  ])("%s is refused with its reason", async (_name, content, reason) => {
    await expect(open(content, "a.zip")).rejects.toThrow(reason);
  });

  it("that grows without end isn't unpacked, be it a workbook", () => {
    // Both files count together: 100,000 + 1 bytes exceed a limit of 100,000 and just fit 100,001.
    const bomb = zipSync({ "xl/a.xml": new Uint8Array(100_000), "xl/b.xml": new Uint8Array(1) });
    expect(() => unpackWorkbook(bomb, 100_000)).toThrow("trop volumineuse");
    expect(unpackWorkbook(bomb, 100_001).length).toBeGreaterThan(100_000);
  });

  it("counts a file that claims to be empty", () => {
    const archive = zipSync({ "xl/a.xml": new Uint8Array(1_000) }, { level: 0 });
    // Finds the directory's header, whose signature is 50 4B 01 02; its field at offset 24 is the
    // unpacked size. At level 0 the file is stored, so its real 1,000 bytes are counted against
    // 999.
    const directory = archive.findLastIndex((byte, at) => byte === 0x50 && archive[at + 2] === 1);
    new DataView(archive.buffer).setUint32(directory + 24, 0, true);
    expect(() => unpackWorkbook(archive, 999)).toThrow("trop volumineuse");
  });
});

it("a file of nothing but columns and lines is soon done with", async () => {
  // The first record has 500,001 empty fields; without the cap on columns, each would get a name.
  const noise = `${",".repeat(500_000)}\n`.repeat(2) + "1\n".repeat(100_000);
  const { sheets } = await open(noise, "a.csv");
  expect(sheets[0]?.columns.length).toBeLessThan(1_000);
});
