import { i18n } from "../../i18n/i18n";
import { newId } from "../format/newId";
import { computeAccountCash, computeNetContributions } from "../journal/engine";
import type { Transaction } from "../journal/records";
import { transactionStore } from "../journal/transactionStore";
import { peaEligibility, summarizePeaEligibility } from "../reference/peaEligibility";
import type { AccountActionContext, AccountsState } from "./actionContext";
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
  accountOwnerId,
  accountTypeLabel,
  activeAccountsOfType,
  envelopeOfDefaultAccount,
  findAccount,
  isPeaTypeAccount,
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
  addAccount: (account: NewAccount) => Promise<AccountActionResult>;
  renameAccount: (id: string, label: string | undefined) => Promise<void>;
  setAccountBroker: (id: string, broker: string | undefined) => Promise<void>;
  setAccountTaxRate: (id: string, ratePct: number | null | undefined) => Promise<void>;
  setAccountCreatedAt: (id: string, date: string) => Promise<void>;
  setAccountVersementsProgrammes: (
    id: string,
    programmes: ScheduledContribution[],
    instalments: ContributionInstalment[],
  ) => Promise<void>;
  setAccountOwner: (id: string, ownerId: string) => Promise<AccountActionResult>;
  setAccountType: (id: string, type: AccountType) => Promise<AccountActionResult>;
  archiveAccount: (id: string) => Promise<void>;
  unarchiveAccount: (id: string) => Promise<void>;
  setAccountLiquidites: (id: string, amountEur: number) => Promise<void>;
  setAccountApportsNets: (id: string, amountEur: number) => Promise<void>;
  deleteAccount: (id: string, force?: boolean) => Promise<AccountActionResult>;
}

/** One account of these types per person is the law. */
function isUniquePerHolder(type: AccountType): boolean {
  return isPeaTypeAccount({ type });
}

/** Raises when the journal can't be read: an account is judged by its entries, not by their absence. */
export async function loadJournal(): Promise<Transaction[]> {
  await transactionStore.getState().init();
  const { hydrated, transactions } = transactionStore.getState();
  if (!hydrated) throw documentsUnreachable();
  return [...transactions.values()];
}

function withAccount(
  accounts: Account[],
  id: string,
  change: (account: Account) => Account,
): Account[] {
  return accounts.map((account) => (account.id === id ? change(account) : account));
}

/** Sets the field, or removes it when there is no value. */
function withField<
  Field extends
    | "broker"
    | "archivedAt"
    | "tauxImpositionMoyenPct"
    | "versementsProgrammes"
    | "echeancesVersement",
>(account: Account, field: Field, value: Account[Field] | undefined): Account {
  const changed: Account = { ...account };
  delete changed[field];
  return value === undefined ? changed : { ...changed, [field]: value };
}

/** The default accounts mirror the cash maps, which win at the next load: both change together. */
function withAmounts(
  state: AccountsState,
  id: string,
  amounts: Partial<Pick<Account, "liquidites" | "apportsNets">>,
): Pick<AccountsState, "accounts" | "liquidites" | "apportsNets"> {
  const { liquidites, apportsNets } = state;
  const { liquidites: cashEur, apportsNets: contributionsEur } = amounts;
  const envelope = envelopeOfDefaultAccount(id);
  return {
    accounts: withAccount(state.accounts, id, (account) => ({ ...account, ...amounts })),
    liquidites:
      envelope && cashEur !== undefined ? { ...liquidites, [envelope]: cashEur } : liquidites,
    apportsNets:
      envelope && contributionsEur !== undefined
        ? { ...apportsNets, [envelope]: contributionsEur }
        : apportsNets,
  };
}

function tickersBarredFromPea(
  { positions }: AccountsState,
  journal: Transaction[],
  accountId: string,
): string[] {
  const heldByHand = positionsOfAccount(positions, accountId)
    .filter((position) => position.quantite > 0 && peaEligibility(position) === false)
    .map((position) => position.ticker);
  const entries = journal.filter((entry) => entry.accountId === accountId);
  return [
    ...new Set([...heldByHand, ...summarizePeaEligibility(entries).ineligibleTickers]),
  ].sort();
}

const LISTED_TICKERS = 5;

function listTickers(tickers: string[]): string {
  const listed = tickers.slice(0, LISTED_TICKERS).join(", ");
  const count = tickers.length - LISTED_TICKERS;
  return count > 0 ? listed + i18n.t("accountErrors.peaMoreTickers", { count }) : listed;
}

