import type { jsPDF, jsPDFOptions } from "jspdf";
import type { Styles, UserOptions } from "jspdf-autotable";
import boldFile from "pdfjs-dist/standard_fonts/LiberationSans-Bold.ttf?url";
import regularFile from "pdfjs-dist/standard_fonts/LiberationSans-Regular.ttf?url";
import { bytesToBase64 } from "../crypto/base64";

/** The look that the tables of all documents share. */
const TABLE: UserOptions = {
  headStyles: { fillColor: [44, 52, 74], textColor: 255, fontStyle: "bold" },
  footStyles: { fillColor: [230, 235, 245], textColor: 20, fontStyle: "bold" },
  alternateRowStyles: { fillColor: [248, 250, 252] },
  rowPageBreak: "avoid",
};

/** For cells that stay on one line: half a figure or half a date reads as another one. */
export const WHOLE = { cellWidth: "wrap" } satisfies Partial<Styles>;
export const FIGURE = { ...WHOLE, halign: "right" } satisfies Partial<Styles>;

/** What the font that every reader of PDF files brings along can't write. */
const BEYOND_WESTERN_EUROPE = /[^ -\u00ff€‚ƒ„…†‡ˆ‰Š‹ŒŽ‘’“”•–—˜™š›œžŸ]/;

/**
 * A document, and its way to draw a table, which answers where the table ends. `names` are the
 * texts that somebody else wrote: a letter of theirs may need a font of our own.
 */
export async function startPdf(options: jsPDFOptions, names: readonly string[]) {
  // Heavy, and rarely needed: loaded by the first document.
  const [{ jsPDF }, { autoTable }] = await Promise.all([
    import("jspdf"),
    import("jspdf-autotable"),
  ]);
  const document = new jsPDF({ unit: "mm", format: "a4", ...options });
  const isWestern = !names.some((name) => BEYOND_WESTERN_EUROPE.test(printable(name)));
  const font = isWestern ? "helvetica" : await embedFont(document);
  document.setFont(font, "normal");
  const table = (look: UserOptions): number => {
    autoTable(document, { ...TABLE, ...look, styles: { font, ...look.styles } });
    const { finalY } = (document as jsPDF & { lastAutoTable: { finalY: number } }).lastAutoTable;
    return finalY;
  };
  return { document, font, table };
}

/** As wide as the usual font, with the letters of Central Europe, Greek and Cyrillic. */
async function embedFont(document: jsPDF): Promise<string> {
  const name = "LiberationSans";
  const add = async (file: string, style: string) => {
    const answer = await fetch(file);
    if (!answer.ok) throw new Error(`${name}: ${answer.status}`);
    const bytes = new Uint8Array(await answer.arrayBuffer());
    document.addFileToVFS(`${style}.ttf`, bytesToBase64(bytes));
    document.addFont(`${style}.ttf`, name, style);
  };
  await Promise.all([add(regularFile, "normal"), add(boldFile, "bold")]);
  return name;
}

/** No font of ours has the narrow space that groups French figures, or the pictures in a name. */
export function printable(text: string): string {
  return text
    .replace(/[\u202f\u2009\u00a0]/g, " ")
    .replace(/\s*\n\s*/g, " ")
    .replace(/\s*(?:(?![©®™])\p{Extended_Pictographic}|\p{RI}|\u200d|\ufe0f)+\s*/gu, " ")
    .trim();
}

/** The lines of a text in the document's present font and size; "1 234,50 €" stays together. */
export function wrapText(document: jsPDF, text: string, width: number): string[] {
  const glued = printable(text).replace(/(\d) (?=[\d€%])/g, "$1\u00a0");
  const lines: string[] = document.splitTextToSize(glued, width);
  return lines.map((line) => line.replace(/\u00a0/g, " "));
}

/** For the footers, which name the number of pages: call it last. */
export function drawOnEveryPage(document: jsPDF, draw: (page: number, pages: number) => void) {
  const pages = document.getNumberOfPages();
  for (let page = 1; page <= pages; page += 1) {
    document.setPage(page);
    draw(page, pages);
  }
}
