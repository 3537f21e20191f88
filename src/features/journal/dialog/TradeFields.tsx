import { useTranslation } from "react-i18next";
import { dayKey } from "../../../core/format/calendar";
import type { ManualTxForm } from "../form/manualTxForm";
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
  security: SecurityChoice;
  isAdvanced: boolean;
}

function rateHint({ deviseInstrument, date }: ManualTxForm): string {
  if (deviseInstrument === "EUR") return "fxRateHintEur";
  return date >= dayKey(new Date()) ? "fxRateHintLive" : "fxRateHintDay";
}

export function TradeFields({ security, isAdvanced, ...fields }: PricedFieldsProps) {
  const { t } = useTranslation();
  const isPurchase = fields.form.type === "BUY";
  return (
    <>
      <TickerPicker {...fields} {...security} labelKey="fields.security" />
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
          hint={fields.form.deviseInstrument === "GBP" && t("common.pence")}
        />
        <CurrencyField {...fields} field="deviseInstrument" labelKey="fields.currency" />
        <NumberField
          {...fields}
          field="fxRate"
          labelKey="fields.fxRate"
          required
          hint={t(`${TEXTS}.fields.${rateHint(fields.form)}`)}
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

export function DividendFields({ security, isAdvanced, ...fields }: PricedFieldsProps) {
  const { t } = useTranslation();
  const { form } = fields;
  return (
    <>
      <TickerPicker {...fields} {...security} labelKey="fields.security" />
      <FieldGrid>
        <NumberField
          {...fields}
          field="amountLocal"
          labelKey="dividend.amountLocal"
          required
          placeholder="10.50"
        />
        <CurrencyField {...fields} field="deviseInstrument" labelKey="fields.currency" />
        <NumberField
          {...fields}
          field="fxRate"
          labelKey="dividend.fxRate"
          required
          hint={t(`${TEXTS}.fields.${rateHint(form)}`)}
        />
        <NumberField
          {...fields}
          field="amountEur"
          labelKey="dividend.amountEurReceived"
          required
          placeholder="9.20"
          hint={t(`${TEXTS}.dividend.amountEurHint`)}
        />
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
          <>
            <CodeField
              {...fields}
              field="isin"
              labelKey="fields.isin"
              placeholder={t(`${TEXTS}.fields.isinPlaceholderCa`)}
              maxLength={12}
            />
            <NumberField
              {...fields}
              field="withholdingTaxEur"
              labelKey="dividend.withholdingTax"
              placeholder="1.38"
              hint={t(`${TEXTS}.dividend.withholdingTaxHint`)}
            />
          </>
        )}
      </FieldGrid>
    </>
  );
}
