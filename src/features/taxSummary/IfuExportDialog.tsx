import { FileSpreadsheet, ReceiptText } from "lucide-react";
import { useEffect, useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import { useNavigate } from "react-router";
import { useStore } from "zustand";
import { type Account, ALL_TITULAIRES } from "../../core/accounts/records";
import { titulaireDisplayName } from "../../core/accounts/rules";
import { formatDate } from "../../core/format/dates";
import type { GainMethod } from "../../core/journal/realizedGains";
import { useJournal } from "../../core/portfolio/journal";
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
import { DisabledReason } from "../../ui/DisabledReason";
import { Field } from "../../ui/Field";
import { Notice } from "../../ui/Notice";
import { RichText } from "../../ui/RichText";
import { Select } from "../../ui/Select";
import { useAsked } from "../journal/questions/useAsked";
import { ScopeOptions } from "./ScopeOptions";
import { BoxesCard, SummaryPreview } from "./SummaryPreview";
import { ExportOutcome, useTaxExports } from "./TaxExports";
import { ThingsToCheck } from "./ThingsToCheck";
import { namesOfDividends, type TaxSummaryOptions, taxSummary } from "./taxSummary";

/** The last complete year: the one to declare. */
const defaultTaxYear = (now = new Date()) => now.getFullYear() - 1;

const taxYearChoices = (now = new Date()) =>
  Array.from({ length: 6 }, (_, back) => now.getFullYear() - back);

const OWNER_SCOPE = "owner:";

interface IfuExportDialogProps {
  open: boolean;
  onClose: () => void;
  defaultAccountId?: string | undefined;
}

/** Keeps its choices from one opening to the next. */
export function IfuExportDialog({ open, onClose, defaultAccountId }: IfuExportDialogProps) {
  const [year, setYear] = useState(defaultTaxYear);
  const [scope, setScope] = useState(() => defaultAccountId ?? scopeOfActiveHolder());
  const [method, setMethod] = useState<GainMethod>("cmp");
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
  useAcknowledgement(onClose);

  const entries = useMemo(() => [...journal.values()], [journal]);
  const options = useMemo<TaxSummaryOptions>(() => {
    const chosen = { year, method, titulaires, securities, marketSymbols, asked };
    if (scope === "all") return chosen;
    if (!scope.startsWith(OWNER_SCOPE)) return { ...chosen, accountId: scope };
    const ownerId = scope.slice(OWNER_SCOPE.length);
    const owner = titulaires.find(({ id }) => id === ownerId);
    const ownerLabel = owner && titulaireDisplayName(owner);
    return { ...chosen, ownerId, ownerLabel };
  }, [year, method, titulaires, securities, marketSymbols, asked, scope]);
  const summary = useMemo(
    () => taxSummary(entries, accounts, options),
    [entries, accounts, options],
  );
  const exports = useTaxExports(entries, accounts, options);

  const hasData = summary.sales.length > 0 || summary.dividends.length > 0;
  const { cryptoLeftOut, interestLeftOut } = summary;
  const mixedTax = namesOfDividends(summary, summary.dividendsOfMixedTax);
  const hasTaxedWithdrawal = summary.taxedWithdrawals.length > 0;
  const hasOpenQuestion = summary.questions.some(({ isDismissed }) => !isDismissed);
  const account = accounts.find(({ id }) => id === scope);
  const isExplained =
    (account && hasTaxedWithdrawal) ||
    cryptoLeftOut.length + interestLeftOut.length + summary.partlyKnown.length > 0 ||
    hasOpenQuestion;
  const isHousehold = titulaires.length >= 2;
  const openJournal = ({ accountId, ticker }: { accountId: string; ticker: string }) => {
    onClose();
    navigate(`/transactions?${new URLSearchParams({ accountId, ticker })}`);
  };

  return (
    <DialogFrame
      open
      onClose={onClose}
      size="lg"
      title={t("ifuExport.title")}
      description={t("ifuExport.subtitle")}
      data-testid="ifu-export"
      footer={
        <>
          <ExportOutcome {...exports} />
          {!hasData && (
            <DisabledReason id="ifu-no-data">{t("ifuExport.pdfTitleNoData")}</DisabledReason>
          )}
          <Button
            type="button"
            disabled={!hasData}
            aria-describedby={hasData ? undefined : "ifu-no-data"}
            loading={exports.busy === "csv"}
            title={t(hasData ? "ifuExport.csvTitle" : "ifuExport.csvTitleNoData")}
            onClick={() => void exports.exportIfuCsv()}
          >
            <FileSpreadsheet aria-hidden size={16} />
            {t("ifuExport.csvBtn")}
          </Button>
          <Button
            type="button"
            variant="primary"
            disabled={!hasData}
            aria-describedby={hasData ? undefined : "ifu-no-data"}
            loading={exports.busy === "pdf"}
            title={t(hasData ? "ifuExport.pdfTitle" : "ifuExport.pdfTitleNoData")}
            onClick={() => void exports.exportIfuPdf()}
          >
            <ReceiptText aria-hidden size={16} />
            {t(exports.busy === "pdf" ? "ifuExport.generating" : "ifuExport.pdfBtn")}
          </Button>
        </>
      }
    >
      <div className="space-y-4">
        <Notice tone="warning" title={t("ifuExport.disclaimerLabel")}>
          <p className="text-sm">{t("ifuExport.disclaimerText")}</p>
          <p className="mt-2 text-sm">
            <RichText i18nKey="ifuExport.disclaimerGaps" />
          </p>
        </Notice>
        <ThingsToCheck summary={summary} onOpenJournal={openJournal} />

        <div className="grid gap-4 sm:grid-cols-[1fr_2fr]">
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
              <ScopeOptions accounts={accounts} titulaires={titulaires} ownerPrefix={OWNER_SCOPE} />
            </Select>
          </Field>
        </div>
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

        {hasTaxedWithdrawal && (
          <Notice
            tone="warning"
            title={t("ifuExport.withdrawalTitle", {
              year,
              accounts: summary.taxedWithdrawals.map(({ label }) => label).join(", "),
            })}
          >
            <p className="text-sm">{t("ifuExport.withdrawalBody")}</p>
          </Notice>
        )}
        {mixedTax.length > 0 && (
          <Notice
            tone="warning"
            title={t("ifuExport.mixedTaxTitle", { names: mixedTax.join(", ") })}
          >
            <p className="text-sm">{t("ifuExport.mixedTaxBody")}</p>
          </Notice>
        )}
        {summary.partlyKnown.length > 0 && (
          <Notice tone="warning" title={t("ifuExport.partlyKnownTitle", { year })}>
            <ul className="text-sm">
              {summary.partlyKnown.map(({ account: { id, label }, since }) => (
                <li key={id}>
                  {t("ifuExport.partlyKnownLine", { label, date: formatDate(since) })}
                </li>
              ))}
            </ul>
            <p className="mt-2 text-sm">{t("ifuExport.partlyKnownBody", { year })}</p>
          </Notice>
        )}
        {cryptoLeftOut.length > 0 && (
          <Notice
            tone="warning"
            title={t("ifuExport.cryptoTitle", { year, names: cryptoLeftOut.join(", ") })}
          >
            <p className="text-sm">{t("ifuExport.cryptoBody")}</p>
          </Notice>
        )}
        {interestLeftOut.length > 0 && (
          <Notice
            tone="warning"
            title={t("ifuExport.interestTitle", { year, names: interestLeftOut.join(", ") })}
          >
            <p className="text-sm">{t("ifuExport.interestBody")}</p>
          </Notice>
        )}
        {hasData ? (
          <>
            <BoxesCard summary={summary} />
            <SummaryPreview summary={summary} />
          </>
        ) : (
          !isExplained && <NothingToDeclare account={account} />
        )}
      </div>
    </DialogFrame>
  );
}

/** Asked once on a device: these figures advise nobody. */
function useAcknowledgement(onClose: () => void): void {
  const isAcknowledged = useStore(portfolioStore, (state) => state.settings.fiscalDisclaimerAck);
  useEffect(() => {
    if (isAcknowledged) return;
    let isAsking = true;
    const fields = {
      title: i18n.t("ifuExport.ackTitle"),
      message: i18n.t("ifuExport.ackMessage"),
      confirmLabel: i18n.t("ifuExport.ackConfirm"),
    };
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

function NothingToDeclare({ account }: { account: Account | undefined }) {
  const { t } = useTranslation();
  if (!account || account.type === "cto") return <Notice>{t("ifuExport.noData")}</Notice>;
  const isPea = account.type === "pea" || account.type === "pea-pme";
  const isWrapped = isTaxWrappedAccountType(account.type);
  const text = isPea ? "exemptScopePea" : isWrapped ? "exemptScope" : "otherScope";
  return (
    <Notice withoutIcon={isWrapped}>
      <RichText i18nKey={`ifuExport.${text}`} values={{ label: account.label }} />
    </Notice>
  );
}
