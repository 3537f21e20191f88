/*
 * Lists the main destinations once, each with its route, icon and translation key, in the order in
 * which they are shown. The settings must stay sixth: the bottom bar takes the first five, and
 * whatever comes after them is missing there.
 */
import {
  ChartCandlestick,
  Landmark,
  LayoutDashboard,
  type LucideIcon,
  ScanSearch,
  Settings,
  TrendingUp,
} from "lucide-react";

interface NavItem {
  to: string;
  icon: LucideIcon;
  labelKey: string;
}

export const NAV_ITEMS: readonly NavItem[] = [
  { to: "/synthese", icon: LayoutDashboard, labelKey: "nav.synthese" },
  { to: "/comptes", icon: Landmark, labelKey: "nav.comptes" },
  { to: "/decisions", icon: ScanSearch, labelKey: "nav.decisions" },
  { to: "/marches", icon: ChartCandlestick, labelKey: "nav.marches" },
  { to: "/projection", icon: TrendingUp, labelKey: "nav.projection" },
  { to: "/parametres", icon: Settings, labelKey: "nav.parametres" },
];

/** On a phone the settings have their place in the header. */
export const BOTTOM_NAV_ITEMS = NAV_ITEMS.slice(0, 5);
