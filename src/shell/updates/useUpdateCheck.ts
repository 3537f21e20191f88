import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { normalizeLanguage } from "../../i18n/language";
import { APP_VERSION } from "../../platform/product";
import { isIos } from "../../platform/shells";
import { isCheckDue, readUpdateCheckState, writeUpdateCheckState } from "./checkState";
import { fetchReleaseManifest, type OfferedRelease, selectOfferedRelease } from "./releases";

/** Looks for a newer release once a day, unless the user doesn't want it. */
export function useUpdateCheck() {
  const isSettled = useStore(portfolioStore, (state) => state._settingsLoaded);
  const optOut = useStore(portfolioStore, (state) => state.settings.updateCheckOptOut === true);
  // The translator follows a moment later: the first answer would bring the French link.
  const language = useStore(portfolioStore, (state) => normalizeLanguage(state.settings.langue));
  const [update, setUpdate] = useState<OfferedRelease | null>(null);

  useEffect(() => {
    if (optOut) setUpdate(null);
    // Before the settings are known nobody can tell whether the user agreed to the request.
    if (!isSettled || optOut || isIos()) return;
    if (!isCheckDue(readUpdateCheckState().lastCheckAt, Date.now())) return;
    let isCurrent = true;
    fetchReleaseManifest(language).then((release) => {
      writeUpdateCheckState({ lastCheckAt: Date.now() });
      if (!isCurrent) return;
      const { dismissedVersion } = readUpdateCheckState();
      const offered = selectOfferedRelease(release, APP_VERSION, dismissedVersion, optOut);
      if (offered) setUpdate(offered);
    });
    return () => {
      isCurrent = false;
    };
  }, [isSettled, optOut, language]);

  const dismiss = () => {
    if (update) writeUpdateCheckState({ dismissedVersion: update.version });
    setUpdate(null);
  };
  return { update, dismiss };
}
