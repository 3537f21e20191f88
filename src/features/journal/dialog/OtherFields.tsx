/*
 * Holds the inputs for cash movements, mergers and exchanges, corrections and currency
 * conversions. The components keep no state: the form, its errors and `change` come in as props
 * and are spread onto each input. Amounts stay text in the form and are parsed here only where a
 * sign decides which inputs appear. The exchange and merger sets share one block for what came in
 * return, while the set for a typed figure falls back on the cash inputs unless the figure is a
 * correction.
 */
import { useTranslation } from "react-i18next";
import { parseAmount } from "../../../core/format/parseAmount";
import type { Transaction } from "../../../core/journal/records";
import { Field } from "../../../ui/Field";
import { Select } from "../../../ui/Select";
import type { ManualTxForm } from "../form/formFields";
import { bringsSharesAlone } from "../form/manualTxForm";
import {
  CodeField,
  CurrencyField,
  FieldGrid,
  NumberField,
  TEXTS,
  type TxFieldsProps,
} from "./fields";
import { type SecurityChoice, TickerPicker } from "./TickerPicker";

export function CashFields(fields: TxFieldsProps) {
  const { t } = useTranslation();
  const { type } = fields.form;
  // Interest has a label of its own for a signed amount and no direction hint. The other types
  // have a fixed direction, which the hint below names.
  if (type === "INTEREST") {
    return (
      <NumberField
        {...fields}
        field="amountEur"
        labelKey="cash.amountEurSigned"
        required
        placeholder={t(`${TEXTS}.cash.interestPlaceholder`)}
      />
    );
  }
  // Every type but `CASH_DEPOSIT` reads as money going out, so a further incoming type needs a
  // case of its own here.
  const direction = t(`${TEXTS}.cash.${type === "CASH_DEPOSIT" ? "directionIn" : "directionOut"}`);
  return (
    <NumberField
      {...fields}
      field="amountEur"
      labelKey="cash.amountEur"
      required
      placeholder="1000.00"
      hint={t(`${TEXTS}.cash.amountHint`, { direction })}
    />
  );
}

interface SecurityFieldsProps extends TxFieldsProps {
  security: SecurityChoice;
}

/**
 * `hasSuccessor` decides whether the inputs for the new shares are shown at all.
 */
interface MergerFieldsProps extends SecurityFieldsProps {
  /** The shares that came have an entry of their own already. */
  hasSuccessor: boolean;
}

/** What a broker tells in a row of its own: shares that went or came, or money. */
export function ExchangedFields({ security, hasSuccessor, ...fields }: MergerFieldsProps) {
  const { t } = useTranslation();
  // An empty or unreadable quantity counts as 0, which leaves just the residual cash below. With
  // -10 shares went, so the form asks what came for them, unless that has its own entry; with 12
  // shares came, so cash and cost are asked.
  const quantity = parseAmount(fields.form.quantity) ?? 0;
  return (
    <>
      <TickerPicker {...fields} {...security} labelKey="correction.security" />
      <NumberField
        {...fields}
        field="quantity"
        labelKey="correction.signedQuantity"
        hint={t(`${TEXTS}.merger.quantityHint`)}
      />
      {quantity < 0 && !hasSuccessor ? (
        <WhatCameFields {...fields} hasSuccessor={false} />
      ) : (
        <NumberField {...fields} field="amountEur" labelKey="merger.residualCash" />
      )}
      {quantity > 0 && (
        <NumberField
          {...fields}
          field="costEur"
          labelKey="merger.cost"
          hint={t(`${TEXTS}.merger.costHint`)}
        />
      )}
    </>
  );
}

/**
 * `security` is taken out here because only the picker needs it; `hasSuccessor` travels on inside
 * `fields` to `WhatCameFields`.
 */
export function MergerFields({ security, ...fields }: MergerFieldsProps) {
  return (
    <>
      <TickerPicker {...fields} {...security} labelKey="merger.disappearingSecurity" />
      <WhatCameFields {...fields} />
    </>
  );
}

