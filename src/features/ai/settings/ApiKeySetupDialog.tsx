import { ExternalLink, Eye, EyeOff } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { messageOf } from "../../../core/format/messageOf";
import { openConfirm } from "../../../core/requests/dialogs";
import { i18n } from "../../../i18n/i18n";
import { isRequestTimeout } from "../../../platform/relayClient";
import { isRelayLocal } from "../../../platform/shells";
import { Badge } from "../../../ui/Badge";
import { Button } from "../../../ui/Button";
import { DialogFrame } from "../../../ui/DialogFrame";
import { Field, TextInput } from "../../../ui/Field";
import { IconButton } from "../../../ui/IconButton";
import { Notice } from "../../../ui/Notice";
import { useSubmitOnce } from "../../../ui/useSubmitOnce";
import { normalizeOllamaUrl } from "../addresses";
import { type KeyTestResult, testApiKey } from "../client";
import { cleanApiKey } from "../config";
import { translateAiError } from "../errors";
import { testOllamaDirect } from "../ollamaDirect";
import { type AiProvider, findProvider, isLocalProvider } from "../providers";
import { ModelSelect } from "./ModelSelect";
import { OllamaPanel } from "./OllamaPanel";
import { PRICING_LOOKS } from "./pricing";

export interface ProviderSetup {
  apiKey: string;
  model: string;
  /** For the local server only. */
  ollamaUrl?: string;
}

export interface ApiKeySetupDialogProps {
  open: boolean;
  onClose: () => void;
  provider: string | null | undefined;
  currentKey?: string;
  currentModel?: string;
  currentOllamaUrl?: string;
  /** Keeps the values and closes the dialog. */
  onSave: (setup: ProviderSetup) => Promise<void>;
  onClear?: () => Promise<void>;
}

/** One provider's key and model, or the address of the user's own model server. */
export function ApiKeySetupDialog({ open, provider, ...props }: ApiKeySetupDialogProps) {
  const info = findProvider(provider);
  return open && info ? <SetupForm key={info.id} info={info} {...props} /> : null;
}

interface SetupFormProps extends Omit<ApiKeySetupDialogProps, "open" | "provider"> {
  info: AiProvider;
}

function SetupForm(props: SetupFormProps) {
  const { info, onClose, onSave, onClear } = props;
  const { currentKey = "", currentModel = "", currentOllamaUrl = "" } = props;
  const { t } = useTranslation();
  const [apiKey, setApiKey] = useState(currentKey);
  const [model, setModel] = useState(currentModel || info.defaultModel);
  const [ollamaUrl, setOllamaUrl] = useState(currentOllamaUrl);
  const [result, setResult] = useState<KeyTestResult | null>(null);
  const [error, setError] = useState<string>();
  const isLocal = info.pricing === "local-free";
  const hasStoredKey = currentKey.trim() !== "" && !isLocal;
  const cleanedKey = cleanApiKey(apiKey);
  // Neither the relay nor this page knows where the user's own server is.
  const isUnreachable = isLocal && !isRelayLocal() && ollamaUrl.trim() === "";

  const { submit: test, busy: isTesting } = useSubmitOnce(async () => {
    setResult(null);
    setResult(await runTest(info, { apiKey: cleanedKey, model, ollamaUrl }));
  });

  const { submit: store, busy: isSaving } = useSubmitOnce(async (action: () => Promise<void>) => {
    setError(undefined);
    try {
      await action();
    } catch (failure) {
      setError(messageOf(failure, t("dialogs.common.saveFailed")));
    }
  });
  const save = () =>
    store(() =>
      onSave({
        apiKey: isLocal ? "" : cleanedKey,
        model: model.trim() || info.defaultModel,
        ...(isLocal && { ollamaUrl: normalizeOllamaUrl(ollamaUrl) && ollamaUrl.trim() }),
      }),
    );
  const clear = async () => {
    const isConfirmed = await openConfirm({
      title: t("apiKeySetup.clearConfirmTitle", { label: info.label }),
      message: t("apiKeySetup.clearConfirmMsg"),
      tone: "danger",
      confirmLabel: t("apiKeySetup.clear"),
    });
    if (isConfirmed && onClear) await store(onClear);
  };

  return (
    <DialogFrame
      open
      onClose={onClose}
      title={`${info.emoji} ${t(`apiKeySetup.${hasStoredKey ? "headerEdit" : "headerConfigure"}`)} · ${info.label}`}
      description={
        <span className="flex flex-wrap items-center gap-2">
          <Badge variant={PRICING_LOOKS[info.pricing].badge}>
            {t(`aiProviders.${info.id}.pricingLabel`)}
          </Badge>
          <span className="text-sm">
            {t(`apiKeySetup.${info.supportsVision ? "visionYes" : "visionNo"}`)}
          </span>
        </span>
      }
      onSubmit={save}
      submitLabel={t(
        `apiKeySetup.${isLocal ? "saveOllama" : hasStoredKey ? "saveUpdate" : "saveActivate"}`,
      )}
      submitDisabled={isLocal ? isUnreachable : cleanedKey === ""}
      busy={isSaving}
      footerStart={
        hasStoredKey &&
        onClear && (
          <Button
            type="button"
            variant="ghost"
            className="text-loss"
            title={t("apiKeySetup.clearTitle")}
            disabled={isSaving}
            onClick={clear}
          >
            {t("apiKeySetup.clear")}
          </Button>
        )
      }
    >
      <div className="space-y-4">
        <p>{t(`aiProviders.${info.id}.description`)}</p>
        {isLocal ? (
          <OllamaPanel
            info={info}
            model={model}
            onModel={setModel}
            address={ollamaUrl}
            onAddress={setOllamaUrl}
            isUnreachable={isUnreachable}
          />
        ) : (
          <ApiKeyPanel
            info={info}
            apiKey={apiKey}
            onApiKey={setApiKey}
            model={model}
            onModel={setModel}
          />
        )}
        <Button
          type="button"
          onClick={test}
          loading={isTesting}
          disabled={isLocal ? isUnreachable : cleanedKey === ""}
        >
          {t(`apiKeySetup.${isLocal ? "verifyOllama" : "testConnection"}`)}
        </Button>
        {result && <KeyTestResultBox result={result} />}
        {error && <Notice tone="error">{error}</Notice>}
        <p className="text-sm text-muted">💡 {t(`aiProviders.${info.id}.qualityHint`)}</p>
      </div>
    </DialogFrame>
  );

  async function runTest(
    { id, label, defaultModel }: AiProvider,
    typed: { apiKey: string; model: string; ollamaUrl: string },
  ): Promise<KeyTestResult> {
    try {
      if (isLocal && typed.ollamaUrl.trim() !== "") {
        return await testOwnServer(typed.ollamaUrl, typed.model || defaultModel);
      }
      const answer = await testApiKey(typed.apiKey, {
        provider: id,
        model: typed.model || undefined,
      });
      if (!answer.ok) return { ...answer, message: translateAiError(answer.message) };
      if (isLocal) return answer;
      const tested = answer.tested_model || typed.model || defaultModel;
      return { ...answer, message: t("apiKeySetup.testOk", { provider: label, model: tested }) };
    } catch (failure) {
      const isTimeout = isRequestTimeout(failure);
      const reason = messageOf(failure, "");
      return {
        ok: false,
        status: "unknown",
        message: isTimeout
          ? t("apiKeySetup.errTimeout")
          : translateAiError(reason) || t("apiKeySetup.errNetwork"),
        suggestion: t(`apiKeySetup.${isTimeout ? "errTimeoutSuggestion" : "errCheckBackend"}`),
        tested_model: typed.model,
      };
    }
  }
}

