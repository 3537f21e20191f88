/*
 * Lets the user choose which analyses to run and on which targets, and shows their number or cost
 * before the launch. The targets are derived at each render from the positions, the stored
 * analyses and the chosen type and mode, so they follow the stores without being kept as state. In
 * stale mode a detection first probes what is already analysed, and its finds feed the scope. Once
 * launched, the run from useBatch decides whether the form, the progress or the summary is shown.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { ownValue } from "../../../core/format/ownValue";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { sectorLabel as labelOfSector, type Sector } from "../../../core/reference/sectors";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { i18n } from "../../../i18n/i18n";
import { Badge } from "../../../ui/Badge";
import { Button } from "../../../ui/Button";
import { ChoiceCards } from "../../../ui/ChoiceCards";
import { DialogFrame } from "../../../ui/DialogFrame";
import { Notice } from "../../../ui/Notice";
import { RichText } from "../../../ui/RichText";
import {
  analysisStore,
  stockAnalysisKey,
  useLatestSectorAnalyses,
} from "../analysis/analysisStore";
import { missingKeyTooltip, useAiConfig, useProviderShortLabel } from "../config";
import { BatchDoneView, BatchRunningView } from "./BatchProgress";
import { batchCostUsd } from "./pacing";
import {
  type BatchMode,
  type BatchTargets,
  type BatchType,
  detectStale,
  type StaleTargets,
  sectorsOf,
  selectBatchScope,
} from "./scope";
import { useBatch } from "./useBatch";

const TEXTS = "batchAnalysis";
const NOTHING: BatchTargets = { positions: [], sectors: [] };

interface BatchAnalysisDialogProps {
  open: boolean;
  onClose: () => void;
  /** The open ones of a table. */
  positions: readonly ValuedPosition[];
}

/**
 * The check comes first because i18next returns the key itself for an unknown text. Sectors
 * without a short text get their usual label.
 */
function sectorShortLabel(id: string, customSectors: readonly Sector[]): string {
  const key = `sectors.batchShort.${id}`;
  return i18n.exists(key) ? i18n.t(key) : labelOfSector(id, customSectors);
}

/**
 * While it is detecting, only `probed` moves; `found` stays empty until the status is done.
 */
interface Detection {
  status: "idle" | "detecting" | "done";
  probed: number;
  total: number;
  found: StaleTargets;
}

/**
 * Both the first state and the base to which each new detection returns.
 */
const NOT_DETECTED: Detection = {
  status: "idle",
  probed: 0,
  total: 0,
  found: { ...NOTHING, counts: {} },
};

