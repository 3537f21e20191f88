/*
 * Keeps the user's choice in state and derives the rest from the account and its funds on each
 * render, so a change of account needs no reset.
 */
import { useState } from "react";
import type { Account } from "../../../core/accounts/records";
import { positionKey } from "../../../core/portfolio/lines/lines";
import type { Position } from "../../../core/portfolio/records";
import { fundsToWithdrawFrom, valuedSince } from "../../contributions/withdrawal";
import { FROM_CASH } from "./WithdrawalSource";

/** What a new withdrawal comes out of: the only fund of a contract without cash, or what the user says. */
export function useWithdrawalSource(
  account: Account | undefined,
  positions: readonly Position[],
  isWithdrawal: boolean,
  date: string,
) {
  const [chosen, setChosen] = useState("");
  const funds = isWithdrawal ? fundsToWithdrawFrom(account, positions) : [];
  // A fund chosen for another account is ignored once it is no longer offered.
  const isOffered = [FROM_CASH, ...funds.map(positionKey)].includes(chosen);
  const [only, ...others] = funds;
  const hasOthers = others.length > 0 || (account?.liquidites ?? 0) > 0;
  // One fund and no cash selects that fund; one fund and 50 in cash leaves the value empty, and
  // isMissing asks for a choice.
  const value = isOffered ? chosen : only && !hasOthers ? positionKey(only) : "";
  const fund = funds.find((line) => positionKey(line) === value);
  return {
    funds,
    value,
    fund,
    valuedOn: fund && valuedSince(fund, date),
    isMissing: funds.length > 0 && value === "",
    onChange: setChosen,
  };
}
