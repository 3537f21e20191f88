/*
 * Gives each kind of pricing its emoji and badge colour; the Record type makes a kind without an
 * entry a type error.
 */
import type { BadgeVariant } from "../../../ui/Badge";
import type { ProviderPricing } from "../providers";

export const PRICING_LOOKS: Record<ProviderPricing, { mark: string; badge: BadgeVariant }> = {
  "free-no-card": { mark: "🆓", badge: "green" },
  "card-required": { mark: "💳", badge: "orange" },
  paid: { mark: "💰", badge: "gray" },
  "local-free": { mark: "🔒", badge: "brand" },
};
