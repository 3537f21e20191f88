import { CircleCheck } from "lucide-react";
import { type ReactNode, useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import { useNavigate } from "react-router";
import type { Account } from "../../../core/accounts/records";
import { isAfterTomorrow } from "../../../core/format/calendar";
import { formatDate } from "../../../core/format/dates";
import { messageOf } from "../../../core/format/messageOf";
import { formatCurrency, formatQuantity } from "../../../core/format/numbers";
import { paymentOf } from "../../../core/journal/manualEntries";
import type {
  JournalEntry,
  MergerEntry,
  Transaction,
  TransactionType,
} from "../../../core/journal/records";
import { otherSides, requireEntry } from "../../../core/journal/transactionStore";
import { ratesOfToday } from "../../../core/market/rateOfDay";
import type { FxRates } from "../../../core/market/records";
import {
  enteringInJournal,
  leavingJournal,
} from "../../../core/portfolio/entering/enteringInJournal";
import {
  type Oversell,
  oversellAfterDeleting,
  oversellAfterEntering,
} from "../../../core/portfolio/entering/unheldSales";
import { useFacts } from "../../../core/portfolio/journal";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { openConfirm } from "../../../core/requests/dialogs";
import { changeTogether } from "../../../core/storage/changeTogether";
import { useDisplayCurrency } from "../../../core/valuation/hooks";
import { Button } from "../../../ui/Button";
import { DialogFrame } from "../../../ui/DialogFrame";
import { Field, TextArea, TextInput } from "../../../ui/Field";
import { FutureNotice } from "../../../ui/FutureNotice";
import { IncludedChoice } from "../../../ui/IncludedChoice";
import { Notice } from "../../../ui/Notice";
import { PeaEligibilityNotice } from "../../../ui/PeaEligibilityNotice";
import { bold, RichText } from "../../../ui/RichText";
import { Select } from "../../../ui/Select";
import { TxGuardNotice } from "../../../ui/TxGuardNotice";
import { useSubmitOnce } from "../../../ui/useSubmitOnce";
import { recordWithdrawal } from "../../contributions/withdrawal";
import { deleteTypedShares, laterSaleText } from "../deletingShares";
import { buildManualTransaction, entryOfForm, withSuccessor } from "../form/buildManualTransaction";
import {
  correctable,
  editedEntry,
  entryWithForm,
  hasChanged,
  validateEdit,
} from "../form/editedEntry";
import { changeForm } from "../form/formRules";
import { emptyManualTxForm, type ManualTxForm, transactionToFormState } from "../form/manualTxForm";
import { type ManualTxErrors, validateManualTx } from "../form/validateManualTx";
import { TRANSACTION_TYPE_DISPLAY, TX_FORM_TYPE_GROUPS } from "../transactionTypes";
import { TEXTS, type TxFieldsProps } from "./fields";
import { type PickedSecurity, peaStatus, SHARE_FIELDS, typedAfterEntry } from "./guards";
import {
  CashFields,
  CorrectionFields,
  ExchangedFields,
  FxConversionFields,
  MergerFields,
  TypedFigureFields,
} from "./OtherFields";
import { SplitFields } from "./SplitFields";
import type { SecurityChoice } from "./TickerPicker";
import { DividendFields, TradeFields } from "./TradeFields";
import { useRateOfDay } from "./useRateOfDay";
import { useSecurityChoice } from "./useSecurityChoice";
import { useWithdrawalSource } from "./useWithdrawalSource";
import { WithdrawalSource } from "./WithdrawalSource";

interface AddTransactionDialogProps {
  open: boolean;
  onClose: () => void;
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
  if (!open) return null;
  const editing = editingTransaction && correctable(editingTransaction, transactions);
  // Each opening starts afresh: nothing of the last entry may slip into the next one.
  const key = editing?.id ?? `add-${answers ?? proposed?.accountId}`;
  return <TransactionForm key={key} {...props} editingTransaction={editing} />;
}

function startForm(
  editing: Transaction | undefined,
  accounts: Account[],
  proposed: Partial<ManualTxForm>,
  fxRates: FxRates | null,
): ManualTxForm {
  if (editing) return transactionToFormState(editing);
  const account = accounts.find(({ id }) => id === proposed.accountId) ?? accounts[0];
  return changeForm(emptyManualTxForm(), { ...proposed, accountId: account?.id ?? "" }, fxRates);
}

/** Noted on the entry: whether it comes on top of what was typed after its day, if the user has said so. */
function counted(
  entry: JournalEntry,
  typedAfter: string | undefined,
  isIncluded: boolean | undefined,
): JournalEntry {
  if (!typedAfter || isIncluded === undefined) return entry;
  const { onTopOf: _before, ...others } = entry;
  return isIncluded ? others : { ...others, onTopOf: typedAfter };
}

function TransactionForm(props: AddTransactionDialogProps) {
  const { onClose, editingTransaction: editing, proposed = {}, answers } = props;
  const { t } = useTranslation();
  const { format } = useDisplayCurrency();
  const facts = useFacts();
  const { accounts: allAccounts, transactions: told } = facts;
  const fxRates = ratesOfToday(facts.fxRates);
  const accounts = allAccounts.filter((account) => !account.archivedAt);

  const [typedForm, setForm] = useState(() => startForm(editing, accounts, proposed, fxRates));
  const [touched, setTouched] = useState<ReadonlySet<string>>(new Set());
  const [picked, setPicked] = useState<PickedSecurity>({});
  const [isPeaConfirmed, setIsPeaConfirmed] = useState(false);
  const [isOversellConfirmed, setIsOversellConfirmed] = useState(false);
  const [isFutureConfirmed, setIsFutureConfirmed] = useState(false);
  const [includedAnswer, setIncludedAnswer] = useState<boolean>();
  const [isAdvanced, setIsAdvanced] = useState(false);
  const [saved, setSaved] = useState<SavedText>();
  const [error, setError] = useState<string | null>(null);

  const account = allAccounts.find(({ id }) => id === typedForm.accountId);
  // Another window may have deleted the account since: the user chooses where the entry goes.
  const form = account ? typedForm : { ...typedForm, accountId: "" };

  const change = (changes: Partial<ManualTxForm>) => {
    setTouched((fields) => new Set([...fields, ...Object.keys(changes)]));
    setForm((current) => changeForm(current, changes, fxRates));
    // A confirmation was given for one change, not for whatever it becomes.
    if (SHARE_FIELDS.some((field) => field in changes)) setIsOversellConfirmed(false);
    if ("ticker" in changes || "accountId" in changes) setIsPeaConfirmed(false);
    if ("date" in changes) setIsFutureConfirmed(false);
  };
  const security = useSecurityChoice(change, setPicked);
  useRateOfDay(form, setForm);

  const isWithdrawal = !editing && form.type === "CASH_WITHDRAWAL";
  const { fund, isMissing, ...source } = useWithdrawalSource(
    account,
    facts.positions,
    isWithdrawal,
  );

  // What was accepted when the entry was made isn't asked again for the sake of a note.
  const isAnswered = (fields: (keyof ManualTxForm)[]) =>
    editing !== undefined && !hasChanged(editing, form, fields);
  const isSameSecurity = isAnswered(["accountId", "ticker", "deviseInstrument"]);
  const pea = isSameSecurity || peaStatus(form, account, picked);
  const typedAfter = useMemo(
    () => (editing?.opening ? undefined : typedAfterEntry(form, facts)),
    [form, facts, editing],
  );
  const isIncluded = includedAnswer ?? !(typedAfter && (editing?.onTopOf ?? "") >= typedAfter);
  const isFuture = !isAnswered(["date"]) && isAfterTomorrow(form.date);
  const errors = useMemo(
    () => (editing ? validateEdit(editing, form) : validateManualTx(form)),
    [editing, form],
  );
  const shownErrors = Object.fromEntries(
    Object.entries(errors).filter(([field]) => touched.has(field)),
  ) as ManualTxErrors;
  const oversell = useMemo(() => {
    if (SHARE_FIELDS.some((field) => errors[field])) return null;
    const entry = editing
      ? entryWithForm(facts.transactions.get(editing.id) ?? editing, form, editing)
      : entryOfForm(form, () => "new");
    return oversellAfterEntering(facts, counted(entry, typedAfter, includedAnswer), editing);
  }, [form, errors, facts, editing, typedAfter, includedAnswer]);
  const isBlocked =
    isMissing ||
    (pea !== true && !isPeaConfirmed) ||
    (oversell !== null && !isOversellConfirmed) ||
    (isFuture && !isFutureConfirmed);

  const enter = async (entry: JournalEntry, stored?: JournalEntry) => {
    const entries = withSuccessor(counted(entry, typedAfter, includedAnswer), form);
    const isSame = entries.length === 1 && entries[0] === stored;
    if (!isSame) await changeTogether(await enteringInJournal(entries));
  };
  const { submit, busy } = useSubmitOnce(async () => {
    setError(null);
    setTouched(new Set(Object.keys(errors)));
    if (Object.keys(errors).length > 0 || isBlocked) return;
    try {
      if (editing) {
        const stored = editing.opening ? editing : requireEntry({ transactions: told }, editing.id);
        await enter(editedEntry(stored, form, editing), stored);
        props.onEdited?.(editing.id);
      } else if (fund) {
        const recorded = await recordWithdrawal(fund, { montant: form.amountEur, date: form.date });
        if (!recorded.ok) {
          setError(recorded.error);
          return;
        }
      } else {
        const entry = buildManualTransaction(form);
        await enter(answers ? { ...entry, answers } : entry);
        props.onAdded?.(entry.id);
      }
      setSaved(editing ? "descriptionEdit" : fund ? "descriptionFund" : "descriptionAdd");
      void portfolioStore.getState().refreshQuotes();
    } catch (failure) {
      const fallback = t(`${TEXTS}.error.${editing ? "editFailed" : "createFailed"}`);
      setError(messageOf(failure, "") || fallback);
    }
  });

  const confirmDeleting = (entry: Transaction) => {
    const payment = paymentOf(told, entry);
    const oversell = oversellAfterDeleting(facts, entry);
    const message = t(`${TEXTS}.delete.message`, {
      type: t(`transactions.type.${entry.type}`),
      date: entry.date.slice(0, 10),
    });
    const amount = payment && formatCurrency(payment.amountEur);
    const consequences = [
      ...(amount ? [t(`${TEXTS}.delete.withDeposit`, { amount })] : []),
      ...(entry.source === "broker_import" ? [t(`${TEXTS}.delete.notImportedAgain`)] : []),
    ];
    return openConfirm({
      title: t(`${TEXTS}.delete.title`),
      message: [message, ...consequences].join("\n\n"),
      warning: [...(oversell ? [laterSaleText(oversell)] : []), t(`${TEXTS}.delete.warning`)].join(
        "\n",
      ),
      tone: "danger",
      confirmLabel: t(`${TEXTS}.delete.confirmLabel`),
    });
  };
  const remove = async (entry: Transaction) => {
    setError(null);
    try {
      if (entry.opening?.lines && entry.type === "BUY") {
        if (!(await deleteTypedShares(entry, format))) return;
      } else {
        if (!(await confirmDeleting(entry))) return;
        await changeTogether(leavingJournal(entry.id));
      }
      props.onRemoved?.(entry.id);
      onClose();
    } catch (failure) {
      setError(messageOf(failure, "") || t(`${TEXTS}.error.deleteFailed`));
    }
  };

  if (saved) {
    const addAnother = () => {
      setForm(startForm(undefined, accounts, { accountId: form.accountId }, fxRates));
      setTouched(new Set());
      setPicked({});
      source.onChange("");
      setSaved(undefined);
    };
    return <SavedPanel description={saved} onClose={onClose} onAddAnother={addAnother} />;
  }

  if (accounts.length === 0 && !editing) return <NoAccountPanel onClose={onClose} />;

  const fields: TxFieldsProps = { form, errors: shownErrors, change };
  const isTyped = editing?.opening !== undefined;
  // The journal shows a sum of what was typed: it has neither a day nor a place of its own.
  const sum = isTyped && editing.type !== "BUY" ? editing : undefined;
  const hasAdvanced = !isTyped && ["BUY", "SELL", "DIVIDEND", "DIVIDEND_DRIP"].includes(form.type);
  return (
    <DialogFrame
      open
      onClose={onClose}
      title={t(`${TEXTS}.header.${editing ? "titleEdit" : "titleAdd"}`)}
      description={
        (isTyped && editing.notes) || (editing?.source === "broker_import" && <KeptBrokerData />)
      }
      onSubmit={submit}
      submitLabel={t(`${TEXTS}.footer.${editing ? "submitEdit" : "submitAdd"}`)}
      submitDisabled={accounts.length === 0 || isBlocked}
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
            merger={editing?.type === "MERGER" ? editing : undefined}
            hasSuccessor={
              editing !== undefined && otherSides(told, editing as JournalEntry).length > 0
            }
          />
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
        {source.funds.length > 0 && <WithdrawalSource {...source} />}
        {!isTyped && !fund && (!hasAdvanced || isAdvanced) && (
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
        {typedAfter && !fund && (
          <IncludedChoice
            question={t("manualTx.typedFigures.before", { day: formatDate(typedAfter) })}
            isIncluded={isIncluded}
            onChange={setIncludedAnswer}
          >
            {t(`manualTx.typedFigures.hint.${isIncluded ? "included" : "added"}`)}
          </IncludedChoice>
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

interface OversellNoticeProps {
  oversell: Oversell;
  /** Else it is a later sale that lacks its shares. */
  isOwn: boolean;
  isConfirmed: boolean;
  onConfirm: (isConfirmed: boolean) => void;
}

function OversellNotice({ oversell, isOwn, ...confirmation }: OversellNoticeProps) {
  const { t } = useTranslation();
  return (
    <TxGuardNotice
      isRefused
      title={t(`${TEXTS}.oversell.${isOwn ? "title" : "laterTitle"}`)}
      confirmLabel={t(`${TEXTS}.oversell.${isOwn ? "override" : "laterOverride"}`)}
      {...confirmation}
    >
      {isOwn
        ? t(`${TEXTS}.oversell.message`, {
            sold: formatQuantity(oversell.sale.quantity),
            held: formatQuantity(oversell.held),
          })
        : laterSaleText(oversell)}
    </TxGuardNotice>
  );
}

function KeptBrokerData() {
  return <RichText i18nKey={`${TEXTS}.header.descriptionEditBrokerPreserved`} tags={{ 0: bold }} />;
}

interface TypeSelectProps {
  type: TransactionType;
  isLocked: boolean;
  onChange: (type: TransactionType) => void;
}

function TypeSelect({ type, isLocked, onChange }: TypeSelectProps) {
  const { t } = useTranslation();
  const { icon: Icon, color } = TRANSACTION_TYPE_DISPLAY[type];
  return (
    <Field label={t(`${TEXTS}.typeLabel`)}>
      <span className="flex items-center gap-3">
        <Icon aria-hidden size={20} className={`shrink-0 ${color}`} />
        <Select
          value={type}
          disabled={isLocked}
          title={isLocked ? t(`${TEXTS}.typeLockedTooltip`) : undefined}
          onChange={(event) => onChange(event.target.value as TransactionType)}
        >
          {TX_FORM_TYPE_GROUPS.map(({ group, options }) => (
            <optgroup key={group} label={t(`${TEXTS}.typeGroups.${group}`)}>
              {options.map((option) => (
                <option key={option.type} value={option.type}>
                  {t(`${TEXTS}.types.${option.key}`)}
                </option>
              ))}
            </optgroup>
          ))}
        </Select>
      </span>
    </Field>
  );
}

interface AccountSelectProps extends TxFieldsProps {
  accounts: Account[];
  /** Offered too when it is archived: an old entry keeps its account. */
  chosen: Account | undefined;
  isFixed: boolean;
}

function AccountSelect({ accounts, chosen, isFixed, ...fields }: AccountSelectProps) {
  const { form, errors, change } = fields;
  const { t } = useTranslation();
  const offered = chosen && !accounts.includes(chosen) ? [...accounts, chosen] : accounts;
  return (
    <Field label={t(`${TEXTS}.fields.account`)} error={errors.accountId} required>
      <Select
        value={form.accountId}
        disabled={isFixed}
        onChange={(event) => change({ accountId: event.target.value })}
      >
        {!chosen && (
          <option value="">
            {offered.length === 0
              ? t(`${TEXTS}.fields.noActiveAccount`)
              : t("txDialogs.importBroker.targetAccount.placeholder")}
          </option>
        )}
        {offered.map(({ id, label, type }) => (
          <option key={id} value={id}>
            {label} ({type.toUpperCase()})
          </option>
        ))}
      </Select>
    </Field>
  );
}

interface TypeFieldsProps extends TxFieldsProps {
  security: SecurityChoice;
  isAdvanced: boolean;
  /** The one that is changed. */
  merger: MergerEntry | undefined;
  hasSuccessor: boolean;
}

function TypeFields({
  security,
  isAdvanced,
  merger,
  hasSuccessor,
  ...fields
}: TypeFieldsProps): ReactNode {
  switch (fields.form.type) {
    case "BUY":
    case "SELL":
      return <TradeFields {...fields} security={security} isAdvanced={isAdvanced} />;
    case "DIVIDEND":
    case "DIVIDEND_DRIP":
      return <DividendFields {...fields} security={security} isAdvanced={isAdvanced} />;
    case "MERGER":
      return merger?.quantity === undefined ? (
        <MergerFields {...fields} security={security} hasSuccessor={hasSuccessor} />
      ) : (
        <ExchangedFields {...fields} security={security} hasSuccessor={hasSuccessor} />
      );
    case "SPLIT":
    case "REVERSE_SPLIT":
      return <SplitFields {...fields} security={security} />;
    case "CORRECTION":
      return <CorrectionFields {...fields} security={security} />;
    case "FX_CONVERSION":
      return <FxConversionFields {...fields} />;
    default:
      return <CashFields {...fields} />;
  }
}

/** An entry belongs to an account: a newcomer is taken to where he opens one. */
function NoAccountPanel({ onClose }: { onClose: () => void }) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  return (
    <DialogFrame
      open
      onClose={onClose}
      size="sm"
      title={t(`${TEXTS}.header.titleAdd`)}
      onSubmit={() => {
        onClose();
        void navigate("/comptes");
      }}
      submitLabel={t("comptes.newAccount")}
    >
      {t(`${TEXTS}.fields.noAccountYet`)}
    </DialogFrame>
  );
}

type SavedText = "descriptionAdd" | "descriptionEdit" | "descriptionFund";

interface SavedPanelProps {
  description: SavedText;
  onClose: () => void;
  onAddAnother: () => void;
}

function SavedPanel({ description, onClose, onAddAnother }: SavedPanelProps) {
  const { t } = useTranslation();
  const isEdit = description === "descriptionEdit";
  return (
    <DialogFrame
      open
      onClose={onClose}
      size="sm"
      title={t(`${TEXTS}.success.${isEdit ? "titleEdit" : "titleAdd"}`)}
      footer={
        <>
          {!isEdit && (
            <Button type="button" onClick={onAddAnother}>
              {t(`${TEXTS}.success.addAnother`)}
            </Button>
          )}
          <Button type="button" variant="primary" onClick={onClose}>
            {t(`${TEXTS}.success.close`)}
          </Button>
        </>
      }
    >
      <p className="flex gap-3 text-muted">
        <CircleCheck aria-hidden className="shrink-0 text-gain" />
        {t(`${TEXTS}.success.${description}`)}
      </p>
    </DialogFrame>
  );
}
