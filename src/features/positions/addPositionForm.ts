/*
 * Holds the form that adds a position, mostly as typed text, and turns it into a Position. Several
 * functions answer with partial forms that withChanges can merge, and that merge withdraws a
 * confirmed eligibility when the purchase becomes another one. For a search result,
 * instrumentOfResult answers for metals and crypto assets, and instrumentOfInfo builds the rest
 * once the details are there. At the end buildAddedPosition parses the texts, checks them in order
 * and gives either the line or a refusal.
 */
import type { Envelope } from "../../core/accounts/records";
import { amountToText, parseAmount } from "../../core/format/parseAmount";
import { type Refusal, refuse } from "../../core/format/refusal";
import type { SearchResult, TickerInfo } from "../../core/market/records";
import { newMetalId } from "../../core/portfolio/documents/migrations";
import type { InstrumentType, Position } from "../../core/portfolio/records";
import { CRYPTO_SECTOR_ID } from "../../core/reference/cryptos";
import { tickerCurrencyFromSuffix } from "../../core/reference/exchanges";
import { TX_EXCHANGES } from "../../core/reference/exchangeTable";
import {
  getMetalPreset,
  isOwnLabel,
  metalPresetGrams,
  piecesLabel,
} from "../../core/reference/metalPresets";
import { isMetalTicker, METAL_SECTOR_ID } from "../../core/reference/metals";
import { type PeaEligibility, peaEligibility } from "../../core/reference/peaEligibility";
import { UNCATEGORIZED_SECTOR_ID } from "../../core/reference/sectors";
import { listedMark } from "../../core/reference/securities";
import { i18n } from "../../i18n/i18n";

/** Those of the journal: a line and its purchase name one exchange alike. */
export const ADD_POSITION_EXCHANGES: readonly string[] = TX_EXCHANGES;

/**
 * What an empty form can start with. The form itself allows more, since a search result can turn
 * it into "CRYPTO".
 */
export type AddedType = Extract<InstrumentType, "ACTION" | "ETF" | "METAL">;

/**
 * A key that is absent means unknown, which is not the same as false.
 */
type InstrumentFlags = Pick<Position, "isWarrant" | "isReit" | "isAdr" | "isPreferred">;

export interface AddPositionForm {
  /**
   * In "search" a line is refused until isResolved is true; "manual" does not ask for it.
   */
  mode: "search" | "manual";
  /** A search result was chosen and its details are known. */
  isResolved: boolean;
  type: InstrumentType;
  ticker: string;
  nom: string;
  /**
   * In a PEA the finished line gets "EUR" instead, but peaStatusOf still judges this value.
   */
  devise: string;
  bourse: string;
  secteur: string;
  isin?: string | undefined;
  isListed?: boolean | undefined;
  flags: InstrumentFlags;
  /**
   * Text as typed, in grams for a metal. What cannot be read counts as 0 and is refused at the
   * end.
   */
  quantite: string;
  /**
   * Per unit, and per gram for a metal.
   */
  prixRevient: string;
  /**
   * Reaches the finished line only for a metal.
   */
  libelle: string;
  /** Counted in coins or bars rather than in grams. */
  metalUnit?: MetalUnitForm | undefined;
  isPeaConfirmed: boolean;
}

export interface MetalUnitForm {
  presetId: string;
  /**
   * Kept as text so that a half-typed number survives the next drawing.
   */
  count: string;
  costPerPiece: string;
}

interface AddTarget {
  compte: Envelope;
  compteId: string;
}

const FUND_SECTOR_ID = "etf_diversifie";

const defaultSector = (type: InstrumentType) =>
  type === "ETF" ? FUND_SECTOR_ID : UNCATEGORIZED_SECTOR_ID;

const defaultCurrency = (compte: Envelope) => (compte === "PEA" ? "EUR" : "USD");

export function emptyAddPositionForm(compte: Envelope, type: AddedType): AddPositionForm {
  return {
    mode: "search",
    isResolved: false,
    type,
    ticker: "",
    nom: "",
    devise: defaultCurrency(compte),
    bourse: "",
    secteur: defaultSector(type),
    flags: {},
    quantite: "",
    prixRevient: "",
    libelle: "",
    isPeaConfirmed: false,
  };
}

/** A confirmed eligibility holds for one purchase: these make it another one. */
const PURCHASE_FIELDS = ["ticker", "type", "devise", "bourse", "quantite"] as const;

