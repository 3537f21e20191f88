import { useState } from "react";
import { useStore } from "zustand";
import { findAccount } from "../../../core/accounts/rules";
import { positionKey } from "../../../core/portfolio/lines/lines";
import { isOneSum } from "../../../core/portfolio/lines/playSaid";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { useDerivedAccounts, usePositionsWithQuotes } from "../../../core/valuation/hooks";
import { priceInLineCurrency } from "../../../core/valuation/valuation";
import { proposedPrice } from "../../contributions/contribution";
import { fundsOfContract, valuedSince } from "../../contributions/withdrawal";
import type { ManualTxForm } from "../form/formFields";
import { IN_CASH } from "./FundChoice";

/**
 * The fund of a contract that a new withdrawal comes out of, or that has earned interest: the only one where
 * there is no cash, or what the user says.
 */
export function useFundChoice({ type, accountId, date }: ManualTxForm, isNew: boolean) {
  const [chosen, setChosen] = useState("");
  const positions = usePositionsWithQuotes();
  const fxRates = useStore(portfolioStore, (state) => state.fxRates);
  const account = findAccount(useDerivedAccounts(), accountId);
  const isAsked = isNew && (type === "CASH_WITHDRAWAL" || type === "INTEREST");
  const funds = fundsOfContract(isAsked ? account : undefined, positions).filter(
    // Units are worth more, and grow by no interest.
    (line) => type !== "INTEREST" || isOneSum(line),
  );
  const isOffered = [IN_CASH, ...funds.map(positionKey)].includes(chosen);
  const [only, ...others] = funds;
  const hasOthers = others.length > 0 || (account?.liquidites ?? 0) > 0;
  const value = isOffered ? chosen : only && !hasOthers ? positionKey(only) : "";
  const fund = funds.find((line) => positionKey(line) === value);
  return {
    funds,
    value,
    fund,
    /** Of one unit, as far as it is known: how many went for the money hangs on it. */
    price: fund && !isOneSum(fund) ? proposedPrice(priceInLineCurrency(fund, fxRates)) : undefined,
    valuedOn: fund && valuedSince(fund, date),
    isMissing: funds.length > 0 && value === "",
    onChange: setChosen,
  };
}
