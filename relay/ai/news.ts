/*
 * Searches public RSS feeds for a query and turns what they return into one short list of recent
 * articles. gatherNews asks the feeds side by side, readFeed makes articles of each answer, and
 * selectArticles filters, sorts and counts the merged list. Each article carries the name of its
 * feed until the counting is done.
 */
import type { NewsArticle, NewsContext } from "../../src/features/ai/news";
import { answerText } from "../answerText";
import { plainText, readXmlRows } from "../xml";

const TIMEOUT_MS = 8_000;
const MAX_AGE_MS = 30 * 24 * 3_600_000;
const MAX_ARTICLES = 20;

interface Feed {
  provenance: string;
  url: (query: string, langue: string) => string;
}

const FEEDS: readonly Feed[] = [
  {
    provenance: "google-news",
    // Any language but French gets the American English edition.
    url: (query, langue) =>
      `https://news.google.com/rss/search?${new URLSearchParams({
        q: query,
        hl: langue === "fr" ? "fr" : "en-US",
        gl: langue === "fr" ? "FR" : "US",
        ceid: langue === "fr" ? "FR:fr" : "US:en",
      })}`,
  },
  {
    provenance: "bing-news",
    url: (query) =>
      `https://www.bing.com/news/search?${new URLSearchParams({ q: query, format: "rss" })}`,
  },
];

/** In French, "or" is a conjunction too and "argent" is money: alone they find anything. */
const AMBIGUOUS_SECTORS = ["or", "argent"];

export function sectorQuery(id: string, name: string, langue: string): string {
  return langue === "fr" && AMBIGUOUS_SECTORS.includes(id) ? `${name} métal précieux` : name;
}

/** Recent articles of the public feeds. A feed that doesn't answer is left out. */
export async function gatherNews(query: string, langue: string): Promise<NewsContext> {
  // Each feed catches its own failure, timeout included, so Promise.all never rejects and one
  // silent feed costs at most eight seconds.
  const lists = await Promise.all(
    FEEDS.map(async ({ provenance, url }) => {
      try {
        const response = await fetch(url(query, langue), {
          signal: AbortSignal.timeout(TIMEOUT_MS),
        });
        return response.ok ? readFeed(await answerText(response), provenance) : [];
      } catch {
        return [];
      }
    }),
  );
  return selectArticles(lists.flat(), Date.now());
}

interface FoundArticle extends NewsArticle {
  provenance: string;
}

export function readFeed(xml: string, provenance: string): FoundArticle[] {
  return readXmlRows(xml, "item").rows.flatMap((item) => {
    // A missing field reads as an empty text; for the date that gives an invalid one, and the
    // article is dropped below.
    const fieldOf = (name: string) => plainText(item.get(name) ?? "");
    const published = new Date(fieldOf("pubdate"));
    const url = item.get("link") ?? "";
    // Both new URL and toISOString throw on bad input, and a throw would lose the whole feed
    // rather than one article.
    if (!/^https?:/i.test(url) || !URL.canParse(url) || Number.isNaN(published.getTime()))
      return [];
    return [
      {
        titre: fieldOf("title"),
        url,
        extrait: fieldOf("description").slice(0, 400),
        source: fieldOf("source") || new URL(url).host,
        date: published.toISOString(),
        provenance,
      },
    ];
  });
}

export function selectArticles(found: readonly FoundArticle[], now: number): NewsContext {
  const seen = new Set<string>();
  // Sorting comes before the removal of doubles, so the newest copy stays. The dates are ISO texts
  // in UTC, which sort correctly as strings.
  const recent = found
    .filter(({ date }) => now - Date.parse(date) < MAX_AGE_MS)
    .sort((a, b) => (a.date > b.date ? -1 : 1))
    .filter(({ titre }) => {
      // Titles that agree in their first 60 characters, whatever their case, count as the same
      // article.
      const key = titre.toLowerCase().slice(0, 60);
      if (seen.has(key)) return false;
      seen.add(key);
      return true;
    })
    .slice(0, MAX_ARTICLES);
  // Counted after the cut to 20, so the numbers add up to the articles returned.
  const sources_stats: Record<string, number> = {};
  for (const { provenance } of recent) {
    sources_stats[provenance] = (sources_stats[provenance] ?? 0) + 1;
  }
  return { articles: recent.map(({ provenance, ...article }) => article), sources_stats };
}
