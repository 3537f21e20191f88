import {
  hasKnownSize,
  isCorrection,
  isDividend,
  isMerger,
  isSecurityEntry,
  isSplit,
  isTrade,
} from "../families";
import { withCostOfArrival } from "../reading/movedShares";
import { dayOfEntry } from "../reading/told";
import type { DividendEntry, JournalEntry, RowFields, ToldEntry, TradeEntry } from "../records";
import { isSameMoney } from "./importedRows";
import { withNamesOf } from "./namesOfBoth";

/** An operation that the user typed, and the row of a broker's file that tells it too. */
export interface TypedTwice {
  typed: ToldEntry;
  row: ToldEntry;
}

/**
 * What the user typed and a file tells too counts once, with his figures or the broker's, or
 * both count. His notes always stay.
 */
export type TypedChoice = "typed" | "broker" | "both";

export interface TypedDecision {
  choice: TypedChoice;
  twice: TypedTwice[];
  /** Entered with these purchases to pay for them, where the file tells the real deposits. */
  deposits: ToldEntry[];
  /** What no row tells yet of an entry that is told in part. */
  left: ToldEntry[];
}

const NOTHING_TYPED: TypedDecision = { choice: "both", twice: [], deposits: [], left: [] };

/** What the broker's row says of itself, and the user can't have typed. */
const OF_THE_BROKER = [
  "id",
  "source",
  "date",
  "executionDate",
  "valueDate",
  "brokerReference",
  "parserVersion",
  "ticker",
  "isin",
  "rank",
  "timesTakenBack",
  "isOfPartialFile",
  "isWithoutPayments",
  "onTopOf",
  "splitDay",
  "isReceived",
  "paidEur",
  "taxRows",
];

/** Who types what he received seldom adds what was withheld. */
const TAXES = ["withholdingTaxEur", "socialTaxEur", "advancedIncomeTaxEur", "untoldTax"] as const;

/**
 * Of a split the user enters the ratio alone: the cash for fractions of shares is the broker's. What went
 * and what came belong together by his name of it.
 */
const OF_THE_BROKERS_ACTION = [
  ...OF_THE_BROKER,
  "amountEur",
  "quantity",
  "valueEur",
  "brokerCorporateActionId",
];

/** The figures of a sale say nothing of a merger: the row's count there, whatever the user chooses. */
const canKeepFigures = (typed: ToldEntry, row: ToldEntry) =>
  (typed.type === row.type && typed.type !== "CORRECTION") || (isSplit(typed) && isSplit(row));

/** What the shares have cost that came without a price he alone knows. */
const isPriceless = (row: ToldEntry): row is ToldEntry & TradeEntry =>
  isTrade(row) && row.isCostUnknown === true;

/** Whether some of them give way to the row's, whatever the user chooses. */
export const losesFigures = (typed: ToldEntry, row: ToldEntry) =>
  !canKeepFigures(typed, row) && !isPriceless(row);

/** Many a broker tells a split without its ratio. */
function withTypedRatio(row: ToldEntry, typed: ToldEntry): ToldEntry {
  const isLeftOut = isSplit(row) && !hasKnownSize(row);
  return isLeftOut && isSplit(typed) && typed.ratio ? { ...row, ratio: typed.ratio } : row;
}

/** Under the symbol that the user gave; what the file calls it tells the row again. */
function named(row: ToldEntry, typed: ToldEntry): ToldEntry {
  const both = withNamesOf(row, typed);
  const isRenamed = isSecurityEntry(row) && isSecurityEntry(both) && both.ticker !== row.ticker;
  return isRenamed ? { ...both, asRead: { ...row.asRead, ticker: row.ticker } } : both;
}

/** Before a tax that is all of one kind. */
const grossOf = ({ amountEur, withholdingTaxEur = 0 }: DividendEntry) =>
  amountEur + withholdingTaxEur;

/** The user knows what was withheld, and the broker that it was foreign tax alone. */
const isForeignTaxAlone = (row: DividendEntry, typed: DividendEntry) =>
  typed.untoldTax === "kind" &&
  TAXES.every((tax) => (row[tax] !== undefined) === (tax === "withholdingTaxEur")) &&
  isSameMoney(grossOf(row), grossOf(typed));

