/*
 * Warns when a security may not fit a PEA, choosing the texts by eligibility: true shows nothing,
 * false a refusal, anything else a doubt. Even a refusal has a confirm label, and the answer stays
 * with the caller.
 */
import { useTranslation } from "react-i18next";
import type { PeaEligibility } from "../core/reference/peaEligibility";
import { TxGuardNotice, type TxGuardNoticeProps } from "./TxGuardNotice";

const TEXTS = "txDialogs.addTransaction.pea";

interface PeaEligibilityNoticeProps extends Pick<TxGuardNoticeProps, "isConfirmed" | "onConfirm"> {
  eligibility: PeaEligibility;
  /**
   * Undefined or empty, it is replaced by a translated fallback in the message.
   */
  bourse: string | undefined;
  devise: string | undefined;
}

/** Nothing for a security that a PEA may hold. */
export function PeaEligibilityNotice(props: PeaEligibilityNoticeProps) {
  const { eligibility, bourse, devise, isConfirmed, onConfirm } = props;
  const { t } = useTranslation();
  if (eligibility === true) return null;
  // The strict comparison keeps an unknown eligibility apart from a plain no, so it gets the
  // unsure texts.
  const isRefused = eligibility === false;
  return (
    <TxGuardNotice
      isRefused={isRefused}
      title={t(`${TEXTS}.${isRefused ? "errorTitle" : "unsureTitle"}`)}
      confirmLabel={t(`${TEXTS}.${isRefused ? "overrideError" : "overrideWarning"}`)}
      isConfirmed={isConfirmed}
      onConfirm={onConfirm}
    >
      {t(`${TEXTS}.${isRefused ? "errorMessage" : "unsureMessage"}`, {
        bourse: bourse || t(`${TEXTS}.exchangeFallback`),
        devise: devise || t(`${TEXTS}.currencyFallback`),
      })}
    </TxGuardNotice>
  );
}
