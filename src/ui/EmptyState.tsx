/*
 * Fills the place of content that isn't there yet with a centred, dashed box: the title always
 * stands, while the icon, the text and the buttons go together with their wrappers when they
 * aren't given.
 */
import type { ReactNode } from "react";
import { mergeClassNames } from "../core/format/classNames";

interface EmptyStateProps {
  icon?: ReactNode;
  title: ReactNode;
  /** What will be here. */
  children?: ReactNode;
  /** The first step, as a button. */
  action?: ReactNode;
  className?: string | undefined;
}

/**
 * The icon is hidden from screen readers, so the title has to make sense without it.
 */
export function EmptyState({ icon, title, children, action, className }: EmptyStateProps) {
  return (
    <div
      className={mergeClassNames(
        "flex flex-col items-center gap-2 rounded-xl border border-dashed border-border px-6 py-10 text-center",
        className,
      )}
    >
      {icon && (
        <div aria-hidden className="mb-1 text-muted">
          {icon}
        </div>
      )}
      <p className="text-lg font-semibold text-text">{title}</p>
      {children && <div className="max-w-prose text-base text-muted">{children}</div>}
      {action && <div className="mt-3 flex flex-wrap justify-center gap-2">{action}</div>}
    </div>
  );
}
