/*
 * Shows a verdict's rationale and a table of its criteria inside a collapsible section. The texts
 * arrive with decimal points, and their figures are rewritten for the reader's language just
 * before display.
 */
import type { ReactNode, Ref } from "react";
import { mergeClassNames } from "../core/format/classNames";
import { withOwnDecimalMark } from "../core/format/parseAmount";
import { CollapsibleSection } from "./CollapsibleSection";

interface BreakdownRow {
  /** Unique within one breakdown. */
  label: string;
  /**
   * Shown as text, with its figures rewritten.
   */
  detail: string;
  /** Absent when the criterion could not be graded. */
  note?: number | null | undefined;
  rawValue?: unknown | undefined;
}

interface BreakdownSectionProps {
  emoji?: ReactNode;
  title: ReactNode;
  rationale: string;
  breakdown: readonly BreakdownRow[];
  sectionRef?: Ref<HTMLElement> | undefined;
  hint?: ReactNode;
  defaultExpanded?: boolean | undefined;
}

/** How a verdict came about, criterion by criterion. */
export function BreakdownSection({
  rationale,
  breakdown,
  hint,
  ...section
}: BreakdownSectionProps) {
  // Title, emoji and the other remaining props go straight to the section. A row is muted when its
  // note is null or undefined; a note of 0 is still a grade and keeps the normal colour.
  return (
    <CollapsibleSection {...section}>
      <p className="text-sm text-muted">{ownFigures(rationale)}</p>
      <table className="mt-3 w-full text-sm">
        <tbody>
          {breakdown.map((row) => (
            <tr
              key={row.label}
              className={mergeClassNames(
                "border-t border-border first:border-t-0",
                (row.note ?? null) === null ? "text-muted" : "text-text",
              )}
            >
              <th scope="row" className="py-2 pr-4 text-left font-normal">
                {row.label}
              </th>
              <td className="py-2 text-right">{ownFigures(row.detail)}</td>
            </tr>
          ))}
        </tbody>
      </table>
      {hint && <p className="mt-3 text-xs text-muted italic">{hint}</p>}
    </CollapsibleSection>
  );
}

/** The verdicts write "9.3 %" in every language. */
function ownFigures(text: string): string {
  // In "9.3 %" the 9.3 gets the reader's decimal mark, and the space becomes a no-break one, so
  // that a line never ends between number and sign. Whole numbers keep their digits.
  return text
    .replace(/\d+\.\d+/g, (digits) => withOwnDecimalMark(digits))
    .replaceAll(" %", "\u00a0%");
}
