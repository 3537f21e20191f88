/*
 * Draws the card in which the user ticks the columns of the comparison, one group of boxes per
 * category. It keeps no state of its own: a click passes the new choice to the parent, and the box
 * changes once the parent hands back other columns.
 */
import { X } from "lucide-react";
import { useTranslation } from "react-i18next";
import { Card, CardContent, CardTitle } from "../../../ui/Card";
import { Checkbox } from "../../../ui/Checkbox";
import { IconButton } from "../../../ui/IconButton";
import {
  COLUMN_CATEGORIES,
  COMPARE_COLUMNS,
  type CompareColumn,
  compareColumnCategoryLabel,
  compareColumnHint,
  compareColumnLabel,
  withColumnToggled,
} from "./columns";

interface CompareColumnPickerProps {
  /**
   * Looked up by identity, so these must be the very objects of COMPARE_COLUMNS and not copies, or
   * their boxes would stay empty.
   */
  shown: readonly CompareColumn[];
  /**
   * Gets the ids of the whole choice after the click, not just the one that was toggled.
   */
  onChange: (columnIds: string[]) => void;
  onClose: () => void;
}

/**
 * A column that is always on has a disabled box, and its tooltip says so in place of the usual
 * hint.
 */
export function CompareColumnPicker({ shown, onChange, onClose }: CompareColumnPickerProps) {
  const { t } = useTranslation();
  return (
    <Card>
      <div className="flex items-center justify-between py-2 pr-2 pl-4">
        <CardTitle>{t("compareTab.pickerTitle")}</CardTitle>
        <IconButton label={t("dialogs.common.close")} onClick={onClose}>
          <X aria-hidden size={20} />
        </IconButton>
      </div>
      <CardContent className="grid grid-cols-[repeat(auto-fit,minmax(8.5rem,1fr))] gap-4 pt-0">
        {COLUMN_CATEGORIES.map((category) => (
          <fieldset key={category}>
            <legend className="text-sm font-medium text-muted">
              {compareColumnCategoryLabel(category)}
            </legend>
            {COMPARE_COLUMNS.filter((column) => column.category === category).map((column) => (
              <div
                key={column.id}
                title={column.alwaysOn ? t("compareTab.colMandatory") : compareColumnHint(column)}
              >
                <Checkbox
                  label={compareColumnLabel(column)}
                  checked={shown.includes(column)}
                  disabled={column.alwaysOn}
                  onChange={() => onChange(withColumnToggled(shown, column.id))}
                />
              </div>
            ))}
          </fieldset>
        ))}
      </CardContent>
    </Card>
  );
}
