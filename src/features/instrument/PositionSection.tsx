/*
 * Shows the quantity and cost of a held line, and offers the two ways of changing it: typing new
 * figures, or recording a contribution. Editing replaces the whole section with a form whose
 * figures go through `changeLine`. The contribution buttons appear only for lines in contract
 * accounts and open one of two dialogs. Local state decides which of these is on screen; the line
 * itself comes from the parent and is never altered here.
 */
import { CalendarPlus, Coins, Pencil } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { positionAccountId } from "../../core/accounts/rules";
import { formatCurrencyNarrow, formatQuantity } from "../../core/format/numbers";
import { amountToText, parseAmount } from "../../core/format/parseAmount";
import { changeLine } from "../../core/portfolio/changeLine";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { alertSaveFailure } from "../../core/requests/saveFailure";
import type { ValuedPosition } from "../../core/valuation/valuation";
import { AmountInput } from "../../ui/AmountInput";
import { Button } from "../../ui/Button";
import { Field, TextInput } from "../../ui/Field";
import { useSubmitOnce } from "../../ui/useSubmitOnce";
import { ProgrammeVersementDialog } from "../contributions/ProgrammeVersementDialog";
import { contributionModeOf } from "../contributions/recordVersements";
import { useApplyVersement } from "../contributions/useContributions";
import { VersementDialog } from "../contributions/ValueDialogs";
import { proposedPrice } from "./proposedPrice";

const TEXTS = "positionDetail";

interface PositionSectionProps {
  line: ValuedPosition;
  /** The journal holds the line: its quantity and cost come from there. */
  hasHistory: boolean;
}

/** How much is held and at what cost; what the journal doesn't know can be changed here. */
export function PositionSection({ line, hasHistory }: PositionSectionProps) {
  const { t } = useTranslation();
  const [isEditing, setIsEditing] = useState(false);
  // `find` gives undefined when no account matches, and the tests below then count the line as
  // outside a contract.
  const account = useStore(portfolioStore, ({ accounts }) =>
    accounts.find(({ id }) => id === positionAccountId(line)),
  );
  const isContract = account?.type === "av" || account?.type === "per";
  // A line in an open "av" account gets the buttons; the same line loses them once the account is
  // archived or the line is closed, and a METAL line never has them.
  const canContribute =
    isContract && !account.archivedAt && line.type !== "METAL" && !line.isClosed;
  // The return comes after the hooks, which must run in the same order on every render. Leaving
  // the form unmounts it, so the next edit starts again from the line's current figures.
  if (isEditing) return <EditForm line={line} onClose={() => setIsEditing(false)} />;
  // A closed line passes null instead of its cost price. The row of buttons hides itself when it
  // has no children, which happens with a journal and no right to contribute.
  return (
    <div className="space-y-3">
      <dl className="grid grid-cols-2 gap-3">
        <Fact label={t(`${TEXTS}.position.quantity`)} value={formatQuantity(line.quantite)} />
        <Fact
          label={t(`${TEXTS}.position.costPrice`)}
          value={formatCurrencyNarrow(line.isClosed ? null : line.prixRevient, line.devise)}
        />
      </dl>
      <div className="flex flex-wrap gap-2 empty:hidden">
        {!hasHistory && (
          <Button onClick={() => setIsEditing(true)}>
            <Pencil aria-hidden size={16} />
            {t(`${TEXTS}.position.editPosition`)}
          </Button>
        )}
        {canContribute && <ContributionButtons line={line} account={account} />}
      </div>
    </div>
  );
}

/**
 * Renders a `dt` and `dd` pair, so it belongs inside a `dl`.
 */
export function Fact({ label, value }: { label: string; value: React.ReactNode }) {
  return (
    <div className="min-w-0">
      <dt className="text-sm text-muted">{label}</dt>
      <dd className="font-semibold tabular-nums">{value}</dd>
    </div>
  );
}

/**
 * Keeps the fields as text and parses them on each render, so a half-typed number stays as typed.
 * Saving goes through `changeLine`, and the form closes only once that has succeeded.
 */
