const through = (data: BodyInit, packer: CompressionStream | DecompressionStream): Response =>
  new Response(new Response(data).body?.pipeThrough(packer));

export async function gzipText(text: string): Promise<Uint8Array<ArrayBuffer>> {
  const packed = through(text, new CompressionStream("gzip"));
  return new Uint8Array(await packed.arrayBuffer());
}

export function gunzipText(bytes: Uint8Array<ArrayBuffer>): Promise<string> {
  return through(bytes, new DecompressionStream("gzip")).text();
}
