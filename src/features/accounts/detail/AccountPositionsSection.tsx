/*
 * Shows one titled list of positions with its count, its total, a button for batch analysis and
 * one for adding a line. Everything specific to a kind of line comes in through the props, so the
 * same section serves them all. The count, the total, the analysis and the table all work on the
 * same positions array, so they agree with each other. When that array is empty, a framed text
 * takes the place of the table.
 */
import { Plus } from "lucide-react";
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { useDisplayCurrency } from "../../../core/valuation/hooks";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { Button } from "../../../ui/Button";
import { BatchAnalysisButton } from "../../ai/batch/BatchAnalysisButton";
import { PortfolioTable } from "../../positions/PortfolioTable";

interface AccountPositionsSectionProps {
  icon: ReactNode;
  title: string;
  /** Open and closed. */
  positions: ValuedPosition[];
  /** Under this name the table remembers its sort. */
  tableId: string;
  /**
   * Takes away only the add button; the analysis button and the table stay.
   */
  archived: boolean;
  showSecteur: boolean;
  /**
   * Called without arguments: the caller has already bound what kind of line is to be added.
   */
  onAdd: () => void;
  emptyText: string;
}

/** The lines of one kind that the account holds. */
export function AccountPositionsSection({
  icon,
  title,
  positions,
  tableId,
  archived,
  showSecteur,
  onAdd,
  emptyText,
}: AccountPositionsSectionProps) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  // Summed in euros, since the lines may be in different currencies, and formatted for display
  // only afterwards. Closed lines count with whatever value they carry, and an empty list gives 0.
  const totalEur = positions.reduce((total, line) => total + line.valeurTotaleEUR, 0);
  return (
    <section>
      <div className="mb-3 flex flex-wrap items-center gap-2 break-after-avoid">
        <div className="flex min-w-0 flex-1 flex-wrap items-center gap-x-4">
          <h2 className="flex items-center gap-2 text-lg font-semibold">
            <span aria-hidden className="text-muted">
              {icon}
            </span>
            {title}
            <span className="rounded-full bg-raised px-2 py-0.5 text-xs font-medium text-muted">
              {positions.length}
            </span>
          </h2>
          <p className="text-sm text-muted">
            {t("accountDetail.section.total")}{" "}
            <strong className="text-text tabular-nums">{format(totalEur)}</strong>
          </p>
        </div>
        <BatchAnalysisButton positions={positions} />
        {!archived && (
          <Button
            size="sm"
            title={t("accountDetail.section.addTooltip", { title: title.toLowerCase() })}
            onClick={onAdd}
          >
            <Plus aria-hidden size={16} />
            {t("accountDetail.section.add")}
          </Button>
        )}
      </div>
      {positions.length > 0 ? (
        <PortfolioTable positions={positions} tableId={tableId} showSecteur={showSecteur} />
      ) : (
        <p className="rounded-xl border border-dashed border-border px-6 py-8 text-center text-muted">
          {emptyText}
        </p>
      )}
    </section>
  );
}
