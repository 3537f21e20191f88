import type { DraftEntry, RowOutcome } from "../../toolbox/collector";
import { booked, inDoubt, orderReference, saxoText, securityOf, valuedOn } from "./bookedRow";
import type { DatedRow, SaxoRow } from "./saxoRow";

export type ActionKind =
  | "dividend"
  | "dividend-drip"
  | "capital-paid-back"
  | "fraction-paid"
  | "merger"
  | "bonus-shares"
  | "reverse-split"
  | "corp-distribution"
  | "split";

/** The first that fits the event decides. */
const ACTIONS: readonly (readonly [event: RegExp, kind: ActionKind])[] = [
  [/^(réinvestissement|dividend reinvestment)/, "dividend-drip"],
  [/^(dividende|(cash )?dividend)/, "dividend"],
  [/remboursement de capital|return of capital/, "capital-paid-back"],
  [/\brompus?\b|cash in lieu/, "fraction-paid"],
  [/^(fusion|merger)/, "merger"],
  // How many shares were given is looked up afterwards.
  [/^([ée]mission|bonus issue)/, "bonus-shares"],
  [/^regroupement|reverse (stock )?split/, "reverse-split"],
  [/^(scission|spin.?off)|distribution de bsa/, "corp-distribution"],
  [/division|split/, "split"],
];

/** Whatever the type of its row is called: the event has the customer's language too, but says more. */
export const corporateActionOf = ({ event }: SaxoRow) =>
  ACTIONS.find(([pattern]) => pattern.test(event.toLowerCase()))?.[1];

const WARNINGS: Partial<Record<ActionKind, string>> = {
  merger: "warnMerger",
  "bonus-shares": "warnBonusShares",
  "reverse-split": "warnReverseSplit",
  "corp-distribution": "warnSpinoff",
  split: "warnSplit",
};

export function classifyCorporateAction(
  row: DatedRow,
  kind: ActionKind,
  amount: number,
): RowOutcome {
  const { date, event, symbol } = row;
  const isOfMoney = ["dividend", "dividend-drip", "capital-paid-back", "fraction-paid"];
  if (amount === 0 && isOfMoney.includes(kind)) {
    return inDoubt(row, saxoText("errCorpActionUnknown", { event }));
  }
  const warning = WARNINGS[kind];
  return booked({
    kind,
    reference: orderReference(row),
    content: isOfMoney.includes(kind) ? [date, symbol, amount] : [date, symbol],
    entry: entryOf(row, kind, amount),
    warning: warning && saxoText(warning, { symbol }),
  });
}

function entryOf(row: DatedRow, kind: ActionKind, amount: number): DraftEntry {
  const { date, fxRate, money } = row;
  const security = securityOf(row);
  const cash = amount !== 0 && { amountEur: amount, ...money };
  switch (kind) {
    case "dividend":
    // It is paid out all the same: shares that it buys have a row of their own.
    case "dividend-drip":
      return {
        type: "DIVIDEND",
        ...valuedOn(row),
        ...security,
        // A dividend taken back stays negative.
        amountEur: amount,
        amountLocal: fxRate > 0 ? amount / fxRate : amount,
        deviseInstrument: row.currency ?? "EUR",
        fxRate,
        ...money,
        untoldTax: "amount",
      };
    case "capital-paid-back": {
      const paid = {
        amountEur: amount,
        ...money,
        reason: "other",
        isCapitalPaidBack: true,
      } as const;
      return { type: "CORRECTION", ...valuedOn(row), ...security, ...paid };
    }
    case "fraction-paid":
      return { type: "MERGER", ...valuedOn(row), ...security, quantity: 0, ...cash };
    case "merger":
      return { type: "MERGER", ...valuedOn(row), ...security, ...cash };
    case "bonus-shares":
      return { type: "SPLIT", date, ...security, ...cash, isBonusIssue: true };
    case "reverse-split":
      return { type: "REVERSE_SPLIT", date, ...security, ...cash };
    case "split":
      return { type: "SPLIT", date, ...security, ...cash };
    case "corp-distribution":
      // Shareholders keep their shares of a company that gives away a part of itself.
      return { type: "SPLIT", date, ...security, ...cash, ratio: { from: 1, to: 1 } };
  }
}
