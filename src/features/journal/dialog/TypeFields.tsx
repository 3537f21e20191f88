/*
 * Picks the sub-form that fits the type in the form, and hands it the shared form, errors and
 * `change` with just the extras it takes. It keeps no state, so a new `form.type` swaps the
 * sub-form at the next render while the typed values stay with the form's owner.
 */
import type { ReactNode } from "react";
import type { MergerEntry } from "../../../core/journal/records";
import type { TxFieldsProps } from "./fields";
import {
  CashFields,
  CorrectionFields,
  ExchangedFields,
  FxConversionFields,
  MergerFields,
} from "./OtherFields";
import { SplitFields } from "./SplitFields";
import type { SecurityChoice } from "./TickerPicker";
import { DividendFields, TradeFields } from "./TradeFields";

interface TypeFieldsProps extends TxFieldsProps {
  security: SecurityChoice;
  isAdvanced: boolean;
  isDeclared: boolean;
  /** The one that is changed. */
  merger: MergerEntry | undefined;
  hasSuccessor: boolean;
}

/** What is asked for depends on the type of the entry. */
export function TypeFields({
  security,
  isAdvanced,
  isDeclared,
  merger,
  hasSuccessor,
  ...fields
}: TypeFieldsProps): ReactNode {
  switch (fields.form.type) {
    case "BUY":
    case "SELL":
      return <TradeFields {...fields} security={security} isAdvanced={isAdvanced} />;
    case "DIVIDEND":
    case "DIVIDEND_DRIP":
      return <DividendFields {...fields} {...{ security, isAdvanced, isDeclared }} />;
    case "MERGER":
      // MergerFields also serves when no merger is being changed. A quantity of 0 is not undefined
      // and leads to ExchangedFields.
      return merger?.quantity === undefined ? (
        <MergerFields {...fields} security={security} hasSuccessor={hasSuccessor} />
      ) : (
        <ExchangedFields {...fields} security={security} hasSuccessor={hasSuccessor} />
      );
    case "SPLIT":
    case "REVERSE_SPLIT":
      return <SplitFields {...fields} security={security} />;
    case "CORRECTION":
      return <CorrectionFields {...fields} security={security} />;
    case "FX_CONVERSION":
      return <FxConversionFields {...fields} />;
    // Types without a case of their own, such as CASH_DEPOSIT, end here. A newly added type would
    // do so too, without a type error.
    default:
      return <CashFields {...fields} />;
  }
}
