/*
 * The parts of a row and the props that the different views of the comparison share, so that
 * ticking, starring and opening work alike in each. No part keeps state: it draws what it is given
 * and reports upwards, or calls the favourites and the detail view directly. Selection is by
 * position key and not by ticker, so the same security in two accounts can be ticked apart.
 */
import { Star } from "lucide-react";
import { useTranslation } from "react-i18next";
import { positionKey } from "../../../core/portfolio/lines/lines";
import { alertSaveFailure } from "../../../core/requests/saveFailure";
import { shownTicker } from "../../../core/valuation/shownTicker";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { Badge } from "../../../ui/Badge";
import { Checkbox } from "../../../ui/Checkbox";
import { IconButton } from "../../../ui/IconButton";
import { toggleFavorite } from "../../ai/analysis/favorites";
import { openPositionDetail } from "../../requests/openers";
import { researchInstrument } from "../research";
import type { CompareColumn, CompareContext, CompareSort } from "./columns";

/** What the table and the phone's list are given alike. */
export interface CompareListProps {
  rows: readonly ValuedPosition[];
  columns: readonly CompareColumn[];
  context: CompareContext;
  favorites: ReadonlySet<string>;
  /**
   * Keys as positionKey makes them. It may hold keys of rows that aren't in the list at the
   * moment.
   */
  selectedKeys: ReadonlySet<string>;
  /**
   * Takes a list, so that one row and the whole list go through the same call.
   */
  onSelect: (keys: readonly string[], isSelected: boolean) => void;
  sort: CompareSort;
  onSort: (columnId: string) => void;
}

/**
 * The parent works out both flags for each row, so a row needn't receive the whole sets and
 * changes only when its own flags do.
 */
export interface CompareRowProps
  extends Pick<CompareListProps, "columns" | "context" | "onSelect"> {
  line: ValuedPosition;
  isFavorite: boolean;
  isSelected: boolean;
}

/**
 * What is held opens its detail view. What isn't held is researched instead, a promise that nobody
 * here waits for.
 */
export function openCompared(line: ValuedPosition): void {
  if (line.horsPortefeuille) void researchInstrument(line);
  else openPositionDetail(line);
}

export function SelectRow({ line, isSelected, onSelect }: CompareRowProps) {
  const { t } = useTranslation();
  return (
    <Checkbox
      label={
        <span className="sr-only">
          {t("compareTab.ariaSelectRow", { ticker: shownTicker(line) })}
        </span>
      }
      checked={isSelected}
      onChange={(checked) => onSelect([positionKey(line)], checked)}
      className="gap-0"
    />
  );
}

type SelectAllProps = Pick<CompareListProps, "rows" | "selectedKeys" | "onSelect">;

/** Ticks the rows in sight; those that a filter hides keep their tick. */
export function SelectAll({ rows, selectedKeys, onSelect }: SelectAllProps) {
  const { t } = useTranslation();
  const keys = rows.map(positionKey);
  const total = keys.length;
  // Counts only the given rows, so keys ticked behind a filter don't make the box look partly
  // ticked.
  const count = keys.filter((key) => selectedKeys.has(key)).length;
  // An empty list would otherwise count as fully ticked, 0 of 0. With 2 of 5 ticked the box is
  // partly ticked, and a click ticks all 5; a further click unticks those 5.
  const isAll = total > 0 && count === total;
  const title = isAll
    ? "selectAllTitleAll"
    : count > 0
      ? "selectAllTitleSome"
      : "selectAllTitleNone";
  return (
    <span title={t(`compareTab.${title}`, { count, total })}>
      <Checkbox
        label={
          <span className="sr-only">
            {t(`compareTab.${isAll ? "ariaDeselectAll" : "ariaSelectAll"}`, { count: total })}
          </span>
        }
        checked={isAll}
        isPartly={count > 0 && !isAll}
        onChange={() => onSelect(keys, !isAll)}
        className="gap-0"
      />
    </span>
  );
}

/**
 * Doesn't flip the star itself: the new state comes back through isFavorite. A failed save is
 * caught and reported, as it would otherwise end as an unhandled rejection.
 */
export function FavoriteStarButton({ line, isFavorite }: CompareRowProps) {
  const { t } = useTranslation();
  return (
    <IconButton
      label={t(`compareTab.${isFavorite ? "favRemove" : "favAdd"}`)}
      aria-pressed={isFavorite}
      onClick={() => void toggleFavorite(line).catch(alertSaveFailure)}
    >
      <Star aria-hidden size={16} className={isFavorite ? "fill-warning text-warning" : ""} />
    </IconButton>
  );
}

export function OutsideBadge() {
  const { t } = useTranslation();
  return <Badge className="shrink-0">{t("compareTab.badgeOutOfPortfolio")}</Badge>;
}
