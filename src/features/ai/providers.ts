import type { AiProviderId } from "../../core/settings/aiModels";

export type ProviderPricing = "free-no-card" | "card-required" | "paid" | "local-free";

export interface AiModelOption {
  id: string;
  label: string;
  isPremium?: true;
}

/** What is said of a provider and its models stands in the catalogue `aiProviders`. */
export interface AiProvider {
  id: AiProviderId;
  label: string;
  emoji: string;
  /** Where the user creates a key; for the local server its download page. */
  apiKeyUrl: string;
  /** How every key of the provider begins. */
  keyStart?: string;
  pricing: ProviderPricing;
  supportsVision: boolean;
  /** The recommended one first: it serves whoever has chosen none. */
  models: readonly AiModelOption[];
  defaultModel: string;
  allowCustomModel?: true;
}

/** The day on which offers and models were last compared with the providers' own pages. */
export const AI_CATALOG_CHECKED_AT = "2026-11-04";

/** In the order in which the application shows them. */
export const AI_PROVIDERS: readonly AiProvider[] = [
  {
    id: "gemini",
    label: "Gemini (Google)",
    emoji: "🌈",
    apiKeyUrl: "https://aistudio.google.com/apikey",
    pricing: "free-no-card",
    supportsVision: true,
    defaultModel: "gemini-3.6-flash",
    models: [
      { id: "gemini-3.6-flash", label: "Gemini 3.6 Flash" },
      { id: "gemini-3.8-flash", label: "Gemini 3.8 Flash" },
      { id: "gemini-3.5-flash-lite", label: "Gemini 3.5 Flash-Lite" },
    ],
  },
  {
    id: "cerebras",
    label: "Cerebras",
    emoji: "🚀",
    apiKeyUrl: "https://cloud.cerebras.ai",
    keyStart: "csk-",
    pricing: "card-required",
    supportsVision: false,
    defaultModel: "gpt-oss-120b",
    models: [
      { id: "gpt-oss-120b", label: "GPT-OSS 120B" },
      { id: "qwen-3.8-27b", label: "Qwen 3.8 27B" },
    ],
    allowCustomModel: true,
  },
  {
    id: "groq",
    label: "Groq",
    emoji: "⚡",
    apiKeyUrl: "https://console.groq.com/keys",
    keyStart: "gsk_",
    pricing: "free-no-card",
    supportsVision: false,
    defaultModel: "openai/gpt-oss-120b",
    models: [
      { id: "openai/gpt-oss-120b", label: "GPT-OSS 120B" },
      { id: "openai/gpt-oss-20b", label: "GPT-OSS 20B" },
      { id: "qwen/qwen3.8-27b", label: "Qwen3.8 27B" },
    ],
  },
  {
    id: "mistral",
    label: "Mistral",
    emoji: "🇪🇺",
    apiKeyUrl: "https://console.mistral.ai/api-keys",
    pricing: "free-no-card",
    supportsVision: true,
    defaultModel: "mistral-small-latest",
    models: [
      { id: "mistral-small-latest", label: "Mistral Small" },
      { id: "mistral-medium-latest", label: "Mistral Medium" },
      { id: "mistral-large-latest", label: "Mistral Large", isPremium: true },
    ],
  },
  {
    id: "anthropic",
    label: "Claude (Anthropic)",
    emoji: "🟣",
    apiKeyUrl: "https://console.anthropic.com/settings/keys",
    keyStart: "sk-ant-",
    pricing: "paid",
    supportsVision: true,
    defaultModel: "claude-haiku-5-5",
    models: [
      { id: "claude-haiku-5-5", label: "Haiku 5.5" },
      { id: "claude-sonnet-5-5", label: "Sonnet 5.5" },
      { id: "claude-opus-5-5", label: "Opus 5.5", isPremium: true },
    ],
  },
  {
    id: "openai",
    label: "OpenAI (GPT-6)",
    emoji: "🤖",
    apiKeyUrl: "https://platform.openai.com/api-keys",
    keyStart: "sk-",
    pricing: "paid",
    supportsVision: true,
    defaultModel: "gpt-6-luna",
    models: [
      { id: "gpt-6-luna", label: "GPT-6 Luna" },
      { id: "gpt-6.1-terra", label: "GPT-6.1 Terra" },
      { id: "gpt-6.1-sol", label: "GPT-6.1 Sol", isPremium: true },
    ],
    allowCustomModel: true,
  },
  {
    id: "deepseek",
    label: "DeepSeek",
    emoji: "🐋",
    apiKeyUrl: "https://platform.deepseek.com/api_keys",
    keyStart: "sk-",
    pricing: "paid",
    supportsVision: false,
    defaultModel: "deepseek-flash",
    models: [
      { id: "deepseek-flash", label: "DeepSeek Flash" },
      { id: "deepseek-v4-pro", label: "DeepSeek V4 Pro", isPremium: true },
    ],
  },
  {
    id: "grok",
    label: "Grok (xAI)",
    emoji: "🛰️",
    apiKeyUrl: "https://console.x.ai",
    keyStart: "xai-",
    pricing: "paid",
    supportsVision: false,
    defaultModel: "grok-4.3",
    models: [
      { id: "grok-4.3", label: "Grok 4.3" },
      { id: "grok-4.7", label: "Grok 4.7" },
    ],
    allowCustomModel: true,
  },
  {
    id: "perplexity",
    label: "Perplexity (Sonar)",
    emoji: "🔎",
    apiKeyUrl: "https://www.perplexity.ai/settings/api",
    keyStart: "pplx-",
    pricing: "paid",
    supportsVision: false,
    defaultModel: "sonar",
    models: [
      { id: "sonar", label: "Sonar" },
      { id: "sonar-pro", label: "Sonar Pro" },
      { id: "sonar-reasoning-pro", label: "Sonar Reasoning Pro", isPremium: true },
    ],
  },
  {
    id: "openrouter",
    label: "OpenRouter",
    emoji: "🔀",
    apiKeyUrl: "https://openrouter.ai/keys",
    keyStart: "sk-or-",
    pricing: "paid",
    supportsVision: false,
    defaultModel: "anthropic/claude-sonnet-5.5",
    models: [
      { id: "anthropic/claude-sonnet-5.5", label: "Claude Sonnet 5.5" },
      { id: "openai/gpt-6-luna", label: "GPT-6 Luna" },
      { id: "meta-llama/llama-3.3-70b-instruct", label: "Llama 3.3 70B" },
      { id: "deepseek/deepseek-v4.1-flash", label: "DeepSeek V4.1 Flash" },
    ],
    allowCustomModel: true,
  },
  {
    id: "ollama",
    label: "Ollama (local)",
    emoji: "🦙",
    apiKeyUrl: "https://ollama.com/download",
    pricing: "local-free",
    supportsVision: true,
    defaultModel: "llama3.3",
    models: [
      { id: "llama3.3", label: "Llama 3.3 (70B)" },
      { id: "qwen2.5:7b", label: "Qwen 2.5 (7B)" },
      { id: "qwen2.5:14b", label: "Qwen 2.5 (14B)" },
      { id: "phi4", label: "Phi 4 (14B)" },
      { id: "phi3", label: "Phi 3 (mini/medium)" },
      { id: "gemma2:9b", label: "Gemma 2 (9B)" },
      { id: "gemma3:4b", label: "Gemma 3 (4B)" },
      { id: "mistral:7b", label: "Mistral (7B)" },
      { id: "mixtral:8x7b", label: "Mixtral 8x7B" },
      { id: "llama3.2-vision", label: "Llama 3.2 Vision" },
    ],
    allowCustomModel: true,
  },
];

export function findProvider(id: string | null | undefined): AiProvider | undefined {
  return AI_PROVIDERS.find((provider) => provider.id === id);
}

export function isKnownProvider(id: string): boolean {
  return findProvider(id) !== undefined;
}

export function isLocalProvider(id: string): boolean {
  return findProvider(id)?.pricing === "local-free";
}

/** Where space is tight: "Gemini (Google)" is "Gemini". */
export function shortLabel(label: string): string {
  return label.endsWith(")") ? label.replace(/\s*\(.*$/, "") : label;
}

/** Where the catalogue describes a model: its keys hold no dots, colons or slashes. */
export function modelHintKey(providerId: string, modelId: string): string {
  return `aiProviders.${providerId}.models.${modelId.replace(/[^\w-]/g, "_")}`;
}
