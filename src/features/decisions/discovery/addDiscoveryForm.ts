import type { Account, AccountType, Envelope } from "../../../core/accounts/records";
import { amountToText, parseAmount } from "../../../core/format/parseAmount";
import { newMetalId } from "../../../core/portfolio/documents/migrations";
import type { InstrumentType, Position } from "../../../core/portfolio/records";
import { type PeaEligibility, peaEligibility } from "../../../core/reference/peaEligibility";
import { listedMark } from "../../../core/reference/securities";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { i18n } from "../../../i18n/i18n";

const TEXTS = "addDiscovery";

export const ENVELOPE_EMOJIS: Record<Envelope, string> = { PEA: "📊", CTO: "💼" };

/** A kind of account that may hold the instrument. The first type is the one to open if there is none. */
export interface Destination {
  envelope: Envelope;
  types: readonly [AccountType, ...AccountType[]];
}

const PEA: Destination = { envelope: "PEA", types: ["pea", "pea-pme"] };
const CTO: Destination = { envelope: "CTO", types: ["cto"] };
const METALS: Destination = { envelope: "CTO", types: ["metaux"] };
const CRYPTO: Destination = { envelope: "CTO", types: ["crypto"] };

export function destinationsOf(type: InstrumentType): readonly [Destination, ...Destination[]] {
  if (type === "METAL") return [METALS];
  return type === "CRYPTO" ? [CRYPTO] : [PEA, CTO];
}

function accountMatchesTarget({ type }: Account, { types }: Destination): boolean {
  return types.includes(type);
}

export function matchingAccounts(accounts: readonly Account[], target: Destination): Account[] {
  return accounts.filter((account) => !account.archivedAt && accountMatchesTarget(account, target));
}

export const eligibilityOf = (found: ValuedPosition): PeaEligibility => peaEligibility(found);

/** Where most people would put it: a PEA that may hold it, unless they only have the other kind. */
export function firstDestination(found: ValuedPosition, accounts: readonly Account[]): Destination {
  const [first, second] = destinationsOf(found.type);
  if (!second) return first;
  const hasOnlySecond =
    matchingAccounts(accounts, first).length === 0 && matchingAccounts(accounts, second).length > 0;
  return eligibilityOf(found) === false || hasOnlySecond ? second : first;
}

/** A PEA is kept in euros, and so is a weight of metal whatever it is quoted in. */
export function costCurrency({ type, devise }: ValuedPosition, { envelope }: Destination): string {
  return envelope === "PEA" || type === "METAL" ? "EUR" : devise;
}

/** Today's price in the currency of the cost; empty when it isn't known in it. */
export function proposedCost(found: ValuedPosition, destination: Destination): string {
  const { coursActuel, coursActuelEUR, devise } = found;
  const currency = costCurrency(found, destination);
  const isConverted = currency !== devise;
  // Without an exchange rate the amount in euros is that of the other currency.
  if (isConverted && coursActuelEUR === coursActuel) return "";
  const price = isConverted ? coursActuelEUR : coursActuel;
  if (!(price > 0)) return "";
  return price < 1 ? amountToText(Number(price.toPrecision(4))) : amountToText(price, 2);
}

export interface AddDiscoveryForm {
  destination: Destination;
  quantity: string;
  cost: string;
  isPeaConfirmed: boolean;
}

export function needsConfirmation(found: ValuedPosition, form: AddDiscoveryForm): boolean {
  const isPea = form.destination.envelope === "PEA";
  return isPea && eligibilityOf(found) !== true && !form.isPeaConfirmed;
}

type Built = { ok: true; position: Omit<Position, "compteId"> } | { ok: false; error: string };

/** The line to add, or the text of the first thing that is missing. */
export function buildDiscoveredPosition(
  found: ValuedPosition,
  form: AddDiscoveryForm,
  now = new Date(),
): Built {
  const refuse = (key: string, values = {}): Built => ({
    ok: false,
    error: i18n.t(`${TEXTS}.${key}`, values),
  });
  const { ticker, nom, type, secteur, bourse, devise } = found;
  if (needsConfirmation(found, form)) {
    if (eligibilityOf(found) === "unsure") return refuse("errUnsure");
    return refuse("errNotEligible", {
      bourse: bourse || i18n.t(`${TEXTS}.bourseUnknown`),
      devise: devise || i18n.t(`${TEXTS}.deviseUnknown`),
    });
  }
  const quantite = parseAmount(form.quantity) ?? 0;
  const prixRevient = parseAmount(form.cost) ?? 0;
  if (quantite <= 0) return refuse("errQty");
  if (prixRevient <= 0) return refuse("errPr");
  const position = {
    ticker,
    nom,
    type,
    ...(secteur && { secteur }),
    quantite,
    prixRevient,
    stopLoss: null,
    devise: costCurrency(found, form.destination),
    compte: form.destination.envelope,
    createdAt: now.toISOString(),
    ...(type === "METAL" ? { id: newMetalId() } : listedMark(ticker)),
  };
  return { ok: true, position };
}
