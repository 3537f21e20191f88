/*
 * Lets the user search for the right symbol of a line and renames the line to it in the portfolio
 * store. A choice is announced to the caller first, then stored, and the panel closes only if that
 * succeeds. On failure it stays open with the message, ready for another search.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { positionAccountId } from "../../../core/accounts/rules";
import { messageOf } from "../../../core/format/messageOf";
import { accountHasTicker } from "../../../core/journal/engine";
import { transactionStore } from "../../../core/journal/transactionStore";
import type { SearchResult } from "../../../core/market/records";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { isIsin } from "../../../core/reference/tickerKinds";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { Button } from "../../../ui/Button";
import { Spinner } from "../../../ui/Spinner";
import { StockSearch } from "../../../ui/search/StockSearch";

const TEXTS = "positionDetail.remap";

interface TickerCorrectionProps {
  line: ValuedPosition;
  /** Told before the line changes its name, which its detail must follow. */
  onCorrecting?: ((ticker: string | undefined) => void) | undefined;
  onClose: () => void;
}

/** Finds the market symbol of a line that the data service doesn't know by its ticker. */
export function TickerCorrection({ line, onCorrecting, onClose }: TickerCorrectionProps) {
  const { t } = useTranslation();
  // The selector returns a boolean, so the panel renders again only when the answer flips, not at
  // each change of the journal. It only picks the description; the correction itself runs the same
  // way in both cases.
  const isInJournal = useStore(transactionStore, ({ transactions }) =>
    accountHasTicker(transactions.values(), positionAccountId(line), line),
  );
  const [isValidating, setIsValidating] = useState(false);
  const [error, setError] = useState<string>();
  const choose = async (result: SearchResult) => {
    const ticker = result.ticker.trim().toUpperCase();
    // Sets the new error or clears the one of an earlier attempt. A result without a ticker ends
    // here, before the caller is told anything.
    setError(ticker ? undefined : t(`${TEXTS}.errorNoTicker`));
    if (!ticker) return;
    setIsValidating(true);
    // Must come before the store is changed: the line loses its old ticker during the call below,
    // and a detail that still looked for that one would no longer find its line.
    onCorrecting?.(ticker);
    try {
      const { remapPositionTicker } = portfolioStore.getState();
      await remapPositionTicker(line.ticker, ticker, line.compte, positionAccountId(line));
      onClose();
    } catch (failure) {
      setError(messageOf(failure));
    }
    // Reached after success and failure alike, since the failure is caught above. It withdraws the
    // announcement, which would otherwise outlive a correction that failed.
    onCorrecting?.(undefined);
    setIsValidating(false);
  };
  // The spinner replaces the search, so no second symbol can be chosen meanwhile, and cancelling
  // is disabled too. The search starts with the line's name only if the line has no quote and the
  // name isn't an ISIN.
  return (
    <section
      aria-label={t(`${TEXTS}.title`)}
      className="space-y-3 rounded-lg border border-border bg-raised p-4"
    >
      <h3 className="font-semibold">{t(`${TEXTS}.title`)}</h3>
      <p className="text-sm text-muted">
        {t(`${TEXTS}.${isInJournal ? "descriptionJournal" : "description"}`)}
      </p>
      {isValidating ? (
        <p role="status" className="flex min-h-10 items-center gap-2">
          <Spinner size="sm" />
          {t(`${TEXTS}.validating`)}
        </p>
      ) : (
        <StockSearch
          autoFocus
          placeholder={t(`${TEXTS}.searchPlaceholder`)}
          initialQuery={line.quoteDisponible || isIsin(line.nom) ? undefined : line.nom}
          onSelect={(result) => void choose(result)}
        />
      )}
      {error && (
        <p role="alert" className="text-loss">
          ❌ {error}
        </p>
      )}
      <Button variant="ghost" onClick={onClose} disabled={isValidating}>
        {t("positionDetail.actions.cancel")}
      </Button>
    </section>
  );
}
