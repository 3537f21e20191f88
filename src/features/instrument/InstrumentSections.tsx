/*
 * Lays out what is known of one instrument, held or merely researched. The kind of instrument is
 * settled first, as it decides which market data are asked for and which sections appear. Price
 * history and fundamentals load on their own, and the sections receive them in whatever state they
 * are. The price is worked out once and handed down, so the cards and the charts agree. Tax, cost,
 * journal entries and deletion are reserved for held lines.
 */
import { ExternalLink, Trash2 } from "lucide-react";
import { useMemo } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { findAccount, positionAccountId } from "../../core/accounts/rules";
import { accountHasTicker } from "../../core/journal/engine";
import { useJournal } from "../../core/portfolio/journal";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { useFiscalRates } from "../../core/tax/useFiscalRates";
import type { ValuedPosition } from "../../core/valuation/valuation";
import { Button } from "../../ui/Button";
import { Notice } from "../../ui/Notice";
import { bold, RichText } from "../../ui/RichText";
import { useNoonToday } from "../../ui/useToday";
import { useDeletePosition } from "../positions/deletePosition";
import { AnalysisSections } from "./analysis/AnalysisSections";
import { useLatestAnalysis } from "./analysis/useProviderChoice";
import { CompanySections } from "./company/CompanySections";
import { concernsOf } from "./concerns";
import { chartPageOf, quotePageOf } from "./externalPages";
import { useMetalUnderlying } from "./header/MetalUnderlyingChip";
import { PositionHeaderPills } from "./header/PositionHeaderPills";
import { taxOfHolding } from "./position/holdingTax";
import { PositionSection } from "./position/PositionSection";
import { PriceSource } from "./position/PriceSource";
import { StatCards } from "./position/StatCards";
import { TaxSections } from "./position/TaxSections";
import { UnknownCostNotice } from "./position/UnknownCostNotice";
import { QuotationSection } from "./quotation/QuotationSection";
import { useFundamentalsOf, usePriceHistory } from "./useInstrumentData";

const TEXTS = "positionDetail";

interface InstrumentSectionsProps {
  line: ValuedPosition;
  /** What the market is asked for. */
  symbol: string;
  /**
   * False for a researched instrument, which gets a banner in place of its tax, cost and entries.
   */
  isHeld: boolean;
  /** Researched without a way to add it. */
  isReadOnly: boolean;
}

/** Opens with what is known; each section fills when its answer comes. */
export function InstrumentSections({ line, symbol, isHeld, isReadOnly }: InstrumentSectionsProps) {
  // Has to come before the concerns, because the asset class found by an earlier analysis helps to
  // decide them.
  const analysis = useLatestAnalysis(line);
  const concerns = concernsOf(line, symbol, analysis?.assetClass);
  // The second argument says whether to ask at all. The hook itself must run at each render, so it
  // can't be put behind a condition.
  const history = usePriceHistory(line.ticker, concerns.quotation);
  // A fund's profile comes with the same record as a company's figures, so either concern is
  // reason enough to ask.
  const fundamentals = useFundamentalsOf(line.ticker, concerns.company || concerns.fundProfile);
  // Outside companies no sector is passed, which leaves the metal named by the analysis, if there
  // is one.
  const metal = useMetalUnderlying(concerns.company ? line.secteur : undefined);
  // The last point is the latest close. It stays undefined while the history loads, after a
  // failure and when the history is empty.
  const lastClose = history.status === "loaded" ? history.points.at(-1)?.prix : undefined;
  // Null means that no price is known. The stat cards are given that null, whereas the quotation
  // and company sections get 0 in its place.
  const price = knownPrice(line, lastClose);
  return (
    <>
      <PositionHeaderPills
        line={line}
        isHeld={isHeld}
        events={fundamentals.record?.calendarEvents}
        metal={metal ?? analysis?.metal_underlying}
      />
      {!isHeld && <ResearchBanner isReadOnly={isReadOnly} />}
      <StatCards line={line} price={price} isHeld={isHeld} />
      {isHeld && <UnknownCostNotice line={line} />}
      <PriceSource
        line={line}
        hasMarket={concerns.quotation}
        canChange={isHeld && !line.isClosed}
      />
      <WhatItIs line={line} />
      {isHeld && <Holding line={line} />}
      {concerns.quotation && <QuotationSection line={line} history={history} price={price ?? 0} />}
      <CompanySections
        line={line}
        price={price ?? 0}
        concerns={concerns}
        fundamentals={fundamentals}
        history={history}
      />
      {concerns.analysis && <AnalysisSections line={line} concerns={concerns} />}
      <Footer line={line} symbol={concerns.quotation ? symbol : undefined} isHeld={isHeld} />
    </>
  );
}