/** Other shares, money or both, for those that left. */
function WhatCameFields({ hasSuccessor, ...fields }: Omit<MergerFieldsProps, "security">) {
  const { t } = useTranslation();
  // Blanks alone don't count as a ticker. Once there is one, the number of new shares becomes
  // required.
  const hasTicker = fields.form.successorTicker.trim() !== "";
  // No new shares are named here and none are entered elsewhere, so only money can have come: the
  // amount then gets the hint for a sale instead of the one for residual cash.
  const isSale = !hasTicker && !hasSuccessor;
  return (
    <FieldGrid>
      {!hasSuccessor && (
        <>
          <CodeField
            {...fields}
            field="successorTicker"
            labelKey="merger.successorSecurity"
            hint={t(`${TEXTS}.merger.successorHint`)}
            placeholder={t(`${TEXTS}.merger.successorPlaceholder`)}
          />
          <NumberField
            {...fields}
            field="successorQuantity"
            labelKey="merger.successorQuantity"
            required={hasTicker}
            hint={t(`${TEXTS}.merger.successorQuantityHint`)}
            placeholder="12"
          />
        </>
      )}
      <NumberField
        {...fields}
        field="amountEur"
        labelKey="merger.residualCash"
        hint={t(`${TEXTS}.merger.${isSale ? "saleHint" : "residualCashHint"}`)}
        placeholder="3.01"
      />
    </FieldGrid>
  );
}

/**
 * The options appear in this order. The first of each pair is the value stored in the form, the
 * second the end of its text key under `correction`.
 */
const REASONS: [reason: ManualTxForm["reason"], labelKey: string][] = [
  ["cancel", "reasonCancel"],
  ["rebook", "reasonRebook"],
  ["cancel_interest", "reasonCancelInterest"],
  ["capital", "reasonCapital"],
  ["other", "reasonOther"],
];

/**
 * Both figures are signed, and only the amount is marked as required. The cost is asked just where
 * `bringsSharesAlone` says so of the current form, so that input comes and goes while the user
 * types.
 */
export function CorrectionFields({ security, ...fields }: SecurityFieldsProps) {
  const { t } = useTranslation();
  // The dropdown hands back a plain string. The cast holds because its options come from `REASONS`
  // alone, whose type admits only the form's reasons.
  const chooseReason = (reason: string) =>
    fields.change({ reason: reason as ManualTxForm["reason"] });
  return (
    <>
      <TickerPicker {...fields} {...security} labelKey="correction.security" />
      <FieldGrid>
        <NumberField
          {...fields}
          field="quantity"
          labelKey="correction.signedQuantity"
          hint={t(`${TEXTS}.correction.signedQuantityHint`)}
          placeholder={t(`${TEXTS}.correction.quantityPlaceholder`)}
        />
        <NumberField
          {...fields}
          field="amountEur"
          labelKey="correction.signedAmount"
          required
          hint={t(`${TEXTS}.correction.signedAmountHint`)}
          placeholder={t(`${TEXTS}.correction.amountPlaceholder`)}
        />
        {bringsSharesAlone(fields.form) && (
          <NumberField
            {...fields}
            field="costEur"
            labelKey="correction.cost"
            hint={t(`${TEXTS}.correction.costHint`)}
            className="sm:col-span-2"
          />
        )}
      </FieldGrid>
      <Field label={t(`${TEXTS}.correction.reason`)} required>
        <Select value={fields.form.reason} onChange={(event) => chooseReason(event.target.value)}>
          {REASONS.map(([reason, labelKey]) => (
            <option key={reason} value={reason}>
              {t(`${TEXTS}.correction.${labelKey}`)}
            </option>
          ))}
        </Select>
      </Field>
    </>
  );
}

/** Of what the user typed of the account the journal shows a sum: that alone can be corrected. */
export function TypedFigureFields({ figure, ...fields }: TxFieldsProps & { figure: Transaction }) {
  // A figure that isn't a correction is edited through the same inputs as a cash entry, chosen by
  // the type in the form.
  if (figure.type !== "CORRECTION") return <CashFields {...fields} />;
  // For a correction, the opening's `lines` decide what was typed: with them it is a number of
  // shares, without them, or without an opening, an amount in euros.
  return figure.opening?.lines ? (
    <NumberField {...fields} field="quantity" labelKey="correction.signedQuantity" required />
  ) : (
    <NumberField {...fields} field="amountEur" labelKey="correction.signedAmount" required />
  );
}

/**
 * All four inputs belong together, amount and currency for each side. No rate is asked for, since
 * the two amounts imply it: 100 given and 92 received make 0.92.
 */
export function FxConversionFields(fields: TxFieldsProps) {
  return (
    <FieldGrid>
      <NumberField
        {...fields}
        field="fromAmount"
        labelKey="fx.fromAmount"
        required
        placeholder="100"
      />
      <CurrencyField {...fields} field="fromDevise" labelKey="fx.fromCurrency" />
      <NumberField {...fields} field="toAmount" labelKey="fx.toAmount" required placeholder="92" />
      <CurrencyField {...fields} field="toDevise" labelKey="fx.toCurrency" />
    </FieldGrid>
  );
}
