/*
 * Shows one select for each column role and lets the user reassign the file's columns. The mapping
 * is not kept here: it comes in with the opened file, every selection goes out through the
 * callback, and the selects follow whatever mapping the parent passes next. The only state of its
 * own is whether the card is unfolded. A notice above the selects weighs two things together,
 * whether the mapping suffices and whether the file yields records with it.
 */
import { useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import { Button } from "../../../ui/Button";
import { Card } from "../../../ui/Card";
import { Field } from "../../../ui/Field";
import { Notice } from "../../../ui/Notice";
import { Select } from "../../../ui/Select";
import type { ColumnRole } from "../generic/columnAliases";
import type { FileOverview } from "../reader/importTasks";
import { isMappingSufficient } from "./mappingMemory";
import type { OpenedFile } from "./openFile";

const TEXTS = "txDialogs.importBroker.mapping";
const MAX_SAMPLE = 24;

const COLUMN_ROLE_GROUPS: Record<"essential" | "optional", readonly ColumnRole[]> = {
  essential: [
    "date",
    "type",
    "isin",
    "ticker",
    "quantity",
    "price",
    "cost_basis",
    "amount",
    "currency",
  ],
  optional: [
    "asset_name",
    "debit",
    "credit",
    "fee",
    "tax",
    "gain",
    "fx_rate",
    "time",
    "status",
    "status_date",
    "broker_reference",
  ],
};

/** The column's name and its first value, which tells best what it holds. */
function columnLabels({ columns, samples }: FileOverview): Map<string, string> {
  // The map keeps the order of the columns, so the options of each select follow the file. Columns
  // of the same name would share one entry.
  return new Map(
    columns.map((column) => {
      const sample = samples.get(column) ?? "";
      // A first value of 30 characters is cut to 24 and an ellipsis, while one of exactly 24 stays
      // whole. A column without a first value is shown by its name alone.
      const shown = sample.length > MAX_SAMPLE ? `${sample.slice(0, MAX_SAMPLE)}…` : sample;
      return [column, shown ? `${column} — ${shown}` : column];
    }),
  );
}

interface ColumnMappingEditorProps {
  opened: OpenedFile;
  /** No securities were found: the columns are only shown to somebody who knows better. */
  isForeign: boolean;
  /** How many records the file gives with these columns. */
  count: number;
  /**
   * The column is an empty string when the user picks the unused option.
   */
  onChange: (role: string, column: string) => void;
}

/** Lets the user correct what the generic importer took each column for. */
export function ColumnMappingEditor(props: ColumnMappingEditorProps) {
  const { opened, isForeign, count, onChange } = props;
  const { t } = useTranslation();
  // Read on mount only: a later change of isForeign neither folds nor unfolds the card.
  const [isShown, setIsShown] = useState(!isForeign);
  const { mapping, isMappingRecalled, overview } = opened;
  const labels = useMemo(() => columnLabels(overview), [overview]);
  const isSufficient = isMappingSufficient(mapping);
  const isReadable = isSufficient && count > 0;
  // Sufficient columns that give 0 records lead to minimumNoRows, which differs from a mapping
  // that still lacks a role.
  const status = isReadable ? "minimumOk" : isSufficient ? "minimumNoRows" : "minimumMissing";

  const fields = (roles: readonly ColumnRole[]) => (
    <div className="grid gap-4 sm:grid-cols-2">
      {roles.map((role) => (
        <Field key={role} label={t(`${TEXTS}.roles.${role}`)}>
          <Select
            value={mapping[role] ?? ""}
            onChange={({ target }) => onChange(role, target.value)}
          >
            <option value="">{t(`${TEXTS}.unused`)}</option>
            {[...labels].map(([column, label]) => (
              <option key={column} value={column}>
                {label}
              </option>
            ))}
          </Select>
        </Field>
      ))}
    </div>
  );

  if (!isShown) {
    return <Button onClick={() => setIsShown(true)}>{t(`${TEXTS}.nameColumns`)}</Button>;
  }
  return (
    <Card className="p-4 space-y-4">
      <div>
        <h3 className="font-semibold">{t(`${TEXTS}.title`)}</h3>
        <p className="mt-1 text-sm text-muted">
          {t(`${TEXTS}.${isForeign ? "choose" : "description"}`)}
        </p>
      </div>
      {isMappingRecalled && <Notice>{t(`${TEXTS}.recalled`)}</Notice>}
      <Notice tone={isReadable ? "success" : "warning"}>{t(`${TEXTS}.${status}`)}</Notice>
      {fields(COLUMN_ROLE_GROUPS.essential)}
      <details>
        <summary className="py-2.5 text-sm font-medium text-brand">
          {t(`${TEXTS}.optionalToggle`)}
        </summary>
        <div className="pt-2">{fields(COLUMN_ROLE_GROUPS.optional)}</div>
      </details>
    </Card>
  );
}
