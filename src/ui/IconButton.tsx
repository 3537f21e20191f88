import type { ComponentProps } from "react";
import { mergeClassNames } from "../core/format/classNames";

interface IconButtonProps extends Omit<ComponentProps<"button">, "aria-label"> {
  /** Accessible name, and tooltip unless there is a shorter `title`. */
  label: string;
}

/** A button that shows nothing but its icon, with a target large enough for a finger. */
export function IconButton({
  label,
  title = label,
  className,
  type = "button",
  ...native
}: IconButtonProps) {
  return (
    <button
      {...native}
      type={type}
      aria-label={label}
      title={title}
      className={mergeClassNames(
        "inline-flex size-10 shrink-0 items-center justify-center rounded-lg text-muted transition-colors hover:bg-raised hover:text-text disabled:cursor-not-allowed disabled:opacity-50 max-sm:size-11",
        className,
      )}
    />
  );
}
