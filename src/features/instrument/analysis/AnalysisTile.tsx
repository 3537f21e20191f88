/*
 * Gives the parts of an analysis their common look: a titled box with an optional tint, and a
 * bulleted list to put inside it or elsewhere.
 */
import type { ReactNode } from "react";
import { mergeClassNames } from "../../../core/format/classNames";

/**
 * Class names are written out whole because Tailwind finds them by scanning the source. The keys
 * are the permitted values of `tone`.
 */
const TONES = {
  yellow: "border-warning/40 bg-warning-tint",
  blue: "border-info/40 bg-info-tint",
  orange: "border-orange/40 bg-orange-tint",
};

interface AnalysisTileProps {
  title: string;
  tone?: keyof typeof TONES;
  tooltip?: string | undefined;
  className?: string;
  children: ReactNode;
}

export function AnalysisTile({ title, tone, tooltip, className, children }: AnalysisTileProps) {
  return (
    <section
      title={tooltip}
      className={mergeClassNames(
        "rounded-lg border border-border p-3",
        tone && TONES[tone],
        className,
      )}
    >
      <h4 className="text-sm font-semibold">{title}</h4>
      <div className="mt-1">{children}</div>
    </section>
  );
}

/**
 * The text itself serves as the React key, so it identifies a point within its list.
 */
export function Points({ points }: { points: readonly string[] }) {
  return (
    <ul className="list-outside list-disc space-y-1 pl-5">
      {points.map((point) => (
        <li key={point}>{point}</li>
      ))}
    </ul>
  );
}
