/** Browsers know this constraint, TypeScript's description of them doesn't. */
const focusing = (focusMode: "continuous" | "single-shot"): MediaTrackConstraints => ({
  advanced: [{ focusMode } as MediaTrackConstraintSet],
});

const REAR_CAMERA: MediaTrackConstraints = {
  facingMode: "environment",
  width: { ideal: 1920 },
  height: { ideal: 1080 },
  ...focusing("continuous"),
};

/**
 * Shows the rear camera in the video and hands over every QR code that it sees, the same one
 * again and again, until the signal ends it. Raises when there is no camera to be had.
 */
export async function startCodeReader(
  video: HTMLVideoElement,
  onText: (text: string) => void,
  signal: AbortSignal,
): Promise<void> {
  const { QRCamera, QRCanvas, frameLoop } = await import("qr/dom.js");
  if (signal.aborted) return;
  if (!navigator.mediaDevices) throw new Error("no camera");
  const stream = await navigator.mediaDevices.getUserMedia({ video: REAR_CAMERA });
  const camera = new QRCamera(video, stream);
  if (signal.aborted) return camera.stop(); // left while the browser asked for permission

  const canvas = new QRCanvas({}, { effort: Number.POSITIVE_INFINITY });
  const stopLoop = frameLoop(async () => {
    const text = await camera.readFrame(canvas, true);
    if (typeof text === "string" && !signal.aborted) onText(text);
  }, video);
  signal.addEventListener("abort", () => {
    stopLoop();
    camera.stop();
  });
}

/** Many cameras focus once more when they are asked to; the others go on as they are. */
export async function refocus(video: HTMLVideoElement): Promise<void> {
  const { srcObject } = video;
  if (!(srcObject instanceof MediaStream)) return;
  const [track] = srcObject.getVideoTracks();
  await track?.applyConstraints(focusing("single-shot")).catch(() => {});
}
