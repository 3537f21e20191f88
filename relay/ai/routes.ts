/*
 * Answers the relay's requests for analyses, portfolio imports, news and connection tests. An
 * analysis or import reads its fields from the body, has a question built, and passes it to one
 * shared function that asks the model, checks the JSON and adds up the tokens; the route then
 * shapes the result for the page. A provider's refusal becomes an ordinary answer with `success:
 * false` and its usage, while other errors go on to the caller. The sources of answers, news and
 * local models are handed in as one object, so they can be replaced together.
 */
import type { NewsArticle, NewsContext } from "../../src/features/ai/news";
import { countFresh } from "../../src/features/ai/newsAge";
import { findProvider } from "../../src/features/ai/providers";
import { isRecord, type RelayRequest, type Routes, textField, textList } from "../router";
import { type Ask, askProvider, type ChatSettings } from "./chat";
import { gatherNews, sectorQuery } from "./news";
import { installedModels } from "./ollama";
import {
  portfolioQuestion,
  type Question,
  sectorQuestion,
  stockQuestion,
  themeQuestion,
} from "./prompts";
import { ProviderError } from "./refusals";

interface AiSources {
  ask: Ask;
  news: (query: string, langue: string) => Promise<NewsContext>;
  /** Names of the models on a local server. */
  installedModels: (address: string) => Promise<string[]>;
}

/**
 * Used when `aiRoutes` is called without sources of its own.
 */
const LIVE_SOURCES: AiSources = { ask: askProvider, news: gatherNews, installedModels };

function chatSettings(body: unknown): ChatSettings {
  return {
    provider: textField(body, "provider"),
    apiKey: textField(body, "apiKey"),
    model: textField(body, "model"),
    ollamaUrl: textField(body, "ollamaUrl"),
  };
}

const INCOMPLETE_ANSWER = "Le modèle d'IA a donné une réponse incomplète. Essayez un autre modèle.";
/** Asked again it would be cut again. */
const CUT_ANSWER =
  "La réponse du modèle d'IA était trop longue et a été coupée. Envoyez moins de pages ou de lignes à la fois, ou choisissez un autre modèle.";

/** A model may wrap its answer in a code block or a sentence. */
export function readJsonAnswer(text: string): Record<string, unknown> | null {
  // From the first opening brace to the last closing one: 'Voici : {"a": 1}.' gives '{"a": 1}'.
  // Without any brace the slice is empty, which JSON.parse refuses, so the result is null like
  // that of broken JSON.
  const json = text.slice(text.indexOf("{"), text.lastIndexOf("}") + 1);
  try {
    const answer: unknown = JSON.parse(json);
    return isRecord(answer) ? answer : null;
  } catch {
    return null;
  }
}

function securityOf(body: unknown) {
  // A record without a price gives NaN here, which the prompt leaves out just as it does 0.
  const cours = isRecord(body) ? Number(body.cours) : 0;
  return {
    ticker: textField(body, "ticker"),
    nom: textField(body, "nom"),
    devise: textField(body, "devise"),
    cours,
  };
}

/**
 * The label is preferred; failing that, an id such as "energie_verte" is made readable as "energie
 * verte".
 */
function sectorNameOf(body: unknown): string {
  return textField(body, "secteurLabel") || textField(body, "secteur").replaceAll("_", " ");
}

/**
 * Anything but a list counts as no news, and entries that are not records are dropped, so the
 * prompt can read the same text fields from each article.
 */
function newsOf(body: unknown): NewsArticle[] {
  const news = isRecord(body) ? body.news : undefined;
  if (!Array.isArray(news)) return [];
  return news.filter(isRecord).map((article) => ({
    titre: textField(article, "titre"),
    url: textField(article, "url"),
    extrait: textField(article, "extrait"),
    source: textField(article, "source"),
    date: textField(article, "date"),
  }));
}

