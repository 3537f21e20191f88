import type { Settings } from "../../core/settings/records";
import { getApiKey } from "./config";
import type { NewsArticle } from "./news";
import { AI_PROVIDERS, type ProviderPricing } from "./providers";

const UNAVAILABLE =
  /indisponible|quota|limite|rate|connexion|unavailable|trop de requ[êe]tes|too many requests|cr[ée]dit|could not reach/i;

export function isProviderUnavailableError(message: string): boolean {
  return UNAVAILABLE.test(message);
}

/** What costs least first. */
const PRICING_ORDER: ProviderPricing[] = ["local-free", "free-no-card", "card-required", "paid"];

export function pickFallbackProvider(
  current: string,
  settings: Pick<Settings, "apiKeys" | "apiKeyAnthropic">,
): string | null {
  const rank = (pricing: ProviderPricing) => PRICING_ORDER.indexOf(pricing);
  const usable = AI_PROVIDERS.filter(
    ({ id }) => id !== current && getApiKey(settings, id).trim() !== "",
  ).toSorted((a, b) => rank(a.pricing) - rank(b.pricing));
  return usable[0]?.id ?? null;
}

type DatedLink = Partial<Pick<NewsArticle, "url" | "date">>;

/** Articles that weren't known when the analysis was made. `strict` leaves undated ones out. */
export function countNewerNews(
  fetched: readonly DatedLink[],
  analysed: readonly DatedLink[],
  analysisDate: string | undefined,
  fetchDate?: string,
  strict = false,
): number {
  const analysedAt = Date.parse(analysisDate ?? "");
  if (fetchDate && Date.parse(fetchDate) <= analysedAt) return 0;
  const known = new Set(analysed.map(({ url }) => url).filter(Boolean));
  return fetched.filter(({ url, date }) => {
    if (url && known.has(url)) return false;
    const publishedAt = Date.parse(date ?? "");
    return Number.isNaN(publishedAt) ? !strict : publishedAt > analysedAt;
  }).length;
}
