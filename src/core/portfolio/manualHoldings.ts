import type { Envelope } from "../accounts/records";
import { dayKey } from "../format/calendar";
import { newId } from "../format/newId";
import { parseAmount } from "../format/parseAmount";
import { type Refusal, refuse } from "../format/refusal";
import { UNCATEGORIZED_SECTOR_ID } from "../reference/sectors";
import { manualTicker } from "../reference/tickerKinds";
import type { Position } from "./records";

/** What the user typed about a holding that no market quotes. */
export interface ManualHoldingForm {
  nom: string;
  isin?: string | undefined;
  quantite: string;
  /** Value of one unit. */
  coursManuel: string;
  /** Cost of one unit. */
  prixRevient: string;
  /** "YYYY-MM-DD" */
  dateValeur: string;
  devise: string;
  compte: Envelope;
  compteId: string;
}

export interface ManualValuation {
  coursManuel: number;
  coursManuelDate: string;
}

/** "10 250,5" is 10250.5; NaN for what isn't an amount as a whole. */
export function parseDecimalText(text: string): number {
  return parseAmount(text) ?? Number.NaN;
}

const refuseHolding = (reason: string) => refuse(`manualSupport.validation.${reason}`);

function isAmount(value: number): boolean {
  return Number.isFinite(value) && value >= 0;
}

/** Midnight UTC of the day, or nothing when the calendar has no such day. */
function startOfDay(day: string): string | undefined {
  const instant = new Date(`${day}T00:00:00.000Z`);
  if (Number.isNaN(instant.getTime())) return undefined;
  // The platform reads 31 February as 3 March.
  const text = instant.toISOString();
  return text.startsWith(`${day}T`) ? text : undefined;
}

/** The instant of a value. What is true on a day nobody knows before it has come. */
function instantOfValue(day: string, now: Date): { ok: true; instant: string } | Refusal {
  const instant = startOfDay(day);
  if (!instant) return refuseHolding("dateRequired");
  return day > dayKey(now) ? refuseHolding("dateFuture") : { ok: true, instant };
}

export function parseManualValuation(
  valueText: string,
  day: string,
  now: Date = new Date(),
): { ok: true; updates: ManualValuation } | Refusal {
  const coursManuel = parseDecimalText(valueText);
  if (!isAmount(coursManuel)) return refuseHolding("valueInvalid");
  const read = instantOfValue(day, now);
  return read.ok ? { ok: true, updates: { coursManuel, coursManuelDate: read.instant } } : read;
}

export function buildManualPosition(
  form: ManualHoldingForm,
  makeId: () => string = () => newId("support"),
  now: Date = new Date(),
): { ok: true; position: Position } | Refusal {
  const nom = form.nom.trim();
  const quantite = parseDecimalText(form.quantite);
  const coursManuel = parseDecimalText(form.coursManuel);
  const prixRevient = parseDecimalText(form.prixRevient);
  const read = instantOfValue(form.dateValeur, now);
  if (!nom) return refuseHolding("nameRequired");
  if (!isAmount(quantite) || quantite === 0) return refuseHolding("qtyInvalid");
  if (!isAmount(coursManuel)) return refuseHolding("currentValueInvalid");
  if (!isAmount(prixRevient)) return refuseHolding("costBasisInvalid");
  if (!read.ok) return read;

  const isin = form.isin?.trim().toUpperCase();
  const position: Position = {
    ticker: isin || manualTicker(makeId()),
    nom,
    quantite,
    prixRevient,
    stopLoss: null,
    devise: form.devise,
    type: "ACTION",
    secteur: UNCATEGORIZED_SECTOR_ID,
    compte: form.compte,
    compteId: form.compteId,
    createdAt: now.toISOString(),
    valorisationManuelle: true,
    coursManuel,
    coursManuelDate: read.instant,
    asOf: form.dateValeur,
  };
  return { ok: true, position: isin ? { ...position, isin } : position };
}
