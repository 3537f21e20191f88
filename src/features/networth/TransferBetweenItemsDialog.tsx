/*
 * Asks for a source, a destination and an amount, then moves the money with moveMoney. Only the
 * ids and the typed text are kept as state. The two records, the amount and the reasons to refuse
 * are derived from them on each render, and so follow a changed `items` list. A successful move
 * closes the dialog; a failed one shows an alert and leaves the entries in place.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { messageOf } from "../../core/format/messageOf";
import { formatCurrency, roundCents } from "../../core/format/numbers";
import { parseAmount } from "../../core/format/parseAmount";
import { CURRENCY_SYMBOLS } from "../../core/reference/currencies";
import { openAlert } from "../../core/requests/dialogs";
import type { WealthItem } from "../../core/wealth/records";
import { AmountInput } from "../../ui/AmountInput";
import { DialogFrame } from "../../ui/DialogFrame";
import { Field } from "../../ui/Field";
import { Notice } from "../../ui/Notice";
import { Select } from "../../ui/Select";
import { useSubmitOnce } from "../../ui/useSubmitOnce";
import { moveMoney } from "./moveMoney";

const TEXTS = "patrimoine.transfer";

interface TransferBetweenItemsDialogProps {
  items: readonly WealthItem[];
  onClose: () => void;
}

export function TransferBetweenItemsDialog({ items, onClose }: TransferBetweenItemsDialogProps) {
  const { t } = useTranslation();
  // The first two items are proposed. A missing one gives "", which finds no record and keeps the
  // submit button disabled.
  const [fromId, setFromId] = useState(items[0]?.id ?? "");
  const [toId, setToId] = useState(items[1]?.id ?? "");
  const [typed, setTyped] = useState("");
  const from = items.find(({ id }) => id === fromId);
  // When the user picks as source the account that was the destination, this becomes undefined:
  // the second select shows "—" and submitting is disabled until another is chosen.
  const to = items.find(({ id }) => id === toId && id !== fromId);
  // Empty or unreadable text counts as 0, which disables submitting without a warning.
  const amount = parseAmount(typed) ?? 0;
  const isCrossCurrency = Boolean(from && to && from.devise !== to.devise);
  // Compared in rounded cents, so that binary fractions don't block moving a whole balance: a
  // value of 0.09999999999999998 still allows 0.1.
  const isTooMuch = Boolean(from && roundCents(amount) > roundCents(from.value));

  const { submit, busy } = useSubmitOnce(async () => {
    if (!from || !to) return;
    try {
      await moveMoney(from, to, amount);
      // Reached only when the move has succeeded, since a failure jumps to the catch.
      onClose();
    } catch (failure) {
      const message = messageOf(failure);
      await openAlert({ title: t(`${TEXTS}.refused`), message, tone: "danger" });
    }
  });

  // The "—" option exists only while the value matches none of the offered items, so a choice once
  // made can't be emptied again.
  const choice = (offered: readonly WealthItem[], value: string, choose: (id: string) => void) => (
    <Select value={value} onChange={(event) => choose(event.target.value)}>
      {!offered.some(({ id }) => id === value) && <option value="">—</option>}
      {offered.map(({ id, label, value: worth, devise }) => (
        <option key={id} value={id}>
          {label} — {formatCurrency(worth, devise)}
        </option>
      ))}
    </Select>
  );
  return (
    <DialogFrame
      open
      onClose={onClose}
      size="sm"
      title={t(`${TEXTS}.title`)}
      onSubmit={submit}
      submitLabel={t(`${TEXTS}.confirm`)}
      submitDisabled={!from || !to || amount <= 0 || isCrossCurrency || isTooMuch}
      cancelLabel={t("patrimoine.cancel")}
      busy={busy}
    >
      <div className="space-y-4">
        <Field label={t(`${TEXTS}.from`)}>{choice(items, fromId, setFromId)}</Field>
        <Field label={t(`${TEXTS}.to`)}>
          {choice(
            items.filter(({ id }) => id !== fromId),
            to?.id ?? "",
            setToId,
          )}
        </Field>
        <Field label={t(`${TEXTS}.amount`)}>
          <AmountInput
            value={typed}
            onChange={setTyped}
            placeholder="0"
            unit={from && (CURRENCY_SYMBOLS[from.devise] ?? from.devise)}
          />
        </Field>
        {isCrossCurrency && <Notice tone="warning">{t(`${TEXTS}.crossCurrency`)}</Notice>}
        {isTooMuch && <Notice tone="warning">{t(`${TEXTS}.exceeds`)}</Notice>}
      </div>
    </DialogFrame>
  );
}
