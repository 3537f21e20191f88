/*
 * Lays out the inputs of a purchase or sale and those of a dividend. Neither component keeps
 * state: they read `form`, and what is typed goes up through `change` and comes back at the next
 * render. The rest props `fields` hold form, errors and `change` together and are spread into each
 * input, so a new input needs no wiring beyond its field and label. Which inputs appear is worked
 * out from the form's values at each render, so a change in one field can bring up or remove
 * another.
 */
import { useTranslation } from "react-i18next";
import { dayKey } from "../../../core/format/calendar";
import { formatCurrency } from "../../../core/format/numbers";
import { listMetalPresets } from "../../../core/reference/metalPresets";
import { getMetal } from "../../../core/reference/metals";
import { Field } from "../../../ui/Field";
import { PresetOptions } from "../../../ui/PresetOptions";
import { Select } from "../../../ui/Select";
import { taxesOfForm } from "../form/dividendForm";
import type { ManualTxForm } from "../form/formFields";
import {
  CodeField,
  CurrencyField,
  FieldGrid,
  NumberField,
  TEXTS,
  type TxFieldsProps,
} from "./fields";
import { type SecurityChoice, TickerPicker } from "./TickerPicker";

interface PricedFieldsProps extends TxFieldsProps {
  /**
   * Spread whole into TickerPicker, so its members have to be props of that component.
   */
  security: SecurityChoice;
  isAdvanced: boolean;
}

/**
 * Returns the last part of a text key, which the callers put behind `fields.`, and not a text.
 * Days are compared as strings, so `date` must have the format of `dayKey`. Today counts as live:
 * if today is 2025-06-10, that day and later ones give `fxRateHintLive`, while 2025-06-09 gives
 * `fxRateHintDay`. An empty date sorts before any day and gives `fxRateHintDay` too. The euro case
 * is reached from TradeFields alone, as the dividend hides the rate for euros.
 */
function rateHint({ deviseInstrument, date }: ManualTxForm): string {
  if (deviseInstrument === "EUR") return "fxRateHintEur";
  return date >= dayKey(new Date()) ? "fxRateHintLive" : "fxRateHintDay";
}

/**
 * Has two layouts: a short one for a trade known by its amount, and a full one with quantity and
 * price. The full one shows the exchange rate for euros too, whereas the short one leaves it out.
 */
export function TradeFields({ security, isAdvanced, ...fields }: PricedFieldsProps) {
  const { t } = useTranslation();
  const { form, change } = fields;
  // Chooses between the labels "paid" and "received" and nothing else. Whatever isn't BUY reads as
  // received.
  const isPurchase = form.type === "BUY";
  // Returns before the full layout, so neither quantity nor unit price is asked for here, and the
  // amount in euros has to carry the trade.
  if (form.isOfMoney) {
    return (
      <>
        <TickerPicker {...fields} {...security} labelKey="fields.security" />
        <NumberField
          {...fields}
          field="amountEur"
          labelKey={isPurchase ? "fields.amountEurPaid" : "fields.amountEurReceived"}
          required
          placeholder="1000.00"
        />
        {form.deviseInstrument !== "EUR" && (
          <NumberField {...fields} field="fxRate" labelKey="fields.fxRate" required />
        )}
      </>
    );
  }
  // A ticker that belongs to no metal is looked up under an empty key. The choice of unit appears
  // only where presets are found, and its empty value stands for grams.
  const presets = listMetalPresets(getMetal(form.ticker)?.key ?? "");
  return (
    <>
      <TickerPicker {...fields} {...security} labelKey="fields.security" />
      {presets.length > 0 && (
        <Field label={t(`${TEXTS}.metal.unit`)}>
          <Select
            value={form.metalPreset}
            onChange={(event) => change({ metalPreset: event.target.value })}
          >
            <option value="">{t(`${TEXTS}.metal.grams`)}</option>
            <PresetOptions presets={presets} />
          </Select>
        </Field>
      )}
      <FieldGrid>
        <NumberField
          {...fields}
          field="quantity"
          labelKey="fields.quantity"
          required
          placeholder="100"
        />
        <NumberField
          {...fields}
          field="priceLocal"
          labelKey="fields.unitPrice"
          required
          placeholder="150.50"
          hint={form.deviseInstrument === "GBP" && t("common.pence")}
        />
        <CurrencyField {...fields} field="deviseInstrument" labelKey="fields.currency" />
        <NumberField
          {...fields}
          field="fxRate"
          labelKey="fields.fxRate"
          required
          hint={t(`${TEXTS}.fields.${rateHint(form)}`)}
        />
        <NumberField
          {...fields}
          field="amountEur"
          labelKey={isPurchase ? "fields.amountEurPaid" : "fields.amountEurReceived"}
          required
          placeholder="1385.40"
          hint={t(`${TEXTS}.fields.amountEurTradeHint`)}
          className="sm:col-span-2"
        />
        {isAdvanced && (
          <>
            <CodeField
              {...fields}
              field="isin"
              labelKey="fields.isin"
              placeholder={t(`${TEXTS}.fields.isinPlaceholderUs`)}
              maxLength={12}
            />
            <NumberField
              {...fields}
              field="feeEur"
              labelKey="fields.brokerFee"
              placeholder="2.50"
              hint={t(`${TEXTS}.fields.brokerFeeHint`)}
            />
          </>
        )}
      </FieldGrid>
    </>
  );
}

