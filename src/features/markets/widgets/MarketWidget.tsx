/*
 * Frames a market table in a foldable card and shows the history of the row that was chosen. The
 * caller passes its content as a function, which receives the setter of the history state. A
 * chosen row therefore lands here, and the modal opens beside the card instead of inside it.
 * Whether the card is folded is the parent's state; the open history is this component's own.
 */
import type { LucideIcon } from "lucide-react";
import { type ReactNode, useState } from "react";
import { CollapsibleSectionCard } from "../../../ui/CollapsibleSectionCard";
import { Tip } from "../../../ui/Tip";
import { MarketHistoryModal, type MarketHistoryOf } from "../history/MarketHistoryModal";

/** The page holds which widgets are folded. */
export interface FoldProps {
  collapsed: boolean;
  onToggle: () => void;
}

interface MarketWidgetProps extends FoldProps {
  Icon: LucideIcon;
  title: string;
  /** Beside the title, smaller. */
  note?: string | undefined;
  testId: string;
  /** What the figures tell, at the end. */
  insight: string;
  /** Gets the function that opens the history of a row. */
  children: (openHistory: (row: MarketHistoryOf) => void) => ReactNode;
}

export function MarketWidget({
  Icon,
  title,
  note,
  testId,
  insight,
  collapsed,
  onToggle,
  children,
}: MarketWidgetProps) {
  // Null means closed. The modal is mounted only while a row is held, so its own state starts
  // afresh at the next opening.
  const [open, setOpen] = useState<MarketHistoryOf | null>(null);
  return (
    <>
      <CollapsibleSectionCard
        title={
          <>
            <Icon aria-hidden size={18} className="shrink-0 text-muted" />
            <span>
              {title}{" "}
              {note && <span className="inline-block text-sm font-normal text-muted">{note}</span>}
            </span>
          </>
        }
        testId={testId}
        collapsed={collapsed}
        onToggle={onToggle}
      >
        <div className="space-y-4">
          {children(setOpen)}
          <Tip tailleIcone={11}>{insight}</Tip>
        </div>
      </CollapsibleSectionCard>
      {open && <MarketHistoryModal open onClose={() => setOpen(null)} {...open} />}
    </>
  );
}
