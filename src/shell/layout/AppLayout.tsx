/*
 * Lays out the frame that stays in place while pages change: navigation, notices above the page,
 * and dialogs over it. The router draws the open page in the outlet, inside the one area that
 * scrolls. Hooks for scrolling, dialog history, double clicks and updates run here once for all
 * pages.
 */
import { Suspense, useRef } from "react";
import { Outlet } from "react-router";
import { useDialogHistory } from "../../ui/dialogs/dialogHistory";
import { Spinner } from "../../ui/Spinner";
import { InstallPrompt } from "../pwa/InstallPrompt";
import { UpdateBanner } from "../updates/UpdateBanner";
import { useUpdateCheck } from "../updates/useUpdateCheck";
import { BottomNav } from "./BottomNav";
import { BuiltInRatesNotice } from "./BuiltInRatesNotice";
import { DamageNotice } from "./DamageNotice";
import { FeatureDialogs } from "./FeatureDialogs";
import { MobileHeader } from "./MobileHeader";
import { Sidebar } from "./Sidebar";
import { useDoubleClickGuard } from "./useDoubleClickGuard";
import { useScrollMemory } from "./useScrollMemory";

export function AppLayout() {
  // The main element scrolls, not the window, so the scroll memory needs this very element.
  const main = useRef<HTMLElement>(null);
  useScrollMemory(main);
  useDialogHistory();
  useDoubleClickGuard();
  const { update, dismiss } = useUpdateCheck();

  return (
    <div className="flex h-full print:block">
      <Sidebar />
      <div className="flex min-w-0 flex-1 flex-col print:block">
        <MobileHeader />
        {update && <UpdateBanner {...update} onDismiss={dismiss} />}
        <main ref={main} className="relative min-h-0 flex-1 overflow-y-auto print:overflow-visible">
          <div className="mx-auto max-w-[1280px] p-4 md:p-6">
            <DamageNotice />
            <BuiltInRatesNotice />
            <Suspense fallback={<PageLoading />}>
              <Outlet />
            </Suspense>
          </div>
        </main>
        <InstallPrompt />
        <BottomNav />
      </div>
      <FeatureDialogs />
    </div>
  );
}

/**
 * Stands in for a page that suspends. The boundary lies inside the main area, so navigation and
 * notices stay visible meanwhile.
 */
function PageLoading() {
  return (
    <div className="flex h-[60vh] items-center justify-center">
      <Spinner size="lg" />
    </div>
  );
}
