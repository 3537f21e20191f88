import type { AiProviderId } from "../../core/settings/aiModels";

export type ProviderPricing = "free-no-card" | "card-required" | "paid" | "local-free";

export interface AiModelOption {
  id: string;
  label: string;
  hint: string;
  hintEn: string;
  badge?: string;
  badgeEn?: string;
}

export interface AiProvider {
  id: AiProviderId;
  label: string;
  emoji: string;
  description: string;
  descriptionEn: string;
  /** Where the user creates a key; for the local server its download page. */
  apiKeyUrl: string;
  /** How every key of the provider begins. */
  keyStart?: string;
  pricing: ProviderPricing;
  pricingLabel: string;
  pricingLabelEn: string;
  qualityHint: string;
  qualityHintEn: string;
  supportsVision: boolean;
  /** The recommended one first: it serves whoever has chosen none. */
  models: readonly AiModelOption[];
  defaultModel: string;
  allowCustomModel?: true;
}

/** The day on which offers and models were last compared with the providers' own pages. */
export const AI_CATALOG_CHECKED_AT = "2026-11-04";

type ModelRow = [id: string, label: string, hint: string, hintEn: string, premium?: "Premium"];

function models(...rows: ModelRow[]): Pick<AiProvider, "models" | "defaultModel"> {
  const options = rows.map(([id, label, hint, hintEn, premium], index): AiModelOption => {
    if (index === 0) {
      return { id, label, hint, hintEn, badge: "Recommandé", badgeEn: "Recommended" };
    }
    return { id, label, hint, hintEn, ...(premium && { badge: premium, badgeEn: premium }) };
  });
  return { models: options, defaultModel: options[0]?.id ?? "" };
}

const PAY_AS_YOU_GO = {
  pricing: "paid",
  pricingLabel: "Payant à l'usage",
  pricingLabelEn: "Pay-as-you-go",
} as const;

