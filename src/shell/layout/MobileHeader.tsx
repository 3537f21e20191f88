/*
 * Draws the top bar of narrow screens: logo, household selector, demonstration chip, news, quote
 * freshness and settings. Most of its logic settles what gives way when these don't fit side by
 * side. Household, news and demonstration each take room when present, and the logo yields first.
 * From the md breakpoint up, and in print, it is hidden.
 */
import { Settings } from "lucide-react";
import { useTranslation } from "react-i18next";
import { NavLink } from "react-router";
import { useStore } from "zustand";
import { mergeClassNames } from "../../core/format/classNames";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { useHasUnseenChanges } from "../../core/settings/whatsNew";
import { ActiveProviderBadge } from "../../features/ai/ActiveProviderBadge";
import { HouseholdSelector, useHousehold } from "../../features/household/HouseholdSelector";
import { hasHouseholdContent } from "../../features/household/household";
import { BrandLogo } from "../../ui/BrandLogo";
import { DemoModeBanner } from "./DemoModeBanner";
import { QuoteFreshnessDot } from "./QuoteFreshnessDot";
import { NewsPill } from "./VersionChip";

export function MobileHeader() {
  const { t } = useTranslation();
  // Without household content there is nothing to select, and the brand's name may take the place.
  const isHouseholdShown = hasHouseholdContent(useHousehold());
  const hasNews = useHasUnseenChanges();
  const isDemoMode = useStore(portfolioStore, (state) => state.isDemoMode);
  // News and demonstration together take so much room that the logo goes entirely on screens under
  // 384px. With one of them it stays, without shrinking.
  const isCrowded = hasNews && isDemoMode;
  // The wordmark needs three things: no selector, no news, and a screen of at least 384px. The
  // padding at the top keeps the bar's content clear of a notch or status bar.
  return (
    <header className="sticky top-0 z-30 flex items-center gap-1.5 border-b border-border bg-background px-2 pt-[env(safe-area-inset-top)] md:hidden print:hidden">
      <div className="flex min-h-14 min-w-0 flex-1 items-center gap-1.5">
        <BrandLogo
          size="xs"
          withWordmark={!isHouseholdShown && !hasNews}
          className={isCrowded ? "max-[384px]:hidden" : "shrink-0"}
          wordmarkClassName="max-[384px]:hidden"
        />
        {isHouseholdShown && <HouseholdSelector variant="mobile" />}
      </div>
      <DemoModeBanner variant="mobile" />
      <NewsPill>
        <ActiveProviderBadge variant="compact" />
      </NewsPill>
      <Separator />
      <QuoteFreshnessDot />
      <Separator />
      <NavLink
        to="/parametres"
        aria-label={t("mobileHeader.settings")}
        title={t("mobileHeader.settings")}
        className={({ isActive }) =>
          mergeClassNames(
            "flex size-11 shrink-0 items-center justify-center rounded-lg",
            isActive ? "bg-brand-tint text-brand" : "text-muted",
          )
        }
      >
        <Settings aria-hidden size={20} />
      </NavLink>
    </header>
  );
}

/** The narrowest phones need its place for the name of the view. */
function Separator() {
  // Pure decoration, hence hidden from screen readers.
  return <span aria-hidden className="h-5 w-px shrink-0 bg-border max-[384px]:hidden" />;
}
