/*
 * Shows what a year's sales and dividends put into the tax return, for all accounts, one holder or
 * one account. IfuExportDialog holds the year, the scope and the method, while OpenDialog reads
 * the stores and turns them and these choices into options. taxSummary makes one summary from the
 * journal, the accounts and the options, and the boxes, notices and preview are drawn from it.
 * TaxExports receives those same three inputs rather than the summary. Refusing the disclaimer
 * closes the dialog.
 */
import { ArrowDown, TriangleAlert } from "lucide-react";
import { useEffect, useMemo, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { useNavigate } from "react-router";
import { useStore } from "zustand";
import { type Account, ALL_TITULAIRES } from "../../core/accounts/records";
import { titulaireDisplayName } from "../../core/accounts/rules";
import type { GainMethod } from "../../core/journal/realizedGains";
import { untoldHoldings, withoutUntoldSplits } from "../../core/portfolio/holdings/untoldHoldings";
import { useHoldings, useJournal } from "../../core/portfolio/journal";
import { keepSettings } from "../../core/portfolio/keepSettings";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { quotedSymbols } from "../../core/portfolio/securities/marketSymbols";
import { openConfirm } from "../../core/requests/dialogs";
import { isTaxWrappedAccountType } from "../../core/tax/fiscalRates";
import { useDerivedAccounts } from "../../core/valuation/hooks";
import { i18n } from "../../i18n/i18n";
import { Button } from "../../ui/Button";
import { ChoiceCards } from "../../ui/ChoiceCards";
import { DialogFrame } from "../../ui/DialogFrame";
import { Field } from "../../ui/Field";
import { Notice } from "../../ui/Notice";
import { RichText } from "../../ui/RichText";
import { Select } from "../../ui/Select";
import { useAsked } from "../journal/questions/useAsked";
import { DeclaredElsewhere, SettledInJanuary } from "./OtherForms";
import { ScopeOptions } from "./ScopeOptions";
import { BoxesTable, SummaryPreview } from "./SummaryPreview";
import { TaxExports } from "./TaxExports";
import { ThingsToCheck } from "./ThingsToCheck";
import { countOpenPoints, type TaxSummaryOptions, taxSummary } from "./taxSummary";

/** The last complete year: the one to declare. */
const defaultTaxYear = (now = new Date()) => now.getFullYear() - 1;

/**
 * The current year and the five before it, latest first: in 2025, from 2025 down to 2020. The
 * default year, one back, is thus among the choices.
 */
const taxYearChoices = (now = new Date()) =>
  Array.from({ length: 6 }, (_, back) => now.getFullYear() - back);

/**
 * Marks a holder in the scope, which is a single string: "all", this prefix with a holder's id, or
 * the bare id of an account. ScopeOptions writes the values with the same prefix.
 */
const OWNER_SCOPE = "owner:";

interface IfuExportDialogProps {
  open: boolean;
  onClose: () => void;
  /**
   * Read when the component first mounts, to choose the scope; without it the active holder
   * decides.
   */
  defaultAccountId?: string | undefined;
}

/** Keeps its choices from one opening to the next. */
export function IfuExportDialog({ open, onClose, defaultAccountId }: IfuExportDialogProps) {
  // The function itself is passed, so React calls it for the first render alone and the year
  // chosen later stays.
  const [year, setYear] = useState(defaultTaxYear);
  const [scope, setScope] = useState(() => defaultAccountId ?? scopeOfActiveHolder());
  const [method, setMethod] = useState<GainMethod>("cmp");
  // The state above outlives a closing because this component stays mounted. OpenDialog doesn't,
  // so the summary is computed, and the disclaimer asked for, only while the dialog is open.
  if (!open) return null;
  return (
    <OpenDialog
      onClose={onClose}
      year={year}
      setYear={setYear}
      scope={scope}
      setScope={setScope}
      method={method}
      setMethod={setMethod}
    />
  );
}

/**
 * Takes the holder as it is at that moment, without subscribing to the store: a later switch of
 * holder leaves the chosen scope alone. No active holder, or the choice of all of them, gives
 * "all".
 */
function scopeOfActiveHolder(): string {
  const { activeTitulaireId } = portfolioStore.getState();
  return activeTitulaireId && activeTitulaireId !== ALL_TITULAIRES
    ? `${OWNER_SCOPE}${activeTitulaireId}`
    : "all";
}

interface OpenDialogProps {
  onClose: () => void;
  year: number;
  setYear: (year: number) => void;
  scope: string;
  setScope: (scope: string) => void;
  method: GainMethod;
  setMethod: (method: GainMethod) => void;
}

function OpenDialog(props: OpenDialogProps) {
  const { onClose, year, setYear, scope, setScope, method, setMethod } = props;
  const { t } = useTranslation();
  const navigate = useNavigate();
  const accounts = useDerivedAccounts();
  const titulaires = useStore(portfolioStore, (state) => state.titulaires);
  const securities = useStore(portfolioStore, (state) => state.positions);
  const marketSymbols = useStore(portfolioStore, (state) =>
    quotedSymbols(state.marketSymbols, state.priceSymbols),
  );
  const journal = useJournal();
  const asked = useAsked();
  const holdings = useHoldings();
  const untold = useMemo(
    () => withoutUntoldSplits(untoldHoldings(holdings), asked.untoldSplits ?? []),
    [holdings, asked],
  );
  useAcknowledgement(onClose);

  // Memoized because the array is a dependency of the summary: a new one at each render would have
  // everything computed again.
  const entries = useMemo(() => [...journal.values()], [journal]);
  // Without accountId or ownerId the summary is asked for every account. For "owner:42" the id is
  // "42", and the label stays undefined when no such holder exists. Any scope that is neither
  // "all" nor prefixed is taken for an account's id.
  const options = useMemo<TaxSummaryOptions>(() => {
    const chosen = { year, method, titulaires, securities, marketSymbols, asked, untold };
    if (scope === "all") return chosen;
    if (!scope.startsWith(OWNER_SCOPE)) return { ...chosen, accountId: scope };
    const ownerId = scope.slice(OWNER_SCOPE.length);
    const owner = titulaires.find(({ id }) => id === ownerId);
    const ownerLabel = owner && titulaireDisplayName(owner);
    return { ...chosen, ownerId, ownerLabel };
  }, [year, method, titulaires, securities, marketSymbols, asked, untold, scope]);
  const summary = useMemo(
    () => taxSummary(entries, accounts, options),
    [entries, accounts, options],
  );

  const { sales, dividends, settledThisYear } = summary;
  // Sales settled this year count by themselves, even when the other two lists are empty. This
  // flag shows the boxes and the preview, and lets the files be saved.
  const hasData = sales.length + dividends.length + settledThisYear.length > 0;
  const openPoints = countOpenPoints(summary);
  const toCheck = useRef<HTMLElement>(null);
  // Undefined when the scope is "all" or a holder, as neither is the id of an account.
  const account = accounts.find(({ id }) => id === scope);
  // True when another notice already tells why there is nothing in the boxes, so that
  // NothingToDeclare doesn't speak as well. Taxed withdrawals count here only if a single account
  // is chosen.
  const isExplained =
    (account && summary.taxedWithdrawals.length > 0) ||
    summary.cryptoLeftOut.length + summary.interestLeftOut.length + openPoints > 0;
  // The same threshold as in ScopeOptions, which groups the accounts by holder from two holders
  // on, so the label of the field fits its list.
  const isHousehold = titulaires.length >= 2;
  // Closes the dialog before leaving for the journal, filtered on the account and the ticker.
  // URLSearchParams escapes both, so a ticker with a blank or an ampersand still makes one
  // parameter.
  const openJournal = ({ accountId, ticker }: { accountId: string; ticker: string }) => {
    onClose();
    navigate(`/transactions?${new URLSearchParams({ accountId, ticker })}`);
  };
  // The scrolling puts the section at the top; the focus then follows for keyboard and screen
  // reader, with preventScroll so that it doesn't move the view again.
  const showPoints = () => {
    toCheck.current?.scrollIntoView({ block: "start" });
    toCheck.current?.focus({ preventScroll: true });
  };

  // The key of TaxExports joins the three choices: changing one mounts it afresh, which drops the
  // file name or the error that it was showing.
  return (
    <DialogFrame
      open
      onClose={onClose}
      size="lg"
      title={t("ifuExport.title")}
      description={t("ifuExport.subtitle")}
      data-testid="ifu-export"
      footer={
        // What was saved is that of another choice.
        <TaxExports
          key={`${year} ${scope} ${method}`}
          {...{ entries, accounts, options }}
          hasData={hasData}
        />
      }
    >
      <div className="space-y-4">
        {openPoints > 0 && (
          <Button
            type="button"
            variant="ghost"
            className="-mt-2 mb-2 -ml-4 text-warning"
            onClick={showPoints}
          >
            <TriangleAlert aria-hidden size={16} />
            {t("ifuExport.openPoints", { count: openPoints })}
            <ArrowDown aria-hidden size={16} />
          </Button>
        )}
        <section className="rounded-lg border border-border p-4">
          <h3 className="font-semibold">{t("ifuExport.boxesTitle")}</h3>
          <div className="mt-2 grid grid-cols-[auto_1fr] gap-3">
            <Field label={t("ifuExport.yearLabel")}>
              <Select value={year} onChange={({ target }) => setYear(Number(target.value))}>
                {taxYearChoices().map((choice) => (
                  <option key={choice}>{choice}</option>
                ))}
              </Select>
            </Field>
            <Field
              label={t(isHousehold ? "ifuExport.scopeLabelMulti" : "ifuExport.scopeLabelSingle")}
            >
              <Select
                value={scope}
                onChange={({ target }) => setScope(target.value)}
                {...(isHousehold && { "aria-label": t("ifuExport.scopeAriaMulti") })}
              >
                <ScopeOptions
                  accounts={accounts}
                  titulaires={titulaires}
                  ownerPrefix={OWNER_SCOPE}
                />
              </Select>
            </Field>
          </div>
          {hasData && <BoxesTable summary={summary} />}
        </section>
        {!hasData && !isExplained && <NothingToDeclare account={account} />}
        <SettledInJanuary summary={summary} />
        <ThingsToCheck ref={toCheck} summary={summary} onOpenJournal={openJournal} />
        <DeclaredElsewhere summary={summary} />
        {hasData && <SummaryPreview summary={summary} />}
        <ChoiceCards
          legend={t("ifuExport.methodLabel")}
          value={method}
          onChange={setMethod}
          options={[
            {
              value: "cmp",
              title: `${t("ifuExport.methodCmpTitle")} ${t("ifuExport.methodDefault")}`,
              description: t("ifuExport.methodCmpDesc"),
            },
            {
              value: "fifo",
              title: t("ifuExport.methodFifoTitle"),
              description: t("ifuExport.methodFifoDesc"),
            },
          ]}
        />
        <Notice tone="warning" title={t("ifuExport.disclaimerLabel")}>
          <p className="text-sm">{t("ifuExport.disclaimerText")}</p>
          <p className="mt-2 text-sm">
            <RichText i18nKey="ifuExport.disclaimerUse" />
          </p>
          {openPoints > 0 && (
            <p className="mt-2 text-sm">
              <RichText i18nKey="ifuExport.disclaimerGaps" />
            </p>
          )}
        </Notice>
      </div>
    </DialogFrame>
  );
}

/** Asked once on a device: these figures advise nobody. */
function useAcknowledgement(onClose: () => void): void {
  const isAcknowledged = useStore(portfolioStore, (state) => state.settings.fiscalDisclaimerAck);
  // Asks as soon as the dialog is mounted, unless the settings hold the acknowledgement. onClose
  // is a dependency, so callers should pass a function that keeps its identity: a new one runs the
  // effect again and asks once more.
  useEffect(() => {
    if (isAcknowledged) return;
    // Turned off by the cleanup, so an answer that comes after the dialog has gone, or after the
    // effect has run again, neither saves the setting nor closes anything.
    let isAsking = true;
    const fields = {
      title: i18n.t("ifuExport.ackTitle"),
      message: i18n.t("ifuExport.ackMessage"),
      confirmLabel: i18n.t("ifuExport.ackConfirm"),
    };
    // Accepting saves the acknowledgement; any other answer closes the dialog, as its figures
    // aren't to be read without it.
    void openConfirm(fields).then((accepted) => {
      if (!isAsking) return;
      if (accepted) void keepSettings({ fiscalDisclaimerAck: true });
      else onClose();
    });
    return () => {
      isAsking = false;
    };
  }, [isAcknowledged, onClose]);
}

/**
 * Tells why the boxes are empty, in the terms of the chosen account. A "cto", or a scope of
 * several accounts, simply has no data.
 */
function NothingToDeclare({ account }: { account: Account | undefined }) {
  const { t } = useTranslation();
  if (!account || account.type === "cto") return <Notice>{t("ifuExport.noData")}</Notice>;
  const isPea = account.type === "pea" || account.type === "pea-pme";
  const isWrapped = isTaxWrappedAccountType(account.type);
  // The PEA types come first, with a text of their own. Other wrapped accounts share the exemption
  // text, and what is left gets "otherScope".
  const text = isPea ? "exemptScopePea" : isWrapped ? "exemptScope" : "otherScope";
  return (
    <Notice withoutIcon={isWrapped}>
      <RichText i18nKey={`ifuExport.${text}`} values={{ label: account.label }} />
    </Notice>
  );
}
