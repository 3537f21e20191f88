import { isOutOfMemoryError, normalizeOllamaUrl } from "../../src/features/ai/addresses";
import { findProvider, isLocalProvider } from "../../src/features/ai/providers";
import { answerText } from "../answerText";
import { FROM_RELAY, isRecord } from "../router";

const CHAT_ADDRESSES: Record<string, string> = {
  gemini: "https://generativelanguage.googleapis.com/v1beta/openai/chat/completions",
  cerebras: "https://api.cerebras.ai/v1/chat/completions",
  groq: "https://api.groq.com/openai/v1/chat/completions",
  mistral: "https://api.mistral.ai/v1/chat/completions",
  anthropic: "https://api.anthropic.com/v1/chat/completions",
  openai: "https://api.openai.com/v1/chat/completions",
  deepseek: "https://api.deepseek.com/v1/chat/completions",
  grok: "https://api.x.ai/v1/chat/completions",
  perplexity: "https://api.perplexity.ai/chat/completions",
  openrouter: "https://openrouter.ai/api/v1/chat/completions",
};

export const LOCAL_SERVER = process.env.OLLAMA_URL || "http://127.0.0.1:11434";

export interface ChatSettings {
  provider: string;
  apiKey: string;
  model: string;
  ollamaUrl: string;
}

export interface ChatAnswer {
  text: string;
  model: string;
  inputTokens: number;
  outputTokens: number;
}

/** What the provider refused, in words for the user. It never holds the key. */
export class ProviderError extends Error {
  override name = "ProviderError";

  constructor(
    message: string,
    readonly kind: "invalid_key" | "rate_limit" | "no_credit" | "unavailable" | "unknown",
    /** 0 when no answer came. */
    readonly status = 0,
  ) {
    super(message);
  }
}

export function chatAddress({ provider, ollamaUrl }: ChatSettings): string {
  if (!isLocalProvider(provider)) return CHAT_ADDRESSES[provider] ?? "";
  const address = normalizeOllamaUrl(ollamaUrl || LOCAL_SERVER);
  return /^https?:\/\//i.test(address) ? address : `http://${address}`;
}

export type Ask = (
  settings: ChatSettings,
  prompt: string,
  options?: { maxTokens?: number; signal?: AbortSignal; images?: readonly string[] },
) => Promise<ChatAnswer>;

/** The provider's usual model may be blind. */
const VISION_MODELS: Record<string, string> = { mistral: "mistral-large-latest" };

/** Pictures are data URLs. */
function contentOf(prompt: string, images: readonly string[]) {
  if (images.length === 0) return prompt;
  const pictures = images.map((url) => ({ type: "image_url", image_url: { url } }));
  return [{ type: "text", text: prompt }, ...pictures];
}

/** One question through the chat interface that all providers share. */
export const askProvider: Ask = async (
  settings,
  prompt,
  { maxTokens, signal, images = [] } = {},
) => {
  const info = findProvider(settings.provider);
  const label = info?.label ?? settings.provider;
  const address = chatAddress(settings);
  if (!address) throw new ProviderError(`Fournisseur d'IA inconnu : ${label}.`, "unknown");
  const visionModel = images.length > 0 ? VISION_MODELS[settings.provider] : undefined;
  const model = visionModel || settings.model || info?.defaultModel || "";

  const response = await fetch(address, {
    method: "POST",
    redirect: "error", // a key follows no redirection to another host
    headers: {
      "content-type": "application/json",
      ...(isLocalProvider(settings.provider)
        ? { [FROM_RELAY]: "1" }
        : { authorization: `Bearer ${settings.apiKey}` }),
    },
    body: JSON.stringify({
      model,
      messages: [{ role: "user", content: contentOf(prompt, images) }],
      // OpenAI's newer models refuse the field.
      ...(maxTokens && settings.provider !== "openai" && { max_tokens: maxTokens }),
    }),
    ...(signal && { signal }),
  }).catch(() => {
    throw new ProviderError(`Connexion impossible à ${label} : vérifiez le réseau.`, "unavailable");
  });
  const body = await answerText(response);
  if (!response.ok) throw refusal(label, model, response.status, body);
  return readAnswer(label, model, body);
};

function readAnswer(label: string, model: string, body: string): ChatAnswer {
  let answer: unknown;
  try {
    answer = JSON.parse(body);
  } catch {
    throw new ProviderError(`${label} a donné une réponse illisible.`, "unknown", 200);
  }
  const { choices, usage, model: answered } = isRecord(answer) ? answer : {};
  const [choice] = Array.isArray(choices) ? choices : [];
  const text = choice?.message?.content;
  const count = (value: unknown) => (typeof value === "number" ? value : 0);
  const { prompt_tokens, completion_tokens } = isRecord(usage) ? usage : {};
  return {
    text: typeof text === "string" ? text : "",
    model: typeof answered === "string" && answered ? answered : model,
    inputTokens: count(prompt_tokens),
    outputTokens: count(completion_tokens),
  };
}

/** Some providers call a mistyped key a bad request. */
const REFUSED_KEY =
  /api.?key.{0,10}(not valid|invalid|incorrect)|(not valid|invalid|incorrect).{0,10}api.?key/i;

function refusal(label: string, model: string, status: number, body: string): ProviderError {
  if (isOutOfMemoryError(body)) {
    return new ProviderError(`Mémoire insuffisante pour charger ${model}.`, "unknown", status);
  }
  if (status === 401 || status === 403 || (status === 400 && REFUSED_KEY.test(body))) {
    return new ProviderError(`Clé API ${label} invalide ou refusée.`, "invalid_key", status);
  }
  if (status === 402 || /insufficient.{0,20}(credit|balance|quota)|credit balance/i.test(body)) {
    return new ProviderError(`Crédit ${label} épuisé.`, "no_credit", status);
  }
  if (status === 429) {
    return /per.?day|daily|journali/i.test(body)
      ? new ProviderError(`Quota journalier ${label} atteint.`, "rate_limit", status)
      : new ProviderError(`Trop de requêtes par minute pour ${label}.`, "rate_limit", status);
  }
  if (status === 404) {
    return new ProviderError(`${label} ne connaît pas le modèle ${model}.`, "unknown", status);
  }
  if (status >= 500) {
    return new ProviderError(`${label} est indisponible (HTTP ${status}).`, "unavailable", status);
  }
  return new ProviderError(`${label} a refusé la requête (HTTP ${status}).`, "unknown", status);
}
