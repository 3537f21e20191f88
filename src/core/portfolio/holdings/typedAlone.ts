/*
 * Turns typed share lines into BUY entries for accounts that no journal entry names and that
 * aren't archived. The figures come from typedFigures, account by account; lines that stand apart
 * from the journal, or have no day after LONG_AGO, drop out. Each line left gives an opening
 * entry, then one for each later addition.
 */
import { namedAs } from "../../journal/families";
import type { TradeEntry } from "../../journal/records";
import type { Holdings } from "../facts";
import { LONG_AGO } from "../lines/lines";
import { typedFigures } from "./typedFigures";

/**
 * The shares of accounts of which nobody has told an operation, as entries of the days from which on they
 * are known. Those without a day are left out.
 */
export function typedAlone(
  journal: Holdings["journal"],
  { positions, accounts, fxRates }: Pick<Holdings, "positions" | "accounts" | "fxRates">,
): TradeEntry[] {
  const told = new Set(journal.map(({ accountId }) => accountId));
  const typedOf = typedFigures(positions, accounts, fxRates);
  const alone = accounts.filter(({ id, archivedAt }) => !told.has(id) && !archivedAt);
  return alone.flatMap(({ id: accountId }) =>
    typedOf(accountId)
      .shares.filter(({ isApart, day }) => !isApart && day > LONG_AGO)
      .flatMap((line) => {
        const { devise, fxRate, day, added } = line;
        // 540 EUR for 6 shares at a rate of 0.9 give a local price of 100.
        const bought = (quantity: number, costEur: number, date: string): TradeEntry => ({
          id: `${line.line}:${date}`,
          type: "BUY",
          date,
          accountId,
          source: "manual",
          isPosition: true,
          ...namedAs(line),
          quantity,
          priceLocal: costEur / quantity / fxRate,
          deviseInstrument: devise,
          fxRate,
          amountEur: -costEur,
        });
        const later = added.filter(({ quantity }) => quantity > 0);
        // The opening entry takes what the later additions leave, so that the entries sum up to
        // the line: 10 shares for 1000 EUR, 4 of them added for 500, open with 6 for 500.
        const quantity = later.reduce((left, one) => left - one.quantity, line.quantity);
        const costEur = later.reduce((left, one) => left - one.costEur, line.costEur);
        return [
          { ...bought(quantity, costEur, day), opening: { day } },
          ...later.map((one) => bought(one.quantity, one.costEur, one.day)),
        ];
      }),
  );
}
