/*
 * Sends one question to the chosen provider and returns its text, token usage and the model that
 * answered. askProvider picks the model and builds a post function that holds the key, the label
 * and the signal; the helper for the provider's protocol then shapes the request and sends it
 * through that function. Failures in transport, status or body thus become a ProviderError in one
 * place. The text loses its thoughts last, whichever protocol it came by.
 */
import { findProvider, isLocalProvider } from "../../src/features/ai/providers";
import { answerText } from "../answerText";
import { FROM_RELAY, isRecord } from "../router";
import { askOllama } from "./ollama";
import { ProviderError, refusal, reportedFailure } from "./refusals";
import { askChat, askPerplexity, type ModelReply, type Post } from "./services";

const CHAT_ADDRESSES: Record<string, string> = {
  gemini: "https://generativelanguage.googleapis.com/v1beta/openai/chat/completions",
  cerebras: "https://api.cerebras.ai/v1/chat/completions",
  groq: "https://api.groq.com/openai/v1/chat/completions",
  mistral: "https://api.mistral.ai/v1/chat/completions",
  anthropic: "https://api.anthropic.com/v1/chat/completions",
  openai: "https://api.openai.com/v1/chat/completions",
  deepseek: "https://api.deepseek.com/v1/chat/completions",
  grok: "https://api.x.ai/v1/chat/completions",
  openrouter: "https://openrouter.ai/api/v1/chat/completions",
};

export interface ChatSettings {
  provider: string;
  apiKey: string;
  model: string;
  /** Empty for the one on this machine. */
  ollamaUrl: string;
}

export type ChatAnswer = ModelReply & { model: string };

/**
 * The signature is a type of its own so that the routes can be handed another function, as
 * news.test.ts does with a mock.
 */
export type Ask = (
  settings: ChatSettings,
  prompt: string,
  options?: { signal?: AbortSignal; images?: readonly string[] },
) => Promise<ChatAnswer>;

/** The provider's usual model may be blind. */
const VISION_MODELS: Record<string, string> = { mistral: "mistral-large-latest" };

/** One question to the model that the user has chosen. */
export const askProvider: Ask = async (settings, prompt, { signal, images = [] } = {}) => {
  const { provider, ollamaUrl } = settings;
  const info = findProvider(provider);
  if (!info) throw new ProviderError(`Fournisseur d'IA inconnu : ${provider}.`, "unknown");
  // With pictures, an entry here wins even over the model that the user chose. Without one, the
  // user's model is kept, and an empty setting falls back to the provider's default.
  const visionModel = images.length > 0 ? VISION_MODELS[provider] : undefined;
  const model = visionModel || settings.model || info.defaultModel;
  const question = { model, prompt, images };
  const post = poster(settings, info.label, model, signal);

  const reply = await answerOf(provider);
  return {
    ...reply,
    text: withoutThoughts(reply.text),
    model: typeof reply.model === "string" && reply.model ? reply.model : model,
  };

  function answerOf(service: string): Promise<ModelReply> {
    if (isLocalProvider(service)) return askOllama(post, ollamaUrl, question);
    if (service === "perplexity") return askPerplexity(post, question);
    return askChat(post, CHAT_ADDRESSES[service] ?? "", question);
  }
};

/** A model's template may have opened the block already, and an answer that was cut never closes it. */
function withoutThoughts(text: string): string {
  // The match is lazy, so text between two blocks survives; the end of the text also closes a
  // block: "a<think>b" leaves "a".
  const said = text.replace(/<think>[\s\S]*?(<\/think>|$)/g, "");
  // What remains may have a closing tag alone: "x</think>y" gives "y". Without a tag, the split
  // returns the whole text.
  return said.split("</think>").at(-1) ?? "";
}

function poster(
  { provider, apiKey }: ChatSettings,
  label: string,
  model: string,
  signal: AbortSignal | undefined,
): Post {
  return async (address, body) => {
    const response = await fetch(address, {
      method: "POST",
      redirect: "error", // a key follows no redirection to another host
      headers: {
        "content-type": "application/json",
        ...(isLocalProvider(provider)
          ? { [FROM_RELAY]: "1" }
          : { authorization: `Bearer ${apiKey}` }),
      },
      body: JSON.stringify(body),
      ...(signal && { signal }),
    }).catch(() => {
      // A redirection ends here as well, since redirect: "error" makes fetch reject.
      const message = `Connexion impossible à ${label} : vérifiez le réseau.`;
      throw new ProviderError(message, "unavailable");
    });
    // The body is read before the status is checked, because the words of a refusal help to sort
    // it.
    const text = await answerText(response);
    if (!response.ok) throw refusal(label, model, response.status, text);
    const answer = readAnswer(text);
    if (!answer) throw new ProviderError(`${label} a donné une réponse illisible.`, "unknown", 200);
    // A provider may answer 200 and report the failure inside. It takes the same path as an HTTP
    // refusal, with the status that the body names.
    const failure = reportedFailure(answer);
    if (failure) throw refusal(label, model, failure.status, failure.words);
    return answer;
  };
}

/**
 * Text that isn't JSON and JSON that isRecord turns down both give null, so the caller has one
 * case to handle.
 */
function readAnswer(text: string): Record<string, unknown> | null {
  try {
    const answer: unknown = JSON.parse(text);
    return isRecord(answer) ? answer : null;
  } catch {
    return null;
  }
}