interface DividendFieldsProps extends PricedFieldsProps {
  /** Its account's dividends are declared. */
  isDeclared: boolean;
}

/**
 * The blur handler sits on the grid because React lets blur events bubble, so one handler hears
 * every input inside it. It calls `change` with no changes at all, which the owner of the form has
 * to take as the cue to work out emptied amounts. The ticker picker stands outside the grid and
 * doesn't trigger it.
 */
export function DividendFields({
  security,
  isAdvanced,
  isDeclared,
  ...fields
}: DividendFieldsProps) {
  const { t } = useTranslation();
  const { form } = fields;
  // `socialTaxEur` decides which hint the withholding tax gets: undefined brings the general one,
  // a number, even 0, the one with both amounts. The advance falls back to 0 so that there is a
  // number to format.
  const { socialTaxEur, advancedIncomeTaxEur = 0, untoldTax } = taxesOfForm(form);
  // A foreign tax that is filled in keeps its field on screen whatever `untoldTax` says, so the
  // field can't vanish under the user's hands after the first digit. "0" counts as filled in; once
  // emptied, the field depends on the first condition again.
  const isForeignAsked = (isDeclared && untoldTax === "kind") || form.foreignTaxEur !== "";
  return (
    <>
      <TickerPicker {...fields} {...security} labelKey="fields.security" />
      {/* What he has emptied is worked out once he has left it. */}
      <FieldGrid onBlur={() => fields.change({})}>
        <NumberField
          {...fields}
          field="amountLocal"
          labelKey="dividend.amountLocal"
          required
          placeholder="10.50"
        />
        <CurrencyField {...fields} field="deviseInstrument" labelKey="fields.currency" />
        {form.deviseInstrument !== "EUR" && (
          <NumberField
            {...fields}
            field="fxRate"
            labelKey="dividend.fxRate"
            required
            hint={t(`${TEXTS}.fields.${rateHint(form)}`)}
            className="sm:col-span-2"
          />
        )}
        <NumberField
          {...fields}
          field="withholdingTaxEur"
          labelKey="dividend.withholdingTax"
          placeholder="1.38"
          hint={
            socialTaxEur === undefined
              ? t(`${TEXTS}.dividend.withholdingTaxHint`)
              : t(`${TEXTS}.dividend.frenchLevies`, {
                  levies: formatCurrency(socialTaxEur),
                  advance: formatCurrency(advancedIncomeTaxEur),
                })
          }
        />
        <NumberField
          {...fields}
          field="amountEur"
          labelKey="dividend.amountEurReceived"
          required
          placeholder="9.20"
          hint={t(`${TEXTS}.dividend.receivedHint`)}
        />
        {isForeignAsked && (
          <NumberField
            {...fields}
            field="foreignTaxEur"
            labelKey="dividend.foreignTax"
            hint={t(`${TEXTS}.dividend.foreignTaxHint`)}
            isAsked={form.foreignTaxEur === ""}
            className="sm:col-span-2"
          />
        )}
        {form.type === "DIVIDEND_DRIP" && (
          <NumberField
            {...fields}
            field="drippedQuantity"
            labelKey="dividend.drippedQuantity"
            placeholder="0.123"
            hint={t(`${TEXTS}.dividend.drippedQuantityHint`)}
            className="sm:col-span-2"
          />
        )}
        {isAdvanced && (
          <CodeField
            {...fields}
            field="isin"
            labelKey="fields.isin"
            placeholder={t(`${TEXTS}.fields.isinPlaceholderCa`)}
            maxLength={12}
          />
        )}
      </FieldGrid>
    </>
  );
}