/** Many analyses in one action: what, on which positions, at which cost. */
export function BatchAnalysisDialog({ open, onClose, positions }: BatchAnalysisDialogProps) {
  const { t } = useTranslation();
  const provider = useProviderShortLabel();
  const { provider: providerId, apiKey, model } = useAiConfig();
  const stocks = useStore(analysisStore, (state) => state.analysesParTicker);
  const sectors = useStore(analysisStore, (state) => state.analysesParSecteur);
  const latestSectors = useLatestSectorAnalyses();
  const customSectors = useStore(portfolioStore, (state) => state.customSectors);
  const sectorLabel = (id: string) => sectorShortLabel(id, customSectors);
  const [type, setType] = useState<BatchType>("deep");
  const [mode, setMode] = useState<BatchMode>("missing");
  const [detection, setDetection] = useState(NOT_DETECTED);
  const { run, launch, stop } = useBatch(positions, sectorLabel);

  const all: BatchTargets = { positions: [...positions], sectors: sectorsOf(positions) };
  // Any stored entry counts, whatever its date; age matters only to the stale mode.
  const isAnalysed = (position: ValuedPosition) =>
    Boolean(stocks[stockAnalysisKey(position, stocks)]);
  // With `analysed` below, this splits the whole scope in two: each position and each sector is in
  // exactly one of them.
  const missing: BatchTargets = {
    positions: all.positions.filter((position) => !isAnalysed(position)),
    sectors: all.sectors.filter((id) => !latestSectors[id]),
  };
  // Only what was analysed before can be out of date, so the detection probes these and no others.
  const analysed: BatchTargets = {
    positions: all.positions.filter(isAnalysed),
    sectors: all.sectors.filter((id) => latestSectors[id]),
  };
  // The mode narrows first, the type after it. Until a detection is done, its part of the stale
  // scope is empty.
  const scope = selectBatchScope(mode, { all, missing, stale: detection.found });
  // The type empties the list it doesn't cover. With 12 positions and 4 sectors in scope, deep
  // gives 12 targets, sector 4 and both 16.
  const targets: BatchTargets = {
    positions: type === "sector" ? [] : scope.positions,
    sectors: type === "deep" ? [] : scope.sectors,
  };
  const total = targets.positions.length + targets.sectors.length;

  // Probes both kinds whatever the chosen type, so changing the type afterwards needs no new
  // detection.
  const detect = async () => {
    const count = analysed.positions.length + analysed.sectors.length;
    // Starting from NOT_DETECTED clears the earlier finds and sets the count of probes back to 0.
    // The total is known before the first probe, so the progress has its end value at once.
    setDetection({ ...NOT_DETECTED, status: "detecting", total: count });
    // The callback adds to the current state and not to the one of this render; otherwise probes
    // that finish close together would overwrite each other's count.
    const found = await detectStale(analysed, { stocks, sectors }, () =>
      setDetection((current) => ({ ...current, probed: current.probed + 1 })),
    );
    // Spreading the current state keeps the total, which the panel still shows beside the finds.
    setDetection((current) => ({ ...current, status: "done", found }));
  };
  // Only the first change to stale starts a detection. Later the earlier result is shown again,
  // and the panel's button is the way to renew it.
  const chooseMode = (chosen: BatchMode) => {
    setMode(chosen);
    if (chosen === "stale" && detection.status === "idle") void detect();
  };

  // These returns come after all the hooks, whose order mustn't change between renders. The
  // running view is given no way to close, unlike the done view.
  if (run.view === "running") return <BatchRunningView run={run} onStop={stop} />;
  if (run.view === "done") return <BatchDoneView run={run} onClose={onClose} />;

  // Counted over the whole table and not over the chosen mode, so the figures on the cards stay
  // put when the mode changes.
  const counts = {
    deep: { missing: missing.positions.length, total: all.positions.length },
    sector: { missing: missing.sectors.length, total: all.sectors.length },
  };
  // What is done is the rest: of 10 positions with 3 missing, 7 are done.
  const described = (kind: "deep" | "sector") => ({
    provider,
    done: counts[kind].total - counts[kind].missing,
    missing: counts[kind].missing,
  });
  // Blocks the launch, since the finds arrive together at the end and a batch started earlier
  // would go without them.
  const isDetecting = detection.status === "detecting";
  return (
    <DialogFrame
      open={open}
      onClose={onClose}
      size="lg"
      title={t(`${TEXTS}.dialogTitle`)}
      description={t(`${TEXTS}.dialogDescription`, { provider })}
      onSubmit={() => void launch(targets)}
      submitLabel={isDetecting ? t(`${TEXTS}.detecting`) : t(`${TEXTS}.launch`, { count: total })}
      submitDisabled={!apiKey || total === 0 || isDetecting}
      cancelLabel={t(`${TEXTS}.cancel`)}
    >
      <div className="space-y-6">
        {!apiKey && (
          <Notice tone="warning">
            {t(`${TEXTS}.missingApiKey`, { tooltip: missingKeyTooltip() })}
          </Notice>
        )}
        {positions.length === 0 && <Notice>{t(`${TEXTS}.noPositions`)}</Notice>}
        <ChoiceCards<BatchType>
          legend={t(`${TEXTS}.analysisTypeLabel`)}
          value={type}
          onChange={setType}
          options={[
            {
              value: "deep",
              title: `🎯 ${t(`${TEXTS}.deepTitle`)}`,
              description: t(`${TEXTS}.deepDescription`, described("deep")),
              note: t(`${TEXTS}.deepCount`, counts.deep),
            },
            {
              value: "sector",
              title: `🌐 ${t(`${TEXTS}.sectorTitle`)}`,
              description: t(`${TEXTS}.sectorDescription`, described("sector")),
              note: t(`${TEXTS}.sectorCount`, counts.sector),
              isDisabled: counts.sector.total === 0,
            },
            {
              value: "both",
              title: `🎯+🌐 ${t(`${TEXTS}.bothTitle`)}`,
              description: t(`${TEXTS}.bothDescription`),
              note: t(`${TEXTS}.bothCount`, {
                deep: counts.deep.missing,
                sectors: counts.sector.missing,
              }),
              isDisabled: counts.sector.total === 0 && counts.deep.missing === 0,
            },
          ]}
        />
        <ChoiceCards<BatchMode>
          legend={t(`${TEXTS}.scopeLabel`)}
          value={mode}
          onChange={chooseMode}
          options={(["missing", "stale", "all"] as const).map((value) => {
            // The texts of this mode go by another name than its value.
            const key = value === "missing" ? "missingOnly" : value;
            return {
              value,
              title: t(`${TEXTS}.${key}Title`),
              description: t(`${TEXTS}.${key}Description`, { provider }),
            };
          })}
        />
        {mode === "stale" && (
          <StaleDetectionPanel
            detection={detection}
            analysed={analysed}
            missingCount={total - countStale(detection.found, type)}
            sectorLabel={sectorLabel}
            onDetect={detect}
          />
        )}
        {targets.sectors.length > 0 && (
          <div>
            <p className="mb-2 font-medium">
              {t(`${TEXTS}.targetedSectors`, { count: targets.sectors.length })}
            </p>
            <p className="flex flex-wrap gap-1.5">
              {targets.sectors.map((id) => (
                <Badge key={id}>
                  {sectorLabel(id)} ({positions.filter(({ secteur }) => secteur === id).length})
                </Badge>
              ))}
            </p>
          </div>
        )}
        <Estimate providerId={providerId} provider={provider} model={model} targets={targets} />
      </div>
    </DialogFrame>
  );
}

