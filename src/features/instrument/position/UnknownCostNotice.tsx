/*
 * Warns that a line has no known cost and, where a journal entry lacks it, offers to open that
 * entry in the dialog. Without such an entry the text changes to the advice for entering it by
 * hand and the button is left out.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { lacksCost } from "../../../core/journal/families";
import type { Transaction } from "../../../core/journal/records";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { Button } from "../../../ui/Button";
import { Notice } from "../../../ui/Notice";
import { AddTransactionDialog } from "../../journal/dialog/AddTransactionDialog";
import { usePositionTransactions } from "../../journal/history/PositionTxHistory";

const TEXTS = "positionDetail.unknownCost";

/** Says why a line has no gain, and asks for what its shares have cost where that can be entered. */
export function UnknownCostNotice({ line }: { line: ValuedPosition }) {
  const { t } = useTranslation();
  const { transactions } = usePositionTransactions(line);
  const [editedEntry, setEditedEntry] = useState<Transaction>();
  // Takes the first entry that lacks a cost. Once it has been completed, the next one takes its
  // place on a later render, so several are worked off one by one.
  const entry = transactions.find(lacksCost);
  // The dialog stays outside the condition: when a save makes the cost known, the notice goes but
  // the dialog remains mounted and can close in its own way.
  return (
    <>
      {line.isCostUnknown && (
        <Notice
          tone="warning"
          title={t(`${TEXTS}.title`)}
          action={
            entry && <Button onClick={() => setEditedEntry(entry)}>{t(`${TEXTS}.enter`)}</Button>
          }
        >
          {t(`${TEXTS}.${entry ? "advice" : "adviceByHand"}`)}
        </Notice>
      )}
      <AddTransactionDialog
        open={editedEntry !== undefined}
        onClose={() => setEditedEntry(undefined)}
        editingTransaction={editedEntry}
      />
    </>
  );
}
