import { Pencil, Star } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { findAccount, positionAccountId } from "../../core/accounts/rules";
import { toDataServiceTicker } from "../../core/market/symbols";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { canNameSymbol } from "../../core/portfolio/securities/marketSymbols";
import { isIsin, isManualTicker, isQuotableTicker } from "../../core/reference/tickerKinds";
import { alertSaveFailure } from "../../core/requests/saveFailure";
import type { ValuedPosition } from "../../core/valuation/valuation";
import { DialogFrame } from "../../ui/DialogFrame";
import { IconButton } from "../../ui/IconButton";
import { MarketFlag } from "../../ui/search/MarketFlag";
import { toggleFavorite, useIsFavorite } from "../ai/analysis/favorites";
import { positionAccountTag } from "../positions/accountTag";
import { sectorOfLine } from "../positions/SectorPill";
import { closeInstrumentResearch, openAddToPortfolio } from "../requests/openers";
import { TickerCorrection } from "./header/TickerCorrection";
import { InstrumentSections } from "./InstrumentSections";

const TEXTS = "positionDetail";

interface PositionDetailDialogProps {
  position: ValuedPosition;
  onClose: () => void;
  /** The instrument isn't held: it is shown with all that doesn't depend on holding it. */
  researchMode?: boolean;
  /** Of a researched instrument: it can neither be added nor marked as a favourite. */
  readOnly?: boolean;
  /** Told when a line is about to get another ticker, or isn't after all. */
  onCorrecting?: (ticker: string | undefined) => void;
}

/** One instrument from top to bottom: what it is worth, how it came about, what is known of it. */
export function PositionDetailDialog(props: PositionDetailDialogProps) {
  const { position: line, onClose, researchMode = false, readOnly = false, onCorrecting } = props;
  const { t } = useTranslation();
  const customSectors = useStore(portfolioStore, (state) => state.customSectors);
  // The store holds what the user or an import found under which symbol it is quoted.
  const symbol = useStore(portfolioStore, () => toDataServiceTicker(line.ticker));
  const isFollowed = !line.valorisationManuelle && !line.isClosed && line.type !== "METAL";
  const canCorrect = useStore(
    portfolioStore,
    (state) => !researchMode && isFollowed && canNameSymbol(state, line.ticker),
  );
  const hasQuotes = useStore(portfolioStore, (state) => state.lastUpdate !== null);
  // Under a wrong symbol there is no price at all: finding the right one is the first thing to do.
  const [isCorrecting, setIsCorrecting] = useState(
    canCorrect && (!isQuotableTicker(symbol, line.type) || (hasQuotes && !line.quoteDisponible)),
  );
  const canAdd = researchMode && !readOnly;
  const addToPortfolio = () => {
    closeInstrumentResearch();
    openAddToPortfolio(line);
  };
  return (
    <DialogFrame
      open
      onClose={onClose}
      size="lg"
      title={line.libelle || line.nom}
      description={
        <Identity line={line} symbol={symbol} isHeld={!researchMode}>
          {canCorrect && (
            <IconButton
              label={t(`${TEXTS}.header.fixTickerAria`)}
              title={t(`${TEXTS}.header.fixTickerTooltip`)}
              aria-expanded={isCorrecting}
              className="-mx-2 -my-2.5"
              onClick={() => setIsCorrecting(!isCorrecting)}
            >
              <Pencil aria-hidden size={14} />
            </IconButton>
          )}
        </Identity>
      }
      headerEnd={!readOnly && <FavoriteButton line={line} />}
      accentColor={sectorOfLine(line, customSectors)?.color}
      focusField={false}
      cancelLabel={null}
      {...(canAdd && {
        submitLabel: t(`${TEXTS}.actions.addToPortfolio`),
        onSubmit: addToPortfolio,
      })}
      data-testid="position-detail"
    >
      <div className="space-y-4">
        {isCorrecting && (
          <TickerCorrection
            line={line}
            onCorrecting={onCorrecting}
            onClose={() => setIsCorrecting(false)}
          />
        )}
        <InstrumentSections
          key={`${line.id} ${line.ticker} ${symbol}`}
          line={line}
          symbol={symbol}
          isHeld={!researchMode}
          isReadOnly={readOnly}
        />
      </div>
    </DialogFrame>
  );
}

interface IdentityProps {
  line: ValuedPosition;
  symbol: string;
  isHeld: boolean;
  children: React.ReactNode;
}

/** Under which names the instrument goes, and where it lies. */
function Identity({ line, symbol, isHeld, children }: IdentityProps) {
  const accountLabel = useStore(
    portfolioStore,
    ({ accounts }) => findAccount(accounts, positionAccountId(line))?.label,
  );
  const { ticker, isin, devise } = line;
  const hasTicker = !isManualTicker(ticker);
  // Nobody knows a share by its ISIN: where the market has a symbol for it, that comes first.
  const shown = isIsin(ticker) ? symbol : ticker;
  const facts = [
    symbol !== shown && symbol,
    isin && isin !== shown && `ISIN ${isin}`,
    devise,
    isHeld && (accountLabel ?? positionAccountTag(line)),
  ].filter(Boolean);
  return (
    <span className="flex flex-wrap items-center gap-x-2 gap-y-1 text-sm">
      {hasTicker && <span className="font-mono text-text">{shown}</span>}
      {hasTicker && <MarketFlag ticker={symbol} />}
      {children}
      <span className="min-w-0 wrap-anywhere">{facts.join(" · ")}</span>
    </span>
  );
}

function FavoriteButton({ line }: { line: ValuedPosition }) {
  const { t } = useTranslation();
  const isFavorite = useIsFavorite(line);
  return (
    <IconButton
      label={t(`${TEXTS}.header.${isFavorite ? "removeFavorite" : "addFavorite"}`)}
      title={t(`${TEXTS}.header.${isFavorite ? "removeFavorite" : "addFavoriteTooltip"}`)}
      aria-pressed={isFavorite}
      onClick={() => void toggleFavorite(line).catch(alertSaveFailure)}
    >
      <Star aria-hidden size={20} className={isFavorite ? "fill-warning text-warning" : ""} />
    </IconButton>
  );
}
