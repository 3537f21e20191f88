/*
 * Builds the functions that change accounts in the portfolio document. Each one decides inside a
 * callback, on the state it is handed there. savePortfolio serves steps that need the portfolio
 * alone; changeTogether and changeWithAnswer serve those that also read the journal, write to it
 * or answer with a refusal. A refusal goes back as the answer without any changes beside it.
 * Amounts pass through withAmounts, so that a default account and the cash maps that it mirrors
 * stay equal.
 */
import {
  type Account,
  type AccountActionResult,
  type AccountType,
  type ContributionInstalment,
  DEFAULT_TITULAIRE_ID,
  type ScheduledContribution,
} from "../../accounts/records";
import {
  accountTypeLabel,
  envelopeOfDefaultAccount,
  findAccount,
  positionAccountId,
  positionsOfAccount,
  requireAccount,
} from "../../accounts/rules";
import { dayKey } from "../../format/calendar";
import { newId } from "../../format/newId";
import type { Refusal } from "../../format/refusal";
import { partOfTyped } from "../../journal/reading/told";
import type { JournalEntry, Transaction } from "../../journal/records";
import { transactionStore, withoutAccountEntries } from "../../journal/transactionStore";
import {
  changeTogether,
  changeWithAnswer,
  changing,
  changingAll,
} from "../../storage/changeTogether";
import type { PortfolioActionContext } from "../actionContext";
import { withMissingAmountDays } from "../documents/migrations";
import { readEntries, readHoldings } from "../holdings/readJournal";
import { hasShares } from "../lines/lines";
import type { PortfolioState } from "../state";
import {
  type AmountChanges,
  cashOfToday,
  contributionsOfToday,
  NOTHING_TYPED,
  typedAmountsOf,
  withAccount,
  withAmounts,
  withField,
} from "./changedAccounts";
import { deriveAccountsFromJournal } from "./derivedAccounts";
import {
  type AccountChanges,
  type AccountRefusal,
  editedAccount,
  hasActive,
  isUniquePerHolder,
  openingInstant,
  ownerNameOf,
} from "./editAccount";
import { refuse } from "./refusals";
import { withoutStoredAmounts } from "./storedAmounts";
import { createTitulaireActions, type TitulaireActions } from "./titulaireActions";

/**
 * Only the type is required: addAccount fills in the default holder, EUR, the name of the type and
 * the present moment.
 */
interface NewAccount {
  type: AccountType;
  label?: string | undefined;
  currency?: string | undefined;
  ownerId?: string | undefined;
  broker?: string | undefined;
  /** "YYYY-MM-DD"; empty as long as nobody tells it. */
  openedOn?: string;
}

/**
 * Both lists as a change of contributions gets them; a list that the account doesn't have arrives
 * empty.
 */
export interface ContributionLists {
  programmes: ScheduledContribution[];
  /** The instalments that have an answer. */
  traitees: ContributionInstalment[];
}

export interface AccountActions extends TitulaireActions {
  addAccount: (account: NewAccount) => Promise<AccountActionResult<{ id: string }>>;
  /** Checks all changes together, then writes them at once. */
  editAccount: (id: string, changes: AccountChanges) => Promise<{ ok: true } | AccountRefusal>;
  /**
   * A blank label gives the account the name of its type.
   */
  renameAccount: (id: string, label: string) => Promise<void>;
  setAccountOwner: (id: string, ownerId: string) => Promise<AccountActionResult>;
  setAccountType: (id: string, type: AccountType) => Promise<AccountActionResult>;
  /** In percent; nothing usable removes it. */
  setAccountTaxRate: (id: string, ratePct: number | null | undefined) => Promise<void>;
  /**
   * Blank or undefined removes the broker.
   */
  setAccountBroker: (id: string, broker: string | undefined) => Promise<void>;
  /**
   * A text that is no date leaves the stored one as it is.
   */
  setAccountCreatedAt: (id: string, date: string) => Promise<void>;
  /** Starts from what is stored when its turn comes: another window may have answered an instalment. */
  changeContributions: (
    id: string,
    change: (lists: ContributionLists) => Partial<ContributionLists>,
  ) => Promise<void>;
  /**
   * Freezes the figures derived from the journal in the account and keeps the typed ones aside for
   * unarchiveAccount.
   */
  archiveAccount: (id: string) => Promise<void>;
  unarchiveAccount: (id: string) => Promise<void>;
  setAccountLiquidites: (id: string, amountEur: number) => Promise<void>;
  setAccountApportsNets: (id: string, amountEur: number) => Promise<void>;
  /**
   * Force passes over shares and entries, but not for a default account.
   */
  deleteAccount: (id: string, force?: boolean) => Promise<AccountActionResult>;
}

/**
 * The order of the checks is the rule: a default account is judged before force is looked at, so
 * force can't remove one that still has shares or entries. For another account with 2 positions
 * and 3 entries, the refusal without force speaks of the 2 positions; the entries are named only
 * once no position counts.
 */
