import { ArrowLeftRight, Coins } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { formatNumber, formatShortNumber } from "../../../core/format/numbers";
import type { CurrencyRow } from "../../../core/market/marketSnapshot";
import { AmountInput } from "../../../ui/AmountInput";
import { Field } from "../../../ui/Field";
import { IconButton } from "../../../ui/IconButton";
import { Select } from "../../../ui/Select";
import { convert, currencyDisplayName, withRate } from "./converter";
import { DayChange, MarketRow, MarketRowGroup, MarketTable } from "./MarketTable";
import { type FoldProps, MarketWidget } from "./MarketWidget";

/** What a unit of each currency costs in EUR, and a converter between any two. */
export function CurrenciesWidget({ fx, ...fold }: FoldProps & { fx: readonly CurrencyRow[] }) {
  const { t } = useTranslation();
  // Kept here, since the body goes when the widget is folded.
  const [conversion, setConversion] = useState({ amount: "1000", from: "USD", to: "EUR" });
  const rows = withRate(fx);
  return (
    <MarketWidget
      {...fold}
      Icon={Coins}
      title={t("marches.fx.title")}
      note={t("marches.fx.count", { count: rows.length })}
      testId="marches-toggle-fx"
      insight={t("marches.fx.sourceNote")}
    >
      {(openHistory) =>
        rows.length === 0 ? (
          <p className="text-muted">{t("marches.risk.unavailable")}</p>
        ) : (
          <>
            <MarketTable
              label={t("marches.fx.title")}
              headings={[
                t("marches.fx.currency"),
                t("marches.fx.oneUnitToEur"),
                t("marches.fx.day"),
              ]}
            >
              <MarketRowGroup>
                {rows.map(({ code, label, ticker, price, changePercent }) => (
                  <MarketRow
                    key={code}
                    testId={`fx-row-${code}`}
                    title={t("marches.viewHistory")}
                    name={
                      <>
                        <span className="font-mono">{code}</span>{" "}
                        <span className="font-normal text-muted">
                          — {currencyDisplayName(code, label)}
                        </span>
                      </>
                    }
                    value={
                      <span title={formatShortNumber(price, 8)}>{formatNumber(price, 4)}</span>
                    }
                    end={<DayChange percent={changePercent} />}
                    onOpen={() =>
                      openHistory({
                        type: "fx",
                        symbol: ticker,
                        label: `${code} → EUR`,
                        changePercent,
                        currentPrice: price,
                        unit: t("marches.fx.unit", { code }),
                      })
                    }
                  />
                ))}
              </MarketRowGroup>
            </MarketTable>
            <CurrencyConverter rows={rows} value={conversion} onChange={setConversion} />
          </>
        )
      }
    </MarketWidget>
  );
}

interface Conversion {
  amount: string;
  from: string;
  to: string;
}

interface CurrencyConverterProps {
  rows: readonly CurrencyRow[];
  value: Conversion;
  onChange: (value: Conversion) => void;
}

function CurrencyConverter({ rows, value, onChange }: CurrencyConverterProps) {
  const { t } = useTranslation();
  const { from, to } = value;
  const result = convert(value, rows);
  const codes = ["EUR", ...rows.map(({ code }) => code)];
  const currencyList = (side: "from" | "to", name: string) => (
    <Field label={t(`marches.fx.${side}`)} className="min-w-23 flex-1">
      <Select
        aria-label={name}
        value={value[side]}
        onChange={(event) => onChange({ ...value, [side]: event.target.value })}
      >
        {!codes.includes(value[side]) && <option disabled>{value[side]}</option>}
        {codes.map((code) => (
          <option key={code}>{code}</option>
        ))}
      </Select>
    </Field>
  );
  return (
    <section className="space-y-3 rounded-lg bg-background p-4">
      <h3 className="font-semibold">{t("marches.fx.converter")}</h3>
      <div className="flex flex-wrap items-end gap-2">
        <Field label={t("marches.fx.amount")} className="max-sm:w-full sm:flex-[1.5]">
          <AmountInput
            placeholder="1000"
            value={value.amount}
            onChange={(amount) => onChange({ ...value, amount })}
          />
        </Field>
        {currencyList("from", t("marches.fx.sourceCurrency"))}
        <IconButton
          label={t("marches.fx.swap")}
          title={t("marches.fx.swapTitle")}
          onClick={() => onChange({ ...value, from: to, to: from })}
        >
          <ArrowLeftRight aria-hidden size={18} />
        </IconButton>
        {currencyList("to", t("marches.fx.targetCurrency"))}
      </div>
      <p role="status" className="text-lg font-semibold tabular-nums">
        {result === null ? (
          <span className="text-base font-normal text-muted">{t("marches.fx.invalidAmount")}</span>
        ) : (
          `≈ ${formatNumber(result)} ${to}`
        )}
      </p>
    </section>
  );
}
