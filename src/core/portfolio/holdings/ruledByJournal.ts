import type { Account } from "../../accounts/records";
import { positionsOfAccount } from "../../accounts/rules";
import { changesShares, isSecurityEntry } from "../../journal/families";
import { sameSecurities } from "../../journal/reading/securityNames";
import type { Facts } from "../facts";
import { costOfLines } from "../lines/lineCosts";
import { belongsInJournal, hasShares, positionKey } from "../lines/lines";
import { withoutShares } from "../lines/saidOfLine";
import type { Position } from "../records";
import { asEntry } from "./linesInJournal";

type RuledFacts = Pick<
  Facts,
  "transactions" | "positions" | "accounts" | "marketSymbols" | "fxRates"
>;

/**
 * In documents whose figures have no day, the journal alone counts wherever it tells of an account or a
 * line, whatever was typed before. Here such figures go, or 10 shares that were sold long ago came back.
 */
export function withoutRuledFigures<Given extends RuledFacts>(facts: Given): Given {
  const { transactions, fxRates } = facts;
  const entries = [...transactions.values()];
  const counted = entries.filter(isSecurityEntry).filter(changesShares);
  const asEntries = facts.positions.map(asEntry);
  const isSame = sameSecurities([...counted, ...asEntries], facts.marketSymbols);
  const positions = facts.positions.map((line, index) => {
    const named = asEntries[index];
    const isRuled = counted.some(
      (entry) => named && (line.createdAt ?? "") <= entry.date && isSame(entry, named),
    );
    return isRuled ? withoutShares(line) : line;
  });
  const told = new Set(entries.map(({ accountId }) => accountId));
  const accounts = facts.accounts.map((account) =>
    told.has(account.id) && !account.archivedAt
      ? withoutAmounts(account, positionsOfAccount(positions, account.id), fxRates)
      : account,
  );
  return { ...facts, positions, accounts };
}

/** What other lines have cost was paid in beside the journal. */
function withoutAmounts(
  { liquiditesAsOf: _cash, apportsNetsAsOf: _paidIn, ...account }: Account,
  lines: readonly Position[],
  fxRates: Facts["fxRates"],
): Account {
  const apportsAjoutes = lines
    .filter(hasShares)
    .filter(belongsInJournal)
    .map((line) => ({
      date: line.asOf ?? "",
      montantEur: costOfLines([line], fxRates),
      ligne: positionKey(line),
    }));
  return {
    ...account,
    liquidites: 0,
    apportsNets: 0,
    ...(apportsAjoutes.length > 0 && { apportsAjoutes }),
  };
}
