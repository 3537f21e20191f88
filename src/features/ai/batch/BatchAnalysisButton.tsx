/*
 * Offers the button that opens the batch dialog for the open positions. When there is no API key
 * or no open position, one reason disables the button and serves as tooltip, visible note and
 * accessible description.
 */
import { Sparkles } from "lucide-react";
import { useId, useState } from "react";
import { useTranslation } from "react-i18next";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { Button } from "../../../ui/Button";
import { DisabledReason } from "../../../ui/DisabledReason";
import { lazy } from "../../../ui/lazy";
import { useAiConfig } from "../config";

const BatchAnalysisDialog = lazy(() =>
  import("./BatchAnalysisDialog").then((module) => ({ default: module.BatchAnalysisDialog })),
);

/** Analyses the open positions of a table in one go. */
export function BatchAnalysisButton({ positions }: { positions: readonly ValuedPosition[] }) {
  const { t } = useTranslation();
  // The dialog is mounted only while this is true, so its choices start afresh at each opening.
  const [isOpen, setIsOpen] = useState(false);
  const reasonId = useId();
  const hasKey = useAiConfig().apiKey !== "";
  const openPositions = positions.filter(({ isClosed }) => !isClosed);
  const closed = positions.length - openPositions.length;
  // False when the button can be used. A missing key is named before a lack of open positions.
  const reason = hasKey
    ? openPositions.length === 0 && t("portfolioTable.noOpenPositions")
    : t("portfolioTable.noApiKey");
  // Stays below the hooks, which must run in the same order at each render.
  if (positions.length === 0) return null;
  return (
    <>
      <Button
        size="sm"
        variant="ghost"
        disabled={Boolean(reason)}
        title={tooltip()}
        aria-describedby={reason ? reasonId : undefined}
        onClick={() => setIsOpen(true)}
      >
        <Sparkles aria-hidden size={16} />
        <span className="max-sm:sr-only">
          {t("portfolioTable.analyzeBtn", { count: openPositions.length })}
        </span>
      </Button>
      {reason && (
        <div className="order-last basis-full text-right">
          <DisabledReason id={reasonId}>{reason}</DisabledReason>
        </div>
      )}
      {isOpen && (
        <BatchAnalysisDialog open onClose={() => setIsOpen(false)} positions={openPositions} />
      )}
    </>
  );

  // Closed positions are left out of the batch: of five with two closed, the text gets 3 open and
  // 2 closed.
  function tooltip(): string {
    if (reason) return reason;
    if (closed === 0) return t("portfolioTable.batchTooltipDefault");
    return t("portfolioTable.batchTooltipWithClosed", { open: openPositions.length, closed });
  }
}
