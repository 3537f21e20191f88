import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { QuestionSwitch } from "./QuestionSwitch";

const TEXTS = "manualTx.typedFigures";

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
    <QuestionSwitch
      question={question}
      value={isIncluded ? "included" : "added"}
      onChange={(choice) => onChange(choice === "included")}
      options={[
        { value: "included", label: t(`${TEXTS}.included`) },
        { value: "added", label: t(`${TEXTS}.added`) },
      ]}
      data-testid="included-choice"
    >
      {children}
    </QuestionSwitch>
  );
}
