/*
 * Makes the actions that add, rename, delete and select the holders of accounts. Changes to the
 * list wait for the load and are saved through `changePortfolio`, while the selection goes through
 * `set` at once. Deleting also looks into the stores of assets and debts, since a holder can own
 * things outside the portfolio.
 */
import { newId } from "../format/newId";
import { liabilitiesStore } from "../wealth/liabilitiesStore";
import { wealthStore } from "../wealth/wealthStore";
import type { AccountActionContext } from "./actionContext";
import {
  type AccountActionResult,
  ALL_TITULAIRES,
  DEFAULT_TITULAIRE_ID,
  type Titulaire,
} from "./records";
import { documentsUnreachable, refuse } from "./refusals";
import { accountsOfOwner, itemOwnerId } from "./rules";

export interface TitulaireActions {
  addTitulaire: (name: string) => Promise<AccountActionResult<{ id: string }>>;
  renameTitulaire: (id: string, name: string) => Promise<AccountActionResult>;
  deleteTitulaire: (id: string) => Promise<AccountActionResult>;
  /** A holder's id, or "all" for the whole household; any other id is ignored. */
  setActiveTitulaire: (id: string) => void;
}

/** Assets and loans of the household. Raises when they can't be read: a holder may own some. */
async function loadOwnedItems(): Promise<{ ownerId?: string | undefined }[]> {
  // Both loads run side by side; the states are taken only afterwards, when `hydrated` can tell
  // whether each one worked.
  await Promise.all([wealthStore.getState().init(), liabilitiesStore.getState().init()]);
  const wealth = wealthStore.getState();
  const debts = liabilitiesStore.getState();
  if (!wealth.hydrated || !debts.hydrated) {
    throw documentsUnreachable();
  }
  return [...wealth.items, ...debts.liabilities];
}

export function createTitulaireActions(context: AccountActionContext): TitulaireActions {
  const { get, set, whenLoaded, changePortfolio } = context;

  return {
    addTitulaire: async (name) => {
      await whenLoaded();
      const nom = name.trim();
      if (!nom) return refuse("ownerNameEmpty");
      const { titulaires } = get();
      // Case and outer spaces don't make a new name: " LÉA " is refused when there is a "Léa".
      const isTaken = titulaires.some(
        (titulaire) => titulaire.nom.trim().toLowerCase() === nom.toLowerCase(),
      );
      if (isTaken) return refuse("ownerNameExists", { label: nom });
      const titulaire: Titulaire = {
        id: newId("titulaire"),
        nom,
        createdAt: new Date().toISOString(),
      };
      await changePortfolio({ titulaires: [...titulaires, titulaire] });
      return { ok: true, id: titulaire.id };
    },

    renameTitulaire: async (id, name) => {
      await whenLoaded();
      const nom = name.trim();
      if (!nom) return refuse("ownerNameEmpty");
      const { titulaires } = get();
      // Without this an unknown id would pass the `map` below unchanged and be reported as a
      // success.
      if (!titulaires.some((titulaire) => titulaire.id === id)) return refuse("ownerNotFound");
      await changePortfolio({
        titulaires: titulaires.map((titulaire) =>
          titulaire.id === id ? { ...titulaire, nom } : titulaire,
        ),
      });
      return { ok: true };
    },

    deleteTitulaire: async (id) => {
      // Answered before anything is loaded. This holder must exist because accounts and items with
      // a missing or unknown owner fall to him.
      if (id === DEFAULT_TITULAIRE_ID) {
        return {
          ok: false,
          error: "Le titulaire « Moi » ne peut pas être supprimé (titulaire par défaut).",
        };
      }
      await whenLoaded();
      const ownedItems = await loadOwnedItems();
      // Taken after both waits, so that the count and the new list rest on the same, current
      // state.
      const { accounts, titulaires, activeTitulaireId } = get();
      if (!titulaires.some((titulaire) => titulaire.id === id)) return refuse("ownerNotFound");
      // Counted by resolved owner, archived accounts included: 2 accounts and 1 loan give 3. An
      // item whose owner is unknown counts for the default holder, not for this one.
      const count =
        accountsOfOwner(accounts, titulaires, id).length +
        ownedItems.filter((item) => itemOwnerId(item, titulaires) === id).length;
      if (count > 0) return refuse("ownerHasAccounts", { count });
      // The filter changes in the same write: left on the deleted id, it would point to nobody. If
      // "lea" was selected, it becomes "all".
      await changePortfolio({
        titulaires: titulaires.filter((titulaire) => titulaire.id !== id),
        activeTitulaireId: activeTitulaireId === id ? ALL_TITULAIRES : activeTitulaireId,
      });
      return { ok: true };
    },

    setActiveTitulaire: (id) => {
      const isKnown = get().titulaires.some((titulaire) => titulaire.id === id);
      // "all" is tested apart because no holder in the list stands for it.
      if (id === ALL_TITULAIRES || isKnown) set({ activeTitulaireId: id });
    },
  };
}
