import { i18n } from "../../i18n/i18n";
import { dayOf, isTypedDay } from "../format/calendar";
import { roundCents } from "../format/numbers";
import {
  type Account,
  type AccountType,
  type CashByEnvelope,
  CTO_DEFAULT_ACCOUNT_ID,
  DEFAULT_TITULAIRE_ID,
  type Envelope,
  PEA_DEFAULT_ACCOUNT_ID,
  type Titulaire,
} from "./records";

interface AccountTypeTraits {
  label: string;
  emoji: string;
  envelope: Envelope;
}

const TYPE_TRAITS: Record<AccountType, AccountTypeTraits> = {
  pea: { label: "PEA", emoji: "📊", envelope: "PEA" },
  "pea-pme": { label: "PEA-PME", emoji: "🌱", envelope: "PEA" },
  av: { label: "Assurance-Vie", emoji: "🛡️", envelope: "PEA" },
  per: { label: "PER", emoji: "🏦", envelope: "PEA" },
  cto: { label: "Compte-Titres", emoji: "💼", envelope: "CTO" },
  pee: { label: "PEE", emoji: "🏢", envelope: "PEA" },
  metaux: { label: "Métaux précieux", emoji: "🪙", envelope: "CTO" },
  crypto: { label: "Crypto", emoji: "₿", envelope: "CTO" },
};

export const ACCOUNT_TYPE_I18N_KEYS: Record<AccountType, string> = {
  pea: "accountType.pea",
  "pea-pme": "accountType.peaPme",
  av: "accountType.av",
  per: "accountType.per",
  cto: "accountType.cto",
  pee: "accountType.pee",
  metaux: "accountType.metaux",
  crypto: "accountType.crypto",
};

const DEFAULT_TITULAIRE_NAME = "Moi";

/** A restored document may name a type that this version doesn't know. */
function traitsOf(type: string): AccountTypeTraits | undefined {
  return Object.hasOwn(TYPE_TRAITS, type) ? TYPE_TRAITS[type as AccountType] : undefined;
}

export function accountTypeLabel(type: string): string {
  return traitsOf(type)?.label ?? type;
}

export function accountTypeEmoji(type: string): string {
  return traitsOf(type)?.emoji ?? type;
}

export function isPeaTypeAccount(account: Pick<Account, "type"> | undefined): boolean {
  return account?.type === "pea" || account?.type === "pea-pme";
}

export function envelopeOfAccountType(type: string): Envelope {
  return traitsOf(type)?.envelope ?? "CTO";
}

export function defaultAccountIdForEnvelope(envelope: string | undefined): string {
  return envelope === "PEA" ? PEA_DEFAULT_ACCOUNT_ID : CTO_DEFAULT_ACCOUNT_ID;
}

/** Its money lies in funds: where none has a quote, their statements tell what they are worth. */
export const isContract = (account: Pick<Account, "type"> | undefined): boolean =>
  account !== undefined && ["av", "per", "pee"].includes(account.type);

/** The envelope whose cash and contributions a default account mirrors. */
export function envelopeOfDefaultAccount(accountId: string): Envelope | undefined {
  if (accountId === PEA_DEFAULT_ACCOUNT_ID) return "PEA";
  if (accountId === CTO_DEFAULT_ACCOUNT_ID) return "CTO";
  return undefined;
}

export function accountDisplayLabel(account: Pick<Account, "id" | "label">): string {
  const hasBuiltInLabel =
    account.id === CTO_DEFAULT_ACCOUNT_ID && account.label === TYPE_TRAITS.cto.label;
  return hasBuiltInLabel ? i18n.t(ACCOUNT_TYPE_I18N_KEYS.cto) : account.label;
}

/** What an import writes into the account may also tell the kind of file: that is nothing to read. */
export const plainBrokerName = (broker = "") => broker.replace(/ \(snapshot [^()]*\)$/, "");

/**
 * "YYYY-MM-DD": when the account was opened, from which its tax periods count. Nothing until somebody has
 * told it: the moment at which the account was made here says nothing of that day.
 */
export function openingDayOf({ createdAt }: Pick<Account, "createdAt">): string | undefined {
  return isTypedDay(createdAt) ? dayOf(createdAt) : undefined;
}

/** None is known as well as some, once the user has typed it. */
export function hasKnownCash(account: Pick<Account, "liquidites" | "liquiditesAsOf">): boolean {
  return roundCents(account.liquidites) !== 0 || account.liquiditesAsOf !== undefined;
}

/** Contributions that cancel out are known as well as others; nobody has typed those of a new account. */
export function hasKnownContributions({
  apportsNets,
  apportsNetsAsOf,
  hasUnknownCosts = false,
}: Pick<Account, "apportsNets" | "apportsNetsAsOf" | "hasUnknownCosts">): boolean {
  return !hasUnknownCosts && (roundCents(apportsNets) !== 0 || apportsNetsAsOf !== undefined);
}

/** What it has gained since its first day, sold lines included; null where nobody knows what was paid in. */
export const gainOfAccount = (account: Account, valueEur: number): number | null =>
  hasKnownContributions(account) ? valueEur - account.apportsNets : null;

export function findAccount(
  accounts: readonly Account[],
  id: string | null | undefined,
): Account | undefined {
  return accounts.find((account) => account.id === id);
}