export function withChanges(
  form: AddPositionForm,
  changes: Partial<AddPositionForm>,
): AddPositionForm {
  // Looks at which keys are present, not at their values: { quantite: "5" } withdraws the
  // confirmation even if it was "5" before, while { nom } leaves it. The changes are spread last,
  // so that { isPeaConfirmed: true } takes effect.
  const isOtherPurchase = PURCHASE_FIELDS.some((field) => field in changes);
  return { ...form, ...(isOtherPurchase && { isPeaConfirmed: false }), ...changes };
}

/** A share in the sector of funds would count as a fund. */
export function typeChange(
  { secteur }: AddPositionForm,
  type: InstrumentType,
): Partial<AddPositionForm> {
  // Only the two defaults are replaced. A sector that the user chose outlives the change of type.
  const isDefault = secteur === FUND_SECTOR_ID || secteur === UNCATEGORIZED_SECTOR_ID;
  return isDefault ? { type, secteur: defaultSector(type) } : { type };
}

/** A typed ticker names its exchange, and so its currency; a bare one leaves the user's choice. */
export function tickerChange(typed: string, compte: Envelope): Partial<AddPositionForm> {
  const ticker = typed.toUpperCase();
  // Without a dot, or outside a CTO, no currency is set and the merge leaves the one in the form.
  const isTelling = compte === "CTO" && ticker.includes(".");
  const devise = isTelling ? tickerCurrencyFromSuffix(ticker) : undefined;
  // ISIN and flags were those of the security that the search had found.
  return { ticker, isin: undefined, isListed: undefined, flags: {}, ...(devise && { devise }) };
}

/** Forgets the instrument; type and currency stay for the next one. */
export function withoutInstrument(form: AddPositionForm): AddPositionForm {
  // The typed quantity, cost and label stay too. The unit goes, because its preset belongs to the
  // metal that is being forgotten.
  return {
    ...form,
    mode: "search",
    isResolved: false,
    ticker: "",
    nom: "",
    bourse: "",
    isin: undefined,
    isListed: undefined,
    flags: {},
    metalUnit: undefined,
    secteur: defaultSector(form.type),
    isPeaConfirmed: false,
  };
}

/** Metals and crypto assets need no details; nothing for what must be looked up. */
export function instrumentOfResult(
  { ticker, nom, type }: SearchResult,
  displayCurrency: string,
): Partial<AddPositionForm> | undefined {
  // The undefined values are written out on purpose: merged by spread they erase the ISIN of the
  // previous instrument, which a missing key would leave in place.
  const unknown = { bourse: "", isin: undefined, isListed: undefined, flags: {} };
  const plain = { ticker, nom, ...unknown, isResolved: true };
  // Told by the ticker and tested first, whatever type the result carries.
  if (isMetalTicker(ticker)) {
    return { ...plain, type: "METAL", devise: displayCurrency, secteur: METAL_SECTOR_ID };
  }
  if (type === "CRYPTO") {
    return { ...plain, type: "CRYPTO", devise: "USD", secteur: CRYPTO_SECTOR_ID };
  }
  // The caller then needs the details, and instrumentOfInfo.
  return undefined;
}

export function instrumentOfInfo(
  result: SearchResult,
  info: TickerInfo,
  compte: Envelope,
  knownSectors: ReadonlySet<string>,
): Partial<AddPositionForm> {
  const { devise, bourse, isWarrant, isReit, isAdr, isPreferred } = info;
  // The details win over the search result, but an id that is not among the known sectors is
  // passed over, and the next one gets its turn.
  const sector = [info.secteur, result.sector].find((id) => id && knownSectors.has(id));
  const flags = Object.entries({ isWarrant, isReit, isAdr, isPreferred });
  // The currency comes from the details, else from the ticker's suffix, else from the account. An
  // exchange that is not in the list becomes empty, and a type other than "ETF" becomes "ACTION".
  return {
    ticker: result.ticker,
    nom: info.nom || result.nom,
    type: info.type === "ETF" ? "ETF" : "ACTION",
    devise: devise || tickerCurrencyFromSuffix(result.ticker) || defaultCurrency(compte),
    bourse: bourse && ADD_POSITION_EXCHANGES.includes(bourse) ? bourse : "",
    secteur: sector ?? UNCATEGORIZED_SECTOR_ID,
    isin: result.isin,
    isListed: listedMark(result.ticker).isListed,
    flags: Object.fromEntries(flags.filter(([, flag]) => flag !== undefined)),
    isResolved: true,
  };
}

