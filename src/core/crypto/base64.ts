const SLICE_BYTES = 32_768; // a whole backup would be too many arguments for one call

export function bytesToBase64(bytes: Uint8Array): string {
  let characters = "";
  for (let start = 0; start < bytes.length; start += SLICE_BYTES) {
    characters += String.fromCharCode(...bytes.subarray(start, start + SLICE_BYTES));
  }
  return btoa(characters);
}

export function base64ToBytes(text: string): Uint8Array<ArrayBuffer> {
  return Uint8Array.from(atob(text), (character) => character.charCodeAt(0));
}
