import { envelopeOfAccountType, findAccount, positionAccountId } from "../../accounts/rules";
import { roundCents } from "../../format/numbers";
import { positionFromJournal } from "../../journal/engine";
import { isOfMoneyAlone } from "../../journal/families";
import { dayOfEntry } from "../../journal/reading/told";
import type { ToldEntry, TradeEntry } from "../../journal/records";
import { piecesLabel, sizeOfPiece } from "../../reference/metalPresets";
import { withAddedContribution } from "../accounts/contributions";
import { readJournal, type Told } from "../holdings/readJournal";
import {
  findLine,
  hasShares,
  type PositionChanges,
  positionKey,
  withChanges,
} from "../lines/lines";
import { withPurchase } from "../lines/purchases";
import { withoutShares } from "../lines/saidOfLine";
import type { Position } from "../records";
import type { PortfolioState } from "../state";
import { withMoneyTyped, withoutMoneyOf } from "./moneyMoved";
import type { Figures } from "./typedCorrections";

const isAddedPosition = (entry: ToldEntry): entry is TradeEntry =>
  entry.type === "BUY" && entry.source === "manual" && entry.isPosition === true;

/**
 * What is left of the portfolio without the journal of these accounts. A position that the user has
 * added was entered there as a purchase, but he has typed it: while he holds it, it stays. Lines that
 * lent their words to the journal alone go with it.
 */
export function withoutJournalOf(
  accountIds: ReadonlySet<string>,
  state: PortfolioState,
  told: Told,
): Figures {
  const journal = readJournal(told, state);
  const isHeld = ({ id }: TradeEntry) => {
    const read = journal.get(id);
    return (
      read?.type === "BUY" &&
      positionFromJournal(journal.values(), read.accountId, read.ticker) !== undefined
    );
  };
  const entries = [...told.transactions.values()].filter((entry) =>
    accountIds.has(entry.accountId),
  );
  const added = entries.filter(isAddedPosition).filter(isHeld);
  const positionsTyped = entries
    .filter(isOfMoneyAlone)
    .reduce(
      (lines, entry) =>
        isAddedPosition(entry) ? withMoneyTyped(lines, entry.id) : withoutMoneyOf(lines, entry.id),
      state.positions,
    );
  const { positions, accounts, liquidites, apportsNets } = added.reduce<Figures>(withAdded, {
    ...state,
    positions: positionsTyped,
  });
  const left = positions.filter(
    (line) => hasShares(line) || !accountIds.has(positionAccountId(line)),
  );
  return { positions: left, accounts, liquidites, apportsNets };
}

/** A line of coins tells their number. Its account may have others, of another kind. */
function countedPieces({ metalPreset: presetId, quantity }: TradeEntry): PositionChanges {
  if (!presetId) return { metalUnit: undefined, libelle: undefined };
  const count = roundCents(quantity / sizeOfPiece(presetId));
  return { metalUnit: { presetId, count }, libelle: piecesLabel(presetId, count) };
}

function withAdded(figures: Figures, entry: TradeEntry): Figures {
  const { accountId, ticker, isin, isListed, quantity, fxRate, amountEur } = entry;
  const { deviseInstrument: devise } = entry;
  const { type = "" } = findAccount(figures.accounts, accountId) ?? {};
  const asOf = dayOfEntry(entry);
  const unnamed: Position = {
    ticker,
    nom: entry.instrumentName ?? ticker,
    quantite: 0,
    prixRevient: 0,
    stopLoss: null,
    devise,
    type: "ACTION",
    compte: envelopeOfAccountType(type),
    compteId: accountId,
    ...(isin && { isin }),
    ...(isListed && { isListed }),
  };
  // No line has words for it where the user has corrected the entry into another share.
  const words = findLine(figures.positions, { ticker, compteId: accountId }) ?? unnamed;
  const bought = withChanges(withoutShares(words), {
    ...(words.type === "METAL" && countedPieces(entry)),
    quantite: quantity,
    prixRevient: -amountEur / quantity / fxRate,
    devise,
    eurRate: devise === "EUR" ? undefined : fxRate,
    asOf,
    versements: undefined,
  });
  const payment = { date: asOf, montantEur: -amountEur, ligne: positionKey(bought) };
  return {
    positions: withPurchase(figures.positions, bought),
    ...withAddedContribution(figures, accountId, payment),
  };
}
