import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { SegmentedSwitch } from "./SegmentedSwitch";

const TEXTS = "manualTx.keptByHand";

interface IncludedChoiceProps {
  /** What the user typed afterwards, and when. */
  question: string;
  isIncluded: boolean;
  onChange: (isIncluded: boolean) => void;
  /** What the choice does. */
  children: ReactNode;
}

/** Asks whether an operation was part of what the user had typed of the account, or comes on top. */
export function IncludedChoice({ question, isIncluded, onChange, children }: IncludedChoiceProps) {
  const { t } = useTranslation();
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
      <p className="mt-1 text-sm text-muted">{children}</p>
    </div>
  );
}
