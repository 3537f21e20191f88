import { parseAmount } from "../../../core/format/parseAmount";
import { dateOfManualEntry, manualTransactionId } from "../../../core/journal/manualEntries";
import type { JournalEntry, TransactionType } from "../../../core/journal/records";
import { sizeOfPiece } from "../../../core/reference/metalPresets";
import { taxesOfForm } from "./dividendForm";
import type { ManualTxForm } from "./formFields";
import { bringsSharesAlone } from "./manualTxForm";
import { withoutStatementSigns } from "./statementSigns";
import { type ManualTxErrors, validateManualTx } from "./validateManualTx";

type MakeId = (type: TransactionType) => string;

function readNumber(text: string): number {
  return parseAmount(text) ?? 0; // the validation has refused what can't be read
}

/** The field with its value, or nothing when the user left it empty. */
function optionalText<Field extends string>(field: Field, typed: string) {
  const value = typed.trim();
  return (value ? { [field]: value } : {}) as { [Key in Field]?: string };
}

function optionalNumber<Field extends string>(field: Field, typed: string) {
  const value = parseAmount(typed);
  return (value === null ? {} : { [field]: value }) as { [Key in Field]?: number };
}

/** The journal entry of a valid form; raises for any other. */
export function buildManualTransaction(
  form: ManualTxForm,
  makeId: MakeId = manualTransactionId,
): JournalEntry {
  refuseFaulty(validateManualTx(form));
  return entryOfForm(form, makeId);
}

export function refuseFaulty(errors: ManualTxErrors): void {
  const list = Object.entries(errors).map(([field, message]) => `${field}=${message}`);
  if (list.length > 0) throw new Error(`Formulaire invalide : ${list.join(", ")}`);
}

/**
 * A merger with the shares that came for those that went: an entry of their own, as in a broker's file.
 * They have a name and an ISIN of their own, too.
 */
export function withSuccessor(
  went: JournalEntry,
  form: Pick<ManualTxForm, "successorQuantity" | "successorTicker">,
): JournalEntry[] {
  const quantity = readNumber(form.successorQuantity);
  if (went.type !== "MERGER" || quantity === 0) return [went];
  const { id, date, accountId, brokerCorporateActionId = id } = went;
  const ticker = form.successorTicker.trim();
  const pair = { brokerCorporateActionId };
  // Also where a broker tells what went: a later file of his may bring the same shares.
  const byUser = { date, accountId, source: "manual" as const };
  return [
    { ...went, ...pair },
    { id: `${id}:came`, ...byUser, type: "MERGER", ticker, quantity, ...pair },
  ];
}

/** What can't be read counts as 0: the caller has judged the fields that it uses. */
export function entryOfForm(typed: ManualTxForm, makeId: MakeId): JournalEntry {
  const form = withoutStatementSigns(typed);
  // What is paid into a fund in euros is a purchase of it, with the deposit that pays for that.
  const type = form.type === "CASH_DEPOSIT" && form.isOfMoney ? "BUY" : form.type;
  const base = {
    id: makeId(type),
    date: dateOfManualEntry(form.date),
    accountId: form.accountId,
    source: "manual" as const,
    ...optionalText("notes", form.notes),
  };
  const security = {
    ticker: form.ticker.trim(),
    ...optionalText("isin", form.isin),
    ...optionalText("instrumentName", form.instrumentName),
    ...optionalText("instrumentType", form.instrumentType),
    ...(form.listedTicker && { isListed: true }),
  };
  const amountEur = readNumber(form.amountEur);
  const currency = { deviseInstrument: form.deviseInstrument, fxRate: readNumber(form.fxRate) };

  switch (type) {
    case "BUY":
    case "SELL": {
      const pieceSize = sizeOfPiece(form.metalPreset);
      return {
        ...base,
        type,
        ...security,
        ...optionalText("metalPreset", form.metalPreset),
        quantity: form.isOfMoney ? 0 : readNumber(form.quantity) * pieceSize,
        priceLocal: form.isOfMoney ? 0 : readNumber(form.priceLocal) / pieceSize,
        ...currency,
        amountEur: type === "BUY" ? -Math.abs(amountEur) : Math.abs(amountEur),
        ...optionalNumber("feeEur", form.isOfMoney ? "" : form.feeEur),
      };
    }
    case "CASH_DEPOSIT":
      return { ...base, type, amountEur: Math.abs(amountEur) };
    case "CASH_WITHDRAWAL":
    case "FEE":
      return { ...base, type, ...(form.isOfMoney && security), amountEur: -Math.abs(amountEur) };
    case "INTEREST":
      return { ...base, type, ...(form.isOfMoney && security), amountEur };
    case "DIVIDEND":
    case "DIVIDEND_DRIP":
      return {
        ...base,
        type,
        ...security,
        amountLocal: readNumber(form.amountLocal),
        ...currency,
        amountEur,
        ...taxesOfForm(form),
        ...(type === "DIVIDEND_DRIP" && optionalNumber("drippedQuantity", form.drippedQuantity)),
      };
    case "MERGER":
      return {
        ...base,
        type,
        ...security,
        ...optionalNumber("quantity", form.quantity),
        ...optionalText("successorTicker", form.successorTicker),
        ...optionalNumber("amountEur", form.amountEur),
        ...optionalNumber("costEur", form.costEur),
      };
    case "SPLIT":
    case "REVERSE_SPLIT": {
      const ratio = { from: readNumber(form.ratioFrom), to: readNumber(form.ratioTo) };
      return { ...base, type, ...security, ratio, ...optionalText("splitDay", form.splitDay) };
    }
    case "CORRECTION":
      return {
        ...base,
        type,
        ...(security.ticker && security),
        // Paid back for each share, of which as many are left.
        ...(form.reason === "capital"
          ? { amountEur, reason: "other", isCapitalPaidBack: true }
          : { ...optionalNumber("quantity", form.quantity), amountEur, reason: form.reason }),
        ...(bringsSharesAlone(form) &&
          (parseAmount(form.costEur) === null
            ? { isCostUnknown: true }
            : optionalNumber("costEur", form.costEur))),
      };
    case "FX_CONVERSION": {
      const [fromAmount, toAmount] = [readNumber(form.fromAmount), readNumber(form.toAmount)];
      const { fromDevise, toDevise } = form;
      const rate = toAmount / fromAmount;
      return { ...base, type, fromAmount, fromDevise, toAmount, toDevise, rate };
    }
  }
}
