import { withAccount, withField } from "../../../core/portfolio/accounts/changedAccounts";
import { importingIntoJournal } from "../../../core/portfolio/entering/importingRows";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import type { ImportedSecurity } from "../../../core/portfolio/securities/marketSymbols";
import type { DocumentChange } from "../../../core/storage/changeTogether";
import { completingList, matchedSnapshot } from "../lists/forecastList";
import { findImporter } from "../registry";
import type { AccountImport, ImportChoices } from "./accountImport";
import { securitiesByIsin } from "./searchMarket";

export interface Committed {
  /** What the accounts didn't have yet. */
  count: number;
  /** Entries that the user had corrected and that stay as they are. */
  preservedCount: number;
  /** No quote can be asked for them before their market symbol is found. */
  knownByIsin: ImportedSecurity[];
}

const isList = ({ kind }: AccountImport) => kind === "positions_snapshot";

/**
 * Brings a file into its accounts, with what the user enters beside it, all of it or nothing: where it
 * raises, every account is as it was.
 */
export async function commitImport(
  imports: readonly AccountImport[],
  choicesOf: (accountId: string) => ImportChoices,
  entering: readonly DocumentChange[] = [],
): Promise<Committed> {
  const { positions, addSnapshot } = portfolioStore.getState();
  const rows = await Promise.all(
    imports
      .filter((one) => !isList(one))
      .map(({ accountId, entries, unread }) =>
        importingIntoJournal(entries, accountId, choicesOf(accountId), unread),
      ),
  );
  const lists = imports.filter(isList);
  const listed = lists.flatMap(
    (list) => matchedSnapshot(list, choicesOf(list.accountId), positions).snapshot,
  );
  const completing = lists.flatMap(({ accountId }) =>
    completingList(accountId, choicesOf(accountId)),
  );
  const takenCount = await addSnapshot(listed, {
    before: rows,
    after: [...completing, ...imports.map(namingBroker), ...entering],
  });
  const outcomes = rows.map((row) => row.answer());
  return {
    count: outcomes.reduce((sum, { addedCount }) => sum + addedCount, takenCount),
    preservedCount: outcomes.reduce((sum, { preservedCount }) => sum + preservedCount, 0),
    knownByIsin: imports.flatMap((one) => (isList(one) ? [] : securitiesByIsin(one.entries))),
  };
}

function namingBroker({ accountId, broker }: AccountImport): DocumentChange {
  const { brokerId, brokerDisplayName } = broker;
  const importer = findImporter(brokerId);
  return portfolioStore.changing(({ accounts }) => {
    const isNamed = accounts.some((account) => account.id === accountId && account.broker);
    if (isNamed || !importer || importer.isForAnyBroker) return null;
    return {
      accounts: withAccount(accounts, accountId, (account) =>
        withField(account, "broker", brokerDisplayName),
      ),
    };
  });
}

/** Asks the market what the new securities cost, and once more for those that it didn't know. */
export async function quoteImported({ knownByIsin }: Committed): Promise<void> {
  const { findMarketSymbols, refreshQuotes } = portfolioStore.getState();
  await findMarketSymbols(knownByIsin);
  await refreshQuotes();
}
