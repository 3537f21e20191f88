/*
 * Picks an icon for each kind of asset or debt. The icons are hidden from assistive technology, so
 * the caller has to name the kind in text.
 */
import {
  Banknote,
  Car,
  CreditCard,
  GraduationCap,
  House,
  Landmark,
  type LucideIcon,
  Package,
  PiggyBank,
} from "lucide-react";
import type { LiabilityType, WealthCategory } from "../core/wealth/records";

/**
 * `Record` makes the compiler ask for an icon when a category is added.
 */
const CATEGORY_ICONS: Record<WealthCategory, LucideIcon> = {
  checking: CreditCard,
  savings: PiggyBank,
  real_estate: House,
  other: Package,
};

const LIABILITY_ICONS: Record<LiabilityType, LucideIcon> = {
  mortgage: Landmark,
  consumer: Banknote,
  auto: Car,
  student: GraduationCap,
  other: Banknote,
};

export function WealthCategoryIcon({
  category,
  size = 16,
}: {
  category: WealthCategory;
  size?: number;
}) {
  // The fallback serves a category that got past the types at run time.
  const Icon = CATEGORY_ICONS[category] ?? Package;
  return <Icon aria-hidden size={size} className="shrink-0" />;
}

export function LiabilityTypeIcon({ type, size = 16 }: { type: LiabilityType; size?: number }) {
  const Icon = LIABILITY_ICONS[type] ?? Banknote;
  return <Icon aria-hidden size={size} className="shrink-0" />;
}
