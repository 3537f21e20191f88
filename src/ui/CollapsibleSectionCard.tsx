/*
 * Draws a card with one header button that spans its width and content that is in the tree only
 * while the card is open. It keeps no state: a press calls `onToggle`, and the card folds when the
 * caller passes back a changed `collapsed`. Whatever state the children hold themselves is lost on
 * folding.
 */
import { ChevronDown, ChevronRight } from "lucide-react";
import type { ReactNode } from "react";
import { Card, CardContent } from "./Card";
import { Heading, UnderHeading } from "./Heading";

interface CollapsibleSectionCardProps {
  title: ReactNode;
  collapsed: boolean;
  onToggle: () => void;
  /**
   * Put on the header button, not on the card.
   */
  testId?: string | undefined;
  children: ReactNode;
}

/** A card whose whole header folds it. The caller holds the state. */
export function CollapsibleSectionCard({
  title,
  collapsed,
  onToggle,
  testId,
  children,
}: CollapsibleSectionCardProps) {
  const Chevron = collapsed ? ChevronRight : ChevronDown;
  return (
    <Card>
      <Heading>
        <button
          type="button"
          data-testid={testId}
          aria-expanded={!collapsed}
          onClick={onToggle}
          className="flex min-h-12 w-full items-center gap-2 rounded-xl px-4 py-2 text-left text-lg font-semibold text-text"
        >
          <Chevron aria-hidden size={18} className="shrink-0 text-muted" />
          {title}
        </button>
      </Heading>
      {!collapsed && (
        <CardContent className="border-t border-border">
          <UnderHeading>{children}</UnderHeading>
        </CardContent>
      )}
    </Card>
  );
}
