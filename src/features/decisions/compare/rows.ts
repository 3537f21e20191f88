/*
 * Decides which positions are compared. Favourites and the account come first, then the sector and
 * the profile, and the typed query last, each narrowing what the step before left. Only the
 * favourites filter can also add rows, namely favourites that aren't held. The sources are never
 * changed: a step either passes an array on or makes a new one.
 */
import { positionAccountId } from "../../../core/accounts/rules";
import { foldText } from "../../../core/format/text";
import type { Fundamentals } from "../../../core/market/fundamentals";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { applyPortfolioFilters, type CompanyProfile } from "../../positions/filters";
import { classifyJunior } from "../../scoring/juniorClassification";

export interface CompareFilters {
  query: string;
  /** Without effect while there is no favourite. */
  favoritesOnly: boolean;
  /** None for all of them. */
  accountId?: string | undefined;
  sector?: string | undefined;
  profile?: CompanyProfile | undefined;
}

export interface CompareSources {
  positions: readonly ValuedPosition[];
  /** Records of the favourites that nobody here holds. */
  nonHeldFavorites: readonly ValuedPosition[];
  /** Tickers, as the rows write them. */
  favorites: ReadonlySet<string>;
  fundamentals: Readonly<Record<string, Fundamentals>>;
}

/**
 * Compares exactly, without folding case, so both sides must write the ticker alike.
 */
export function isFavoriteTicker(ticker: string, favorites: ReadonlySet<string>): boolean {
  return favorites.has(ticker);
}

/** A security held in two accounts counts twice, as it shows. */
export function countFavorites({ positions, nonHeldFavorites, favorites }: CompareSources): number {
  const held = positions.filter(({ ticker }) => isFavoriteTicker(ticker, favorites));
  // The favourites that aren't held are added without a check, as that list holds nothing else.
  return held.length + nonHeldFavorites.length;
}

function filterPositionsByQuery(
  positions: readonly ValuedPosition[],
  query: string,
): readonly ValuedPosition[] {
  const typed = foldText(query);
  // A query that folds to nothing filters nothing.
  if (!typed) return positions;
  // One match among the ticker, the name and the label is enough; a missing label counts as empty
  // text and matches no query.
  return positions.filter(({ ticker, nom, libelle = "" }) =>
    [ticker, nom, libelle].some((text) => foldText(text).includes(typed)),
  );
}

export function compareRows(
  sources: CompareSources,
  { query, favoritesOnly, accountId, sector, profile }: CompareFilters,
): readonly ValuedPosition[] {
  const { positions, nonHeldFavorites, favorites, fundamentals } = sources;
  // Counts over all accounts, before any other filter, so the restriction stays on even where the
  // chosen account has no favourite; the list is then empty.
  const isRestricted = favoritesOnly && countFavorites(sources) > 0;
  let rows = positions;
  if (isRestricted) rows = rows.filter(({ ticker }) => isFavoriteTicker(ticker, favorites));
  // Favourites that aren't held belong to no account, so they join only while none is chosen. They
  // come in before the next step, so that the sector, the profile and the query apply to them as
  // well.
  if (accountId) rows = rows.filter((line) => positionAccountId(line) === accountId);
  else if (isRestricted) rows = [...rows, ...nonHeldFavorites];
  const ofKind = applyPortfolioFilters(rows, {
    secteur: sector,
    profil: profile,
    fundamentalsByTicker: fundamentals,
    classifyJuniorFn: classifyJunior,
  });
  return filterPositionsByQuery(ofKind, query);
}
