/*
 * Draws the two chart cards of an account page, a breakdown and an evolution, both from one list
 * of lines. The kind of account picks the list and the breakdown: listed lines by security for a
 * PEA, with segments that open a position, and linesByState by sector otherwise. The memo skips a
 * render while the account and both arrays keep their references, so a caller that rebuilds the
 * arrays each time loses its benefit.
 */
import { memo } from "react";
import { useTranslation } from "react-i18next";
import type { Account } from "../../../core/accounts/records";
import { accountDisplayLabel } from "../../../core/accounts/rules";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { Card, CardContent } from "../../../ui/Card";
import { EvolutionCard } from "../../allocation/EvolutionCard";
import { RepartitionChart } from "../../allocation/RepartitionChart";
import { SectorBreakdown } from "../../allocation/SectorBreakdown";
import { openPositionDetail } from "../../requests/openers";
import { accountKindOf } from "../accountKinds";

interface AccountChartsProps {
  account: Account;
  listedLines: ValuedPosition[];
  linesByState: ValuedPosition[];
}

/** A PEA is told by its securities, other accounts by their sectors. */
export const AccountCharts = memo(function AccountCharts({
  account,
  listedLines,
  linesByState,
}: AccountChartsProps) {
  const { t } = useTranslation();
  const isPea = accountKindOf(account.type) === "pea";
  const lines = isPea ? listedLines : linesByState;
  // A segment is matched to a line by its nom. The first match opens, and a key that belongs to no
  // line does nothing.
  const openSecurity = (name: string) => {
    const line = lines.find(({ nom }) => nom === name);
    if (line) openPositionDetail(line);
  };
  // Tested on the chosen list, and after the hook, which must run on each render.
  if (lines.length === 0) return null;
  return (
    <div className="grid grid-cols-1 gap-4 lg:grid-cols-2">
      <Card>
        <CardContent className="space-y-3">
          <h2 className="text-lg font-semibold">
            {t(`accountDetail.repartition.${isPea ? "title" : "titleBySector"}`)}{" "}
            <span className="text-sm font-normal text-muted">
              {t(`accountDetail.repartition.${isPea ? "hint" : "hintBySector"}`)}
            </span>
          </h2>
          {isPea ? (
            <RepartitionChart positions={lines} onSegmentClick={({ key }) => openSecurity(key)} />
          ) : (
            <SectorBreakdown positions={lines} />
          )}
        </CardContent>
      </Card>
      <EvolutionCard
        positions={lines}
        title={t("accountDetail.evolution.title", { label: accountDisplayLabel(account) })}
      />
    </div>
  );
});
