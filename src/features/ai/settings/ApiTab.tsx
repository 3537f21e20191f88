/*
 * Lets the user pick the AI provider and edit its key, model and server address. A click on a card
 * either switches provider at once or sets editedId, and that single piece of state opens the
 * dialog, tells it which provider it is for and selects the current values it shows. Saving and
 * clearing both go through keepSetup, which throws when the settings could not be kept. The
 * success message and the closing of the dialog come after that call, so a failure skips them and
 * leaves the dialog open.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { recordError } from "../../../core/errors/errorJournal";
import { keepSettings } from "../../../core/portfolio/keepSettings";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import type { Settings } from "../../../core/settings/records";
import { Card, CardContent, CardHeader, CardTitle } from "../../../ui/Card";
import { Notice } from "../../../ui/Notice";
import { RichText } from "../../../ui/RichText";
import { usePassingMessage } from "../../../ui/usePassingMessage";
import { getAiProvider, modelForProvider } from "../config";
import { AI_PROVIDERS, type AiProvider, findProvider } from "../providers";
import { AiUsagePanel } from "./AiUsagePanel";
import { ApiKeySetupDialog, type ProviderSetup } from "./ApiKeySetupDialog";
import { ProviderCard } from "./ProviderCard";

const TEXTS = "parametres.api";

/** As stored, an emptied entry included: it wins over the key of the older form. */
function storedKey({ apiKeys, apiKeyAnthropic }: Settings, providerId: string): string {
  // An empty string counts as a value for `??`: with "" under apiKeys.anthropic and "abc" in
  // apiKeyAnthropic the result is "". With `||` the older key would come back after the user had
  // cleared it.
  return apiKeys[providerId] ?? (providerId === "anthropic" ? apiKeyAnthropic : undefined) ?? "";
}

/** Raises the reason why they couldn't be kept: the dialog shows it, with what was typed. */
async function keepSetup(change: (stored: Settings) => Partial<Settings>): Promise<void> {
  try {
    await portfolioStore.getState().updateSettings(change);
  } catch (failure) {
    recordError(failure, { contexte: "enregistrement d'une clé API" });
    throw failure;
  }
  // The update can end without throwing while the settings are still not loaded. The state is
  // therefore read again after the await, and that case becomes an error too, so callers have one
  // way to learn of a failure.
  const { _settingsLoaded, error } = portfolioStore.getState();
  if (!_settingsLoaded) throw new Error(error ?? "");
}

/** The AI provider of every analysis, with each provider's own key and model. */
export function ApiTab() {
  const { t } = useTranslation();
  const settings = useStore(portfolioStore, (state) => state.settings);
  const active = getAiProvider(settings);
  const [editedId, setEditedId] = useState<string | null>(null);
  const [status, showStatus] = usePassingMessage(3000);

  const choose = ({ id, pricing }: AiProvider) => {
    // A local-free provider opens the dialog even when it has an entry, because its card gets no
    // edit button: this click is the way to its model and address.
    if (!storedKey(settings, id) || pricing === "local-free") setEditedId(id);
    else void keepSettings({ aiProvider: id });
  };

  const save = async ({ apiKey, model, ollamaUrl }: ProviderSetup) => {
    const info = findProvider(editedId);
    if (!info) return;
    const isAnthropic = info.id === "anthropic";
    // The maps are spread from the settings handed to the callback, not from the rendered ones, so
    // the other providers' entries survive. An empty model leaves the stored one alone, whereas an
    // empty ollamaUrl is written, since undefined alone means "not given".
    await keepSetup((stored) => ({
      aiProvider: info.id,
      apiKeys: { ...stored.apiKeys, [info.id]: apiKey },
      ...(model && { apiModels: { ...stored.apiModels, [info.id]: model } }),
      ...(isAnthropic && { apiKeyAnthropic: apiKey }),
      ...(isAnthropic && model && { modeleClaude: model }),
      ...(ollamaUrl !== undefined && { ollamaUrl }),
    }));
    const key = apiKey ? "providerKeySaved" : "providerActivated";
    showStatus(t(`${TEXTS}.${key}`, { provider: info.label }));
    setEditedId(null);
  };

  const clear = async () => {
    if (!editedId) return;
    // The entry is emptied rather than deleted, because a missing one would let storedKey fall
    // back to the older field. The chosen provider and its model stay as they are.
    await keepSetup((stored) => ({
      apiKeys: { ...stored.apiKeys, [editedId]: "" },
      ...(editedId === "anthropic" && { apiKeyAnthropic: "" }),
    }));
    showStatus(t(`${TEXTS}.keyCleared`));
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
          <ul className="grid gap-3 lg:grid-cols-3">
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
          {/* Sticks to the edge of the page while the cards fill it. */}
          <div role="status" className="sticky bottom-4">
            {status && (
              <Notice tone="success" withoutIcon>
                {status}
              </Notice>
            )}
          </div>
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