async function testOwnServer(address: string, model: string): Promise<KeyTestResult> {
  const { ok, httpStatus, message, suggestion, latencyMs, testedModel } = await testOllamaDirect(
    address,
    model,
  );
  return {
    ok,
    status: ok ? "valid" : "unknown",
    message,
    suggestion,
    tested_provider: "ollama",
    tested_model: testedModel,
    latency_ms: latencyMs,
    http_status: httpStatus || null,
  };
}

interface ApiKeyPanelProps {
  info: AiProvider;
  apiKey: string;
  onApiKey: (key: string) => void;
  model: string;
  onModel: (model: string) => void;
}

function apiKeyPlaceholder(providerId: string): string {
  if (providerId === "gemini") return i18n.t("apiKeySetup.placeholderGemini");
  return isLocalProvider(providerId) ? "" : `${findProvider(providerId)?.keyStart ?? ""}...`;
}

function ApiKeyPanel({ info, apiKey, onApiKey, model, onModel }: ApiKeyPanelProps) {
  const { t } = useTranslation();
  const [isShown, setIsShown] = useState(false);
  const { label, apiKeyUrl } = info;
  return (
    <>
      <div className="rounded-lg border border-border p-4">
        <p className="font-medium">{t("apiKeySetup.howTo.title")}</p>
        <ol className="mt-2 list-inside list-decimal space-y-1 text-muted">
          <li>{t("apiKeySetup.howTo.step1", { label })}</li>
          <li>{t("apiKeySetup.howTo.step2")}</li>
          <li>{t("apiKeySetup.howTo.step3")}</li>
        </ol>
        <a
          href={apiKeyUrl}
          target="_blank"
          rel="noopener noreferrer"
          className="mt-2 inline-flex min-h-10 items-center gap-2 font-medium text-brand hover:underline"
        >
          <ExternalLink aria-hidden size={16} />
          {t("apiKeySetup.getKeyOn", { host: new URL(apiKeyUrl).host })}
        </a>
      </div>
      <Field
        id={`apikey-input-${info.id}`}
        label={t("apiKeySetup.apiKeyLabel")}
        hint={t("apiKeySetup.keyStoredNote", { label })}
      >
        <span className="relative block">
          <TextInput
            id={`apikey-input-${info.id}`}
            type={isShown ? "text" : "password"}
            autoComplete="off"
            spellCheck={false}
            className="pr-12 font-mono"
            placeholder={apiKeyPlaceholder(info.id)}
            value={apiKey}
            onChange={(event) => onApiKey(event.target.value)}
          />
          <IconButton
            label={t(`apiKeySetup.${isShown ? "ariaHideKey" : "ariaShowKey"}`)}
            onClick={() => setIsShown(!isShown)}
            className="absolute top-0 right-0"
          >
            {isShown ? <EyeOff aria-hidden size={16} /> : <Eye aria-hidden size={16} />}
          </IconButton>
        </span>
      </Field>
      <ModelSelect provider={info} model={model} onChange={onModel} />
    </>
  );
}

const PASSING_TROUBLES = ["rate_limit", "unavailable"];

function KeyTestResultBox({ result }: { result: KeyTestResult }) {
  const { t } = useTranslation();
  const { ok, status, message, suggestion, latency_ms: ms, http_status: httpStatus } = result;
  const tone = ok ? "success" : PASSING_TROUBLES.includes(status) ? "warning" : "error";
  return (
    <Notice tone={tone} title={message}>
      {suggestion && <p>{suggestion}</p>}
      {typeof ms === "number" && (
        <p className="text-sm text-muted">
          {t("apiKeySetup.latency", { ms })}
          {httpStatus ? t("apiKeySetup.httpSuffix", { status: httpStatus }) : ""}
        </p>
      )}
    </Notice>
  );
}
