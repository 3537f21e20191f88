/** Providers that the settings may name. */
export const KNOWN_PROVIDER_IDS = [
  "anthropic",
  "gemini",
  "mistral",
  "groq",
  "cerebras",
  "openai",
  "deepseek",
  "grok",
  "perplexity",
  "openrouter",
  "ollama",
] as const;
export type AiProviderId = (typeof KNOWN_PROVIDER_IDS)[number];

/** Model ids, the recommended one first. A stored id outside these lists is dropped at start. */
export const CLAUDE_MODELS = ["claude-haiku-5-5", "claude-sonnet-5-5", "claude-opus-5-5"] as const;
export const GEMINI_MODELS = [
  "gemini-3.6-flash",
  "gemini-3.8-flash",
  "gemini-3.5-flash-lite",
] as const;

/** Model ids that their providers no longer answer to. */
export const RETIRED_MODELS: Partial<Record<AiProviderId, readonly string[]>> = {
  cerebras: [
    "llama3.1-8b",
    "llama-3.1-8b",
    "llama-3.3-70b",
    "llama-3.3-70b-versatile",
    "qwen-3-32b",
    "qwen-3-235b-a22b-instruct-2507",
    "zai-glm-4.5",
    "zai-glm-4.6",
    "zai-glm-4.7",
  ],
  groq: [
    "qwen/qwen3.6-27b",
    "llama-3.3-70b-versatile",
    "llama-3.1-8b-instant",
    "mixtral-8x7b-32768",
    "gemma2-9b-it",
  ],
  openai: ["gpt-4o-mini", "gpt-4o", "gpt-4-turbo", "o1-mini", "o3-mini", "o4-mini"],
  deepseek: ["deepseek-chat", "deepseek-reasoner"],
  grok: ["grok-3", "grok-3-mini", "grok-2-1212", "grok-2-vision-1212", "grok-4", "grok-4-0709"],
  mistral: ["pixtral-12b-2409", "pixtral-large-latest"],
  perplexity: ["sonar-reasoning"],
  openrouter: ["anthropic/claude-3.5-sonnet", "deepseek/deepseek-chat"],
};
