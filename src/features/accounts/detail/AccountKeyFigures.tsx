/*
 * Draws the grid of key figures of one account: total value, cash, contributions, performance,
 * latent gain, and a last card that depends on the kind of account. The caller hands in the
 * account, its open lines and ready-made stats; the cards choose what to print and what to leave
 * out when a stat is null. Journal entries, exchange rates and tax rates are read through hooks in
 * the card that needs them. Two figures can also be typed: the amount goes to the portfolio store,
 * and the account passed in as a prop is what the cards show.
 */
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import type { Account } from "../../../core/accounts/records";
import {
  accountDisplayLabel,
  hasKnownCash,
  hasKnownContributions,
  openingDayOf,
} from "../../../core/accounts/rules";
import { formatDate } from "../../../core/format/dates";
import { MISSING } from "../../../core/format/locale";
import { formatPercent, roundCents, withSign } from "../../../core/format/numbers";
import { isForeignCash } from "../../../core/journal/families";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { peaEligibilityStatus } from "../../../core/tax/holdingPeriods";
import { useFiscalRates, useRateTexts } from "../../../core/tax/useFiscalRates";
import { useDisplayCurrency, usePortfolioSummary } from "../../../core/valuation/hooks";
import { useJournalCount, useJournalOf } from "../../../core/valuation/useAccountContents";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { FitTogether } from "../../../ui/AutoFitText";
import { KpiCard } from "../../../ui/KpiCard";
import { trendColor, trendOf } from "../../../ui/trend";
import { useNoonToday } from "../../../ui/useToday";
import { formatTaxRate } from "../AccountCard";
import { accountKindOf } from "../accountKinds";
import type { AccountStats } from "../accountStats";
import { formatOpeningDate } from "../openingDay";
import { EditableStatCard } from "./EditableStatCard";
import { useYtdPerformance } from "./useYtdPerformance";

/**
 * The cards below take parts of these props through Omit and Pick, so a card that doesn't look at
 * the lines doesn't ask for them.
 */
interface KeyFiguresProps {
  account: Account;
  /** Every open line, whatever the filters show. */
  openLines: ValuedPosition[];
  stats: AccountStats;
}

/**
 * The total stands outside FitTogether. The last slot goes to the tax saving for a PEA, and to the
 * counts of positions, currencies and sectors for the other kinds. In the latent gain card the
 * percentage is the value, while the euro amount makes both the hint and the trend. That amount is
 * tested against null, so a gain of exactly 0 still gets its hint.
 */
export function AccountKeyFigures({ account, openLines, stats }: KeyFiguresProps) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  return (
    <div className="grid grid-cols-2 gap-3 md:gap-4 lg:grid-cols-3">
      <TotalValueCard account={account} stats={stats} />
      <FitTogether>
        <AmountCards account={account} stats={stats} />
        <PerformanceCard account={account} openLines={openLines} stats={stats} />
        <KpiCard
          label={t("accountDetail.stats.latentGainLabel")}
          value={formatPercent(stats.plusValueLatentePct)}
          hint={stats.plusValueLatenteEUR !== null && withSign(stats.plusValueLatenteEUR, format)}
          trend={trendOf(stats.plusValueLatenteEUR)}
        />
        {accountKindOf(account.type) === "pea" ? (
          <PeaSavingCard account={account} stats={stats} />
        ) : (
          <DiversityCard openLines={openLines} />
        )}
      </FitTogether>
    </div>
  );
}

function TotalValueCard({ account, stats }: Omit<KeyFiguresProps, "openLines">) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  // Each line of the hint has its own condition. The net of tax shows only if the latent tax is at
  // least a cent once rounded: 0.004 becomes 0 and hides it, 0.01 shows it, and null counts as 0.
  // The 24-hour change depends on the percentage; when only the euro amount is null, just the
  // brackets go. The unit text replaces the "%" that formatPercent writes, so it relies on that
  // sign being there.
  const { delta24hPct, delta24hEUR, impotLatentEUR } = stats;
  return (
    <KpiCard
      className="max-md:col-span-2"
      label={t("accountDetail.stats.totalValue", { label: accountDisplayLabel(account) })}
      value={format(stats.valeurTotale)}
      hint={
        <>
          <p>{t("accountDetail.stats.ofWhichCash", { amount: format(account.liquidites) })}</p>
          {roundCents(impotLatentEUR ?? 0) > 0 && (
            <p data-testid="account-detail-net-of-tax">
              {t("accountDetail.stats.netOfTax", {
                value: format(stats.valeurNetteFiscaliteEUR),
                rate: formatTaxRate(stats.tauxImpositionEffectifPct ?? 0),
              })}
            </p>
          )}
          {delta24hPct !== null && (
            <Change amount={delta24hPct}>
              {formatPercent(delta24hPct).replace("%", t("accountDetail.stats.delta24hUnit"))}
              {delta24hEUR !== null && <InBrackets>{withSign(delta24hEUR, format)}</InBrackets>}
            </Change>
          )}
        </>
      }
    />
  );
}

