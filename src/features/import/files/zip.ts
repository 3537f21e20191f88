import { type UnzipFileInfo, unzipSync, zipSync } from "fflate";

const MAX_INFLATED_BYTES = 200 * 1024 * 1024;

/** Unpacks no more than each file says it holds, and refuses what grows beyond reason. */
function unzip(
  archive: Uint8Array,
  isWanted: (file: UnzipFileInfo) => boolean,
  maxBytes = MAX_INFLATED_BYTES,
): Record<string, Uint8Array> {
  let bytes = 0;
  const filter = (file: UnzipFileInfo) => {
    if (file.name.endsWith("/") || !isWanted(file)) return false;
    // What isn't compressed comes out as long as it is, whatever size it claims.
    bytes += file.compression === 0 ? file.size : file.originalSize;
    if (bytes > maxBytes) throw new TooLarge();
    return true;
  };
  try {
    return unzipSync(archive, { filter });
  } catch (error) {
    throw error instanceof TooLarge ? error : new Error("Archive ZIP illisible.", { cause: error });
  }
}

class TooLarge extends Error {
  constructor() {
    super("Archive trop volumineuse une fois décompressée (200 Mo au plus).");
  }
}

interface ZipEntry {
  /** Its path inside the archive. */
  name: string;
  /** The bytes are inflated only when they are asked for. */
  data: () => Uint8Array;
}

/** The archive's files, in the order of its directory. */
export function readZipEntries(archive: Uint8Array): ZipEntry[] {
  const entries: ZipEntry[] = [];
  unzip(archive, ({ name }) => {
    const data = () => unzip(archive, (file) => file.name === name)[name] ?? new Uint8Array();
    if (!name.endsWith("/")) entries.push({ name, data });
    return false;
  });
  return entries;
}

const ENDINGS = [".csv", ".xlsx", ".xls"];
/** What a Mac lays beside each file bears its name, and is no table. */
const isShadow = (name: string) => /(^|\/)\._/.test(name);

/** The one to read comes first. */
export function tablesOf(entries: readonly ZipEntry[]): ZipEntry[] {
  return ENDINGS.flatMap((ending) =>
    entries.filter(({ name }) => name.toLowerCase().endsWith(ending) && !isShadow(name)),
  );
}

/**
 * A workbook is an archive too, which its reader would unpack without a limit: it gets the files
 * as they are, unpacked here. Old ones (.xls) aren't archives and stay untouched.
 */
export function unpackWorkbook(bytes: Uint8Array, maxBytes?: number): Uint8Array {
  const isArchive = bytes[0] === 0x50 && bytes[1] === 0x4b;
  return isArchive
    ? zipSync(
        unzip(bytes, () => true, maxBytes),
        { level: 0 },
      )
    : bytes;
}
