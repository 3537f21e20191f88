/*
 * Draws the card of an account's recurring lines and keeps track of which one is being edited.
 * Adding is left to the parent through `onAdd`, while editing opens `RecurringTemplateEditor` from
 * here and removing goes to `removeTemplate`, which asks first. Both get the month on show. The
 * templates come in as props, so the card changes once the parent passes the new list.
 */
import { Landmark, Plus, Repeat } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { Button } from "../../../ui/Button";
import { Card, CardTitle } from "../../../ui/Card";
import { InfoPopover } from "../../../ui/InfoPopover";
import { ListRow, RowList } from "../../../ui/Table";
import { RowMenu } from "../RowMenu";
import type { RecurringTemplate } from "../records";
import { removeTemplate } from "../removals";
import { SignedAmount } from "../SignedAmount";
import { RecurringTemplateEditor } from "./RecurringTemplateEditor";

interface ReconcileRecurringListProps {
  templates: readonly RecurringTemplate[];
  /**
   * The first month that an edit reaches, and the one from which a line can be ended on removal.
   */
  month: string;
  onAdd: () => void;
}

export function ReconcileRecurringList({ templates, month, onAdd }: ReconcileRecurringListProps) {
  const { t } = useTranslation();
  // The template as it was when its row was clicked, or null while the editor is closed. A later
  // change in the list doesn't replace it. The editor is mounted only while this is set, so each
  // opening starts with a new form.
  const [edited, setEdited] = useState<RecurringTemplate | null>(null);
  return (
    <Card>
      <header className="flex min-h-10 items-center gap-2 px-4 pt-3">
        <Repeat aria-hidden size={18} className="text-muted" />
        <CardTitle>{t("reconcile.recurringTitle")}</CardTitle>
        <InfoPopover label={t("reconcile.recurringHelpLabel")}>
          <div className="space-y-2">
            <p>{t("reconcile.recurringHint")}</p>
            <p>{t("reconcile.recurringHelpToggle")}</p>
            <p>
              <Landmark aria-hidden size={14} className="mr-1.5 inline" />
              {t("reconcile.loanHint")}
            </p>
          </div>
        </InfoPopover>
      </header>
      {templates.length > 0 && (
        <RowList>
          {templates.map((template) => (
            <TemplateRow
              key={template.id}
              template={template}
              onEdit={() => setEdited(template)}
              onRemove={() => void removeTemplate(template, month)}
            />
          ))}
        </RowList>
      )}
      <div className="p-4 pt-2">
        <Button className="w-full border-dashed" data-testid="recon-add-recurring" onClick={onAdd}>
          <Plus aria-hidden size={16} />
          {t("reconcile.addRecurring")}
        </Button>
      </div>
      {edited && (
        <RecurringTemplateEditor template={edited} month={month} onClose={() => setEdited(null)} />
      )}
    </Card>
  );
}

interface TemplateRowProps {
  template: RecurringTemplate;
  onEdit: () => void;
  onRemove: () => void;
}

/**
 * The amount goes through with its own sign, as a template already stores money out as negative. A
 * loan row has to negate its payment instead.
 */
function TemplateRow({ template, onEdit, onRemove }: TemplateRowProps) {
  const { t } = useTranslation();
  const { label, amount, frequency, dayOfMonth } = template;
  // Without a day this is undefined, for which React draws nothing, and the frequency stands
  // alone. A day of 5 adds the separator, the translated prefix and 5.
  const day = dayOfMonth && ` · ${t("reconcile.dayOfMonth.prefix")} ${dayOfMonth}`;
  return (
    <ListRow
      title={label}
      value={<SignedAmount amount={amount} />}
      detail={
        <>
          {t(`reconcile.frequencyBadge.${frequency}`)}
          {day}
        </>
      }
      action={
        <RowMenu
          of={label}
          edit={{
            label: t("reconcile.edit"),
            run: onEdit,
            "data-testid": "recon-recurring-edit-open",
          }}
          remove={{ label: t("reconcile.delete"), run: onRemove }}
        />
      }
    />
  );
}
