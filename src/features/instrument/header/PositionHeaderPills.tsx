/*
 * Lays out the pills below the name of a position: its sector, its special kinds, the metal behind
 * it and its next earnings if they are near. The events and the metal come from the caller and may
 * be undefined, in which case their pills are left out. Only the sector has a state of its own,
 * since its pill can turn into a select and back.
 */
import { ChevronDown } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import type { CalendarEvents } from "../../../core/market/fundamentalsRecord";
import type { MetalUnderlying } from "../../../core/market/marketSeries";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { stripLeadingEmoji } from "../../../core/reference/sectors";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { Badge, type BadgeVariant } from "../../../ui/Badge";
import { formatLongDate, relativeDayText } from "../../income/days";
import { EARNINGS_ALERT_DAYS } from "../../income/earnings";
import { LineSectorSelect } from "../../positions/LineSectorSelect";
import { sectorOfLine } from "../../positions/SectorPill";
import { nextEarnings, nextEarningsInDays } from "../company/calendarEntries";
import { MetalUnderlyingChip } from "./MetalUnderlyingChip";

const TEXTS = "positionDetail";

/**
 * Each entry holds the property of the line, the key of its text and the colour. The key serves
 * twice, as it stands for the label and with "Tooltip" appended for the title, so a new flag needs
 * both texts. Badges appear in this order, and a line may have several.
 */
const FLAGS: ["isWarrant" | "isReit" | "isAdr" | "isPreferred", string, BadgeVariant][] = [
  ["isWarrant", "warrant", "red"],
  ["isReit", "reit", "blue"],
  ["isAdr", "adr", "orange"],
  ["isPreferred", "preferred", "blue"],
];

interface PositionHeaderPillsProps {
  line: ValuedPosition;
  /** The sector of a held line can be changed. */
  isHeld: boolean;
  events: CalendarEvents | undefined;
  metal: MetalUnderlying | undefined;
}

/** What one should know at first sight. What comes late stands last and moves nothing. */
export function PositionHeaderPills({ line, isHeld, events, metal }: PositionHeaderPillsProps) {
  const { t } = useTranslation();
  const earnings = nextEarnings(events);
  // May be 0 for earnings due today, so the test below compares with null: a mere truthiness check
  // would hide the badge on the very day.
  const days = nextEarningsInDays(events);
  return (
    <div className="flex min-h-10 flex-wrap items-center gap-2 max-sm:min-h-11">
      <SectorChoice line={line} canChange={isHeld && line.type !== "METAL"} />
      {FLAGS.map(
        ([flag, key, variant]) =>
          line[flag] && (
            <Badge key={flag} variant={variant} title={t(`${TEXTS}.instrumentFlags.${key}Tooltip`)}>
              {t(`${TEXTS}.instrumentFlags.${key}`)}
            </Badge>
          ),
      )}
      {metal && <MetalUnderlyingChip info={metal} />}
      {earnings && days !== null && days <= EARNINGS_ALERT_DAYS && (
        <Badge
          variant="yellow"
          title={t(`${TEXTS}.header.earningsTooltipDated`, { date: formatLongDate(earnings.date) })}
        >
          {t(`${TEXTS}.header.earningsBadge`, { countdown: relativeDayText(days) })}
        </Badge>
      )}
    </div>
  );
}

/**
 * Shows the sector as a plain pill, as a button or as a select. The button leads to the select,
 * and both a choice and the loss of focus lead back.
 */
function SectorChoice({ line, canChange }: { line: ValuedPosition; canChange: boolean }) {
  const { t } = useTranslation();
  const [isChoosing, setIsChoosing] = useState(false);
  // Subscribed to rather than read once, so that the pill follows when the custom sectors change.
  const customSectors = useStore(portfolioStore, (state) => state.customSectors);
  const sector = sectorOfLine(line, customSectors);
  const hint = t(`${TEXTS}.header.changeSectorTooltip`);
  const close = () => setIsChoosing(false);
  if (isChoosing) {
    return (
      <LineSectorSelect
        line={line}
        autoFocus
        aria-label={hint}
        className="w-64"
        onChosen={close}
        onBlur={close}
      />
    );
  }
  // Without a known sector there is no pill, hence no button that would open the select either.
  if (!sector) return null;
  // "1F" is appended as the alpha of a hex colour, 31 of 255 or about 12 %. The sector's colour
  // must therefore have the form #RRGGBB; a named or short one would give an invalid background.
  const pill = (
    <span
      className="inline-flex max-w-full items-center gap-1 rounded-full px-2.5 py-1 text-sm text-text"
      style={{ backgroundColor: `${sector.color}1F` }}
    >
      <span aria-hidden>{sector.emoji}</span>
      <span className="min-w-0 wrap-anywhere">{stripLeadingEmoji(sector.label)}</span>
      {canChange && <ChevronDown aria-hidden size={14} className="text-muted" />}
    </span>
  );
  if (!canChange) return pill;
  return (
    <button
      type="button"
      title={hint}
      onClick={() => setIsChoosing(true)}
      className="flex min-h-10 max-w-full items-center rounded-full hover:brightness-125 max-sm:min-h-11"
    >
      {pill}
    </button>
  );
}
