interface QrImageOptions {
  widthPx: number;
  /** White margin, in modules. */
  quietZone: number;
}

/** The text as a QR code: a PNG picture in a data address. */
export async function makeQrImage(
  text: string,
  { widthPx, quietZone }: QrImageOptions,
): Promise<string> {
  const [{ encodeQR }, { svgToPng }] = await Promise.all([import("qr"), import("qr/dom.js")]);
  const svg = encodeQR(text, "svg", { ecc: "medium", border: quietZone });
  // Smoothed edges would leave light seams between dark modules.
  const sharp = svg.replace("<svg", '<svg shape-rendering="crispEdges"');
  return svgToPng(sharp, widthPx, widthPx);
}
