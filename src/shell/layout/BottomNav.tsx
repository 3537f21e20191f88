/*
 * Draws the bottom bar of links on narrow screens, coloring the one whose route is open; it is
 * hidden from the md breakpoint up and in print.
 */
import { useTranslation } from "react-i18next";
import { NavLink } from "react-router";
import { mergeClassNames } from "../../core/format/classNames";
import { BOTTOM_NAV_ITEMS } from "./navItems";

export function BottomNav() {
  const { t } = useTranslation();
  // The columns share the width equally, and min-w-0 lets them get narrower than their label, so a
  // long translation is truncated.
  return (
    <nav className="flex shrink-0 border-t border-border bg-background pb-[env(safe-area-inset-bottom)] md:hidden print:hidden">
      {BOTTOM_NAV_ITEMS.map(({ to, icon: Icon, labelKey }) => (
        <NavLink
          key={to}
          to={to}
          className={({ isActive }) =>
            mergeClassNames(
              "flex min-h-14 min-w-0 flex-1 flex-col items-center justify-center gap-1 text-xs font-medium",
              isActive ? "text-brand" : "text-muted",
            )
          }
        >
          <Icon aria-hidden size={18} />
          <span className="max-w-full truncate px-0.5">{t(labelKey)}</span>
        </NavLink>
      ))}
    </nav>
  );
}
