import { useTranslation } from "react-i18next";
import { formatDate } from "../../../core/format/dates";
import type { RowsBesideFigures } from "../../../core/portfolio/entering/datedFigures";
import type { FiguresChoice } from "../../../core/portfolio/entering/importingRows";
import { Field } from "../../../ui/Field";
import { Notice } from "../../../ui/Notice";
import { Select } from "../../../ui/Select";

const TEXTS = "txDialogs.importBroker.typedFigures";

interface TypedFiguresNoticeProps {
  rows: RowsBesideFigures;
  choice: FiguresChoice;
  onChoose: (choice: FiguresChoice) => void;
}

/** Tells what becomes of the lines, the cash and the contributions that the user had typed. */
export function TypedFiguresNotice({ rows, choice, onChoose }: TypedFiguresNoticeProps) {
  const { t } = useTranslation();
  const { hasEarlier, hasLater, isOnDay, besideFiles, isCountedOnce, isAfterGap } = rows;
  const day = formatDate(rows.day);
  // A position and a purchase of one share have one name.
  const namesBeside = [...new Set(besideFiles.map(({ name }) => name))];
  const before = isAfterGap ? "beforeGap" : isCountedOnce ? "before" : "beforeInPart";
  const included = hasEarlier ? (hasLater ? "both" : before) : "after";
  // The dates don't tell whether the file begins with the account, nor what came first on one day.
  const choices: FiguresChoice[] = isOnDay
    ? ["included", "sameDayOnTop", "fileAlone"]
    : ["included", "fileAlone"];
  return (
    <Notice>
      <p>{t(`${TEXTS}.${choice === "included" ? included : choice}`, { day })}</p>
      {namesBeside.length > 0 && (
        <p className="mt-2">
          {t(`${TEXTS}.${hasEarlier ? "besideFiles" : "besideLater"}`, {
            count: namesBeside.length,
            names: namesBeside.join(", "),
          })}
        </p>
      )}
      {hasEarlier && (
        <Field className="mt-2" label={t(`${TEXTS}.choice`)}>
          <Select value={choice} onChange={({ target }) => onChoose(target.value as FiguresChoice)}>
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
