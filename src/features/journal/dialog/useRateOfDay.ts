import { type Dispatch, type SetStateAction, useEffect } from "react";
import { fetchRateOfDay } from "../../../core/market/rateOfDay";
import { useLatestRun } from "../../../ui/useLatestRun";
import type { ManualTxForm } from "../form/formFields";
import { waitsForRate, withRateOfDay } from "../form/formRules";

/**
 * Fills in what the currency was worth on the day of the entry: with the rate of another
 * day the gain would be wrong, and so would the tax return.
 */
export function useRateOfDay(
  form: ManualTxForm,
  setForm: Dispatch<SetStateAction<ManualTxForm>>,
): void {
  const startRun = useLatestRun();
  const { deviseInstrument: currency, date } = form;
  const isWaiting = waitsForRate(form);
  useEffect(() => {
    const isLatest = startRun();
    if (!isWaiting) return;
    void fetchRateOfDay(currency, date).then((rate) => {
      if (rate !== null && isLatest()) setForm((current) => withRateOfDay(current, rate));
    });
  }, [currency, date, isWaiting, startRun, setForm]);
}
