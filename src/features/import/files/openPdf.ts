import * as pdf from "pdfjs-dist";
import workerAddress from "pdfjs-dist/build/pdf.worker.min.mjs?url";

pdf.GlobalWorkerOptions.workerSrc = workerAddress;

/** Opens a document for as long as it is read. */
export async function withPdf<Result>(
  file: Blob,
  read: (document: pdf.PDFDocumentProxy) => Promise<Result>,
): Promise<Result> {
  const loading = pdf.getDocument({ data: new Uint8Array(await file.arrayBuffer()) });
  try {
    return await read(await loading.promise);
  } finally {
    void loading.destroy();
  }
}