/** In the order in which the application shows them. */
export const AI_PROVIDERS: readonly AiProvider[] = [
  {
    id: "gemini",
    label: "Gemini (Google)",
    emoji: "🌈",
    description: "IA de Google. Bon défaut pour la routine et entrée facile.",
    descriptionEn: "Google's AI. A good default for routine work and easy to start with.",
    apiKeyUrl: "https://aistudio.google.com/apikey",
    pricing: "free-no-card",
    pricingLabel: "Gratuit (Flash)",
    pricingLabelEn: "Free (Flash)",
    qualityHint: "Qualité solide pour les analyses approfondies et sectorielles.",
    qualityHintEn: "Solid quality for in-depth and sector analyses.",
    supportsVision: true,
    ...models(
      [
        "gemini-3.6-flash",
        "Gemini 3.6 Flash",
        "Stable, rapide et polyvalent.",
        "Stable, fast and versatile.",
      ],
      [
        "gemini-3.8-flash",
        "Gemini 3.8 Flash",
        "Le plus récent, pour les analyses exigeantes.",
        "The most recent, for demanding analyses.",
      ],
      [
        "gemini-3.5-flash-lite",
        "Gemini 3.5 Flash-Lite",
        "Le plus rapide, pour les gros volumes.",
        "The fastest, for large volumes.",
      ],
    ),
  },
  {
    id: "cerebras",
    label: "Cerebras",
    emoji: "🚀",
    description:
      "Inférence ultra-rapide sur Wafer-Scale Engine. Catalogue restreint en 2026 (GPT-OSS 120B + Qwen 3.8 27B). Pas d'analyse d'images.",
    descriptionEn:
      "Ultra-fast inference on the Wafer-Scale Engine. Small catalogue in 2026 (GPT-OSS 120B + Qwen 3.8 27B). No image analysis.",
    apiKeyUrl: "https://cloud.cerebras.ai",
    keyStart: "csk-",
    pricing: "card-required",
    pricingLabel: "Essai avec carte",
    pricingLabelEn: "Trial, card required",
    qualityHint:
      "Vitesse exceptionnelle. Depuis juillet 2026, plus de tier gratuit : 5 $ d'essai sur 30 jours, carte obligatoire.",
    qualityHintEn:
      "Exceptional speed. Since July 2026 there is no free tier: a $5 trial over 30 days, card required.",
    supportsVision: false,
    allowCustomModel: true,
    ...models(
      ["gpt-oss-120b", "GPT-OSS 120B", "Bon défaut polyvalent.", "A good versatile default."],
      ["qwen-3.8-27b", "Qwen 3.8 27B", "Alternative Qwen.", "The Qwen alternative."],
    ),
  },
  {
    id: "groq",
    label: "Groq",
    emoji: "⚡",
    description:
      "Inférence rapide de modèles open-source (Llama, Mixtral, Gemma). Pas d'analyse d'images.",
    descriptionEn: "Fast inference of open models (Llama, Mixtral, Gemma). No image analysis.",
    apiKeyUrl: "https://console.groq.com/keys",
    keyStart: "gsk_",
    pricing: "free-no-card",
    pricingLabel: "Gratuit",
    pricingLabelEn: "Free",
    qualityHint: "Modèles open-weight rapides (GPT-OSS, Qwen) sur inférence Groq.",
    qualityHintEn: "Fast open-weight models (GPT-OSS, Qwen) on Groq's inference.",
    supportsVision: false,
    ...models(
      [
        "openai/gpt-oss-120b",
        "GPT-OSS 120B",
        "Bon défaut polyvalent (open-weight OpenAI).",
        "A good versatile default (OpenAI open-weight).",
      ],
      [
        "openai/gpt-oss-20b",
        "GPT-OSS 20B",
        "Plus rapide (~1000 t/s), qualité inférieure.",
        "Faster (~1,000 t/s), lower quality.",
      ],
      [
        "qwen/qwen3.8-27b",
        "Qwen3.8 27B",
        "Alternative Qwen, bon compromis.",
        "The Qwen alternative, a good compromise.",
      ],
    ),
  },
  {
    id: "mistral",
    label: "Mistral",
    emoji: "🇪🇺",
    description: "Modèle français, données hébergées en UE (RGPD).",
    descriptionEn: "French model, data hosted in the EU (GDPR).",
    apiKeyUrl: "https://console.mistral.ai/api-keys",
    pricing: "free-no-card",
    pricingLabel: "Gratuit (selon modèle)",
    pricingLabelEn: "Free (model-dependent)",
    qualityHint: "Atout principal : hébergement européen et alignement RGPD.",
    qualityHintEn: "Main strength: European hosting, in line with the GDPR.",
    supportsVision: true,
    ...models(
      [
        "mistral-small-latest",
        "Mistral Small",
        "Rapide et économique. Pour les images, KVN utilise Mistral Large.",
        "Fast and economical. For images, KVN uses Mistral Large.",
      ],
      [
        "mistral-medium-latest",
        "Mistral Medium",
        "Compromis qualité/coût.",
        "A compromise of quality and cost.",
      ],
      [
        "mistral-large-latest",
        "Mistral Large",
        "Plus précis pour les analyses profondes.",
        "More precise for in-depth analyses.",
        "Premium",
      ],
    ),
  },
  {
    id: "anthropic",
    label: "Claude (Anthropic)",
    emoji: "🟣",
    description: "Modèle premium d'Anthropic, référence sur le raisonnement.",
    descriptionEn: "Anthropic's premium model, a reference for reasoning.",
    apiKeyUrl: "https://console.anthropic.com/settings/keys",
    keyStart: "sk-ant-",
    ...PAY_AS_YOU_GO,
    qualityHint: "Excellent pour les analyses et comparaisons exigeantes.",
    qualityHintEn: "Excellent for demanding analyses and comparisons.",
    supportsVision: true,
    ...models(
      [
        "claude-haiku-5-5",
        "Haiku 5.5",
        "Rapide et économique, suffisant pour secteur / pépites.",
        "Fast and economical, enough for sectors and discoveries.",
      ],
      [
        "claude-sonnet-5-5",
        "Sonnet 5.5",
        "Analyses approfondies, raisonnement plus poussé.",
        "In-depth analyses, deeper reasoning.",
      ],
      [
        "claude-opus-5-5",
        "Opus 5.5",
        "Analyses les plus exigeantes, raisonnement maximal.",
        "The most demanding analyses, the deepest reasoning.",
        "Premium",
      ],
    ),
  },
  {
    id: "openai",
    label: "OpenAI (GPT-6)",
    emoji: "🤖",
    description: "Référence du marché : qualité raisonnement, vision native, JSON mode strict.",
    descriptionEn: "A market reference: reasoning quality, native vision, strict JSON mode.",
    apiKeyUrl: "https://platform.openai.com/api-keys",
    keyStart: "sk-",
    ...PAY_AS_YOU_GO,
    qualityHint:
      "Excellent sur le raisonnement et la vision. Sol pour les analyses les plus exigeantes.",
    qualityHintEn: "Excellent at reasoning and vision. Sol for the most demanding analyses.",
    supportsVision: true,
    allowCustomModel: true,
    ...models(
      [
        "gpt-6-luna",
        "GPT-6 Luna",
        "Bon défaut économique, vision incluse.",
        "A good economical default, vision included.",
      ],
      [
        "gpt-6.1-terra",
        "GPT-6.1 Terra",
        "Plus puissant pour les gros prompts.",
        "More powerful for large prompts.",
      ],
      [
        "gpt-6.1-sol",
        "GPT-6.1 Sol",
        "Raisonnement plus profond, plus lent.",
        "Deeper reasoning, slower.",
        "Premium",
      ],
    ),
  },
  {
    id: "deepseek",
    label: "DeepSeek",
    emoji: "🐋",
    description: "Bonne qualité de raisonnement à bas coût. Pas de vision dans KVN.",
    descriptionEn: "Good reasoning quality at low cost. No vision in KVN.",
    apiKeyUrl: "https://platform.deepseek.com/api_keys",
    keyStart: "sk-",
    ...PAY_AS_YOU_GO,
    qualityHint: "Flash = généraliste rapide. V4 Pro = plus puissant.",
    qualityHintEn: "Flash = a fast generalist. V4 Pro = more powerful.",
    supportsVision: false,
    ...models(
      ["deepseek-flash", "DeepSeek Flash", "Généraliste rapide.", "A fast generalist."],
      [
        "deepseek-v4-pro",
        "DeepSeek V4 Pro",
        "Plus puissant, plus cher.",
        "More powerful, more expensive.",
        "Premium",
      ],
    ),
  },
  {
    id: "grok",
    label: "Grok (xAI)",
    emoji: "🛰️",
    description:
      "IA de xAI, raisonnement solide. Données envoyées au cloud xAI. Pas de vision dans KVN.",
    descriptionEn: "xAI's AI, solid reasoning. Data go to the xAI cloud. No vision in KVN.",
    apiKeyUrl: "https://console.x.ai",
    keyStart: "xai-",
    ...PAY_AS_YOU_GO,
    qualityHint: "Grok 4.3 = bon compromis. Grok 4.7 = le plus récent.",
    qualityHintEn: "Grok 4.3 = a good compromise. Grok 4.7 = the most recent.",
    supportsVision: false,
    allowCustomModel: true,
    ...models(
      [
        "grok-4.3",
        "Grok 4.3",
        "Bon compromis, sans raisonnement.",
        "A good compromise, without reasoning.",
      ],
      ["grok-4.7", "Grok 4.7", "Le plus récent.", "The most recent."],
    ),
  },
  {
    id: "perplexity",
    label: "Perplexity (Sonar)",
    emoji: "🔎",
    description:
      "Réponses sourcées avec citations web. Données envoyées au cloud Perplexity. Pas de vision.",
    descriptionEn: "Answers with web sources. Data go to the Perplexity cloud. No vision.",
    apiKeyUrl: "https://www.perplexity.ai/settings/api",
    keyStart: "pplx-",
    ...PAY_AS_YOU_GO,
    qualityHint: "Sonar = sourcé et rapide. Reasoning Pro = raisonnement plus poussé.",
    qualityHintEn: "Sonar = sourced and fast. Reasoning Pro = deeper reasoning.",
    supportsVision: false,
    ...models(
      ["sonar", "Sonar", "Sourcé, rapide.", "Sourced, fast."],
      ["sonar-pro", "Sonar Pro", "Recherche plus profonde.", "Deeper research."],
      [
        "sonar-reasoning-pro",
        "Sonar Reasoning Pro",
        "Raisonnement + sources.",
        "Reasoning + sources.",
        "Premium",
      ],
    ),
  },
  {
    id: "openrouter",
    label: "OpenRouter",
    emoji: "🔀",
    description:
      "Une clé, des dizaines de modèles (Claude, GPT, Llama, DeepSeek…). Relais : vos requêtes transitent par OpenRouter puis le fournisseur choisi. Pas de vision dans KVN.",
    descriptionEn:
      "One key, dozens of models (Claude, GPT, Llama, DeepSeek…). A relay: your requests pass through OpenRouter, then the provider chosen. No vision in KVN.",
    apiKeyUrl: "https://openrouter.ai/keys",
    keyStart: "sk-or-",
    ...PAY_AS_YOU_GO,
    qualityHint: "Qualité selon le modèle choisi (format « vendor/model »).",
    qualityHintEn: 'Quality depends on the model chosen ("vendor/model").',
    supportsVision: false,
    allowCustomModel: true,
    ...models(
      [
        "anthropic/claude-sonnet-5.5",
        "Claude Sonnet 5.5",
        "Excellent généraliste.",
        "An excellent generalist.",
      ],
      ["openai/gpt-6-luna", "GPT-6 Luna", "Rapide et économique.", "Fast and economical."],
      [
        "meta-llama/llama-3.3-70b-instruct",
        "Llama 3.3 70B",
        "Open-weight performant.",
        "A capable open-weight model.",
      ],
      [
        "deepseek/deepseek-v4.1-flash",
        "DeepSeek V4.1 Flash",
        "Raisonnement à bas coût.",
        "Reasoning at low cost.",
      ],
    ),
  },
  {
    id: "ollama",
    label: "Ollama (local)",
    emoji: "🦙",
    description:
      "Inférence 100 % locale sur votre machine. Aucune donnée ne quitte votre ordinateur, aucune clé API à gérer. Nécessite Ollama installé + un modèle tiré.",
    descriptionEn:
      "Inference on your own machine only. No data leave your computer, no API key to manage. Needs Ollama installed and a model pulled.",
    apiKeyUrl: "https://ollama.com/download",
    pricing: "local-free",
    pricingLabel: "Local",
    pricingLabelEn: "Local",
    qualityHint:
      "Qualité selon le modèle tiré. Vision possible avec des modèles dédiés (llama3.2-vision, llava).",
    qualityHintEn:
      "Quality depends on the model pulled. Vision is possible with dedicated models (llama3.2-vision, llava).",
    supportsVision: true,
    allowCustomModel: true,
    ...models(
      [
        "llama3.3",
        "Llama 3.3 (70B)",
        "~40 GB · qualité ≈ GPT-4o-mini · GPU 24 GB+ requis",
        "~40 GB · quality ≈ GPT-4o-mini · needs a GPU of 24 GB+",
      ],
      [
        "qwen2.5:7b",
        "Qwen 2.5 (7B)",
        "Alibaba · excellent rapport qualité/poids · multilingue",
        "Alibaba · excellent quality for its size · multilingual",
      ],
      [
        "qwen2.5:14b",
        "Qwen 2.5 (14B)",
        "Plus gros, encore meilleur en raisonnement",
        "Larger, even better at reasoning",
      ],
      [
        "phi4",
        "Phi 4 (14B)",
        "Microsoft · raisonnement structuré, analyses",
        "Microsoft · structured reasoning, analyses",
      ],
      [
        "phi3",
        "Phi 3 (mini/medium)",
        "Microsoft · compact, rapide en CPU",
        "Microsoft · compact, fast on a CPU",
      ],
      [
        "gemma2:9b",
        "Gemma 2 (9B)",
        "Google · rapide même sans GPU dédié",
        "Google · fast even without a dedicated GPU",
      ],
      [
        "gemma3:4b",
        "Gemma 3 (4B)",
        "Google · ultra-léger, machines modestes",
        "Google · ultra-light, for modest machines",
      ],
      [
        "mistral:7b",
        "Mistral (7B)",
        "Origine FR · référence open-source",
        "French origin · open-source reference",
      ],
      [
        "mixtral:8x7b",
        "Mixtral 8x7B",
        "Mistral · mixture-of-experts",
        "Mistral · mixture of experts",
      ],
      [
        "llama3.2-vision",
        "Llama 3.2 Vision",
        "Seul modèle Ollama avec support image natif",
        "The only Ollama model with native image support",
      ],
    ),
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
