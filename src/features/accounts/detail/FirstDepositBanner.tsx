/*
 * Compares the opening day of an account with its first deposit and offers to adopt the deposit's
 * day when findEarlierOpening returns one. Accepting writes that day to the store and turns the
 * banner into a confirmation; dismissing hides it. The answer lives in the component's state, so
 * it lasts as long as the banner is mounted and isn't saved with the account. A PEA gets its own
 * wording in both forms of the banner.
 */
import { X } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import type { Account } from "../../../core/accounts/records";
import { isPeaTypeAccount, openingDayOf } from "../../../core/accounts/rules";
import { formatDateAs } from "../../../core/format/dates";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { alertSaveFailure } from "../../../core/requests/saveFailure";
import { Button } from "../../../ui/Button";
import { IconButton } from "../../../ui/IconButton";
import { Notice } from "../../../ui/Notice";
import { bold, RichText } from "../../../ui/RichText";
import { useSubmitOnce } from "../../../ui/useSubmitOnce";
import { findEarlierOpening, formatOpeningDate, useOpeningDeposit } from "../openingDay";

/** Proposes the first deposit as the opening date, from which the tax periods count. */
export function FirstDepositBanner({ account }: { account: Account }) {
  const { t } = useTranslation();
  // Null until the user has chosen. A failed save leaves it null, so the proposal stays and can be
  // tried again.
  const [answer, setAnswer] = useState<"updated" | "dismissed" | null>(null);
  const openedOn = openingDayOf(account);
  // Without an opening deposit the date passed on is undefined. The result holds the day to adopt
  // and the gap in days that the text mentions.
  const earlier = findEarlierOpening(useOpeningDeposit(account.id)?.date, openedOn);
  const isPea = isPeaTypeAccount(account);
  const { submit: adoptFirstDeposit, busy } = useSubmitOnce(async () => {
    if (!earlier) return;
    try {
      // Awaited before the answer is set: the confirmation must not appear for a date that wasn't
      // stored.
      await portfolioStore.getState().setAccountCreatedAt(account.id, earlier.day);
      setAnswer("updated");
    } catch (error) {
      await alertSaveFailure(error);
    }
  });

  // Tested before earlier. Once the date is adopted, the deposit is no longer earlier than the
  // opening, and with the tests the other way round the confirmation would vanish as soon as the
  // account was updated.
  if (answer === "updated") {
    return (
      <Notice tone="success">
        <strong>{t("firstDepositBanner.updatedLabel")}</strong>{" "}
        {t(isPea ? "firstDepositBanner.updatedBodyPea" : "firstDepositBanner.updatedBodyOther")}
      </Notice>
    );
  }
  if (!earlier || answer === "dismissed") return null;
  // The same short date goes on the button and in the sentence, so the user sees exactly which day
  // will be adopted.
  const firstDay = formatDateAs(earlier.day, { dateStyle: "short" });
  // Shared by the text button and the cross; neither touches the account.
  const dismiss = () => setAnswer("dismissed");
  return (
    <Notice
      tone="warning"
      action={
        <>
          <Button variant="primary" size="sm" loading={busy} onClick={adoptFirstDeposit}>
            {t("firstDepositBanner.useDate", { date: firstDay })}
          </Button>
          <Button variant="ghost" size="sm" onClick={dismiss}>
            {t("firstDepositBanner.dismiss")}
          </Button>
        </>
      }
    >
      <div className="flex items-start gap-2">
        <div className="flex-1">
          <p>
            <strong>{t("firstDepositBanner.staleLabel")}</strong>{" "}
            <RichText
              i18nKey="firstDepositBanner.staleBody"
              values={{
                first: firstDay,
                current: formatOpeningDate(openedOn),
                gap: earlier.gapDays,
              }}
              tags={{
                s1: bold,
                s2: bold,
              }}
            />
          </p>
          <p className="mt-1 text-sm text-muted">
            {t(isPea ? "firstDepositBanner.peaNote" : "firstDepositBanner.otherNote")}
          </p>
        </div>
        <IconButton
          label={t("firstDepositBanner.closeAria")}
          onClick={dismiss}
          className="-mt-2 -mr-2"
        >
          <X aria-hidden size={18} />
        </IconButton>
      </div>
    </Notice>
  );
}
