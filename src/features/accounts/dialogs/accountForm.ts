import type { Account, AccountType, Titulaire } from "../../../core/accounts/records";
import { activeAccountsOfType, isPeaTypeAccount } from "../../../core/accounts/rules";
import { parseAmount } from "../../../core/format/parseAmount";
import type { WealthCategory } from "../../../core/wealth/records";

type NetWorthKind = WealthCategory | "liability";

/** What is typed to open an account. Either `type` or `kind` is chosen, never both. */
export interface AccountForm {
  /** An investment account. */
  type: AccountType | undefined;
  /** Something outside the portfolio. */
  kind: NetWorthKind | undefined;
  label: string;
  broker: string;
  currency: string;
  balanceText: string;
  /** "YYYY-MM-DD", for what is taxed by its age. */
  openedOn: string;
}

export const EMPTY_ACCOUNT_FORM: AccountForm = {
  type: undefined,
  kind: undefined,
  label: "",
  broker: "",
  currency: "EUR",
  balanceText: "",
  openedOn: "",
};

/** Null when the text isn't an amount. Only a checking account can be overdrawn. */
export function readBalance({ kind, balanceText }: AccountForm): number | null {
  if (!kind || kind === "liability" || !balanceText.trim()) return 0;
  const balance = parseAmount(balanceText);
  return balance === null || kind === "checking" ? balance : Math.max(0, balance);
}

interface TypeTexts {
  emoji: string;
  textKey: string;
}

export const TYPE_TEXTS: Record<AccountType, TypeTexts> = {
  pea: { emoji: "📊", textKey: "pea" },
  "pea-pme": { emoji: "🌱", textKey: "peaPme" },
  cto: { emoji: "💼", textKey: "cto" },
  av: { emoji: "🛡️", textKey: "av" },
  per: { emoji: "🏦", textKey: "per" },
  pee: { emoji: "🏢", textKey: "pee" },
  metaux: { emoji: "🪙", textKey: "metaux" },
  crypto: { emoji: "₿", textKey: "crypto" },
};

/** The text by which an account goes that the user doesn't name. */
export function defaultLabelKey({ type, kind }: Pick<AccountForm, "type" | "kind">): string {
  return type
    ? `dialogs.createAccount.types.${TYPE_TEXTS[type].textKey}.label`
    : `patrimoine.category.${kind}`;
}

const FRENCH_ORDER: AccountType[] = [
  "pea",
  "pea-pme",
  "cto",
  "av",
  "per",
  "pee",
  "metaux",
  "crypto",
];
/** Who reads English seldom comes for the French tax envelopes. */
const ENGLISH_ORDER: AccountType[] = [
  "cto",
  "av",
  "metaux",
  "crypto",
  "pea",
  "pea-pme",
  "per",
  "pee",
];

export interface InvestmentAccountChoice extends TypeTexts {
  type: AccountType;
  disabled: boolean;
}

export function investmentAccountChoices(
  accounts: readonly Account[],
  titulaires: readonly Titulaire[],
  ownerId: string,
  language: string,
): InvestmentAccountChoice[] {
  const isTaken = (type: AccountType) =>
    isPeaTypeAccount({ type }) &&
    activeAccountsOfType(accounts, titulaires, type, ownerId).length > 0;
  return (language.startsWith("en") ? ENGLISH_ORDER : FRENCH_ORDER).map((type) => ({
    type,
    ...TYPE_TEXTS[type],
    disabled: isTaken(type),
  }));
}

export const NET_WORTH_KINDS: readonly { kind: NetWorthKind; textKey: string }[] = [
  { kind: "checking", textKey: "checking" },
  { kind: "savings", textKey: "savings" },
  { kind: "real_estate", textKey: "realEstate" },
  { kind: "other", textKey: "other" },
  { kind: "liability", textKey: "liability" },
];

const EUR_ONLY_REASONS: Partial<Record<AccountType, string>> = {
  pea: "pea",
  "pea-pme": "peaPme",
  av: "other",
  per: "other",
  pee: "other",
};

/** Why an account of this type is kept in EUR; nothing when the currency is free. */
export function eurOnlyReason(type: AccountType): string | undefined {
  return EUR_ONLY_REASONS[type];
}

export function hasBroker(type: AccountType): boolean {
  return type !== "metaux" && type !== "crypto";
}
