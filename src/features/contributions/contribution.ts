import { amountToText, parseAmount } from "../../core/format/parseAmount";
import { type Refusal, refuse } from "../../core/format/refusal";

/**
 * How a contribution to a line is recorded: as units bought, or as more value of a line that is followed as one
 * sum; both on the line itself, or as entries of the journal once that tells of it.
 */
export type ContributionMode = "parts" | "valeurGlobale" | "journal" | "valeurAuJournal";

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
  if (mode === "valeurGlobale" || mode === "valeurAuJournal") {
    return { ok: true, versement: { montant, prixPart: 0, parts: 0 } };
  }
  const prixPart = positiveAmount(priceText);
  if (!prixPart) return refuseVersement("unitPriceInvalid");
  return { ok: true, versement: { montant, prixPart, parts: unitsBought(montant, prixPart) } };
}
