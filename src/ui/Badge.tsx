/*
 * Renders a small rounded label whose colours come from a table of variants, gray unless the
 * caller chooses another.
 */
import type { ComponentProps } from "react";
import { mergeClassNames } from "../core/format/classNames";

const VARIANTS = {
  green: "border-gain/40 bg-gain-tint text-gain",
  red: "border-loss/40 bg-loss-tint text-loss",
  orange: "border-orange/40 bg-orange-tint text-orange",
  yellow: "border-warning/40 bg-warning-tint text-warning",
  blue: "border-info/40 bg-info-tint text-info",
  purple: "border-purple/40 bg-purple-tint text-purple",
  brand: "border-brand/40 bg-brand-tint text-brand",
  gray: "border-border bg-raised text-muted",
  "blink-red": "animate-blink border-danger bg-danger text-fill-text",
} as const;

/**
 * Derived from the table, so a new entry there is accepted as a variant at once.
 */
export type BadgeVariant = keyof typeof VARIANTS;

interface BadgeProps extends ComponentProps<"span"> {
  variant?: BadgeVariant | undefined;
}

/**
 * The remaining span props, children included, are passed through; className is taken out so that
 * it joins the badge's own classes instead of being replaced by them.
 */
export function Badge({ variant = "gray", className, ...native }: BadgeProps) {
  return (
    <span
      {...native}
      className={mergeClassNames(
        "inline-flex items-center gap-1 rounded-full border px-2 py-0.5 text-xs font-medium",
        VARIANTS[variant],
        className,
      )}
    />
  );
}
