/*
 * Draws one card per account that isn't archived, in the order that orderAccounts gives. The rates
 * and the day are read once and passed to computeAccountStats for each card, so the cards agree
 * with one another.
 */
import type { Account } from "../../core/accounts/records";
import { positionsOfAccount } from "../../core/accounts/rules";
import { useFiscalRates } from "../../core/tax/useFiscalRates";
import type { ValuedPosition } from "../../core/valuation/valuation";
import { useNoonToday } from "../../ui/useToday";
import { AccountCard } from "./AccountCard";
import { computeAccountStats, orderAccounts } from "./accountStats";

interface AccountCardsGridProps {
  positions: readonly ValuedPosition[];
  accounts: readonly Account[];
}

export function AccountCardsGrid({ positions, accounts }: AccountCardsGridProps) {
  const rates = useFiscalRates();
  const now = useNoonToday();
  const { active } = orderAccounts(accounts);
  // Both hooks stand above this return because React needs the same hooks on every render. An
  // owner with nothing but archived accounts gets no grid either.
  if (active.length === 0) return null;
  return (
    <div
      className={`grid grid-cols-1 gap-4 ${active.length > 1 ? "sm:grid-cols-[repeat(auto-fill,minmax(max(20rem,40%),1fr))]" : ""}`}
    >
      {active.map((account) => (
        <AccountCard
          key={account.id}
          to={`/comptes/${account.id}`}
          account={account}
          stats={computeAccountStats(
            positionsOfAccount(positions, account.id),
            account,
            rates,
            now,
          )}
        />
      ))}
    </div>
  );
}
