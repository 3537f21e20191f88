/*
 * Estimates the tax on withdrawing a whole assurance-vie contract and shows how far it is from the
 * holding threshold. Everything depends on the opening day: without one the card asks for it, and
 * with one it derives the holding status, which feeds both the clock and the tax computation. The
 * household choice is local state and recomputes the estimate at once. When waiting for the
 * threshold would save tax, a tip tells the amount and the date.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import type { Account } from "../../../core/accounts/records";
import { openingDayOf } from "../../../core/accounts/rules";
import { roundCents } from "../../../core/format/numbers";
import {
  AV_HOLDING_YEARS,
  avEligibilityStatus,
  type HoldingPeriodStatus,
} from "../../../core/tax/holdingPeriods";
import { useFiscalRates, useRateTexts } from "../../../core/tax/useFiscalRates";
import {
  avAllowanceFor,
  compareAvWithdrawalTax,
  computeAvWithdrawalTax,
  type Foyer,
} from "../../../core/tax/withdrawals";
import { useDisplayCurrency } from "../../../core/valuation/hooks";
import { SegmentedSwitch } from "../../../ui/SegmentedSwitch";
import { Tip } from "../../../ui/Tip";
import { useNoonToday } from "../../../ui/useToday";
import { formatTaxRate } from "../AccountCard";
import { formatDuration } from "../duration";
import { formatLongOpeningDate } from "../openingDay";
import { OpeningDayQuestion } from "./OpeningDayQuestion";
import { HoldingClock, TaxCard, TaxRow } from "./TaxCard";

export interface AssuranceVieCardProps {
  account: Account;
  /** Positions and cash. */
  valeurEUR: number;
}

/**
 * Named after the placeholder in the texts, so it can be passed to them in shorthand.
 */
const years = AV_HOLDING_YEARS;

export function AssuranceVieCard({ account, valeurEUR }: AssuranceVieCardProps) {
  const { t } = useTranslation();
  // No estimate is attempted without this day. The clock then shows the running status with an
  // unknown remainder, and its body holds the question that lets the user supply the day.
  const openedOn = openingDayOf(account);
  return (
    <TaxCard title={t("avPerCard.av.title")} note={t("avPerCard.indicativeEstimates")}>
      {openedOn ? (
        <WithdrawalTax account={account} valeurEUR={valeurEUR} openedOn={openedOn} />
      ) : (
        <HoldingClock
          status="en-cours"
          title={t("avPerCard.av.allowanceCountdown", {
            years,
            remaining: t("avPerCard.av.openDateUnknown"),
          })}
          body={<OpeningDayQuestion account={account} />}
        />
      )}
      <p className="text-xs text-muted">{t("avPerCard.disclaimer")}</p>
    </TaxCard>
  );
}

/**
 * The day is required here: the card mounts this part only once it is known.
 */
interface WithdrawalTaxProps extends AssuranceVieCardProps {
  openedOn: string;
}

