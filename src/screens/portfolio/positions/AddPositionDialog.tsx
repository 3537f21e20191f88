/*
 * Lets the user add a holding to one account, through a search result or by typing the instrument.
 * AddPositionPanel owns the form; the search, the instrument card, the manual fields and the
 * purchase fields read it and send partial changes back. Submitting builds a position, hands it to
 * onAdd and closes the dialog. If the account already has journal entries, the purchase is then
 * written there with a matching deposit. A failure before closing shows inside the dialog, one
 * after it in an alert, because the line has been added by then.
 */
import { type ReactNode, useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import type { Envelope } from "../../../core/accounts/records";
import { transactionStore } from "../../../core/journal/transactionStore";
import { fetchTickerInfo } from "../../../core/market/marketData";
import type { SearchResult } from "../../../core/market/records";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import type { Position } from "../../../core/portfolio/records";
import {
  BUILTIN_SECTORS,
  EXTRA_SECTORS,
  getSectorInfo,
  type Sector,
} from "../../../core/reference/sectors";
import { buildBuyWithDeposit } from "../../../journal/form/buildManualTransaction";
import { openAlert } from "../../../shell/dialogs/requests";
import { Button } from "../../../shell/ui/Button";
import { Checkbox } from "../../../shell/ui/Checkbox";
import { DialogFrame } from "../../../shell/ui/DialogFrame";
import { Field, TextInput } from "../../../shell/ui/Field";
import { Notice } from "../../../shell/ui/Notice";
import { SegmentedSwitch } from "../../../shell/ui/SegmentedSwitch";
import { Select } from "../../../shell/ui/Select";
import { Spinner } from "../../../shell/ui/Spinner";
import { StockSearch } from "../../../shell/ui/StockSearch";
import { useLatestRun } from "../../../shell/ui/useLatestRun";
import { useSubmitOnce } from "../../../shell/ui/useSubmitOnce";
import {
  ADD_POSITION_CURRENCIES,
  ADD_POSITION_EXCHANGES,
  type AddedType,
  type AddPositionForm,
  buildAddedPosition,
  emptyAddPositionForm,
  instrumentOfInfo,
  instrumentOfResult,
  peaStatusOf,
  withoutInstrument,
} from "./addPositionForm";
import { PurchaseFields } from "./PurchaseFields";
import { stripLeadingEmoji } from "./SectorPill";

/**
 * Prefix of the translation keys in this dialog; the rest of a key is often put together from
 * state, so a search for the full key may find nothing.
 */
const TEXTS = "addPosition";

export interface AddPositionDialogProps {
  open: boolean;
  onClose: () => void;
  /**
   * The kind of account, such as PEA or CTO. It decides the eligibility check and which manual
   * fields show, while compteId tells which account gets the line.
   */
  compte: Envelope;
  compteId: string;
  /**
   * ACTION when left out. A new value while the dialog is open starts a fresh form.
   */
  defaultType?: AddedType;
  /** Raises to refuse. */
  onAdd: (line: Position) => Promise<void>;
  /**
   * Without it, the notice about the journal has no button.
   */
  onSwitchToTransaction?: (() => void) | undefined;
}

/** Adds a holding: found by the search, or typed for what the search doesn't know. */
export function AddPositionDialog({ open, ...props }: AddPositionDialogProps) {
  // The panel is unmounted when closed, so each opening starts with an empty form and no old
  // error. The key does the same when the default type changes.
  return open ? <AddPositionPanel key={props.defaultType} {...props} /> : null;
}

/**
 * Lists the sectors for the select, each id once, with the user's own among them.
 */
function useSectors(): Sector[] {
  const customSectors = useStore(portfolioStore, (state) => state.customSectors);
  // A map keeps an id at the place where it first came, even when a later list repeats it. Only
  // the keys are used below.
  const byId = new Map(
    [...EXTRA_SECTORS, ...customSectors, ...BUILTIN_SECTORS].map((sector) => [sector.id, sector]),
  );
  // Reversing puts the built-in sectors before the custom ones and the extra ones last, each group
  // back to front: extra [a], custom [b] and built-in [c, d] give d, c, b, a. The details of an id
  // come from getSectorInfo, not from the map.
  return [...byId.keys()].reverse().map((id) => getSectorInfo(id, customSectors));
}

type PanelProps = Omit<AddPositionDialogProps, "open">;

/**
 * Holds the form and decides which of three bodies shows: the manual fields, the card of an
 * identified instrument, or the search. The purchase fields and notices appear once there is an
 * instrument to speak of.
 */
function AddPositionPanel(props: PanelProps) {
  const { onClose, compte, compteId, defaultType = "ACTION", onAdd, onSwitchToTransaction } = props;
  const { t } = useTranslation();
  // Undefined if the store has no such account; the description then shows the envelope in place
  // of the label.
  const account = useStore(portfolioStore, ({ accounts }) =>
    accounts.find(({ id }) => id === compteId),
  );
  const journal = useStore(transactionStore, (state) => state.transactions);
  // One entry of this account is enough. It drives both the notice in the dialog and the journal
  // entry after submitting.
  const hasJournal = [...journal.values()].some((entry) => entry.accountId === compteId);
  const sectors = useSectors();
  // The initialiser runs on the first render only, so a later change of compte alone doesn't reset
  // the form.
  const [form, setForm] = useState(() => emptyAddPositionForm(compte, defaultType));
  const [error, setError] = useState<string>();
  const [isResolving, setIsResolving] = useState(false);
  // Each call starts a new run and returns a test of whether that run is still the latest, so a
  // slow answer can't replace a newer choice.
  const startRun = useLatestRun();

  // The usual way to edit the form: it clears the error, merges the changes and withdraws the PEA
  // confirmation when ticker, exchange or currency is among them. Changing the name keeps the
  // confirmation, changing the ticker drops it.
  const change = (changes: Partial<AddPositionForm>) => {
    setError(undefined);
    // A confirmation was given for one instrument only.
    const isOther = "ticker" in changes || "bourse" in changes || "devise" in changes;
    // The changes are spread last, so a caller that passes isPeaConfirmed itself overrides the
    // reset. The updater form keeps two changes in a row from losing the first.
    setForm((current) => ({ ...current, ...(isOther && { isPeaConfirmed: false }), ...changes }));
  };

  // Turns a search result into form values, at once when the result says enough, else after
  // fetching the ticker's details.
  const pick = async (result: SearchResult) => {
    // Starts the run before anything else, so that a pick answered without a request also outdates
    // one that is still loading.
    const isLatest = startRun();
    setError(undefined);
    // Read at the moment of the pick; the panel needn't redraw when settings change.
    const { deviseAffichage } = portfolioStore.getState().settings;
    const known = instrumentOfResult(result, deviseAffichage);
    if (known) {
      // The label and metal unit are cleared after the known values are spread, so nothing of an
      // earlier instrument stays in them.
      change({ ...known, libelle: "", metalUnit: undefined });
      return;
    }
    setIsResolving(true);
    try {
      const info = await fetchTickerInfo(result.ticker);
      // The ids that the select can offer, passed along so that the fetched sector can be checked
      // against them.
      const sectorIds = new Set(sectors.map(({ id }) => id));
      // An answer that comes after a newer pick is dropped.
      if (isLatest()) change(instrumentOfInfo(result, info, compte, sectorIds));
    } catch (failure) {
      const message = failure instanceof Error ? failure.message : "";
      // The failure of an outdated request must not show under the instrument picked since.
      if (!isLatest()) return;
      setError(message ? t(`${TEXTS}.errResolve`, { message }) : t(`${TEXTS}.errResolveGeneric`));
    } finally {
      // An outdated run leaves the flag alone, as the newer run may still be loading.
      if (isLatest()) setIsResolving(false);
    }
  };

  // Builds, adds, closes, then writes to the journal, in that order. A refusal at either of the
  // first two steps leaves the dialog open with the form as typed.
  const { submit, busy } = useSubmitOnce(async () => {
    setError(undefined);
    // An invalid form comes back as a result with ok false and a message; nothing is thrown and
    // onAdd isn't called.
    const built = buildAddedPosition(form, { compte, compteId });
    if (!built.ok) {
      setError(built.error);
      return;
    }
    try {
      await onAdd(built.position);
    } catch (failure) {
      // The || also catches an error with an empty message, which would otherwise show no notice
      // at all.
      setError((failure instanceof Error && failure.message) || t(`${TEXTS}.errAdd`));
      return;
    }
    // The line is there: whatever follows must not make the user add it again.
    onClose();
    // Metals are left out of the journal. enterPurchase catches the failure of building or storing
    // the entries and tells it in an alert, since the dialog has been closed.
    if (hasJournal && built.position.type !== "METAL") await enterPurchase(built.position);
  });

  // Three outcomes: true needs no confirmation, false is a refusal, and anything else is a doubt.
  // The last two both let the user confirm and go on.
  const status = peaStatusOf(form, compte);
  const isUnconfirmed = status !== true && !form.isPeaConfirmed;
  // Typed instruments count as identified from the start; missing fields come out when the
  // position is built.
  const isIdentified = form.mode === "manual" || form.isResolved;
  // The first obstacle wins: no instrument, then a refusal, then a missing confirmation. The hint
  // shows only while the button is disabled, so it doesn't matter that it has a value when the
  // status is true.
  const submitHint = !isIdentified
    ? "submitDisabledSearch"
    : status === false
      ? "submitDisabledBlocked"
      : "submitNeedsConfirm";
  // Going back to the search passes withoutInstrument to setForm as an updater, so it works on the
  // current form. Going to manual entry changes the mode alone and keeps what is filled in.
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
          <LinkButton
            onClick={() =>
              form.mode === "manual" ? setForm(withoutInstrument) : change({ mode: "manual" })
            }
          >
            {t(`${TEXTS}.${form.mode === "manual" ? "backToSearch" : "switchToManual"}`)}
          </LinkButton>
        </>
      }
      onSubmit={submit}
      submitLabel={
        <span title={!isIdentified || isUnconfirmed ? t(`${TEXTS}.${submitHint}`) : undefined}>
          {t(`${TEXTS}.submitBtn`)}
        </span>
      }
      submitDisabled={!isIdentified || isUnconfirmed}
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
            onChange={() => setForm(withoutInstrument)}
          />
        ) : (
          <AddPositionSearch
            isMetal={form.type === "METAL"}
            preferPEA={compte === "PEA"}
            isResolving={isResolving}
            onSelect={pick}
            onManual={() => change({ mode: "manual" })}
          />
        )}
        {isIdentified && (
          <PurchaseFields form={form} change={change} setForm={setForm} compte={compte} />
        )}
        {isIdentified && status !== true && (
          <PeaEligibilityNotice
            form={form}
            isRefused={status === false}
            onConfirm={(isPeaConfirmed) => setForm({ ...form, isPeaConfirmed })}
          />
        )}
        {hasJournal && isIdentified && <JournalNotice onSwitch={onSwitchToTransaction} />}
        {error && <Notice tone="error">{error}</Notice>}
      </div>
    </DialogFrame>
  );
}

