import type { Account } from "../../../core/accounts/records";
import { isPeaTypeAccount } from "../../../core/accounts/rules";
import type { PeaEligibilitySummary } from "../../../core/journal/peaSummary";
import type { SourceAccount } from "../reader/sourceAccounts";

/** Whether the account is of the kind that the file names. */
export function isOfEnvelope(
  { type }: Pick<Account, "type">,
  envelope: SourceAccount["enveloppeDevinee"],
): boolean {
  return envelope === "pea" ? isPeaTypeAccount({ type }) : type === envelope;
}

export type BrokerOfAccount = "same" | "other" | "unknown";

/** What the accounts say of a file, or of the part that concerns one account at the broker. */
export interface Evidence {
  /** See `KnownOfFile`. */
  weightIn?: (account: Account) => number;
  /** Whose files the account has got until now. */
  brokerOf?: (account: Account) => BrokerOfAccount;
  /** Whose file it may be, where nothing of it is known. */
  isOfHolder?: (account: Account) => boolean;
  /** The import was begun there. */
  begunAt?: string | undefined;
  eligibility?: PeaEligibilitySummary | undefined;
}

export const isCalled = ({ label }: Account, text: string | undefined) =>
  text !== undefined && label.toLowerCase().includes(text.toLowerCase());

/** Those that fit best; all of them where none does. */
function narrowed(accounts: readonly Account[], isFitting: (account: Account) => boolean) {
  const fitting = accounts.filter(isFitting);
  return fitting.length > 0 ? fitting : accounts;
}

/**
 * The account that has the file's rows already, else the one whose earlier files came from the same broker.
 * Where two fit equally the user chooses.
 */
export function proposedAccount(
  accounts: readonly Account[],
  source: Pick<SourceAccount, "id" | "name" | "enveloppeDevinee"> | undefined,
  {
    weightIn = () => 0,
    brokerOf = () => "unknown",
    isOfHolder = () => true,
    begunAt,
    eligibility,
  }: Evidence = {},
): Account | undefined {
  const envelope = source?.enveloppeDevinee;
  const ofKind = envelope ? accounts.filter((one) => isOfEnvelope(one, envelope)) : accounts;
  const isBegun = ({ id }: Account) => id === begunAt;
  const mostKnown = Math.max(0, ...ofKind.map(weightIn));
  const possible =
    mostKnown > 0
      ? ofKind.filter((account) => weightIn(account) === mostKnown)
      : ofKind.filter(
          (account) => isBegun(account) || (isOfHolder(account) && brokerOf(account) !== "other"),
        );
  const ofBroker = possible.filter((account) => brokerOf(account) === "same");
  // One lacks what this tells of its time: that was another one's, or there is a gap between its files.
  const isLacking = ofBroker.some((account) => weightIn(account) < 0);
  const criteria = [
    (account: Account) => !(isPeaTypeAccount(account) && eligibility?.anyIneligible),
    isBegun,
    (account: Account) => isCalled(account, source?.id),
    (account: Account) => isCalled(account, source?.name),
    (account: Account) => ofBroker.includes(account) && !isLacking,
  ];
  const likeliest = criteria.reduce(narrowed, possible);
  return likeliest.length === 1 ? likeliest[0] : undefined;
}
