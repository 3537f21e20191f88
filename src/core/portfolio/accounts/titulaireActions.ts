import {
  type AccountActionResult,
  ALL_TITULAIRES,
  DEFAULT_TITULAIRE_ID,
  type Titulaire,
} from "../../accounts/records";
import { accountsOfOwner, itemOwnerId, titulaireDisplayName } from "../../accounts/rules";
import { newId } from "../../format/newId";
import { liabilitiesStore } from "../../wealth/liabilitiesStore";
import { wealthStore } from "../../wealth/wealthStore";
import { type AccountActionContext, changeUnlessRefused } from "./actionContext";
import { documentsUnreachable, refuse } from "./refusals";

export interface TitulaireActions {
  addTitulaire: (name: string) => Promise<AccountActionResult<{ id: string }>>;
  renameTitulaire: (id: string, name: string) => Promise<AccountActionResult>;
  deleteTitulaire: (id: string) => Promise<AccountActionResult>;
  /** A holder's id, or "all" for the whole household; any other id is ignored. */
  setActiveTitulaire: (id: string) => void;
}

/** Assets and loans of the household. Raises when they can't be read: a holder may own some. */
async function loadOwnedItems(): Promise<{ ownerId?: string | undefined }[]> {
  await Promise.all([wealthStore.getState().init(), liabilitiesStore.getState().init()]);
  const wealth = wealthStore.getState();
  const debts = liabilitiesStore.getState();
  if (!wealth.hydrated || !debts.hydrated) {
    throw documentsUnreachable();
  }
  return [...wealth.items, ...debts.liabilities];
}

export function createTitulaireActions(context: AccountActionContext): TitulaireActions {
  const { get, set } = context;

  return {
    addTitulaire: async (name) => {
      const nom = name.trim();
      if (!nom) return refuse("ownerNameEmpty");
      const added: Titulaire = {
        id: newId("titulaire"),
        nom,
        createdAt: new Date().toISOString(),
      };
      const outcome = await changeUnlessRefused(context, ({ titulaires }) => {
        const isTaken = titulaires.some((titulaire) =>
          [titulaire.nom, titulaireDisplayName(titulaire)].some(
            (taken) => taken.trim().toLowerCase() === nom.toLowerCase(),
          ),
        );
        if (isTaken) return refuse("ownerNameExists", { label: nom });
        return { titulaires: [...titulaires, added] };
      });
      return outcome.ok ? { ok: true, id: added.id } : outcome;
    },

    renameTitulaire: async (id, name) => {
      const nom = name.trim();
      if (!nom) return refuse("ownerNameEmpty");
      return changeUnlessRefused(context, ({ titulaires }) => {
        if (!titulaires.some((titulaire) => titulaire.id === id)) return refuse("ownerNotFound");
        return {
          titulaires: titulaires.map((titulaire) =>
            // Left as it is shown, the default holder's name goes on following the language.
            titulaire.id === id && nom !== titulaireDisplayName(titulaire)
              ? { ...titulaire, nom }
              : titulaire,
          ),
        };
      });
    },

    deleteTitulaire: async (id) => {
      if (id === DEFAULT_TITULAIRE_ID) {
        return {
          ok: false,
          error: "Le titulaire « Moi » ne peut pas être supprimé (titulaire par défaut).",
        };
      }
      const ownedItems = await loadOwnedItems();
      return changeUnlessRefused(context, ({ accounts, titulaires, activeTitulaireId }) => {
        if (!titulaires.some((titulaire) => titulaire.id === id)) return refuse("ownerNotFound");
        const count =
          accountsOfOwner(accounts, titulaires, id).length +
          ownedItems.filter((item) => itemOwnerId(item, titulaires) === id).length;
        if (count > 0) return refuse("ownerHasAccounts", { count });
        return {
          titulaires: titulaires.filter((titulaire) => titulaire.id !== id),
          activeTitulaireId: activeTitulaireId === id ? ALL_TITULAIRES : activeTitulaireId,
        };
      });
    },

    setActiveTitulaire: (id) => {
      const isKnown = get().titulaires.some((titulaire) => titulaire.id === id);
      if (id === ALL_TITULAIRES || isKnown) set({ activeTitulaireId: id });
    },
  };
}
