import { useTranslation } from "react-i18next";
import { formatDate } from "../../../core/format/dates";
import type { KeptChoice } from "../../../core/portfolio/importingRows";
import type { RowsBesideKept } from "../../../core/portfolio/keptByHand";
import { Field } from "../../../ui/Field";
import { Notice } from "../../../ui/Notice";
import { Select } from "../../../ui/Select";

const TEXTS = "txDialogs.importBroker.keptByHand";

interface KeptByHandNoticeProps {
  kept: RowsBesideKept;
  choice: KeptChoice;
  onChoose: (choice: KeptChoice) => void;
}

/** Tells what becomes of the lines, the cash and the contributions that the user had typed. */
export function KeptByHandNotice({ kept, choice, onChoose }: KeptByHandNoticeProps) {
  const { t } = useTranslation();
  const { hasEarlier, hasLater, isOnDay, besideFiles, isCountedOnce } = kept;
  const day = formatDate(kept.day);
  // A position and a purchase of one share have one name.
  const namesBeside = [...new Set(besideFiles.map(({ name }) => name))];
  const before = isCountedOnce ? "before" : "beforeInPart";
  const included = hasEarlier ? (hasLater ? "both" : before) : "after";
  // The dates don't tell whether the file begins with the account, nor what came first on one day.
  const choices: KeptChoice[] = isOnDay
    ? ["included", "sameDayOnTop", "fileAlone"]
    : ["included", "fileAlone"];
  return (
    <Notice>
      <p>{t(`${TEXTS}.${choice === "included" ? included : choice}`, { day })}</p>
      {hasEarlier && namesBeside.length > 0 && (
        <p className="mt-2">
          {t(`${TEXTS}.besideFiles`, {
            count: namesBeside.length,
            names: namesBeside.join(", "),
          })}
        </p>
      )}
      {hasEarlier && (
        <Field className="mt-2" label={t(`${TEXTS}.choice`)}>
          <Select value={choice} onChange={({ target }) => onChoose(target.value as KeptChoice)}>
            {choices.map((name) => (
              <option key={name} value={name}>
                {t(`${TEXTS}.choices.${name}`, { day })}
              </option>
            ))}
          </Select>
        </Field>
      )}
    </Notice>
  );
}
