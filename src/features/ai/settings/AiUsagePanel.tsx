import { ExternalLink } from "lucide-react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { formatDateAs } from "../../../core/format/dates";
import { openConfirm } from "../../../core/requests/dialogs";
import { alertSaveFailure } from "../../../core/requests/saveFailure";
import { Button } from "../../../ui/Button";
import { Card, CardContent, CardHeader, CardTitle } from "../../../ui/Card";
import { bold, RichText } from "../../../ui/RichText";
import { StatTile } from "../../../ui/StatTile";
import { formatTokenCount, splitUsage, USAGE_OPERATIONS, type UsageGroup } from "../usage/usage";
import { usageStore } from "../usage/usageStore";

const TEXTS = "parametres.usage";
const DASHBOARD = "https://console.anthropic.com/usage";

const dollars = (amount: number) => `$${amount.toFixed(4)}`;

/** What the AI requests of this device are estimated to have cost. */
export function AiUsagePanel() {
  const { t } = useTranslation();
  const records = useStore(usageStore, (state) => state.records);
  const resetDate = useStore(usageStore, (state) => state.resetDate);
  const { byOperation, byModel } = splitUsage(records);
  const sum = (field: "inputTokens" | "outputTokens" | "costUSD") =>
    records.reduce((total, record) => total + record[field], 0);

  const reset = async () => {
    const isConfirmed = await openConfirm({
      title: t(`${TEXTS}.resetConfirmTitle`),
      message: t(`${TEXTS}.resetConfirmMessage`),
      tone: "danger",
      confirmLabel: t(`${TEXTS}.resetConfirmLabel`),
    });
    if (isConfirmed) await usageStore.getState().reset().catch(alertSaveFailure);
  };

  return (
    <Card>
      <CardHeader>
        <CardTitle>{t(`${TEXTS}.title`)}</CardTitle>
      </CardHeader>
      <CardContent className="space-y-4">
        <p className="text-muted">{t(`${TEXTS}.intro`)}</p>
        {records.length === 0 ? (
          <p className="rounded-lg bg-raised px-4 py-3">{t(`${TEXTS}.emptyState`)}</p>
        ) : (
          <>
            <dl className="grid grid-cols-2 gap-3 lg:grid-cols-4">
              <StatTile label={t(`${TEXTS}.estimatedCost`)} value={dollars(sum("costUSD"))} />
              <StatTile label={t(`${TEXTS}.apiCalls`)} value={String(records.length)} />
              <StatTile
                label={t(`${TEXTS}.tokensIn`)}
                value={formatTokenCount(sum("inputTokens"))}
              />
              <StatTile
                label={t(`${TEXTS}.tokensOut`)}
                value={formatTokenCount(sum("outputTokens"))}
              />
            </dl>
            <UsageSplit
              title={t(`${TEXTS}.byOperation`)}
              groups={USAGE_OPERATIONS.flatMap(({ id, labelKey, icon }) => {
                const group = byOperation.find((candidate) => candidate.id === id);
                return group
                  ? [{ ...group, id: `${icon} ${t(`${TEXTS}.operations.${labelKey}`)}` }]
                  : [];
              })}
              hasTokens
            />
            {byModel.length > 1 && <UsageSplit title={t(`${TEXTS}.byModel`)} groups={byModel} />}
          </>
        )}
        {resetDate && (
          <p className="text-sm text-muted">
            <RichText
              i18nKey={`${TEXTS}.trackedSince`}
              values={{
                date: formatDateAs(resetDate, { dateStyle: "medium", timeStyle: "short" }),
              }}
              tags={{ 2: bold }}
            />
          </p>
        )}
        <p className="text-sm text-muted">
          <RichText i18nKey={`${TEXTS}.realBalanceNote`} />
        </p>
        <div className="flex flex-wrap items-center justify-between gap-2">
          <a
            href={DASHBOARD}
            target="_blank"
            rel="noopener noreferrer"
            className="inline-flex min-h-10 items-center gap-2 font-medium text-brand hover:underline"
          >
            <ExternalLink aria-hidden size={16} />
            {t(`${TEXTS}.openDashboard`)}
          </a>
          {records.length > 0 && <Button onClick={reset}>{t(`${TEXTS}.resetButton`)}</Button>}
        </div>
      </CardContent>
    </Card>
  );
}

interface UsageSplitProps {
  title: string;
  groups: readonly UsageGroup[];
  hasTokens?: boolean;
}

function UsageSplit({ title, groups, hasTokens = false }: UsageSplitProps) {
  const { t } = useTranslation();
  if (groups.length === 0) return null;
  return (
    <section>
      <h3 className="mb-1 font-medium">{title}</h3>
      <ul className="divide-y divide-border">
        {groups.map(({ id, count, tokens, costUSD }) => (
          <li key={id} className="flex flex-wrap justify-between gap-x-4 py-2">
            <span className="min-w-0 flex-1">{id}</span>
            <span className="text-sm text-muted tabular-nums">
              {t(`${TEXTS}.callsCount`, { count })}
              {hasTokens && ` · ${t(`${TEXTS}.tokensShort`, { tokens: formatTokenCount(tokens) })}`}
            </span>
            <span className="tabular-nums">{dollars(costUSD)}</span>
          </li>
        ))}
      </ul>
    </section>
  );
}