export function createAccountActions(context: AccountActionContext): AccountActions {
  const { get, whenLoaded, changePortfolio } = context;

  async function writeAccount(id: string, change: (account: Account) => Account): Promise<void> {
    await changePortfolio({ accounts: withAccount(get().accounts, id, change) });
  }

  async function changeAccount(id: string, change: (account: Account) => Account): Promise<void> {
    await whenLoaded();
    await writeAccount(id, change);
  }

  async function changeAmounts(
    id: string,
    amounts: Partial<Pick<Account, "liquidites" | "apportsNets">>,
  ): Promise<void> {
    await whenLoaded();
    await changePortfolio(withAmounts(get(), id, amounts));
  }

  function storedNameOf(ownerId: string): string {
    const owner = get().titulaires.find((titulaire) => titulaire.id === ownerId);
    return owner?.nom ?? i18n.t("accountErrors.thisOwner");
  }

  function hasAnotherActive(type: AccountType, ownerId: string, exceptId?: string): boolean {
    const { accounts, titulaires } = get();
    return activeAccountsOfType(accounts, titulaires, type, ownerId).some(
      (account) => account.id !== exceptId,
    );
  }

  return {
    ...createTitulaireActions(context),

    addAccount: async ({ type, label, currency, ownerId = DEFAULT_TITULAIRE_ID, broker }) => {
      await whenLoaded();
      if (isUniquePerHolder(type) && hasAnotherActive(type, ownerId)) {
        const key = type === "pea" ? "peaUnicity" : "peaPmeUnicity";
        return refuse(key, { nom: storedNameOf(ownerId) });
      }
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

    renameAccount: (id, label) =>
      changeAccount(id, (account) => ({
        ...account,
        label: label?.trim() || accountTypeLabel(account.type),
      })),

    setAccountBroker: (id, broker) =>
      changeAccount(id, (account) => withField(account, "broker", broker?.trim() || undefined)),

    setAccountTaxRate: (id, ratePct) => {
      const isRate = typeof ratePct === "number" && Number.isFinite(ratePct) && ratePct >= 0;
      return changeAccount(id, (account) =>
        withField(account, "tauxImpositionMoyenPct", isRate ? ratePct : undefined),
      );
    },

    setAccountCreatedAt: async (id, date) => {
      if (!date.trim()) return;
      const openedAt = new Date(date.trim());
      if (Number.isNaN(openedAt.getTime())) {
        console.warn(`[setAccountCreatedAt] date invalide "${date}" — pas de mise à jour`);
        return;
      }
      await changeAccount(id, (account) => ({ ...account, createdAt: openedAt.toISOString() }));
    },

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

    setAccountOwner: async (id, ownerId) => {
      await whenLoaded();
      const { accounts, titulaires } = get();
      const account = findAccount(accounts, id);
      if (!account) return refuse("accountNotFound");
      const owner = titulaires.find((titulaire) => titulaire.id === ownerId);
      if (!owner) return refuse("targetOwnerNotFound");
      if (account.ownerId === ownerId) return { ok: true };
      if (
        isUniquePerHolder(account.type) &&
        !account.archivedAt &&
        hasAnotherActive(account.type, ownerId, id)
      ) {
        return refuse("ownerHasActiveReassign", {
          nom: owner.nom,
          label: accountTypeLabel(account.type),
        });
      }
      await writeAccount(id, (moved) => ({ ...moved, ownerId }));
      return { ok: true };
    },

    setAccountType: async (id, type) => {
      await whenLoaded();
      const journal = isUniquePerHolder(type) ? await loadJournal() : [];
      const state = get();
      const account = findAccount(state.accounts, id);
      if (!account) return refuse("accountNotFound");
      if (account.type === type) return { ok: true };
      if (isUniquePerHolder(type)) {
        const ownerId = accountOwnerId(account, state.titulaires);
        const label = accountTypeLabel(type);
        if (hasAnotherActive(type, ownerId, id)) {
          return refuse("ownerHasActiveConvert", { nom: storedNameOf(ownerId), label });
        }
        const barred = tickersBarredFromPea(state, journal, id);
        if (barred.length > 0) {
          return refuse("peaConversionIneligible", {
            label,
            count: barred.length,
            tickers: listTickers(barred),
          });
        }
      }
      await writeAccount(id, (converted) => ({
        ...converted,
        type,
        currency: type === "cto" ? converted.currency : "EUR",
      }));
      return { ok: true };
    },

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
      const changed = withAmounts(get(), id, amounts);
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
      if (envelopeOfDefaultAccount(id) && positionCount + entryCount > 0) {
        return refuse("defaultAccountNotEmpty");
      }
      if (!force && positionCount > 0)
        return refuse("accountHasPositions", { count: positionCount });
      if (!force && entryCount > 0) return refuse("accountLinkedTx", { count: entryCount });
      if (entryCount > 0) await transactionStore.getState().clearAllForAccount(id);
      // Cash left in the maps would bring a default account back at the next load.
      const amounts = withAmounts(get(), id, { liquidites: 0, apportsNets: 0 });
      await changePortfolio({
        ...amounts,
        positions: get().positions.filter((position) => positionAccountId(position) !== id),
        accounts: amounts.accounts.filter((account) => account.id !== id),
      });
      return { ok: true };
    },
  };
}
