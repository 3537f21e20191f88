import { ExternalLink } from "lucide-react";
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { Field, TextInput } from "../../../ui/Field";
import { RichText } from "../../../ui/RichText";
import { useLatestRun } from "../../../ui/useLatestRun";
import { listOllamaModels, type OllamaModelsResult } from "../client";
import type { AiProvider } from "../providers";
import { ModelSelect } from "./ModelSelect";

interface OllamaPanelProps {
  info: AiProvider;
  model: string;
  onModel: (model: string) => void;
  address: string;
  onAddress: (address: string) => void;
}

const COMPATIBLE_MODELS = ["Llama33", "Qwen", "Gemma", "Phi", "Mistral", "Vision"];

/** A model server on the user's own machine or network; the relay beside this page reaches it. */
export function OllamaPanel({ info, model, onModel, address, onAddress }: OllamaPanelProps) {
  const { t } = useTranslation();
  const found = useInstalledModels(address.trim());
  const { apiKeyUrl } = info;
  return (
    <>
      <ModelSelect provider={info} model={model} onChange={onModel} installed={found?.modeles} />
      <p id="ollama-detection" role="status" className="text-sm text-muted">
        <Detection found={found} />
      </p>
      <Field
        id="ollama-url-input"
        label={t("apiKeySetup.ollamaUrlLabel")}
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
      <details className="rounded-lg border border-border p-4">
        <summary className="cursor-pointer font-medium">{t("apiKeySetup.install3Steps")}</summary>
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
function useInstalledModels(address: string): OllamaModelsResult | undefined {
  const [found, setFound] = useState<OllamaModelsResult>();
  const startRun = useLatestRun();
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new address, a new list
  useEffect(() => {
    const isLatest = startRun();
    setFound(undefined);
    void listOllamaModels(address || undefined).then((result) => {
      if (isLatest()) setFound(result);
    });
  }, [address]);
  return found;
}

function Detection({ found }: { found: OllamaModelsResult | undefined }) {
  const { t } = useTranslation();
  if (!found) return t("apiKeySetup.ollamaModelsLoading");
  if (!found.ok) return found.erreur ?? t("apiKeySetup.ollamaModelsError");
  const count = found.modeles.length;
  return count > 0
    ? t("apiKeySetup.ollamaModelsFound", { count })
    : t("apiKeySetup.ollamaModelsEmpty");
}