function fieldsOfBroker(row: ToldEntry, typed: ToldEntry): readonly string[] {
  if (isSplit(row) || isMerger(row)) return OF_THE_BROKERS_ACTION;
  // He may have rounded it: a share of which a part were left would never be sold.
  if (isTrade(row)) return [...OF_THE_BROKER, "quantity"];
  if (!isDividend(row) || !isDividend(typed)) return OF_THE_BROKER;
  const isNetAlone =
    TAXES.every((tax) => typed[tax] === undefined) && isSameMoney(row.amountEur, typed.amountEur);
  if (isNetAlone) return [...OF_THE_BROKER, ...TAXES];
  return isForeignTaxAlone(row, typed) ? [...OF_THE_BROKER, "untoldTax"] : OF_THE_BROKER;
}

function withTypedFigures(row: ToldEntry, typed: ToldEntry): ToldEntry {
  const own = fieldsOfBroker(row, typed);
  const ofTheBroker = Object.entries(row).filter(([field]) => own.includes(field));
  const { quantity, priceLocal, amountEur }: RowFields = row as ToldEntry & RowFields;
  const { amountEur: _, ...withoutMoney } = typed as JournalEntry & RowFields;
  const told = Object.entries(isMerger(row) ? withoutMoney : typed).filter(
    ([field]) => field !== "untoldTax" || !own.includes(field),
  );
  const asRead = {
    ...row.asRead,
    ...(quantity !== undefined && { quantity }),
    ...(priceLocal !== undefined && { priceLocal }),
    amountEur,
  };
  return {
    ...Object.fromEntries([...told, ...ofTheBroker]),
    userEdited: true,
    asRead,
  } as ToldEntry;
}

function withTypedCost(row: ToldEntry, typed: ToldEntry): ToldEntry {
  if (!isPriceless(row) || !isCorrection(typed) || typed.costEur === undefined) return row;
  const { asRead, priceLocal, amountEur } = row;
  const told = { ...asRead, priceLocal, amountEur };
  return { ...withCostOfArrival(row, typed.costEur), userEdited: true, asRead: told };
}

/**
 * Shares that came have the cost of those that went, by the name of the action that both share. Where the
 * other side stays as it is, the row takes over that name.
 */
function createActionFinder(journal: ReadonlyMap<string, ToldEntry>, removed: ReadonlySet<string>) {
  const staying = [...journal.values()].filter(({ id }) => !removed.has(id)).filter(isMerger);
  const names = new Set(staying.map(({ brokerCorporateActionId }) => brokerCorporateActionId));
  return (row: ToldEntry, typed: ToldEntry): ToldEntry => {
    if (!isMerger(row) || !isMerger(typed)) return row;
    const { brokerCorporateActionId } = typed;
    const isShared = brokerCorporateActionId !== undefined && names.has(brokerCorporateActionId);
    return isShared ? { ...row, brokerCorporateActionId, userEdited: true } : row;
  };
}

/**
 * Makes one entry of what the user typed and of the row that tells it: it stands for the row
 * from then on, as an imported entry does that he has corrected.
 */
export function createTakeover(
  journal: ReadonlyMap<string, ToldEntry>,
  decision: TypedDecision = NOTHING_TYPED,
) {
  const { choice, twice } = decision;
  const isOnce = choice !== "both";
  const { deposits, left } = isOnce ? decision : NOTHING_TYPED;
  const known = twice.filter(({ typed }) => journal.has(typed.id));
  const typedOf = new Map(known.map(({ typed, row }) => [row.id, typed]));
  const replaced = isOnce ? known.map(({ typed }) => typed) : [];
  const removedIds = [...replaced, ...deposits].map(({ id }) => id);
  const ofAction = createActionFinder(journal, new Set(removedIds));
  return {
    /** The ids of the entries that the rows replace. */
    removedIds,

    /** Those that stay in their place. */
    left,

    isTyped: (row: ToldEntry) => isOnce && typedOf.has(row.id),

    takeOver(row: ToldEntry): ToldEntry {
      const typed = typedOf.get(row.id);
      if (!typed) return row;
      // It goes on counting as it did, beside the figures that he typed on that day or before.
      const onTopOf = typed.onTopOf ?? dayOfEntry(typed);
      // Shares that arrive would be those that he has entered already.
      if (!isOnce) return isTrade(row) && row.isReceived ? { ...row, onTopOf } : row;
      const complete = withTypedCost(
        withTypedRatio(ofAction(named(row, typed), typed), typed),
        typed,
      );
      const counted = { ...complete, onTopOf };
      if (canKeepFigures(typed, row) && (choice === "typed" || isPriceless(row)))
        return withTypedFigures(counted, typed);
      const { notes, answers } = typed;
      if (!notes && !answers) return counted;
      return { ...counted, ...(notes && { notes }), ...(answers && { answers }), userEdited: true };
    },
  };
}
