/*
 * Runs the AI routes on fixed answers, so no model or news service is called. One JSON answer
 * covers every kind of request, and its wording follows the language that the prompt asks for.
 * Only the tickers under "analyses" come from the prompt; verdicts, positions and token counts are
 * constant.
 */
import { aiRoutes } from "../ai/routes";
import type { Routes } from "../router";

const WORDS = {
  fr: {
    synthese:
      "Exemple fictif : cette analyse montre la forme d'une réponse et ne dit rien du titre.",
    point: "Exemple de point clé, sans valeur",
    risque: "Exemple de risque, sans valeur",
    titre: "Exemple d'actualité fictive",
    portfolio: "Exemple fictif : ces positions ne viennent pas de vos fichiers.",
  },
  en: {
    synthese:
      "Made-up sample: this analysis shows what an answer looks like and says nothing of the security.",
    point: "Sample key point, without value",
    risque: "Sample risk, without value",
    titre: "Made-up sample news",
    portfolio: "Made-up sample: these positions don't come from your files.",
  },
};

/**
 * One article is made for each age, so the list's length also sets the article count in the
 * statistics.
 */
const NEWS_AGES_HOURS = [1, 20, 75, 300];

/** Answers of every kind at once: each request reads the fields that it asked for. */
function sampleAnswer(prompt: string): string {
  // Only a prompt that begins with exactly these words gets English texts; anything else gets
  // French ones.
  const words = prompt.startsWith("Answer in English") ? WORDS.en : WORDS.fr;
  // Finds a ticker in brackets followed by a price and a currency: "Apple (AAPL), 171.25 USD"
  // yields "AAPL". Brackets without a price after them are passed over, and a prompt with no match
  // gives an empty "analyses".
  const tickers = [...prompt.matchAll(/\(([^()\s]+)\), [\d.]+ [A-Z]{3}/g)].map(
    ([, ticker]) => ticker,
  );
  return JSON.stringify({
    verdict: "conserver",
    confiance: "faible",
    synthese: words.synthese,
    points_cles: [`${words.point} 1`, `${words.point} 2`],
    risques: [words.risque],
    recommandation_action: words.synthese,
    axes: Object.fromEntries(
      ["cost", "exposure", "ai_etf"].map((axis) => [
        axis,
        { note: 5, tagline: words.point, rationale: words.synthese },
      ]),
    ),
    analyses: tickers.map((ticker) => ({
      ticker,
      signal: "conserver",
      justification: words.synthese,
      risque_principal: words.risque,
    })),
    positions: [
      ["TTE.PA", "TotalEnergies", 12, 52.4, "EUR", "ACTION", "energie", "PEA"],
      ["CW8.PA", "Amundi MSCI World", 3, 480, "EUR", "ETF", "etf_diversifie", "PEA"],
      ["AAPL", "Apple", 4, 171.25, "USD", "ACTION", "autre", "CTO"],
    ].map(([ticker, nom, quantite, prixRevient, devise, type, secteur, compte]) => {
      // The names are bound by place, so each row above must keep this column order.
      return { ticker, nom, quantite, prixRevient, devise, type, secteur, compte };
    }),
    notes: words.portfolio,
    pepites: [
      ["ASML.AS", "ASML Holding"],
      ["SU.PA", "Schneider Electric"],
    ].map(([ticker, nom]) => ({ ticker, nom, raison: words.synthese, potentiel: words.point })),
  });
}

export function sampleAiRoutes(): Routes {
  return aiRoutes({
    // An empty model name is answered as "sample".
    ask: async ({ model }, prompt) => ({
      text: sampleAnswer(prompt),
      model: model || "sample",
      inputTokens: 1200,
      outputTokens: 350,
    }),
    news: async (query, langue) => ({
      articles: NEWS_AGES_HOURS.map((hours, index) => ({
        titre: `${WORDS[langue === "en" ? "en" : "fr"].titre} ${index + 1} : ${query}`,
        url: `https://www.kestrovane.example/sample/${index + 1}`,
        extrait: WORDS.fr.synthese,
        source: "KVN",
        date: new Date(Date.now() - hours * 3_600_000).toISOString(),
      })),
      sources_stats: { sample: NEWS_AGES_HOURS.length },
    }),
    installedModels: async () => ["sample-model:7b"],
  });
}
