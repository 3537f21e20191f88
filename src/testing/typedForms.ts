/*
 * Turns one true event, such as a trade, split or takeover, into the alternative ways a user could
 * type it into the journal's dialog, and enters a chosen one. Each builder returns a list of
 * alternatives, and each alternative is a list of partial forms that belong together. The builders
 * share the helpers that fill in a purchase or sale, a correction or a dividend, so signs and
 * currency conversion are settled there. Entering lays the fields over an empty form, builds
 * journal entries from it and compares them with the stored transactions before anything is added.
 */
import { amountToText } from "../core/format/parseAmount";
import { findToldAlready } from "../core/journal/importing/typedOverlap";
import type { JournalEntry, ToldEntry } from "../core/journal/records";
import { transactionStore } from "../core/journal/transactionStore";
import { portfolioStore } from "../core/portfolio/portfolioStore";
import {
  buildManualTransaction,
  withSuccessor,
} from "../features/journal/form/buildManualTransaction";
import { editedEntry } from "../features/journal/form/editedEntry";
import type { ManualTxForm } from "../features/journal/form/formFields";
import { emptyManualTxForm, transactionToFormState } from "../features/journal/form/manualTxForm";
import { RATES } from "./knownMarket";
import { enter, toldAccount } from "./tellApplication";
import type { Dividend, Exchange, Move, Security, Split, Takeover, Trade } from "./trueHistory";

/*
 * One event can be entered in many forms of the journal's dialog: a takeover as the sale that it looks
 * like, new shares as a purchase that cost nothing.
 */

type Fields = Partial<ManualTxForm>;
/** The entries that tell it together. */
export type TypedForm = readonly Fields[];

const text = (amount: number) => amountToText(amount);

/** As the dialog fills it in once the security is chosen. */
const named = ({ symbol, name, currency }: Security): Fields => ({
  ticker: symbol,
  instrumentName: name,
  ...(!symbol.includes(".") && { listedTicker: symbol }),
  deviseInstrument: currency,
  fxRate: text(RATES[currency]),
});

/** The money has a sign, as in the account: less than nothing was paid. */
interface Moved {
  /**
   * Positive when shares come in, negative when they leave.
   */
  quantity: number;
  amountEur: number;
}

/**
 * The signs only choose between BUY and SELL; the form itself gets absolute values. The price is
 * derived from the total: 10 shares for -800 EUR cost 80 EUR each, and at a rate of 0.8 that is a
 * local price of 100. The quantity must not be 0, since it divides; an amount of 0 is fine and
 * gives a price of 0.
 */
function traded(security: Security, { quantity, amountEur }: Moved): Fields {
  const priceEur = Math.abs(amountEur / quantity);
  return {
    ...named(security),
    type: quantity > 0 ? "BUY" : "SELL",
    quantity: text(Math.abs(quantity)),
    priceLocal: text(priceEur / RATES[security.currency]),
    amountEur: text(Math.abs(amountEur)),
  };
}

/**
 * Unlike a trade, a correction keeps the signs of both figures. A quantity of 0 is left out, so
 * the field stays as the empty form has it, while the amount is filled in even when it is 0.
 */
const corrected = (security: Security, { quantity, amountEur }: Moved): Fields => ({
  ...named(security),
  type: "CORRECTION",
  ...(quantity !== 0 && { quantity: text(quantity) }),
  amountEur: text(amountEur),
  // What the dialog proposes.
  reason: "cancel",
});

/**
 * Only the quantity gets its sign here. The trade's amountEur is passed on as it is, so it must
 * already be negative for a purchase, or the correction would move the money the wrong way.
 */
export function formsOfTrade({ type, security, quantity, amountEur }: Trade): TypedForm[] {
  const moved = { quantity: type === "BUY" ? quantity : -quantity, amountEur };
  return [[traded(security, moved)], [corrected(security, moved)]];
}

const received = ({ security, amountEur }: Dividend): Fields => ({
  ...named(security),
  type: "DIVIDEND",
  amountLocal: text(amountEur / RATES[security.currency]),
  amountEur: text(amountEur),
});

export const formsOfDividend = (dividend: Dividend): TypedForm[] => [
  [received(dividend)],
  [corrected(dividend.security, { quantity: 0, amountEur: dividend.amountEur })],
];

/**
 * Yields five alternatives: one dividend that carries the new shares itself, then each of the two
 * forms of the purchase paired with a plain dividend and with a reinvested one that names no
 * quantity.
 */
export function formsOfReinvested(dividend: Dividend, purchase: Trade): TypedForm[] {
  const reinvested = { ...received(dividend), type: "DIVIDEND_DRIP" } as const;
  return [
    [{ ...reinvested, drippedQuantity: text(purchase.quantity) }],
    ...formsOfTrade(purchase).flatMap((bought) => [
      [received(dividend), ...bought],
      [reinvested, ...bought],
    ]),
  ];
}

