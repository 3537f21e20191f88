/*
 * Shows the logo image and, on request, the name beside it, both sized from one table.
 */
import { mergeClassNames } from "../core/format/classNames";

/**
 * Image and name share a key, so they grow together. A size added here is allowed by the props
 * without further change.
 */
const SIZES = {
  xs: { image: "size-8", name: "text-base" },
  sm: { image: "size-11", name: "text-lg" },
  md: { image: "size-14", name: "text-[18px]" },
  lg: { image: "size-20", name: "text-[24px]" },
  xl: { image: "size-32", name: "text-[30px]" },
} as const;

interface BrandLogoProps {
  size?: keyof typeof SIZES;
  glow?: boolean;
  withWordmark?: boolean;
  className?: string;
  wordmarkClassName?: string;
}

export function BrandLogo({
  size = "md",
  glow = true,
  withWordmark = false,
  className,
  wordmarkClassName,
}: BrandLogoProps) {
  // The image's alt text already says the name, so the written one is hidden from screen readers,
  // which would otherwise read it twice.
  return (
    <span className={mergeClassNames("inline-flex items-center gap-3", className)}>
      <img
        src="./kvn-logo.jpeg"
        alt="Kestrovane"
        draggable={false}
        className={mergeClassNames(
          "rounded-xl object-cover ring-1 ring-brand/40",
          glow && "shadow-[0_0_20px] shadow-brand/20",
          SIZES[size].image,
        )}
      />
      {withWordmark && (
        <span
          aria-hidden
          className={mergeClassNames(
            "font-semibold text-text",
            SIZES[size].name,
            wordmarkClassName,
          )}
        >
          Kestrovane
        </span>
      )}
    </span>
  );
}
