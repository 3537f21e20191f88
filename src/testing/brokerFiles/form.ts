import type { Told } from "../trueActions";
import type { Broker, CorporateAction, Move, Operation, Split, Trade } from "../trueOperations";
import { EUR_PER_USD, type Security } from "../trueSecurities";

/*
 * What the files of all brokers are made with.
 */

export interface FileOptions {
  /** Saxo's customers choose their columns. */
  withoutIsin?: boolean;
}

/** What all brokers tell. */
export type Booked = Exclude<Operation, Move | CorporateAction>;

export interface BrokerForm {
  header: string;
  rowsOf: (operation: Booked, options: FileOptions) => string[];
  /** Left out where the broker says nothing of them. */
  movesOf?: (move: Move) => string[];
  /** Needed for what `tells` names of them. */
  actionsOf?: (action: CorporateAction) => string[];
  /** What can happen to those who are its customers in histories with more than orders and payments. */
  tells?: readonly Told[];
  isNewestFirst?: boolean;
}

export const comma = (amount: number, decimals = 2) => amount.toFixed(decimals).replace(".", ",");
export const dayFirst = (day: string) => day.split("-").reverse().join("/");
export const symbolOnly = (symbol: string) => symbol.split(".")[0] ?? "";
export const fullName = ({ name, legalForm }: Security) => `${name} ${legalForm}`.trim();
export const localPrice = ({ priceEur, security }: Trade) =>
  security.currency === "USD" ? priceEur / EUR_PER_USD : priceEur;
export const sharesAdded = ({ held, from, to }: Split, broker: Broker) =>
  ((held[broker] ?? 0) * to) / from - (held[broker] ?? 0);
