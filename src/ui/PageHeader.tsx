/*
 * Lays out the top of a screen, with the title block on one side and the actions on the other,
 * wrapping when room is short. The title is the h1 that Heading counts on when it starts at h2.
 * Actions are left out in print.
 */
import type { ReactNode } from "react";
import { mergeClassNames } from "../core/format/classNames";

interface PageHeaderProps {
  title: ReactNode;
  subtitle?: ReactNode;
  /** A link back, above the title. */
  back?: ReactNode;
  /** The screen's one primary action, and what goes with it. */
  actions?: ReactNode;
  className?: string | undefined;
}

export function PageHeader({ title, subtitle, back, actions, className }: PageHeaderProps) {
  return (
    <header
      className={mergeClassNames(
        "flex flex-wrap items-end justify-between gap-x-6 gap-y-3",
        className,
      )}
    >
      <div className="min-w-0">
        {back}
        <h1 className="text-xl font-semibold text-text">{title}</h1>
        {subtitle && <p className="mt-1 text-base text-muted">{subtitle}</p>}
      </div>
      {actions && <div className="flex flex-wrap items-center gap-2 print:hidden">{actions}</div>}
    </header>
  );
}
