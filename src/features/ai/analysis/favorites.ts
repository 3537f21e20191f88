/*
 * Answers whether a security is marked as a favourite, and sets or flips that mark. Matching goes
 * through securityOfFind, which turns each stored record into a ticker and a currency that
 * findSecurity can compare with a portfolio line. The plain functions take the records as an
 * argument, while the hook and toggleFavorite read them from analysisStore.
 */
import { useStore } from "zustand";
import { MISSING } from "../../../core/format/locale";
import {
  findSecurity,
  isSameSecurity,
  type SecurityName,
} from "../../../core/reference/securities";
import { knownFigure, type ValuedPosition } from "../../../core/valuation/valuation";
import { analysisStore } from "./analysisStore";
import type { Pepite } from "./records";
import { securityOfFind } from "./thematicFinds";

export function findPepite(pepites: readonly Pepite[], security: SecurityName): Pepite | undefined {
  // The record travels beside its ticker and devise, so that the match leads back to the whole
  // pepite.
  const named = pepites.map((pepite) => ({ ...securityOfFind(pepite), pepite }));
  return findSecurity(named, security)?.pepite;
}

export function isPepiteFavorite(pepites: readonly Pepite[], security: SecurityName): boolean {
  return findPepite(pepites, security)?.favorite === true;
}

/** The tickers of the favourites, as they and these positions write them. */
export function favoriteTickerSet(
  pepites: readonly Pepite[],
  positions: readonly SecurityName[],
): ReadonlySet<string> {
  const favorites = pepites.filter(({ favorite }) => favorite).map(securityOfFind);
  const held = positions.filter((line) => findSecurity(favorites, line));
  return new Set([...favorites, ...held].map(({ ticker }) => ticker));
}

/** Each once, in the order in which they were marked. */
export function favoritesNotInPortfolio(
  pepites: readonly Pepite[],
  positions: readonly SecurityName[],
): Pepite[] {
  // A copy, because accepted favourites are pushed onto it: a second record of the same security
  // is then refused like one that is held.
  const listed = [...positions];
  return pepites.filter((pepite) => {
    const security = securityOfFind(pepite);
    if (!pepite.favorite || pepite.ignored) return false;
    if (listed.some((line) => isSameSecurity(line, security))) return false;
    listed.push(security);
    return true;
  });
}

type FavoriteLine = Pick<
  ValuedPosition,
  "ticker" | "nom" | "secteur" | "devise" | "coursActuel" | "coursActuelDevise" | "quoteDisponible"
>;

/** The favourites are one list for the whole application. */
export function useIsFavorite(line: SecurityName): boolean {
  return useStore(analysisStore, ({ pepites }) => isPepiteFavorite(pepites, line));
}

export async function toggleFavorite(line: FavoriteLine): Promise<void> {
  const { pepites, toggleFavoritePepite, addPepiteAsFavorite } = analysisStore.getState();
  const known = findPepite(pepites, line);
  if (known) {
    // The ticker of the record goes to the store, as the line may write the same security
    // differently.
    await toggleFavoritePepite(known.ticker);
    return;
  }
  const { ticker, nom, secteur = "", coursActuelDevise } = line;
  // The currency is part of the text because securityOfFind reads it back from there: "58.2 EUR"
  // gives EUR. Without a known price, MISSING stands before the currency.
  const cours_estime = `${knownFigure(line, "coursActuel") ?? MISSING} ${coursActuelDevise}`;
  await addPepiteAsFavorite({ ticker, nom, secteur, cours_estime });
}
