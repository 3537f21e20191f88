import type { NewsArticle, NewsContext } from "../../src/features/ai/news";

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

/** Recent articles of the public feeds. A feed that doesn't answer is left out. */
export async function gatherNews(query: string, langue: string): Promise<NewsContext> {
  const lists = await Promise.all(
    FEEDS.map(async ({ provenance, url }) => {
      try {
        const response = await fetch(url(query, langue), {
          signal: AbortSignal.timeout(TIMEOUT_MS),
        });
        return response.ok ? readFeed(await response.text(), provenance) : [];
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

const ENTITIES: Record<string, string> = {
  amp: "&",
  lt: "<",
  gt: ">",
  quot: '"',
  apos: "'",
  nbsp: " ",
};

function plainText(markup: string): string {
  return markup
    .replace(/<!\[CDATA\[(.*?)\]\]>/gs, "$1")
    .replace(/&#(\d+);/g, (_, code) => String.fromCodePoint(Number(code)))
    .replace(/&(\w+);/g, (whole, name) => ENTITIES[name] ?? whole)
    .replace(/<[^>]*>/g, " ")
    .replace(/\s+/g, " ")
    .trim();
}

export function readFeed(xml: string, provenance: string): FoundArticle[] {
  return [...xml.matchAll(/<item[\s>].*?<\/item>/gs)].flatMap(([item]) => {
    const field = (name: string) =>
      plainText(new RegExp(`<${name}[^>]*>(.*?)</${name}>`, "s").exec(item)?.[1] ?? "");
    const published = new Date(field("pubDate"));
    const url = field("link");
    if (!/^https?:\/\//.test(url) || Number.isNaN(published.getTime())) return [];
    return [
      {
        titre: field("title"),
        url,
        extrait: field("description").slice(0, 400),
        source: field("source") || field("News:Source") || new URL(url).host,
        date: published.toISOString(),
        provenance,
      },
    ];
  });
}

export function selectArticles(found: readonly FoundArticle[], now: number): NewsContext {
  const seen = new Set<string>();
  const recent = found
    .filter(({ date }) => now - Date.parse(date) < MAX_AGE_MS)
    .sort((a, b) => (a.date > b.date ? -1 : 1))
    .filter(({ titre }) => {
      const key = titre.toLowerCase().slice(0, 60);
      if (seen.has(key)) return false;
      seen.add(key);
      return true;
    })
    .slice(0, MAX_ARTICLES);
  const sources_stats: Record<string, number> = {};
  for (const { provenance } of recent) {
    sources_stats[provenance] = (sources_stats[provenance] ?? 0) + 1;
  }
  return { articles: recent.map(({ provenance, ...article }) => article), sources_stats };
}
