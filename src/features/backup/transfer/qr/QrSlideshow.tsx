/*
 * Shows one code of a series at a time and, when there are several, the controls to pause, change
 * the speed or jump to a code. The place in the series, the pause and the speed all live in the
 * rotation that the parent passes in; the buttons only call its functions, and no timer runs here.
 * The rotation counts from 0 and the texts from 1, so the number is shifted once on the way down
 * and compared accordingly in the dots.
 */
import { Pause, Play } from "lucide-react";
import { useEffect, useRef } from "react";
import { useTranslation } from "react-i18next";
import { mergeClassNames } from "../../../../core/format/classNames";
import { Button } from "../../../../ui/Button";
import { RichText } from "../../../../ui/RichText";
import { SegmentedSwitch } from "../../../../ui/SegmentedSwitch";
import { QR_ROTATION_SPEEDS, type Rotation } from "./useRotation";

interface QrSlideshowProps {
  images: readonly string[];
  /**
   * Its current is an index into images, so it has to stay below their number.
   */
  rotation: Rotation;
}

/** The codes in turn, for the camera of the other device. */
export function QrSlideshow({ images, rotation }: QrSlideshowProps) {
  const { t } = useTranslation();
  const whole = useRef<HTMLDivElement>(null);
  // The empty list makes this run once, on mounting: a code that turns later doesn't move the
  // page. The second optional call is for a DOM without scrollIntoView, such as jsdom.
  useEffect(() => {
    whole.current?.scrollIntoView?.(); // on a phone it stands below the texts
  }, []);
  // Index 0 of 5 images reads as 1 of 5, and index 4 as 5 of 5.
  const values = { current: rotation.current + 1, total: images.length };
  return (
    <div ref={whole} className="space-y-3 text-center">
      <img
        src={images[rotation.current]}
        alt={t("qrExport.qrImgAlt", values)}
        width={480}
        height={480}
        className="mx-auto aspect-square h-auto max-w-full rounded-lg bg-white"
      />
      {images.length > 1 && <Controls values={values} rotation={rotation} />}
    </div>
  );
}

interface ControlsProps {
  /**
   * Counts from 1, unlike the current of the rotation beside it.
   */
  values: { current: number; total: number };
  rotation: Rotation;
}

function Controls({ values, rotation }: ControlsProps) {
  const { t } = useTranslation();
  // The setters change the parent's rotation, and the new values come back through the props.
  const { isPaused, setPaused, speed, setSpeed } = rotation;
  return (
    <>
      <p className="tabular-nums">
        <RichText i18nKey="qrExport.progress.label" values={values} tags={{ 0: brand, 1: bold }} />
        {isPaused && <span className="text-muted"> {t("qrExport.progress.paused")}</span>}
      </p>
      <Dots values={values} onShow={rotation.show} />
      <div className="flex flex-wrap items-center justify-center gap-2">
        <Button
          type="button"
          title={t(`qrExport.rotation.${isPaused ? "resumeTitle" : "pauseTitle"}`)}
          onClick={() => setPaused(!isPaused)}
        >
          {isPaused ? <Play aria-hidden size={16} /> : <Pause aria-hidden size={16} />}
          {t(`qrExport.rotation.${isPaused ? "resume" : "pause"}`)}
        </Button>
        <SegmentedSwitch
          label={t("qrExport.speed.aria")}
          value={speed}
          onChange={setSpeed}
          options={QR_ROTATION_SPEEDS.map(({ id }) => {
            // Serves as the option's text and as the start of its title. The sublabel of the
            // chosen speed is repeated below the switch, where it can be read without hovering.
            const label = t(`qrExport.speed.${id}.label`);
            return { value: id, label, title: `${label} — ${t(`qrExport.speed.${id}.sublabel`)}` };
          })}
        />
      </div>
      <p className="text-sm text-muted">{t(`qrExport.speed.${speed}.sublabel`)}</p>
    </>
  );
}

/**
 * Takes a position that counts from 1 but reports a click by an index from 0, which is what the
 * rotation's show is given.
 */
function Dots({ values, onShow }: Pick<ControlsProps, "values"> & { onShow: Rotation["show"] }) {
  const { t } = useTranslation();
  return (
    <fieldset
      aria-label={t("qrExport.progress.aria", values)}
      className="flex flex-wrap justify-center"
    >
      {Array.from({ length: values.total }, (_, index) => {
        // With values.current at 3, the dot at index 2 is the wide one.
        const isCurrent = index + 1 === values.current;
        // Holds the number of the code, so it differs for each dot and can also be its key.
        const label = t("qrExport.progress.goToQr", { index: index + 1 });
        return (
          <button
            key={label}
            type="button"
            aria-label={label}
            aria-current={isCurrent}
            onClick={() => onShow(index)}
            className="group grid h-10 min-w-6 place-items-center px-1 max-sm:h-11"
          >
            <span
              className={mergeClassNames(
                "h-2 rounded-full transition-[width]",
                isCurrent ? "w-6 bg-brand" : "w-2 bg-field group-hover:bg-muted",
              )}
            />
          </button>
        );
      })}
    </fieldset>
  );
}

/**
 * Declared below the components that use it, which works because they read it only when they
 * render, after the module has run.
 */
const bold = (text: React.ReactNode) => <strong className="font-semibold">{text}</strong>;
const brand = (text: React.ReactNode) => (
  <strong className="font-semibold text-brand">{text}</strong>
);
