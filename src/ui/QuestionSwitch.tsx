/*
 * Puts a question above a segmented switch and an explanation below it. It keeps no state: the
 * caller passes the current value and learns of a new one through onChange.
 */
import type { ReactNode } from "react";
import { SegmentedSwitch } from "./SegmentedSwitch";

interface QuestionSwitchProps<Value extends string> {
  question: string;
  options: readonly { value: Value; label: string }[];
  value: Value;
  onChange: (value: Value) => void;
  /** What the choice does. */
  children: ReactNode;
  "data-testid"?: string;
}

/** A question with a few answers, of which one is proposed. */
export function QuestionSwitch<Value extends string>(props: QuestionSwitchProps<Value>) {
  // The question is also the switch's label, so both say the same.
  const { question, options, value, onChange, children } = props;
  return (
    <div data-testid={props["data-testid"]}>
      <p className="mb-1.5">{question}</p>
      <SegmentedSwitch label={question} value={value} onChange={onChange} options={options} />
      <p className="mt-1 text-sm text-muted">{children}</p>
    </div>
  );
}
