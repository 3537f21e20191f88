import { roundCents } from "../../core/format/numbers";
import { amountToText, parseAmount } from "../../core/format/parseAmount";
import { type Refusal, refuse } from "../../core/format/refusal";
import { type BuyWithDepositInput, buildBuyWithDeposit } from "../../core/journal/manualEntries";
import type { CashEntry, TradeEntry, TransactionType } from "../../core/journal/records";
import type { PositionChanges } from "../../core/portfolio/lines";
import { isOneSum } from "../../core/portfolio/payments";
import type { Position } from "../../core/portfolio/records";

/**
 * How a contribution to a line is recorded: as entries of the journal, as more value of a line
 * that is followed as one sum, or as units bought.
 */
export type ContributionMode = "journal" | "valeurGlobale" | "parts";

/** As typed. */
export interface VersementForm {
  montant: string;
  /** Of the amount, where it isn't the line's. */
  devise?: string;
  /** Price of one unit; unused for a line followed as one sum. */
  prixPart: string;
  /** "YYYY-MM-DD" */
  date: string;
  /** What the user had typed since then holds it already. */
  isIncluded?: boolean;
}

export interface Versement {
  montant: number;
  prixPart: number;
  parts: number;
}

const refuseVersement = (reason: string) => refuse(`versement.validation.${reason}`);

export function roundUnits6(units: number): number {
  return Math.round(units * 1e6) / 1e6;
}

export function contributionMode(
  line: Pick<Position, "valorisationManuelle" | "quantite">,
  hasJournalEntries: boolean,
): ContributionMode {
  if (hasJournalEntries) return "journal";
  return isOneSum(line) ? "valeurGlobale" : "parts";
}

/** A text as an amount above zero. */
export function positiveAmount(text: string): number | undefined {
  const amount = parseAmount(text);
  return amount !== null && amount > 0 ? amount : undefined;
}

export function unitsForAmount(amountText: string, priceText: string): number | undefined {
  const amount = positiveAmount(amountText);
  const price = positiveAmount(priceText);
  return amount && price ? amount / price : undefined;
}

/** What a price field proposes: empty when no price is known. */
export function proposedPrice(price: number | null | undefined): string {
  return price && price > 0 ? amountToText(Math.round(price * 1e4) / 1e4) : "";
}

export function validateVersement(
  { montant: amountText, prixPart: priceText, date }: VersementForm,
  mode: ContributionMode,
): { ok: true; versement: Versement } | Refusal {
  const montant = positiveAmount(amountText);
  if (!montant) return refuseVersement("amountInvalid");
  if (!date) return refuseVersement("dateRequired");
  if (mode === "valeurGlobale") return { ok: true, versement: { montant, prixPart: 0, parts: 0 } };
  const prixPart = positiveAmount(priceText);
  if (!prixPart) return refuseVersement("unitPriceInvalid");
  return { ok: true, versement: { montant, prixPart, parts: montant / prixPart } };
}

type ContributedLine = Pick<
  Position,
  "quantite" | "prixRevient" | "valorisationManuelle" | "coursManuel" | "coursManuelDate"
>;

/** What a contribution changes in a line that the journal doesn't follow. */
export function versementPositionUpdates(
  line: ContributedLine,
  form: VersementForm,
): { ok: true; updates: PositionChanges } | Refusal {
  const mode = contributionMode(line, false);
  const valid = validateVersement(form, mode);
  if (!valid.ok) return valid;
  const { montant, prixPart, parts } = valid.versement;
  const instant = `${form.date}T00:00:00.000Z`;
  // A contribution typed late says nothing of the value that was read after it.
  const isLate = line.coursManuelDate !== undefined && instant < line.coursManuelDate;

  if (mode === "valeurGlobale") {
    const updates: PositionChanges = {
      prixRevient: roundCents(line.prixRevient + montant),
      coursManuel: roundCents((line.coursManuel ?? 0) + montant),
    };
    return { ok: true, updates: isLate ? updates : { ...updates, coursManuelDate: instant } };
  }

  const units = line.quantite + parts;
  const updates: PositionChanges = {
    quantite: roundUnits6(units),
    prixRevient: (line.quantite * line.prixRevient + montant) / units,
  };
  if (!line.valorisationManuelle || isLate) return { ok: true, updates };
  return { ok: true, updates: { ...updates, coursManuel: prixPart, coursManuelDate: instant } };
}

export interface ContributedSecurity {
  ticker: string;
  nom: string;
  isin?: string | undefined;
  isListed?: boolean | undefined;
  devise: string;
  accountId: string;
}

/** The money that came in, and one second later what it bought. */
export function buildVersementTransactions(
  { ticker, nom, isin, isListed, devise, accountId }: ContributedSecurity,
  form: VersementForm,
  makeId?: (type: TransactionType) => string,
): { ok: true; transactions: [CashEntry, TradeEntry] } | Refusal {
  if (devise !== "EUR") return refuseVersement("currencyNotSupported");
  const valid = validateVersement(form, "journal");
  if (!valid.ok) return valid;
  const { montant, prixPart, parts } = valid.versement;
  const purchase: BuyWithDepositInput = {
    accountId,
    date: form.date,
    ticker,
    isin,
    isListed,
    instrumentName: nom,
    quantity: roundUnits6(parts),
    priceLocal: prixPart,
    deviseInstrument: devise,
    fxRate: 1,
    paidEur: roundCents(montant),
  };
  const { deposit, buy } = buildBuyWithDeposit(purchase, makeId);
  return { ok: true, transactions: [{ ...deposit, date: `${form.date}T23:59:38.000Z` }, buy] };
}
