/*
 * Shows RSI, MACD and Bollinger bands computed from a list of closes, each as a row that unfolds
 * an explanation. The computation runs again only when `closes` is another array, so callers
 * should keep the same one between renders. Absent closes and too few closes are told apart: the
 * first shows placeholders, the second drops the rows that have no value.
 */
import { ChevronDown, ChevronUp } from "lucide-react";
import { type ReactNode, useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import { formatNumber, formatPrice } from "../../../core/format/numbers";
import { computeTechnicalIndicators } from "./technicalIndicators";

interface TechnicalIndicatorsPanelProps {
  /** Oldest first; absent while they load: the panel keeps its place. */
  closes: readonly number[] | undefined;
  devise?: string;
}

/** The usual indicators of a price's tempo, each with its explanation one tap away. */
export function TechnicalIndicatorsPanel({
  closes,
  devise = "EUR",
}: TechnicalIndicatorsPanelProps) {
  const { t } = useTranslation();
  const { rsi, macd, bollinger } = useMemo(
    () => computeTechnicalIndicators(closes ?? []),
    [closes],
  );
  // Each indicator is an object or empty, so an RSI of 0 still gets its row: the object is tested,
  // not the number. The `id` is also the last part of the translation key of the explanation.
  const rows: { id: string; label: string; value: ReactNode }[] = [
    { id: "rsi", label: "RSI (14)", value: rsi && formatNumber(rsi.value, 1) },
    {
      id: "macd",
      label: "MACD (12/26/9)",
      value: macd && (
        <>
          {formatNumber(macd.macd)}
          <span className="text-muted"> · signal {formatNumber(macd.signal)}</span>
        </>
      ),
    },
    {
      id: "bollinger",
      label: "Bollinger (20)",
      value:
        bollinger &&
        `${formatPrice(bollinger.lower, devise)} – ${formatPrice(bollinger.upper, devise)}`,
    },
  ];
  // With 30 usable closes RSI (15 needed) and the bands (20) are shown, and MACD (35) is dropped.
  // While the closes are absent no row is filtered out, and each one without a value reads "…".
  const shown = closes ? rows.filter(({ value }) => value) : rows;
  return (
    <section>
      <h4 className="font-medium">{t("technical.sectionTitle")}</h4>
      {shown.length === 0 && <p className="text-muted">{t("technical.notEnoughHistory")}</p>}
      <dl className="mt-1 divide-y divide-border">
        {shown.map((row) => (
          <TechnicalIndicatorRow key={row.id} {...row} value={row.value ?? "…"} />
        ))}
      </dl>
    </section>
  );
}

interface TechnicalIndicatorRowProps {
  id: string;
  label: string;
  value: ReactNode;
}

/**
 * Every row holds its own open state, so several explanations can be open at once. The parent's
 * key by `id` keeps that state when the closes arrive.
 */
function TechnicalIndicatorRow({ id, label, value }: TechnicalIndicatorRowProps) {
  const { t } = useTranslation();
  const [isExpanded, setIsExpanded] = useState(false);
  // The capital letter matters: JSX takes a lower-case name for an HTML element.
  const Chevron = isExpanded ? ChevronUp : ChevronDown;
  return (
    <div className="flex flex-wrap items-center justify-between gap-x-4">
      <dt>
        <button
          type="button"
          aria-expanded={isExpanded}
          title={t("technical.indicatorTitle")}
          onClick={() => setIsExpanded(!isExpanded)}
          className="flex min-h-10 items-center gap-1 text-muted hover:text-text max-sm:min-h-11"
        >
          {label}
          <Chevron aria-hidden size={16} />
        </button>
      </dt>
      <dd className="ml-auto tabular-nums">{value}</dd>
      {isExpanded && (
        <dd className="w-full pb-3 text-sm text-muted">{t(`technical.expl.${id}`)}</dd>
      )}
    </div>
  );
}