/** A purchase and the deposit that paid it, so that the journal's cash stays right. */
async function enterPurchase(line: Position): Promise<void> {
  const { i18n } = await import("../../../i18n/i18n");
  // Runs outside any component, so it uses i18n directly rather than the hook. The title says that
  // the journal was skipped; the message tells why.
  const tell = (message: string) =>
    openAlert({ title: i18n.t(`${TEXTS}.journalSkipped`), message });
  // The quote that came with the new line brought the rates of today.
  const { fxRates } = portfolioStore.getState();
  // Euro needs no rate. For another currency a missing rate gives Number(undefined), which is NaN.
  const fxRate = line.devise === "EUR" ? 1 : Number(fxRates?.[line.devise]);
  // Written as a negation so that NaN is refused along with 0 and negative rates; fxRate <= 0
  // would let NaN through.
  if (!(fxRate > 0)) {
    await tell(i18n.t(`${TEXTS}.journalNoRate`, { devise: line.devise }));
    return;
  }
  try {
    // The day is the first ten characters of an ISO timestamp: 2024-03-05T10:20:00.000Z gives
    // 2024-03-05. The price stays in the instrument's currency, with the rate beside it.
    const { deposit, buy } = buildBuyWithDeposit({
      accountId: line.compteId ?? "",
      date: (line.createdAt ?? new Date().toISOString()).slice(0, 10),
      ticker: line.ticker,
      isin: line.isin,
      instrumentName: line.nom,
      quantity: line.quantite,
      priceLocal: line.prixRevient,
      deviseInstrument: line.devise,
      fxRate,
    });
    // Both entries go in one call, as a purchase without its deposit would lower the account's
    // cash.
    await transactionStore.getState().bulkAdd([deposit, buy]);
  } catch (failure) {
    // Told, not rethrown: the position is already in the portfolio and stays there.
    await tell(failure instanceof Error ? failure.message : String(failure));
  }
}

