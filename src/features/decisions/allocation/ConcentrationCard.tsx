/*
 * Lists the securities whose share of the whole exceeds a threshold that the user can move in
 * steps. computeConcentration groups the positions into lines, and each line becomes a row, with a
 * hint on which account to trim first where trimOrderAdvice has one. The threshold belongs to the
 * parent: the stepper only asks for a new one, and the list is computed again when it arrives as a
 * prop.
 */
import { CircleCheck, Info, Minus, Plus, TriangleAlert } from "lucide-react";
import { useMemo } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { formatPercent } from "../../../core/format/numbers";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { isManualTicker } from "../../../core/reference/tickerKinds";
import { CONCENTRATION_MAX, CONCENTRATION_MIN } from "../../../core/settings/normalize";
import { clamp } from "../../../core/storage/storedValues";
import { useDisplayCurrency } from "../../../core/valuation/hooks";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { Card, CardContent, CardTitle } from "../../../ui/Card";
import { IconButton } from "../../../ui/IconButton";
import { totalValue } from "./allocationMaths";
import {
  type ConcentrationLine,
  computeConcentration,
  type TrimOrderAdvice,
  trimOrderAdvice,
} from "./concentration";

const TEXTS = "allocation";

/**
 * In points, not as a proportion: a step up from 20% leads to 25%.
 */
const CONCENTRATION_STEP_PCT = 5;

/**
 * Maps each advice to its text under fiscalHint. The Record makes the compiler ask for a text when
 * an advice is added.
 */
const FISCAL_HINT_KEYS: Record<TrimOrderAdvice, string> = {
  "pea-first": "peaFirst",
  "pea-only": "peaOnly",
  "cto-loss": "ctoLoss",
  "cto-gain": "ctoGain",
};

interface ConcentrationCardProps {
  positions: readonly ValuedPosition[];
  /** In percent of the whole. */
  threshold: number;
  /**
   * Gets the new threshold itself, already within the limits, not the step.
   */
  onChangeThreshold: (threshold: number) => void;
}

/** Whether much of the risk hangs on single securities. */
export function ConcentrationCard(props: ConcentrationCardProps) {
  const { positions, threshold, onChangeThreshold } = props;
  const { t } = useTranslation();
  const accounts = useStore(portfolioStore, (state) => state.accounts);
  // The accounts are needed beside the positions, since the tax hints depend on the type of the
  // account that a position lies in.
  const lines = useMemo(
    () => computeConcentration(positions, accounts, threshold),
    [positions, accounts, threshold],
  );
  const pct = formatPercent(threshold, false);
  // Tested apart from the lines, which are also empty when no security exceeds the threshold.
  // Without it a portfolio worth nothing would be told that it is well spread.
  const isEmpty = totalValue(positions) === 0;
  return (
    <Card>
      <div className="flex flex-wrap items-center justify-between gap-x-4 py-2 pr-2 pl-4">
        <CardTitle>{t(`${TEXTS}.concentration`)}</CardTitle>
        <ThresholdStepper threshold={threshold} onChange={onChangeThreshold} />
      </div>
      <CardContent className="space-y-4 pt-2">
        {isEmpty ? (
          <p className="text-muted">{t(`${TEXTS}.noPositionsAnalyze`)}</p>
        ) : lines.length === 0 ? (
          <p className="flex gap-2">
            <CircleCheck aria-hidden size={18} className="mt-px shrink-0 text-gain" />
            {t(`${TEXTS}.noConcentration`, { pct })}
          </p>
        ) : (
          <>
            <p className="flex gap-2">
              <TriangleAlert aria-hidden size={18} className="mt-px shrink-0 text-warning" />
              {t(`${TEXTS}.concBody`, { count: lines.length, pct })}
            </p>
            <ul className="space-y-3">
              {lines.map((line) => (
                <ConcentrationRow key={line.ticker} line={line} />
              ))}
            </ul>
            {lines.some(({ fiscal }) => trimOrderAdvice(fiscal)) && (
              <p className="text-sm text-muted">{t(`${TEXTS}.fiscalDisclaimer`)}</p>
            )}
          </>
        )}
      </CardContent>
    </Card>
  );
}

/**
 * Shows the threshold between two buttons and keeps no state. Each button is disabled at its
 * limit, where a click would change nothing.
 */
function ThresholdStepper({
  threshold,
  onChange,
}: {
  threshold: number;
  onChange: (threshold: number) => void;
}) {
  const { t } = useTranslation();
  // The clamp shortens the last step when a limit is less than 5 points away: 3 points below the
  // maximum, a step up lands on the maximum.
  const step = (points: number) =>
    onChange(clamp(threshold + points, CONCENTRATION_MIN, CONCENTRATION_MAX));
  return (
    <div className="flex items-center text-sm text-muted">
      <span className="mr-2">{t(`${TEXTS}.thresholdLabel`)}</span>
      <IconButton
        label={t(`${TEXTS}.decreaseThreshold`)}
        disabled={threshold <= CONCENTRATION_MIN}
        onClick={() => step(-CONCENTRATION_STEP_PCT)}
      >
        <Minus aria-hidden size={16} />
      </IconButton>
      <output className="min-w-14 text-center font-medium text-text tabular-nums">
        {formatPercent(threshold, false)}
      </output>
      <IconButton
        label={t(`${TEXTS}.increaseThreshold`)}
        disabled={threshold >= CONCENTRATION_MAX}
        onClick={() => step(CONCENTRATION_STEP_PCT)}
      >
        <Plus aria-hidden size={16} />
      </IconButton>
    </div>
  );
}

/**
 * One security, which may stand for several positions. Its ticker is left out when it is a manual
 * one or merely repeats the name, and the number of positions shows only from two up.
 */
function ConcentrationRow({ line }: { line: ConcentrationLine }) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  // Undefined when the accounts call for no hint, as with life insurance; the row then ends after
  // its figures. The card uses the same function to decide whether the disclaimer below the list
  // is needed.
  const advice = trimOrderAdvice(line.fiscal);
  return (
    <li className="border-t border-border pt-3">
      <p className="flex items-baseline gap-3">
        <span className="min-w-0 flex-1">
          <span className="font-medium">{line.nom}</span>{" "}
          <span className="text-sm text-muted">
            {!isManualTicker(line.ticker) && line.ticker !== line.nom && line.ticker}
            {line.lines > 1 && ` ${t(`${TEXTS}.nLines`, { n: line.lines })}`}
          </span>
        </span>
        <span className="text-sm text-muted tabular-nums">{format(line.valueEUR)}</span>
        <span className="font-semibold tabular-nums">{formatPercent(line.pct, false)}</span>
      </p>
      {advice && (
        <p className="mt-1 flex gap-2 text-sm text-muted">
          <Info aria-hidden size={16} className="mt-0.5 shrink-0 text-info" />
          {t(`${TEXTS}.fiscalHint.${FISCAL_HINT_KEYS[advice]}`)}
        </p>
      )}
    </li>
  );
}
