import { roundCents } from "../../core/format/numbers";
import { amountToText, parseAmount } from "../../core/format/parseAmount";
import { type Refusal, refuse } from "../../core/format/refusal";
import { type BuyWithDepositInput, buildBuyWithDeposit } from "../../core/journal/manualEntries";
import type { CashEntry, TradeEntry, TransactionType } from "../../core/journal/records";
import { isOneSum } from "../../core/portfolio/lines/playSaid";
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

interface Versement {
  montant: number;
  prixPart: number;
  parts: number;
}

const refuseVersement = (reason: string) => refuse(`versement.validation.${reason}`);

/** To the millionth, as insurers count them; the cents of a payment need more of a dear unit. */
function unitsBought(montant: number, prixPart: number): number {
  const decimals = prixPart > 1000 ? 1e10 : 1e6;
  return Math.round((montant / prixPart) * decimals) / decimals;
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
  return { ok: true, versement: { montant, prixPart, parts: unitsBought(montant, prixPart) } };
}

interface ContributedSecurity {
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
    quantity: parts,
    priceLocal: prixPart,
    deviseInstrument: devise,
    fxRate: 1,
    paidEur: roundCents(montant),
  };
  const { deposit, buy } = buildBuyWithDeposit(purchase, makeId);
  return { ok: true, transactions: [{ ...deposit, date: `${form.date}T23:59:38.000Z` }, buy] };
}
