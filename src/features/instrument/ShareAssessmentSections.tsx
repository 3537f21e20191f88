/*
 * Assesses a share from its fundamentals, its moving averages and the user's expert settings, and
 * shows valuation and risk as two folded sections. The inputs arrive separately, and nothing is
 * drawn until the assessment can be made. A failed price history doesn't block it, since it then
 * goes on without averages. A junior company about which no criterion says anything gets an
 * explanation instead of two empty verdicts.
 */
import { useEffect, useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { useFundamentals } from "../../core/market/fundamentals";
import { fetchHistory } from "../../core/market/marketData";
import type { PriceHistoryPoint } from "../../core/market/records";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { resolveExpertSettings } from "../../core/settings/expert";
import type { ValuedPosition } from "../../core/valuation/valuation";
import { BreakdownSection } from "../../ui/BreakdownSection";
import { Notice } from "../../ui/Notice";
import { RichText } from "../../ui/RichText";
import { latestAverages, withMovingAverages } from "../scoring/movingAverages";
import { assessShare, type ShareAssessment } from "../scoring/shareAssessment";

/** Enough for a 200-day average and the days since the price crossed it. */
const AVERAGED_PERIOD = "2y";

/** What the figures of a company say of its price and its solidity, by rules and without AI. */
export function ShareAssessmentSections({ line }: { line: ValuedPosition }) {
  const { t } = useTranslation();
  const assessment = useAssessment(line);
  if (!assessment) return null;
  const { valuation, risk } = assessment;
  if (isUnknownJunior(assessment)) return <JuniorHint />;
  return (
    <>
      <BreakdownSection
        emoji="💰"
        title={t("positionDetail.valuation.title")}
        rationale={valuation.rationale}
        breakdown={valuation.breakdown}
        defaultExpanded={false}
      />
      <BreakdownSection
        emoji="🛡"
        title={t("positionDetail.risk.title")}
        rationale={risk.rationale}
        breakdown={risk.breakdown}
        defaultExpanded={false}
      />
    </>
  );
}

/** Null until all that it rests on has come. */
function useAssessment(line: ValuedPosition): ShareAssessment | null {
  const { i18n } = useTranslation();
  const { ticker } = line;
  // The memo keeps the same array between renders while the ticker is unchanged, so the hook isn't
  // given a new list each time.
  const { data, loading } = useFundamentals(useMemo(() => [ticker], [ticker]));
  const fundamentals = data[ticker];
  const history = useAveragedHistory(ticker);
  const expertSettings = useStore(portfolioStore, (state) => state.settings.expertSettings);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the texts are in the language of the moment
  return useMemo(() => {
    // A null history is still on its way, while an empty one has failed or has no points and lets
    // the assessment go on. Fundamentals hold it up only when they are loading and none are there
    // yet: a refresh of known figures keeps the assessment on screen, and a load that ended
    // without any passes undefined on.
    if (!history || (loading && !fundamentals)) return null;
    const averages = latestAverages(withMovingAverages(history));
    // The stored settings are resolved here, inside the memo, so that the store selector returns
    // the stored value itself.
    return assessShare(line, fundamentals, averages, resolveExpertSettings(expertSettings));
  }, [line, fundamentals, loading, history, expertSettings, i18n.language]);
}

/**
 * Null means awaited and an empty array means failed or without points; the caller relies on that
 * difference to know when to stop waiting.
 */
function useAveragedHistory(ticker: string): PriceHistoryPoint[] | null {
  const [history, setHistory] = useState<PriceHistoryPoint[] | null>(null);
  useEffect(() => {
    // Cleared when the ticker changes or the component goes, so that a late answer for another
    // ticker isn't stored.
    let isCurrent = true;
    setHistory(null);
    fetchHistory(ticker, AVERAGED_PERIOD).then(
      (answer) => isCurrent && setHistory(answer.history),
      () => isCurrent && setHistory([]), // the other criteria do without the averages
    );
    return () => {
      isCurrent = false;
    };
  }, [ticker]);
  return history;
}

/**
 * One known signal among the criteria is enough to show the normal sections. The tier is read only
 * where maturity applies.
 */
function isUnknownJunior({ maturity, criteria }: ShareAssessment): boolean {
  return (
    maturity.applicable &&
    maturity.tier === "junior" &&
    criteria.every(({ signal }) => signal === "unknown")
  );
}

function JuniorHint() {
  const { t } = useTranslation();
  // Wraps the tagged words of the translated text; the names `action` and `sector` must match the
  // tags in `juniorHint.para2`.
  const strong = (text: React.ReactNode) => <strong>{text}</strong>;
  return (
    <Notice title={t("juniorHint.header")}>
      <p>
        <RichText i18nKey="juniorHint.para1" />
      </p>
      <p className="mt-2">
        <RichText i18nKey="juniorHint.para2" tags={{ action: strong, sector: strong }} />
      </p>
    </Notice>
  );
}
