import { useMemo, useState } from "react";
import { useStore } from "zustand";
import { findAccount } from "../../../core/accounts/rules";
import { roundCents } from "../../../core/format/numbers";
import { isOfMoneyAlone } from "../../../core/journal/families";
import type { JournalEntry } from "../../../core/journal/records";
import { findSum } from "../../../core/portfolio/entering/moneyMoved";
import { positionKey } from "../../../core/portfolio/lines/lines";
import { isOneSum } from "../../../core/portfolio/lines/playSaid";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import type { Position } from "../../../core/portfolio/records";
import { useDerivedAccounts, usePositionsWithQuotes } from "../../../core/valuation/hooks";
import { priceInLineCurrency } from "../../../core/valuation/valuation";
import { fundsOfContract } from "../../contributions/contractFunds";
import { proposedPrice } from "../../contributions/contribution";
import type { ManualTxForm } from "../form/formFields";
import { IN_CASH } from "./FundChoice";

const ASKING: readonly ManualTxForm["type"][] = [
  "CASH_DEPOSIT",
  "CASH_WITHDRAWAL",
  "INTEREST",
  "FEE",
];

/**
 * The fund of a contract that money goes to or comes out of: the only one where there is no cash, or what the
 * user says.
 */
export function useFundChoice(
  { type, accountId }: Pick<ManualTxForm, "type" | "accountId">,
  editing: JournalEntry | undefined,
) {
  const [chosen, setChosen] = useState("");
  const positions = usePositionsWithQuotes();
  const fxRates = useStore(portfolioStore, (state) => state.fxRates);
  const account = findAccount(useDerivedAccounts(), accountId);
  const isAsked =
    !editing?.opening &&
    editing?.source !== "broker_import" &&
    ASKING.includes(type) &&
    // What it has bought would be an entry of its own.
    !(editing && type === "CASH_DEPOSIT");
  const told = editing && isOfMoneyAlone(editing) ? findSum(positions, editing) : undefined;
  const funds = fundsOfContract(isAsked ? account : undefined, positions).filter(
    (line) =>
      line !== told &&
      // Units are worth more, and grow by no interest; a sale of some is an entry of its own.
      (isOneSum(line) || (type !== "INTEREST" && !editing)) &&
      (type === "CASH_DEPOSIT" || roundCents(line.valeurTotaleEUR) > 0),
  );
  if (isAsked && told && accountId === editing?.accountId) funds.unshift(told);
  const [only, ...others] = funds;
  const hasOthers = others.length > 0 || (account?.liquidites ?? 0) > 0;
  const proposed = only && !hasOthers ? positionKey(only) : "";
  const toldValue = told ? positionKey(told) : IN_CASH;
  const offered = [IN_CASH, ...funds.map(positionKey)];
  const isOffered = (key: string) => offered.includes(key);
  const value = [chosen, editing ? toldValue : proposed].find(isOffered) ?? "";
  const fund = funds.find((line) => positionKey(line) === value);
  const isAsTold = !isAsked || (editing !== undefined && fund === told);
  const names = useMemo(() => (isAsTold ? {} : namesOf(fund)), [isAsTold, fund]);
  return {
    funds,
    value,
    fund,
    /** Of one unit, as far as it is known: how many went for the money hangs on it. */
    price: fund && !isOneSum(fund) ? proposedPrice(priceInLineCurrency(fund, fxRates)) : undefined,
    isMissing: funds.length > 0 && value === "",
    /** What the form says of it; an entry that is corrected calls it as it did. */
    names,
    onChange: setChosen,
  };
}

function namesOf(fund: Position | undefined): Partial<ManualTxForm> {
  const { ticker = "", isin = "", nom = "" } = fund ?? {};
  return { ticker, isin, instrumentName: nom, isOfMoney: fund && isOneSum(fund) ? "yes" : "" };
}
