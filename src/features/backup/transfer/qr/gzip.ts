import { packetLimit } from "../packetLimit";

const through = (data: BodyInit, packer: CompressionStream | DecompressionStream): Response =>
  new Response(new Response(data).body?.pipeThrough(packer));

export async function gzipText(text: string): Promise<Uint8Array<ArrayBuffer>> {
  const packed = through(text, new CompressionStream("gzip"));
  return new Uint8Array(await packed.arrayBuffer());
}

/** A small text may unpack to more than the device can hold: the refusal ends it. */
export function gunzipText(bytes: Uint8Array<ArrayBuffer>, refusal: Error): Promise<string> {
  const unpacked = through(bytes, new DecompressionStream("gzip")).body;
  return new Response(unpacked?.pipeThrough(packetLimit(refusal))).text();
}