/**
 * Counts the finds that the chosen type covers. The dialog subtracts this from its total to get
 * the targets never analysed: 7 targets with 5 stale ones leave 2.
 */
function countStale({ positions, sectors }: BatchTargets, type: BatchType): number {
  return (type === "sector" ? 0 : positions.length) + (type === "deep" ? 0 : sectors.length);
}

interface StaleDetectionPanelProps {
  detection: Detection;
  analysed: BatchTargets;
  /** Never analysed, and taken along. */
  missingCount: number;
  sectorLabel: (id: string) => string;
  onDetect: () => void;
}

/**
 * Shows one of four things: a hint before any detection, its progress, a notice when nothing is
 * stale, or the stale targets with their new sources.
 */
function StaleDetectionPanel(props: StaleDetectionPanelProps) {
  const { detection, analysed, missingCount, sectorLabel, onDetect } = props;
  const { t } = useTranslation();
  const { status, probed, total, found } = detection;
  if (status === "idle") return <p className="text-muted">{t(`${TEXTS}.idleHint`)}</p>;
  if (status === "detecting") {
    return (
      <div role="status" className="space-y-1 rounded-lg border border-border p-3 text-sm">
        <p>{t(`${TEXTS}.detectingProbing`)}</p>
        <p className="tabular-nums">
          {probed} / {total}
        </p>
        <p className="text-muted">{t(`${TEXTS}.probingNote`)}</p>
      </div>
    );
  }
  const staleCount = found.positions.length + found.sectors.length;
  // Shared by both outcomes below. The explicit type matters because an HTML button submits its
  // form by default, and submitting here means launching the batch.
  const redetect = (
    <Button type="button" size="sm" onClick={onDetect}>
      {t(`${TEXTS}.redetect`)}
    </Button>
  );
  // Nothing stale doesn't mean nothing to do: targets never analysed may remain, and the notice
  // then gives their number. Otherwise it tells how many positions and sectors were probed.
  if (staleCount === 0) {
    return (
      <Notice tone="success" action={redetect}>
        {missingCount > 0 ? (
          <RichText i18nKey={`${TEXTS}.upToDateButMissing`} count={missingCount} />
        ) : (
          <RichText
            i18nKey={`${TEXTS}.allUpToDate`}
            values={{
              positions: t(`${TEXTS}.probedPositions`, { count: analysed.positions.length }),
              sectors: t(`${TEXTS}.probedSectors`, { count: analysed.sectors.length }),
            }}
          />
        )}
      </Notice>
    );
  }
  return (
    <div className="space-y-3 rounded-lg border border-border p-3">
      <p>
        <strong>{t(`${TEXTS}.staleTargets`, { count: staleCount })}</strong> (
        {t(`${TEXTS}.staleProbed`, { count: total })}){" "}
        {missingCount > 0 && t(`${TEXTS}.staleNeverAnalyzed`, { count: missingCount })}
      </p>
      <p className="flex flex-wrap gap-1.5">
        {found.positions.map(({ ticker, nom }) => {
          // One record holds the counts of both kinds, by ticker here and by sector id below. A
          // target without an entry shows +0.
          const count = ownValue(found.counts, ticker) ?? 0;
          return (
            <Badge key={ticker} title={t(`${TEXTS}.newSourcesForPosition`, { count, name: nom })}>
              🎯 {ticker} +{count}
            </Badge>
          );
        })}
        {found.sectors.map((id) => {
          const count = found.counts[id] ?? 0;
          const sector = sectorLabel(id);
          return (
            <Badge key={id} title={t(`${TEXTS}.newSourcesForSector`, { count, sector })}>
              🌐 {sector} +{count}
            </Badge>
          );
        })}
      </p>
      {redetect}
    </div>
  );
}

