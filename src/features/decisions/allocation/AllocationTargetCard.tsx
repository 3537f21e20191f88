/*
 * Shows one dimension of the allocation in one of four states: nothing to allocate, the editor,
 * the comparison with the targets, or the plain distribution. Whether targets exist decides
 * between the last two, and also whether the button offers to define or to edit them. The card
 * keeps only whether it is being edited; new targets go up through onChange and come back as a
 * prop.
 */
import { useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { Button } from "../../../ui/Button";
import { Card, CardContent, CardTitle } from "../../../ui/Card";
import { AllocationDistributionRows, AllocationTargetRows } from "./AllocationRows";
import { AllocationTargetEditor } from "./AllocationTargetEditor";
import {
  type AllocationDimension,
  type AllocationTargets,
  compareToTarget,
  computeAllocation,
  totalValue,
} from "./allocationMaths";

const TEXTS = "allocation";

interface AllocationTargetCardProps {
  dimension: AllocationDimension;
  title: string;
  positions: readonly ValuedPosition[];
  /**
   * Undefined when none are set for this dimension, which is what hides the comparison and the
   * button to remove.
   */
  targets: AllocationTargets | undefined;
  /**
   * Gets the whole map of the dimension, not a change to it; the button to remove sends an empty
   * one.
   */
  onChange: (targets: AllocationTargets) => void;
}

export function AllocationTargetCard(props: AllocationTargetCardProps) {
  const { dimension, title, positions, targets, onChange } = props;
  const { t } = useTranslation();
  const [isEditing, setIsEditing] = useState(false);
  const rows = useMemo(() => computeAllocation(positions, dimension), [positions, dimension]);
  // Rows count only what is worth something, so positions can be there and the card still be
  // empty. This comes before the editing state in the choice below.
  const isEmpty = rows.length === 0;
  return (
    <Card>
      <div className="flex min-h-14 flex-wrap items-center gap-x-2 px-4 py-2">
        <CardTitle className="mr-auto">{title}</CardTitle>
        {!isEmpty && !isEditing && (
          <div className="flex flex-wrap gap-2">
            {targets && (
              <Button
                size="sm"
                variant="ghost"
                title={t(`${TEXTS}.removeTargetTitle`)}
                onClick={() => onChange({})}
              >
                {t(`${TEXTS}.removeTarget`)}
              </Button>
            )}
            <Button size="sm" onClick={() => setIsEditing(true)}>
              {t(`${TEXTS}.${targets ? "editTarget" : "defineTarget"}`)}
            </Button>
          </div>
        )}
      </div>
      <CardContent className="pt-2">
        {isEmpty ? (
          <p className="text-muted">{t(`${TEXTS}.noPositionsAllocate`)}</p>
        ) : isEditing ? (
          <AllocationTargetEditor
            dimension={dimension}
            rows={rows}
            targets={targets ?? {}}
            onSave={(next) => {
              // Closing unmounts the editor and drops its texts, so a later edit starts from the
              // stored targets.
              onChange(next);
              setIsEditing(false);
            }}
            onCancel={() => setIsEditing(false)}
          />
        ) : targets ? (
          <AllocationTargetRows
            dimension={dimension}
            gaps={compareToTarget(rows, targets, totalValue(positions))}
          />
        ) : (
          <AllocationDistributionRows dimension={dimension} rows={rows} />
        )}
      </CardContent>
    </Card>
  );
}
