/*
 * Rebuilds the printed lines of a PDF from text items that carry only a position and a width.
 * pdfToText takes the pages one by one inside withPdf, which closes the document afterwards;
 * rebuildPageLines groups a page's items by height, and joinLineItems puts each group together
 * from left to right. Whether there is a text layer is judged at the end, over the pages read.
 */
import { withPdf } from "./openPdf";

interface PdfTextResult {
  /** The text lines of each page read. */
  pages: string[][];
  /**
   * Counts the whole document, so it may exceed the number of pages read.
   */
  nbPages: number;
  /** False for a scanned document, which is a picture. */
  coucheTexte: boolean;
}

interface TextItem {
  text: string;
  x: number;
  y: number;
  width: number;
}

const MAX_PAGES = 12;
/**
 * In the units of the page, measured from the first item of a line.
 */
const SAME_LINE = 2;
/**
 * In average character widths of the item before the gap.
 */
const COLUMN_GAP = 1.5;
const TEXT_LAYER_CHARACTERS = 40;

/** Gaps between the items become spaces, and the wide ones between columns two. */
function joinLineItems(items: readonly TextItem[]): string {
  const [first, ...others] = items.toSorted((a, b) => a.x - b.x);
  if (!first) return "";
  let line = first.text;
  let previous = first;
  for (const item of others) {
    const gap = item.x - (previous.x + previous.width);
    // An item of 5 characters and width 30 has 6 per character: a gap of 10 exceeds 1.5 × 6 and
    // marks a column, a gap of 8 gives one space.
    const characterWidth = previous.text ? previous.width / previous.text.length : 0;
    const touchesBlank = /\s$/.test(line) || /^\s/.test(item.text);
    const isColumn = characterWidth > 0 && gap > COLUMN_GAP * characterWidth;
    if (isColumn) line += touchesBlank ? " " : "  ";
    else if (gap > 0 && !touchesBlank) line += " ";
    line += item.text;
    previous = item;
  }
  return line.trimEnd();
}

function rebuildPageLines(items: readonly TextItem[]): string[] {
  const lines: TextItem[][] = [];
  // Heights grow upwards in a PDF, so the highest comes first.
  for (const item of items.filter(({ text }) => text.trim()).toSorted((a, b) => b.y - a.y)) {
    const line = lines.at(-1);
    // Comparing with the first item keeps a line from drifting: after 100 and 98.5, an item at 97
    // starts a new one.
    if (line?.[0] && Math.abs(line[0].y - item.y) <= SAME_LINE) line.push(item);
    else lines.push([item]);
  }
  return lines.map(joinLineItems).filter((line) => line.trim());
}

const hasTextLayer = (pages: readonly string[][]) =>
  pages.flat().join("").replace(/\s/g, "").length >= TEXT_LAYER_CHARACTERS;

/** The document's text layer, line by line as it is printed. */
export function pdfToText(file: Blob, maxPages = MAX_PAGES): Promise<PdfTextResult> {
  return withPdf(file, async (document) => {
    const pages: string[][] = [];
    for (let number = 1; number <= Math.min(document.numPages, maxPages); number += 1) {
      const { items } = await (await document.getPage(number)).getTextContent();
      // Items without "str" only mark structure and carry no text.
      const placed = items.flatMap((item) =>
        "str" in item
          ? [
              {
                text: item.str,
                x: item.transform[4] ?? 0,
                y: item.transform[5] ?? 0,
                width: item.width,
              },
            ]
          : [],
      );
      pages.push(rebuildPageLines(placed));
    }
    return { pages, nbPages: document.numPages, coucheTexte: hasTextLayer(pages) };
  });
}