/** Cash and contributions: typed here, unless the journal or the archive has them. */
function AmountCards({ account, stats }: Omit<KeyFiguresProps, "openLines">) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const journalCount = useJournalCount(account.id);
  // One such entry is enough to add a sentence to the reason why the cash is locked.
  const hasForeignCash = useJournalOf(account.id).some(isForeignCash);
  // Actions are called, not displayed, so getState() is enough and the card needs no subscription
  // for them.
  const { setAccountLiquidites, setAccountApportsNets } = portfolioStore.getState();
  // Null turns the hint of the contributions card into a request to fill it in. Otherwise withSign
  // is asked only whether a plus belongs there: a gain of 250 gets the plus and its joiner before
  // format(250), while for a loss of 40 the prefix is empty and format(-40) stands alone.
  const { gainGlobal } = stats;
  // Decides three things on the contributions card: whether it asks to be filled in, whether it
  // prints a figure or MISSING, and whether the journal locks it.
  const isPaidInKnown = hasKnownContributions(account);
  // The archive is tested first, so an archived account gives that reason even when it has a
  // journal. With 12 journal entries and no archive, the cash is locked, as it calls this with the
  // default. The contributions pass isPaidInKnown: while that is false they get undefined and can
  // still be typed. An account with unknown costs skips this function for its contributions and
  // shows a text of its own.
  const lockedReason = (isKnown = true) => {
    if (account.archivedAt) return t("accountDetail.cashLock.archived");
    if (journalCount > 0 && isKnown)
      return t("accountDetail.cashLock.derived", { count: journalCount });
    return undefined;
  };
  return (
    <>
      <EditableStatCard
        label={t("accountDetail.stats.cashLabel")}
        value={account.liquidites}
        isKnown={hasKnownCash(account)}
        formatValue={(value) => format(value)}
        hint={t("accountDetail.stats.cashHint")}
        suffix="€"
        lockedReason={
          hasForeignCash
            ? `${lockedReason()} ${t("accountDetail.cashLock.foreign")}`
            : lockedReason()
        }
        onSave={(amount) => setAccountLiquidites(account.id, amount)}
      />
      <EditableStatCard
        label={t("accountDetail.stats.contributionsLabel")}
        value={account.apportsNets}
        isKnown={isPaidInKnown}
        formatValue={(value) => (isPaidInKnown ? format(value) : MISSING)}
        hint={
          gainGlobal === null ? (
            t("accountDetail.stats.contributionsEmpty", { label: accountDisplayLabel(account) })
          ) : (
            <Change amount={gainGlobal}>
              {t("accountDetail.stats.contributionsGain", {
                // The joiner keeps the sign with a "€" that follows it.
                sign: withSign(gainGlobal, format).startsWith("+") ? "+\u2060" : "",
                amount: format(gainGlobal),
              })}
            </Change>
          )
        }
        suffix="€"
        lockedReason={
          account.hasUnknownCosts
            ? t("accountDetail.stats.contributionsLackCosts", {
                amount: format(account.apportsNets),
              })
            : lockedReason(isPaidInKnown)
        }
        onSave={(amount) => setAccountApportsNets(account.id, amount)}
      />
    </>
  );
}

