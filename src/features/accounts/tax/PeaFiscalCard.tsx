/*
 * Shows how much of the PEA or PEA-PME ceiling is used and how far the plan is from its holding
 * period of PEA_HOLDING_YEARS. The gauge takes its figures from peaCeilingOf, which also counts
 * the holder's other plan, and turns into a plain message when contributions are unknown. The
 * clock needs an opening day; without one, OpeningDayQuestion takes its place inside a pending
 * HoldingClock. Both parts sit in one TaxCard and don't depend on each other's result.
 */
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import type { Account } from "../../../core/accounts/records";
import {
  accountDisplayLabel,
  openingDayOf,
  positionsOfAccount,
} from "../../../core/accounts/rules";
import { formatPercent, roundCents, sum } from "../../../core/format/numbers";
import { signedAmountEur } from "../../../core/journal/engine";
import { useJournal } from "../../../core/portfolio/journal";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { PEA_HOLDING_YEARS, peaEligibilityStatus } from "../../../core/tax/holdingPeriods";
import { useRateTexts } from "../../../core/tax/useFiscalRates";
import { useDisplayCurrency, usePositionsWithQuotes } from "../../../core/valuation/hooks";
import { useNoonToday } from "../../../ui/useToday";
import { formatDuration } from "../duration";
import { formatLongOpeningDate } from "../openingDay";
import { OpeningDayQuestion } from "./OpeningDayQuestion";
import { peaCeilingOf } from "./peaCeiling";
import { HoldingClock, TaxCard } from "./TaxCard";

interface PeaFiscalCardProps {
  account: Account;
  /** Where the PEA that shares the ceiling of a PEA-PME is looked for. */
  allAccounts: readonly Account[];
}

export function PeaFiscalCard({ account, allAccounts }: PeaFiscalCardProps) {
  const { t } = useTranslation();
  // Without a day there is nothing to count from, so the pending title gets its "unknown" detail
  // instead of a duration, and the body becomes the form that asks for the day.
  const openedOn = openingDayOf(account);
  return (
    <TaxCard
      title={t("peaFiscal.title", { type: account.type === "pea-pme" ? "PEA-PME" : "PEA" })}
      note={t("peaFiscal.estimatesNote")}
    >
      <CeilingGauge account={account} allAccounts={allAccounts} />
      {openedOn ? (
        <FiveYearClock openedOn={openedOn} />
      ) : (
        <HoldingClock
          status="en-cours"
          title={t("peaFiscal.pendingTitle", {
            years: PEA_HOLDING_YEARS,
            detail: t("peaFiscal.pendingUnknown"),
          })}
          body={<OpeningDayQuestion account={account} />}
        />
      )}
    </TaxCard>
  );
}

function barColor(usedPct: number): string {
  // The higher threshold has to be tested first, and both bounds are inclusive: 74.9 is green, 75
  // and 94.9 are orange, 95 takes the loss colour.
  if (usedPct >= 95) return "bg-loss";
  return usedPct >= 75 ? "bg-orange" : "bg-gain";
}

