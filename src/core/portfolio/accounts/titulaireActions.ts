/*
 * Adds, renames, deletes and selects the holders that accounts and wealth items belong to. The
 * actions that write check what they can on the input alone, then hand changeWithAnswer an update
 * that judges the documents it is given. The update returns an answer, and changes only when it
 * accepts, so a refusal writes nothing. Selecting a holder goes straight through set.
 */
import {
  type AccountActionResult,
  ALL_TITULAIRES,
  DEFAULT_TITULAIRE_ID,
  type Titulaire,
} from "../../accounts/records";
import {
  accountsOfOwner,
  isHolderNameTaken,
  itemOwnerId,
  titulaireDisplayName,
} from "../../accounts/rules";
import { newId } from "../../format/newId";
import { changeWithAnswer } from "../../storage/changeTogether";
import { liabilitiesStore } from "../../wealth/liabilitiesStore";
import { wealthStore } from "../../wealth/wealthStore";
import type { AccountActionContext } from "./actionContext";
import { refuse } from "./refusals";

export interface TitulaireActions {
  addTitulaire: (name: string) => Promise<AccountActionResult<{ id: string }>>;
  renameTitulaire: (id: string, name: string) => Promise<AccountActionResult>;
  deleteTitulaire: (id: string) => Promise<AccountActionResult>;
  /** A holder's id, or "all" for the whole household; any other id is ignored. */
  setActiveTitulaire: (id: string) => void;
}

export function createTitulaireActions({
  get,
  set,
  portfolio,
}: AccountActionContext): TitulaireActions {
  return {
    addTitulaire: async (name) => {
      const nom = name.trim();
      if (!nom) return refuse("ownerNameEmpty");
      // Made before the update runs, so that the id in the answer is the one that is stored.
      const added: Titulaire = {
        id: newId("titulaire"),
        nom,
        createdAt: new Date().toISOString(),
      };
      return changeWithAnswer([portfolio], ({ titulaires }) => {
        // Judged on the list that the update receives, not on one read earlier: a holder added in
        // between still counts.
        if (isHolderNameTaken(nom, titulaires)) {
          return { answer: refuse("ownerNameExists", { label: nom }) };
        }
        return {
          answer: { ok: true, id: added.id },
          changes: [{ titulaires: [...titulaires, added] }],
        };
      });
    },

    renameTitulaire: async (id, name) => {
      const nom = name.trim();
      if (!nom) return refuse("ownerNameEmpty");
      return changeWithAnswer([portfolio], ({ titulaires }) => {
        if (!titulaires.some((titulaire) => titulaire.id === id)) {
          return { answer: refuse("ownerNotFound") };
        }
        // A name equal to the one shown leaves the record as it was, and the answer is still ok.
        const renamed = titulaires.map((titulaire) =>
          // Left as it is shown, the default holder's name goes on following the language.
          titulaire.id === id && nom !== titulaireDisplayName(titulaire)
            ? { ...titulaire, nom }
            : titulaire,
        );
        return { answer: { ok: true }, changes: [{ titulaires: renamed }] };
      });
    },

    deleteTitulaire: async (id) => {
      if (id === DEFAULT_TITULAIRE_ID) {
        return {
          ok: false,
          error: "Le titulaire « Moi » ne peut pas être supprimé (titulaire par défaut).",
        };
      }
      // The wealth items and liabilities are taken in just to be counted. Changes follow the order
      // of the documents, so the single one returned goes to the portfolio.
      return changeWithAnswer(
        [portfolio, wealthStore.document, liabilitiesStore.document],
        ({ accounts, titulaires, activeTitulaireId }, { items }, { liabilities }) => {
          if (!titulaires.some((titulaire) => titulaire.id === id)) {
            return { answer: refuse("ownerNotFound") };
          }
          // Two accounts, one savings item and one loan make 4, and the refusal names that number.
          // Deleting goes on only at 0, so nothing is left with an owner that is gone.
          const count =
            accountsOfOwner(accounts, titulaires, id).length +
            [...items, ...liabilities].filter((item) => itemOwnerId(item, titulaires) === id)
              .length;
          if (count > 0) return { answer: refuse("ownerHasAccounts", { count }) };
          // When the deleted holder was the selected one, the selection falls back to the whole
          // household rather than keep an id that is no longer in the list.
          const left = {
            titulaires: titulaires.filter((titulaire) => titulaire.id !== id),
            activeTitulaireId: activeTitulaireId === id ? ALL_TITULAIRES : activeTitulaireId,
          };
          return { answer: { ok: true }, changes: [left] };
        },
      );
    },

    setActiveTitulaire: (id) => {
      const isKnown = get().titulaires.some((titulaire) => titulaire.id === id);
      // The household's value is let through without being looked up among the holders.
      if (id === ALL_TITULAIRES || isKnown) set({ activeTitulaireId: id });
    },
  };
}
