import type { Envelope } from "../../core/accounts/records";
import { messageOf } from "../../core/format/messageOf";
import { toDataServiceTicker } from "../../core/market/symbols";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { sectorName } from "../../core/reference/sectors";
import { storage } from "../../core/storage/storage";
import { isRecord } from "../../core/storage/storedValues";
import { relay } from "../../platform/relayClient";
import { getAiRequestConfig } from "./config";
import { type NewsArticle, type NewsContext, newsSourceStatsStore } from "./news";
import { isLocalProvider } from "./providers";
import { usageStore } from "./usage/usageStore";

/** A model on the user's own machine thinks slowly. */
const LOCAL_TIMEOUT_MS = 300_000;

export interface AiUsage {
  model: string;
  input_tokens: number;
  output_tokens: number;
  operation: string;
  provider?: string;
}

export interface AiAnswer {
  success: boolean;
  error?: string;
  usage?: AiUsage;
}

export interface KeyTestResult {
  ok: boolean;
  /** "valid", "rate_limit", "unavailable", "unknown" and others. */
  status: string;
  message: string;
  suggestion?: string | null;
  tested_provider?: string;
  tested_model?: string;
  latency_ms?: number | null;
  http_status?: number | null;
}

export interface OllamaModelsResult {
  ok: boolean;
  modeles: string[];
  erreur?: string;
}

/** The request with the user's provider, key, server and language, whatever the caller had put there. */
export function withAiConfig(body: Record<string, unknown>): Record<string, unknown> {
  const { provider, apiKey, ollamaUrl, langue, model } = getAiRequestConfig();
  return {
    ...body,
    provider,
    apiKey,
    ollamaUrl: ollamaUrl || undefined,
    langue,
    model: body.model ?? model,
  };
}

function aiTimeout(timeoutMs: number): number {
  return isLocalProvider(getAiRequestConfig().provider) ? LOCAL_TIMEOUT_MS : timeoutMs;
}

/** The answer was paid for: a usage record that can't be written never takes it away. */
export async function recordAiUsage(usage: AiUsage | undefined): Promise<void> {
  if (!usage) return;
  const { model, input_tokens, output_tokens, operation, provider } = usage;
  try {
    await usageStore.getState().trackUsage(model, input_tokens, output_tokens, operation, provider);
  } catch (error) {
    console.error("[usageStore.trackUsage]", error);
  }
}

async function askAi<Answer extends AiAnswer>(
  path: string,
  body: Record<string, unknown>,
  timeoutMs: number,
): Promise<Answer> {
  const answer = await relay.post<Answer>(path, withAiConfig(body), { timeoutMs });
  // The vault may have locked meanwhile, and a paid answer must not be lost to that.
  await storage.whenWritable();
  await recordAiUsage(answer?.usage);
  return answer;
}

export interface AnalyzedSecurity {
  ticker: string;
  nom: string;
  /** Null when nobody has priced it. */
  cours: number | null;
  /** That of the price, which may differ from the one in which the line's cost is kept. */
  devise: string;
}

export interface StockAnalysisRequest extends AnalyzedSecurity {
  news: NewsArticle[];
  assetClass: "etf" | "action";
  secteur?: string | undefined;
  model?: string | undefined;
}

export function requestStockAnalysis(request: StockAnalysisRequest) {
  return askAi<AiAnswer & { analyse?: unknown }>(
    "/analyze/stock",
    { ...request },
    aiTimeout(90_000),
  );
}

export interface SectorAnalysisRequest {
  /** Its id. */
  secteur: string;
  positions: AnalyzedSecurity[];
  news: NewsArticle[];
  model?: string | undefined;
}

export function requestSectorAnalysis(request: SectorAnalysisRequest) {
  return askAi<AiAnswer & { analyse?: unknown }>(
    "/analyze/sector",
    { ...request, secteurLabel: nameOfSector(request.secteur) },
    aiTimeout(120_000),
  );
}

export interface ThematicSearchRequest {
  theme: string;
  news: NewsArticle[];
  model?: string | undefined;
  customMethodology?: unknown;
}

export function requestThematicSearch(request: ThematicSearchRequest) {
  return askAi<AiAnswer & { pepites?: unknown[]; source_news?: unknown; date?: string }>(
    "/analyze/pepites-thematique",
    { ...request },
    120_000,
  );
}

export interface AiImportAnswer extends AiAnswer {
  /** As the model gave them: read them with care. */
  positions?: unknown;
  notes?: unknown;
}

const PORTFOLIO_TIMEOUT_MS = 180_000;

/** Pictures are data URLs; `defaultCompte` is the envelope of lines that name none. */
export function analyzePortfolioFromImages(body: {
  images: string[];
  defaultCompte: Envelope;
}): Promise<AiImportAnswer> {
  return askAi("/analyze/portfolio-from-images", body, PORTFOLIO_TIMEOUT_MS);
}

export function analyzePortfolioFromText(body: {
  text: string;
  defaultCompte: Envelope;
}): Promise<AiImportAnswer> {
  return askAi("/analyze/portfolio-from-text", body, PORTFOLIO_TIMEOUT_MS);
}

export interface KeyTestOptions {
  provider?: string | undefined;
  model?: string | undefined;
  ollamaUrl?: string | undefined;
}

export function testApiKey(apiKey: string, options: KeyTestOptions = {}): Promise<KeyTestResult> {
  const { provider = "anthropic", model, ollamaUrl } = options;
  const body = { apiKey, provider, model, ollamaUrl };
  return relay.post<KeyTestResult>("/diagnostic/test-key", body, { timeoutMs: 90_000 });
}

/** Never raises: a failure is told in the result. */
export async function listOllamaModels(ollamaUrl?: string): Promise<OllamaModelsResult> {
  try {
    const answer = await relay.post<Partial<OllamaModelsResult>>(
      "/diagnostic/ollama-models",
      { ollamaUrl },
      { timeoutMs: 15_000 },
    );
    const { ok, modeles, erreur } = answer ?? {};
    return { ok: ok === true, modeles: modeles ?? [], ...(erreur && { erreur }) };
  } catch (error) {
    const erreur = messageOf(error);
    return { ok: false, modeles: [], erreur };
  }
}

const nameOfSector = (id: string) => sectorName(id, portfolioStore.getState().customSectors);

function countSources(context: NewsContext | null): void {
  if (isRecord(context)) newsSourceStatsStore.getState().recordFetch(context.sources_stats);
}

/** News are searched by the label: the sector's name, unless a theme is looked for. */
export async function buildSectorContext(
  secteur: string,
  secteurLabel = nameOfSector(secteur),
): Promise<NewsContext> {
  const { langue } = getAiRequestConfig();
  const body = { secteur, secteurLabel, langue };
  const context = await relay.post<NewsContext>("/scrape/build-context", body);
  countSources(context);
  return context ?? {};
}

export async function fetchStockNews(ticker: string, nom = ""): Promise<NewsArticle[]> {
  const query = { ticker: toDataServiceTicker(ticker), nom };
  const context = await relay.get<NewsContext>("/scrape/stock-news", { query });
  countSources(context);
  return context?.articles ?? [];
}