function LinkButton({ onClick, children }: { onClick: () => void; children: ReactNode }) {
  // The explicit type matters inside a form, where a button submits by default.
  return (
    <button type="button" onClick={onClick} className="font-medium text-brand hover:underline">
      {children}
    </button>
  );
}

interface AddPositionSearchProps {
  isMetal: boolean;
  preferPEA: boolean;
  isResolving: boolean;
  onSelect: (result: SearchResult) => void;
  onManual: () => void;
}

function AddPositionSearch(props: AddPositionSearchProps) {
  const { isMetal, preferPEA, isResolving, onSelect, onManual } = props;
  const { t } = useTranslation();
  // Suffix of the translation keys: searchHint becomes searchHintMetal for a metal.
  const kind = isMetal ? "Metal" : "";
  return (
    <>
      <div>
        <StockSearch
          autoFocus
          preferPEA={preferPEA}
          onSelect={onSelect}
          placeholder={t(`${TEXTS}.searchPlaceholder${kind}`)}
        />
        <p className="mt-1 text-xs text-muted">{t(`${TEXTS}.searchHint${kind}`)}</p>
      </div>
      {isResolving && (
        <p role="status" className="flex items-center gap-2 text-muted">
          <Spinner size="sm" />
          {t(`${TEXTS}.searchLoading`)}
        </p>
      )}
      <div className="rounded-lg bg-raised p-4 text-sm">
        <p className="font-medium">{t(`${TEXTS}.howItWorks`)}</p>
        <p className="mt-1 text-muted">{t(`${TEXTS}.howItWorksDesc`)}</p>
        <p className="mt-2 text-muted">
          {t(`${TEXTS}.edgeCasePrefix`)}{" "}
          <LinkButton onClick={onManual}>{t(`${TEXTS}.manualLink`)}</LinkButton>.
        </p>
      </div>
    </>
  );
}