function EditForm({ line, onClose }: { line: ValuedPosition; onClose: () => void }) {
  const { t } = useTranslation();
  // The initial texts are taken once, on mounting. A line that changes while the form is open
  // doesn't overwrite what the user is typing.
  const [quantity, setQuantity] = useState(() => amountToText(line.quantite));
  const [cost, setCost] = useState(() => amountToText(line.prixRevient));
  const [label, setLabel] = useState(line.libelle ?? "");
  const isMetal = line.type === "METAL";
  const quantite = parseAmount(quantity);
  const prixRevient = parseAmount(cost);
  // An unreadable amount is null and becomes -1, which fails the test, as does a typed negative.
  // Zero passes: quantity 0 with cost 12.5 can be saved, whereas an unreadable cost disables the
  // button.
  const isReadable = (quantite ?? -1) >= 0 && (prixRevient ?? -1) >= 0;
  const { submit, busy } = useSubmitOnce(async () => {
    // The null checks also narrow both values to numbers for the code below; `isReadable` alone
    // wouldn't tell TypeScript that.
    if (quantite === null || prixRevient === null || !isReadable) return;
    // Grams typed by hand no longer tell a number of pieces.
    const isRecounted = isMetal && quantite !== line.quantite;
    try {
      // Spreading `false` adds no key, so for anything but metal neither the label nor the unit is
      // part of the change. For metal, a blank label is sent as undefined. Going from 31 to 62
      // also sends `metalUnit: undefined`, while changing only the cost leaves that key out.
      await changeLine(line, {
        quantite,
        prixRevient,
        ...(isMetal && { libelle: label.trim() || undefined }),
        ...(isRecounted && { metalUnit: undefined }),
      });
      onClose();
    } catch (failure) {
      // The form stays open after a failure, with the typed values still in it, so the user can
      // try again.
      await alertSaveFailure(failure);
    }
  });
  return (
    <div className="space-y-3">
      <div className="grid gap-3 sm:grid-cols-2">
        <Field label={t(`${TEXTS}.position.quantity`)}>
          <AmountInput value={quantity} onChange={setQuantity} />
        </Field>
        <Field label={t(`${TEXTS}.position.costPrice`)}>
          <AmountInput value={cost} onChange={setCost} unit={line.devise} />
        </Field>
      </div>
      {isMetal && (
        <Field label={t(`${TEXTS}.position.metalLabel`)}>
          <TextInput value={label} onChange={(event) => setLabel(event.target.value)} />
        </Field>
      )}
      <div className="flex gap-2">
        <Button variant="primary" onClick={submit} loading={busy} disabled={!isReadable}>
          {t(`${TEXTS}.actions.save`)}
        </Button>
        <Button variant="ghost" onClick={onClose} disabled={busy}>
          {t(`${TEXTS}.actions.cancel`)}
        </Button>
      </div>
    </div>
  );
}

interface ContributionButtonsProps {
  line: ValuedPosition;
  /**
   * Taken from the dialog's own props, so the two can't drift apart.
   */
  account: React.ComponentProps<typeof ProgrammeVersementDialog>["account"];
}

function ContributionButtons({ line, account }: ContributionButtonsProps) {
  const { t } = useTranslation();
  // One value for both dialogs means that at most one is open; null closes both.
  const [opened, setOpened] = useState<"once" | "regular" | null>(null);
  const [unitPrice, setUnitPrice] = useState<number>();
  const applyVersement = useApplyVersement();
  const close = () => setOpened(null);
  // The price is worked out at the click, not at each render, so the proposal stays the same while
  // the dialog is open. Both updates belong to one event, so the dialog opens with its price
  // already set.
  const openOnce = () => {
    setUnitPrice(proposedPrice(line));
    setOpened("once");
  };
  // Both dialogs stay mounted and are driven by `open`. The user's label comes first as the name;
  // an empty one falls back to `nom`, which `??` wouldn't do.
  return (
    <>
      <Button data-testid="versement-open" title={t("versement.buttonTitle")} onClick={openOnce}>
        <Coins aria-hidden size={16} />
        {t("versement.button")}
      </Button>
      <Button
        data-testid="programme-depuis-support"
        title={t("versementsProgrammes.addTitle")}
        onClick={() => setOpened("regular")}
      >
        <CalendarPlus aria-hidden size={16} />
        {t("versementsProgrammes.addShort")}
      </Button>
      <VersementDialog
        open={opened === "once"}
        onClose={close}
        nom={line.libelle || line.nom}
        devise={line.devise}
        mode={contributionModeOf(line)}
        initialPrixPart={unitPrice}
        onSubmit={(form) => applyVersement(line, form)}
      />
      <ProgrammeVersementDialog
        open={opened === "regular"}
        onClose={close}
        account={account}
        tickerInitial={line.ticker}
      />
    </>
  );
}
