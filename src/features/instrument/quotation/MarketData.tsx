/*
 * Lists the trading figures of a line under translated labels, in the line's own currency. Each
 * figure is formatted first and then filtered, so a row without a value disappears, and with no
 * row left nothing is rendered at all.
 */
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import {
  formatCurrencyCompact,
  formatNumber,
  formatPrice,
  withSign,
} from "../../../core/format/numbers";
import type { ValuedPosition } from "../../../core/valuation/valuation";

/** The figures of the trading day, as far as the market gives them. */
export function MarketData({ line }: { line: ValuedPosition }) {
  const { t } = useTranslation();
  // Undefined and 0 pass through unformatted, and the filter on `known` then drops them: a price
  // of 0 counts as not given.
  const price = (value: number | undefined) => value && formatPrice(value, line.coursActuelDevise);
  const change = line.variation24h;
  // The change is tested against undefined because 0 is a real answer on a flat day. Its "0"
  // fallback is a text, which is truthy and so survives the filter, where the number 0 would not.
  // A volume or market cap of 0 does lose its row.
  const rows: [key: string, value: string | 0 | false | undefined][] = [
    ["open", price(line.prixOuverture)],
    ["high", price(line.prixHaut)],
    ["low", price(line.prixBas)],
    ["previousClose", price(line.prixCloturePrec)],
    ["change24h", change !== undefined && withSign(change, (each) => price(each) || "0")],
    ["volume", line.volume && formatNumber(line.volume, 0)],
    ["marketCap", line.marketCap && formatCurrencyCompact(line.marketCap, line.coursActuelDevise)],
  ];
  const known = rows.filter(([, value]) => value);
  if (known.length === 0) return null;
  return (
    <dl className="grid gap-x-8 sm:grid-cols-2">
      {known.map(([key, value]) => (
        <MarketDataRow key={key} label={t(`positionDetail.marketData.${key}`)} value={value} />
      ))}
    </dl>
  );
}

function MarketDataRow({ label, value }: { label: string; value: ReactNode }) {
  return (
    <div className="flex justify-between gap-4 border-b border-border py-2">
      <dt className="text-muted">{label}</dt>
      <dd className="tabular-nums">{value}</dd>
    </div>
  );
}
