/*
 * Lays out the allocation: a warning about concentration on top, then one card for the classes of
 * assets and one for the sectors. The threshold and the targets come from the settings in the
 * portfolio store, and changes go back through keepSettings, so the cards get their new values
 * from the store and keep none themselves.
 */
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { keepSettings } from "../../../core/portfolio/keepSettings";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import {
  clampConcentrationThreshold,
  DEFAULT_CONCENTRATION_THRESHOLD,
} from "../../../core/settings/normalize";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { AllocationTargetCard } from "./AllocationTargetCard";
import type { AllocationDimension, AllocationTargets } from "./allocationMaths";
import { ConcentrationCard } from "./ConcentrationCard";
import { withTargets } from "./targets";

const TEXTS = "allocation";

/** How the value is spread, beside the spread that the user aims at. It describes and never advises. */
export function AllocationTab({ positions }: { positions: readonly ValuedPosition[] }) {
  const { t } = useTranslation();
  const { targetAllocation, concentrationThresholdPct } = useStore(
    portfolioStore,
    (state) => state.settings,
  );
  // Clamped before it is stored, whatever the card sends.
  const changeThreshold = (threshold: number) =>
    void keepSettings({ concentrationThresholdPct: clampConcentrationThreshold(threshold) });
  // Takes the dimension first and gives the handler for its card. The update is a function of the
  // current settings, so saving the sectors builds on the classes as they are stored by then, not
  // as they were at the last render. An empty map of targets removes the dimension.
  const changeTargets = (dimension: AllocationDimension) => (targets: AllocationTargets) =>
    void keepSettings(({ targetAllocation: current }) => ({
      targetAllocation: withTargets(current, dimension, targets),
    }));
  return (
    <div className="space-y-6">
      <ConcentrationCard
        positions={positions}
        threshold={concentrationThresholdPct ?? DEFAULT_CONCENTRATION_THRESHOLD}
        onChangeThreshold={changeThreshold}
      />
      <p className="text-muted">{t(`${TEXTS}.intro`)}</p>
      <div className="grid items-start gap-4 lg:grid-cols-2">
        <AllocationTargetCard
          dimension="classeActif"
          title={t(`${TEXTS}.titleClasseActif`)}
          positions={positions}
          targets={targetAllocation?.classeActif}
          onChange={changeTargets("classeActif")}
        />
        <AllocationTargetCard
          dimension="secteur"
          title={t(`${TEXTS}.titleSecteur`)}
          positions={positions}
          targets={targetAllocation?.secteur}
          onChange={changeTargets("secteur")}
        />
      </div>
    </div>
  );
}
