/*
 * Classifies rows with the help of an index joined from the workbook, and answers with a list, as
 * one row can give several entries or none. A row is tried as an exchange of shares, then as the
 * receipt of a spin-off, and only then goes to `classifySaxoRow`, whose entry gains costs, taxes
 * or added shares. The first two steps share a set of used corporate actions, so the result
 * depends on the rows that came before.
 */
import type { DraftEntry, RowOutcome } from "../../toolbox/collector";
import { taxWithheldOn } from "../../toolbox/numbers";
import { booked, type SaxoFile, saxoText, securityOf, valuedOn } from "./bookedRow";
import { classifySaxoRow } from "./classifyRow";
import { corporateActionOf } from "./corporateActions";
import { exchangedShares } from "./exchangedShares";
import type { SaxoJoinIndex, SaxoOperation } from "./joinIndex";
import type { SaxoRow } from "./saxoRow";

/** Smaller amounts are what is left of rounding. */
const NO_AMOUNT = 1e-6;

/** Rows of the detailed workbook, which tells more of each. Made once for each parse. */
export function createDetailedClassifier(index: SaxoJoinIndex, file: SaxoFile) {
  // Lives as long as the classifier. If it were kept for a second parse, the shares of actions
  // already seen would be missing there.
  const consumedActions = new Set<string>();
  return function classifyDetailedSaxoRow(row: SaxoRow): RowOutcome[] {
    const { date } = row;
    const exchanged = date && exchangedShares({ ...row, date }, index, consumedActions);
    // An empty list also ends here: a later row of the same exchange without money has nothing to
    // add, and must not be classified again as something else.
    if (exchanged) return exchanged;
    const receipt = saxoSpinoffReceipt(row, index, consumedActions);
    if (receipt) return [receipt];
    const operation = index.operations.get(row.operationId ?? "");
    // The operation's order number goes before the row's own, and has to be set before
    // classifying, since the entry's reference is made from it.
    const orderId = operation?.orderId ?? row.orderId;
    const { entry, ...outcome } = classifySaxoRow({ ...row, orderId }, file);
    if (!entry) return [outcome];
    const detailed = enrichDetailedSaxoTransaction(entry, row, operation, index);
    // The warning says that nobody knows how many shares there were.
    const isCounted = "addedShares" in detailed;
    return [{ ...outcome, entry: detailed, ...(isCounted && { warnings: [] }) }];
  };
}

/** Of the company itself. */
function receivedShares({ corporateActionId, ticker }: SaxoRow, index: SaxoJoinIndex): number {
  // Takes the first positive movement that names this ticker or none at all; movements of another
  // company are passed over. 0 means that the count is unknown.
  const moved = index.movedShares.get(corporateActionId) ?? [];
  const received = moved.find((shares) => {
    return shares.quantity > 0 && ["", ticker].includes(shares.ticker);
  });
  return received?.quantity ?? 0;
}

/**
 * What a spin-off brought: shares at no cost, or the cash for a fraction of one. The file books
 * both under the company that was split.
 */
function saxoSpinoffReceipt(
  row: SaxoRow,
  index: SaxoJoinIndex,
  consumedActions: Set<string>,
): RowOutcome | undefined {
  const { date, symbol, amount = 0, corporateActionId: reference } = row;
  if (!date || corporateActionOf(row) !== "corp-distribution") return undefined;
  // Shares are given out once for each action, and only while its reference is unused. A row with
  // cash doesn't use it up, so cash may come before the shares.
  const isOpen = reference !== undefined && !consumedActions.has(reference);
  const moved = index.movedShares.get(reference) ?? [];
  const quantity = (isOpen && moved.find((shares) => shares.quantity > 0)?.quantity) || 0;
  const hasAmount = Math.abs(amount) > NO_AMOUNT;
  if (isOpen && quantity > 0 && !hasAmount) {
    consumedActions.add(reference);
    return booked({
      kind: "bonus-buy",
      reference,
      content: [date, symbol, quantity],
      entry: {
        type: "BUY",
        ...valuedOn({ ...row, date }),
        ...securityOf(row),
        quantity,
        priceLocal: 0,
        deviseInstrument: row.currency ?? "EUR",
        fxRate: row.fxRate,
        amountEur: 0,
        isCostUnknown: true,
      },
      warning: saxoText("warnSpinoffReceived", { symbol, qty: quantity }),
    });
  }
  // With neither cash nor shares left to give, the row goes on to the ordinary rules, where it
  // becomes a split of 1 to 1.
  if (!hasAmount) return undefined;
  const { ticker } = row;
  return booked({
    kind: "corp-distribution-cash",
    reference,
    content: [date, symbol, amount],
    entry: {
      type: "CORRECTION",
      ...valuedOn({ ...row, date }),
      ticker,
      amountEur: amount,
      ...row.money,
      reason: "other",
    },
    warning: saxoText("warnSpinoffCash", { symbol, amount: amount.toFixed(2) }),
  });
}

