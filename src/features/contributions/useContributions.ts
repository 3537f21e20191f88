import { useMemo } from "react";
import type { ContributionInstalment, ScheduledContribution } from "../../core/accounts/records";
import { findAccount, positionAccountId } from "../../core/accounts/rules";
import { roundCents } from "../../core/format/numbers";
import { accountHasTicker } from "../../core/journal/engine";
import { transactionStore } from "../../core/journal/transactionStore";
import { changeLine } from "../../core/portfolio/changeLine";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import type { Position } from "../../core/portfolio/records";
import { takeInHandKeptShares } from "../../core/portfolio/takeInHandKeptShares";
import { useEnrichedPositions } from "../../core/valuation/hooks";
import { convertToEur } from "../../core/valuation/valuation";
import {
  buildVersementTransactions,
  type ContributionMode,
  contributionMode,
  positiveAmount,
  type VersementForm,
  versementPositionUpdates,
} from "./contribution";

export function contributionModeOf(line: Position): ContributionMode {
  const journal = transactionStore.getState().transactions.values();
  return contributionMode(line, accountHasTicker(journal, positionAccountId(line), line.ticker));
}

/** Records a contribution to a line. Gives the text of a refusal, when nothing was written. */
export type ApplyVersement = (line: Position, form: VersementForm) => Promise<string | undefined>;

const applyVersement: ApplyVersement = async (line, form) => {
  const accountId = positionAccountId(line);
  if (contributionModeOf(line) === "journal") {
    const { ticker, isin, devise } = line;
    const security = { ticker, nom: line.libelle || line.nom, isin, devise, accountId };
    const built = buildVersementTransactions(security, form);
    if (!built.ok) return built.error;
    const handKept = await takeInHandKeptShares(built.transactions);
    await transactionStore.getState().bulkAdd([...handKept, ...built.transactions]);
    return undefined;
  }
  const changed = versementPositionUpdates(line, form);
  if (!changed.ok) return changed.error;
  await Promise.all([
    changeLine(line, changed.updates),
    addToContributions(accountId, positiveAmount(form.montant) ?? 0, line.devise),
  ]);
  return undefined;
};

/**
 * Without a journal the user says himself what he has paid in: were a contribution missing
 * there, it would pass for a gain, and be taxed as one. Where he said nothing it stays unknown.
 */
async function addToContributions(accountId: string, amount: number, currency: string) {
  const { accounts, fxRates, setAccountApportsNets } = portfolioStore.getState();
  const paidInEur = findAccount(accounts, accountId)?.apportsNets ?? 0;
  if (paidInEur <= 0) return;
  const amountEur = convertToEur(amount, currency, fxRates);
  await setAccountApportsNets(accountId, roundCents(paidInEur + amountEur));
}

export function useApplyVersement(): ApplyVersement {
  return applyVersement;
}

/** A line that contributions can go to. */
export interface AccountSupport {
  ticker: string;
  nom: string;
}

export function useAccountSupports(accountId: string): AccountSupport[] {
  const positions = useEnrichedPositions();
  return useMemo(
    () =>
      positions
        .filter((line) => positionAccountId(line) === accountId && line.type !== "METAL")
        .map(({ ticker, libelle, nom }) => ({ ticker, nom: libelle || nom })),
    [positions, accountId],
  );
}

export interface ContributionLists {
  programmes: ScheduledContribution[];
  traitees: ContributionInstalment[];
}

/** Changes an account's programmes and answers, starting from what is stored at this moment. */
export async function changeContributions(
  accountId: string,
  change: (lists: ContributionLists) => Partial<ContributionLists>,
): Promise<void> {
  const { accounts, setAccountVersementsProgrammes } = portfolioStore.getState();
  const account = accounts.find(({ id }) => id === accountId);
  const lists: ContributionLists = {
    programmes: account?.versementsProgrammes ?? [],
    traitees: account?.echeancesVersement ?? [],
  };
  const { programmes, traitees } = { ...lists, ...change(lists) };
  await setAccountVersementsProgrammes(accountId, programmes, traitees);
}
