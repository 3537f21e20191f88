import { newId } from "../../../core/format/newId";
import { i18n } from "../../../i18n/i18n";
import { startImportReader } from "../reader/startImportReader";
import type { BrokerImporter } from "../records";
import { findImporter } from "../registry";
import { isAiTextInput } from "./documents";
import {
  AI_IMPORT_MAX_IMAGES,
  type CompressedImage,
  compressImage,
  renderPdfPagesToImages,
} from "./pictures";

export interface ImageItem {
  id: string;
  fileName: string;
  result: CompressedImage;
}

interface PreparedFiles {
  images: ImageItem[];
  documents: File[];
  /** What the user should know of files that can't be used, or only in part. */
  complaint: string;
}

/** The pages of a document are made into pictures one by one, which takes its time. */
export interface Progress {
  fileName: string;
  page: number;
  total: number;
}

const isPicture = ({ type }: File) => type.startsWith("image/");
const isPdf = ({ type }: File) => type === "application/pdf";
const toItem = (fileName: string, result: CompressedImage) => {
  return { id: newId("image"), fileName, result };
};

/** Turns what was picked or dropped into pictures and documents, for as many as there is room. */
export async function prepareFiles(
  files: readonly File[],
  heldImages: number,
  onProgress: (progress: Progress) => void,
): Promise<PreparedFiles> {
  const pictures = files.filter(isPicture);
  const pdfs = files.filter(isPdf);
  const documents = files.filter((file) => !isPicture(file) && !isPdf(file) && isAiTextInput(file));
  const ignored = files.length - pictures.length - pdfs.length - documents.length;
  if (ignored === files.length) throw new Error(i18n.t("imageImport.errNoValidFile"));

  const images = await Promise.all(
    pictures.map(async (file) => toItem(file.name, await compressImage(file))),
  );
  for (const file of pdfs) {
    const room = AI_IMPORT_MAX_IMAGES - heldImages - images.length;
    if (room <= 0) break;
    const pages = await renderPdfPagesToImages(file, room, (page, total) =>
      onProgress({ fileName: file.name, page, total }),
    );
    for (const [index, page] of pages.entries()) {
      images.push(toItem(`${file.name} (page ${index + 1}/${pages.length})`, page));
    }
  }
  const total = heldImages + images.length;
  const complaints = [
    ignored > 0 && i18n.t("imageImport.errIgnoredFiles", { count: ignored }),
    total > AI_IMPORT_MAX_IMAGES && i18n.t("imageImport.errPageLimit", { total }),
  ];
  return { images, documents, complaint: complaints.filter(Boolean).join(" ") };
}

/** A file that the import of broker files reads to the cent, without any AI. */
export interface BrokerFileHint {
  fileName: string;
  importer: BrokerImporter;
  transactionCount: number;
}

export async function findBrokerFile(files: readonly File[]): Promise<BrokerFileHint | undefined> {
  const candidates = files.filter(({ name }) => /\.(xlsx|xls|csv)$/i.test(name));
  if (candidates.length === 0) return undefined;
  const reader = startImportReader();
  try {
    for (const file of candidates) {
      const overview = await reader.open(file).catch(() => undefined);
      const importer = findImporter(overview?.importerId);
      if (!importer || importer.hasNoSecurities) continue;
      const { summary } = await reader.parse();
      return { fileName: file.name, importer, transactionCount: summary.parsed };
    }
    return undefined;
  } catch {
    return undefined; // the hint is all that is lost
  } finally {
    reader.close();
  }
}