function WithdrawalTax({ account, valeurEUR, openedOn }: WithdrawalTaxProps) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const rates = useFiscalRates();
  const { levies } = useRateTexts();
  // Starts as a single person and isn't stored, so the choice is lost when the card unmounts.
  const [foyer, setFoyer] = useState<Foyer>("seul");
  const holding = avEligibilityStatus(openedOn, useNoonToday());
  // Only the full status counts. A contract that is "imminent" is still taxed as one below the
  // threshold, even a few days before it.
  const isEligible = holding.status === "eligible";
  // The account's net contributions stand in for the premiums paid, which makes the gain depend on
  // their being filled in.
  const primesVerseesEUR = account.apportsNets;
  const contract = { valeurEUR, primesVerseesEUR, foyer };
  // Computed even when contributions are missing; in that case the rows stay hidden behind the
  // message chosen below.
  const tax = computeAvWithdrawalTax({ ...contract, apres8Ans: isEligible }, rates);
  // Without them the whole contract would pass for a gain.
  const areContributionsMissing = roundCents(primesVerseesEUR) === 0 && roundCents(valeurEUR) > 0;
  // The missing contributions are tested first: a value of 10,000 with contributions of 0 would
  // otherwise be presented as a gain of 10,000. An account with both at 0 isn't caught by that
  // test. Comparing after roundCents keeps a remainder such as 0.004 from counting as an amount.
  let noEstimate: string | undefined;
  if (areContributionsMissing) noEstimate = t("avPerCard.av.contributionsMissing");
  else if (roundCents(tax.gainLatent) === 0) {
    noEstimate = t("avPerCard.av.noGain", { amount: format(primesVerseesEUR) });
  }
  // Waiting is compared only below the threshold and with known contributions, as a saving worked
  // out on a false gain would mislead.
  const canWait = !areContributionsMissing && !isEligible;
  // A saving of 0 also hides the tip, which appears only from a full cent after rounding.
  const savingEur = canWait ? compareAvWithdrawalTax(contract, rates).economie : 0;
  // The rate arrives as a fraction and is formatted as a percentage, so 0.075 is passed on as 7.5.
  const rate = formatTaxRate(tax.tauxIrApplique * 100);

  return (
    <>
      <EightYearClock holding={holding} openedOn={openedOn} />
      <div className="space-y-2">
        <div className="flex flex-wrap items-center justify-between gap-2">
          <h4 className="font-medium">{t("avPerCard.av.taxIfFullWithdrawal")}</h4>
          <SegmentedSwitch
            size="sm"
            label={t("avPerCard.av.taxIfFullWithdrawal")}
            value={foyer}
            onChange={setFoyer}
            options={[
              { value: "seul", label: t("avPerCard.single") },
              { value: "couple", label: t("avPerCard.couple") },
            ]}
          />
        </div>
        {noEstimate ? (
          <p className="text-sm text-muted">{noEstimate}</p>
        ) : (
          <>
            <dl>
              <TaxRow label={t("avPerCard.av.latentGain")} amount={format(tax.gainLatent)} />
              <TaxRow label={t("avPerCard.av.socialLevies", { levies })} amount={format(tax.ps)} />
              <TaxRow
                label={
                  tax.abattementApplique > 0
                    ? t("avPerCard.av.incomeTaxWithAllowance", {
                        rate,
                        allowance: format(tax.abattementApplique),
                      })
                    : t("avPerCard.av.incomeTaxNoAllowance", { rate })
                }
                amount={format(tax.ir)}
              />
              <TaxRow isTotal label={t("avPerCard.av.totalEstimated")} amount={format(tax.total)} />
            </dl>
            <p className="text-sm text-muted">{t("avPerCard.av.afterWithdrawal")}</p>
          </>
        )}
        {roundCents(savingEur) > 0 && (
          <Tip>
            {t("avPerCard.av.waitTipPrefix", {
              years,
              date: formatLongOpeningDate(holding.dateEligibilite),
            })}{" "}
            <strong className="text-text">{format(savingEur)}</strong>
          </Tip>
        )}
      </div>
    </>
  );
}

interface EightYearClockProps {
  holding: HoldingPeriodStatus;
  openedOn: string;
}

/**
 * Picks one of three displays from the status: reached, close, or still running. The allowances
 * for both kinds of household are shown once it is reached, whatever the switch in the tax part
 * says.
 */
function EightYearClock({ holding, openedOn }: EightYearClockProps) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const rateTexts = useRateTexts();
  const { status, dateEligibilite, joursRestants } = holding;
  // The day the threshold is reached, told in the first two displays. The last one tells the
  // opening day instead, next to the time left.
  const date = formatLongOpeningDate(dateEligibilite);
  if (status === "eligible") {
    return (
      <HoldingClock
        status={status}
        title={t("avPerCard.av.eligibleReached", { years })}
        body={t("avPerCard.av.annualAllowance", {
          date,
          amountSingle: format(avAllowanceFor("seul")),
          amountCouple: format(avAllowanceFor("couple")),
        })}
      />
    );
  }
  // Close to the threshold the days are given as a bare count, which also lets the text choose
  // singular or plural.
  if (status === "imminent") {
    return (
      <HoldingClock
        status={status}
        title={t("avPerCard.av.imminent", { years, count: joursRestants })}
        body={t("avPerCard.av.imminentDetail", { date })}
      />
    );
  }
  // Further away the days become years and months, with the rest dropped: 800 days give 2 years
  // and 70 days, told as 2 years and 2 months.
  const remaining = t("avPerCard.av.stillRemaining", { duration: formatDuration(joursRestants) });
  return (
    <HoldingClock
      status={status}
      title={t("avPerCard.av.allowanceCountdown", { years, remaining })}
      body={t("avPerCard.av.beforeThreshold", {
        date: formatLongOpeningDate(openedOn),
        years,
        ...rateTexts,
      })}
    />
  );
}
