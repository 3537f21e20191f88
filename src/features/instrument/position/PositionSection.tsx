/*
 * Puts together the collapsible part about what is held: the facts or the form to edit them, the
 * latent tax and the journal entries. Quantity and cost are stored per gram for metals and turned
 * into pieces for display through heldUnitOf, both in the collapsed summary and in the facts. The
 * section and its history each keep a small state of their own, one for edit mode and one for the
 * entry being edited.
 */
import { Pencil } from "lucide-react";
import { type ReactNode, useState } from "react";
import { useTranslation } from "react-i18next";
import type { Account } from "../../../core/accounts/records";
import { MISSING } from "../../../core/format/locale";
import {
  formatBarePrice,
  formatPrice,
  formatQuantity,
  roundCents,
} from "../../../core/format/numbers";
import type { Transaction } from "../../../core/journal/records";
import { isOneSum } from "../../../core/portfolio/lines/playSaid";
import { heldUnitOf } from "../../../core/reference/metalPresets";
import type { LatentTax } from "../../../core/tax/latentTax";
import { useDisplayCurrency } from "../../../core/valuation/hooks";
import type { ValuedPosition } from "../../../core/valuation/valuation";
import { i18n } from "../../../i18n/i18n";
import { Badge } from "../../../ui/Badge";
import { Button } from "../../../ui/Button";
import { CollapsibleSection } from "../../../ui/CollapsibleSection";
import { AddTransactionDialog } from "../../journal/dialog/AddTransactionDialog";
import {
  PositionTxHistory,
  usePositionTransactions,
} from "../../journal/history/PositionTxHistory";
import { ContributionButtons } from "./ContributionButtons";
import { LatentTaxCard } from "./LatentTaxCard";
import { PositionForm } from "./PositionForm";

const TEXTS = "positionDetail";

interface PositionSectionProps {
  line: ValuedPosition;
  account: Account | undefined;
  latentTax: LatentTax | undefined;
  /** The journal holds the line: its quantity and cost come from there. */
  isInJournal: boolean;
}

/** How much is held, at what cost and how it came about; what the journal doesn't know can be changed here. */
export function PositionSection({ line, account, latentTax, isInJournal }: PositionSectionProps) {
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  // Switches between Facts with its buttons and PositionForm. The form is mounted anew on each
  // switch, so its draft starts from the line as it is then.
  const [isEditing, setIsEditing] = useState(false);
  // A missing account makes this false, which is also what lets TypeScript accept
  // `account.archivedAt` without a check in the next condition.
  const isContract = account?.type === "av" || account?.type === "per";
  // Independent of the journal: a line the journal holds can't be edited here but may still offer
  // contributions. If neither applies, the row of buttons is empty and hides itself.
  const canContribute =
    isContract && !account.archivedAt && line.type !== "METAL" && !line.isClosed;
  // The cost is stored per unit of quantity, so it is multiplied by the size of a piece: 60 per
  // gram with pieces of 5 g reads 300. With an unknown cost the currency is blanked too, or it
  // would stand alone behind the placeholder.
  const summary = t(`${TEXTS}.position.collapsedSummary`, {
    qty: heldText(line),
    pr: line.isCostUnknown
      ? MISSING
      : formatBarePrice(line.prixRevient * heldUnitOf(line, line.metalUnit?.presetId).size),
    devise: line.isCostUnknown ? "" : line.devise,
  });
  // Simply appended to the summary, hence the empty string when there is no tax. A closed line
  // shows neither, since `collapsedSummary` is then false.
  const taxSummary = latentTax
    ? t(`${TEXTS}.position.collapsedSummaryLatentTax`, { tax: format(latentTax.impotLatent) })
    : "";
  return (
    <CollapsibleSection
      emoji="💼"
      title={t(`${TEXTS}.position.title`)}
      defaultExpanded={false}
      collapsedSummary={!line.isClosed && summary + taxSummary}
    >
      <div className="space-y-4">
        {isEditing ? (
          <PositionForm line={line} onClose={() => setIsEditing(false)} />
        ) : (
          <>
            <Facts line={line} />
            <div className="flex flex-wrap gap-2 empty:hidden">
              {!isInJournal && (
                <Button onClick={() => setIsEditing(true)}>
                  <Pencil aria-hidden size={16} />
                  {t(`${TEXTS}.position.editPosition`)}
                </Button>
              )}
              {canContribute && <ContributionButtons line={line} account={account} />}
            </div>
          </>
        )}
        {latentTax && <LatentTaxCard tax={latentTax} />}
        <History line={line} />
      </div>
    </CollapsibleSection>
  );
}

