/*
 * Records shares that an account held before the first entry told of them, as a position line
 * dated the day before that entry. The user types a quantity and, if he knows it, a unit cost;
 * submitting checks them, builds the line from the holding and from what the portfolio already
 * says of the security, and hands it to the store. The dialog closes through a callback given to
 * the store, and a failure stays on screen as a message.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { envelopeOfAccountType, requireAccount } from "../../../core/accounts/rules";
import { addDays } from "../../../core/format/calendar";
import { formatDate } from "../../../core/format/dates";
import { messageOf } from "../../../core/format/messageOf";
import { parseAmount } from "../../../core/format/parseAmount";
import type { UntoldHolding } from "../../../core/portfolio/holdings/untoldHoldings";
import { findLine } from "../../../core/portfolio/lines/lines";
import { withoutShares } from "../../../core/portfolio/lines/saidOfLine";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import type { Position } from "../../../core/portfolio/records";
import { AmountInput } from "../../../ui/AmountInput";
import { DialogFrame } from "../../../ui/DialogFrame";
import { Field } from "../../../ui/Field";
import { Notice } from "../../../ui/Notice";
import { useSubmitOnce } from "../../../ui/useSubmitOnce";
import { nameOfUntold } from "./untoldSharesText";

const TEXTS = "transactions.untoldShares";

interface HeldBeforeDialogProps {
  holding: UntoldHolding;
  onClose: () => void;
}

/** Asks how many shares there were before all that is told of them: what is told lies on top. */
export function HeldBeforeDialog({ holding, onClose }: HeldBeforeDialogProps) {
  const { t } = useTranslation();
  const [quantity, setQuantity] = useState("");
  const [unitCost, setUnitCost] = useState("");
  const [error, setError] = useState<string>();
  const { ticker, isin, isListed, devise = "EUR" } = holding.security;
  // The line must come before what is told: a holding told since 3 February 2025 is recorded as of
  // 2 February.
  const asOf = addDays(holding.since, -1);

  const { submit, busy } = useSubmitOnce(async () => {
    // An unreadable quantity becomes 0 and is refused below. An unreadable or empty cost stays
    // null, which sets isCostUnknown; a typed 0 is a real cost of 0 and doesn't.
    const [quantite, prixRevient] = [parseAmount(quantity) ?? 0, parseAmount(unitCost)];
    if (quantite <= 0) {
      setError(t("addPosition.errQty"));
      return;
    }
    try {
      const { accounts, positions, addPosition } = portfolioStore.getState();
      const account = requireAccount(accounts, holding.accountId);
      // The accounts and positions are read at the moment of submitting, so the line rests on the
      // store's present state and not on that of the last render.
      const words = findLine(positions, { ticker, compteId: account.id });
      // The order of the spreads matters: what an existing line says replaces the defaults above
      // it, while the quantity, cost and date typed here come later and win over both.
      const line: Position = {
        ticker,
        ...(isin && { isin }),
        ...(isListed && { isListed }),
        nom: nameOfUntold(holding),
        devise,
        stopLoss: null,
        type: "ACTION",
        compte: envelopeOfAccountType(account.type),
        compteId: account.id,
        ...(words && withoutShares(words)),
        quantite,
        prixRevient: prixRevient ?? 0,
        ...(prixRevient === null && { isCostUnknown: true }),
        asOf,
      };
      await addPosition(line, { onWritten: onClose });
    } catch (failure) {
      // An error without a message of its own gets the general text, since messageOf is given an
      // empty fallback.
      setError(messageOf(failure, "") || t("addPosition.errAdd"));
    }
  });

  return (
    <DialogFrame
      open
      onClose={onClose}
      title={t(`${TEXTS}.heldOn`, { name: nameOfUntold(holding), date: formatDate(asOf) })}
      onSubmit={submit}
      submitLabel={t(`${TEXTS}.save`)}
      busy={busy}
      data-testid="held-before-dialog"
    >
      <div className="space-y-4">
        <Field label={t("addPosition.qtyLabel")} required>
          <AmountInput value={quantity} autoFocus onChange={setQuantity} />
        </Field>
        <Field
          label={t("addPosition.prLabel", { currency: devise })}
          hint={t(`${TEXTS}.unknownCost`)}
        >
          <AmountInput value={unitCost} onChange={setUnitCost} />
        </Field>
        {error && <Notice tone="error">{error}</Notice>}
      </div>
    </DialogFrame>
  );
}
