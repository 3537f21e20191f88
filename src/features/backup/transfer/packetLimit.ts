import { MAX_PACKET_BYTES } from "../../../platform/localNetwork";

/** Ends with the refusal what goes on beyond the largest backup that travels. */
export function packetLimit(refusal: Error) {
  let bytes = 0;
  return new TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>>({
    transform(piece, controller) {
      bytes += piece.length;
      if (bytes > MAX_PACKET_BYTES) controller.error(refusal);
      else controller.enqueue(piece);
    },
  });
}