/**
 * `providerId` selects the pricing and the notes, while `provider` is the label shown in the
 * texts.
 */
interface EstimateProps {
  providerId: string;
  provider: string;
  model: string | undefined;
  targets: BatchTargets;
}

/**
 * The id also forms the name of a text, as in "groqQuotaWarning", so each provider listed here
 * needs one.
 */
const FREE_PROVIDERS = ["gemini", "groq"];

/**
 * One target is one call, so the total is the sum of both kinds. Without targets, a hint takes the
 * place of the total and its note.
 */
function Estimate({ providerId, provider, model, targets }: EstimateProps) {
  const { t } = useTranslation();
  const [deep, sectors] = [targets.positions.length, targets.sectors.length];
  const total = deep + sectors;
  const isPriced = providerId === "anthropic";
  // Worked out for every provider, but shown only when isPriced.
  const costs = batchCostUsd(model, deep, sectors);
  // Three decimals keep small amounts visible: 0.0042 reads $0.004, where two would give $0.00.
  const price = (usd: number) => (isPriced ? ` → ~$${usd.toFixed(3)} USD` : "");
  // The second part of a name with dashes, so "a-b-c" gives "b". A name without dashes is shown
  // whole, and no model at all reads "haiku".
  const modelName = model?.split("-")[1] ?? model ?? "haiku";
  // Exactly one note applies, and a provider that fits no case gets none.
  const note = isPriced
    ? ` — ~$${(costs.deep + costs.sector).toFixed(3)} USD (${modelName})`
    : FREE_PROVIDERS.includes(providerId)
      ? ` ${t(`${TEXTS}.freeTierNote`)}`
      : providerId === "mistral"
        ? ` ${t(`${TEXTS}.payAsYouGoNote`)}`
        : "";
  return (
    <div className="space-y-1 rounded-lg bg-raised p-4">
      <p className="font-medium">{t(`${TEXTS}.${isPriced ? "costEstimate" : "callsSummary"}`)}</p>
      {deep > 0 && (
        <p>
          🎯 {t(`${TEXTS}.deepCountLine`, { count: deep })}
          {price(costs.deep)}
        </p>
      )}
      {sectors > 0 && (
        <p>
          🌐 {t(`${TEXTS}.sectorCountLine`, { count: sectors })}
          {price(costs.sector)}
        </p>
      )}
      {total === 0 ? (
        <p className="text-muted">{t(`${TEXTS}.nothingToAnalyze`)}</p>
      ) : (
        <p className="font-medium">
          {t(`${TEXTS}.totalCalls`, { count: total, provider })}
          {note}
        </p>
      )}
      {total > 0 && FREE_PROVIDERS.includes(providerId) && (
        <p className="text-sm text-muted">{t(`${TEXTS}.${providerId}QuotaWarning`)}</p>
      )}
    </div>
  );
}
