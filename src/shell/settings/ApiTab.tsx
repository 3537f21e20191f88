/*
 * Lets the user pick the AI provider and edit the key, model or address of each. A click on a card
 * either switches at once or opens the one shared dialog, which editedId directs to a provider.
 * Saving and clearing go through keepSettings, which waits for the stored settings, changes them
 * and throws if they can't be kept. The dialog is closed only after that, so a failure leaves it
 * open.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { getAiProvider, modelForProvider } from "../../ai/config";
import { AI_PROVIDERS, type AiProvider, findProvider } from "../../ai/providers";
import { AiUsagePanel } from "../../ai/settings/AiUsagePanel";
import { ApiKeySetupDialog, type ProviderSetup } from "../../ai/settings/ApiKeySetupDialog";
import { ProviderCard } from "../../ai/settings/ProviderCard";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import type { Settings } from "../../core/settings/records";
import { Card, CardContent, CardHeader, CardTitle } from "../ui/Card";
import { RichText } from "../ui/RichText";
import { showToast } from "../ui/Toast";

const TEXTS = "parametres.api";

/** As stored, an emptied entry included: it wins over the key of the older form. */
function storedKey({ apiKeys, apiKeyAnthropic }: Settings, providerId: string): string {
  // Only a missing entry falls through "??": an empty text in apiKeys stops there, even if
  // apiKeyAnthropic still holds a key.
  return apiKeys[providerId] ?? (providerId === "anthropic" ? apiKeyAnthropic : undefined) ?? "";
}

/**
 * Raises the store's own message: the dialog shows it and keeps what was typed. The change
 * is made to the settings as stored, or it would drop the keys that a running load brings.
 */
async function keepSettings(change: (stored: Settings) => Partial<Settings>): Promise<void> {
  // The settings are read from the store after this wait, not before. Taken earlier, they could be
  // the defaults, without the keys that are still loading.
  await portfolioStore.getState().init();
  const { updateSettings, settings } = portfolioStore.getState();
  await updateSettings(change(settings));
  // Read anew, because the state taken above is a snapshot and shows nothing of what the update
  // did.
  const { _settingsLoaded, error } = portfolioStore.getState();
  if (!_settingsLoaded) throw new Error(error ?? "");
}

/** The AI provider of every analysis, with each provider's own key and model. */
export function ApiTab() {
  const { t } = useTranslation();
  const settings = useStore(portfolioStore, (state) => state.settings);
  const active = getAiProvider(settings);
  const [editedId, setEditedId] = useState<string | null>(null);

  const choose = ({ id, pricing }: AiProvider) => {
    // A local provider opens the dialog at every click, key or not. Its card therefore gets no
    // separate edit button below.
    if (!storedKey(settings, id) || pricing === "local-free") setEditedId(id);
    else void portfolioStore.getState().updateSettings({ aiProvider: id });
  };

  const save = async ({ apiKey, model, ollamaUrl }: ProviderSetup) => {
    const info = findProvider(editedId);
    if (!info) return;
    const isAnthropic = info.id === "anthropic";
    // The maps are rebuilt from the stored ones, so the entries of other providers stay. For
    // Anthropic the older fields are written as well and keep in step with the maps. An empty
    // model leaves the stored one as it is, whereas an empty ollamaUrl is saved, as only undefined
    // means unchanged.
    await keepSettings((stored) => ({
      aiProvider: info.id,
      apiKeys: { ...stored.apiKeys, [info.id]: apiKey },
      ...(model && { apiModels: { ...stored.apiModels, [info.id]: model } }),
      ...(isAnthropic && { apiKeyAnthropic: apiKey }),
      ...(isAnthropic && model && { modeleClaude: model }),
      ...(ollamaUrl !== undefined && { ollamaUrl }),
    }));
    // Without a key, as a local provider may be saved, the message speaks of activating and not of
    // a saved key.
    const key = apiKey ? "providerKeySaved" : "providerActivated";
    showToast({ title: t(`${TEXTS}.${key}`, { provider: info.label }) });
    setEditedId(null);
  };

  const clear = async () => {
    if (!editedId) return;
    // The entry is emptied and not removed, so that storedKey finds it and doesn't go on to the
    // older field. The chosen provider stays chosen, even without its key.
    await keepSettings((stored) => ({
      apiKeys: { ...stored.apiKeys, [editedId]: "" },
      ...(editedId === "anthropic" && { apiKeyAnthropic: "" }),
    }));
    showToast({ title: t(`${TEXTS}.keyCleared`) });
    setEditedId(null);
  };

  return (
    <div className="space-y-6">
      <Card>
        <CardHeader>
          <CardTitle>{t(`${TEXTS}.providerTitle`)}</CardTitle>
        </CardHeader>
        <CardContent className="space-y-4">
          <p className="text-muted">{t(`${TEXTS}.providerIntro`)}</p>
          <ul className="grid gap-3 md:grid-cols-2 xl:grid-cols-3">
            {AI_PROVIDERS.map((info) => (
              <ProviderCard
                key={info.id}
                info={info}
                selected={info.id === active}
                hasKey={storedKey(settings, info.id) !== ""}
                onClick={() => choose(info)}
                onEdit={info.pricing === "local-free" ? undefined : () => setEditedId(info.id)}
              />
            ))}
          </ul>
          <p className="text-sm text-muted">
            <RichText i18nKey={`${TEXTS}.providerNote`} />
          </p>
        </CardContent>
      </Card>
      {active === "anthropic" && <AiUsagePanel />}
      <ApiKeySetupDialog
        open={editedId !== null}
        onClose={() => setEditedId(null)}
        provider={editedId}
        currentKey={editedId ? storedKey(settings, editedId) : ""}
        currentModel={(editedId && modelForProvider(settings, editedId)) || ""}
        currentOllamaUrl={settings.ollamaUrl ?? ""}
        onSave={save}
        onClear={clear}
      />
    </div>
  );
}
