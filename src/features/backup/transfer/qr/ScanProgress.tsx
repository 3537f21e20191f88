/*
 * Shows how many codes of a series were read, and a mark for each one that turns from its number
 * into a tick, so the user sees which to wait for.
 */
import { Check } from "lucide-react";
import { useTranslation } from "react-i18next";
import { mergeClassNames } from "../../../../core/format/classNames";
import { RichText } from "../../../../ui/RichText";
import type { ScannedSeries } from "./scannedSeries";

/** Which codes of the series were read, and which are still to come round. */
export function ScanProgress({ series }: { series: ScannedSeries }) {
  const { t } = useTranslation();
  // chunks is keyed by the place in the series, so its size counts different codes, not readings.
  const { total, chunks } = series;
  const values = { received: chunks.size, total };
  return (
    <>
      <p role="status" className="text-lg">
        <RichText i18nKey="qrImport.scanning.scannedCount" values={values} tags={{ strong1 }} />
      </p>
      <ul
        aria-label={t("qrImport.scanning.progressAria", values)}
        className="flex flex-wrap justify-center gap-1.5"
      >
        {Array.from({ length: total }, (_, index) => {
          // Shown numbers count from 1 and the keys from 0: the mark for code 3 looks up
          // chunks.has(2).
          const n = index + 1;
          const isRead = chunks.has(index);
          return (
            <li
              key={n}
              title={t(`qrImport.scanning.${isRead ? "dotReceived" : "dotWaiting"}`, { n })}
              className={mergeClassNames(
                "grid size-7 place-items-center rounded-full border text-xs tabular-nums",
                isRead ? "border-gain bg-gain-tint text-gain" : "border-border text-muted",
              )}
            >
              {isRead ? <Check aria-hidden size={14} /> : n}
            </li>
          );
        })}
      </ul>
    </>
  );
}

/**
 * Its name matters: the shorthand in tags makes it the tag name that the translated text must use.
 */
const strong1 = (text: React.ReactNode) => <strong className="font-semibold">{text}</strong>;