export function aiRoutes({ ask, news, installedModels: models }: AiSources = LIVE_SOURCES): Routes {
  /** Asks once more when the answer doesn't fit; both answers were paid for and are counted. */
  async function answer({ body, signal }: RelayRequest, question: Question) {
    const { operation, prompt, fits, images = [] } = question;
    const settings = chatSettings(body);
    // Declared outside the try so that a refusal still reports what was spent before it. If the
    // first reply used 900 and 300 tokens but didn't fit, and the second request is refused, the
    // failure carries 900 and 300.
    const usage = {
      model: settings.model,
      input_tokens: 0,
      output_tokens: 0,
      operation,
      provider: settings.provider,
    };
    try {
      for (let tries = 0; tries < 2; tries += 1) {
        const reply = await ask(settings, prompt, { signal, images });
        usage.model = reply.model;
        usage.input_tokens += reply.inputTokens;
        usage.output_tokens += reply.outputTokens;
        const found = readJsonAnswer(reply.text);
        // Tested before the cut: a reply marked as cut still succeeds when its JSON is whole and
        // fits. Only an unusable one ends the loop at once, as a second try would cost tokens for
        // the same end.
        if (found && fits(found)) return { success: true, found, usage };
        if (reply.isCut) return { success: false, error: CUT_ANSWER, usage };
      }
      return { success: false, error: INCOMPLETE_ANSWER, usage };
    } catch (error) {
      // Only refusals have words meant for the user; an abort or a programming error must not pass
      // for one.
      if (!(error instanceof ProviderError)) throw error;
      return { success: false, error: error.message, usage };
    }
  }

  const analysis = async (request: RelayRequest, question: Question, extra: object) => {
    // A failed answer has no `found`, so the undefined in front gives both outcomes the field and
    // lets it be taken out. What is left, `outcome`, can go to the page without the raw object.
    const { found, ...outcome } = { found: undefined, ...(await answer(request, question)) };
    // Spread after the model's fields below, so a "provider" or "date" that the model made up is
    // overwritten by the relay's own.
    const made = { provider: outcome.usage.provider, date: new Date().toISOString(), ...extra };
    return found ? { ...outcome, analyse: { ...(found as object), ...made } } : outcome;
  };

  const portfolio = async (
    request: RelayRequest,
    source: Parameters<typeof portfolioQuestion>[2],
  ) => {
    const { body } = request;
    const question = portfolioQuestion(
      textField(body, "langue"),
      textField(body, "defaultCompte"),
      source,
    );
    const { found, ...outcome } = { found: undefined, ...(await answer(request, question)) };
    // Unlike an analysis, the positions and notes lie directly beside `success` and `usage`, not
    // under a field of their own.
    return found ? { ...outcome, ...(found as object) } : outcome;
  };

  return {
    "POST /analyze/portfolio-from-images": (request) => {
      const images = textList(request.body, "images");
      // Only pictures sent inline are kept; a web address in the list is dropped, not fetched.
      return portfolio(request, { images: images.filter((url) => url.startsWith("data:image/")) });
    },
    "POST /analyze/portfolio-from-text": (request) =>
      portfolio(request, { text: textField(request.body, "text") }),
    "POST /analyze/stock": (request) => {
      const { body } = request;
      const assetClass = textField(body, "assetClass");
      const question = stockQuestion(
        textField(body, "langue"),
        securityOf(body),
        assetClass,
        newsOf(body),
      );
      return analysis(request, question, { assetClass });
    },
    "POST /analyze/sector": (request) => {
      const { body } = request;
      const positions = isRecord(body) && Array.isArray(body.positions) ? body.positions : [];
      const sector = textField(body, "secteur");
      const articles = newsOf(body);
      const question = sectorQuestion(
        textField(body, "langue"),
        sectorNameOf(body),
        positions.map(securityOf),
        articles,
      );
      // The id goes back as it was received, while the prompt uses the readable name. The fresh
      // articles are counted over the whole list, though the prompt quotes 15 at most.
      return analysis(request, question, { secteur: sector, fresh_count: countFresh(articles) });
    },
    "POST /analyze/pepites-thematique": async (request) => {
      const { body } = request;
      const question = themeQuestion(
        textField(body, "langue"),
        textField(body, "theme"),
        textField(body, "customMethodology"),
        newsOf(body),
      );
      const { found, ...outcome } = { found: undefined, ...(await answer(request, question)) };
      if (!found) return outcome;
      return { ...outcome, ...(found as object), date: new Date().toISOString() };
    },
    "POST /scrape/build-context": ({ body }) => {
      const langue = textField(body, "langue") || "fr";
      return news(sectorQuery(textField(body, "secteur"), sectorNameOf(body), langue), langue);
    },
    "GET /scrape/stock-news": ({ query }) =>
      news(query.get("nom") || query.get("ticker") || "", "fr"),
    "POST /diagnostic/test-key": ({ body, signal }) => testKey(ask, chatSettings(body), signal),
    "POST /diagnostic/ollama-models": async ({ body }) => {
      // Every failure, be it a server that is off, a timeout or an answer that isn't JSON, reads
      // as "no models" to the page.
      try {
        return { ok: true, modeles: await models(textField(body, "ollamaUrl")) };
      } catch {
        return { ok: false, modeles: [] };
      }
    },
  };
}

/**
 * Any JSON object in the reply passes the test; the value of "ok" is not looked at.
 */
const TEST_PROMPT = 'Answer with this JSON object and no other text: {"ok": true}';

/** Asks as an analysis does, without a limit of its own: some accounts can pay for a short answer only. */
async function testKey(ask: Ask, settings: ChatSettings, signal: AbortSignal) {
  const info = findProvider(settings.provider);
  const start = performance.now();
  // An `httpStatus` of 0 means that no answer came, so both the latency and the status are given
  // as null. The time runs from before the request until this is called.
  const outcome = (status: string, message: string, httpStatus: number) => ({
    ok: status === "valid",
    status,
    message,
    tested_provider: settings.provider,
    tested_model: settings.model || info?.defaultModel || "",
    latency_ms: httpStatus ? Math.round(performance.now() - start) : null,
    http_status: httpStatus || null,
  });
  try {
    const { model, text } = await ask(settings, TEST_PROMPT, { signal });
    if (!readJsonAnswer(text)) return outcome("unknown", INCOMPLETE_ANSWER, 200);
    return outcome("valid", `${info?.label} répond ✓ : ${model}`, 200);
  } catch (error) {
    if (!(error instanceof ProviderError)) throw error;
    // The kind of the refusal, such as "invalid_key" or "rate_limit", serves directly as the
    // status of the test.
    return outcome(error.kind, error.message, error.status);
  }
}
