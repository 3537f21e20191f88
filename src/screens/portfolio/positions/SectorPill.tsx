/*
 * Finds the sector a portfolio line belongs to and draws it as an emoji, whose name is given to
 * the tooltip and to screen readers. What sectorOfLine returns fits SectorPill's info as it is,
 * undefined included, for which the fallback is drawn.
 */
import type { ReactNode } from "react";
import { mergeClassNames } from "../../../core/format/classNames";
import { getMetalSectorInfo } from "../../../core/reference/metals";
import { getSectorInfo, type Sector } from "../../../core/reference/sectors";

/** A sector's label without the emoji before it. */
export function stripLeadingEmoji(label: string): string {
  // The symbols go only when white space follows them: "🏦 Banque" becomes "Banque", while
  // "Énergie" stays whole although É is outside the listed letters.
  return label.replace(/^[^A-Za-z0-9_]+\s+/, "");
}

/** A metal shows as a sector of its own. */
export function sectorOfLine(
  { ticker, secteur }: { ticker: string; secteur?: string | undefined },
  customSectors: readonly Sector[],
): Sector | undefined {
  // The metal lookup comes first, so a ticker known there wins over any secteur on the line.
  return (
    getMetalSectorInfo(ticker) ?? (secteur ? getSectorInfo(secteur, customSectors) : undefined)
  );
}

const SIZES = { sm: "text-xs", md: "text-sm", lg: "text-base" };

interface SectorPillProps {
  info: Sector | undefined;
  fallback?: ReactNode;
  variant?: "pill" | "plain";
  size?: keyof typeof SIZES;
}

/** The sector's emoji; its name is one hover away. */
export function SectorPill({
  info,
  fallback = "—",
  variant = "pill",
  size = "sm",
}: SectorPillProps) {
  if (!info) return <span className="text-muted">{fallback}</span>;
  const name = stripLeadingEmoji(info.label);
  return (
    <span
      role="img"
      aria-label={name}
      title={name}
      style={variant === "pill" ? { backgroundColor: `${info.color}1F` } : undefined}
      className={mergeClassNames(
        "inline-flex items-center justify-center rounded-full",
        SIZES[size],
        variant === "pill" && "size-7",
      )}
    >
      {info.emoji}
    </span>
  );
}
