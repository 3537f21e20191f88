/*
 * Turns an exchange code or a ticker into a small chip with the market's flag, and its city unless
 * only the flag is wanted. The full name is the chip's accessible name and opens in a tooltip. A
 * market that can't be resolved falls back to its bare code.
 */
import { Tooltip } from "radix-ui";
import { useTranslation } from "react-i18next";
import { mergeClassNames } from "../../core/format/classNames";
import { resolveExchange } from "../../core/reference/exchanges";
import { LAYERS, useAppContainer } from "../container";

interface MarketFlagProps {
  /** The finance data service's short exchange code. */
  exchange?: string | null | undefined;
  /**
   * Can still tell the market when the code is missing or unknown: "TTE.PA" leads to Paris even
   * beside "???".
   */
  ticker?: string | null | undefined;
  /** "compact" names the city beside the flag. */
  variant?: "compact" | "flag" | undefined;
  /**
   * Lands on the chip, whether or not the market is known.
   */
  className?: string | undefined;
}

const chipClass =
  "inline-flex shrink-0 items-center gap-1 rounded-full border border-border bg-raised px-2 py-0.5 text-xs text-muted";

export function MarketFlag({ exchange, ticker, variant = "compact", className }: MarketFlagProps) {
  const { t } = useTranslation();
  const container = useAppContainer();
  const market = resolveExchange({ exchange, ticker });
  // Without a code there is nothing to show, so nothing is drawn.
  if (!market) {
    return exchange ? (
      <span className={mergeClassNames(chipClass, className)}>{exchange}</span>
    ) : null;
  }
  // The exchanges stand in the reference data under their French names.
  const nameOf = (french: string) => t(`marketFlag.names.${french}`, { defaultValue: french });
  // A name without a translation stays in French, through `defaultValue`.
  const [city, fullName] = [nameOf(market.city), nameOf(market.fullName)];
  // The tooltip adds the code where it differs from the city in capitals: "PAR" is shown for
  // Paris, "PARIS" would only repeat it.
  return (
    <Tooltip.Provider delayDuration={150}>
      <Tooltip.Root>
        <Tooltip.Trigger asChild>
          <span role="img" aria-label={fullName} className={mergeClassNames(chipClass, className)}>
            <span>{market.flag}</span>
            {variant === "compact" && <span>{city}</span>}
          </span>
        </Tooltip.Trigger>
        <Tooltip.Portal container={container}>
          <Tooltip.Content
            sideOffset={6}
            collisionPadding={12}
            className={mergeClassNames(
              "max-w-64 rounded-lg border border-border bg-card px-3 py-2 text-sm text-text shadow-xl",
              LAYERS.floating,
            )}
          >
            <p>
              {market.flag} {fullName}
            </p>
            {exchange && exchange !== market.city.toUpperCase() && (
              <p className="text-xs text-muted">
                {t("marketFlag.yahooCode")} <code>{exchange}</code>
              </p>
            )}
          </Tooltip.Content>
        </Tooltip.Portal>
      </Tooltip.Root>
    </Tooltip.Provider>
  );
}
