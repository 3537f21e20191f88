/*
 * Gives the tax cards their common layout: a titled section, a status line with an icon, and a row
 * of label and amount. The parts hold no state and format nothing, so callers pass texts that are
 * already translated and amounts that are already formatted.
 */
import { CalendarClock, CircleCheck, Hourglass } from "lucide-react";
import type { ReactNode } from "react";
import type { HoldingPeriodStatus } from "../../../core/tax/holdingPeriods";

interface TaxCardProps {
  title: string;
  note: string;
  children: ReactNode;
}

/** The frame of the envelopes' tax figures, inside the account's tax section. */
export function TaxCard({ title, note, children }: TaxCardProps) {
  return (
    <section className="space-y-4">
      <header className="flex flex-wrap items-baseline justify-between gap-x-4 gap-y-1">
        <h3 className="text-base font-semibold">{title}</h3>
        <p className="text-xs text-muted">{note}</p>
      </header>
      {children}
    </section>
  );
}

/**
 * Needs an entry for each value of HoldingPeriodStatus["status"], since HoldingClock looks its
 * status up here and destructures the result without a fallback.
 */
const STATUS_MARKS = {
  eligible: { Icon: CircleCheck, color: "text-gain" },
  imminent: { Icon: CalendarClock, color: "text-orange" },
  "en-cours": { Icon: Hourglass, color: "text-muted" },
} as const;

interface HoldingClockProps {
  status: HoldingPeriodStatus["status"];
  title: string;
  /**
   * May be more than text: PeaFiscalCard passes a whole form. It is therefore rendered in a div,
   * as a p can't contain a form.
   */
  body: ReactNode;
}

/** How far the envelope is from its tax anniversary. */
export function HoldingClock({ status, title, body }: HoldingClockProps) {
  const { Icon, color } = STATUS_MARKS[status];
  return (
    <div className="flex gap-3">
      <Icon aria-hidden size={18} className={`mt-px shrink-0 ${color}`} />
      <div>
        <p className={`font-medium ${status === "en-cours" ? "text-text" : color}`}>{title}</p>
        <div className="mt-0.5 text-sm text-muted">{body}</div>
      </div>
    </div>
  );
}

interface TaxRowProps {
  label: string;
  amount: string;
  isTotal?: boolean | undefined;
  className?: string | undefined;
}

/**
 * Renders dt and dd inside a div, which HTML allows only within a dl, so the caller has to supply
 * that list around the rows.
 */
export function TaxRow({ label, amount, isTotal = false, className }: TaxRowProps) {
  return (
    <div
      className={`flex items-baseline justify-between gap-4 py-1.5 ${isTotal ? "border-t border-border font-semibold" : ""} ${className ?? ""}`}
    >
      <dt>{label}</dt>
      <dd className="shrink-0 tabular-nums">{amount}</dd>
    </div>
  );
}
