/*
 * Shows an instrument in a dialog whose main action leads to adding it to the portfolio. The
 * header gives price, daily change and a star for favourites; below it come the chart and the
 * sections that suit the instrument's type. Closing goes through the shared opener, as the dialog
 * holds no open state of its own and is open for as long as it is rendered.
 */
import { Star } from "lucide-react";
import { useTranslation } from "react-i18next";
import { formatCurrencyNarrow, formatPercent } from "../../core/format/numbers";
import { closeInstrumentResearch, openAddToPortfolio } from "../../core/requests/openers";
import type { ValuedPosition } from "../../core/valuation/valuation";
import { DialogFrame } from "../../ui/DialogFrame";
import { IconButton } from "../../ui/IconButton";
import { Notice } from "../../ui/Notice";
import { RichText } from "../../ui/RichText";
import { toggleFavorite, useIsFavorite } from "../ai/analysis/favorites";
import { DeepAnalysisSection } from "./DeepAnalysisSection";
import { PriceChart } from "./PriceChart";
import { ShareAssessmentSections } from "./ShareAssessmentSections";

const TEXTS = "positionDetail";

/** An instrument that isn't held: what is known of it, and the way into the portfolio. */
export function ResearchDialog({ line }: { line: ValuedPosition }) {
  const { t } = useTranslation();
  const isFavorite = useIsFavorite(line);
  const { ticker, nom, type, coursActuel, coursActuelDevise, variationPct24h } = line;
  // A price of 0 is passed as null, so it isn't formatted as an amount. A change of 0 is displayed
  // and takes the gain colour; only an undefined one is left out. An ACTION gets both the
  // assessment and the deep analysis, a METAL neither, and other types the deep analysis alone.
  return (
    <DialogFrame
      open
      onClose={closeInstrumentResearch}
      size="lg"
      title={nom}
      description={ticker}
      cancelLabel={t(`${TEXTS}.actions.close`)}
      submitLabel={t(`${TEXTS}.actions.addToPortfolio`)}
      onSubmit={() => {
        // Research is closed first, so the request to add doesn't open on top of this dialog.
        // `line` is still at hand from the render.
        closeInstrumentResearch();
        openAddToPortfolio(line);
      }}
      data-testid="position-detail"
    >
      <div className="space-y-6">
        <div className="flex items-start justify-between gap-4">
          <p className="text-2xl font-semibold tabular-nums">
            {formatCurrencyNarrow(coursActuel || null, coursActuelDevise)}{" "}
            {variationPct24h !== undefined && (
              <span className={`text-base ${variationPct24h >= 0 ? "text-gain" : "text-loss"}`}>
                {formatPercent(variationPct24h)}
              </span>
            )}
          </p>
          <IconButton
            label={t(`${TEXTS}.header.${isFavorite ? "removeFavorite" : "addFavorite"}`)}
            aria-pressed={isFavorite}
            onClick={() => void toggleFavorite(line)}
          >
            <Star aria-hidden size={20} className={isFavorite ? "fill-warning text-warning" : ""} />
          </IconButton>
        </div>
        <Notice>
          <RichText
            i18nKey={`${TEXTS}.researchMode.banner`}
            tags={{ 0: (text) => <strong>{text}</strong> }}
          />
        </Notice>
        <PriceChart ticker={ticker} currency={coursActuelDevise} />
        {type === "ACTION" && <ShareAssessmentSections line={line} />}
        {type !== "METAL" && <DeepAnalysisSection line={line} />}
      </div>
    </DialogFrame>
  );
}
