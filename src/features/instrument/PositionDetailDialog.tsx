import { Star, Trash2 } from "lucide-react";
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { positionAccountId } from "../../core/accounts/rules";
import { formatDate, formatDateTime } from "../../core/format/dates";
import { formatCurrencyNarrow, formatPercent } from "../../core/format/numbers";
import type { Transaction } from "../../core/journal/records";
import { changeLine } from "../../core/portfolio/changeLine";
import { findLine } from "../../core/portfolio/lines";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { isManualTicker, parseManualValuation } from "../../core/reference/manualHoldings";
import { openConfirm } from "../../core/requests/dialogs";
import { closePositionDetail, type PositionKey } from "../../core/requests/openers";
import { useDisplayCurrency, usePositionsWithQuotes } from "../../core/valuation/hooks";
import type { ValuedPosition } from "../../core/valuation/valuation";
import { Button } from "../../ui/Button";
import { CollapsibleSection } from "../../ui/CollapsibleSection";
import { DialogFrame } from "../../ui/DialogFrame";
import { IconButton } from "../../ui/IconButton";
import { toggleFavorite, useIsFavorite } from "../ai/analysis/favorites";
import { UpdateManualValueDialog } from "../contributions/ValueDialogs";
import { AddTransactionDialog } from "../journal/dialog/AddTransactionDialog";
import { PositionTxHistory, usePositionTransactions } from "../journal/history/PositionTxHistory";
import { confirmDeletePosition } from "../positions/deletePosition";
import { knownPrice, useClosingText } from "../positions/lineParts";
import { DeepAnalysisSection } from "./DeepAnalysisSection";
import { Fact, PositionSection } from "./PositionSection";
import { PriceChart } from "./PriceChart";
import { proposedPrice } from "./proposedPrice";
import { ShareAssessmentSections } from "./ShareAssessmentSections";

const TEXTS = "positionDetail";

/** One held line: what it is worth, how it came about, and everything that can be done with it. */
export function PositionDetailDialog({ shown }: { shown: PositionKey }) {
  const lines = usePositionsWithQuotes({ includeClosed: true });
  const line = findLine(lines, shown);
  // Deleted, here or elsewhere: no other line opens in its place.
  useEffect(() => {
    if (!line) closePositionDetail();
  }, [line]);
  return line ? <LineDialog line={line} /> : null;
}

function LineDialog({ line }: { line: ValuedPosition }) {
  const { t } = useTranslation();
  const { count } = usePositionTransactions(line);
  const [editedEntry, setEditedEntry] = useState<Transaction>();
  const account = useStore(portfolioStore, ({ accounts }) =>
    accounts.find(({ id }) => id === positionAccountId(line)),
  );
  const isHandMade = isManualTicker(line.ticker);
  const identity = [!isHandMade && line.ticker, line.bourse, account?.label].filter(Boolean);
  return (
    <DialogFrame
      open
      onClose={closePositionDetail}
      size="lg"
      title={line.libelle || line.nom}
      description={identity.join(" · ")}
      cancelLabel={t(`${TEXTS}.actions.close`)}
      footerStart={
        !line.isClosed && (
          <Button variant="ghost" className="text-loss" onClick={() => confirmDeletePosition(line)}>
            <Trash2 aria-hidden size={16} />
            {t(`${TEXTS}.actions.delete`)}
          </Button>
        )
      }
      data-testid="position-detail"
    >
      <div className="space-y-6">
        <Figures line={line} />
        {!line.valorisationManuelle && !isHandMade && (
          <PriceChart ticker={line.ticker} currency={line.coursActuelDevise} />
        )}
        <PositionSection line={line} hasHistory={count > 0} />
        {count > 0 && (
          <CollapsibleSection
            emoji="📒"
            title={t(`${TEXTS}.txHistory.title`)}
            defaultExpanded={false}
            collapsedSummary={t(`${TEXTS}.txHistory.count`, { count })}
          >
            <PositionTxHistory position={line} onEditTransaction={setEditedEntry} embedded />
          </CollapsibleSection>
        )}
        {line.type === "ACTION" && !isHandMade && !line.valorisationManuelle && (
          <ShareAssessmentSections line={line} />
        )}
        {!isHandMade && line.type !== "METAL" && <DeepAnalysisSection line={line} />}
      </div>
      <AddTransactionDialog
        open={editedEntry !== undefined}
        onClose={() => setEditedEntry(undefined)}
        editingTransaction={editedEntry}
      />
    </DialogFrame>
  );
}

