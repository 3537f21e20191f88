import type { Account } from "../../../core/accounts/records";
import { requireAccount } from "../../../core/accounts/rules";
import { importIntoJournal } from "../../../core/portfolio/entering/importingRows";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import type { ImportedSecurity } from "../../../core/portfolio/securities/marketSymbols";
import { keepMoney, matchedSnapshot } from "../lists/forecastList";
import type { ParseResult } from "../records";
import { findImporter } from "../registry";
import type { AccountImport, ImportChoices } from "./accountImport";
import { securitiesByIsin } from "./searchMarket";

export interface Committed {
  /** What the account didn't have yet. */
  count: number;
  kind: ParseResult["kind"];
  /** Entries that the user had corrected and that stay as they are. */
  preservedCount: number;
  /** No quote can be asked for them before their market symbol is found. */
  knownByIsin: ImportedSecurity[];
}

/** Raises when something couldn't be written: then the account is as it was. */
export async function commitImportForAccount(
  { accountId, kind, entries, withdrawn, unread, snapshot, broker }: AccountImport,
  choices: ImportChoices,
): Promise<Committed> {
  const account = requireAccount(portfolioStore.getState().accounts, accountId);
  const committed: Committed = { count: 0, kind, preservedCount: 0, knownByIsin: [] };
  if (kind === "positions_snapshot") {
    // An earlier version took the list for sales: the journal would go on counting them.
    if (withdrawn.length > 0) await importIntoJournal([], accountId, choices, { withdrawn });
    const { positions, addSnapshot } = portfolioStore.getState();
    const matched = matchedSnapshot({ accountId, snapshot }, choices.same, positions);
    committed.count = await addSnapshot(matched.snapshot);
    await keepMoney(accountId, choices);
  } else {
    const beside = { unread, withdrawn };
    const outcome = await importIntoJournal(entries, accountId, choices, beside);
    committed.count = outcome.addedCount;
    committed.preservedCount = outcome.preservedCount;
    committed.knownByIsin = securitiesByIsin(entries);
  }
  await nameBroker(account, broker);
  return committed;
}

/** The import has succeeded by now: a name that can't be kept is no reason to say otherwise. */
async function nameBroker(
  account: Account,
  { brokerId, brokerDisplayName }: AccountImport["broker"],
) {
  const importer = findImporter(brokerId);
  if (account.broker || !importer || importer.isForAnyBroker) return;
  await portfolioStore
    .getState()
    .setAccountBroker(account.id, brokerDisplayName)
    .catch((error) => console.warn("[ImportBrokerDialog] auto-fill broker failed:", error));
}

/** Asks the market what the new securities cost, and once more for those that it didn't know. */
export async function quoteImported({ knownByIsin }: Committed): Promise<void> {
  const { findMarketSymbols, refreshQuotes } = portfolioStore.getState();
  await findMarketSymbols(knownByIsin);
  await refreshQuotes();
}