function deletionRefusal(
  { positions }: PortfolioState,
  entries: Iterable<JournalEntry>,
  id: string,
  force: boolean,
): Refusal | undefined {
  // Positions that fail hasShares don't stand in the way, though deleteAccount removes them along
  // with the others.
  const positionCount = positionsOfAccount(positions, id).filter(hasShares).length;
  const entryCount = [...entries].filter((entry) => entry.accountId === id).length;
  if (envelopeOfDefaultAccount(id) && positionCount + entryCount > 0) {
    return refuse("defaultAccountNotEmpty");
  }
  if (force) return undefined;
  if (positionCount > 0) return refuse("accountHasPositions", { count: positionCount });
  return entryCount > 0 ? refuse("accountLinkedTx", { count: entryCount }) : undefined;
}

/**
 * "set" isn't used here directly: it travels with the context to createTitulaireActions.
 */
type AccountActionContext = Pick<
  PortfolioActionContext,
  "get" | "set" | "whenLoaded" | "savePortfolio" | "portfolio"
>;

export function createAccountActions(context: AccountActionContext): AccountActions {
  const { get, whenLoaded, savePortfolio, portfolio } = context;

  // withAccount passes over an unknown id without a word, so requireAccount has to come first.
  const changeAccount = (id: string, change: (account: Account) => Account) =>
    savePortfolio(({ accounts }) => {
      requireAccount(accounts, id);
      return { accounts: withAccount(accounts, id, change) };
    });

  const changeAmounts = (id: string, changes: AmountChanges) =>
    savePortfolio((state) => {
      requireAccount(state.accounts, id);
      return withAmounts(state, id, changes);
    });

  // Every edit of label, holder, type or tax rate comes through here, so that they share the
  // checks of editedAccount.
  const editAccount: AccountActions["editAccount"] = async (id, changes) => {
    // Before the load has ended, get() below wouldn't know the stored type yet.
    await whenLoaded();
    const { type } = changes;
    // Only settles whether the journal has to take part; the verdict itself comes from
    // editedAccount, on the state inside the change.
    const isConversion = type !== undefined && type !== findAccount(get().accounts, id)?.type;
    // The journal is a parameter, as most edits pass an empty one. The edited account can replace
    // the stored one whole, because it was made from this same state.
    const decide = (state: PortfolioState, journal: readonly Transaction[]) => {
      const edited = editedAccount(state, journal, id, changes);
      if (!edited.ok) return { answer: edited };
      const accounts = withAccount(state.accounts, id, () => edited.account);
      return { answer: { ok: true } as const, changes: [{ accounts }] as const };
    };
    // A PEA alone is judged by what the journal tells: all else can be edited without it.
    return isConversion && isUniquePerHolder(type)
      ? changeWithAnswer([portfolio, transactionStore.document], (state, told) =>
          decide(state, readEntries(told, state)),
        )
      : changeWithAnswer([portfolio], (state) => decide(state, []));
  };

  return {
    ...createTitulaireActions(context),

    addAccount: async (opened) => {
      const {
        type,
        label,
        currency,
        ownerId = DEFAULT_TITULAIRE_ID,
        broker,
        openedOn = "",
      } = opened;
      // Currency is EUR for a type that is unique per holder, whatever was asked for. A label of
      // spaces falls back to the name of the type, and an opening day that is empty or no date to
      // the present moment.
      const account: Account = {
        id: newId("account"),
        type,
        label: label?.trim() || accountTypeLabel(type),
        currency: isUniquePerHolder(type) ? "EUR" : currency || "EUR",
        liquidites: 0,
        apportsNets: 0,
        createdAt: openingInstant(openedOn) ?? new Date().toISOString(),
        ownerId,
      };
      // Through withField a blank broker leaves no key at all, rather than one that holds
      // undefined.
      const added = withField(account, "broker", broker?.trim() || undefined);
      return changeWithAnswer([portfolio], (state) => {
        // Asked of the state inside the change, so that an account added just before counts too.
        // Archived accounts don't block a new one.
        if (isUniquePerHolder(type) && hasActive(state, type, ownerId)) {
          const key = type === "pea" ? "peaUnicity" : "peaPmeUnicity";
          return { answer: refuse(key, { nom: ownerNameOf(state, ownerId) }) };
        }
        return {
          answer: { ok: true, id: added.id },
          changes: [{ accounts: [...state.accounts, added] }],
        };
      });
    },

    editAccount,
    // The answer is dropped, as the interface promises none here; a caller that has to show a
    // refusal uses editAccount.
    renameAccount: async (id, label) => void (await editAccount(id, { label })),
    setAccountOwner: (id, ownerId) => editAccount(id, { ownerId }),
    setAccountType: (id, type) => editAccount(id, { type }),
    setAccountTaxRate: async (id, taxRatePct) => void (await editAccount(id, { taxRatePct })),

    setAccountBroker: (id, broker) =>
      changeAccount(id, (account) => withField(account, "broker", broker?.trim() || undefined)),

    // Without a usable date nothing is written at all.
    setAccountCreatedAt: async (id, date) => {
      const createdAt = openingInstant(date);
      if (createdAt) await changeAccount(id, (account) => ({ ...account, createdAt }));
    },

    changeContributions: (id, change) =>
      changeAccount(id, (account) => {
        // Accounts without these fields hand empty lists to the change, which needn't test for
        // undefined.
        const { versementsProgrammes = [], echeancesVersement = [] } = account;
        const lists = { programmes: versementsProgrammes, traitees: echeancesVersement };
        // A list that the change leaves out of its result keeps its stored content.
        const { programmes, traitees } = { ...lists, ...change(lists) };
        // An empty list is stored as no field, so an account whose last programme is gone looks
        // like one that never had any.
        return withField(
          withField(
            account,
            "versementsProgrammes",
            programmes.length > 0 ? programmes : undefined,
          ),
          "echeancesVersement",
          traitees.length > 0 ? traitees : undefined,
        );
      }),

    // The journal is read but not changed: the single item returned is for the portfolio. An
    // unknown id gives an empty list, hence no change.
    archiveAccount: (id) =>
      changeTogether([
        changingAll([portfolio, transactionStore.document], (state, told) => {
          const typed = findAccount(state.accounts, id);
          // An archived account no longer follows the journal: it keeps the figures last shown.
          const now = new Date();
          // Must run while the account isn't marked as archived yet, since
          // deriveAccountsFromJournal leaves the figures of archived ones alone.
          const accountsShown = deriveAccountsFromJournal(readHoldings(told, state));
          const shown = findAccount(withMissingAmountDays(accountsShown, dayKey(now)), id);
          if (!typed || !shown) return [];
          // NOTHING_TYPED comes first to clear the days and lists that the shown figures don't
          // have. With 100 typed and 3799.50 told by the journal, the account then holds 3799.50
          // and typedBeforeArchive keeps the 100.
          const changed = withAmounts(state, id, { ...NOTHING_TYPED, ...typedAmountsOf(shown) });
          const accounts = withAccount(changed.accounts, id, (account) => ({
            ...account,
            archivedAt: now.toISOString(),
            typedBeforeArchive: typedAmountsOf(typed),
          }));
          return [{ ...changed, accounts }];
        }),
      ]),

    unarchiveAccount: (id) =>
      changeTogether([
        changing(portfolio, (state) => {
          const typed = findAccount(state.accounts, id)?.typedBeforeArchive;
          // Clears what the archived figures brought along before the typed ones return. Without
          // typedBeforeArchive the empty change leaves the amounts as they are.
          const changed = withAmounts(state, id, typed ? { ...NOTHING_TYPED, ...typed } : {});
          // Dropping archivedAt lets the account follow its journal again; typedBeforeArchive has
          // been used up by then.
          const accounts = withAccount(
            changed.accounts,
            id,
            ({ archivedAt: _, typedBeforeArchive: __, ...account }) => account,
          );
          return { ...changed, accounts };
        }),
      ]),

    setAccountLiquidites: (id, amountEur) => changeAmounts(id, cashOfToday(amountEur)),
    // Replaces the total and empties the list of payments added since, as the new figure already
    // includes them. The ids of the held entries are stored beside it in apportsCompris.
    setAccountApportsNets: (id, amountEur) =>
      changeTogether([
        changingAll([portfolio, transactionStore.document], (state, { transactions }) => {
          requireAccount(state.accounts, id);
          // What he has entered today would come on top: he says what was paid in with that.
          const told = [...transactions.values()].filter(({ accountId }) => accountId === id);
          const part = new Set(partOfTyped(told as JournalEntry[], dayKey(new Date())));
          // The set compares by identity, so partOfTyped has to be given these very objects and
          // not copies.
          const held = told.filter((entry) => !part.has(entry as JournalEntry));
          return [
            withAmounts(
              state,
              id,
              contributionsOfToday(
                amountEur,
                held.map((one) => one.id),
              ),
            ),
          ];
        }),
      ]),

    deleteAccount: (id, force = false) =>
      changeWithAnswer([portfolio, transactionStore.document], (state, journal) => {
        // Judged on the same journal from which the entries are removed below, so the counts fit
        // what would be deleted.
        const refusal = deletionRefusal(state, journal.transactions.values(), id, force);
        if (refusal) return { answer: refusal };
        // Cash left in the maps would bring a default account back at the next load.
        const amounts = withoutStoredAmounts(state, id);
        // positionAccountId also finds positions without a compteId, which belong to a default
        // account by their envelope.
        const left = {
          ...amounts,
          positions: state.positions.filter((position) => positionAccountId(position) !== id),
          accounts: amounts.accounts.filter((account) => account.id !== id),
        };
        // The changes stand in the order of the documents above: portfolio, then journal.
        return { answer: { ok: true }, changes: [left, withoutAccountEntries(journal, id)] };
      }),
  };
}
