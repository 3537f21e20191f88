/*
 * Decides whether an account may be changed as asked and builds the changed account, without
 * storing anything. editedAccount looks up the account, lets ownerRefusal and typeRefusal object
 * in that order, then applies the conversion and the plain fields. A refusal also names the choice
 * it is about, so that it can be shown beside it. The helpers on uniqueness and names serve the
 * opening of new accounts as well.
 */
import { i18n } from "../../../i18n/i18n";
import type { Account, AccountType } from "../../accounts/records";
import {
  accountOwnerId,
  accountTypeLabel,
  activeAccountsOfType,
  findAccount,
  isPeaTypeAccount,
  positionsOfAccount,
  titulaireDisplayName,
} from "../../accounts/rules";
import type { Refusal } from "../../format/refusal";
import { summarizePeaEligibility } from "../../journal/peaSummary";
import type { Transaction } from "../../journal/records";
import { peaEligibility } from "../../reference/peaEligibility";
import type { PortfolioState } from "../state";
import { withField } from "./changedAccounts";
import { refuse } from "./refusals";

/** What the user changes of an account; a field that is left out stays. */
export interface AccountChanges {
  /** Empty: the name of the type. */
  label?: string;
  /**
   * Changing to a type that is unique per holder is the one edit that can be refused for what the
   * account contains.
   */
  type?: AccountType;
  ownerId?: string;
  /** Empty: none. */
  broker?: string;
  /** In percent; nothing usable removes it. */
  taxRatePct?: number | null | undefined;
  /** "YYYY-MM-DD" or an instant. */
  openedAt?: string;
}

/** What stands in the way, and which of the choices it is about. */
export type AccountRefusal = Refusal & { about: "account" | "owner" | "type" };

/** When the envelope was opened, or nothing for a text that is no date. */
export function openingInstant(date: string): string | undefined {
  if (!date.trim()) return undefined;
  // A bare day is read as midnight UTC: "2020-01-01" becomes "2020-01-01T00:00:00.000Z". The test
  // for NaN must precede toISOString, which raises on an invalid date.
  const openedAt = new Date(date.trim());
  if (!Number.isNaN(openedAt.getTime())) return openedAt.toISOString();
  console.warn(`[setAccountCreatedAt] date invalide "${date}" — pas de mise à jour`);
  return undefined;
}

/** The account after all changes together, or the first thing that forbids them. */
export function editedAccount(
  state: PortfolioState,
  journal: readonly Transaction[],
  id: string,
  changes: AccountChanges,
): { ok: true; account: Account } | AccountRefusal {
  const account = findAccount(state.accounts, id);
  if (!account) return { ...refuse("accountNotFound"), about: "account" };
  const owner = accountOwnerId(account, state.titulaires);
  // The default is the resolved owner, not the stored ownerId, so leaving the owner out never
  // counts as a move.
  const { type = account.type, ownerId = owner } = changes;
  // Keeps the same object when the holder stays; the identity test below relies on it.
  const moved: Account = ownerId === owner ? account : { ...account, ownerId };
  // The type is judged on the moved account, so a conversion together with a new holder is checked
  // against the accounts of that new holder.
  const refusal =
    (moved !== account && ownerRefusal(state, moved, type)) ||
    (type !== account.type && typeRefusal(state, journal, moved, type));
  if (refusal) return refusal;
  return { ok: true, account: withFields(converted(moved, type), changes) };
}

function ownerRefusal(
  state: PortfolioState,
  moved: Account,
  type: AccountType,
): AccountRefusal | undefined {
  const { id, ownerId = "", archivedAt } = moved;
  const owner = state.titulaires.find((titulaire) => titulaire.id === ownerId);
  if (!owner) return { ...refuse("targetOwnerNotFound"), about: "owner" };
  // With another type as well, it is the conversion that meets the holder's other account.
  const isKept = type === moved.type && !archivedAt;
  // An archived account may go to a holder who has an active one of the same type; an active one
  // may not. The account's own id is left out of the search.
  if (!isKept || !isUniquePerHolder(type) || !hasActive(state, type, ownerId, id)) return undefined;
  const values = { nom: titulaireDisplayName(owner), label: accountTypeLabel(type) };
  return { ...refuse("ownerHasActiveReassign", values), about: "owner" };
}

