import { mergeClassNames } from "../../core/format/classNames";

interface ColorDotProps {
  color: string;
  className?: string | undefined;
}

/** The colour of a curve or a slice beside its name. Forced colours leave it, as they leave the chart. */
export function ColorDot({ color, className }: ColorDotProps) {
  return (
    <span
      aria-hidden
      style={{ backgroundColor: color }}
      className={mergeClassNames(
        "size-2.5 shrink-0 rounded-full ring-[Canvas] forced-color-adjust-none forced-colors:ring-2",
        className,
      )}
    />
  );
}
