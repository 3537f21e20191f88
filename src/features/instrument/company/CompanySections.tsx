/*
 * Decides which sections an instrument gets, from its concerns and from how far the loading of its
 * fundamentals has come. While that runs, the sections that depend on it stand with a spinner
 * inside, and those with nothing to show go away afterwards. A fund leaves early with its profile
 * and the calendar, a company goes on to statements, fundamentals, assessment and consensus, and
 * anything else gets nothing. The share assessment is made once at the top, and its junior flag is
 * handed down to the panels.
 */
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { BreakdownSection } from "../../../ui/BreakdownSection";
import { CollapsibleSection } from "../../../ui/CollapsibleSection";
import { Notice } from "../../../ui/Notice";
import { Spinner } from "../../../ui/Spinner";
import { formatLongDate, relativeDayText } from "../../income/days";
import type { ShareAssessment } from "../../scoring/shareAssessment";
import type { Concerns } from "../concerns";
import {
  type KnownFundamentals,
  type PriceHistory,
  useShareAssessment,
} from "../useInstrumentData";
import { AnalystConsensusPanel, analystCountOf } from "./AnalystConsensusPanel";
import { type CalendarEntry, calendarEntries } from "./calendarEntries";
import { EtfProfilePanel } from "./EtfProfilePanel";
import { FinancialStatementsPanel } from "./FinancialStatementsPanel";
import { FundamentalsPanel } from "./FundamentalsPanel";
import { JuniorHint, shouldShowJuniorHint } from "./JuniorHint";

const TEXTS = "positionDetail";

interface CompanySectionsProps {
  line: ValuedPosition;
  /** In `coursActuelDevise`. */
  price: number;
  concerns: Concerns;
  fundamentals: KnownFundamentals;
  history: PriceHistory;
}

/** What a company or a fund publishes, and what follows from it. Each section has its place before it is filled. */
export function CompanySections(props: CompanySectionsProps) {
  const { line, price, concerns, fundamentals, history } = props;
  const { t } = useTranslation();
  // Called above the early returns because React needs the same hooks in the same order on each
  // render. It therefore runs for a fund too, where its result isn't used.
  const assessment = useShareAssessment(line, fundamentals, history);
  const { record, loading } = fundamentals;
  const entries = calendarEntries(record?.calendarEvents);
  // Built once since the fund's branch and the company's both place it; it is `false`, which React
  // renders as nothing, when loading is over and there are no entries. The summary shows the first
  // entry as soon as there is one, while the body keeps its spinner until loading ends.
  const calendar = (loading || entries.length > 0) && (
    <CollapsibleSection
      emoji="📅"
      title={t(`${TEXTS}.calendar.title`)}
      defaultExpanded={false}
      collapsedSummary={entries[0] ? <Coming entry={entries[0]} /> : "…"}
    >
      {loading ? <Pending /> : <Calendar entries={entries} />}
    </CollapsibleSection>
  );
  // Tested before `company`, so an instrument that concerns both gets just the fund's sections.
  if (concerns.fundProfile) {
    return (
      <>
        <CollapsibleSection
          emoji="📊"
          title={t(`${TEXTS}.fundamentals.title`)}
          subtitle={t(`${TEXTS}.fundamentals.etfSubtitle`)}
          defaultExpanded={false}
        >
          {loading ? <Pending /> : <EtfProfilePanel profile={record?.etfProfile} />}
        </CollapsibleSection>
        {calendar}
      </>
    );
  }
  if (!concerns.company) return null;
  // Four conditions together: loading has ended, it didn't fail, it brought no record, and the
  // line has no quote either. With a quote the sections below are still shown, and a failure has
  // its own warning there.
  if (!record && !loading && !fundamentals.failed && !line.quoteDisponible) {
    return <Notice>{t(`${TEXTS}.fundamentals.unknown`, { ticker: line.ticker })}</Notice>;
  }
  // The empty object lets the destructuring work before there is a record; `consensus` is then
  // undefined.
  const { analystConsensus: consensus } = record ?? {};
  const count = consensus ? analystCountOf(consensus) : 0;
  // False until there is an assessment, so up to then the panels handle a junior like another
  // company.
  const isJunior = assessment?.isJunior ?? false;
  // The statements are fetched by their own panel from the ticker, so their section doesn't wait
  // for the record. A failed load puts a warning where the assessment would be and leaves the
  // statements alone.
  return (
    <>
      <CollapsibleSection emoji="🏦" title={t(`${TEXTS}.financials.title`)} defaultExpanded={false}>
        <FinancialStatementsPanel ticker={line.ticker} />
      </CollapsibleSection>
      {(loading || record) && (
        <CollapsibleSection
          emoji="📊"
          title={t(`${TEXTS}.fundamentals.title`)}
          defaultExpanded={false}
        >
          {record ? (
            <FundamentalsPanel
              fundamentals={record}
              positionDevise={line.devise}
              isJunior={isJunior}
            />
          ) : (
            <Pending />
          )}
        </CollapsibleSection>
      )}
      {calendar}
      {fundamentals.failed ? (
        <Notice tone="warning">{t(`${TEXTS}.fundamentals.failed`)}</Notice>
      ) : (
        <Assessment assessment={assessment} />
      )}
      {(loading || consensus) && (
        <CollapsibleSection
          emoji="👥"
          title={t(`${TEXTS}.consensus.title`)}
          subtitle={loading ? "…" : count > 0 && t(`${TEXTS}.consensus.analystCount`, { count })}
          defaultExpanded={false}
        >
          {consensus ? (
            <AnalystConsensusPanel
              consensus={consensus}
              price={price}
              devise={line.coursActuelDevise}
              isJunior={isJunior}
            />
          ) : (
            <Pending />
          )}
        </CollapsibleSection>
      )}
    </>
  );
}

