/*
 * Derives the provider, key and model in use from the portfolio store's settings. Components read
 * them through hooks that follow the store, while requests and messages read the store directly at
 * the moment they need it. Both ways go through the same derivation, so they agree on defaults.
 */
import { useStore } from "zustand";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import type { Settings } from "../../core/settings/records";
import { i18n } from "../../i18n/i18n";
import { findProvider, isLocalProvider, shortLabel } from "./providers";

const DEFAULT_PROVIDER = "gemini";

export function getAiProvider({ aiProvider }: Pick<Settings, "aiProvider">): string {
  return aiProvider || DEFAULT_PROVIDER;
}

type KeySettings = Pick<Settings, "apiKeys" | "apiKeyAnthropic">;

/** Empty when the user has given none; a local server needs none and gets "local". */
export function getApiKey({ apiKeys, apiKeyAnthropic }: KeySettings, providerId: string): string {
  // An entry in apiKeys wins; the separate apiKeyAnthropic is consulted for "anthropic" alone. An
  // empty string counts as no key and moves on to the next choice.
  const ownKey = apiKeys?.[providerId] || (providerId === "anthropic" && apiKeyAnthropic);
  return ownKey || (isLocalProvider(providerId) ? "local" : "");
}

export function modelForProvider(
  { modeleClaude, apiModels }: Pick<Settings, "modeleClaude" | "apiModels">,
  providerId: string,
): string | undefined {
  // For "anthropic" the apiModels entry is ignored. An empty choice becomes undefined, which
  // leaves the default to whoever uses it.
  return (providerId === "anthropic" ? modeleClaude : apiModels?.[providerId]) || undefined;
}

export interface AiConfig {
  provider: string;
  apiKey: string;
  model: string | undefined;
}

function configOf(settings: Settings): AiConfig {
  // Resolved first, because the key and the model are looked up under this id, the default
  // provider included.
  const provider = getAiProvider(settings);
  return {
    provider,
    apiKey: getApiKey(settings, provider),
    model: modelForProvider(settings, provider),
  };
}

export function useAiConfig(): AiConfig {
  // The selector returns the stored settings and the new object is built outside it. A selector
  // that built one each time would look changed at each read and could make the component render
  // endlessly.
  return configOf(useStore(portfolioStore, (state) => state.settings));
}

/** Read anew for every request: a provider switched meanwhile counts for the next one. */
export function getAiRequestConfig(): AiConfig & { ollamaUrl: string; langue: string } {
  const { settings } = portfolioStore.getState();
  return { ...configOf(settings), ollamaUrl: settings.ollamaUrl ?? "", langue: settings.langue };
}

function activeLabel(): string {
  const { provider } = getAiRequestConfig();
  // A provider that isn't in the list is shown by its id.
  return findProvider(provider)?.label ?? provider;
}

export function missingKeyMessage(): string {
  return i18n.t("aiAuth.missingKeyMessage", { label: activeLabel() });
}

export function missingKeyTooltip(): string {
  return i18n.t("aiAuth.missingKeyTooltip", { label: activeLabel() });
}

function useActiveProvider() {
  // Selects a plain string, so other settings can change without rendering the component again.
  return findProvider(useStore(portfolioStore, (state) => getAiProvider(state.settings)));
}

export function useProviderSupportsVision(): boolean {
  // An unknown provider is taken to support pictures.
  return useActiveProvider()?.supportsVision ?? true;
}

export function useProviderLabel(): string {
  return useActiveProvider()?.label ?? "IA";
}

export function useProviderShortLabel(): string {
  return shortLabel(useProviderLabel());
}

/** Keys are pasted with spaces, line breaks and invisible characters around them. */
export function cleanApiKey(value: unknown): string {
  if (typeof value !== "string") return "";
  // Removes these characters inside the key too, so "ab c" becomes "abc". The zero-width space is
  // named because \s doesn't cover it, and \p{Cc} needs the u flag.
  return value.replace(/[\s\p{Cc}\u200b]/gu, "");
}
