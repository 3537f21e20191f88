import type { Account } from "../../core/accounts/records";
import type { Transaction } from "../../core/journal/records";
import { transactionStore } from "../../core/journal/transactionStore";
import type { FxRates } from "../../core/market/records";
import {
  deriveAccountsFromJournal,
  openPositionsOfActiveAccounts,
} from "../../core/portfolio/accounts/derivedAccounts";
import { readPortfolio } from "../../core/portfolio/documents/readDocument";
import { readHoldings } from "../../core/portfolio/holdings/readJournal";
import type { PortfolioDocument } from "../../core/portfolio/records";
import type { DataKey } from "../../core/storage/keys";
import {
  deriveEffectivePositions,
  type EffectivePosition,
} from "../../core/valuation/effectivePositions";

interface StoredHoldings {
  document: PortfolioDocument;
  journal: readonly Transaction[];
  /** As the pages list them. */
  positions: EffectivePosition[];
  /** The open ones, with the cash and contributions that the pages show. */
  accounts: Account[];
}

/** What stored documents come to, those of this device or of a backup. */
export function holdingsIn(
  { portfolio, transactions }: Partial<Record<DataKey, unknown>>,
  fxRates: FxRates | null,
): StoredHoldings {
  const { document } = readPortfolio(portfolio);
  const holdings = readHoldings(transactionStore.read(transactions), { ...document, fxRates });
  return {
    document,
    journal: holdings.journal,
    positions: openPositionsOfActiveAccounts(deriveEffectivePositions(holdings), document.accounts),
    accounts: deriveAccountsFromJournal(holdings).filter(({ archivedAt }) => !archivedAt),
  };
}