/** Raises when it isn't there any more: another window may have deleted it. */
export function requireAccount(accounts: readonly Account[], id: string): Account {
  const account = findAccount(accounts, id);
  if (account) return account;
  throw new Error(i18n.t("accountErrors.accountNotFound"));
}

function makeDefaultTitulaire(createdAt: string): Titulaire {
  return { id: DEFAULT_TITULAIRE_ID, nom: DEFAULT_TITULAIRE_NAME, createdAt };
}

export function defaultTitulaires(): Titulaire[] {
  return [makeDefaultTitulaire(new Date().toISOString())];
}

/** The default holder's name follows the language until the user gives him another. */
export function titulaireDisplayName({ id, nom }: Pick<Titulaire, "id" | "nom">): string {
  const hasBuiltInName = id === DEFAULT_TITULAIRE_ID && nom === DEFAULT_TITULAIRE_NAME;
  return hasBuiltInName ? i18n.t("dialogs.createAccount.defaultOwnerName") : nom;
}

/** Both by the name that is stored and by the one that is shown: they may differ in another language. */
export function isHolderNameTaken(
  name: string,
  titulaires: readonly Titulaire[],
  renamedId?: string,
): boolean {
  const wanted = name.trim().toLowerCase();
  return titulaires.some(
    (titulaire) =>
      titulaire.id !== renamedId &&
      [titulaire.nom, titulaireDisplayName(titulaire)].some(
        (taken) => taken.trim().toLowerCase() === wanted,
      ),
  );
}

function resolveOwnerId(ownerId: string | undefined, titulaires: readonly Titulaire[]): string {
  const isKnown = titulaires.some((titulaire) => titulaire.id === ownerId);
  return ownerId && isKnown ? ownerId : DEFAULT_TITULAIRE_ID;
}

export function accountOwnerId(
  account: Pick<Account, "ownerId">,
  titulaires: readonly Titulaire[],
): string {
  return resolveOwnerId(account.ownerId, titulaires);
}

/** The owner of an asset or a loan outside the portfolio. */
export function itemOwnerId(
  item: { ownerId?: string | undefined },
  titulaires: readonly Titulaire[],
): string {
  return resolveOwnerId(item.ownerId, titulaires);
}

export function accountsOfOwner(
  accounts: readonly Account[],
  titulaires: readonly Titulaire[],
  ownerId: string,
): Account[] {
  return accounts.filter((account) => accountOwnerId(account, titulaires) === ownerId);
}

export function activeAccountsOfType(
  accounts: readonly Account[],
  titulaires: readonly Titulaire[],
  type: AccountType,
  ownerId: string,
): Account[] {
  return accountsOfOwner(accounts, titulaires, ownerId).filter(
    (account) => account.type === type && !account.archivedAt,
  );
}

/** Where a line lies: one older than the accounts knows its envelope only. */
interface Place {
  compteId?: string | undefined;
  compte?: string | undefined;
}

export function positionAccountId(position: Place): string {
  return position.compteId || defaultAccountIdForEnvelope(position.compte);
}

export function positionsOfAccount<Line extends Place>(
  positions: readonly Line[],
  accountId: string,
): Line[] {
  return positions.filter((position) => positionAccountId(position) === accountId);
}

/**
 * The accounts of a loaded document. The cash maps win over the two default accounts;
 * documents older than the accounts get those that they need.
 */
export function buildDefaultAccounts(
  cash: Readonly<CashByEnvelope>,
  contributions: Readonly<CashByEnvelope>,
  stored?: readonly Account[] | null,
  isPeaInUse = false,
  isCtoInUse = false,
): Account[] {
  if (stored && stored.length > 0) {
    return stored.map((account) => {
      const envelope = envelopeOfDefaultAccount(account.id);
      if (!envelope) return account;
      return {
        ...account,
        liquidites: cash[envelope],
        apportsNets: contributions[envelope],
      };
    });
  }

  const createdAt = new Date().toISOString();
  const build = (type: "pea" | "cto"): Account => {
    const { label, envelope } = TYPE_TRAITS[type];
    return {
      id: defaultAccountIdForEnvelope(envelope),
      type,
      label,
      currency: "EUR",
      liquidites: cash[envelope],
      apportsNets: contributions[envelope],
      createdAt,
    };
  };
  const accounts: Account[] = [];
  if (isPeaInUse || cash.PEA > 0 || contributions.PEA > 0) accounts.push(build("pea"));
  if (isCtoInUse || cash.CTO > 0 || contributions.CTO > 0) accounts.push(build("cto"));
  return accounts;
}

/** Returns the very list that it was given when the default holder is in it. */
export function ensureDefaultTitulaire(
  stored: Titulaire[] | null | undefined,
  createdAt: string,
): Titulaire[] {
  if (!stored || stored.length === 0) return [makeDefaultTitulaire(createdAt)];
  if (stored.some((titulaire) => titulaire.id === DEFAULT_TITULAIRE_ID)) return stored;
  return [makeDefaultTitulaire(createdAt), ...stored];
}

/** Returns the very list that it was given when every account has an owner. */
export function assignDefaultOwner(
  accounts: Account[],
  ownerId: string = DEFAULT_TITULAIRE_ID,
): Account[] {
  if (accounts.every((account) => account.ownerId)) return accounts;
  return accounts.map((account) => (account.ownerId ? account : { ...account, ownerId }));
}
