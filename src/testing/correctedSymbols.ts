/*
 * Gives securities other symbols at random while a simulated history runs, in two ways: by
 * rewriting a row of the journal, or by taking the prices of a held position from another symbol.
 * Both start from what the screens show now, look the security up among the known ones and draw a
 * symbol from its listings. Each answers with a sentence for the log, also when there was nothing
 * to do.
 */
import { positionsOfAccount } from "../core/accounts/rules";
import { isSecurityEntry, type SecurityEntry } from "../core/journal/families";
import type { Transaction } from "../core/journal/records";
import { transactionStore } from "../core/journal/transactionStore";
import { portfolioStore } from "../core/portfolio/portfolioStore";
import { isinOf, listedMark, type SecurityName } from "../core/reference/securities";
import {
  deriveEffectivePositions,
  type EffectivePosition,
} from "../core/valuation/effectivePositions";
import { correctable, editedEntry } from "../features/journal/form/editedEntry";
import { transactionToFormState } from "../features/journal/form/manualTxForm";
import { currentHoldings } from "./holdings";
import { enter, toldAccount } from "./tellApplication";
import { pick, type Random, SECURITIES, type Security } from "./trueHistory";

/*
 * Users give a security the symbol that they know it by, or one that has a price.
 */

const known = (named: SecurityName): Security | undefined => {
  // An ISIN decides alone: if no known security has it, the symbol isn't tried. Without one, a
  // symbol counts only with a dot in it, since a bare one doesn't say which exchange is meant.
  // Securities in euros are also found by their name in capitals.
  const all = Object.values(SECURITIES);
  const isin = isinOf(named);
  if (isin) return all.find((one) => one.isin === isin);
  return all.find(
    ({ symbol, name, currency }) =>
      (symbol.includes(".") && symbol === named.ticker) ||
      (currency === "EUR" && name.toUpperCase() === named.ticker),
  );
};

/**
 * One or two symbols, the listing elsewhere first if there is one.
 */
const listingsOf = ({ symbol, elsewhere }: Security) => [
  ...(elsewhere ? [elsewhere.symbol] : []),
  symbol,
];

/** Without an ISIN nobody could tell that another listing is the same: the import names such a line. */
const symbolsFor = (named: SecurityName, security: Security) =>
  isinOf(named) ? listingsOf(security) : [security.symbol];

/**
 * On one row, as the dialog does it: the search answers with a symbol and a name. Of a broker's row it
 * leaves the ISIN.
 */
export async function correctSymbol(shownRow: Transaction, ticker: string, instrumentName: string) {
  const { transactions } = transactionStore.getState();
  // The row on the screen needn't be the entry to edit, so the stored one is looked up by the id
  // of what `correctable` answers.
  const shown = correctable(shownRow, transactions);
  const stored = transactions.get(shown.id);
  if (!stored) throw new Error(`${shown.id} isn't told`);
  // Stays empty for a symbol without a recognised listing, though the ticker itself is still
  // entered.
  const listedTicker = listedMark(ticker).isListed ? ticker : "";
  const before = transactionToFormState(shown);
  // A stored entry typed by hand loses its ISIN with the new symbol; other sources keep the one in
  // the form.
  const isin = stored.source === "manual" ? "" : before.isin;
  const form = { ...before, isin, ticker, instrumentName, listedTicker };
  await enter(editedEntry(stored, form, shown));
  // Waits for the quotes, so that callers go on with prices asked for under the new symbol.
  await portfolioStore.getState().refreshQuotes();
}

export async function correctAnyRow(random: Random): Promise<string> {
  // Openings and mergers are left out, as are entries that concern no security.
  const rows = currentHoldings().journal.filter(
    (entry): entry is Transaction & SecurityEntry =>
      !entry.opening && isSecurityEntry(entry) && entry.type !== "MERGER",
  );
  if (rows.length === 0) return "no row to correct";
  const row = pick(random, rows);
  const security = known(row);
  if (!security) return `nobody knows ${row.ticker}`;
  // A broker's row that nobody has edited may get either listing even without an ISIN. Other rows
  // go through `symbolsFor`, which then allows only the main symbol.
  const isRow = row.source === "broker_import" && !row.userEdited;
  const symbol = pick(random, isRow ? listingsOf(security) : symbolsFor(row, security));
  await correctSymbol(row, symbol, security.foundAs ?? security.name);
  // `row` was read before the correction, so its ticker is still the old one.
  return `${row.type} of ${row.date.slice(0, 10)}: ${row.ticker} becomes ${symbol}`;
}

/**
 * Asks the rule for lists about a list of one.
 */
const isOf = (position: EffectivePosition, account: string) =>
  positionsOfAccount([position], account).length > 0;

/** The prices of what is held come from elsewhere: another listing, or anything that the journal knows too. */
export async function chooseAnySource(random: Random, traded: readonly Security[]) {
  const account = toldAccount();
  const { journal } = currentHoldings();
  const held = deriveEffectivePositions(currentHoldings()).filter((one) => isOf(one, account));
  if (held.length === 0) return "nothing held";
  const position = pick(random, held);
  const security = known(position);
  const isInJournal = journal.some(
    (entry) => isSecurityEntry(entry) && !entry.opening && entry.ticker === position.ticker,
  );
  // The draw is made only if the journal has the ticker in an entry other than an opening;
  // otherwise no random number is used up. A hit allows the symbols of all securities traded so
  // far, not just those of this one.
  const isAnything = isInJournal && random(2) === 0;
  if (!security) return `nobody knows ${position.ticker}`;
  const symbols = isAnything ? traded.flatMap(listingsOf) : symbolsFor(position, security);
  const symbol = pick(random, symbols);
  const { remapPositionTicker } = portfolioStore.getState();
  // A refusal is a valid outcome: its first 30 characters go into the answer, and the run
  // continues.
  const outcome = await remapPositionTicker(
    position.ticker,
    symbol,
    position.compte,
    account,
  ).catch((refusal: Error) => refusal.message.slice(0, 30));
  return `prices of ${position.ticker} from ${symbol}: ${outcome}`;
}