/**
 * Types that are missing here, ACTION among them, fall back to assetAction on the card.
 */
const ASSET_TEXTS: Record<string, string> = {
  METAL: "assetMetal",
  CRYPTO: "assetCrypto",
  ETF: "assetEtf",
};

/**
 * Flag, emoji, translation key and tone of each notice, in the order shown. The const assertion
 * keeps the literal types, so that a flag can index the form's flags and a tone fits Notice.
 */
const FLAG_TEXTS = [
  ["isWarrant", "🚨", "flagWarrant", "error"],
  ["isReit", "🏠", "flagReit", "info"],
  ["isAdr", "🌍", "flagAdr", "warning"],
  ["isPreferred", "📜", "flagPreferred", "info"],
] as const;

interface IdentifiedInstrumentCardProps {
  form: AddPositionForm;
  sector: Sector;
  onChange: () => void;
}

/**
 * Shows what was identified, read-only, with a button that goes back to the search. Below the card
 * come warnings: an unknown exchange, then one notice for each flag that is set, so several can
 * show together.
 */
function IdentifiedInstrumentCard({ form, sector, onChange }: IdentifiedInstrumentCardProps) {
  const { t } = useTranslation();
  const { type, ticker, nom, isin, devise, bourse, flags } = form;
  // Pairs of translation key and value; the key also serves as React key, so it must not repeat.
  const facts = [
    ["fieldType", t(`${TEXTS}.${ASSET_TEXTS[type] ?? "assetAction"}`)],
    ["fieldDevise", devise],
    ["fieldBourse", bourse || "—"],
    ["fieldSecteur", `${sector.emoji} ${stripLeadingEmoji(sector.label)}`],
  ];
  // Metals and cryptocurrencies have no exchange to miss, so an empty one is worth a warning for
  // the other types only.
  const isExchangeUnknown = !bourse && type !== "METAL" && type !== "CRYPTO";
  return (
    <>
      <section
        aria-label={t(`${TEXTS}.identifiedTitle`)}
        className="rounded-lg border border-gain/40 bg-gain-tint p-4"
      >
        <div className="flex items-start justify-between gap-3">
          <div className="min-w-0">
            <p className="font-semibold">{nom}</p>
            <p className="font-mono text-sm text-muted">
              {ticker}
              {isin && ` · ISIN ${isin}`}
            </p>
          </div>
          <Button
            type="button"
            size="sm"
            title={t(`${TEXTS}.changeTitleTooltip`)}
            onClick={onChange}
          >
            {t(`${TEXTS}.changeBtn`)}
          </Button>
        </div>
        <dl className="mt-3 grid grid-cols-2 gap-2 text-sm sm:grid-cols-4">
          {facts.map(([key, value]) => (
            <div key={key}>
              <dt className="text-muted">{t(`${TEXTS}.${key}`)}</dt>
              <dd>{value}</dd>
            </div>
          ))}
        </dl>
      </section>
      {isExchangeUnknown && <Notice tone="warning">{t(`${TEXTS}.unknownExchangeWarning`)}</Notice>}
      {FLAG_TEXTS.map(
        ([flag, emoji, key, tone]) =>
          flags[flag] && (
            <Notice key={flag} tone={tone} withoutIcon>
              {emoji} {t(`${TEXTS}.${key}`)}
            </Notice>
          ),
      )}
    </>
  );
}

