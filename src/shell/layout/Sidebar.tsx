/*
 * Lays out the navigation column of wide screens; below the `md` breakpoint and in print it is
 * hidden. The links follow `NAV_ITEMS` in its order, and the router tells each of them whether it
 * is active, which picks its colours. The automatic top margin pushes the provider badge, the
 * version and the about link to the bottom. The column keeps no state of its own.
 */
import { useTranslation } from "react-i18next";
import { Link, NavLink } from "react-router";
import { mergeClassNames } from "../../core/format/classNames";
import { ActiveProviderBadge } from "../../features/ai/ActiveProviderBadge";
import { HouseholdSelector } from "../../features/household/HouseholdSelector";
import { BrandLogo } from "../../ui/BrandLogo";
import { DemoModeBanner } from "./DemoModeBanner";
import { NAV_ITEMS } from "./navItems";
import { VersionChip } from "./VersionChip";

export function Sidebar() {
  // The items carry translation keys and not words, so the labels are looked up at each render and
  // follow a change of language.
  const { t } = useTranslation();
  return (
    <aside className="hidden w-60 shrink-0 flex-col gap-4 overflow-y-auto border-r border-border bg-card/40 p-4 md:flex print:hidden">
      <BrandLogo size="sm" withWordmark className="px-2" />
      <HouseholdSelector />
      <DemoModeBanner variant="sidebar" />
      <nav className="space-y-1">
        {NAV_ITEMS.map(({ to, icon: Icon, labelKey }) => (
          <NavLink
            key={to}
            to={to}
            className={({ isActive }) =>
              mergeClassNames(
                "flex min-h-10 items-center gap-3 rounded-lg border border-transparent px-3 font-medium transition-colors",
                isActive
                  ? "border-brand/40 bg-brand-tint text-brand"
                  : "text-muted hover:bg-raised hover:text-text",
              )
            }
          >
            <Icon aria-hidden size={18} />
            {t(labelKey)}
          </NavLink>
        ))}
      </nav>
      <div className="mt-auto space-y-1">
        <ActiveProviderBadge variant="full" />
        <div className="flex items-center justify-between text-sm">
          <VersionChip />
          <Link
            to="/parametres?tab=about"
            title={t("sidebar.aboutKvn")}
            className="inline-flex min-h-10 items-center px-2 text-muted hover:text-text"
          >
            KVN
          </Link>
        </div>
      </div>
    </aside>
  );
}
