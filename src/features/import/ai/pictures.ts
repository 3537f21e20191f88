/*
 * Turns image files and PDF pages into JPEG data URLs. Both paths end in toJpeg, which bounds the
 * size and encodes: an image is decoded first, a PDF page is first rendered on a canvas of its
 * own. Failures are thrown as errors with a short French message.
 */
import { blobToBase64 } from "../../../core/files/saveFile";

const IMAGE_MAX_SIDE = 1800;
const IMAGE_JPEG_QUALITY = 0.85;
const PDF_PAGE_RENDER_SCALE = 2;
export const AI_IMPORT_MAX_IMAGES = 12;

/** A picture as it leaves the device: a JPEG of bounded size. */
export interface CompressedImage {
  dataUrl: string;
  /** In bytes, of the file that it comes from. */
  originalSize: number;
  /**
   * Worked out from the length of the data URL, not measured.
   */
  compressedSize: number;
  width: number;
  height: number;
}

function surface(width: number, height: number, refusal: string) {
  const canvas = document.createElement("canvas");
  canvas.width = width;
  canvas.height = height;
  const context = canvas.getContext("2d");
  if (!context) throw new Error(refusal);
  return { canvas, context };
}

interface Source {
  picture: CanvasImageSource;
  width: number;
  height: number;
}

/** On white, since a JPEG knows no transparency, and never enlarged. */
function toJpeg({ picture, ...size }: Source, originalSize: number, refusal: string) {
  // The longer side decides: 3600 by 2400 gives 0.5 and so 1800 by 1200, while 900 by 600 stays as
  // it is.
  const scale = Math.min(1, IMAGE_MAX_SIDE / Math.max(size.width, size.height));
  const width = Math.round(size.width * scale);
  const height = Math.round(size.height * scale);
  const { canvas, context } = surface(width, height, refusal);
  // The fill must come before the picture, or it would cover it.
  context.fillStyle = "#ffffff";
  context.fillRect(0, 0, width, height);
  context.drawImage(picture, 0, 0, width, height);
  const dataUrl = canvas.toDataURL("image/jpeg", IMAGE_JPEG_QUALITY);
  const prefixLength = "data:image/jpeg;base64,".length;
  // Four base64 characters carry three bytes, so 400 characters count as 300. Padding is counted
  // too, which can add a byte or two.
  const compressedSize = Math.round((dataUrl.length - prefixLength) * 0.75);
  return { dataUrl, originalSize, compressedSize, width, height };
}

export async function compressImage(file: File): Promise<CompressedImage> {
  const base64 = await blobToBase64(file).catch(() => {
    throw new Error("Lecture du fichier échouée");
  });
  const picture = new Image();
  picture.src = `data:${file.type};base64,${base64}`;
  // Drawing needs the decoded picture, and its natural size is read only after this.
  await picture.decode().catch(() => {
    throw new Error("Image invalide");
  });
  const { naturalWidth: width, naturalHeight: height } = picture;
  return toJpeg({ picture, width, height }, file.size, "Canvas indisponible");
}

/** One picture for each page, from the first. The others are left untouched. */
export async function renderPdfPagesToImages(
  file: File,
  maxPages = AI_IMPORT_MAX_IMAGES,
  onPage?: (done: number, total: number) => void,
): Promise<CompressedImage[]> {
  const { withPdf } = await import("../files/openPdf");
  return withPdf(file, async (pdf) => {
    const images: CompressedImage[] = [];
    // This is the number of pages to render, not that of the document: 20 pages with room for 5
    // are reported as 5.
    const total = Math.min(pdf.numPages, maxPages);
    for (let number = 1; number <= total; number += 1) {
      // Called before the page is rendered, so it names the page in progress.
      onPage?.(number, total);
      const page = await pdf.getPage(number);
      const viewport = page.getViewport({ scale: PDF_PAGE_RENDER_SCALE });
      const [width, height] = [Math.ceil(viewport.width), Math.ceil(viewport.height)];
      const { canvas } = surface(width, height, "Canvas de rendu indisponible");
      // The canvas must be fully painted before toJpeg copies it. At scale 2 an A4 page is about
      // 1191 by 1684 pixels and isn't reduced again.
      await page.render({ canvas, viewport }).promise;
      page.cleanup();
      images.push(
        toJpeg({ picture: canvas, width, height }, file.size, "Canvas final indisponible"),
      );
    }
    return images;
  });
}

/** In the form of file managers, whatever the interface language. */
export function formatByteSize(bytes: number): string {
  // Kilobytes are rounded to whole ones, so 2600 bytes read "3 kB".
  if (bytes < 1024) return `${bytes} B`;
  if (bytes < 1024 * 1024) return `${(bytes / 1024).toFixed(0)} kB`;
  return `${(bytes / 1024 / 1024).toFixed(1)} MB`;
}
