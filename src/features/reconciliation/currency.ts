import { createContext, useContext } from "react";
import { formatCurrency } from "../../core/format/numbers";

/** Of the account on the page: all its amounts are in it. */
export const CurrencyContext = createContext("EUR");

export function useCurrencyFormatter(): (amount: number | null) => string {
  const currency = useContext(CurrencyContext);
  return (amount) => formatCurrency(amount, currency);
}
