/*
 * Turns what a model sent back into records that the screens and documents can rely on. Texts are
 * flattened, verdicts and confidence mapped to known values, links filtered, and a missing
 * provider or date filled in. The two readers, for a stock and for a sector, throw when the
 * essential part is missing, and the run that called them reports it. Other fields of the answer
 * are carried along unchecked.
 */
import { isRecord } from "../../../core/storage/storedValues";
import { i18n } from "../../../i18n/i18n";
import { normalizeConfidence, normalizeVerdict } from "../../scoring/verdicts";
import type { NewsArticle } from "../news";
import type { SectorAnalysis, StockAnalysis } from "./records";
import { FIRST_PROVIDER } from "./stored";

const STOCK_TEXTS = [
  "synthese",
  "catalyseur_court_terme",
  "catalyseur_long_terme",
  "recommandation_action",
];
const LINE_TEXTS = ["ticker", "justification", "catalyseur_court_terme", "risque_principal"];

/** A model may answer with a list or an object where a text was asked for. */
export function asText(value: unknown): string {
  // Nested values are flattened by recursion and empty parts dropped: ["Un", "deux"] gives two
  // lines, and {a: 1, b: "", c: "y"} gives "1 : y".
  if (typeof value === "string") return value;
  if (Array.isArray(value)) return value.map(asText).filter(Boolean).join("\n");
  if (isRecord(value)) return Object.values(value).map(asText).filter(Boolean).join(" : ");
  return value === null || value === undefined ? "" : String(value);
}

/**
 * Absent fields aren't added, so a default spread before the result, such as the empty
 * `justification` of a sector line, stays in force.
 */
function withTexts(record: Record<string, unknown>, fields: readonly string[]) {
  const texts = fields.filter((field) => record[field] !== undefined && record[field] !== null);
  return { ...record, ...Object.fromEntries(texts.map((field) => [field, asText(record[field])])) };
}

/**
 * A single text isn't taken for a list of one: "x" gives an empty list.
 */
const textList = (value: unknown): string[] =>
  Array.isArray(value) ? value.map(asText).filter(Boolean) : [];

/** Only links that a browser may follow without harm. */
export function safeNews(news: unknown): NewsArticle[] {
  if (!Array.isArray(news)) return [];
  return news
    .filter(isRecord)
    .map((article) => withTexts(article, ["titre", "url", "extrait", "source", "date"]))
    .filter((article) => /^https?:\/\//i.test(asText((article as { url?: unknown }).url)))
    .map((article) => article as unknown as NewsArticle);
}

/**
 * Answers are filed under this name, so it must not be empty; `FIRST_PROVIDER` steps in when it
 * is.
 */
function providerOf({ provider }: Record<string, unknown>): string {
  return typeof provider === "string" && provider ? provider : FIRST_PROVIDER;
}

/**
 * The date decides which providers are kept, so an answer without one counts as made now.
 */
function dateOf({ date }: Record<string, unknown>): string {
  return typeof date === "string" && date ? date : new Date().toISOString();
}

/** Raises when there is nothing to read in the answer. */
export function readStockAnalysis(analyse: unknown, ticker: string): StockAnalysis {
  // An answer that isn't a record becomes an empty one and fails the check below with a readable
  // message.
  const record = isRecord(analyse) ? withTexts(analyse, STOCK_TEXTS) : {};
  const { synthese, points_cles, risques, verdict, confiance, news } = record as Partial<
    Record<string, unknown>
  >;
  const points = textList(points_cles);
  // Either part is enough: key points without a synthesis pass, and so does the reverse. A
  // synthesis of blanks counts as empty.
  if (asText(synthese).trim() === "" && points.length === 0) {
    throw new Error(i18n.t("analysisStore.deepAnalysisEmpty", { ticker }));
  }
  // The raw record comes first so that the cleaned fields replace its own. `news` is added only
  // when the answer had some; an undefined one would wipe out the news that the run puts in.
  return {
    ...record,
    synthese: asText(synthese),
    points_cles: points,
    risques: textList(risques),
    verdict: normalizeVerdict(verdict),
    confiance: normalizeConfidence(confiance),
    provider: providerOf(record),
    date: dateOf(record),
    ...(news !== undefined && { news: safeNews(news) }),
  };
}

export function readSectorAnalysis(analyse: unknown, sectorId: string): SectorAnalysis {
  const record = isRecord(analyse) ? analyse : {};
  // These three are taken out of `rest` so that their raw form can't slip into the result; each is
  // put back only after its check or cleaning.
  const { analyses, source_news, nouvelles_pepites, ...rest } = record;
  // An empty list is accepted; only a missing or differently shaped field raises.
  if (!Array.isArray(analyses)) {
    throw new Error(
      `Le modèle IA a renvoyé une structure JSON incomplète pour le secteur "${sectorId}" ` +
        '(champ "analyses" absent ou invalide). C\'est fréquent avec les petits modèles ' +
        "(Llama 3.1 8B sur Cerebras free, par exemple). Bascule sur Gemini 2.5 Flash ou Claude " +
        "pour ce secteur.",
    );
  }
  // Lines that aren't records are dropped, and a line without a ticker is kept with an empty one.
  const lines = analyses.filter(isRecord).map((line) => ({
    justification: "",
    ticker: "",
    ...withTexts(line, LINE_TEXTS),
    signal: normalizeVerdict(line.signal),
  }));
  return {
    ...rest,
    secteur: sectorId,
    analyses: lines,
    provider: providerOf(record),
    date: dateOf(record),
    ...(Array.isArray(nouvelles_pepites) && { nouvelles_pepites }),
    ...(source_news !== undefined && { source_news: safeNews(source_news) }),
  };
}
