/*
 * Shows the dialog that adds a holding and drives its steps: identify the instrument, enter the
 * purchase, confirm eligibility if needed, submit. One form object holds what is entered; the
 * child components change it through callbacks, and helpers outside the component compute the next
 * form. A lookup runs asynchronously, so its answer is applied only if no later choice has
 * replaced it. On submit the form is built into a position and handed on with the payment choice,
 * and the dialog closes only once that has succeeded.
 */
import { useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import type { Envelope } from "../../core/accounts/records";
import { findAccount } from "../../core/accounts/rules";
import { messageOf } from "../../core/format/messageOf";
import { fetchTickerInfo } from "../../core/market/marketData";
import type { SearchResult } from "../../core/market/records";
import { hasEntries } from "../../core/portfolio/holdings/linesInJournal";
import { useJournal } from "../../core/portfolio/journal";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { getSectorInfo } from "../../core/reference/sectors";
import { useDerivedAccounts } from "../../core/valuation/hooks";
import { DialogFrame } from "../../ui/DialogFrame";
import { Notice } from "../../ui/Notice";
import { PeaEligibilityNotice } from "../../ui/PeaEligibilityNotice";
import { useLatestRun } from "../../ui/useLatestRun";
import { useSubmitOnce } from "../../ui/useSubmitOnce";
import {
  type AddedType,
  type AddPositionForm,
  buildAddedPosition,
  emptyAddPositionForm,
  instrumentOfInfo,
  instrumentOfResult,
  peaStatusOf,
  withChanges,
  withoutInstrument,
} from "./addPositionForm";
import {
  type AddLine,
  addBoughtLine,
  isForJournal,
  paymentChosen,
  waitingMoney,
} from "./enterPurchase";
import {
  AddPositionSearch,
  IdentifiedInstrumentCard,
  LinkButton,
  ManualInstrumentFields,
} from "./InstrumentStep";
import { JournalNotice } from "./JournalNotice";
import { PaidInChoice } from "./PaidInChoice";
import { PurchaseFields } from "./PurchaseFields";
import { useSectors } from "./useSectors";

const TEXTS = "addPosition";

interface AddPositionDialogProps {
  open: boolean;
  onClose: () => void;
  compte: Envelope;
  compteId: string;
  defaultType?: AddedType;
  /** Raises to refuse. */
  onAdd: AddLine;
  /**
   * Without it the journal notice has no button to switch.
   */
  onSwitchToTransaction?: (() => void) | undefined;
}

/** Adds a holding: found by the search, or typed for what the search doesn't know. */
export function AddPositionDialog({ open, ...props }: AddPositionDialogProps) {
  // Another account or default type gives another key, so React mounts a new panel with a fresh
  // form. Closing unmounts the panel too, which drops whatever was typed.
  const key = `${props.compteId} ${props.defaultType}`;
  return open ? <AddPositionPanel key={key} {...props} /> : null;
}

type PanelProps = Omit<AddPositionDialogProps, "open">;

function AddPositionPanel(props: PanelProps) {
  const { onClose, compte, compteId, defaultType = "ACTION", onAdd, onSwitchToTransaction } = props;
  const { t } = useTranslation();
  const account = useStore(portfolioStore, ({ accounts }) =>
    accounts.find(({ id }) => id === compteId),
  );
  const journal = useJournal();
  // Where money waits, its choice says what the journal gets.
  const isWaited = waitingMoney(findAccount(useDerivedAccounts(), compteId), journal) > 0;
  // Kept between renders, so that typing in the form doesn't search the journal again.
  const isJournalFed = useMemo(() => hasEntries(journal, compteId), [journal, compteId]);
  const sectors = useSectors();
  // The initial form is built on mount only; a later change of envelope or type takes effect
  // through the panel's key.
  const [form, setForm] = useState(() => emptyAddPositionForm(compte, defaultType));
  const [error, setError] = useState<string>();
  const [isResolving, setIsResolving] = useState(false);
  // Undefined until the user chooses, which is different from a refusal; submit passes it on as it
  // is.
  const [isPaidIn, setIsPaidIn] = useState<boolean>();
  const startRun = useLatestRun();

  // An error speaks of the form as it was, so a change removes it. The update starts from the
  // current form, not from the one of this render, because a lookup may call this long after it
  // began.
  const change = (changes: Partial<AddPositionForm>) => {
    setError(undefined);
    setForm((current) => withChanges(current, changes));
  };
  const searchAgain = () => {
    setError(undefined);
    // Passed as an updater: React calls it with the current form.
    setForm(withoutInstrument);
  };
  const typeByHand = () => {
    startRun(); // what is still being looked up must not replace what is typed
    // The lookup that was just outdated no longer clears this flag itself, as its finally block
    // acts for the latest run only.
    setIsResolving(false);
    change({ mode: "manual" });
  };

  const selectInstrument = async (result: SearchResult) => {
    // Starting a run outdates the one before. If two results are picked quickly, the answer for
    // the first is dropped even when it arrives last.
    const isLatest = startRun();
    setError(undefined);
    const { deviseAffichage } = portfolioStore.getState().settings;
    const known = instrumentOfResult(result, deviseAffichage);
    setIsResolving(!known);
    // A result that already says enough needs no request. The label and the metal unit are emptied
    // so that those of an earlier pick don't stay.
    if (known) {
      change({ ...known, libelle: "", metalUnit: undefined });
      return;
    }
    try {
      const info = await fetchTickerInfo(result.ticker);
      const sectorIds = new Set(sectors.map(({ id }) => id));
      // Checked after the wait, since the user may meanwhile have picked another result or begun
      // to type by hand.
      if (isLatest()) change(instrumentOfInfo(result, info, compte, sectorIds));
    } catch (failure) {
      const message = messageOf(failure, "");
      // The failure of an outdated lookup isn't shown: it concerns an instrument nobody is waiting
      // for.
      if (!isLatest()) return;
      setError(message ? t(`${TEXTS}.errResolve`, { message }) : t(`${TEXTS}.errResolveGeneric`));
    } finally {
      // Only the latest run may stop the spinner; an older one that ends first would hide it while
      // the new lookup still runs.
      if (isLatest()) setIsResolving(false);
    }
  };

  const { submit: submitAddPosition, busy } = useSubmitOnce(async () => {
    setError(undefined);
    const built = buildAddedPosition(form, { compte, compteId });
    // A form that can't be built shows its error and leaves the dialog open, with nothing added.
    if (!built.ok) {
      setError(built.error);
      return;
    }
    try {
      // Closing waits for the addition. If it throws, the panel stays with what was typed, and the
      // message appears under the fields.
      await addBoughtLine(built.position, onAdd, paymentChosen(compteId, isPaidIn));
      onClose();
    } catch (failure) {
      setError(messageOf(failure, "") || t(`${TEXTS}.errAdd`));
    }
  });

  const status = peaStatusOf(form, compte);
  // Anything but a clear yes asks for the user's confirmation, an unknown status as well as a no.
  const isUnconfirmed = status !== true && !form.isPeaConfirmed;
  const isIdentified = form.mode === "manual" || form.isResolved;
  // Coins are built at each render, only to learn whether this purchase goes to the journal. While
  // the form is incomplete the build fails and no notice shows; other types depend on whether the
  // account has entries.
  const coins = form.type === "METAL" && buildAddedPosition(form, { compte, compteId });
  const isEntered = coins ? coins.ok && isForJournal(coins.position) : isJournalFed;
  // Names the first thing that blocks the submit button, or false when nothing does. No instrument
  // yet asks for the search; then an unconfirmed form reads as blocked if the status is false, and
  // as needing confirmation if it is unknown.
  const missing = !isIdentified
    ? "submitDisabledSearch"
    : isUnconfirmed && (status === false ? "submitDisabledBlocked" : "submitNeedsConfirm");
  return (
    <DialogFrame
      open
      onClose={onClose}
      title={t(`${TEXTS}.title`)}
      description={
        <>
          {t("common.labelled", {
            label: t(`${TEXTS}.account`),
            value: account?.label ?? compte,
          })}{" "}
          ·{" "}
          <LinkButton onClick={form.mode === "manual" ? searchAgain : typeByHand}>
            {t(`${TEXTS}.${form.mode === "manual" ? "backToSearch" : "switchToManual"}`)}
          </LinkButton>
        </>
      }
      onSubmit={submitAddPosition}
      submitLabel={t(`${TEXTS}.submitBtn`)}
      submitBlockedBy={missing ? t(`${TEXTS}.${missing}`) : undefined}
      busy={busy}
      data-testid="add-position-dialog"
    >
      <div className="space-y-4">
        {form.mode === "manual" ? (
          <ManualInstrumentFields form={form} change={change} compte={compte} sectors={sectors} />
        ) : form.isResolved ? (
          <IdentifiedInstrumentCard
            form={form}
            sector={getSectorInfo(form.secteur, sectors)}
            onChange={searchAgain}
          />
        ) : (
          <AddPositionSearch
            isMetal={form.type === "METAL"}
            preferPEA={compte === "PEA"}
            isResolving={isResolving}
            onSelect={selectInstrument}
            onManual={typeByHand}
          />
        )}
        {isIdentified && (
          <PurchaseFields form={form} change={change} setForm={setForm} compte={compte} />
        )}
        {isIdentified && (
          <PaidInChoice
            accountId={compteId}
            quantity={form.quantite}
            unitCost={form.prixRevient}
            currency={compte === "PEA" ? "EUR" : form.devise}
            isPaidIn={isPaidIn}
            onChange={setIsPaidIn}
          />
        )}
        {isIdentified && (
          <PeaEligibilityNotice
            eligibility={status}
            bourse={form.bourse}
            devise={form.devise}
            isConfirmed={form.isPeaConfirmed}
            onConfirm={(isPeaConfirmed) => setForm({ ...form, isPeaConfirmed })}
          />
        )}
        {isEntered && isIdentified && !isWaited && (
          <JournalNotice onSwitch={onSwitchToTransaction} />
        )}
        {error && <Notice tone="error">{error}</Notice>}
      </div>
    </DialogFrame>
  );
}
