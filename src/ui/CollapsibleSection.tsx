/*
 * Draws a section whose header folds its content away. Whether it is open comes from the caller
 * when `expanded` is given and from the component's own state otherwise; the title and the chevron
 * button both go through the same `toggle`. The content is taken out of the tree while collapsed,
 * so state kept inside it is lost on closing.
 */
import { ChevronDown, ChevronUp } from "lucide-react";
import { type ReactNode, type Ref, useState } from "react";
import { useTranslation } from "react-i18next";
import { mergeClassNames } from "../core/format/classNames";
import { Heading, UnderHeading } from "./Heading";
import { IconButton } from "./IconButton";

interface CollapsibleSectionProps {
  /** For callers that scroll to the section. */
  sectionRef?: Ref<HTMLElement> | undefined;
  emoji?: ReactNode;
  title: ReactNode;
  subtitle?: ReactNode;
  /**
   * Stands outside the title button's stretched area, so controls in it can still be pressed.
   */
  rightSlot?: ReactNode;
  /** What a press on the header does, where the usual words say too little. */
  toggleHint?: string | undefined;
  /** Sets the section apart from those around it. */
  accent?: "purple" | undefined;
  /**
   * Read for the first render alone, and without effect while the caller holds the state.
   */
  defaultExpanded?: boolean | undefined;
  /** Shown while the section is collapsed. */
  collapsedSummary?: ReactNode;
  /** When given, the caller holds the state. */
  expanded?: boolean | undefined;
  /**
   * Called on a press whoever holds the state, with the state asked for.
   */
  onExpandedChange?: ((expanded: boolean) => void) | undefined;
  children?: ReactNode;
}

export function CollapsibleSection({
  sectionRef,
  emoji,
  title,
  subtitle,
  rightSlot,
  toggleHint,
  accent,
  defaultExpanded = true,
  collapsedSummary,
  expanded,
  onExpandedChange,
  children,
}: CollapsibleSectionProps) {
  const { t } = useTranslation();
  const [ownExpanded, setOwnExpanded] = useState(defaultExpanded);
  // `??` keeps a given `false`, so a caller can hold the section closed.
  const isExpanded = expanded ?? ownExpanded;
  const toggle = () => {
    // Own state is left alone when the caller holds it: the section then moves only if the caller
    // answers `onExpandedChange` with a new `expanded`.
    if (expanded === undefined) setOwnExpanded(!isExpanded);
    onExpandedChange?.(!isExpanded);
  };
  const Chevron = isExpanded ? ChevronUp : ChevronDown;
  // A given `toggleHint` becomes the tooltip of both buttons; the chevron button's label keeps the
  // usual words.
  const hint =
    toggleHint ?? t(isExpanded ? "collapsibleSection.collapse" : "collapsibleSection.expand");

  return (
    <section
      ref={sectionRef}
      className={mergeClassNames(
        "scroll-mt-24 rounded-xl border border-border bg-card",
        accent === "purple" && "border-purple/40",
      )}
    >
      <header className="flex items-center gap-2 py-2 pr-2 pl-4">
        <div className="relative flex min-h-10 min-w-0 flex-1 items-center gap-3">
          {emoji && (
            <span aria-hidden className="text-lg">
              {emoji}
            </span>
          )}
          <div className="min-w-0">
            <Heading className="text-lg font-semibold text-text">
              {/* The button's own area covers the whole title line. */}
              <button
                type="button"
                aria-expanded={isExpanded}
                title={hint}
                onClick={toggle}
                className="text-left after:absolute after:inset-0 after:rounded-lg"
              >
                {title}
              </button>
            </Heading>
            {subtitle && <p className="text-sm text-muted">{subtitle}</p>}
            {!isExpanded && collapsedSummary && (
              <div className="text-sm text-muted">{collapsedSummary}</div>
            )}
          </div>
        </div>
        {rightSlot}
        <IconButton
          label={t(
            isExpanded ? "collapsibleSection.collapseSection" : "collapsibleSection.expandSection",
          )}
          title={hint}
          aria-expanded={isExpanded}
          onClick={toggle}
        >
          <Chevron aria-hidden size={20} />
        </IconButton>
      </header>
      {isExpanded && (
        <div className="border-t border-border p-4">
          <UnderHeading>{children}</UnderHeading>
        </div>
      )}
    </section>
  );
}
