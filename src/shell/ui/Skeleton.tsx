import { mergeClassNames } from "../../core/format/classNames";

/** Keeps the place of what is being loaded: give it the size of that. */
export function Skeleton({ className }: { className?: string }) {
  return (
    <div
      aria-hidden
      className={mergeClassNames("h-4 animate-pulse rounded-md bg-border", className)}
    />
  );
}
