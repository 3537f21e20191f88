/*
 * Holds the fixed tables that describe transaction types to the interface: an icon and colour for
 * each, their order in the filter, and their grouping in the entry form. The filter list is
 * derived from the display table, while the form groups are written out separately.
 */
import {
  ArrowDownToLine,
  ArrowLeftRight,
  ArrowUpFromLine,
  HandCoins,
  type LucideIcon,
  Percent,
  Receipt,
  Shuffle,
  TrendingDown,
  TrendingUp,
} from "lucide-react";
import type { TransactionType } from "../../core/journal/records";

interface TypeLook {
  icon: LucideIcon;
  /** Text colour of the icon. */
  color: string;
}

/**
 * The Record type makes the compiler refuse a transaction type without a look. The order of the
 * keys matters as well: Object.keys returns them as written here, so moving a line moves the
 * choice in the filter.
 */
export const TRANSACTION_TYPE_DISPLAY: Record<TransactionType, TypeLook> = {
  BUY: { icon: TrendingUp, color: "text-gain" },
  SELL: { icon: TrendingDown, color: "text-loss" },
  CASH_DEPOSIT: { icon: ArrowDownToLine, color: "text-info" },
  CASH_WITHDRAWAL: { icon: ArrowUpFromLine, color: "text-orange" },
  DIVIDEND: { icon: HandCoins, color: "text-gain" },
  DIVIDEND_DRIP: { icon: HandCoins, color: "text-gain" },
  INTEREST: { icon: Percent, color: "text-muted" },
  FEE: { icon: Receipt, color: "text-orange" },
  MERGER: { icon: Shuffle, color: "text-purple" },
  SPLIT: { icon: Shuffle, color: "text-purple" },
  REVERSE_SPLIT: { icon: Shuffle, color: "text-purple" },
  CORRECTION: { icon: ArrowLeftRight, color: "text-muted" },
  FX_CONVERSION: { icon: ArrowLeftRight, color: "text-muted" },
};

/** In the order of the journal's filter. */
export const TRANSACTION_TYPES = Object.keys(TRANSACTION_TYPE_DISPLAY) as TransactionType[];

/**
 * Nothing checks that the groups cover the whole union, unlike the display table. A new
 * transaction type compiles without being listed here, and would then be absent from these
 * choices.
 */
interface TypeGroup {
  group: string;
  options: { type: TransactionType; key: string }[];
}

/** The choices of the entry form; group and key name their labels. */
export const TX_FORM_TYPE_GROUPS: TypeGroup[] = [
  {
    group: "trades",
    options: [
      { type: "BUY", key: "buy" },
      { type: "SELL", key: "sell" },
    ],
  },
  {
    group: "cash",
    options: [
      { type: "CASH_DEPOSIT", key: "cashDeposit" },
      { type: "CASH_WITHDRAWAL", key: "cashWithdrawal" },
      { type: "INTEREST", key: "interest" },
      { type: "FEE", key: "fee" },
    ],
  },
  {
    group: "dividends",
    options: [
      { type: "DIVIDEND", key: "dividend" },
      { type: "DIVIDEND_DRIP", key: "dividendDrip" },
    ],
  },
  {
    group: "corporateActions",
    options: [
      { type: "MERGER", key: "merger" },
      { type: "SPLIT", key: "split" },
      { type: "REVERSE_SPLIT", key: "reverseSplit" },
    ],
  },
  {
    group: "other",
    options: [
      { type: "CORRECTION", key: "correction" },
      { type: "FX_CONVERSION", key: "fxConversion" },
    ],
  },
];
