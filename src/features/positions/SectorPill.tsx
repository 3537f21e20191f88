/*
 * Finds the sector of a line and draws it as an emoji whose name stands in a tooltip. What
 * sectorOfLine returns goes straight into SectorPill as info: undefined is a valid value there and
 * shows the fallback.
 */
import { Tooltip } from "radix-ui";
import type { ReactNode } from "react";
import { mergeClassNames } from "../../core/format/classNames";
import { getMetalSectorInfo } from "../../core/reference/metals";
import { getSectorInfo, type Sector, stripLeadingEmoji } from "../../core/reference/sectors";
import { LAYERS, useAppContainer } from "../../ui/container";

/** A metal shows as a sector of its own. */
export function sectorOfLine(
  { ticker, secteur }: { ticker: string; secteur?: string | undefined },
  customSectors: readonly Sector[],
): Sector | undefined {
  // The ticker is asked first, so a metal keeps its own sector whatever secteur says.
  return (
    getMetalSectorInfo(ticker) ?? (secteur ? getSectorInfo(secteur, customSectors) : undefined)
  );
}

/**
 * The keys are also the values that the size prop accepts.
 */
const SIZES = { sm: "text-xs", md: "text-sm", lg: "text-base" };

interface SectorPillProps {
  info: Sector | undefined;
  fallback?: ReactNode;
  /**
   * Only "pill" has the tinted disc and its fixed size.
   */
  variant?: "pill" | "plain";
  size?: keyof typeof SIZES;
  /** Inside a button or a link, which has the focus and the touch for itself. */
  withoutTooltip?: boolean;
}

/** The sector's emoji; its name is one hover away. */
export function SectorPill({
  info,
  fallback = "—",
  variant = "pill",
  size = "sm",
  withoutTooltip = false,
}: SectorPillProps) {
  // Stands before the early return because hooks must run in the same order on each render.
  const container = useAppContainer();
  if (!info) return <span className="text-muted">{fallback}</span>;
  const name = stripLeadingEmoji(info.label);
  // The suffix 1F is an alpha channel of 31/255, about 12 %, and needs a colour of six hex digits:
  // "#6b7280" becomes "#6b72801F". The tabIndex lets the keyboard reach the tooltip.
  const emoji = (
    <span
      role="img"
      aria-label={name}
      tabIndex={withoutTooltip ? undefined : 0}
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
  if (withoutTooltip) return emoji;
  // With its own provider the pill works anywhere in the tree, and asChild makes the emoji itself
  // the trigger instead of wrapping it in a button.
  return (
    <Tooltip.Provider delayDuration={100}>
      <Tooltip.Root>
        <Tooltip.Trigger asChild>{emoji}</Tooltip.Trigger>
        <Tooltip.Portal container={container}>
          <Tooltip.Content
            sideOffset={6}
            collisionPadding={12}
            className={mergeClassNames(
              "rounded-lg border border-border bg-card px-3 py-2 text-sm text-text shadow-xl",
              LAYERS.floating,
            )}
          >
            {name}
          </Tooltip.Content>
        </Tooltip.Portal>
      </Tooltip.Root>
    </Tooltip.Provider>
  );
}
