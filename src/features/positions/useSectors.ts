/*
 * Joins three sector lists into one without repeats. An id keeps the place where it first appears,
 * and getSectorInfo, which also gets the custom sectors, settles what is returned for it.
 */
import { useMemo } from "react";
import { useStore } from "zustand";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import {
  BUILTIN_SECTORS,
  EXTRA_SECTORS,
  getSectorInfo,
  type Sector,
} from "../../core/reference/sectors";

/** Built-in sectors, the user's own, then those that only the search gives. */
export function useSectors(): Sector[] {
  const customSectors = useStore(portfolioStore, (state) => state.customSectors);
  return useMemo(() => {
    const known = [...BUILTIN_SECTORS, ...customSectors, ...EXTRA_SECTORS];
    const ids = new Set(known.map(({ id }) => id));
    return [...ids].map((id) => getSectorInfo(id, customSectors));
  }, [customSectors]);
}
