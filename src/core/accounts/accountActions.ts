/*
 * Makes the actions that add, edit, archive and delete accounts, on top of a context that reads
 * and writes the portfolio. An action waits until the portfolio is loaded, works out a patch from
 * the current state and hands it to `changePortfolio`, which saves it or takes it back. What the
 * user may not do comes back as a refusal; a document that can't be read or written raises.
 * Actions that depend on an account's entries read the journal first. The holders' actions are
 * merged in and share the same context.
 */
import { newId } from "../format/newId";
import { computeAccountCash, computeNetContributions } from "../journal/engine";
import type { Transaction } from "../journal/records";
import { transactionStore } from "../journal/transactionStore";
import type { AccountActionContext } from "./actionContext";
import { type AccountAmounts, withAccount, withAmounts, withField } from "./changedAccounts";
import {
  type AccountChanges,
  type AccountRefusal,
  editedAccount,
  hasActive,
  isUniquePerHolder,
  openingInstant,
  storedNameOf,
} from "./editAccount";
import {
  type Account,
  type AccountActionResult,
  type AccountType,
  type ContributionInstalment,
  DEFAULT_TITULAIRE_ID,
  type ScheduledContribution,
} from "./records";
import { documentsUnreachable, refuse } from "./refusals";
import {
  accountTypeLabel,
  envelopeOfDefaultAccount,
  findAccount,
  positionAccountId,
  positionsOfAccount,
} from "./rules";
import { createTitulaireActions, type TitulaireActions } from "./titulaireActions";

export type { AccountActionContext, AccountsState } from "./actionContext";

export interface NewAccount {
  type: AccountType;
  label?: string | undefined;
  currency?: string | undefined;
  ownerId?: string | undefined;
  broker?: string | undefined;
}

export interface AccountActions extends TitulaireActions {
  addAccount: (account: NewAccount) => Promise<AccountActionResult<{ id: string }>>;
  /** Checks all changes together, then writes them at once. */
  editAccount: (id: string, changes: AccountChanges) => Promise<{ ok: true } | AccountRefusal>;
  setAccountBroker: (id: string, broker: string | undefined) => Promise<void>;
  setAccountCreatedAt: (id: string, date: string) => Promise<void>;
  setAccountVersementsProgrammes: (
    id: string,
    programmes: ScheduledContribution[],
    instalments: ContributionInstalment[],
  ) => Promise<void>;
  archiveAccount: (id: string) => Promise<void>;
  unarchiveAccount: (id: string) => Promise<void>;
  setAccountLiquidites: (id: string, amountEur: number) => Promise<void>;
  setAccountApportsNets: (id: string, amountEur: number) => Promise<void>;
  /**
   * `force` lets positions and entries go with the account; it doesn't help for a default account
   * that still holds some.
   */
  deleteAccount: (id: string, force?: boolean) => Promise<AccountActionResult>;
}

/** Raises when the journal can't be read: an account is judged by its entries, not by their absence. */
export async function loadJournal(): Promise<Transaction[]> {
  await transactionStore.getState().init();
  // Read once `init` has settled: `hydrated` is what tells an empty journal from one that couldn't
  // be read.
  const { hydrated, transactions } = transactionStore.getState();
  if (!hydrated) throw documentsUnreachable();
  return [...transactions.values()];
}