/** True where the account asks nothing. */
export function peaStatusOf(form: AddPositionForm, compte: Envelope): PeaEligibility {
  // A search without a chosen result counts as true as well, since there is no instrument to judge
  // yet.
  if (compte !== "PEA" || (form.mode === "search" && !form.isResolved)) return true;
  return peaEligibility(form);
}

/**
 * Grams, cost per gram and label of what is counted in pieces. Where count or price
 * is missing they are emptied: the form shows no other place to correct them.
 */
export function withMetalUnit(form: AddPositionForm, metalUnit: MetalUnitForm): AddPositionForm {
  const preset = getMetalPreset(metalUnit.presetId);
  // With an unknown preset nothing can be converted, so the derived fields stay as they were.
  if (!preset) return { ...form, metalUnit };
  const count = parseAmount(metalUnit.count) ?? 0;
  const costPerPiece = parseAmount(metalUnit.costPerPiece) ?? 0;
  const grams = metalPresetGrams(preset.id, count);
  // Rounded to four decimals: 1000 for a piece of 30 fine grams gives 33.3333 per gram. A cost
  // that rounds to 0 leaves the field empty.
  const costPerGram = Math.round((costPerPiece / preset.fineGrams) * 1e4) / 1e4;
  const label = count > 0 ? piecesLabel(preset.id, count) : "";
  // A label that the user wrote is kept, while a generated one follows the new count. As quantite
  // is among the changes, a confirmed eligibility is withdrawn.
  return withChanges(form, {
    metalUnit,
    quantite: grams > 0 ? amountToText(grams) : "",
    prixRevient: costPerGram > 0 ? amountToText(costPerGram) : "",
    libelle: isOwnLabel(form.libelle) ? form.libelle : label,
  });
}

/** The line to add, or the text of the first thing that is missing. */
export function buildAddedPosition(
  form: AddPositionForm,
  { compte, compteId }: AddTarget,
): { ok: true; position: Position } | Refusal {
  const refuseLine = (reason: string, values = {}) => refuse(`addPosition.${reason}`, values);
  const { mode, isResolved, type, devise, bourse, secteur, flags, metalUnit } = form;
  const { isin, isListed } = form;
  const ticker = form.ticker.trim().toUpperCase();
  const nom = form.nom.trim();
  const quantite = parseAmount(form.quantite) ?? 0;
  const prixRevient = parseAmount(form.prixRevient) ?? 0;
  // The order of these checks decides which message comes first when several things are missing.
  if (!ticker) return refuseLine(mode === "search" ? "errSearchFirst" : "errTickerRequired");
  if (mode === "search" && !isResolved) return refuseLine("errSelectResult");
  if (!nom) return refuseLine("errNameRequired");
  if (quantite <= 0) return refuseLine("errQty");
  if (prixRevient <= 0) return refuseLine("errPr");
  const status = peaStatusOf(form, compte);
  // The confirmation overrides both a plain no and an unsure answer; without it, the two differ
  // only in their message.
  if (status !== true && !form.isPeaConfirmed) {
    const values = { bourse: bourse || i18n.t("addPosition.bourseUnknown"), devise };
    return refuseLine(status === false ? "errPeaNotEligible" : "errPeaUnsure", values);
  }
  const isMetal = type === "METAL";
  const libelle = form.libelle.trim();
  const count = parseAmount(metalUnit?.count ?? "") ?? 0;
  // Optional keys are spread in only when they hold something, so the line carries no empty
  // exchange or label. The quantity stays in grams even with a metalUnit, which only remembers the
  // pieces. The id given to a metal is what removal goes by later.
  const position: Position = {
    ticker,
    nom,
    quantite,
    prixRevient,
    stopLoss: null,
    devise: compte === "PEA" ? "EUR" : devise,
    type,
    ...(bourse && { bourse }),
    secteur,
    compte,
    compteId,
    createdAt: new Date().toISOString(),
    ...(isMetal && { id: newMetalId() }),
    ...(isMetal && libelle && { libelle }),
    ...(isMetal &&
      metalUnit &&
      count > 0 && { metalUnit: { presetId: metalUnit.presetId, count } }),
    ...(isin && { isin }),
    ...(isListed && { isListed }),
    ...flags,
  };
  return { ok: true, position };
}
