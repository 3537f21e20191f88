/*
 * Collects a holding's name, quantity, value, cost and date, and adds it to the account as a
 * purchase. The fields keep what was typed as text until submission, when the amounts are
 * normalized and buildManualPosition either gives a position or an error to show. A built position
 * goes through addBoughtLine together with the answer of PaidInChoice, and the dialog closes once
 * that has succeeded.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import type { Envelope } from "../../core/accounts/records";
import { dayKey } from "../../core/format/calendar";
import { messageOf } from "../../core/format/messageOf";
import { parseAmount } from "../../core/format/parseAmount";
import { buildManualPosition } from "../../core/portfolio/lines/manualHoldings";
import { AmountInput } from "../../ui/AmountInput";
import { DialogFrame } from "../../ui/DialogFrame";
import { Field, TextInput } from "../../ui/Field";
import { Notice } from "../../ui/Notice";
import { RichText } from "../../ui/RichText";
import { useSubmitOnce } from "../../ui/useSubmitOnce";
import { type AddLine, addBoughtLine, paymentChosen } from "./enterPurchase";
import { PaidInChoice } from "./PaidInChoice";

const TEXTS = "manualSupport";

interface ManualSupportDialogProps {
  open: boolean;
  onClose: () => void;
  /**
   * Handed on to addBoughtLine, not called here directly.
   */
  onAdd: AddLine;
  compte: Envelope;
  compteId: string;
  accountCurrency: string;
}

/** "1.234,50" as "1234.5": what follows would read the first form as a little more than one. */
const plainDecimal = (typed: string) => String(parseAmount(typed) ?? "");

/** Adds a holding that no market quotes: the user types what it is worth. */
export function ManualSupportDialog({ open, ...props }: ManualSupportDialogProps) {
  // The panel is mounted only while open, so each opening starts with an empty form, no error and
  // today's date.
  return open ? <ManualSupportPanel {...props} /> : null;
}

function ManualSupportPanel(props: Omit<ManualSupportDialogProps, "open">) {
  const { onClose, onAdd, compte, compteId, accountCurrency } = props;
  const { t } = useTranslation();
  // Amounts stay strings, so that a half-typed number isn't rewritten under the user's fingers. A
  // quantity of 1 lets someone enter the whole worth of the holding as its unit value.
  const [form, setForm] = useState({
    nom: "",
    isin: "",
    quantite: "1",
    coursManuel: "",
    prixRevient: "",
    dateValeur: dayKey(new Date()),
  });
  // Undefined until the user answers; PaidInChoice then shows its own proposal, which depends on
  // the account.
  const [isPaidIn, setIsPaidIn] = useState<boolean>();
  const [error, setError] = useState<string>();
  // Merges into the latest state, not the rendered one, so that two changes in a row don't undo
  // each other.
  const change = (changes: Partial<typeof form>) =>
    setForm((current) => ({ ...current, ...changes }));

  // The busy flag that comes with submit goes to the frame, which shows that the saving is under
  // way.
  const { submit, busy } = useSubmitOnce(async () => {
    setError(undefined);
    // The spread comes first: the three normalized amounts must replace the typed ones. The
    // currency is that of the account, the same one the labels of value and cost name.
    const built = buildManualPosition({
      ...form,
      quantite: plainDecimal(form.quantite),
      coursManuel: plainDecimal(form.coursManuel),
      prixRevient: plainDecimal(form.prixRevient),
      devise: accountCurrency,
      compte,
      compteId,
    });
    // A refused form stays open with all that was typed, and nothing is added.
    if (!built.ok) {
      setError(built.error);
      return;
    }
    try {
      // Awaited before closing: if adding fails, the dialog remains with the entries, and the user
      // can submit again.
      await addBoughtLine(built.position, onAdd, paymentChosen(compteId, isPaidIn));
      onClose();
    } catch (failure) {
      // The failure's own message comes first; the general translated one stands in when there is
      // none.
      setError(messageOf(failure, "") || t(`${TEXTS}.errAdd`));
    }
  });

  return (
    <DialogFrame
      open
      onClose={onClose}
      title={t(`${TEXTS}.title`)}
      description={t(`${TEXTS}.desc`)}
      onSubmit={submit}
      submitLabel={t(`${TEXTS}.submit`)}
      busy={busy}
      data-testid="manual-support-dialog"
    >
      <div className="space-y-4">
        <Field id="ms-nom" label={t(`${TEXTS}.labelName`)} required>
          <TextInput
            value={form.nom}
            placeholder={t(`${TEXTS}.placeholderName`)}
            onChange={(event) => change({ nom: event.target.value })}
          />
        </Field>
        <Field id="ms-isin" label={t(`${TEXTS}.labelIsin`)} hint={t(`${TEXTS}.isinHint`)}>
          <TextInput
            value={form.isin}
            placeholder="FR0000000000"
            autoComplete="off"
            className="uppercase placeholder:normal-case"
            onChange={(event) => change({ isin: event.target.value })}
          />
        </Field>
        <div className="grid items-start gap-4 sm:grid-cols-2">
          <Field
            id="ms-qty"
            label={t(`${TEXTS}.labelQty`)}
            hint={<RichText i18nKey={`${TEXTS}.qtyHint`} />}
          >
            <AmountInput value={form.quantite} onChange={(quantite) => change({ quantite })} />
          </Field>
          <Field id="ms-date" label={t(`${TEXTS}.labelDate`)}>
            <TextInput
              type="date"
              value={form.dateValeur}
              onChange={(event) => change({ dateValeur: event.target.value })}
            />
          </Field>
          <Field id="ms-valeur" label={t(`${TEXTS}.labelValue`, { cur: accountCurrency })}>
            <AmountInput
              value={form.coursManuel}
              placeholder="0,00"
              onChange={(coursManuel) => change({ coursManuel })}
            />
          </Field>
          <Field id="ms-pr" label={t(`${TEXTS}.labelCostBasis`, { cur: accountCurrency })}>
            <AmountInput
              value={form.prixRevient}
              placeholder="0,00"
              onChange={(prixRevient) => change({ prixRevient })}
            />
          </Field>
        </div>
        <PaidInChoice
          accountId={compteId}
          quantity={form.quantite}
          unitCost={form.prixRevient}
          currency={accountCurrency}
          isPaidIn={isPaidIn}
          onChange={setIsPaidIn}
        />
        <Notice withoutIcon>{t(`${TEXTS}.noQuoteHint`)}</Notice>
        {error && <Notice tone="error">{error}</Notice>}
      </div>
    </DialogFrame>
  );
}