/**
 * Words the quantity for both the summary and the facts. A line that is one sum gives an empty
 * text, because a count says nothing about it; Facts relies on that to drop the row.
 */
function heldText(line: ValuedPosition): string {
  if (isOneSum(line)) return "";
  const { kind, size } = heldUnitOf(line, line.metalUnit?.presetId);
  if (kind === "unit") return formatQuantity(line.quantite);
  const grams = `${formatQuantity(line.quantite)} g`;
  if (kind === "gram") return grams;
  // The stored grams are divided by the grams in a piece: 12.5 g in pieces of 5 g gives 2.5,
  // followed by the grams in brackets. The number itself is passed as `count`, from which i18next
  // picks the plural form, and `n` is the formatted text that is shown.
  const count = roundCents(line.quantite / size);
  return `${i18n.t(`${TEXTS}.position.pieces`, { count, n: formatQuantity(count) })} (${grams})`;
}

/**
 * Shows the values read-only, with the cost label following the unit: `costPrice.piece`,
 * `costPrice.gram` or `costPrice.unit` are the keys that must exist in the translations.
 */
function Facts({ line }: { line: ValuedPosition }) {
  const { t } = useTranslation();
  const { kind, size } = heldUnitOf(line, line.metalUnit?.presetId);
  const cost = line.isCostUnknown ? MISSING : formatPrice(line.prixRevient * size, line.devise);
  // Rows without a value are filtered out rather than shown blank. A closed line puts `false` in
  // place of its cost for that reason, while an unknown cost of an open line is replaced by
  // MISSING.
  const facts = [
    ["quantity", heldText(line)],
    [`costPrice.${kind}`, !line.isClosed && cost],
    ["metalLabel", line.libelle],
  ].filter(([, value]) => value);
  return (
    <dl className="grid grid-cols-2 gap-4">
      {facts.map(([key, value]) => (
        <ReadOnlyField key={String(key)} label={t(`${TEXTS}.position.${key}`)} value={value} />
      ))}
    </dl>
  );
}

function ReadOnlyField({ label, value }: { label: string; value: ReactNode }) {
  return (
    <div className="min-w-0">
      <dt className="text-sm text-muted">{label}</dt>
      <dd className="font-semibold tabular-nums">{value}</dd>
    </div>
  );
}

/**
 * Lists the journal entries of the line and opens the one that is picked in a dialog. The dialog
 * stands beside the collapsible section, not inside it, so it doesn't depend on the section being
 * expanded.
 */
function History({ line }: { line: ValuedPosition }) {
  const { t } = useTranslation();
  const { count, missingDataCount: missing } = usePositionTransactions(line);
  // Doubles as the open state of the dialog: an entry opens it and undefined closes it.
  const [editedEntry, setEditedEntry] = useState<Transaction>();
  // Has to stay below the hooks, as React needs the same hooks in the same order on each render,
  // also when the count goes from zero to one.
  if (count === 0) return null;
  return (
    <>
      <CollapsibleSection
        emoji="📒"
        title={t(`${TEXTS}.txHistory.title`)}
        defaultExpanded={false}
        subtitle={t(`${TEXTS}.txHistory.count`, { count })}
        rightSlot={
          missing > 0 && (
            <Badge
              variant="orange"
              title={t(`${TEXTS}.txHistory.missingTooltip`, { count: missing })}
            >
              {t(`${TEXTS}.txHistory.missingLabel`, { count: missing })}
            </Badge>
          )
        }
      >
        <PositionTxHistory position={line} onEditTransaction={setEditedEntry} embedded />
      </CollapsibleSection>
      <AddTransactionDialog
        open={editedEntry !== undefined}
        onClose={() => setEditedEntry(undefined)}
        editingTransaction={editedEntry}
      />
    </>
  );
}
