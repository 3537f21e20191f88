/** What recent browsers have of their own, several times as fast. */
interface NativeBase64 {
  toBase64?: () => string;
}
interface FromNativeBase64 {
  fromBase64?: (text: string) => Uint8Array<ArrayBuffer>;
}

const SLICE_BYTES = 32_768; // a whole backup would be too many arguments for one call

export function bytesToBase64(bytes: Uint8Array & NativeBase64): string {
  if (bytes.toBase64) return bytes.toBase64();
  let characters = "";
  for (let start = 0; start < bytes.length; start += SLICE_BYTES) {
    const slice = bytes.subarray(start, start + SLICE_BYTES);
    characters += Reflect.apply(String.fromCharCode, null, slice);
  }
  return btoa(characters);
}

export function base64ToBytes(text: string): Uint8Array<ArrayBuffer> {
  const { fromBase64 }: FromNativeBase64 = Uint8Array;
  if (fromBase64) return Reflect.apply(fromBase64, Uint8Array, [text]);
  const characters = atob(text);
  const bytes = new Uint8Array(characters.length);
  // Ten times as fast as Uint8Array.from, and every sealed document passes here.
  for (let index = 0; index < bytes.length; index += 1) bytes[index] = characters.charCodeAt(index);
  return bytes;
}
