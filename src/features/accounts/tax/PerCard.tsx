/*
 * Estimates the income tax saved by paying into a PER, from the account's net contributions, a
 * marginal rate and an optional deduction ceiling. Rate and ceiling live in local state only, so
 * they are lost when the card unmounts. Each change renders again and recomputes
 * perDeductionSaving, whose saving goes to a row and whose excess over the ceiling goes to a
 * warning. The rest of the card is text about declaring the deduction and about the exit.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import type { Account } from "../../../core/accounts/records";
import { hasKnownContributions } from "../../../core/accounts/rules";
import { formatPercent } from "../../../core/format/numbers";
import { parseAmount } from "../../../core/format/parseAmount";
import { useRateTexts } from "../../../core/tax/useFiscalRates";
import {
  PER_DEDUCTION_BOX,
  PER_MARGINAL_RATES,
  perDeductionSaving,
} from "../../../core/tax/withdrawals";
import { useDisplayCurrency } from "../../../core/valuation/hooks";
import { AmountInput } from "../../../ui/AmountInput";
import { Field } from "../../../ui/Field";
import { Notice } from "../../../ui/Notice";
import { Select } from "../../../ui/Select";
import { TaxCard, TaxRow } from "./TaxCard";

export function PerCard({ account }: { account: Account }) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const rateTexts = useRateTexts();
  // A fraction, not a percentage: 0.3 is shown as 30. It should be one of PER_MARGINAL_RATES, or
  // no option of the select matches it. The select gives back a string, hence the Number call in
  // its onChange.
  const [marginalRate, setMarginalRate] = useState(0.3);
  // Kept as typed text rather than as a number, so that half-written input isn't reformatted under
  // the user's fingers.
  const [ceilingText, setCeilingText] = useState("");
  // Null when the text can't be read as an amount.
  const ceilingEur = parseAmount(ceilingText);
  // A null or negative amount is passed on as null, meaning no ceiling given, while 0 is passed on
  // as a real ceiling. Typing 5000 gives plafondEUR 5000, typing -1 gives null.
  const { economie, depassementPlafond } = perDeductionSaving({
    versementsEUR: account.apportsNets,
    tmi: marginalRate,
    plafondEUR: ceilingEur !== null && ceilingEur >= 0 ? ceilingEur : null,
  });
  // The rows with amounts are rendered only when the contributions are known; otherwise a sentence
  // replaces them, as a saving worked out from an untold figure would mislead.
  return (
    <TaxCard title={t("avPerCard.per.title")} note={t("avPerCard.indicativeEstimates")}>
      <div className="grid gap-4 sm:grid-cols-2">
        <Field label={t("avPerCard.per.tmiLabel")}>
          <Select
            data-testid="per-tmi"
            value={marginalRate}
            onChange={({ target }) => setMarginalRate(Number(target.value))}
          >
            {PER_MARGINAL_RATES.map((rate) => (
              <option key={rate} value={rate}>
                {formatPercent(rate * 100, false, 0)}
              </option>
            ))}
          </Select>
        </Field>
        <Field label={t("avPerCard.per.ceilingLabel")}>
          <AmountInput
            data-testid="per-plafond"
            unit={ceilingText && "€"} // the example has its own
            placeholder={t("avPerCard.per.ceilingPlaceholder")}
            value={ceilingText}
            onChange={setCeilingText}
          />
        </Field>
      </div>
      {hasKnownContributions(account) ? (
        <dl>
          <TaxRow
            label={t("avPerCard.per.deductibleContributions")}
            amount={format(account.apportsNets)}
          />
          <TaxRow
            isTotal
            label={t("avPerCard.per.estimatedSaving")}
            amount={format(economie)}
            className="text-gain"
          />
        </dl>
      ) : (
        <p className="text-sm text-muted">{t("avPerCard.per.contributionsMissing")}</p>
      )}
      {depassementPlafond > 0 && (
        <Notice tone="warning">
          {t("avPerCard.per.ceilingExceeded", { amount: format(depassementPlafond) })}
        </Notice>
      )}
      <p className="text-sm text-muted">
        {t("avPerCard.per.declareCasePrefix")}{" "}
        <strong className="text-text">{PER_DEDUCTION_BOX}</strong>{" "}
        {t("avPerCard.per.declareCaseSuffix")}
      </p>
      <div className="space-y-1 text-sm text-muted">
        <h4 className="text-base font-medium text-text">{t("avPerCard.per.atExit")}</h4>
        <p>
          <strong className="text-text">{t("avPerCard.per.exitCapitalLabel")}</strong>
          {t("avPerCard.per.exitCapitalRest", rateTexts)}
        </p>
        <p>
          <strong className="text-text">{t("avPerCard.per.exitAnnuityLabel")}</strong>
          {t("avPerCard.per.exitAnnuityRest")}
        </p>
        <p>{t("avPerCard.per.earlyRelease")}</p>
      </div>
      <p className="text-xs text-muted">{t("avPerCard.disclaimer")}</p>
    </TaxCard>
  );
}
