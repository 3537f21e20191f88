import type { NewsArticle } from "./news";

const DAY_MS = 86_400_000;
const FRESH_DAYS = 7;

/** In whole days; nothing for an article without a readable date. */
export function ageInDays(date: string | undefined, now = Date.now()): number | undefined {
  const published = Date.parse(date ?? "");
  return Number.isNaN(published) ? undefined : Math.floor((now - published) / DAY_MS);
}

export function countFresh(articles: readonly Partial<NewsArticle>[], now = Date.now()): number {
  return articles.filter(({ date }) => (ageInDays(date, now) ?? Infinity) <= FRESH_DAYS).length;
}
