/*
 * Draws the charts of one account, and the dialog that shows a sector's positions. In a PEA, a
 * click on a segment opens the position itself. In other accounts it stores the sector's key,
 * which opens the dialog, and a position chosen there closes it and opens that position's detail.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import type { Account } from "../../../core/accounts/records";
import { accountDisplayLabel } from "../../../core/accounts/rules";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { openPositionDetail } from "../openers";
import { accountKindOf } from "./accountKinds";
import { EvolutionCard, RepartitionChart, SectorDrilldownDialog } from "./places";

interface AccountChartsProps {
  account: Account;
  listedLines: ValuedPosition[];
  /**
   * The dialog receives these for every kind of account, the two charts only outside a PEA.
   */
  linesByState: ValuedPosition[];
}

/** A PEA is told by its securities, other accounts by their sectors. */
export function AccountCharts({ account, listedLines, linesByState }: AccountChartsProps) {
  const { t } = useTranslation();
  const fxRates = useStore(portfolioStore, (state) => state.fxRates);
  // Also serves as the dialog's open state: null means closed.
  const [sectorKey, setSectorKey] = useState<string | null>(null);
  const isPea = accountKindOf(account.type) === "pea";
  const lines = isPea ? listedLines : linesByState;
  // A segment's key may match no line's name, and find then gives undefined: the click does
  // nothing.
  const openLine = (line: ValuedPosition | undefined) => {
    if (line) openPositionDetail(line);
  };
  return (
    <div className="grid gap-4 empty:hidden md:grid-cols-2">
      <RepartitionChart
        positions={lines}
        groupBy={isPea ? "ticker" : "secteur"}
        height={320}
        onSegmentClick={({ key }) =>
          isPea ? openLine(lines.find((line) => line.nom === key)) : setSectorKey(key)
        }
      />
      <EvolutionCard
        positions={lines}
        fxRates={fxRates}
        title={t("accountDetail.evolution.title", { label: accountDisplayLabel(account) })}
        height={isPea ? 280 : 320}
      />
      <SectorDrilldownDialog
        open={sectorKey !== null}
        onClose={() => setSectorKey(null)}
        sectorKey={sectorKey}
        allPositions={linesByState}
        onSelectPosition={(line) => {
          setSectorKey(null);
          openLine(line);
        }}
      />
    </div>
  );
}
