/*
 * Draws the cards for cash accounts, other assets and liabilities, all on one shared row layout.
 * Items pass through a common step that formats the value in their own currency and adds a
 * converted amount when that isn't the euro, while liabilities are worked out for a given day and
 * shown converted only. Cash cards are links; the other two are buttons that leave the editing to
 * their caller.
 */
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { Link } from "react-router";
import { useStore } from "zustand";
import { formatCurrency } from "../../../core/format/numbers";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { convertToEur } from "../../../core/reference/currencies";
import { useDisplayCurrency } from "../../../core/valuation/hooks";
import { liabilityRemainingAt } from "../../../core/wealth/loans";
import type { Liability, WealthItem } from "../../../core/wealth/records";
import { LiabilityTypeIcon, WealthCategoryIcon } from "../../../ui/WealthIcons";

/**
 * Shared by links and buttons. Full width and left alignment matter for the buttons, which would
 * otherwise shrink to their content and centre their text.
 */
const cardClass =
  "flex min-h-16 w-full items-center gap-3 rounded-xl border border-border bg-card px-4 py-3 text-left hover:border-field";

/** A checking or savings account, which leads to its monthly reconciliation. */
export function CashItemCard({ item }: { item: WealthItem }) {
  // A balance of exactly 0 takes the gain colour; only a negative one is shown as a loss.
  return (
    <Link to={`/comptes-courants/${item.id}`} className={cardClass}>
      <ItemLines item={item} valueClass={item.value >= 0 ? "text-gain" : "text-loss"} />
    </Link>
  );
}

/**
 * The value keeps the neutral text colour whatever its sign, unlike on a cash card.
 */
export function AssetItemCard({ item, onEdit }: { item: WealthItem; onEdit: () => void }) {
  const { t } = useTranslation();
  return (
    <button
      type="button"
      title={t("comptes.editAssetTitle")}
      onClick={onEdit}
      className={cardClass}
    >
      <ItemLines item={item} valueClass="text-text" />
    </button>
  );
}

function ItemLines({ item, valueClass }: { item: WealthItem; valueClass: string }) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  // Subscribing to the rates redraws the converted amount when they change.
  const fxRates = useStore(portfolioStore, (state) => state.fxRates);
  // The conversion goes to euros first, and format then renders that in the display currency. For
  // an item in euros the condition gives false, so the second line is left out.
  return (
    <CardLines
      icon={<WealthCategoryIcon category={item.category} size={20} />}
      label={item.label}
      detail={t(`patrimoine.category.${item.category}`)}
      value={<span className={valueClass}>{formatCurrency(item.value, item.devise)}</span>}
      valueDetail={
        item.devise !== "EUR" && (
          <span title={t("patrimoine.fxAtCurrentRate")}>
            ≈ {format(convertToEur(item.value, item.devise, fxRates))}
          </span>
        )
      }
    />
  );
}

/**
 * The day comes from the parent, so all cards of a list are reckoned for the same one.
 */
interface LiabilityCardProps {
  liability: Liability;
  today: string;
  onEdit: () => void;
}

export function LiabilityCard({ liability, today, onEdit }: LiabilityCardProps) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const fxRates = useStore(portfolioStore, (state) => state.fxRates);
  // Worked out from the loan for the given day. The amount is positive while something is owed, so
  // the minus sign is written by hand, and a loan paid down to 0 shows none.
  const remaining = liabilityRemainingAt(liability, today);
  return (
    <button
      type="button"
      title={t("comptes.editLiabilityTitle")}
      onClick={onEdit}
      className={cardClass}
    >
      <CardLines
        icon={<LiabilityTypeIcon type={liability.type} size={20} />}
        label={liability.label}
        detail={`${t(`patrimoine.creditType.${liability.type}`)} · ${t("patrimoine.remainingLabel")}`}
        value={
          <span className="text-loss">
            {remaining > 0 && "−"}
            {format(convertToEur(remaining, liability.devise, fxRates))}
          </span>
        }
      />
    </button>
  );
}

/**
 * A missing or false valueDetail draws no second line under the value.
 */
interface CardLinesProps {
  icon: ReactNode;
  label: string;
  detail: string;
  value: ReactNode;
  valueDetail?: ReactNode;
}

/**
 * The text column needs min-w-0 to shrink below its content, without which a long label wouldn't
 * truncate; shrink-0 keeps the amount whole. Spans are used throughout because a button may hold
 * only phrasing content.
 */
function CardLines({ icon, label, detail, value, valueDetail }: CardLinesProps) {
  return (
    <>
      <span className="text-muted">{icon}</span>
      <span className="min-w-0 flex-1">
        <span className="font-semibold text-text max-sm:line-clamp-2 sm:block sm:truncate">
          {label}
        </span>
        <span className="block text-sm text-muted">{detail}</span>
      </span>
      <span className="shrink-0 text-right tabular-nums">
        <span className="block text-lg font-semibold">{value}</span>
        {valueDetail && <span className="block text-sm text-muted">{valueDetail}</span>}
      </span>
    </>
  );
}
