/*
 * Turns the statement rows on splits, mergers, spin-offs and the like into journal entries.
 * readActions first makes an Action of each usable record, and the other functions take that whole
 * list along with the single action, because two rows of one exchange know each other only by
 * their equal text and date. From such pairs newIsinsOf derives which ISIN replaced which, while
 * readCorporateAction makes one outcome of each row: an entry, a refusal or a row passed over.
 */
import { i18n } from "../../../../i18n/i18n";
import { type DraftEntry, passedOver, type RowOutcome, refused } from "../../toolbox/collector";
import { notedCurrency } from "../../toolbox/trades";
import { type NewIsin, parseIbkrDescription, securityFields } from "./securities";
import {
  contentKeyOf,
  instantOf,
  isTakenBack,
  numberIn,
  type StatementRecord,
} from "./statementRecords";

/*
 * What happens to shares without an order. The description says what, and then whose shares the row is
 * about: "AAA(old ISIN) Split 1 for 10 (AAA, AAA INC, new ISIN)".
 */

const SHARES_OF_ROW = /\(([^,()]{1,40}), (.{1,200}), ([A-Z0-9]*)\)$/;

/**
 * One row, not one action: an exchange yields two of these, with the same text and date but
 * quantities of opposite sign.
 */
interface Action {
  record: StatementRecord;
  date: string | undefined;
  quantity: number;
  /** Without the shares: the same for all rows of one action. */
  text: string;
  /** The symbol and the ISIN that it happens to. */
  of: { symbol: string; isin: string };
  moved: { symbol: string; isin: string; name: string };
  isCancellation: boolean;
}

/**
 * For "CCC(US0000000003) Split 1 for 10 (CCC.OLD, CCC INC, US0000000003)" the text ends before the
 * last bracket and the symbol becomes CCC. Without such a bracket the text is the whole
 * description, and the shares are those named at its start.
 */
function readAction(record: StatementRecord): Action {
  const { field } = record;
  const description = field("Description");
  const of = parseIbkrDescription(description);
  const [end = "", symbol = of.symbol, name = "", isin = of.isin] =
    SHARES_OF_ROW.exec(description) ?? [];
  return {
    record,
    date: instantOf(field("Date/Time") || field("Report Date")),
    quantity: numberIn(record, "Quantity") ?? 0,
    text: description.slice(0, description.length - end.length).trim(),
    of,
    moved: { symbol: symbol.replace(/\.OLD$/, ""), isin, name },
    isCancellation: isTakenBack(record),
  };
}

/**
 * The order of the arguments matters: only the first is tested for a cancellation. A split of 60
 * and its cancelling row of -60 would otherwise pass for an exchange.
 */
const isOneAction = (one: Action, other: Action) =>
  one.text === other.text && one.date === other.date && !one.isCancellation;

/** Some shares went and others came. */
function isExchanged(action: Action, all: readonly Action[]): boolean {
  return all.some((other) => isOneAction(other, action) && other.quantity * action.quantity < 0);
}

/** The rows that only explain a sale are left out. */
export const readActions = (records: readonly StatementRecord[]): Action[] =>
  records
    .filter(({ field }) => ![field("Asset Category"), field("Description")].some(isClosedLot))
    .map(readAction);

const isClosedLot = (text: string) => /^closed ?lot/i.test(text);

/**
 * A changed ISIN shows in the row of incoming shares: same symbol, another ISIN, and a partner row
 * that goes out. CCC with +10 and -100 gives US0000000003 to US0000000004; a merger into EEE gives
 * nothing, as the symbol differs.
 */
export function newIsinsOf(actions: readonly Action[]): NewIsin[] {
  return actions.flatMap((action): NewIsin[] => {
    const { date: at, of, moved, quantity, isCancellation } = action;
    const isOther = moved.symbol === of.symbol && moved.isin !== of.isin;
    const isNew = quantity > 0 && isOther && !isCancellation && isExchanged(action, actions);
    return at && isNew ? [{ at, from: of.isin, to: moved.isin }] : [];
  });
}

type Kind = "split" | "exchange" | "free" | "withoutCost";

/**
 * The first match wins. Patterns with ^ rely on kindOf having cut off the leading symbol and ISIN.
 */
const KINDS: [RegExp, Kind][] = [
  [/^split\b/i, "split"],
  [/^merged\b|\bmerger\b|^cusip\/isin change/i, "exchange"],
  [/^stock dividend\b/i, "free"],
  [/^(spin-?off|subscribable rights issue)\b/i, "withoutCost"],
];

function kindOf({ text }: Action): Kind | undefined {
  const told = text.slice(text.indexOf(")") + 1).trim();
  return KINDS.find(([pattern]) => pattern.test(told))?.[1];
}

/**
 * The order of the checks decides. A cancelled split has to leave as a correction before its sign
 * could make a reverse split of it, and a split in two rows must miss the split branch to become a
 * merger.
 */
export function readCorporateAction(action: Action, all: readonly Action[]): RowOutcome {
  const { record, date, quantity, moved, text, isCancellation } = action;
  const currency = record.field("Currency");
  const security = securityFields({ ...moved, currency });
  const description = record.field("Description");
  const kind = kindOf(action);
  const paid = numberIn(record, "Proceeds") ?? 0;
  if (!date || (quantity === 0 && paid === 0)) {
    return refused(i18n.t("brokerImport.ibkr.unreadableAction", { description }));
  }
  // Without an amount only its id tells the row when it comes in another file.
  const key = contentKeyOf(moved.isin || moved.symbol, date, quantity);
  const isOfSharesAlone = kind === "free" || kind === "withoutCost";
  if (!kind || (isOfSharesAlone && paid !== 0)) {
    const values = { section: record.section, description };
    const about = { date, key, ...security };
    return passedOver(i18n.t("brokerImport.ibkr.skippedSection", values), about);
  }
  const shares = { date, ...security, quantity };
  const correction = { type: "CORRECTION", ...shares, ...notedCurrency(currency) } as const;
  const outcome = (entry: DraftEntry) => ({ key, entry });
  if (isCancellation) return outcome({ ...correction, amountEur: paid, reason: "cancel" });
  if (kind === "split" && quantity !== 0 && !isExchanged(action, all)) {
    // The quantity is what is added, not the new total: 30 shares with a row of 90 make 120.
    const type = quantity > 0 ? "SPLIT" : "REVERSE_SPLIT";
    return outcome({ type, date, ...security, addedShares: quantity });
  }
  if (!isOfSharesAlone) {
    // The outgoing row states its value as negative, such as -640 against 600 for the incoming
    // one, so the sign is dropped.
    const valueEur = Math.abs(numberIn(record, "Value") ?? 0);
    return outcome({
      type: "MERGER",
      ...shares,
      brokerCorporateActionId: `${text} ${date.slice(0, 10)}`,
      ...(paid !== 0 && { amountEur: paid }),
      ...(valueEur !== 0 && { valueEur }),
      ...notedCurrency(currency),
    });
  }
  const isUnknown = kind === "withoutCost" && quantity > 0;
  const free = { ...correction, amountEur: 0, reason: "other" } as const;
  return outcome({ ...free, ...(isUnknown && { isCostUnknown: true }) });
}
