/*
 * Holds the tables of sectors and of well-known tickers, and turns a sector id or a ticker into
 * what is shown or stored. The tables are built once, with French labels; getSectorInfo searches
 * them and the user's own sectors, and translates a table's row at each call. sectorLabel and
 * sectorName both go through it, so precedence and fallback are decided in one place. The tickers
 * are spread into a map when the module loads.
 */
import { i18n } from "../../i18n/i18n";

export interface Sector {
  id: string;
  label: string;
  emoji: string;
  color: string;
  isBuiltin: boolean;
}

/**
 * The name is the French one, without its emoji, and must agree with the French text of
 * sectors.<id>.
 */
type SectorRow = [id: string, emoji: string, color: string, name: string];

/**
 * The single space put between emoji and name is what translateSectorLabel cuts at, so an emoji
 * must not contain one.
 */
function toSectors(isBuiltin: boolean, rows: SectorRow[]): readonly Sector[] {
  return rows.map(([id, emoji, color, name]) => ({
    id,
    label: `${emoji} ${name}`,
    emoji,
    color,
    isBuiltin,
  }));
}

/** In the order of every sector picker. */
export const BUILTIN_SECTORS = toSectors(true, [
  ["uranium", "⚛️", "#06b6d4", "Uranium & Nucléaire"],
  ["terres_rares", "🔩", "#f43f5e", "Terres Rares"],
  ["or", "🥇", "#eab308", "Or"],
  ["argent", "⚪", "#94a3b8", "Argent"],
  ["cuivre", "🥉", "#ea580c", "Cuivre & Métaux"],
  ["tech_memoire", "💾", "#64748b", "Mémoire & Semi-conducteurs"],
  ["tech_quantique", "🌀", "#6366f1", "Tech Quantique & IA"],
  ["robotique", "🤖", "#d946ef", "Robotique & Défense"],
  ["energie", "🛢️", "#10b981", "Énergie"],
  ["sante", "🔬", "#14b8a6", "Santé & Biotech"],
  ["juniors_tech", "🚀", "#a855f7", "Juniors Tech"],
  ["etf_diversifie", "🛒", "#3b82f6", "ETF Diversifiés"],
  ["autre", "❓", "#6b7280", "Non catégorisé"],
]);

/** Sectors that the discovery and some pickers also know. A user's sector of the same id wins. */
export const EXTRA_SECTORS = toSectors(false, [
  ["metaux_precieux", "🪙", "#eab308", "Métaux précieux (physique)"],
  ["crypto", "₿", "#f7931a", "Cryptomonnaies"],
  ["finance", "🏦", "#10b981", "Finance & Banques"],
  ["immobilier", "🏠", "#a78bfa", "Immobilier"],
  ["utilities", "⚡", "#fbbf24", "Services publics"],
  ["industrie", "🏭", "#94a3b8", "Industrie"],
  ["consommation_discretionaire", "🛍️", "#f472b6", "Consommation discrétionnaire"],
  ["consommation_essentielle", "🛒", "#84cc16", "Consommation essentielle"],
  ["services_communication", "📡", "#06b6d4", "Services de communication"],
  ["technologie", "💻", "#6366f1", "Technologie"],
  ["materiaux", "🧪", "#a16207", "Matériaux de base"],
  ["fonds_geres", "💼", "#8b5cf6", "Fonds gérés"],
  ["immobilier_scpi", "🏘️", "#0d9488", "SCPI (Immobilier non coté)"],
  ["fonds_actions", "📈", "#3b82f6", "Fonds actions"],
  ["fonds_euro", "💶", "#10b981", "Fonds euro"],
  ["fonds_obligations", "🔒", "#64748b", "Fonds obligations"],
  ["fonds_diversifies", "🧩", "#f59e0b", "Fonds diversifiés"],
]);

/**
 * A sector that the user made is not in here, unless its id is also one of the tables'.
 */
export const KNOWN_SECTOR_IDS: ReadonlySet<string> = new Set(
  [...BUILTIN_SECTORS, ...EXTRA_SECTORS].map((sector) => sector.id),
);

/** The sector of a line that has no better one; never kept as a discovered sector. */
export const UNCATEGORIZED_SECTOR_ID = "autre";

