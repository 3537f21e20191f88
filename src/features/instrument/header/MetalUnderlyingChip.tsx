/*
 * Fetches the course of the metal behind a sector and shows its change over thirty days as a chip,
 * which opens a popover with the price and the other changes. The hook decides whether there is
 * anything to show: it gives nothing for a sector outside its list, while an answer is awaited or
 * after a failure. The chip fetches nothing itself and needs a record, so it can only be rendered
 * once the hook has one.
 */
import { Popover } from "radix-ui";
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { mergeClassNames } from "../../../core/format/classNames";
import { formatDate } from "../../../core/format/dates";
import { formatNumber, formatPercent } from "../../../core/format/numbers";
import { fetchMetalUnderlying, type MetalUnderlying } from "../../../core/market/marketSeries";
import { LAYERS, useAppContainer } from "../../../ui/container";
import { Notice } from "../../../ui/Notice";
import { trendColor } from "../../../ui/trend";
import { useLatestRun } from "../../../ui/useLatestRun";

const TEXTS = "metalChip";

/** The sectors whose companies move with the metal that they extract. */
const METAL_UNDERLYING_SECTORS = ["or", "argent", "cuivre", "uranium", "terres_rares", "materiaux"];

/** The relay names a metal in French, with its source. */
const METAL_LABEL_KEYS = new Map([
  ["Or (Gold Futures, COMEX)", "gold"],
  ["Argent (Silver Futures, COMEX)", "silver"],
  ["Cuivre (Copper Futures, COMEX)", "copper"],
  ["Uranium (Global X Uranium ETF, proxy)", "uranium"],
  ["Terres rares (VanEck Rare Earth/Strategic Metals ETF, proxy)", "rareEarths"],
  ["Matériaux (Invesco DB Base Metals Fund, proxy)", "baseMaterials"],
]);

const METAL_CHIP_STYLES = { amber: "border-border text-muted group-hover:bg-raised" };

const formatSignedPct = (pct: number | null | undefined) => formatPercent(pct, true);

/**
 * Undefined means "no chip", whatever the reason: no sector, a sector without a metal, a request
 * under way or one that failed. A caller can't tell these apart.
 */
export function useMetalUnderlying(sector: string | undefined): MetalUnderlying | undefined {
  const [metal, setMetal] = useState<MetalUnderlying>();
  const startRun = useLatestRun();
  // The list of sectors is in lower case, so the key is too. A missing sector becomes an empty
  // key, which isn't in the list and asks for nothing.
  const key = sector?.toLowerCase() ?? "";
  useEffect(() => {
    // Starts a run even if no request follows. A switch from a mining sector to one without a
    // metal thereby outdates the request still under way, whose answer would otherwise bring the
    // old chip back.
    const isLatest = startRun();
    // Clears the former metal at once, so that the gold price doesn't stand beside a copper
    // company while the new answer is awaited. It also means that a failed request leaves no chip.
    setMetal(undefined);
    if (!METAL_UNDERLYING_SECTORS.includes(key)) return;
    fetchMetalUnderlying(key).then(
      (found) => isLatest() && setMetal(found),
      () => {}, // a chip less, and nothing to say of it
    );
  }, [key, startRun]);
  return metal;
}

/** The course of the metal behind a mining company, one tap away from its details. */
export function MetalUnderlyingChip({ info }: { info: MetalUnderlying }) {
  const { t } = useTranslation();
  const container = useAppContainer();
  // Looked up by the exact text of the relay. A label that differs by one character finds no key
  // and is shown as it came, untranslated, instead of leaving the chip without a name.
  const labelKey = METAL_LABEL_KEYS.get(info.label);
  const label = labelKey ? t(`${TEXTS}.label.${labelKey}`) : info.label;
  const change = formatSignedPct(info.var30j);
  // The parts of the spoken name, since the chip itself shows just an emoji and a percentage. An
  // unknown change yields `false`, which is filtered out, while a change of 0 is still read out.
  // The parts are joined without a separator, so the translations must bring their own spaces.
  const name = [
    t(`${TEXTS}.ariaMain`, { label }),
    info.var30j != null && t(`${TEXTS}.ariaVar`, { pct: change }),
    t(`${TEXTS}.ariaTail`),
  ];
  // `as const` keeps each entry a pair of title and value; without it, both would have the type of
  // either. The titles also serve as React keys and must differ from one another. An unknown value
  // keeps its row.
  const changes = [
    [t(`${TEXTS}.var7d`), info.var7j],
    [t(`${TEXTS}.var30d`), info.var30j],
    ["vs MA50", info.vsMA50Pct],
    ["vs MA200", info.vsMA200Pct],
  ] as const;
  return (
    <Popover.Root>
      <Popover.Trigger
        data-testid="metal-underlying-chip"
        aria-label={name.filter(Boolean).join("")}
        className="group flex min-h-10 items-center max-sm:min-h-11"
      >
        <span
          className={`flex items-center gap-1.5 rounded-full border px-2.5 py-0.5 text-sm tabular-nums ${METAL_CHIP_STYLES.amber}`}
        >
          <span aria-hidden>{info.emoji}</span>
          <strong className="font-semibold">{change}</strong>
        </span>
      </Popover.Trigger>
      <Popover.Portal container={container}>
        <Popover.Content
          aria-label={label}
          sideOffset={6}
          collisionPadding={12}
          className={mergeClassNames(
            "w-80 max-w-[calc(100vw-24px)] space-y-3 rounded-xl border border-border bg-card p-4 text-sm text-text shadow-xl outline-none data-[state=open]:animate-pop-in",
            LAYERS.floating,
          )}
        >
          <div>
            <p className="font-semibold">
              <span aria-hidden>{info.emoji}</span> {label}
            </p>
            <p className="text-muted">
              <span className="font-mono">{info.ticker}</span> ·{" "}
              {t(`${TEXTS}.asOf`, { date: formatDate(info.asOf) })}
            </p>
          </div>
          <dl className="space-y-1">
            <Row label={t(`${TEXTS}.currentPrice`)}>
              {formatNumber(info.spot)} {info.unit}
            </Row>
            {changes.map(([title, value]) => (
              <Row key={title} label={title}>
                <span className={colorOf(value)}>{formatSignedPct(value)}</span>
              </Row>
            ))}
          </dl>
          {info.type === "proxy_etf" && (
            <Notice tone="warning" withoutIcon className="text-sm">
              {t(`${TEXTS}.etfProxyNote`)}
            </Notice>
          )}
          <p className="text-xs text-muted">{t(`${TEXTS}.driverNote`)}</p>
          <Popover.Arrow className="fill-border" />
        </Popover.Content>
      </Popover.Portal>
    </Popover.Root>
  );
}

/**
 * Unknown is told apart from unchanged: null is muted here, while 0 is a real change and gets its
 * colour from `trendColor`.
 */
function colorOf(change: number | null | undefined): string {
  if (change == null) return "text-muted";
  return trendColor(change);
}

function Row({ label, children }: { label: string; children: React.ReactNode }) {
  return (
    <div className="flex justify-between gap-4">
      <dt className="text-muted">{label}</dt>
      <dd className="tabular-nums">{children}</dd>
    </div>
  );
}
