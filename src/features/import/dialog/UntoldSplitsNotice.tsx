import { useTranslation } from "react-i18next";
import { formatDate } from "../../../core/format/dates";
import { Checkbox } from "../../../ui/Checkbox";
import { Notice } from "../../../ui/Notice";
import { splitValues } from "../../journal/questions/proposedFor";
import type { SplitsToAdd } from "./useSplitsToAdd";

const TEXTS = "txDialogs.importBroker.untoldSplits";

export function UntoldSplitsNotice({ splits }: { splits: SplitsToAdd }) {
  const { t } = useTranslation();
  const { missing, isChosen, choose } = splits;
  if (missing.length === 0) return null;
  return (
    <Notice tone="warning" title={t(`${TEXTS}.title`, { count: missing.length })}>
      <p className="text-sm">{t(`${TEXTS}.text`)}</p>
      <ul className="mt-2 max-h-60 overflow-y-auto text-sm">
        {missing.map((split) => (
          <li key={split.id}>
            <Checkbox
              checked={isChosen(split)}
              onChange={(isAdded) => choose(split, isAdded)}
              label={t(`${TEXTS}.add`, {
                name: split.security?.name || split.security?.ticker,
                date: formatDate(split.day),
                ...splitValues(split),
              })}
            />
          </li>
        ))}
      </ul>
    </Notice>
  );
}