export function createAccountActions(context: AccountActionContext): AccountActions {
  const { get, whenLoaded, changePortfolio } = context;

  // Doesn't wait for the load: the caller must have done so. The list is taken at the moment of
  // the call, so that the patch builds on the latest accounts.
  async function writeAccount(id: string, change: (account: Account) => Account): Promise<void> {
    await changePortfolio({ accounts: withAccount(get().accounts, id, change) });
  }

  async function changeAccount(id: string, change: (account: Account) => Account): Promise<void> {
    await whenLoaded();
    await writeAccount(id, change);
  }

  // Takes the whole state, not just the accounts: a default account mirrors the cash maps, and
  // these win at the next load. An amount changed in the account alone would be overwritten then.
  async function changeAmounts(id: string, amounts: AccountAmounts): Promise<void> {
    await whenLoaded();
    await changePortfolio(withAmounts(get(), id, amounts));
  }

  return {
    ...createTitulaireActions(context),

    addAccount: async ({ type, label, currency, ownerId = DEFAULT_TITULAIRE_ID, broker }) => {
      await whenLoaded();
      if (isUniquePerHolder(type) && hasActive(get(), type, ownerId)) {
        // Only two texts exist: whatever is unique and isn't "pea" gets the PEA-PME one. Another
        // unique type would need a key of its own here.
        const key = type === "pea" ? "peaUnicity" : "peaPmeUnicity";
        return refuse(key, { nom: storedNameOf(get(), ownerId) });
      }
      // `||` lets blank input fall back as well as missing input: the label "  " of a "cto"
      // becomes "Compte-Titres", and the currency "" becomes "EUR". A type that is unique per
      // holder is held in EUR whatever currency was asked for.
      const account: Account = {
        id: newId("account"),
        type,
        label: label?.trim() || accountTypeLabel(type),
        currency: isUniquePerHolder(type) ? "EUR" : currency || "EUR",
        liquidites: 0,
        apportsNets: 0,
        createdAt: new Date().toISOString(),
        ownerId,
      };
      await changePortfolio({
        accounts: [...get().accounts, withField(account, "broker", broker?.trim() || undefined)],
      });
      return { ok: true, id: account.id };
    },

    editAccount: async (id, changes) => {
      await whenLoaded();
      const { type } = changes;
      // Sending the type that the account has already is no conversion. For an unknown id the
      // right side is undefined, so that any given type counts as one.
      const isConversion = type !== undefined && type !== findAccount(get().accounts, id)?.type;
      // The journal is needed only for a conversion to a unique type. Other edits pass an empty
      // one, so that a new label can be saved even while the journal can't be read.
      const journal = isConversion && isUniquePerHolder(type) ? await loadJournal() : [];
      const edited = editedAccount(get(), journal, id, changes);
      if (!edited.ok) return edited;
      // The edited account replaces the stored one whole. Nothing is awaited between judging it
      // and taking the list in `writeAccount`, so no other change can slip in and be lost.
      await writeAccount(id, () => edited.account);
      return { ok: true };
    },

    setAccountBroker: (id, broker) =>
      changeAccount(id, (account) => withField(account, "broker", broker?.trim() || undefined)),

    setAccountCreatedAt: async (id, date) => {
      const createdAt = openingInstant(date);
      // A date that gives no instant changes nothing, and the caller isn't told.
      if (createdAt) await changeAccount(id, (account) => ({ ...account, createdAt }));
    },

    // Both lists go into one write, so that instalments are never saved without the programmes
    // they belong to. An empty list is passed on as undefined, not kept as [].
    setAccountVersementsProgrammes: (id, programmes, instalments) =>
      changeAccount(id, (account) =>
        withField(
          withField(
            account,
            "versementsProgrammes",
            programmes.length > 0 ? programmes : undefined,
          ),
          "echeancesVersement",
          instalments.length > 0 ? instalments : undefined,
        ),
      ),

    archiveAccount: async (id) => {
      await whenLoaded();
      const journal = await loadJournal();
      const archivedAt = new Date().toISOString();
      // An archived account no longer follows the journal: it keeps the figures last shown.
      const amounts = journal.some((entry) => entry.accountId === id)
        ? {
            liquidites: computeAccountCash(journal, id),
            apportsNets: computeNetContributions(journal, id),
          }
        : {};
      // Without entries the patch of amounts is empty, and the typed figures stay as they are.
      const changed = withAmounts(get(), id, amounts);
      // `archivedAt` is added to `changed.accounts`, not to the accounts of the store: those would
      // overwrite the amounts just put in by the spread.
      await changePortfolio({
        ...changed,
        accounts: withAccount(changed.accounts, id, (account) => ({ ...account, archivedAt })),
      });
    },

    unarchiveAccount: (id) =>
      changeAccount(id, (account) => withField(account, "archivedAt", undefined)),

    setAccountLiquidites: (id, amountEur) => changeAmounts(id, { liquidites: amountEur }),
    setAccountApportsNets: (id, amountEur) => changeAmounts(id, { apportsNets: amountEur }),

    deleteAccount: async (id, force = false) => {
      await whenLoaded();
      const journal = await loadJournal();
      const positionCount = positionsOfAccount(get().positions, id).length;
      const entryCount = journal.filter((entry) => entry.accountId === id).length;
      // Checked before `force` is looked at: positions without a `compteId` fall to a default
      // account by their envelope, so it must stay while it holds anything. With 2 positions and
      // no entries it is refused even when forced.
      if (envelopeOfDefaultAccount(id) && positionCount + entryCount > 0) {
        return refuse("defaultAccountNotEmpty");
      }
      // Positions are named first: with 2 positions and 5 entries the refusal speaks of 2.
      if (!force && positionCount > 0)
        return refuse("accountHasPositions", { count: positionCount });
      if (!force && entryCount > 0) return refuse("accountLinkedTx", { count: entryCount });
      // Entries go before the account: if this raises, the account and its positions are still
      // there.
      if (entryCount > 0) await transactionStore.getState().clearAllForAccount(id);
      // Cash left in the maps would bring a default account back at the next load.
      const amounts = withAmounts(get(), id, { liquidites: 0, apportsNets: 0 });
      // The account and its positions leave in one write, so that no position is left pointing to
      // an account that is gone. Both keys come after the spread because they must win over it.
      await changePortfolio({
        ...amounts,
        positions: get().positions.filter((position) => positionAccountId(position) !== id),
        accounts: amounts.accounts.filter((account) => account.id !== id),
      });
      return { ok: true };
    },
  };
}
