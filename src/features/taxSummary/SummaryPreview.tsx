/*
 * Shows the figures of a finished summary in two ways. SummaryPreview explains the gain and the
 * dividends in the display currency, from gross to net, while BoxesTable lists the boxes of the
 * return in euros. Neither adds up sales itself: the totals come from the summary and the boxes
 * from taxBoxes, so both views rest on the same computation.
 */
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { mergeClassNames } from "../../core/format/classNames";
import { formatCurrency, withSign } from "../../core/format/numbers";
import { fiscalRatesOfYear } from "../../core/tax/fiscalRates";
import { rateTexts, useFiscalRates } from "../../core/tax/useFiscalRates";
import { useDisplayCurrency } from "../../core/valuation/hooks";
import { InfoPopover } from "../../ui/InfoPopover";
import { trendColor } from "../../ui/trend";
import { type TaxBoxCode, type TaxSummary, taxBoxes } from "./taxSummary";

/**
 * One pair of dt and dd, to be placed inside a dl. A main row carries a result; the others,
 * smaller and muted, tell how it comes about.
 */
function Row({ label, amount, isMain }: { label: ReactNode; amount: ReactNode; isMain?: boolean }) {
  return (
    <div
      className={mergeClassNames(
        "flex items-baseline justify-between gap-4",
        isMain ? "font-medium not-first:pt-2" : "text-sm text-muted",
      )}
    >
      <dt>{label}</dt>
      <dd className="shrink-0 text-right tabular-nums">{amount}</dd>
    </div>
  );
}

/** How the year's gain and dividends come about. */
export function SummaryPreview({ summary }: { summary: TaxSummary }) {
  const { t } = useTranslation();
  // This formatter follows the currency of the screens, though the amounts in the summary are in
  // euros.
  const { format } = useDisplayCurrency();
  const { sales, dividends, totalFeesEur, totalRealizedGainEur: gain } = summary;
  // Decides whether the dividends are broken down at all. With nothing withheld the net row stands
  // alone. With 15 withheld at source and no other tax, the gross and withholding rows appear,
  // while the social and advance rows stay hidden at zero.
  const withheld =
    summary.totalWithholdingTaxEur + summary.totalSocialTaxEur + summary.totalAdvancedIncomeTaxEur;
  // The rows under the sales go from gross through fees to net, then to the cost basis. The fees
  // row and the note below the list share one condition, so the note never speaks of fees that
  // aren't shown.
  return (
    <section className="rounded-lg border border-border p-4">
      <h3 className="font-semibold">{t("ifuExport.previewTitle", { year: summary.year })}</h3>
      <dl className="mt-3 space-y-1.5">
        <Row
          isMain
          label={t("ifuExport.salesLabel", { count: sales.length })}
          amount={
            <>
              <span className={trendColor(gain)}>{withSign(gain, format)}</span>
              {t("ifuExport.plusMinusValue")}
            </>
          }
        />
        {sales.length > 0 && (
          <>
            <Row label={t("ifuExport.salesGross")} amount={format(summary.totalProceedsGrossEur)} />
            {totalFeesEur > 0 && (
              <Row label={t("ifuExport.feesLine")} amount={format(totalFeesEur)} />
            )}
            <Row label={t("ifuExport.salesNet")} amount={format(summary.totalProceedsEur)} />
            <Row
              label={t("ifuExport.costBasisLine", { method: summary.method.toUpperCase() })}
              amount={format(summary.totalCostBasisEur)}
            />
          </>
        )}
        <Row
          isMain
          label={t("ifuExport.dividendsLabel", { count: dividends.length })}
          amount={`${format(summary.totalDividendsNetEur)}${t("ifuExport.netSuffix")}`}
        />
        {withheld > 0 && (
          <>
            <Row label={t("ifuExport.divGross")} amount={format(summary.totalDividendsGrossEur)} />
            <Row
              label={t("ifuExport.divWithholding")}
              amount={format(summary.totalWithholdingTaxEur)}
            />
            {summary.totalSocialTaxEur > 0 && (
              <Row label={t("ifuExport.divSocial")} amount={format(summary.totalSocialTaxEur)} />
            )}
            {summary.totalAdvancedIncomeTaxEur > 0 && (
              <Row
                label={t("ifuExport.divAdvance")}
                amount={format(summary.totalAdvancedIncomeTaxEur)}
              />
            )}
          </>
        )}
      </dl>
      {totalFeesEur > 0 && <p className="mt-3 text-xs text-muted">{t("ifuExport.feesNote")}</p>}
    </section>
  );
}

/** Shown without an amount too: a zero there is an answer. */
const ALWAYS_SHOWN = ["3VG", "3VH", "2DC", "2AB", "2CA"];

/** What to copy into the return: in euros, whatever currency the screens are in. */
export function BoxesTable({ summary }: { summary: TaxSummary }) {
  const { t } = useTranslation();
  const current = useFiscalRates();
  // Boxes 3VG and 3VH take the rates for gains, all others those for dividends. The rates are
  // asked for the year of the summary, which may not be the current one, and fill the placeholders
  // of the tooltip.
  const ratesOf = (code: TaxBoxCode) => {
    const income = code === "3VG" || code === "3VH" ? "gains" : "dividends";
    return rateTexts(fiscalRatesOfYear(summary.year, income, current));
  };
  // A zero would say that there is none.
  const isUnknown = (amountEur: number | null) =>
    amountEur === null && summary.dividendsOfMixedTax.length > 0;
  // A null amount means that the box has nothing to show, and drops it unless it is in
  // ALWAYS_SHOWN. A computed zero isn't null and keeps its row.
  const boxes = taxBoxes(summary).filter(
    ({ code, amountEur }) => amountEur !== null || ALWAYS_SHOWN.includes(code),
  );
  // The amount cell has three outcomes: 2CA refers to the broker's form whatever its amount, a
  // null amount does so too while dividends of mixed tax exist, and any other null is written as
  // zero euros.
  return (
    <>
      <table className="mt-2 w-full">
        <tbody>
          {boxes.map(({ code, amountEur }) => {
            // The code in lower case makes the translation key: 3VG gives "box3vg", followed by
            // "Label" or "Tooltip". A new box needs both texts.
            const key = `ifuExport.box${code.toLowerCase()}`;
            return (
              <tr key={code} className="border-t border-border first:border-t-0">
                <th scope="row" className="w-20 py-2 text-left font-semibold whitespace-nowrap">
                  {code}
                  <InfoPopover label={t(`${key}Label`)}>
                    {t(`${key}Tooltip`, ratesOf(code))}
                  </InfoPopover>
                </th>
                <td className="py-2 text-muted">{t(`${key}Label`)}</td>
                <td className="py-2 pl-4 text-right font-medium tabular-nums">
                  {code === "2CA" || isUnknown(amountEur) ? (
                    <i className="font-normal text-muted">{t("ifuExport.boxRefBroker")}</i>
                  ) : (
                    formatCurrency(amountEur ?? 0, "EUR")
                  )}
                </td>
              </tr>
            );
          })}
        </tbody>
      </table>
      {summary.method === "fifo" && (
        <p className="mt-3 text-sm text-warning">{t("ifuExport.fifoNotice")}</p>
      )}
      <p className="mt-3 text-xs text-muted">{t("ifuExport.boxesFootnote")}</p>
    </>
  );
}
