/*
 * Renders a collapsible list of bricks grouped by family, each with a switch that includes it or
 * leaves it out. The open state is local, but the inclusion flags belong to the caller: a click
 * hands the brick to onBasculer, and the row changes once new briques arrive as props. The
 * header's count comes from the same flags and stays visible while the list is folded.
 */
import { ChevronDown, ChevronRight, Square, SquareCheck } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { mergeClassNames } from "../../../core/format/classNames";
import { CAPITAL_FAMILIES, type CapitalBrick } from "../engine/perimeter";

/**
 * Amounts are in euros until fmtMoney turns them into text. exclusEUR is not summed from the
 * bricks here, so the caller has to keep it in step with the inclus flags.
 */
interface CapitalPerimeterPanelProps {
  briques: readonly CapitalBrick[];
  exclusEUR: number;
  onBasculer: (brick: CapitalBrick) => void;
  fmtMoney: (amountEur: number) => string;
}

/** Lets the user choose which of his accounts and assets the projection lives on. */
export function CapitalPerimeterPanel({
  briques,
  exclusEUR,
  onBasculer,
  fmtMoney,
}: CapitalPerimeterPanelProps) {
  const { t } = useTranslation();
  const [isOpen, setIsOpen] = useState(false);
  // Must stay after the hooks, which React needs in the same order on each render, even when
  // briques goes from empty to filled.
  if (briques.length === 0) return null;
  const Chevron = isOpen ? ChevronDown : ChevronRight;
  const count = briques.filter(({ inclus }) => inclus).length;
  // Walking CAPITAL_FAMILIES fixes the order of the groups, and briques keeps its own order within
  // each. Families without a brick are dropped so that no lone heading appears.
  const families = CAPITAL_FAMILIES.map((family) => ({
    family,
    bricks: briques.filter(({ famille }) => famille === family),
  })).filter(({ bricks }) => bricks.length > 0);

  return (
    <div data-testid="perimetre-capital" className="rounded-lg border border-border">
      <button
        type="button"
        data-testid="perimetre-capital-toggle"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
        className="flex min-h-11 w-full items-center gap-2 px-3 py-2 text-left"
      >
        <Chevron aria-hidden size={16} className="shrink-0 text-muted" />
        <span className="font-medium">{t("projection.perimetre.title")}</span>
        <span className="ml-auto text-right text-sm text-muted">
          {t("projection.perimetre.summary", { count, total: briques.length })}
        </span>
      </button>
      {isOpen && (
        <div className="space-y-3 border-t border-border p-3">
          <p className="text-sm text-muted">{t("projection.perimetre.intro")}</p>
          {families.map(({ family, bricks }) => (
            <div key={family}>
              <h3 className="text-sm font-medium text-muted">
                {t(`projection.perimetre.familles.${family}`)}
              </h3>
              {bricks.map((brick) => {
                // Capitalised because JSX treats a lowercase tag as an HTML element.
                const Box = brick.inclus ? SquareCheck : Square;
                // An excluded brick keeps its row, muted and with the amount struck through, so
                // that it can be switched back on.
                return (
                  <button
                    key={brick.id}
                    type="button"
                    role="switch"
                    aria-checked={brick.inclus}
                    data-testid={`perimetre-brique-${brick.id}`}
                    onClick={() => onBasculer(brick)}
                    className={mergeClassNames(
                      "flex min-h-11 w-full items-center gap-2 text-left",
                      !brick.inclus && "text-muted",
                    )}
                  >
                    <Box aria-hidden size={18} className="shrink-0 text-brand" />
                    <span className="min-w-0 flex-1 truncate">{brick.label}</span>
                    <span
                      className={mergeClassNames("tabular-nums", !brick.inclus && "line-through")}
                    >
                      {fmtMoney(brick.montantEUR)}
                    </span>
                  </button>
                );
              })}
            </div>
          ))}
          {exclusEUR > 0 && (
            <p data-testid="perimetre-exclus" className="text-sm text-muted">
              {t("projection.perimetre.excluded", { montant: fmtMoney(exclusEUR) })}
            </p>
          )}
        </div>
      )}
    </div>
  );
}
