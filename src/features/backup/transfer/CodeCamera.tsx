import { useEffect, useEffectEvent, useRef } from "react";
import { useTranslation } from "react-i18next";
import { refocus, startCodeReader } from "./codeReader";

interface CodeCameraProps {
  /** Called for every code seen, also for one that was read before. */
  onText: (text: string) => void;
  /** The user has allowed the camera and it runs. */
  onReady?: () => void;
  onFailure: (error: unknown) => void;
}

/** The camera runs as long as this is drawn. */
export function CodeCamera({ onText, onReady, onFailure }: CodeCameraProps) {
  const { t } = useTranslation();
  const video = useRef<HTMLVideoElement>(null);
  const handOver = useEffectEvent(onText);
  const tellReady = useEffectEvent(() => onReady?.());
  const tellFailure = useEffectEvent(onFailure);

  useEffect(() => {
    if (!video.current) return;
    const leaving = new AbortController();
    const { signal } = leaving;
    startCodeReader(video.current, (text) => handOver(text), signal).then(
      () => signal.aborted || tellReady(),
      (error) => signal.aborted || tellFailure(error),
    );
    return () => leaving.abort();
  }, []);

  return (
    <button
      type="button"
      aria-label={t("qrImport.refocusAria")}
      onClick={() => video.current && refocus(video.current)}
      className="mx-auto block aspect-square w-full max-w-[55vh] overflow-hidden rounded-lg bg-black"
    >
      <video ref={video} muted playsInline autoPlay className="size-full object-cover" />
    </button>
  );
}