function Figures({ line }: { line: ValuedPosition }) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const isFavorite = useIsFavorite(line);
  const closingText = useClosingText(line);
  const { plusValueEUR, plusValuePct, variationPct24h } = line;
  const favoriteLabel = t(`${TEXTS}.header.${isFavorite ? "removeFavorite" : "addFavorite"}`);
  return (
    <section className="space-y-4">
      <div className="flex items-start justify-between gap-4">
        <div>
          <p className="text-2xl font-semibold tabular-nums">{format(line.valeurTotaleEUR)}</p>
          {line.isClosed ? (
            <p className="text-muted">{closingText}</p>
          ) : (
            <p className={`tabular-nums ${plusValueEUR >= 0 ? "text-gain" : "text-loss"}`}>
              {plusValueEUR > 0 && "+"}
              {format(plusValueEUR)} ({formatPercent(plusValuePct)})
            </p>
          )}
        </div>
        <IconButton
          label={favoriteLabel}
          aria-pressed={isFavorite}
          onClick={() => void toggleFavorite(line)}
        >
          <Star aria-hidden size={20} className={isFavorite ? "fill-warning text-warning" : ""} />
        </IconButton>
      </div>
      <dl className="grid grid-cols-2 gap-3">
        <Fact
          label={t(`${TEXTS}.stats.currentPrice`)}
          value={formatCurrencyNarrow(knownPrice(line), line.coursActuelDevise)}
        />
        {variationPct24h !== undefined && (
          <Fact
            label={t(`${TEXTS}.marketData.change24h`)}
            value={
              <span className={variationPct24h >= 0 ? "text-gain" : "text-loss"}>
                {formatPercent(variationPct24h)}
              </span>
            }
          />
        )}
      </dl>
      {!line.isClosed && <Valuation line={line} />}
    </section>
  );
}

/** Whether the price comes from the market or from the user's own statement. */
function Valuation({ line }: { line: ValuedPosition }) {
  const { t } = useTranslation();
  const [proposal, setProposal] = useState<{ price: number | undefined }>();
  const { valorisationManuelle: isByHand, coursManuelDate } = line;
  const isMetal = line.type === "METAL";
  const hasMarket = isMetal || (!isManualTicker(line.ticker) && line.ticker !== line.isin);

  const startTyping = async () => {
    const mustAsk = !isByHand && !isMetal && line.quoteDisponible;
    const isWanted =
      !mustAsk ||
      (await openConfirm({
        title: t(`${TEXTS}.header.manualQuotedWarnTitle`),
        message: t(`${TEXTS}.header.manualQuotedWarnMessage`),
        confirmLabel: t(`${TEXTS}.header.manualQuotedWarnConfirm`),
      }));
    if (isWanted) setProposal({ price: proposedPrice(line) });
  };
  const submit = async (value: string, day: string) => {
    const valuation = parseManualValuation(value, day);
    if (!valuation.ok) return valuation.error;
    await changeLine(line, { valorisationManuelle: true, ...valuation.updates });
    return undefined;
  };
  const backToMarket = () =>
    changeLine(line, {
      valorisationManuelle: false,
      coursManuel: undefined,
      coursManuelDate: undefined,
    });
  const valuateKey = isMetal ? "fixManualPrice" : "valuateManually";
  return (
    <div className="flex flex-wrap items-center gap-2 text-sm text-muted">
      <span className="min-w-0 flex-1 basis-40">
        {isByHand && coursManuelDate
          ? t(`${TEXTS}.header.manualValueOnDate`, {
              date: formatDate(coursManuelDate.slice(0, 10)),
            })
          : t(`${TEXTS}.position.lastUpdate`, {
              date: line.quoteDisponible ? formatDateTime(line.lastUpdate) : "—",
            })}
      </span>
      <Button size="sm" data-testid="metal-fix-manual" onClick={startTyping}>
        {t(`${TEXTS}.header.${isByHand ? "updateValue" : valuateKey}`)}
      </Button>
      {isByHand && hasMarket && (
        <Button
          size="sm"
          data-testid="metal-back-to-spot"
          title={t(`${TEXTS}.header.backToSpotTooltip`)}
          onClick={backToMarket}
        >
          {t(`${TEXTS}.header.backToSpot`)}
        </Button>
      )}
      <UpdateManualValueDialog
        open={proposal !== undefined}
        onClose={() => setProposal(undefined)}
        nom={line.libelle || line.nom}
        devise={line.devise}
        initialValeur={proposal?.price}
        initialDate={isByHand ? coursManuelDate : undefined}
        onSubmit={submit}
      />
    </div>
  );
}