/** `announced` is the ratio of the company; of a fraction nobody gets a share. */
export function formsOfSplit(
  { day, security, from, to }: Split,
  held: number,
  announced: readonly [from: number, to: number] = [from, to],
): TypedForm[] {
  // The difference, not the new total: 10 shares split 1 to 2 add 10, and 50 shares merged 10 to 1
  // add -45. It follows the ratio of the split itself, even where the form shows another one as
  // announced.
  const added = (held * to) / from - held;
  const shares = { quantity: added, amountEur: 0 };
  const split = {
    ...named(security),
    type: added > 0 ? "SPLIT" : "REVERSE_SPLIT",
    ratioFrom: text(announced[0]),
    ratioTo: text(announced[1]),
  } as const;
  // A split told as a merger of the security into itself, so this is the whole new holding: 10
  // held and 10 added make 20.
  const successor = { successorTicker: security.symbol, successorQuantity: text(held + added) };
  // Added shares can also pass for a purchase at price 0. When shares vanish, the same fields
  // would become a sale, so that alternative is left out.
  return [
    [split],
    // Proposed by the application, on the market's day.
    [{ ...split, splitDay: day }],
    [corrected(security, shares)],
    [{ ...named(security), type: "MERGER", ...successor }],
    ...(added > 0 ? [[traded(security, shares)]] : []),
  ];
}

export function formsOfExchange(exchange: Exchange): TypedForm[] {
  const { security, successor, quantity, received: came, priceEur, amountEur } = exchange;
  const merger = {
    ...named(security),
    type: "MERGER",
    successorTicker: successor.symbol,
    successorQuantity: text(came),
    ...(amountEur !== 0 && { amountEur: text(amountEur) }),
  } as const;
  // As two trades, the sale must bring in the new shares' value plus the cash. If 5 shares at 40
  // EUR and 30 EUR in cash are received, the sale is 230 and the purchase 200, which leaves the
  // 30. The corrections move no value, only the shares and the cash.
  const valueEur = came * priceEur;
  return [
    [merger],
    [
      traded(security, { quantity: -quantity, amountEur: valueEur + amountEur }),
      traded(successor, { quantity: came, amountEur: -valueEur }),
    ],
    [
      corrected(security, { quantity: -quantity, amountEur }),
      corrected(successor, { quantity: came, amountEur: 0 }),
    ],
  ];
}

export function formsOfTakeover({ security, quantity, amountEur }: Takeover): TypedForm[] {
  const moved = { quantity: -quantity, amountEur };
  return [
    [traded(security, moved)],
    [corrected(security, moved)],
    [{ ...named(security), type: "MERGER", amountEur: text(amountEur) }],
  ];
}

/** The user alone knows what they have cost. */
export const formsOfArrival = ({ security, quantity, costEur }: Move): TypedForm[] => [
  [
    {
      ...corrected(security, { quantity, amountEur: 0 }),
      reason: "other",
      costEur: text(costEur),
    },
  ],
];

/** Of shares that arrived, which the file doesn't tell. */
async function enterCost(row: ToldEntry, { costEur, quantity }: ManualTxForm): Promise<void> {
  // Number doesn't read a decimal comma, hence the replacement. A cost of "1000" for "8" shares
  // gives 125 for each.
  const priceLocal = text(Number(costEur.replace(",", ".")) / Number(quantity.replace(",", ".")));
  const shown = row as JournalEntry;
  const form = { ...transactionToFormState(shown), priceLocal, amountEur: costEur };
  await enter(editedEntry(shown, form));
}

/** Whether a file has told it already is what the dialog says: then nobody enters it. */
export async function enterForms(forms: TypedForm, date: string, isTold: boolean): Promise<void> {
  // One after the other, with the stores read again each time, so that a later form is compared
  // with what the earlier ones have added.
  for (const fields of forms) {
    const form = { ...emptyManualTxForm(), accountId: toldAccount(), date, ...fields };
    const entries = withSuccessor(buildManualTransaction(form), form);
    const { transactions } = transactionStore.getState();
    const { marketSymbols } = portfolioStore.getState();
    const [row] = findToldAlready(entries, { transactions, marketSymbols });
    // The first match ends the whole call: the remaining forms aren't entered either. Only a cost,
    // which the user alone knows, is still added to the row that was found.
    if (row && isTold) return form.costEur ? enterCost(row, form) : undefined;
    // Nothing was told before, so a match means that a new event was mistaken for another one.
    if (row) throw new Error(`Taken for ${JSON.stringify(row)}: ${JSON.stringify(entries)}`);
    for (const entry of entries) await enter(entry);
  }
}