interface ManualInstrumentFieldsProps {
  form: AddPositionForm;
  change: (changes: Partial<AddPositionForm>) => void;
  compte: Envelope;
  sectors: readonly Sector[];
}

/**
 * Fields for an instrument typed by hand. Each edit goes through change, so a new ticker, currency
 * or exchange also withdraws the PEA confirmation. Currency and exchange can be chosen for a CTO
 * only; other envelopes keep the values already in the form. The ticker is put in capitals while
 * typing.
 */
function ManualInstrumentFields(props: ManualInstrumentFieldsProps) {
  const { form, change, compte, sectors } = props;
  const { t } = useTranslation();
  // Selects the number and not the list, so the fields redraw for this only when the number
  // changes. At 0 the hint is left out.
  const customCount = useStore(portfolioStore, (state) => state.customSectors.length);
  return (
    <>
      <Notice tone="warning" withoutIcon>
        {t(`${TEXTS}.manualBanner`)}
      </Notice>
      <SegmentedSwitch
        label={t(`${TEXTS}.assetTypeLabel`)}
        value={form.type === "ETF" ? "ETF" : "ACTION"}
        onChange={(type) => change({ type })}
        options={[
          { value: "ACTION", label: t(`${TEXTS}.assetAction`) },
          { value: "ETF", label: t(`${TEXTS}.assetEtf`) },
        ]}
      />
      <div className="grid gap-4 sm:grid-cols-2">
        <Field label={t(`${TEXTS}.tickerLabel`)} required>
          <TextInput
            value={form.ticker}
            placeholder="NXE.TO"
            autoComplete="off"
            onChange={(event) => change({ ticker: event.target.value.toUpperCase() })}
          />
        </Field>
        <Field label={t(`${TEXTS}.nameLabel`)} required>
          <TextInput
            value={form.nom}
            placeholder="NexGen Energy"
            onChange={(event) => change({ nom: event.target.value })}
          />
        </Field>
        {compte === "CTO" && (
          <>
            <Field label={t(`${TEXTS}.fieldDevise`)} required>
              <Select
                value={form.devise}
                onChange={(event) => change({ devise: event.target.value })}
              >
                {ADD_POSITION_CURRENCIES.map((code) => (
                  <option key={code}>{code}</option>
                ))}
              </Select>
            </Field>
            <Field label={t(`${TEXTS}.bourseOptional`)}>
              <Select
                value={form.bourse}
                onChange={(event) => change({ bourse: event.target.value })}
              >
                <option value="">—</option>
                {ADD_POSITION_EXCHANGES.map((code) => (
                  <option key={code}>{code}</option>
                ))}
              </Select>
            </Field>
          </>
        )}
      </div>
      <Field
        label={t(`${TEXTS}.fieldSecteur`)}
        required
        hint={customCount > 0 && t(`${TEXTS}.sectorHint`, { count: customCount })}
      >
        <Select value={form.secteur} onChange={(event) => change({ secteur: event.target.value })}>
          {sectors.map(({ id, label }) => (
            <option key={id} value={id}>
              {label}
            </option>
          ))}
        </Select>
      </Field>
    </>
  );
}

