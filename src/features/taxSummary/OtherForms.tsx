/*
 * Draws the notices for what the boxes alone don't tell. SettledInJanuary lists the sales whose
 * settlement falls into the year after, and DeclaredElsewhere names the withdrawals, crypto and
 * interest left out of the boxes. Both read the finished summary, and show nothing when their
 * lists are empty.
 */
import { useTranslation } from "react-i18next";
import { formatDate } from "../../core/format/dates";
import { formatCurrency, withSign } from "../../core/format/numbers";
import { Notice } from "../../ui/Notice";
import { isGainInDoubt, settledGainBox, type TaxSummary } from "./taxSummary";

const inEuros = (amount: number) => formatCurrency(amount, "EUR");

/** Sales that the boxes have in one year, and the broker's own form in the next. */
export function SettledInJanuary({ summary }: { summary: TaxSummary }) {
  const { t } = useTranslation();
  const { year, nameOf, settledThisYear, settledNextYear } = summary;
  // Both ends of the chosen year: sales of the year before that settled in it, then its own that
  // settle in the next.
  const sales = [...settledThisYear, ...settledNextYear];
  if (sales.length === 0) return null;
  const { code, amountEur } = settledGainBox(summary);
  return (
    <Notice tone="warning" title={t("ifuExport.settledTitle")}>
      <p className="text-sm">{t("ifuExport.settledBody")}</p>
      <ul className="mt-2 text-sm">
        {sales.map((sale) => {
          const { entry, ticker, date, gainEur } = sale;
          // Dates start with the year, so four characters are enough: a sale dated 2024-12-31
          // gives 2024, and its line names 2025 as the year after.
          const yearOfSale = Number(date.slice(0, 4));
          return (
            <li key={entry.id}>
              <b>{nameOf(ticker)}</b>
              {t("ifuExport.settledLine", {
                date: formatDate(date.slice(0, 10)),
                gain: withSign(gainEur, inEuros),
                year: yearOfSale + 1,
                yearOfSale,
              })}
              {isGainInDoubt(sale) && t("ifuExport.settledInDoubt", { yearOfSale })}
            </li>
          );
        })}
      </ul>
      <p className="mt-2 text-sm font-medium">
        {t("ifuExport.settledBox", { code, year, amount: inEuros(amountEur ?? 0) })}
      </p>
    </Notice>
  );
}

/** What the year has brought beside the boxes, each with the form that it belongs into. */
export function DeclaredElsewhere({ summary }: { summary: TaxSummary }) {
  const { t } = useTranslation();
  const { year, taxedWithdrawals, cryptoLeftOut, interestLeftOut } = summary;
  const others = [
    { kind: "withdrawal", names: taxedWithdrawals.map(({ label }) => label).join(", ") },
    { kind: "crypto", names: cryptoLeftOut.join(", ") },
    { kind: "interest", names: interestLeftOut.join(", ") },
  ];
  // An empty list joins into an empty string, which the filter drops. The kind also forms the
  // translation keys, so a new one needs its own title and body.
  return others
    .filter(({ names }) => names)
    .map(({ kind, names }) => (
      <Notice key={kind} tone="warning" title={t(`ifuExport.${kind}Title`, { year, names })}>
        <p className="text-sm">{t(`ifuExport.${kind}Body`)}</p>
      </Notice>
    ));
}