function PerformanceCard({ account, openLines, stats }: KeyFiguresProps) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  // A subscription this time: new rates must render the card again and reach the year-to-date
  // hook.
  const fxRates = useStore(portfolioStore, (state) => state.fxRates);
  // The year-to-date line waits for a percentage, and its euro amount may still be null, which
  // drops only the brackets. The baseline date appears in the tooltip of that line.
  const { ytdPct, ytdEur, baselineDate, loading } = useYtdPerformance(openLines, fxRates);
  const { perfGlobale, gainGlobal } = stats;
  // Used only when gainGlobal is null: the hint then says what is lacking, such as
  // accountDetail.stats.costsNotSet. With a gain, 0 included, the key ends in vsContributions
  // instead.
  const missing = account.hasUnknownCosts ? "costsNotSet" : "contributionsNotSet";
  return (
    <KpiCard
      label={t("accountDetail.stats.globalPerf")}
      value={formatPercent(perfGlobale)}
      trend={trendOf(perfGlobale)}
      hint={
        <>
          <p>{t(`accountDetail.stats.${gainGlobal === null ? missing : "vsContributions"}`)}</p>
          {loading && <p>{t("accountDetail.stats.ytdLoading")}</p>}
          {ytdPct !== null && (
            <p
              title={t("accountDetail.stats.ytdBaselineTooltip", {
                date: formatDate(baselineDate),
              })}
            >
              {t("accountDetail.stats.ytdPrefix")}
              <Change amount={ytdPct}>
                {formatPercent(ytdPct)}
                {ytdEur !== null && <InBrackets>{withSign(ytdEur, format)}</InBrackets>}
              </Change>
            </p>
          )}
        </>
      }
    />
  );
}

function PeaSavingCard({ account, stats }: Omit<KeyFiguresProps, "openLines">) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const { irPfu } = useFiscalRates();
  const { flatTax } = useRateTexts();
  // Like the hooks above, it has to stay before the early return: React needs the same hooks in
  // the same order at each render.
  const now = useNoonToday();
  const openedOn = openingDayOf(account);
  // Eligibility counts from the opening day. Without one the card shows MISSING, because a 0 would
  // claim that the saving had been worked out.
  if (!openedOn) {
    return (
      <KpiCard
        className="max-md:col-span-2"
        label={t("accountDetail.stats.peaTaxSavingLabel")}
        value={MISSING}
        hint={t("accountDetail.stats.peaTaxSavingUnknown")}
      />
    );
  }
  const { status, dateEligibilite } = peaEligibilityStatus(openedOn, now);
  // Before eligibility the saving is 0 and the hint gives the date from which it changes.
  // Afterwards the rate applies as a fraction: a taxable gain of 1,000 with an irPfu of 0.1 shows
  // 100.
  const savingEur = status === "eligible" ? stats.gainImposableEUR * irPfu : 0;
  return (
    <KpiCard
      className="max-md:col-span-2"
      label={t("accountDetail.stats.peaTaxSavingLabel")}
      value={format(savingEur)}
      trend={trendOf(savingEur)}
      hint={
        status === "eligible"
          ? t("accountDetail.stats.peaTaxSavingHint", { flatTax })
          : t("accountDetail.stats.peaTaxSavingHintBefore", {
              flatTax,
              date: formatOpeningDate(dateEligibilite),
            })
      }
    />
  );
}

function DiversityCard({ openLines }: Pick<KeyFiguresProps, "openLines">) {
  const { t } = useTranslation();
  // The two breakdowns serve only for their keys: one with entries for EUR and USD counts as 2
  // currencies, whatever amounts stand under them.
  const { nombrePositions, repartitionParDevise, repartitionParSecteur } =
    usePortfolioSummary(openLines);
  return (
    <KpiCard
      className="max-md:col-span-2"
      label={t("accountDetail.stats.positionsCount", { count: nombrePositions })}
      value={t("accountDetail.stats.currenciesCount", {
        count: Object.keys(repartitionParDevise).length,
      })}
      hint={t("accountDetail.stats.sectorsCount", {
        count: Object.keys(repartitionParSecteur).length,
      })}
    />
  );
}

/** In one piece: a line may otherwise end between a sign and the "€" that comes first in English. */
function InBrackets({ children }: { children: string }) {
  // The space stays outside the unbreakable span, so that a line can still end before the bracket.
  return (
    <>
      {" "}
      <span className="whitespace-nowrap">({children})</span>
    </>
  );
}

function Change({ amount, children }: { amount: number; children: ReactNode }) {
  // The colour comes from amount alone, whatever the children print. Where a percentage and euros
  // stand together, the percentage decides for both.
  return <span className={trendColor(amount)}>{children}</span>;
}
