/*
 * A form with one percentage field for each part that is held or has a target. What is typed stays
 * text until the form is submitted; then readTargets turns it into numbers and onSave gets the
 * result. The running total is only a hint: the form can be saved at any sum.
 */
import { type FormEvent, useState } from "react";
import { useTranslation } from "react-i18next";
import { formatPercent } from "../../../core/format/numbers";
import { amountToText } from "../../../core/format/parseAmount";
import { AmountInput } from "../../../ui/AmountInput";
import { Button } from "../../../ui/Button";
import { Bucket } from "./AllocationRows";
import type { AllocationDimension, AllocationRow, AllocationTargets } from "./allocationMaths";
import { editedKeys, readTargets, sumOfTargets, type TargetTexts } from "./targets";

const TEXTS = "allocation";

interface AllocationTargetEditorProps {
  dimension: AllocationDimension;
  rows: readonly AllocationRow[];
  targets: AllocationTargets;
  onSave: (targets: AllocationTargets) => void;
  onCancel: () => void;
}

export function AllocationTargetEditor(props: AllocationTargetEditorProps) {
  const { dimension, rows, targets, onSave, onCancel } = props;
  const { t } = useTranslation();
  // Filled once, when the editor opens, so that a new valuation of the rows doesn't overwrite what
  // the user is typing. The keys set here also fix which fields the form shows.
  const [texts, setTexts] = useState<TargetTexts>(() => {
    const fields = editedKeys(rows, targets).map((key) => [key, amountToText(targets[key])]);
    return Object.fromEntries(fields);
  });
  const total = sumOfTargets(texts);
  // Leaves room for rounded shares: three times 33.3 is 99.9 and passes, while 99.5 is exactly 0.5
  // away and doesn't.
  const isNear100 = Math.abs(total - 100) < 0.5;
  const save = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    // Texts that give no percentage from 0 to 100 are left out, so a cleared field removes its
    // target, while "0" is kept as a target of zero.
    onSave(readTargets(texts));
  };
  return (
    <form onSubmit={save} className="space-y-4">
      <p className="text-sm text-muted">{t(`${TEXTS}.editorIntro`)}</p>
      <ul className="space-y-2">
        {Object.entries(texts).map(([key, text]) => {
          // Carries the dimension because the cards for classes and sectors can be edited at the
          // same time, and a label finds its field by an id that must be unique on the page.
          const id = `alloc-${dimension}-${key}`;
          return (
            <li key={key} className="flex items-center gap-4">
              <label htmlFor={id} className="min-w-0 flex-1">
                <Bucket dimension={dimension} bucketKey={key} />
              </label>
              <AmountInput
                id={id}
                unit="%"
                placeholder="—"
                value={text}
                onChange={(typed) => setTexts({ ...texts, [key]: typed })}
                className="w-28"
              />
            </li>
          );
        })}
      </ul>
      <div className="flex flex-wrap items-center gap-2">
        <p
          role="status"
          className={`mr-auto font-medium tabular-nums ${isNear100 ? "text-gain" : "text-orange"}`}
        >
          {t(`${TEXTS}.total`, { pct: formatPercent(total, false) })}{" "}
          {!isNear100 && t(`${TEXTS}.ideally100`)}
        </p>
        <Button type="button" variant="ghost" onClick={onCancel}>
          {t("dialogs.common.cancel")}
        </Button>
        <Button type="submit" variant="primary">
          {t("dialogs.common.save")}
        </Button>
      </div>
    </form>
  );
}
