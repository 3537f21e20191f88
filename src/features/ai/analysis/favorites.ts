import { useStore } from "zustand";
import { normalizeTicker } from "../../../core/format/text";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { analysisStore } from "./analysisStore";
import type { Pepite } from "./records";

export function findPepite(pepites: readonly Pepite[], ticker: string): Pepite | undefined {
  const key = normalizeTicker(ticker);
  return pepites.find((pepite) => normalizeTicker(pepite.ticker) === key);
}

export function favoriteTickerSet(pepites: readonly Pepite[]): ReadonlySet<string> {
  const favorites = pepites.filter(({ favorite }) => favorite);
  return new Set(favorites.map(({ ticker }) => normalizeTicker(ticker)));
}

export function isFavoriteTicker(ticker: string, favorites: ReadonlySet<string>): boolean {
  return favorites.has(normalizeTicker(ticker));
}

/** Each once, in the order in which they were marked. */
export function favoritesNotInPortfolio(
  pepites: readonly Pepite[],
  positions: readonly Pick<ValuedPosition, "ticker">[],
): Pepite[] {
  const listed = new Set(positions.map(({ ticker }) => normalizeTicker(ticker)));
  return pepites.filter(({ ticker, favorite, ignored }) => {
    const key = normalizeTicker(ticker);
    if (!favorite || ignored || listed.has(key)) return false;
    listed.add(key);
    return true;
  });
}

/** The favourites are one list for the whole application. */
export function useIsFavorite(ticker: string): boolean {
  return useStore(analysisStore, ({ pepites }) => findPepite(pepites, ticker)?.favorite === true);
}

type FavoriteLine = Pick<ValuedPosition, "ticker" | "nom" | "secteur" | "coursActuel" | "devise">;

export async function toggleFavorite(line: FavoriteLine): Promise<void> {
  const { pepites, toggleFavoritePepite, addPepiteAsFavorite } = analysisStore.getState();
  const known = findPepite(pepites, line.ticker);
  if (known) {
    await toggleFavoritePepite(known.ticker);
    return;
  }
  const { ticker, nom, secteur = "", coursActuel, devise } = line;
  await addPepiteAsFavorite({ ticker, nom, secteur, cours_estime: `${coursActuel} ${devise}` });
}
