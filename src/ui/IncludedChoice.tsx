import { useTranslation } from "react-i18next";
import { formatDate } from "../core/format/dates";
import { SegmentedSwitch } from "./SegmentedSwitch";

const TEXTS = "manualTx.keptByHand";

interface IncludedChoiceProps {
  /** When the user typed what the account holds. */
  day: string;
  /** Some figures are older than the operation, which changes them in any case. */
  isPartly?: boolean;
  isIncluded: boolean;
  onChange: (isIncluded: boolean) => void;
}

/** Asks whether an operation was part of what the user had typed of the account, or comes on top. */
export function IncludedChoice({
  day,
  isPartly = false,
  isIncluded,
  onChange,
}: IncludedChoiceProps) {
  const { t } = useTranslation();
  const included = isPartly ? "partly" : "included";
  const question = t(`${TEXTS}.before`, { day: formatDate(day) });
  return (
    <div data-testid="included-choice">
      <p className="mb-1.5">{question}</p>
      <SegmentedSwitch
        label={question}
        value={isIncluded ? "included" : "added"}
        onChange={(choice) => onChange(choice === "included")}
        options={[
          { value: "included", label: t(`${TEXTS}.included`) },
          { value: "added", label: t(`${TEXTS}.added`) },
        ]}
      />
      <p className="mt-1 text-sm text-muted">
        {t(`${TEXTS}.hint.${isIncluded ? included : "added"}`)}
      </p>
    </div>
  );
}
