/*
 * A controlled date field that hands each change to its parent and shows an error while the day
 * lies after today.
 */
import { useTranslation } from "react-i18next";
import { dayKey } from "../../core/format/calendar";
import { Field, type FieldProps, TextInput } from "../../ui/Field";

/** "YYYY-MM-DD", or nothing as long as the user doesn't say it. */
export const isOpeningDayUsable = (day: string) => day <= dayKey(new Date());

interface OpeningDayFieldProps extends Pick<FieldProps, "label" | "hint"> {
  day: string;
  onChange: (day: string) => void;
  testId: string;
}

/**
 * The error bars nothing: a future day still reaches onChange, so the form that holds it must ask
 * isOpeningDayUsable before it saves.
 */
export function OpeningDayField({ day, onChange, testId, ...texts }: OpeningDayFieldProps) {
  const { t } = useTranslation();
  return (
    <Field {...texts} error={!isOpeningDayUsable(day) && t("manualSupport.validation.dateFuture")}>
      <TextInput
        data-testid={testId}
        type="date"
        value={day}
        onChange={({ target }) => onChange(target.value)}
      />
    </Field>
  );
}