interface PeaEligibilityNoticeProps {
  form: AddPositionForm;
  isRefused: boolean;
  onConfirm: (isConfirmed: boolean) => void;
}

/**
 * Explains a refusal or a doubt about eligibility, and offers a checkbox that lifts either one.
 * The tick is stored in the form, where it unlocks the submit button.
 */
function PeaEligibilityNotice({ form, isRefused, onConfirm }: PeaEligibilityNoticeProps) {
  const { t } = useTranslation();
  // Passed to whichever message shows. An empty exchange gets a translated fallback, so that the
  // sentence has no gap.
  const values = { bourse: form.bourse || t(`${TEXTS}.peaFallbackBourse`), devise: form.devise };
  // Used only for a doubt; a refusal has one message for both modes.
  const warning = form.mode === "manual" ? "peaWarnMsgManual" : "peaWarnMsgSearch";
  return (
    <Notice
      tone={isRefused ? "error" : "warning"}
      withoutIcon
      title={t(`${TEXTS}.${isRefused ? "peaErrorTitle" : "peaWarnTitle"}`)}
    >
      {t(`${TEXTS}.${isRefused ? "peaErrorMsg" : warning}`, values)}
      <Checkbox
        label={t(`${TEXTS}.${isRefused ? "peaOverrideError" : "peaOverrideWarn"}`)}
        checked={form.isPeaConfirmed}
        onChange={onConfirm}
      />
    </Notice>
  );
}

/**
 * Tells that this account already has a journal, and offers the transaction form when the caller
 * gave a way to open it.
 */
function JournalNotice({ onSwitch }: { onSwitch: (() => void) | undefined }) {
  const { t } = useTranslation();
  return (
    <Notice
      title={t(`${TEXTS}.hybridTitle`)}
      action={
        onSwitch && (
          <Button type="button" size="sm" onClick={onSwitch}>
            {t(`${TEXTS}.hybridSwitch`)}
          </Button>
        )
      }
    >
      {t(`${TEXTS}.hybridDescP1`)}
      <strong>{t(`${TEXTS}.hybridStrong1`)}</strong>
      {t(`${TEXTS}.hybridDescP2`)}
      <strong>{t(`${TEXTS}.hybridStrong2`)}</strong>
      {t(`${TEXTS}.hybridDescP3`)}
    </Notice>
  );
}
