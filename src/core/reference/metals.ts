/*
 * Keeps the table of precious metals held by the gram and answers from it, by exact ticker or by
 * the start of a synonym. A metal that is found becomes a search result or a sector. Its name is
 * read from i18n at each call, so it follows the language of the interface; the table holds only
 * the key of that text.
 */
import { i18n } from "../../i18n/i18n";
import { findBySynonym, type SearchResult } from "./localSearch";
import type { Sector } from "./sectors";

/**
 * EXTRA_SECTORS has a row with this same id: change both together, or the general sector loses its
 * label and color.
 */
export const METAL_SECTOR_ID = "metaux_precieux";

/** Grams in one troy ounce, the unit in which the futures are quoted. */
export const TROY_OUNCE_GRAMS = 31.1035;

interface PreciousMetal {
  ticker: string;
  /** The future whose price values the metal, in USD per troy ounce. */
  underlying: string;
  /**
   * Completes the translation key, as in preciousMetals.name.or, so a new metal needs its texts
   * too.
   */
  key: "or" | "argent" | "platine" | "palladium";
  emoji: string;
  color: string;
  /**
   * Lower case without accents, since only the typed text is folded: "Napoléon" written here would
   * not be found by "napo".
   */
  synonyms: readonly string[];
}

export const PRECIOUS_METALS: readonly PreciousMetal[] = [
  {
    ticker: "XAU.GRAM",
    underlying: "GC=F",
    key: "or",
    emoji: "🥇",
    color: "#eab308",
    synonyms: ["or", "gold", "xau", "gc=f", "lingot", "napoleon", "veracash"],
  },
  {
    ticker: "XAG.GRAM",
    underlying: "SI=F",
    key: "argent",
    emoji: "⚪",
    color: "#9ca3af",
    synonyms: ["argent", "silver", "xag", "si=f"],
  },
  {
    ticker: "XPT.GRAM",
    underlying: "PL=F",
    key: "platine",
    emoji: "⬜",
    color: "#cbd5e1",
    synonyms: ["platine", "platinum", "xpt", "pl=f"],
  },
  {
    ticker: "XPD.GRAM",
    underlying: "PA=F",
    key: "palladium",
    emoji: "◻️",
    color: "#64748b",
    synonyms: ["palladium", "xpd", "pa=f"],
  },
];

export function getMetal(ticker: string | null | undefined): PreciousMetal | undefined {
  // The case counts: "xau.gram" finds nothing, and neither does null.
  return PRECIOUS_METALS.find((metal) => metal.ticker === ticker);
}

export function isMetalTicker(ticker: string | null | undefined): boolean {
  return getMetal(ticker) !== undefined;
}

function metalName(metal: PreciousMetal): string {
  return i18n.t(`preciousMetals.name.${metal.key}`);
}

function metalLabel(metal: PreciousMetal): string {
  return `${metalName(metal)} — ${i18n.t("preciousMetals.perGram")}`;
}

/** Each metal shows as a sector of its own, although all are stored under one. */
export function getMetalSectorInfo(ticker: string | null | undefined): Sector | undefined {
  const metal = getMetal(ticker);
  if (!metal) return undefined;
  const { emoji, color } = metal;
  // All metals share this id, so only the label, emoji and color tell them apart.
  return { id: METAL_SECTOR_ID, label: metalName(metal), emoji, color, isBuiltin: false };
}

export function searchMetals(query: string): SearchResult[] {
  return findBySynonym(PRECIOUS_METALS, query).map((metal) => ({
    ticker: metal.ticker,
    nom: `${metal.emoji} ${metalLabel(metal)}`,
    type: "METAL",
    exchange: null,
    sector: METAL_SECTOR_ID,
    industry: null,
  }));
}
