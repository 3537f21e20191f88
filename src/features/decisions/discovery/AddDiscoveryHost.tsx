import { useStore } from "zustand";
import { lazy } from "../../../ui/lazy";
import { addToPortfolioStore, closeAddToPortfolio } from "../../requests/openers";

const AddDiscoveryDialog = lazy(() =>
  import("./AddDiscoveryDialog").then((module) => ({ default: module.AddDiscoveryDialog })),
);

/** Draws the purchase that the detail of a researched instrument asks for. */
export function AddDiscoveryHost() {
  const found = useStore(addToPortfolioStore, (state) => state.shown);
  if (!found) return null;
  return <AddDiscoveryDialog key={found.ticker} found={found} onClose={closeAddToPortfolio} />;
}
