import { useEffect } from "react";
import { useStore } from "zustand";
import { liabilitiesStore } from "./liabilitiesStore";
import { wealthStore } from "./wealthStore";

/**
 * What the household owns outside the portfolio and what it owes, whoever is being looked at.
 * Any screen may be the first of a visit, so whoever shows them has them read.
 */
export function useWealth() {
  const items = useStore(wealthStore, (state) => state.items);
  const liabilities = useStore(liabilitiesStore, (state) => state.liabilities);
  useEffect(() => {
    void wealthStore.getState().init();
    void liabilitiesStore.getState().init();
  }, []);
  return { items, liabilities };
}
