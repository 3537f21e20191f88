/*
 * Sets up a local Ollama server: its address, its model and the steps to install it. The address
 * and model belong to the parent, while the list of installed models is read here whenever the
 * address changes. That one result feeds both the model select and the status line under it. When
 * the server is unreachable, nothing is read, and a notice with the start command takes the place
 * of the status.
 */
import { ExternalLink } from "lucide-react";
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { isRelayLocal } from "../../../platform/shells";
import { Field, TextInput } from "../../../ui/Field";
import { Notice } from "../../../ui/Notice";
import { RichText } from "../../../ui/RichText";
import { useLatestRun } from "../../../ui/useLatestRun";
import { listOllamaModels, type OllamaModelsResult } from "../client";
import { ollamaStartCommand } from "../ollamaDirect";
import type { AiProvider } from "../providers";
import { ModelSelect } from "./ModelSelect";

interface OllamaPanelProps {
  info: AiProvider;
  model: string;
  onModel: (model: string) => void;
  address: string;
  onAddress: (address: string) => void;
  /** No address yet, and a relay elsewhere that could not find the server by itself. */
  isUnreachable: boolean;
}

/**
 * Each name completes a translation key, such as "apiKeySetup.modelQwen", so an entry needs a
 * matching text.
 */
const COMPATIBLE_MODELS = ["Llama33", "Qwen", "Gemma", "Phi", "Mistral", "Vision"];

/** A model server on the user's own machine or network. */
export function OllamaPanel(props: OllamaPanelProps) {
  const { info, model, onModel, address, onAddress, isUnreachable } = props;
  const { t } = useTranslation();
  // Trimmed, so that spaces around the address neither reach the server call nor start a new
  // reading. Until a list is there, found is undefined and the select offers the catalogue's
  // models.
  const found = useInstalledModels(address.trim(), isUnreachable);
  const { apiKeyUrl } = info;
  // The address is required, and labelled so, unless the relay is local. The pull command in the
  // steps follows the chosen model and falls back to the provider's default while none is set.
  return (
    <>
      {isUnreachable && (
        <Notice tone="warning" withoutIcon title={t("apiKeySetup.ollamaRemoteTitle")}>
          <p>
            <RichText i18nKey="apiKeySetup.ollamaRemoteBody" />
          </p>
          <code className="mt-2 block overflow-x-auto rounded bg-background px-2 py-1 text-sm">
            {ollamaStartCommand()}
          </code>
        </Notice>
      )}
      <ModelSelect provider={info} model={model} onChange={onModel} installed={found?.modeles} />
      <p id="ollama-detection" role="status" className="text-sm text-muted">
        {!isUnreachable && <Detection found={found} />}
      </p>
      <Field
        id="ollama-url-input"
        label={
          isRelayLocal()
            ? t("apiKeySetup.ollamaUrlLabel")
            : `${t("apiKeySetup.ollamaUrlLabel")} ${t("apiKeySetup.required")}`
        }
        required={!isRelayLocal()}
        hint={<RichText i18nKey="apiKeySetup.ollamaUrlHint" />}
      >
        <TextInput
          autoComplete="off"
          spellCheck={false}
          inputMode="url"
          placeholder="http://192.168.1.50:11434"
          value={address}
          onChange={(event) => onAddress(event.target.value)}
        />
      </Field>
      <a
        href={apiKeyUrl}
        target="_blank"
        rel="noopener noreferrer"
        className="inline-flex min-h-10 items-center gap-2 font-medium text-brand hover:underline"
      >
        <ExternalLink aria-hidden size={16} />
        {t("apiKeySetup.downloadOllama")}
      </a>
      <details className="rounded-lg border border-border p-4">
        <summary className="cursor-pointer py-0.5 font-medium">
          {t("apiKeySetup.install3Steps")}
        </summary>
        <ol className="mt-3 list-inside list-decimal space-y-2 text-muted">
          <li>
            {t("apiKeySetup.installStep1Pre")}{" "}
            <a
              href={apiKeyUrl}
              target="_blank"
              rel="noopener noreferrer"
              className="text-brand underline"
            >
              {apiKeyUrl.replace("https://", "")}{" "}
              <ExternalLink aria-hidden size={12} className="inline" />
            </a>{" "}
            {t("apiKeySetup.installStep1Suf")}
          </li>
          <li>
            {t("apiKeySetup.installStep2")}{" "}
            <code className="rounded bg-background px-1.5 py-0.5 text-text">
              ollama pull {model || info.defaultModel}
            </code>
          </li>
          <li>
            <RichText i18nKey="apiKeySetup.installStep3" />
          </li>
        </ol>
        <p className="mt-4 font-medium">
          <RichText i18nKey="apiKeySetup.modelsCompatible" />
        </p>
        <ul className="mt-2 space-y-1 text-sm text-muted">
          {COMPATIBLE_MODELS.map((name) => (
            <li key={name}>
              <RichText i18nKey={`apiKeySetup.model${name}`} />
            </li>
          ))}
        </ul>
        <p className="mt-2 text-sm text-muted">
          <RichText i18nKey="apiKeySetup.modelsTipModest" />
        </p>
      </details>
    </>
  );
}

/** Nothing while they are being read. */
function useInstalledModels(
  address: string,
  isUnreachable: boolean,
): OllamaModelsResult | undefined {
  // Undefined covers both a reading under way and one that was not started because the server is
  // unreachable. The panel hides the status line in the second case, so it doesn't claim to be
  // loading.
  const [found, setFound] = useState<OllamaModelsResult>();
  const startRun = useLatestRun();
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new address, a new list
  useEffect(() => {
    // Readings may finish out of order while the user types an address. Each run gets its own
    // check, and an answer that a later run has overtaken is dropped instead of replacing the
    // newer list.
    const isLatest = startRun();
    // Clears the models of the previous address at once, so they can't be chosen for a server that
    // may not have them.
    setFound(undefined);
    if (isUnreachable) return;
    // An empty address is passed as undefined, which stands for "no address given" rather than for
    // an address that is blank.
    void listOllamaModels(address || undefined).then((result) => {
      if (isLatest()) setFound(result);
    });
  }, [address, isUnreachable]);
  return found;
}

function Detection({ found }: { found: OllamaModelsResult | undefined }) {
  const { t } = useTranslation();
  // The order matters: found has to be there before ok can be read, and ok is checked before the
  // models are counted. A failure shows its own message if it has one, else a general text.
  if (!found) return t("apiKeySetup.ollamaModelsLoading");
  if (!found.ok) return found.erreur ?? t("apiKeySetup.ollamaModelsError");
  const count = found.modeles.length;
  // A server that answers with no models is a success with its own text, kept apart from a failed
  // reading.
  return count > 0
    ? t("apiKeySetup.ollamaModelsFound", { count })
    : t("apiKeySetup.ollamaModelsEmpty");
}
