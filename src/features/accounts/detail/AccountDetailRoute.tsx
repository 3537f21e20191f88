/*
 * Turns addresses into account pages, or into redirects to the account list. Both components wait
 * for the stored settings before they treat an account as missing.
 */
import { Navigate, useParams } from "react-router";
import { useStore } from "zustand";
import { CTO_DEFAULT_ACCOUNT_ID, PEA_DEFAULT_ACCOUNT_ID } from "../../../core/accounts/records";
import { findAccount } from "../../../core/accounts/rules";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { useDerivedAccounts } from "../../../core/valuation/hooks";
import { AccountDetailPage } from "./AccountDetailPage";

export function AccountDetailRoute() {
  const { id } = useParams();
  const account = findAccount(useDerivedAccounts(), id);
  const isLoaded = useStore(portfolioStore, (state) => state._settingsLoaded);
  // Filters and open dialogs belong to one account.
  if (account) return <AccountDetailPage key={account.id} account={account} />;
  // Until the settings are loaded an unknown id proves nothing, so nothing is drawn; redirecting
  // at that point would send a direct link to an existing account back to the list.
  return isLoaded ? <Navigate to="/comptes" replace /> : null;
}

const DEFAULT_ACCOUNT_IDS = { pea: PEA_DEFAULT_ACCOUNT_ID, cto: CTO_DEFAULT_ACCOUNT_ID };

/** "/pea" and "/cto" lead to the account that each of them once was. */
export function DefaultAccountRedirect({ type }: { type: keyof typeof DEFAULT_ACCOUNT_IDS }) {
  const account = findAccount(
    useStore(portfolioStore, (state) => state.accounts),
    DEFAULT_ACCOUNT_IDS[type],
  );
  const isLoaded = useStore(portfolioStore, (state) => state._settingsLoaded);
  if (!account && !isLoaded) return null;
  // An archived default account is handled like a missing one: both lead to the list.
  const isOpen = account && !account.archivedAt;
  return <Navigate to={isOpen ? `/comptes/${account.id}` : "/comptes"} replace />;
}
