/*
 * Changes the flags on found instruments and adds ones that the user marks by hand. Favourites
 * have no list of their own: they are records of `pepiteList` with a flag, and `analysisStore`
 * spreads these actions into itself. Most actions go through `changePepites`; only a favourite
 * that isn't listed yet adds a record.
 */
import { guardDemoWrite } from "../../../core/portfolio/demo/demoGuards";
import { pepiteList } from "./documents";
import type { Pepite } from "./records";

export type NewFavorite = Pick<Pepite, "ticker" | "nom" | "secteur"> & { cours_estime?: string };

export interface FavoriteActions {
  toggleFavoritePepite: (ticker: string) => Promise<void>;
  addPepiteAsFavorite: (favorite: NewFavorite) => Promise<void>;
  bulkRemoveFromFavorites: (tickers: readonly string[]) => Promise<void>;
  ignorerPepite: (ticker: string) => Promise<void>;
  marquerPepiteAjoutee: (ticker: string) => Promise<void>;
}

/**
 * Tickers must match exactly, including case. One that isn't in the list changes nothing, and the
 * other records keep their identity.
 */
function changePepites(tickers: readonly string[], changes: Partial<Pepite>): Promise<void> {
  return pepiteList
    .getState()
    .update((pepites) =>
      pepites.map((pepite) =>
        tickers.includes(pepite.ticker) ? { ...pepite, ...changes } : pepite,
      ),
    );
}

const find = (ticker: string) =>
  pepiteList.getState().pepites.find((pepite) => pepite.ticker === ticker);

/** What the user does with the instruments that were found or marked. */
export const favoriteActions: FavoriteActions = {
  toggleFavoritePepite: async (ticker) => {
    if (guardDemoWrite()) return;
    // Marking also lifts `ignored`, so an instrument isn't both at once; unmarking leaves that
    // flag alone.
    const changes = find(ticker)?.favorite
      ? { favorite: false }
      : { favorite: true, ignored: false };
    await changePepites([ticker], changes);
  },
  addPepiteAsFavorite: async ({ ticker, nom, secteur, cours_estime = "" }) => {
    // A known instrument keeps its stored name, sector and reason; the values passed in are used
    // only for a new record.
    if (find(ticker)) {
      await changePepites([ticker], { favorite: true, ignored: false });
      return;
    }
    const added: Pepite = {
      ticker,
      nom,
      secteur,
      cours_estime,
      raison: "",
      potentiel: "",
      date_detection: new Date().toISOString(),
      origine: "manuel",
      favorite: true,
    };
    await pepiteList.getState().update((pepites) => [...pepites, added]);
  },
  bulkRemoveFromFavorites: async (tickers) => {
    // An empty selection causes no write.
    if (tickers.length > 0) await changePepites(tickers, { favorite: false });
  },
  // The record stays in the list with its flag, so a later thematic search finds its ticker there
  // and doesn't add it again.
  ignorerPepite: (ticker) => changePepites([ticker], { ignored: true }),
  marquerPepiteAjoutee: (ticker) => changePepites([ticker], { added: true }),
};
