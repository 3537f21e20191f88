/*
 * Draws a turning ring from one bordered `span`, whose transparent top edge is the gap that makes
 * the turning visible.
 */
import { mergeClassNames } from "../core/format/classNames";

/**
 * The keys are also the allowed values of `size`.
 */
const SIZES = {
  sm: "size-4 border-2",
  md: "size-6 border-2",
  lg: "size-10 border-3",
} as const;

interface SpinnerProps {
  size?: keyof typeof SIZES | undefined;
  className?: string | undefined;
}

/** Decorative: say beside it what is loading. */
export function Spinner({ size = "md", className }: SpinnerProps) {
  return (
    <span
      aria-hidden
      className={mergeClassNames(
        "inline-block animate-spin rounded-full border-brand border-t-transparent",
        SIZES[size],
        className,
      )}
    />
  );
}
