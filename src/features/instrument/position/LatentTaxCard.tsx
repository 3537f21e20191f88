/*
 * Shows the tax a position would bear on its gain as a single StatCard, with the sum after tax in
 * the hint and an explanation in the popover. The amounts come ready from `tax` and go through the
 * display currency's `format`; just the percentages and the choice of explaining text are worked
 * out here.
 */
import { useTranslation } from "react-i18next";
import { formatPercent } from "../../../core/format/numbers";
import type { LatentTax } from "../../../core/tax/latentTax";
import { useFiscalRates } from "../../../core/tax/useFiscalRates";
import { useDisplayCurrency } from "../../../core/valuation/hooks";
import { StatCard } from "./StatCard";

const TEXTS = "positionDetail.stats";

export function LatentTaxCard({ tax }: { tax: LatentTax }) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const rates = useFiscalRates();
  // Rates are kept as fractions while formatPercent is given percents, so 0.172 goes in as 17.2.
  const percent = (fraction: number) => formatPercent(fraction * 100, false, 1);
  const rate = percent(tax.taux);
  // A rate set by hand comes before the regime: a "pea" line with a manual rate gets a manual
  // text, not the PEA one.
  const splitKey = tax.isManualRate
    ? tax.taxOnGross
      ? "splitManualGross"
      : "splitManual"
    : tax.regime === "pea"
      ? "splitPea"
      : "splitCto";
  return (
    <StatCard
      label={t(`${TEXTS}.latentTax`)}
      info={{
        title: t(`${TEXTS}.latentTaxPopover.title`),
        text: (
          <>
            <p>
              {t(`${TEXTS}.latentTaxPopover.${splitKey}`, {
                rate,
                ir: percent(rates.irPfu),
                ps: percent(rates.prelevementsSociaux),
              })}
            </p>
            <p className="mt-2 text-muted">{t(`${TEXTS}.latentTaxPopover.disclaimer`)}</p>
          </>
        ),
      }}
      value={format(tax.impotLatent)}
      trend="down"
      hint={t(`${TEXTS}.latentTaxHint`, {
        regime: tax.regimeLabel,
        rate,
        net: format(tax.netApresImpot),
      })}
    />
  );
}
