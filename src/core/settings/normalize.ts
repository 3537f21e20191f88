/*
 * Builds a settings record from whatever was stored. normalizeSettings lays the stored fields over
 * the defaults, then replaces those with a limited range by the results of small readers, which
 * take an unknown value and answer with a usable one, a fallback or undefined. Readers that must
 * tell a stored value from a default get the raw record instead of the merged one. Bad input leads
 * to a fallback rather than an error, and the stored record isn't changed.
 */
import { normalizeLanguage } from "../../i18n/language";
import { clamp, isRecord, readStoredNumber } from "../storage/storedValues";
import { CLAUDE_MODELS, GEMINI_MODELS, KNOWN_PROVIDER_IDS, RETIRED_MODELS } from "./aiModels";
import { ACCENT_COLORS, type Settings, type TargetAllocation, THEME_MODES } from "./records";

/** In minutes. */
export const VAULT_AUTO_LOCK_CHOICES = [1, 5, 15, 30];
/**
 * Has to be among the choices above, because oneOf returns its fallback unchecked.
 */
const DEFAULT_AUTO_LOCK_MINUTES = 5;

export const DEFAULT_SETTINGS: Settings = {
  aiProvider: "gemini",
  apiKeys: Object.fromEntries(KNOWN_PROVIDER_IDS.map((id) => [id, ""])),
  modeleClaude: "claude-haiku-5-5",
  deviseAffichage: "EUR",
  themeMode: "medium",
  accentColor: "blue",
  derniereActualisation: null,
  quotesCacheFreshMinutes: 15,
  autoUpdateAuLancement: true,
  langue: "fr",
  usesStopLoss: true,
  showStressTest: true,
  showTechnicalIndicators: true,
  vaultAutoLockMinutes: DEFAULT_AUTO_LOCK_MINUTES,
  vaultLockOnBackground: false,
};

/** In the allocation tab: the share above which a line counts as a concentration. */
export const DEFAULT_CONCENTRATION_THRESHOLD = 25;
export const CONCENTRATION_MIN = 10;
export const CONCENTRATION_MAX = 60;

/**
 * For callers that need a number in every case: 61.4 is rounded to 61 and cut to 60, 7 becomes 10,
 * and text without a number gives 25.
 */
export function clampConcentrationThreshold(value: unknown): number {
  const threshold = readStoredNumber(value);
  if (!Number.isFinite(threshold)) return DEFAULT_CONCENTRATION_THRESHOLD;
  return clamp(Math.round(threshold), CONCENTRATION_MIN, CONCENTRATION_MAX);
}

function oneOf<Choice>(value: unknown, choices: readonly Choice[], fallback: Choice): Choice {
  return choices.find((choice) => choice === value) ?? fallback;
}

function booleanOr(value: unknown, fallback: boolean): boolean {
  return typeof value === "boolean" ? value : fallback;
}

/**
 * Tells no list from an empty one: [1, 2] gives [], a plain text gives undefined.
 */
function textList(value: unknown): string[] | undefined {
  if (!Array.isArray(value)) return undefined;
  return value.filter((item): item is string => typeof item === "string");
}

function nonEmpty<Item>(list: Item[] | undefined): Item[] | undefined {
  return list && list.length > 0 ? list : undefined;
}

function textMap(value: unknown): Record<string, string> | undefined {
  if (!isRecord(value)) return undefined;
  const entries = Object.entries(value);
  return Object.fromEntries(
    entries.filter((entry): entry is [string, string] => typeof entry[1] === "string"),
  );
}

/** Records of the time when one provider existed keep its key apart. */
function readApiKeys(stored: Record<string, unknown>): Record<string, string> {
  const keys = textMap(stored.apiKeys);
  const olderKey = stored.apiKeyAnthropic;
  // The older key steps in only where the newer map has none or an empty one; it comes last so
  // that it replaces that empty text.
  if (typeof olderKey === "string" && olderKey && !keys?.anthropic) {
    return { ...DEFAULT_SETTINGS.apiKeys, ...keys, anthropic: olderKey };
  }
  return keys ?? { ...DEFAULT_SETTINGS.apiKeys };
}