function CeilingGauge({ account, allAccounts }: PeaFiscalCardProps) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const titulaires = useStore(portfolioStore, (state) => state.titulaires);
  const positions = usePositionsWithQuotes();
  // Cash is rounded to cents first, so a leftover of 0.001 still counts as nothing. An empty plan
  // with unknown contributions then doesn't block the gauge.
  const isEmpty = (plan: Account) =>
    roundCents(plan.liquidites) === 0 && positionsOfAccount(positions, plan.id).length === 0;
  const ceiling = peaCeilingOf(account, allAccounts, titulaires, isEmpty);
  // usedPct is capped at 100 but has no lower bound, and negative net contributions make it
  // negative. That is why the bar's width is clamped at 0 below.
  const { usedPct, leftEur, otherContributionsEur, unknownPlan } = ceiling;
  // The two types count differently. With 50 000 paid into the PEA and 20 000 into the PEA-PME,
  // the PEA-PME shows 70 000 as used, while the PEA shows only its own 50 000. The room left on
  // the PEA still heeds both plans, as the smaller of its own room and the common one.
  const isPme = account.type === "pea-pme";
  // A transfer to another broker may be among them: only the user can tell.
  const withdrawals = [...useJournal().values()].filter(
    (entry) => entry.type === "CASH_WITHDRAWAL" && entry.accountId === account.id && !entry.opening,
  );
  // Withdrawals carry a negative sign in the journal's signed amounts, so the sum is negated to be
  // shown as a positive figure. The sentence with the amount appears only above zero.
  const withdrawnEur = -sum(withdrawals.map(signedAmountEur));
  // This return has to stay below the hooks, useJournal included: React needs the same hooks in
  // the same order on each render, and unknownPlan can change between renders.
  if (unknownPlan) {
    return (
      <p className="text-muted">
        {t("peaFiscal.contributionsMissing", { account: accountDisplayLabel(unknownPlan) })}
      </p>
    );
  }
  return (
    <div>
      <p className="flex flex-wrap items-baseline justify-between gap-x-4">
        <span>{t(isPme ? "peaFiscal.ceilingCumulative" : "peaFiscal.ceilingLegal")}</span>
        <span className="tabular-nums">
          <strong>{format(ceiling.usedEur)}</strong> / {format(ceiling.ceilingEur)} (
          {formatPercent(usedPct, false, 0)})
        </span>
      </p>
      <div aria-hidden className="mt-2 h-2 overflow-hidden rounded-full bg-raised">
        <div
          className={`h-full rounded-full ${barColor(usedPct)}`}
          style={{ width: `${Math.max(0, usedPct)}%` }}
        />
      </div>
      <p className="mt-2 flex flex-wrap justify-between gap-x-4 text-sm text-muted">
        <span>
          {t("peaFiscal.remainingToPay")}{" "}
          <strong className={roundCents(leftEur) === 0 ? "text-loss" : "text-text"}>
            {format(leftEur)}
          </strong>
        </span>
        {isPme && (
          <em>
            {roundCents(otherContributionsEur) > 0
              ? t("peaFiscal.helperAlreadyPaid", { amount: format(otherContributionsEur) })
              : t("peaFiscal.helperNoPea")}
          </em>
        )}
        {!isPme && roundCents(otherContributionsEur) > 0 && (
          <em>{t("peaFiscal.helperPmePaid", { amount: format(otherContributionsEur) })}</em>
        )}
      </p>
      <p className="mt-1 text-sm text-muted">
        {t("peaFiscal.withdrawalsNote")}{" "}
        {withdrawnEur > 0 && t("peaFiscal.withdrawalsKnown", { amount: format(withdrawnEur) })}
      </p>
    </div>
  );
}

function FiveYearClock({ openedOn }: { openedOn: string }) {
  const { t } = useTranslation();
  const rateTexts = useRateTexts();
  // The day count is taken from today's noon given by the hook, which is called before any return,
  // so each branch works from the same status, date and days left.
  const { status, dateEligibilite, joursRestants } = peaEligibilityStatus(openedOn, useNoonToday());
  const years = PEA_HOLDING_YEARS;
  const date = formatLongOpeningDate(dateEligibilite);
  if (status === "eligible") {
    return (
      <HoldingClock
        status={status}
        title={t("peaFiscal.activeTitle", { years })}
        body={t("peaFiscal.activeBody", { date })}
      />
    );
  }
  // The days are passed as count, the name by which i18next picks the singular or plural form.
  if (status === "imminent") {
    return (
      <HoldingClock
        status={status}
        title={t("peaFiscal.imminentTitle", { years, count: joursRestants })}
        body={t("peaFiscal.imminentBody", { date })}
      />
    );
  }
  // What is left is the pending state. It shares its title key with the case of an unknown opening
  // day, so a change to that text affects both.
  const detail = t("peaFiscal.pendingRemaining", { duration: formatDuration(joursRestants) });
  return (
    <HoldingClock
      status={status}
      title={t("peaFiscal.pendingTitle", { years, detail })}
      body={t("peaFiscal.pendingBody", { date, ...rateTexts })}
    />
  );
}
