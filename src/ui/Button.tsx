/*
 * Draws a native button whose look is put together from one table of colours and one of sizes,
 * with the caller's own classes last. The caller's other props are spread first, so the values
 * worked out here win over them. While `loading` is set the button is disabled too, which is what
 * keeps clicks from it. `type` is left to the caller: inside a form a button without one submits.
 */
import type { ComponentProps } from "react";
import { mergeClassNames } from "../core/format/classNames";

/**
 * Forced colours replace backgrounds, so the filled looks get a border there to keep their edge.
 */
const VARIANTS = {
  primary: "forced-colors:border bg-brand-vane text-brand-text hover:bg-brand-hover",
  secondary: "border border-border bg-raised text-text hover:border-field",
  success: "forced-colors:border bg-success text-fill-text hover:bg-success-hover",
  danger: "forced-colors:border bg-danger text-fill-text hover:bg-danger-hover",
  ghost: "text-muted hover:bg-raised hover:text-text",
} as const;

const SIZES = {
  sm: "min-h-10 px-3 text-sm max-sm:min-h-11",
  md: "min-h-10 px-4 text-base max-sm:min-h-11",
  lg: "min-h-12 px-6 text-lg",
} as const;

export interface ButtonProps extends ComponentProps<"button"> {
  variant?: keyof typeof VARIANTS | undefined;
  size?: keyof typeof SIZES | undefined;
  /** Shows a ring and ignores clicks. */
  loading?: boolean | undefined;
}

export function Button({
  variant = "secondary",
  size = "md",
  loading = false,
  disabled,
  className,
  children,
  ...native
}: ButtonProps) {
  return (
    <button
      {...native}
      disabled={disabled || loading}
      aria-busy={loading || undefined}
      className={mergeClassNames(
        "inline-flex items-center justify-center gap-2 rounded-lg py-2 text-center font-medium transition-colors disabled:cursor-not-allowed disabled:opacity-50",
        VARIANTS[variant],
        SIZES[size],
        className,
      )}
    >
      {loading && (
        <span
          aria-hidden
          className="size-4 shrink-0 animate-spin rounded-full border-2 border-current border-t-transparent"
        />
      )}
      {children}
    </button>
  );
}

Button.displayName = "Button";