/** Without a quote the line is valued at its cost, which is no price; the history may have one. */
function knownPrice(line: ValuedPosition, lastClose: number | undefined): number | null {
  // Both are needed: a line valued at its cost of 40 without a quote has a positive price too.
  // With a last close of 42 the result is then 42, and without one null.
  const isKnown = line.quoteDisponible && line.coursActuel > 0;
  return isKnown ? line.coursActuel : (lastClose ?? null);
}

function ResearchBanner({ isReadOnly }: { isReadOnly: boolean }) {
  const { t } = useTranslation();
  // Without a way to add the instrument, the usual banner gives way to a plain statement that it
  // isn't held.
  if (isReadOnly) return <Notice>{t("investors.detail.sheetNotHeld")}</Notice>;
  return (
    <Notice>
      <RichText i18nKey={`${TEXTS}.researchMode.banner`} tags={{ 0: bold }} />
    </Notice>
  );
}

/** Says why there is less to read than of a share. */
function WhatItIs({ line }: { line: ValuedPosition }) {
  // Metal is tested first, so a metal valued by hand is still explained as metal. Anything else
  // valued by hand gets the note on managed funds.
  const key =
    line.type === "METAL" ? "metal" : line.valorisationManuelle ? "managedFund" : undefined;
  if (!key) return null;
  return (
    <p className="text-sm text-muted">
      <RichText i18nKey={`${TEXTS}.${key}.verdictNote`} tags={{ label: bold }} />
    </p>
  );
}

/** What belongs to holding the instrument: its tax, its cost and its entries. */
function Holding({ line }: { line: ValuedPosition }) {
  const rates = useFiscalRates();
  const accountId = positionAccountId(line);
  // Undefined if the line's account is no longer among the accounts; the tax and the position
  // section are then given no account.
  const account = useStore(portfolioStore, ({ accounts }) => findAccount(accounts, accountId));
  const journal = useJournal();
  // Searches the entries for this account and security, which is worth repeating only when one of
  // the three changes.
  const isInJournal = useMemo(
    () => accountHasTicker(journal.values(), accountId, line),
    [journal, accountId, line],
  );
  // A fixed hour of the day, so the tax isn't computed from a new instant at each render.
  const now = useNoonToday();
  // A closed line has nothing left to tax. Both the tax sections and the latent tax in the
  // position section go with it.
  const tax = line.isClosed ? undefined : taxOfHolding(line, account, rates, now);
  return (
    <>
      {tax && <TaxSections tax={tax} />}
      <PositionSection
        line={line}
        account={account}
        latentTax={tax?.latentTax}
        isInJournal={isInJournal}
      />
    </>
  );
}

interface FooterProps {
  line: ValuedPosition;
  /**
   * Undefined for an instrument without a quotation, for which no outside page is offered.
   */
  symbol: string | undefined;
  isHeld: boolean;
}

function Footer({ line, symbol, isHeld }: FooterProps) {
  const { t } = useTranslation();
  const deletePosition = useDeletePosition();
  // A page may have no address for a given symbol; its link is then skipped while the other one
  // stays.
  const pages = symbol
    ? [
        { name: "Yahoo Finance", address: quotePageOf(symbol) },
        { name: "TradingView", address: chartPageOf(symbol) },
      ]
    : [];
  // Deleting is offered only for a line that is held and still open, so neither a researched nor a
  // closed one shows the button.
  return (
    <footer className="flex flex-wrap items-center gap-x-4">
      {pages.map(
        ({ name, address }) =>
          address && (
            <a
              key={name}
              href={address}
              target="_blank"
              rel="noopener noreferrer"
              className="inline-flex min-h-10 items-center gap-1.5 text-sm text-muted hover:text-text max-sm:min-h-11"
            >
              {name}
              <ExternalLink aria-hidden size={14} />
            </a>
          ),
      )}
      {isHeld && !line.isClosed && (
        <Button
          variant="ghost"
          className="ml-auto text-loss"
          onClick={() => void deletePosition(line)}
        >
          <Trash2 aria-hidden size={16} />
          {t(`${TEXTS}.actions.delete`)}
        </Button>
      )}
    </footer>
  );
}
