/*
 * Asks for the day an account was opened and saves it to the portfolio store. The field shows what
 * was typed, else the day of an opening deposit told by the broker, else nothing. The same day
 * feeds the field, the button's check and the save, so what is stored is what was on screen.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import type { Account } from "../../../core/accounts/records";
import { formatDate } from "../../../core/format/dates";
import { dayOfEntry, isToldByBroker } from "../../../core/journal/reading/told";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { alertSaveFailure } from "../../../core/requests/saveFailure";
import { Button } from "../../../ui/Button";
import { useSubmitOnce } from "../../../ui/useSubmitOnce";
import { isOpeningDayUsable, OpeningDayField } from "../OpeningDayField";
import { useOpeningDeposit } from "../openingDay";

/** Asked where the tax of an account hangs on its age, and nobody has told it. */
export function OpeningDayQuestion({ account }: { account: Account }) {
  const { t } = useTranslation();
  const deposit = useOpeningDeposit(account.id);
  // What the user enters himself begins with him, and not with the account.
  const proposed = deposit && isToldByBroker(deposit) ? dayOfEntry(deposit) : undefined;
  // Undefined means untouched. An empty string counts as typed, since ?? skips only null and
  // undefined, so it doesn't bring the proposal back.
  const [typed, setTyped] = useState<string>();
  const day = typed ?? proposed ?? "";
  const { submit, busy } = useSubmitOnce(async () => {
    try {
      // A failed save ends in the alert below, so the promise that the form discards with void
      // doesn't reject because of it.
      await portfolioStore.getState().setAccountCreatedAt(account.id, day);
    } catch (error) {
      await alertSaveFailure(error);
    }
  });
  return (
    <form
      className="mt-2 space-y-3"
      onSubmit={(event) => {
        event.preventDefault();
        void submit();
      }}
    >
      <OpeningDayField
        testId="account-opening-day"
        label={t("accountDetail.openingDay.question")}
        hint={
          proposed
            ? t("accountDetail.openingDay.proposed", { date: formatDate(proposed) })
            : t("accountDetail.openingDay.hint")
        }
        day={day}
        onChange={setTyped}
      />
      <Button type="submit" loading={busy} disabled={!day || !isOpeningDayUsable(day)}>
        {t("dialogs.common.save")}
      </Button>
    </form>
  );
}