function typeRefusal(
  state: PortfolioState,
  journal: readonly Transaction[],
  account: Account,
  type: AccountType,
): AccountRefusal | undefined {
  // Other types have neither a limit per holder nor barred shares, so the journal isn't looked at.
  if (!isUniquePerHolder(type)) return undefined;
  const label = accountTypeLabel(type);
  const ownerId = accountOwnerId(account, state.titulaires);
  if (hasActive(state, type, ownerId, account.id)) {
    const nom = ownerNameOf(state, ownerId);
    return { ...refuse("ownerHasActiveConvert", { nom, label }), about: "type" };
  }
  const barred = tickersBarredFromPea(state, journal, account.id);
  if (barred.length === 0) return undefined;
  const values = { label, count: barred.length, tickers: listTickers(barred) };
  return { ...refuse("peaConversionIneligible", values), about: "type" };
}

function converted(account: Account, type: AccountType): Account {
  if (type === account.type) return account;
  // Only "cto" keeps the currency it had; every other type goes to EUR.
  return { ...account, type, currency: type === "cto" ? account.currency : "EUR" };
}

/**
 * Gets the account after its conversion, so a blank label takes the name of the new type.
 */
function withFields(account: Account, changes: AccountChanges): Account {
  const { label, broker, taxRatePct, openedAt = "" } = changes;
  let edited = account;
  if (label !== undefined) {
    edited = { ...edited, label: label.trim() || accountTypeLabel(account.type) };
  }
  if (broker !== undefined) edited = withField(edited, "broker", broker.trim() || undefined);
  // Asks for the key, not the value: a missing taxRatePct keeps the rate, while one that is
  // undefined or null removes it. 0 is a valid rate; -1 and NaN remove it too.
  if ("taxRatePct" in changes) {
    const isRate = typeof taxRatePct === "number" && Number.isFinite(taxRatePct) && taxRatePct >= 0;
    edited = withField(edited, "tauxImpositionMoyenPct", isRate ? taxRatePct : undefined);
  }
  const createdAt = openingInstant(openedAt);
  // A blank or unreadable date keeps the old one and doesn't refuse the other changes.
  return createdAt ? { ...edited, createdAt } : edited;
}

/** One account of these types per person is the law. */
export function isUniquePerHolder(type: AccountType): boolean {
  return isPeaTypeAccount({ type });
}

/**
 * Without exceptId every active account of the type counts, which suits an account that isn't
 * stored yet.
 */
export function hasActive(
  { accounts, titulaires }: PortfolioState,
  type: AccountType,
  ownerId: string,
  exceptId?: string,
): boolean {
  return activeAccountsOfType(accounts, titulaires, type, ownerId).some(
    (account) => account.id !== exceptId,
  );
}

export function ownerNameOf({ titulaires }: PortfolioState, ownerId: string): string {
  const owner = titulaires.find((titulaire) => titulaire.id === ownerId);
  // Keeps the message readable when the id matches no holder.
  return owner ? titulaireDisplayName(owner) : i18n.t("accountErrors.thisOwner");
}

function tickersBarredFromPea(
  { positions }: PortfolioState,
  journal: readonly Transaction[],
  accountId: string,
): string[] {
  // Only a plain false bars a share; one whose eligibility isn't settled doesn't stop the
  // conversion.
  const heldByHand = positionsOfAccount(positions, accountId)
    .filter((position) => position.quantite > 0 && peaEligibility(position) === false)
    .map((position) => position.ticker);
  const entries = journal.filter((entry) => entry.accountId === accountId);
  // A ticker both held by hand and told by the journal is counted once. Sorting makes the message
  // independent of the order of the sources.
  return [
    ...new Set([...heldByHand, ...summarizePeaEligibility(entries).ineligibleTickers]),
  ].sort();
}

const LISTED_TICKERS = 5;

/**
 * With 7 tickers the text names 5 and adds a remark for the other 2; with 5 or fewer there is no
 * remark.
 */
function listTickers(tickers: string[]): string {
  const listed = tickers.slice(0, LISTED_TICKERS).join(", ");
  const count = tickers.length - LISTED_TICKERS;
  return count > 0 ? listed + i18n.t("accountErrors.peaMoreTickers", { count }) : listed;
}