function translateSectorLabel(sector: Sector): Sector {
  // "🥇 Or" gives "Or", which is shown when the language has no text for this id. The result is a
  // copy, so the shared tables stay French.
  const frenchName = sector.label.slice(sector.label.indexOf(" ") + 1);
  const name = i18n.t(`sectors.${sector.id}`, { defaultValue: frenchName });
  return { ...sector, label: `${sector.emoji} ${name}` };
}

/**
 * The order of the lookups is the precedence: built-in, then the user's, then extra. A user's "or"
 * is therefore hidden by the built-in one, while a user's "finance" replaces the extra one.
 */
export function getSectorInfo(id: string, customSectors: readonly Sector[] = []): Sector {
  const hasId = (sector: Sector) => sector.id === id;
  const builtin = BUILTIN_SECTORS.find(hasId);
  if (builtin) return translateSectorLabel(builtin);
  const custom = customSectors.find(hasId);
  if (custom) return custom;
  const extra = EXTRA_SECTORS.find(hasId);
  if (extra) return translateSectorLabel(extra);
  // An id found nowhere still gives a sector that can be shown, with the id as its label; callers
  // never get undefined.
  return { id, label: id, emoji: "📌", color: "#6b7280", isBuiltin: false };
}

export function sectorLabel(id: string, customSectors: readonly Sector[] = []): string {
  return getSectorInfo(id, customSectors).label;
}

/** A sector's label without the emoji before it. */
export function stripLeadingEmoji(label: string): string {
  // The match must end in white space, so "🛢️ Énergie" becomes "Énergie" although É is not among
  // the letters listed. A label that starts with one of those is left whole.
  return label.replace(/^[^A-Za-z0-9_]+\s+/, "");
}

export function sectorName(id: string, customSectors: readonly Sector[] = []): string {
  return stripLeadingEmoji(sectorLabel(id, customSectors));
}

/**
 * Write tickers in upper case with exactly one space between them: lookups are raised to upper
 * case, and the text is split at each space. A ticker listed under two sectors would get the later
 * one.
 */
const TICKERS_BY_SECTOR = {
  uranium: "CCJ NXE.TO DML.TO UEC URG U-UN.TO FCU.TO EU.AX SASK.V STUD.V SYH.V URA URNM",
  or: "NEM GOLD AEM.TO KGC AU WPM FNV.TO GFI AGI RGLD HBM.TO GOLD.TO KNT.TO DRY.V WGO.V MTL.L GLD IAU",
  argent: "AG PAAS SVM MAG EXK FSM HSLV.TO CDE SIL SILJ",
  cuivre: "FCX SCCO TECK.TO ERO.TO 601899.SS KDK.V COPX CPER",
  terres_rares: "MP LYC.AX ARU.AX ARR.AX USAR NANO.TO REMX",
  tech_memoire: "NVDA AMD INTC TSM AVGO MU AMAT ASML.AS QCOM MRAM POET WBT.AX LAES SMH SOXX",
  tech_quantique: "IONQ RGTI QBTS QUBT",
  robotique: "9880.HK ISRG ABB IRBT BOTZ ROBO",
  energie: "TTE.PA XOM CVX BP SHEL OXY EOG PLUG FCEL XLE",
  sante: "MRNA JNJ PFE NVO LLY MRK BMY AZN ABBV SAN.PA MBOT",
  etf_diversifie: "DCAM.PA CW8.PA PAASI.PA EWLD.PA IWDA.AS CSPX.L VWRL.L EWRD.PA",
  juniors_tech: "BB PLTR SOFI HOOD",
};

const BUILTIN_TICKER_SECTORS: ReadonlyMap<string, string> = new Map(
  Object.entries(TICKERS_BY_SECTOR).flatMap(([sectorId, tickers]) =>
    tickers.split(" ").map((ticker) => [ticker, sectorId] as const),
  ),
);

export function builtinSectorOf(ticker: string | null | undefined): string | undefined {
  // Only the case is levelled, so "nxe.to" is uranium. Null, empty and unknown tickers give
  // undefined.
  return ticker ? BUILTIN_TICKER_SECTORS.get(ticker.toUpperCase()) : undefined;
}

export function assetClassOf(position: {
  type?: string | undefined;
  secteur?: string | undefined;
}): "etf" | "action" {
  // Either sign is enough: a line without a type still counts as an ETF when its sector is
  // etf_diversifie. Whatever else it is, the answer is "action".
  return position.type === "ETF" || position.secteur === "etf_diversifie" ? "etf" : "action";
}
