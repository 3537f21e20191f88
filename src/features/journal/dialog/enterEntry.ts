import { isCashMovement, isOfMoneyAlone, isTrade } from "../../../core/journal/families";
import { paymentFor } from "../../../core/journal/manualEntries";
import { SHARE_TOLERANCE } from "../../../core/journal/order";
import { PART_OF_ALL } from "../../../core/journal/reading/told";
import type { JournalEntry } from "../../../core/journal/records";
import { enteringInJournal } from "../../../core/portfolio/entering/enteringInJournal";
import { isFundWorthLess } from "../../../core/portfolio/entering/moneyMoved";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import type { Position } from "../../../core/portfolio/records";
import { changeTogether } from "../../../core/storage/changeTogether";
import { i18n } from "../../../i18n/i18n";
import { tradeInUnits } from "../../contributions/contractFunds";
import { withSuccessor } from "../form/buildManualTransaction";
import type { ManualTxForm } from "../form/formFields";

/** Noted on the entry: whether it comes on top of what was typed after its day, if the user has said so. */
export function counted(
  entry: JournalEntry,
  typedAfter: string | undefined,
  isIncluded: boolean | undefined,
): JournalEntry {
  if (!typedAfter || isIncluded === undefined) return entry;
  const { onTopOf: _before, ...others } = entry;
  if (!isIncluded) return { ...others, onTopOf: typedAfter };
  return isOfMoneyAlone(entry) ? { ...others, onTopOf: PART_OF_ALL } : others;
}

interface Circumstances {
  /** A fund in units that the money comes out of, or goes to, and what one of them was worth. */
  units?: { fund: Position; price: number } | undefined;
  /** When figures were typed that may hold the entry already, and whether they do; an old entry keeps its answer. */
  typedAfter: string | undefined;
  isIncluded: boolean | undefined;
  /** The money of a trade came from another account, or went there. */
  isPaidElsewhere?: boolean | undefined;
}

/** Writes what the form says into the journal, with all that belongs to it. */
export async function enterEntry(
  given: JournalEntry,
  form: Pick<ManualTxForm, "type" | "successorQuantity" | "successorTicker">,
  { units, typedAfter, isIncluded, isPaidElsewhere = false }: Circumstances,
): Promise<void> {
  const entry = counted(given, typedAfter, isIncluded);
  const isHeld = typedAfter !== undefined && isIncluded === true;
  const isOfUnits = units !== undefined && isCashMovement(entry);
  const told = isOfUnits ? await tradeInUnits(units.fund, entry, units.price) : entry;
  const isTooMuch =
    isOfUnits && told.type === "SELL"
      ? !isHeld && told.quantity > units.fund.quantite + SHARE_TOLERANCE
      : isFundWorthLess(told, portfolioStore.getState().positions);
  if (isTooMuch) throw new Error(i18n.t("versement.validation.fundWorthLess"));
  const entries = withSuccessor(told, form);
  if (isTrade(told)) {
    if (isOfUnits) entries.push(paymentFor(told, entry.type));
    else if (isPaidElsewhere || form.type === "CASH_DEPOSIT") entries.push(paymentFor(told));
  }
  await changeTogether(await enteringInJournal(entries));
}
