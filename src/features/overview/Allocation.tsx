/*
 * Lays out the sector breakdown and the evolution chart, stacked on narrow screens and side by
 * side on wide ones. Both get the same positions, so they describe the same holdings. The sector
 * card has its heading written here, while the evolution card is given its title as a prop.
 */
import { useTranslation } from "react-i18next";
import type { ValuedPosition } from "../../core/valuation/valuation";
import { Card, CardContent } from "../../ui/Card";
import { EvolutionCard } from "../allocation/EvolutionCard";
import { SectorBreakdown } from "../allocation/SectorBreakdown";

/** The charts of the overview. */
export function Allocation({ positions }: { positions: readonly ValuedPosition[] }) {
  const { t } = useTranslation();
  return (
    <div className="grid grid-cols-1 gap-4 lg:grid-cols-2">
      <Card>
        <CardContent className="space-y-3">
          <header>
            <h2 className="text-lg font-semibold">{t("synthese.sections.sectorBreakdown")}</h2>
            <p className="text-sm text-muted">{t("synthese.sections.sectorBreakdownHint")}</p>
          </header>
          <SectorBreakdown positions={positions} />
        </CardContent>
      </Card>
      <EvolutionCard positions={positions} title={t("synthese.sections.evolution30d")} />
    </div>
  );
}
