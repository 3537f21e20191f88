/*
 * Shows the best and the worst positions as two ranked lists and opens a position's detail from
 * its row. The ranking comes from bestAndWorst, which leaves out lines at zero and lines without a
 * price. A side can therefore be empty even when there are positions, and then shows a dash.
 */
import { useTranslation } from "react-i18next";
import { formatPercent, withSign } from "../../core/format/numbers";
import { useDisplayCurrency } from "../../core/valuation/hooks";
import type { ValuedPosition } from "../../core/valuation/valuation";
import { Card, CardHeader, CardTitle } from "../../ui/Card";
import { ListRow, RowList } from "../../ui/Table";
import { positionCaption } from "../positions/accountTag";
import { openPositionDetail } from "../requests/openers";
import { bestAndWorst } from "./figures";

export function PerformerLists({ positions }: { positions: readonly ValuedPosition[] }) {
  const { t } = useTranslation();
  // The sides needn't be equally long: changes of 12, 3, 0 and -9 put two lines on the left and
  // one on the right.
  const { best, worst } = bestAndWorst(positions);
  return (
    <div className="grid grid-cols-1 gap-4 lg:grid-cols-2">
      <PerformerList
        title={t("synthese.sections.topPerformers")}
        lines={best}
        all={positions}
        color="text-gain"
      />
      <PerformerList
        title={t("synthese.sections.topLosers")}
        lines={worst}
        all={positions}
        color="text-loss"
      />
    </div>
  );
}

interface PerformerListProps {
  title: string;
  lines: readonly ValuedPosition[];
  /** Also those that aren't listed. */
  all: readonly ValuedPosition[];
  /**
   * A Tailwind class that the caller writes out in full, because Tailwind finds classes by
   * scanning the source for whole names.
   */
  color: string;
}

/**
 * Where a line has no id its key is made of account and ticker, so that pair has to be unique
 * among the listed lines without an id.
 */
function PerformerList({ title, lines, all, color }: PerformerListProps) {
  return (
    <Card>
      <CardHeader>
        <CardTitle>{title}</CardTitle>
      </CardHeader>
      {lines.length === 0 && <p className="p-4 text-muted">—</p>}
      <RowList>
        {lines.map((line, index) => (
          <TopPerformerRow
            key={line.id ?? `${line.compteId} ${line.ticker}`}
            position={line}
            rank={index + 1}
            caption={positionCaption(line, all)}
            color={color}
          />
        ))}
      </RowList>
    </Card>
  );
}

interface TopPerformerRowProps {
  position: ValuedPosition;
  rank: number;
  caption: string;
  color: string;
}

/**
 * The title falls back to nom when libelle is empty as well as when it is missing; the tooltip
 * uses nom in both cases.
 */
function TopPerformerRow({ position, rank, caption, color }: TopPerformerRowProps) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const { nom, libelle, plusValuePct, plusValueEUR } = position;
  return (
    <ListRow
      icon={<span className="w-6 text-sm text-muted tabular-nums">#{rank}</span>}
      title={<span title={t("synthese.openDetailFor", { name: nom })}>{libelle || nom}</span>}
      detail={caption}
      value={<span className={color}>{formatPercent(plusValuePct)}</span>}
      valueDetail={withSign(plusValueEUR, format)}
      onOpen={() => openPositionDetail(position)}
    />
  );
}
