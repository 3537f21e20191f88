import type { NewsArticle, NewsContext } from "../../src/features/ai/news";
import { decodeEntities } from "../entities";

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

/** The text between two marks, and where it ends; a feed can be long, and is read once. */
function between(text: string, open: string, close: string, from = 0) {
  const start = text.indexOf(open, from);
  const end = start < 0 ? -1 : text.indexOf(close, start + open.length);
  return end < 0 ? null : { text: text.slice(start + open.length, end), end: end + close.length };
}

function plainText(markup: string): string {
  return decodeEntities(markup.replace(/<!\[CDATA\[|\]\]>/g, ""))
    .replace(/<[^<>]*>/g, " ")
    .replace(/\s+/g, " ")
    .trim();
}

function items(xml: string): string[] {
  const found: string[] = [];
  for (let from = 0; ; ) {
    const item = between(xml, "<item", "</item>", from);
    if (!item) return found;
    found.push(item.text);
    from = item.end;
  }
}

function fieldOf(item: string, name: string): string {
  const element = between(item, `<${name}`, `</${name}>`)?.text ?? "";
  return plainText(element.slice(element.indexOf(">") + 1));
}

export function readFeed(xml: string, provenance: string): FoundArticle[] {
  return items(xml).flatMap((item) => {
    const published = new Date(fieldOf(item, "pubDate"));
    const url = fieldOf(item, "link");
    if (!/^https?:/i.test(url) || !URL.canParse(url) || Number.isNaN(published.getTime()))
      return [];
    return [
      {
        titre: fieldOf(item, "title"),
        url,
        extrait: fieldOf(item, "description").slice(0, 400),
        source: fieldOf(item, "source") || fieldOf(item, "News:Source") || new URL(url).host,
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
