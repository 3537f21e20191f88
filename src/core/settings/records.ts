/*
 * Describes the stored settings, with lists of permitted values next to the types. THEME_MODES and
 * ACCENT_COLORS exist at run time too, and normalizeSettings checks stored values against them, so
 * a value added to a list enters both the type and the check. The expert settings have two forms:
 * the complete one, and the stored one, in which groups and values may be absent.
 */
import type { Language } from "../../i18n/language";

export const THEME_MODES = [
  "dark",
  "medium",
  "light",
  "white",
  "linear",
  "bloomberg",
  "auto",
] as const;
export type ThemeMode = (typeof THEME_MODES)[number];

export const ACCENT_COLORS = ["blue", "violet", "cyan", "amber", "rose"] as const;
export type AccentColor = (typeof ACCENT_COLORS)[number];

/** Everything that the user sets, stored whole under "settings". */
export interface Settings {
  aiProvider: string;
  /**
   * By provider id; an empty text means that no key is set.
   */
  apiKeys: Record<string, string>;
  modeleClaude: string;
  deviseAffichage: string;
  themeMode: ThemeMode;
  accentColor: AccentColor;
  derniereActualisation: string | null;
  quotesCacheFreshMinutes: number;
  autoUpdateAuLancement: boolean;
  langue: Language;
  usesStopLoss: boolean;
  showStressTest: boolean;
  showTechnicalIndicators: boolean;
  vaultAutoLockMinutes: number;
  vaultLockOnBackground: boolean;
  apiModels?: Record<string, string> | undefined;
  /**
   * Held by older records: normalizeSettings copies it to the anthropic entry of apiKeys when that
   * is empty, and lets it choose the provider when none is stored.
   */
  apiKeyAnthropic?: string | undefined;
  ollamaUrl?: string | undefined;
  /** Absent: the interface language decides. */
  formatLocale?: "en-US" | undefined;
  compareColumns?: string[] | undefined;
  /**
   * An empty list is a valid state; undefined means that no usable list was stored, and then
   * settingsAtStart has nothing to reopen.
   */
  marchesCollapsed?: string[] | undefined;
  /**
   * Without it, settingsAtStart takes risk and cbcalendar off the list; once set, it lets later
   * collapses of them stand.
   */
  marchesCollapsedDefaultMigrated?: boolean | undefined;
  targetAllocation?: TargetAllocation | undefined;
  /**
   * A whole number from 10 to 60 after normalizing.
   */
  concentrationThresholdPct?: number | undefined;
  wizardSeen?: boolean | undefined;
  wizardSkipped?: boolean | undefined;
  onboardingVoie?: "all" | "patrimoine" | undefined;
  fiscalDisclaimerAck?: boolean | undefined;
  updateCheckOptOut?: boolean | undefined;
  projectionPerimetre?: Record<string, boolean> | undefined;
  /** As stored, possibly partial: read it through `resolveExpertSettings`. */
  expertSettings?: StoredExpertSettings | undefined;
}

/**
 * Targets by name; reading keeps those from 0 to 100 and omits a group left without any.
 */
export interface TargetAllocation {
  classeActif?: Record<string, number>;
  secteur?: Record<string, number>;
}

export interface ExpertSettings {
  factualCoefficients: { ma: number; debt: number; growth: number; profit: number };
  factualThresholds: {
    ma: {
      daysBothAboveForNote4: number;
      daysBothAboveForNote3: number;
      daysAboveMA200BelowMA50ForNote2: number;
      daysBelowMA200ForNote1: number;
    };
    debt: { yearsForNote3: number; yearsForNote1: number };
    /** Fractions: 0.1 is 10 %. */
    profit: { pctForNote4: number; pctForNote3: number };
  };
  globalWeightsMature: GlobalWeights;
  globalWeightsJunior: GlobalWeights;
  etfWeights: { factual: number; cost: number; exposure: number; ai_etf: number };
  juniorThresholds: {
    techCapUsd: number;
    miningCapUsd: number;
    defaultCapUsd: number;
    juniorRevenueCapUsd: number;
    fallbackPriceUsd: number;
  };
  maturityScoring: {
    juniorMax: number;
    midMax: number;
    sectorOffsetSeverity: "permissive" | "standard" | "strict";
  };
  stopLossSettings: Record<string, number | boolean>;
  historySettings: { analysisDepth: number; comparisonsDepth: number };
  stressTestSettings: { drawdownPct: number };
  fiscalSettings: {
    prelevementsSociauxPct: number;
    irPfuPct: number;
    /** Typed by the user: 18.6 % is also the default that older records hold. */
    isLevyTyped?: boolean;
  };
}

export interface GlobalWeights {
  factual: number;
  valuation: number;
  consensusMax: number;
  risk: number;
  ai_sector: number;
  ai_stock: number;
}

/**
 * Makes the keys optional at each depth, so that a factualThresholds with nothing but
 * debt.yearsForNote1 is valid.
 */
type PartialGroups<T> = {
  [Key in keyof T]?: T[Key] extends object ? PartialGroups<T[Key]> : T[Key];
};

export type StoredExpertSettings = PartialGroups<ExpertSettings> & {
  /** `globalWeightsMature` in older records. */
  globalWeightsStandard?: Partial<GlobalWeights>;
};
