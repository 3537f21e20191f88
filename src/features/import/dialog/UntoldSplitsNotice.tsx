/*
 * Lists the splits in `splits.missing` with a checkbox for each, so that the user decides which
 * are to be added. The choice lives in the `SplitsToAdd` object: `isChosen` is asked at each
 * rendering, and a click goes back through `choose`.
 */
import { useTranslation } from "react-i18next";
import { formatDate } from "../../../core/format/dates";
import { Checkbox } from "../../../ui/Checkbox";
import { Notice } from "../../../ui/Notice";
import { ratioText } from "../../journal/questions/proposedFor";
import type { SplitsToAdd } from "./useSplitsToAdd";

const TEXTS = "txDialogs.importBroker.untoldSplits";

export function UntoldSplitsNotice({ splits }: { splits: SplitsToAdd }) {
  const { t } = useTranslation();
  const { missing, isChosen, choose } = splits;
  // This return has to stay below `useTranslation`, as React needs the same hooks called in the
  // same order at each rendering.
  if (missing.length === 0) return null;
  return (
    <Notice tone="warning" title={t(`${TEXTS}.title`, { count: missing.length })}>
      <p className="text-sm">{t(`${TEXTS}.text`)}</p>
      <ul className="mt-2 max-h-60 overflow-y-auto text-sm">
        {missing.map((question) => (
          <li key={question.id}>
            <Checkbox
              checked={isChosen(question)}
              onChange={(isAdded) => choose(question, isAdded)}
              label={[
                question.security?.name || question.security?.ticker,
                formatDate(question.day),
                question.split && ratioText(question.split),
              ].join(" · ")}
            />
          </li>
        ))}
      </ul>
    </Notice>
  );
}