function enrichDetailedSaxoTransaction(
  entry: DraftEntry,
  row: SaxoRow,
  operation: SaxoOperation | undefined,
  index: SaxoJoinIndex,
): DraftEntry {
  const { instrumentType, totalCost, corporateActionId } = row;
  const kind = instrumentType && { instrumentType };
  const action = corporateActionId && { brokerCorporateActionId: corporateActionId };
  switch (entry.type) {
    case "BUY":
    case "SELL": {
      const { executionDate, tradeOrderType, openOrClose } = operation ?? {};
      // Costs and details are added only where they are told: a cost of 0 gives no `feeEur`, and
      // other costs lose their sign.
      return {
        ...entry,
        ...kind,
        ...(totalCost && { feeEur: Math.abs(totalCost) }),
        ...(executionDate && { executionDate }),
        ...(tradeOrderType && { tradeOrderType }),
        ...(openOrClose && { openOrClose }),
      };
    }
    case "DIVIDEND": {
      const details = dividendDetails(row, index);
      // The mark for untold tax is dropped only when the index has details for this booking;
      // otherwise it stays on the entry.
      const { untoldTax: _, ...told } = entry;
      return details ? { ...told, ...kind, ...details } : { ...entry, ...kind };
    }
    case "MERGER":
      return { ...entry, ...kind, ...action };
    case "SPLIT":
    case "REVERSE_SPLIT": {
      // An entry that already has a ratio, as a spin-off's 1 to 1, takes no added shares: those
      // belong to the other company and would change the count of this one.
      const addedShares = entry.ratio ? 0 : receivedShares(row, index);
      return { ...entry, ...kind, ...action, ...(addedShares > 0 && { addedShares }) };
    }
    default:
      return entry;
  }
}

/** Each of the transactions that share a booking bears its part of the taxes. */
function dividendDetails({ bookingId = "", amount = 0 }: SaxoRow, index: SaxoJoinIndex) {
  const details = index.dividends.get(bookingId);
  if (!details) return undefined;
  const total = index.bookedTotals.get(bookingId) ?? 0;
  // A total near zero can't be divided by, and one equal to the amount means that the row stands
  // alone: both take the taxes whole. Otherwise a row of 40 in a booking of 100 bears 0.4 of them,
  // so 6 of a tax of 15.
  const isShared = Math.abs(total) > NO_AMOUNT && Math.abs(total - amount) > NO_AMOUNT;
  const share = isShared ? Math.abs(amount / total) : 1;
  const { withholdingTax, socialTax, advancedIncomeTax, perShare } = details;
  const tax = (sum: number) => taxWithheldOn(amount, sum * share);
  // Taxes of 0 are left out. The amount per share isn't divided, as it doesn't depend on how the
  // booking was shared.
  return {
    ...(withholdingTax !== 0 && { withholdingTaxEur: tax(withholdingTax) }),
    ...(socialTax !== 0 && { socialTaxEur: tax(socialTax) }),
    ...(advancedIncomeTax !== 0 && { advancedIncomeTaxEur: tax(advancedIncomeTax) }),
    ...(perShare !== undefined && { amountPerShareLocal: perShare }),
  };
}
