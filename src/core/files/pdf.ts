import type { jsPDF, jsPDFOptions } from "jspdf";
import type { UserOptions } from "jspdf-autotable";

/** Heavy, and rarely needed: loaded by the first document. */
export async function startPdf(options: jsPDFOptions) {
  const [{ jsPDF }, { autoTable }] = await Promise.all([
    import("jspdf"),
    import("jspdf-autotable"),
  ]);
  return { document: new jsPDF({ unit: "mm", format: "a4", ...options }), autoTable };
}

/** The look that the tables of all documents share. */
export const PDF_TABLE: UserOptions = {
  headStyles: { fillColor: [44, 52, 74], textColor: 255, fontStyle: "bold" },
  footStyles: { fillColor: [230, 235, 245], textColor: 20, fontStyle: "bold" },
  alternateRowStyles: { fillColor: [248, 250, 252] },
};

/** For the footers, which name the number of pages: call it last. */
export function drawOnEveryPage(document: jsPDF, draw: (page: number, pages: number) => void) {
  const pages = document.getNumberOfPages();
  for (let page = 1; page <= pages; page += 1) {
    document.setPage(page);
    draw(page, pages);
  }
}
