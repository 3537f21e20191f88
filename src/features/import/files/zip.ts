export interface ZipEntry {
  /** Its path inside the archive. */
  name: string;
  /** The bytes are inflated only when they are asked for. */
  data: () => Promise<Uint8Array>;
}

const END_RECORD = 0x06054b50;
const DIRECTORY_ENTRY = 0x02014b50;
const LOCAL_HEADER = 0x04034b50;
const END_RECORD_BYTES = 22;
const MAX_COMMENT_BYTES = 65_535;
const MAX_ENTRIES = 1_000;
const MAX_INFLATED_BYTES = 200 * 1024 * 1024;

const unreadable = (reason: string) => new Error(`Archive ZIP illisible (${reason}).`);

/** A broker's archive holds one small file: anything that grows beyond reason is refused. */
export async function inflateRawEntry(
  compressed: Uint8Array,
  maxBytes = MAX_INFLATED_BYTES,
): Promise<Uint8Array> {
  const stream = new Blob([compressed as BlobPart])
    .stream()
    .pipeThrough(new DecompressionStream("deflate-raw"));
  const chunks: Uint8Array[] = [];
  let size = 0;
  for (const reader = stream.getReader(); ; ) {
    const { done, value } = await reader.read();
    if (done) break;
    size += value.length;
    if (size > maxBytes) {
      void reader.cancel();
      throw new Error("Archive ZIP trop volumineuse une fois décompressée (200 Mo au plus).");
    }
    chunks.push(value);
  }
  const data = new Uint8Array(size);
  let offset = 0;
  for (const chunk of chunks) {
    data.set(chunk, offset);
    offset += chunk.length;
  }
  return data;
}

function findEndRecord(view: DataView): number {
  const first = Math.max(0, view.byteLength - END_RECORD_BYTES - MAX_COMMENT_BYTES);
  for (let offset = view.byteLength - END_RECORD_BYTES; offset >= first; offset -= 1) {
    if (view.getUint32(offset, true) === END_RECORD) return offset;
  }
  throw unreadable("répertoire central introuvable");
}

/** The archive's files, in the order of its directory. */
export function readZipEntries(archive: Uint8Array): ZipEntry[] {
  const view = new DataView(archive.buffer, archive.byteOffset, archive.byteLength);
  const end = findEndRecord(view);
  const count = view.getUint16(end + 10, true);
  if (count > MAX_ENTRIES) throw unreadable("trop de fichiers");
  const entries: ZipEntry[] = [];
  try {
    let offset = view.getUint32(end + 16, true);
    for (let rank = 0; rank < count; rank += 1) {
      if (view.getUint32(offset, true) !== DIRECTORY_ENTRY) {
        throw unreadable("entrée de répertoire corrompue");
      }
      const method = view.getUint16(offset + 10, true);
      const size = view.getUint32(offset + 20, true);
      const nameLength = view.getUint16(offset + 28, true);
      const extraLength = view.getUint16(offset + 30, true);
      const commentLength = view.getUint16(offset + 32, true);
      const localOffset = view.getUint32(offset + 42, true);
      const name = new TextDecoder().decode(
        archive.subarray(offset + 46, offset + 46 + nameLength),
      );
      if (!name.endsWith("/")) {
        entries.push({ name, data: () => readEntry(archive, view, { localOffset, size, method }) });
      }
      offset += 46 + nameLength + extraLength + commentLength;
    }
  } catch (error) {
    if (!(error instanceof RangeError)) throw error;
    throw unreadable("entrée de répertoire corrompue"); // an offset outside of the archive
  }
  return entries;
}

interface EntryPlace {
  localOffset: number;
  size: number;
  method: number;
}

async function readEntry(
  archive: Uint8Array,
  view: DataView,
  { localOffset, size, method }: EntryPlace,
): Promise<Uint8Array> {
  const isInside = localOffset + 30 <= archive.length;
  if (!isInside || view.getUint32(localOffset, true) !== LOCAL_HEADER) {
    throw unreadable("en-tête local corrompu");
  }
  const nameLength = view.getUint16(localOffset + 26, true);
  const start = localOffset + 30 + nameLength + view.getUint16(localOffset + 28, true);
  if (start + size > archive.length) throw unreadable("en-tête local corrompu");
  const data = archive.slice(start, start + size);
  if (method === 0) return data;
  if (method === 8) return inflateRawEntry(data);
  throw new Error(`Archive ZIP : méthode de compression ${method} non supportée.`);
}

export function pickZipEntry(entries: readonly ZipEntry[]): ZipEntry | undefined {
  const ending = [".csv", ".xlsx", ".xls"].find((wanted) =>
    entries.some(({ name }) => name.toLowerCase().endsWith(wanted)),
  );
  return ending ? entries.find(({ name }) => name.toLowerCase().endsWith(ending)) : undefined;
}