/**
 * The shared placeholder for sections that wait for the record. The `status` role makes it a live
 * region for screen readers.
 */
function Pending(): ReactNode {
  const { t } = useTranslation();
  return (
    <p role="status" className="flex items-center gap-2 text-muted">
      <Spinner size="sm" />
      {t(`${TEXTS}.fundamentals.loading`)}
    </p>
  );
}

/** What the figures say of the price and of the company's solidity, by rules and without AI. */
function Assessment({ assessment }: { assessment: ShareAssessment | null }) {
  const { t } = useTranslation();
  // For such a share the hint takes the place of both sections. A null assessment doesn't end here
  // but goes on to the placeholders below.
  if (assessment && shouldShowJuniorHint(assessment)) return <JuniorHint />;
  // `as const` keeps the keys as literals, which is what lets them index the assessment further
  // down.
  const sections = [
    { key: "valuation", emoji: "💰" },
    { key: "risk", emoji: "🛡" },
  ] as const;
  // Without an assessment both headings still appear, with the loading text and an empty
  // breakdown, so the page doesn't jump when the figures arrive.
  return sections.map(({ key, emoji }) => (
    <BreakdownSection
      key={key}
      emoji={emoji}
      title={t(`${TEXTS}.${key}.title`)}
      rationale={assessment?.[key].rationale ?? t(`${TEXTS}.fundamentals.loading`)}
      breakdown={assessment?.[key].breakdown ?? []}
      defaultExpanded={false}
    />
  ));
}

function Coming({ entry: { key, days } }: { entry: CalendarEntry }) {
  const { t } = useTranslation();
  return (
    <span className="line-clamp-1">
      {t(`${TEXTS}.calendar.${key}`)} {relativeDayText(days)}
    </span>
  );
}

/**
 * `key` identifies the row for React and also picks its text, so a kind of event may occur just
 * once in the list.
 */
function Calendar({ entries }: { entries: readonly CalendarEntry[] }) {
  const { t } = useTranslation();
  // An entry with `days` of 1 or less is highlighted; from 2 on it is muted.
  return (
    <dl data-testid="position-calendar">
      {entries.map(({ key, date, days }) => (
        <div key={key} className="flex flex-wrap gap-x-4 border-b border-border py-2 last:border-0">
          <dt className="flex-1 text-muted">{t(`${TEXTS}.calendar.${key}`)}</dt>
          <dd>
            {formatLongDate(date)}{" "}
            <span className={days <= 1 ? "font-medium text-orange" : "text-muted"}>
              {relativeDayText(days)}
            </span>
          </dd>
        </div>
      ))}
    </dl>
  );
}
