import { useTranslation } from "react-i18next";
import { formatDate } from "../../../core/format/dates";
import type { RowsBesideKept } from "../../../core/portfolio/keptByHand";
import { IncludedChoice } from "../../../ui/IncludedChoice";
import { Notice } from "../../../ui/Notice";

const TEXTS = "txDialogs.importBroker.keptByHand";

interface KeptByHandNoticeProps {
  kept: RowsBesideKept;
  isSameDayIncluded: boolean;
  onChoose: (isIncluded: boolean) => void;
}

/** Tells what becomes of the lines, the cash and the contributions that the user had typed. */
export function KeptByHandNotice({ kept, isSameDayIncluded, onChoose }: KeptByHandNoticeProps) {
  const { t } = useTranslation();
  const { day, hasEarlier, hasLater, isOnDay } = kept;
  const text = hasEarlier ? (hasLater ? "both" : "before") : "after";
  return (
    <Notice title={t(`${TEXTS}.title`)}>
      <p>{t(`${TEXTS}.${text}`, { day: formatDate(day) })}</p>
      {isOnDay && (
        <div className="mt-3">
          <IncludedChoice day={day} isSameDay isIncluded={isSameDayIncluded} onChange={onChoose} />
        </div>
      )}
    </Notice>
  );
}
