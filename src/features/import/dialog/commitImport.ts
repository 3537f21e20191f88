import type { Account } from "../../../core/accounts/records";
import {
  envelopeOfAccountType,
  findAccount,
  positionAccountId,
} from "../../../core/accounts/rules";
import type { Transaction } from "../../../core/journal/records";
import { transactionStore } from "../../../core/journal/transactionStore";
import type { TypedChoice } from "../../../core/journal/typedDecision";
import { importingIntoJournal, type KeptChoice } from "../../../core/portfolio/enteringInJournal";
import type { ImportedSecurity } from "../../../core/portfolio/marketSymbols";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import type { Position } from "../../../core/portfolio/records";
import { isIsin } from "../../../core/reference/tickerKinds";
import { changeTogether } from "../../../core/storage/changeTogether";
import { i18n } from "../../../i18n/i18n";
import type {
  ImportedTransaction,
  ParseResult,
  ScissionRecord,
  SnapshotPosition,
} from "../records";
import { findEarlierReadings } from "./earlierReadings";
import {
  applySpinoffDesignation,
  type Designations,
  findSpinoffTransaction,
  withStoredDesignations,
} from "./spinoffs";
import { enrichSplitRatios, keepSharesOfBonusIssues } from "./splitRatios";
import { keepProposedSymbols, type SymbolProposal } from "./useSymbolProposals";

export interface ImportChoices {
  typed: TypedChoice;
  kept: KeptChoice;
  designations: Designations;
  /** The receipts of the preview, which the designations name. */
  scissions: readonly ScissionRecord[];
}

export interface Committed {
  count: number;
  kind: ParseResult["kind"];
  /** Entries that the user had corrected and that stay as they are. */
  preservedCount: number;
  /** No quote can be asked for them before their market symbol is found. */
  knownByIsin: ImportedSecurity[];
}

/** Raises when something couldn't be written: then the account is as it was. */
export async function commitImportForAccount(
  result: ParseResult,
  accountId: string,
  choices: ImportChoices,
): Promise<Committed> {
  const account = findAccount(portfolioStore.getState().accounts, accountId);
  if (!account) throw new Error(i18n.t("accountErrors.accountNotFound"));

  const written =
    result.kind === "positions_snapshot"
      ? await addSnapshot(result.positions ?? [], account)
      : await addTransactions(result, choices);
  await nameBroker(account, result);
  return { ...written, kind: result.kind };
}

async function addSnapshot(positions: readonly SnapshotPosition[], account: Account) {
  const createdAt = new Date().toISOString();
  const lines = positions.map(
    (position): Position => ({
      ...position,
      type: position.type ?? "ACTION",
      stopLoss: null,
      createdAt,
      compte: envelopeOfAccountType(account.type),
      compteId: account.id,
    }),
  );
  await portfolioStore.getState().bulkAddPositions(lines);
  return { count: lines.length, preservedCount: 0, knownByIsin: [] };
}

function withoutReadingNotes(entry: ImportedTransaction): Transaction {
  const { amountsIn: _currency, formerAmounts: _amount, ...kept } = entry;
  return kept;
}

async function addTransactions(
  result: ParseResult,
  { designations, scissions, typed, kept }: ImportChoices,
): Promise<Omit<Committed, "kind">> {
  const journal = transactionStore.getState().transactions;
  const designated = new Set<string>();
  let entries: ImportedTransaction[] = result.transactions;
  for (const [previewId, choice] of designations) {
    const record = scissions.find(({ transactionId }) => transactionId === previewId);
    const receipt = record && findSpinoffTransaction(entries, record);
    if (!receipt) continue;
    designated.add(receipt.id);
    entries = applySpinoffDesignation(entries, receipt.id, choice);
  }
  const undesignated = (result.meta?.scissionsAReaffecter ?? []).filter(
    ({ transactionId }) => !designated.has(transactionId),
  );
  entries = withStoredDesignations(entries, undesignated, journal);
  ({ transactions: entries } = await enrichSplitRatios(entries));
  entries = keepSharesOfBonusIssues(entries, journal);
  const securities = knownByIsin(entries);
  if (holdsAnything(entries)) await portfolioStore.getState().findMarketSymbols(securities);
  const earlierReadings = findEarlierReadings(entries, journal);
  const options = { typed, kept, earlierReadings };
  let preservedCount = 0;
  await changeTogether(
    await importingIntoJournal(entries.map(withoutReadingNotes), options, (count) => {
      preservedCount = count;
    }),
  );
  return { count: entries.length, preservedCount, knownByIsin: securities };
}

/** Then the symbols of the market tell what the account knows already, and must be there before. */
function holdsAnything([first]: readonly ImportedTransaction[]): boolean {
  const isOfAccount = (accountId: string) => accountId === first?.accountId;
  const journal = transactionStore.getState().transactions.values();
  return (
    portfolioStore.getState().positions.some((line) => isOfAccount(positionAccountId(line))) ||
    [...journal].some(({ accountId }) => isOfAccount(accountId))
  );
}

function knownByIsin(entries: readonly ImportedTransaction[]): ImportedSecurity[] {
  const tickers = entries.flatMap((entry) => ("ticker" in entry ? (entry.ticker ?? []) : []));
  return [...new Set(tickers)].filter(isIsin).map((ticker) => ({ ticker }));
}

/** The import has succeeded by now: a name that can't be kept is no reason to say otherwise. */
async function nameBroker(account: Account, { brokerId, brokerDisplayName }: ParseResult) {
  if (account.broker || brokerId === "generic" || brokerId === "unknown") return;
  await portfolioStore
    .getState()
    .setAccountBroker(account.id, brokerDisplayName)
    .catch((error) => console.warn("[ImportBrokerDialog] auto-fill broker failed:", error));
}

/** Asks the market what the new securities are called there and what they cost. */
export async function quoteImported(
  { knownByIsin }: Committed,
  proposals: readonly SymbolProposal[] = [],
): Promise<void> {
  const { findMarketSymbols, refreshQuotes } = portfolioStore.getState();
  await keepProposedSymbols(proposals).catch((error) =>
    console.warn("[ImportBrokerDialog] naming symbols failed:", error),
  );
  await findMarketSymbols(knownByIsin);
  await refreshQuotes();
}
