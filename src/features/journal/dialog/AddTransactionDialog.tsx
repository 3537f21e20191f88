/*
 * Runs the dialog that adds, corrects or deletes a journal entry. Typed fields and confirmations
 * are state; the rest is derived on each render: the account and fund choice complete the form,
 * the form gives a draft entry, and the draft is checked for oversold shares and for rows that
 * already tell the same. What is found feeds an ordered list of obstacles, and submitting stops
 * while one stands. Otherwise the entry is built or corrected and handed to enterEntry, and a
 * panel replaces the form once that has succeeded.
 */
import { useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import type { Account } from "../../../core/accounts/records";
import { isContract } from "../../../core/accounts/rules";
import { isAfterTomorrow } from "../../../core/format/calendar";
import { formatDate } from "../../../core/format/dates";
import { messageOf } from "../../../core/format/messageOf";
import { formatCurrency } from "../../../core/format/numbers";
import { parseAmount } from "../../../core/format/parseAmount";
import { paymentOf } from "../../../core/journal/manualEntries";
import { isOnTop } from "../../../core/journal/reading/told";
import type { JournalEntry, Transaction } from "../../../core/journal/records";
import { otherSides, requireEntry } from "../../../core/journal/transactionStore";
import { ratesOfToday } from "../../../core/market/rateOfDay";
import type { FxRates } from "../../../core/market/records";
import { oversellAfterEntering } from "../../../core/portfolio/entering/unheldSales";
import { useFacts } from "../../../core/portfolio/journal";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { useDisplayCurrency } from "../../../core/valuation/hooks";
import { Button } from "../../../ui/Button";
import { DialogFrame } from "../../../ui/DialogFrame";
import { Field, TextArea, TextInput } from "../../../ui/Field";
import { FutureNotice } from "../../../ui/FutureNotice";
import { IncludedChoice } from "../../../ui/IncludedChoice";
import { Notice } from "../../../ui/Notice";
import { PeaEligibilityNotice } from "../../../ui/PeaEligibilityNotice";
import { bold, RichText } from "../../../ui/RichText";
import { useSubmitOnce } from "../../../ui/useSubmitOnce";
import { positiveAmount } from "../../contributions/contribution";
import { buildManualTransaction, entryOfForm, withSuccessor } from "../form/buildManualTransaction";
import {
  correctable,
  editedEntry,
  entryWithForm,
  hasChanged,
  validateEdit,
} from "../form/editedEntry";
import type { ManualTxForm } from "../form/formFields";
import { changeForm } from "../form/formRules";
import { emptyManualTxForm, transactionToFormState } from "../form/manualTxForm";
import { withUnitsOfAmount } from "../form/reckonedAmount";
import { type ManualTxErrors, validateManualTx } from "../form/validateManualTx";
import { deleteEntry } from "./deleteEntry";
import { AccountSelect, TypeSelect } from "./EntryChoices";
import { counted, enterEntry } from "./enterEntry";
import { FundChoice } from "./FundChoice";
import { NumberField, TEXTS, type TxFieldsProps } from "./fields";
import {
  isFundTraded,
  isHeldSince,
  isOrderMissing,
  type PickedSecurity,
  peaStatus,
  rowToldAlready,
  rowToldThere,
  SHARE_FIELDS,
  typedAfterEntry,
} from "./guards";
import { NoAccountPanel } from "./NoAccountPanel";
import { TypedFigureFields } from "./OtherFields";
import { OversellNotice } from "./OversellNotice";
import { PaidElsewhereChoice, usePaidElsewhere } from "./PaidElsewhereChoice";
import { SavedPanel } from "./SavedPanel";
import { ToldAlreadyNotice } from "./ToldAlreadyNotice";
import { TypeFields } from "./TypeFields";
import { useFundChoice } from "./useFundChoice";
import { useRateOfDay } from "./useRateOfDay";
import { useSecurityChoice } from "./useSecurityChoice";

interface AddTransactionDialogProps {
  open: boolean;
  onClose: () => void;
  /**
   * These get the entry's id once the work has succeeded, onEdited even when nothing had changed.
   * Adding and editing leave the dialog open on its saved panel, while a removal also calls
   * onClose.
   */
  onAdded?: ((id: string) => void) | undefined;
  onEdited?: ((id: string) => void) | undefined;
  onRemoved?: ((id: string) => void) | undefined;
  /** The entry to change; without it the dialog adds one. */
  editingTransaction?: Transaction | undefined;
  /** What is known of a new entry. */
  proposed?: Partial<ManualTxForm> | undefined;
  /** The id of the row that nobody could read, and that the new entry stands for. */
  answers?: string | undefined;
}

/** Adds an entry to the journal, or changes or deletes one. */
export function AddTransactionDialog(props: AddTransactionDialogProps) {
  const { open, editingTransaction, proposed, answers } = props;
  const { transactions } = useFacts();
  // Closing unmounts the form and so drops its state. The hook above has to run either way.
  if (!open) return null;
  const editing = editingTransaction && correctable(editingTransaction, transactions);
  // Each opening starts afresh: nothing of the last entry may slip into the next one.
  const key = editing?.id ?? `add-${answers ?? proposed?.accountId}`;
  // A new key makes React discard the old form, also when the dialog passes from one entry to
  // another without closing.
  return <TransactionForm key={key} {...props} editingTransaction={editing} />;
}

/**
 * An entry to edit wins over whatever is proposed. For a new one the proposed account is used if
 * it is among those given, else the first, and an empty id stands for having none.
 */
function startForm(
  editing: Transaction | undefined,
  accounts: Account[],
  proposed: Partial<ManualTxForm>,
  fxRates: FxRates | null,
): ManualTxForm {
  if (editing) return transactionToFormState(editing);
  const account = accounts.find(({ id }) => id === proposed.accountId) ?? accounts[0];
  // Goes through changeForm like typed changes do, so the proposed values obey the same form
  // rules.
  return changeForm(emptyManualTxForm(), { ...proposed, accountId: account?.id ?? "" }, fxRates);
}

function TransactionForm(props: AddTransactionDialogProps) {
  const { onClose, editingTransaction: editing, proposed = {}, answers } = props;
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const facts = useFacts();
  const { accounts: allAccounts, transactions: told } = facts;
  const fxRates = ratesOfToday(facts.fxRates);
  // Only these can be chosen. Looking up the account of the form uses the full list instead, so an
  // entry in an archived account still finds its own.
  const accounts = allAccounts.filter((account) => !account.archivedAt);

  // The function runs on the first render only: rates or accounts that change later don't
  // overwrite what has been typed.
  const [typedForm, setForm] = useState(() => startForm(editing, accounts, proposed, fxRates));
  // The names of the fields whose errors may be shown: those changed so far, and those at fault on
  // submitting.
  const [touched, setTouched] = useState<ReadonlySet<string>>(new Set());
  const [picked, setPicked] = useState<PickedSecurity>({});
  const [isPeaConfirmed, setIsPeaConfirmed] = useState(false);
  const [isOversellConfirmed, setIsOversellConfirmed] = useState(false);
  const [isFutureConfirmed, setIsFutureConfirmed] = useState(false);
  /** The id of a broker's row that looks like the entry, and is another operation. */
  const [otherThan, setOtherThan] = useState<string>();
  // Undefined until the user answers; the proposed answer counts meanwhile.
  const [includedAnswer, setIncludedAnswer] = useState<boolean>();
  const [isAdvanced, setIsAdvanced] = useState(false);
  // The key of the text to show, which also serves as the sign that the saved panel replaces the
  // form.
  const [saved, setSaved] = useState<string>();
  const [error, setError] = useState<string | null>(null);

  const account = allAccounts.find(({ id }) => id === typedForm.accountId);
  // Another window may have deleted the account since: the user chooses where the entry goes.
  const accountId = account ? typedForm.accountId : "";
  const { type } = typedForm;
  const { fund, price, isMissing, names, ...choice } = useFundChoice({ type, accountId }, editing);
  // The form that is checked and written. Values that follow from the account and the fund choice
  // are laid over the typed ones instead of being copied into state, where they could lag behind.
  // Names come last and win. For an entry being edited, isOfMoney stays as its form had it.
  const form = useMemo(
    (): ManualTxForm => ({
      ...typedForm,
      accountId,
      ...(!editing && { isOfMoney: isFundTraded(typedForm, account, facts) ? "yes" : "" }),
      ...names,
    }),
    [typedForm, accountId, account, facts, editing, names],
  );

  const payment = editing && paymentOf(told, editing);
  const change = (typed: Partial<ManualTxForm>) => {
    // When the payment behind an entry of a contract is known, a typed change may bring others
    // with it, so the code below works with the completed changes, not with the typed ones.
    const changes = payment && isContract(account) ? withUnitsOfAmount(form, typed) : typed;
    setTouched((fields) => new Set([...fields, ...Object.keys(changes)]));
    // Builds on the current state and not on the rendered form, so two changes before the next
    // render don't undo each other.
    setForm((current) => changeForm(current, changes, fxRates));
    // A confirmation was given for one change, not for whatever it becomes.
    if (SHARE_FIELDS.some((field) => field in changes)) setIsOversellConfirmed(false);
    // Eligibility was confirmed for one security in one account. The test is for the presence of
    // the field, so emptying it withdraws the confirmation too.
    if ("ticker" in changes || "accountId" in changes) setIsPeaConfirmed(false);
    if ("date" in changes) setIsFutureConfirmed(false);
  };
  // Only a row from a broker's import hands its ISIN to the choice of security; other entries pass
  // an empty text.
  const isinOfRow = editing?.source === "broker_import" && transactionToFormState(editing).isin;
  const security = useSecurityChoice(change, setPicked, isinOfRow || "");
  // Gets the bare setter, not change: what it writes marks no field as touched and withdraws no
  // confirmation.
  useRateOfDay(form, setForm);

  // The fund's price stands until the user types one. Going by touched and not by an empty value
  // lets the field be cleared without the old price springing back.
  const unitPrice = touched.has("priceLocal") ? form.priceLocal : price;

  const isPaidElsewhere = usePaidElsewhere(form, !editing);

  // What was accepted when the entry was made isn't asked again for the sake of a note.
  const isAnswered = (fields: (keyof ManualTxForm)[]) =>
    editing !== undefined && !hasChanged(editing, form, fields);
  // Stays false for a new entry, which has nothing accepted before.
  const isSameSecurity = isAnswered(["accountId", "ticker", "deviseInstrument"]);
  // True raises no question. False and an undecided answer both need a confirmation, each with its
  // own text in the list of obstacles.
  const pea = isSameSecurity || peaStatus(form, account, picked);
  // The day of the typed figures that may already include this entry, or undefined when the
  // question doesn't arise. Correcting typed shares themselves doesn't raise it.
  const typedAfter = useMemo(
    () => (editing?.opening ? undefined : typedAfterEntry(form, facts)),
    [form, facts, editing],
  );
  /** As it would be stored, were it valid. */
  const drafted = useMemo(
    () =>
      editing
        ? entryWithForm(facts.transactions.get(editing.id) ?? editing, form, editing)
        : entryOfForm(form, () => "new"),
    [form, facts, editing],
  );
  // The answer suggested to the user. Without typed figures it is simply true, which asks for
  // nothing.
  const isProposed = useMemo(
    () => !typedAfter || isHeldSince(drafted, typedAfter, facts),
    [drafted, facts, typedAfter],
  );
  // An explicit no is kept, since only undefined falls back to the proposal.
  const isIncluded = includedAnswer ?? isProposed;
  // What was said of an old entry isn't said again for the sake of a note.
  const isAsBefore =
    editing && (isAnswered(["date"]) || isProposed === !isOnTop(drafted, typedAfter ?? ""));
  // For an old entry left as it was, an unanswered question is passed on as undefined, so the
  // proposal isn't written down as if the user had given it. A new entry passes on the proposal
  // when nothing was chosen.
  const answer = isAsBefore ? includedAnswer : isIncluded;
  // An entry counts as held only when there are typed figures to hold it; isIncluded alone is also
  // true when there are none.
  const isHeld = typedAfter !== undefined && isIncluded;
  // Asked for a new entry, or when the day of an old one was changed.
  const isFuture = !isAnswered(["date"]) && isAfterTomorrow(form.date);
  const errors = useMemo(
    () => (editing ? validateEdit(editing, form) : validateManualTx(form)),
    [editing, form],
  );
  // Only the display is narrowed. Submitting and the checks below go by the full errors.
  const shownErrors = Object.fromEntries(
    Object.entries(errors).filter(([field]) => touched.has(field)),
  ) as ManualTxErrors;
  const oversell = useMemo(() => {
    // A faulty quantity or day would give a meaningless shortage, so the check waits until the
    // fields it rests on are valid.
    if (SHARE_FIELDS.some((field) => errors[field])) return null;
    // Weighs the draft through counted with the same answer as enter does, so the warning speaks
    // of the entry that would be written.
    return oversellAfterEntering(facts, counted(drafted, typedAfter, answer), editing);
  }, [drafted, errors, facts, editing, typedAfter, answer]);
  // Compares only a form without errors. A correction is compared just when it moves to another
  // account, and typed shares are not compared at all.
  const toldRow = useMemo(() => {
    if (Object.keys(errors).length > 0) return undefined;
    if (!editing) return rowToldAlready(form, facts);
    if (editing.opening || form.accountId === editing.accountId) return undefined;
    return rowToldThere(drafted, facts);
  }, [form, drafted, errors, facts, editing]);
  /** Each with the text that says what to do about it. */
  const obstacles: [isInTheWay: boolean, text: string][] = [
    [
      pea !== true && !isPeaConfirmed,
      `${TEXTS}.footer.${pea === false ? "blockedTooltip" : "needsConfirmTooltip"}`,
    ],
    [
      oversell !== null && !isOversellConfirmed,
      `${TEXTS}.oversell.${form.type === "SELL" ? "blockedTooltip" : "laterBlocked"}`,
    ],
    [isFuture && !isFutureConfirmed, "manualTx.future.blocked"],
    [toldRow !== undefined && otherThan !== toldRow.id, "manualTx.toldAlready.blocked"],
    [isMissing, `${TEXTS}.fund.choose`],
    [
      price !== undefined && !positiveAmount(unitPrice ?? ""),
      "versement.validation.unitPriceInvalid",
    ],
  ];
  // The order of the list decides which text is shown. With eligibility and a future day both
  // unconfirmed, the one on eligibility appears first, and confirming it brings up the other.
  const blockedBy = obstacles.find(([isInTheWay]) => isInTheWay)?.[1];

  const enter = async (entry: JournalEntry, stored?: JournalEntry) => {
    // Compares by identity, not by content: an untouched entry must come through editedEntry,
    // counted and withSuccessor as the very same object, or it would be written again. A new entry
    // has nothing stored, so it always goes on to be written.
    const isSame = withSuccessor(counted(entry, typedAfter, answer), form)[0] === stored;
    if (isSame) return;
    await enterEntry(entry, form, {
      units:
        fund && unitPrice !== undefined ? { fund, price: parseAmount(unitPrice) ?? 0 } : undefined,
      typedAfter,
      isIncluded: answer,
      isPaidElsewhere,
    });
  };
  const { submit, busy } = useSubmitOnce(async () => {
    setError(null);
    // Comes before the return below, so that a refused attempt shows the errors of fields the user
    // hasn't reached yet.
    setTouched(new Set(Object.keys(errors)));
    if (Object.keys(errors).length > 0 || blockedBy) return;
    try {
      if (editing) {
        // The correction is laid over the entry as the journal has it, since the one being edited
        // has passed through correctable. Typed shares are used as they are.
        const stored = editing.opening ? editing : requireEntry({ transactions: told }, editing.id);
        await enter(editedEntry(stored, form, editing), stored);
        props.onEdited?.(editing.id);
      } else {
        const entry = buildManualTransaction(form);
        // The id of the unreadable row goes into the entry itself, which ties the two together
        // once it is written.
        await enter(answers ? { ...entry, answers } : entry);
        props.onAdded?.(entry.id);
      }
      const isIntoCash = form.isOfMoney && form.type === "SELL";
      // The fund texts fit only when money really moves in or out of a fund. An entry that the
      // typed figures already include gets the general text. For a purchase with a fund the key
      // becomes "fund.BUY.saved".
      const isOfFund = !isHeld && (fund !== undefined || isIntoCash);
      const added = isOfFund ? `fund.${form.type}.saved` : "success.descriptionAdd";
      setSaved(editing ? "success.descriptionEdit" : added);
      // Not awaited: the entry is written by now, and the saved panel needn't wait for quotes.
      void portfolioStore.getState().refreshQuotes();
    } catch (failure) {
      const fallback = t(`${TEXTS}.error.${editing ? "editFailed" : "createFailed"}`);
      // Asking for an empty default tells whether the failure has words of its own; if not, the
      // general text takes over.
      setError(messageOf(failure, "") || fallback);
    }
  });

  const remove = async (entry: Transaction) => {
    setError(null);
    try {
      // A falsy answer means that the entry stays, so the dialog remains open with what was typed
      // and nobody is told of a removal.
      if (!(await deleteEntry(entry, facts, format))) return;
      props.onRemoved?.(entry.id);
      onClose();
    } catch (failure) {
      setError(messageOf(failure, "") || t(`${TEXTS}.error.deleteFailed`));
    }
  };

  if (saved) {
    const addAnother = () => {
      // Of the form just saved, only the account is carried over.
      setForm(startForm(undefined, accounts, { accountId: form.accountId }, fxRates));
      setTouched(new Set());
      setPicked({});
      setOtherThan(undefined);
      // The chosen fund lives in the state of its own hook, so resetting the form doesn't clear
      // it.
      choice.onChange("");
      setSaved(undefined);
    };
    const isEdit = editing !== undefined;
    return <SavedPanel description={saved} {...{ isEdit, onClose }} onAddAnother={addAnother} />;
  }

  // A new entry needs an open account. An existing one can still be opened without any, to be read
  // or deleted, though submitting is then disabled.
  if (accounts.length === 0 && !editing) return <NoAccountPanel onClose={onClose} />;

  const fields: TxFieldsProps = { form, errors: shownErrors, change };
  const isTyped = editing?.opening !== undefined;
  // The journal shows a sum of what was typed: it has neither a day nor a place of its own.
  const sum = isTyped && editing.type !== "BUY" ? editing : undefined;
  // Decides on the button for further fields and also on the notes: where it applies, they stay
  // hidden until the user expands them; for other entries that weren't typed as figures they are
  // shown at once.
  const hasAdvanced =
    !isTyped && !form.isOfMoney && ["BUY", "SELL", "DIVIDEND", "DIVIDEND_DRIP"].includes(form.type);
  // The notices on a row told already, a future day, eligibility and overselling carry the
  // confirmations that lift the matching obstacles. Hiding one while its obstacle stands would
  // leave no way to submit.
  return (
    <DialogFrame
      open
      onClose={onClose}
      title={t(`${TEXTS}.header.${editing ? "titleEdit" : "titleAdd"}`)}
      description={
        (isTyped && editing.notes) ||
        (payment &&
          t(`${TEXTS}.payment.${payment.type}`, {
            amount: formatCurrency(Math.abs(payment.amountEur)),
          })) ||
        (editing?.source === "broker_import" && <KeptBrokerData />)
      }
      onSubmit={submit}
      submitLabel={t(`${TEXTS}.footer.${editing ? "submitEdit" : "submitAdd"}`)}
      submitDisabled={accounts.length === 0}
      submitBlockedBy={blockedBy && t(blockedBy)}
      busy={busy}
      cancelLabel={t(`${TEXTS}.footer.cancel`)}
      footerStart={
        editing && (
          <Button
            type="button"
            variant="ghost"
            className="text-loss"
            title={t(`${TEXTS}.footer.deleteTooltip`)}
            onClick={() => remove(editing)}
          >
            {t(`${TEXTS}.footer.delete`)}
          </Button>
        )
      }
      data-testid="transaction-dialog"
    >
      <div className="space-y-4">
        <TypeSelect
          type={form.type}
          isLocked={Boolean(editing)}
          onChange={(type) => change({ type })}
        />
        <div className="grid gap-4 sm:grid-cols-2">
          <AccountSelect
            accounts={accounts}
            chosen={account}
            isFixed={sum !== undefined}
            {...fields}
          />
          <Field label={t(`${TEXTS}.fields.operationDate`)} error={shownErrors.date} required>
            <TextInput
              type="date"
              value={form.date}
              disabled={sum !== undefined}
              onChange={(event) => change({ date: event.target.value })}
            />
          </Field>
        </div>
        {sum ? (
          <TypedFigureFields {...fields} figure={sum} />
        ) : (
          <TypeFields
            {...fields}
            security={security}
            isAdvanced={isAdvanced}
            isDeclared={account?.type === "cto"}
            merger={editing?.type === "MERGER" ? editing : undefined}
            hasSuccessor={
              editing !== undefined && otherSides(told, editing as JournalEntry).length > 0
            }
          />
        )}
        {isOrderMissing(form, facts) && (
          <Notice tone="warning">{t(`${TEXTS}.correction.noOrder`)}</Notice>
        )}
        {editing?.type === "BUY" && editing.isReceived && <Notice>{t(`${TEXTS}.received`)}</Notice>}
        {hasAdvanced && (
          <p className="text-sm text-muted">
            <button
              type="button"
              aria-expanded={isAdvanced}
              onClick={() => setIsAdvanced(!isAdvanced)}
              className="min-h-10 font-medium text-brand hover:underline"
            >
              {t(`${TEXTS}.advanced.${isAdvanced ? "hide" : "show"}`)}
            </button>{" "}
            {t(`${TEXTS}.advanced.hint`)}
          </p>
        )}
        {choice.funds.length > 0 && <FundChoice type={form.type} isIncluded={isHeld} {...choice} />}
        {price !== undefined && (
          <NumberField
            {...fields}
            form={{ ...form, priceLocal: unitPrice ?? "" }}
            field="priceLocal"
            labelKey="fields.unitPrice"
            required
          />
        )}
        {!isTyped && (!hasAdvanced || isAdvanced) && (
          <Field label={t(`${TEXTS}.fields.notes`)}>
            <TextArea
              rows={2}
              className="min-h-16"
              value={form.notes}
              placeholder={t(`${TEXTS}.fields.notesPlaceholder`)}
              onChange={(event) => change({ notes: event.target.value })}
            />
          </Field>
        )}
        {isPaidElsewhere !== undefined && (
          <PaidElsewhereChoice {...fields} isPaidElsewhere={isPaidElsewhere} />
        )}
        {typedAfter && (
          <IncludedChoice
            question={t(`manualTx.typedFigures.${typedAfter > form.date ? "before" : "sameDay"}`, {
              day: formatDate(typedAfter),
            })}
            isIncluded={isIncluded}
            onChange={setIncludedAnswer}
          >
            {t(`manualTx.typedFigures.hint.${isIncluded ? "included" : "added"}`)}
          </IncludedChoice>
        )}
        {toldRow && (
          <ToldAlreadyNotice
            row={toldRow}
            isConfirmed={otherThan === toldRow.id}
            onConfirm={(isOther) => setOtherThan(isOther ? toldRow.id : undefined)}
          />
        )}
        {isFuture && (
          <FutureNotice
            date={form.date}
            isConfirmed={isFutureConfirmed}
            onConfirm={setIsFutureConfirmed}
          />
        )}
        <PeaEligibilityNotice
          eligibility={pea}
          bourse={picked.exchange}
          devise={form.deviseInstrument}
          isConfirmed={isPeaConfirmed}
          onConfirm={setIsPeaConfirmed}
        />
        {oversell && (
          <OversellNotice
            oversell={oversell}
            isOwn={form.type === "SELL"}
            isConfirmed={isOversellConfirmed}
            onConfirm={setIsOversellConfirmed}
          />
        )}
        {error && <Notice tone="error">{error}</Notice>}
      </div>
    </DialogFrame>
  );
}

/**
 * Takes the place of the description for an imported row when no linked payment has filled it.
 */
function KeptBrokerData() {
  return <RichText i18nKey={`${TEXTS}.header.descriptionEditBrokerPreserved`} tags={{ 0: bold }} />;
}