function readProvider(stored: Record<string, unknown>): string {
  const { aiProvider, apiKeyAnthropic, modeleClaude } = stored;
  // Needs the raw record: merged with the defaults, a missing aiProvider would be filled in and
  // the older record no longer recognised.
  if (!aiProvider && (apiKeyAnthropic || modeleClaude)) return "anthropic";
  return oneOf<string>(aiProvider, KNOWN_PROVIDER_IDS, DEFAULT_SETTINGS.aiProvider);
}

function readApiModels(value: unknown): Record<string, string> | undefined {
  const models = textMap(value);
  if (!models) return undefined;
  // A Gemini model must be on the list of known ones, while for other providers only retired ones
  // are dropped, so a new groq model stays. A provider without retired models gives undefined
  // here, which keeps its entry.
  const isAnswered = ([provider, model]: [string, string]) => {
    if (provider === "gemini") return (GEMINI_MODELS as readonly string[]).includes(model);
    const retired = new Map(Object.entries(RETIRED_MODELS)).get(provider);
    return !retired?.includes(model);
  };
  return Object.fromEntries(Object.entries(models).filter(isAnswered));
}

function readTargetAllocation(value: unknown): TargetAllocation | undefined {
  if (!isRecord(value)) return undefined;
  const allocation: TargetAllocation = {};
  for (const group of ["classeActif", "secteur"] as const) {
    const stored = value[group];
    // Each target is judged alone: of ETF 120 and ACTION 50 only the second stays. A group that
    // isn't a record counts as empty and is left out.
    const targets = Object.entries(isRecord(stored) ? stored : {}).filter(
      (entry): entry is [string, number] =>
        typeof entry[1] === "number" && entry[1] >= 0 && entry[1] <= 100,
    );
    if (targets.length > 0) allocation[group] = Object.fromEntries(targets);
  }
  return Object.keys(allocation).length > 0 ? allocation : undefined;
}

/** A complete record from whatever was stored; what can't be used takes its default. */
export function normalizeSettings(stored: unknown): Settings {
  const record = isRecord(stored) ? stored : {};
  // Keys without a line of their own below pass through as stored, such as wizardSeen. A stored
  // null or undefined replaces the default here, which is why the checks after it bring their own
  // fallbacks.
  const settings = { ...DEFAULT_SETTINGS, ...record } as Settings;
  // Tested here because clampConcentrationThreshold would turn an unset threshold into 25, whereas
  // undefined keeps it unset.
  const threshold = readStoredNumber(record.concentrationThresholdPct);
  return {
    ...settings,
    aiProvider: readProvider(record),
    apiKeys: readApiKeys(record),
    apiModels: readApiModels(record.apiModels),
    modeleClaude: oneOf<string>(
      settings.modeleClaude,
      CLAUDE_MODELS,
      DEFAULT_SETTINGS.modeleClaude,
    ),
    langue: normalizeLanguage(settings.langue),
    formatLocale: settings.formatLocale === "en-US" ? "en-US" : undefined,
    themeMode: oneOf(settings.themeMode, THEME_MODES, DEFAULT_SETTINGS.themeMode),
    accentColor: oneOf(settings.accentColor, ACCENT_COLORS, DEFAULT_SETTINGS.accentColor),
    usesStopLoss: booleanOr(settings.usesStopLoss, true),
    showStressTest: booleanOr(settings.showStressTest, true),
    showTechnicalIndicators: booleanOr(settings.showTechnicalIndicators, true),
    vaultAutoLockMinutes: oneOf(
      settings.vaultAutoLockMinutes,
      VAULT_AUTO_LOCK_CHOICES,
      DEFAULT_AUTO_LOCK_MINUTES,
    ),
    vaultLockOnBackground: booleanOr(settings.vaultLockOnBackground, false),
    compareColumns: nonEmpty(textList(record.compareColumns)),
    marchesCollapsed: textList(record.marchesCollapsed),
    targetAllocation: readTargetAllocation(record.targetAllocation),
    concentrationThresholdPct: Number.isFinite(threshold)
      ? clampConcentrationThreshold(threshold)
      : undefined,
  };
}
