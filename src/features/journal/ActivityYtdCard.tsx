/*
 * Sums up the gains realized since 1 January, for one account or for the unarchived accounts in
 * scope. The journal goes through computeRealizedGains, and the filtered list then yields the
 * counts, the total in euros and the texts that both layouts share. Sales of unknown cost count as
 * disposals but stay out of the total, and the card tells how many there are.
 */
import { ArrowLeftRight } from "lucide-react";
import { useMemo } from "react";
import { useTranslation } from "react-i18next";
import { withSign } from "../../core/format/numbers";
import { computeRealizedGains } from "../../core/journal/realizedGains";
import { useJournal } from "../../core/portfolio/journal";
import { useDisplayCurrency, useScopedAccounts } from "../../core/valuation/hooks";
import { Card } from "../../ui/Card";
import { KpiCard } from "../../ui/KpiCard";
import { trendColor, trendOf } from "../../ui/trend";

const TEXTS = "portfolio.activityYtd";

interface ActivityYtdCardProps {
  /** Else every account of the chosen holder that isn't archived. */
  accountId?: string | undefined;
  /**
   * Takes the place of the default scope text in the banner; the kpi layout shows no scope.
   */
  scopeLabel?: string | undefined;
  variant?: "banner" | "kpi" | undefined;
}

/** This year's sales and what they brought. Nothing while there are none. */
export function ActivityYtdCard({
  accountId,
  scopeLabel,
  variant = "banner",
}: ActivityYtdCardProps) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const journal = useJournal();
  const accounts = useScopedAccounts();
  const gains = useMemo(() => {
    // A sale's day is kept as midnight UTC, wherever the user is.
    const fromDate = `${new Date().getFullYear()}-01-01`;
    const active = new Set(accounts.filter(({ archivedAt }) => !archivedAt).map(({ id }) => id));
    // A named account is already picked out here, so the set of active accounts isn't consulted
    // for it: an archived account can still show its own sales.
    return computeRealizedGains(journal.values(), {
      fromDate,
      ...(accountId && { accountId }),
    }).filter((gain) => accountId !== undefined || active.has(gain.accountId));
  }, [journal, accounts, accountId]);
  // Stays below the hooks, which React needs to run in the same order on each render.
  if (gains.length === 0) return null;

  // Counts pairs of account and ticker. Three sales of one ticker in one account and a fourth in
  // another make 2 securities and 4 disposals.
  const securities = new Set(gains.map((gain) => `${gain.accountId} ${gain.ticker}`)).size;
  const withCost = gains.filter(({ isCostUnknown }) => !isCostUnknown);
  // Null, not 0, when no sale has a known cost: 0 would claim that the sales broke even.
  const gainEur =
    withCost.length > 0 ? withCost.reduce((sum, gain) => sum + gain.gainEur, 0) : null;
  const amount = withSign(gainEur, format);
  // The count lets i18next choose between singular and plural; the number itself is put in front
  // when rendering.
  const sold = t(`${TEXTS}.securitiesSold`, { count: securities });
  const disposals = t(`${TEXTS}.disposals`, { count: gains.length });
  const lackingCost = gains.length - withCost.length;
  // False when nothing lacks a cost, which keeps it out of the joined hint and out of the banner.
  const uncounted = lackingCost > 0 && t("portfolio.noCost.card", { count: lackingCost });

  if (variant === "kpi") {
    return (
      <KpiCard
        label={t(`${TEXTS}.title`)}
        icon={<ArrowLeftRight size={16} />}
        value={amount}
        trend={trendOf(gainEur)}
        hint={[
          `${t(`${TEXTS}.realizedPnl`)} ${securities} ${sold}`,
          `${gains.length} ${disposals}`,
          uncounted,
        ]
          .filter(Boolean)
          .join(" · ")}
      />
    );
  }
  return (
    <Card className="flex flex-wrap items-center gap-x-6 gap-y-1 px-4 py-3">
      <span className="flex items-center gap-2 font-semibold">
        <ArrowLeftRight aria-hidden size={16} className="text-muted" />
        {t(`${TEXTS}.title`)}
      </span>
      <span>
        <strong className="font-semibold">{securities}</strong> {sold}
      </span>
      <span>
        <strong className="font-semibold">{gains.length}</strong> {disposals}
        {uncounted && ` · ${uncounted}`}
      </span>
      <span>
        {t(`${TEXTS}.realizedPnl`)}{" "}
        <strong className={`font-semibold tabular-nums ${trendColor(gainEur)}`}>{amount}</strong>
      </span>
      <span className="text-sm text-muted">
        {scopeLabel ?? t(`${TEXTS}.${accountId ? "scopeAccount" : "scopeGlobal"}`)}
      </span>
    </Card>
  );
}
