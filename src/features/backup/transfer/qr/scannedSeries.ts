import { isTransferQrText, parseQrChunk, type QrChunk } from "./qrPayload";

/** What the camera has read so far of the codes that the other device shows in turn. */
export interface ScannedSeries {
  total: number;
  /** By their index. */
  chunks: ReadonlyMap<number, QrChunk>;
}

/** A dot is drawn for each code: no sender makes so many. */
const MAX_TOTAL = 999;

/** The series with one more text. Other codes in front of the camera leave it as it is. */
export function withScannedText(
  series: ScannedSeries | undefined,
  text: string,
): ScannedSeries | undefined {
  const chunk = readChunk(text);
  if (!chunk || chunk.total > MAX_TOTAL) return series;
  const { total, index } = chunk;
  // With another total, the other device has made new codes.
  const known = series?.total === total ? series.chunks : undefined;
  if (known?.get(index)?.payload === chunk.payload) return series;
  return { total, chunks: new Map(known).set(index, chunk) };
}

export function isComplete({ total, chunks }: ScannedSeries): boolean {
  return chunks.size === total;
}

function readChunk(text: string): QrChunk | undefined {
  if (!isTransferQrText(text)) return undefined;
  try {
    return parseQrChunk(text);
  } catch {
    return undefined;
  }
}
