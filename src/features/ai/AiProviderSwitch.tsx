/*
 * Offers a way on when an analysis failed because its provider is unavailable. The error text
 * decides whether anything is rendered, then pickFallbackProvider looks for a replacement using
 * the current settings. If there is one, a button stores it as aiProvider; otherwise a button
 * leads to the key settings. Switching doesn't run the analysis again.
 */
import { useTranslation } from "react-i18next";
import { useNavigate } from "react-router";
import { useStore } from "zustand";
import { mergeClassNames } from "../../core/format/classNames";
import { keepSettings } from "../../core/portfolio/keepSettings";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { Button } from "../../ui/Button";
import { useAiConfig } from "./config";
import { isProviderUnavailableError, pickFallbackProvider } from "./fallback";
import { findProvider, shortLabel } from "./providers";

const TEXTS = "aiProviderSwitch";

interface AiProviderSwitchProps {
  /** The error of the last analysis. */
  error: string | null | undefined;
  className?: string;
}

/** Under an error of the provider: the way to another one. */
export function AiProviderSwitch({ error, className }: AiProviderSwitchProps) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const { provider } = useAiConfig();
  const settings = useStore(portfolioStore, (state) => state.settings);
  // Other errors render nothing, since changing the provider is offered only for unavailability.
  // The return stands after the hooks, which React needs called on each render.
  if (!error || !isProviderUnavailableError(error)) return null;
  // Falls back to the id, so a provider missing from the list still has a name to show.
  const labelOf = (id: string) => findProvider(id)?.label ?? id;
  const fallback = pickFallbackProvider(provider, settings);
  return (
    <div className={mergeClassNames("flex flex-wrap items-center gap-3 text-sm", className)}>
      {fallback ? (
        <>
          <span>{t(`${TEXTS}.unavailableLine`, { provider: shortLabel(labelOf(provider)) })}</span>
          <Button
            size="sm"
            title={t(`${TEXTS}.switchTitle`, { provider: labelOf(fallback) })}
            onClick={() => keepSettings({ aiProvider: fallback })}
          >
            {t(`${TEXTS}.switchBtn`, { provider: shortLabel(labelOf(fallback)) })}
          </Button>
        </>
      ) : (
        <>
          <span>{t(`${TEXTS}.noFallback`)}</span>
          <Button size="sm" onClick={() => navigate("/parametres?tab=api")}>
            {t(`${TEXTS}.configureBtn`)}
          </Button>
        </>
      )}
    </div>
  );
}
