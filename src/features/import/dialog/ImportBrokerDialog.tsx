/*
 * Leads the user through an import in one dialog whose content follows the step of the run:
 * choosing a file, parsing, preview, importing, done. The state and the actions live in the hook's
 * run object, which is passed down whole to the parts that need it. The preview shows what was
 * read first and then, for a file with securities, where it goes and what it meets there. The
 * footer's actions exist only during the preview. In demo mode a locked dialog takes the place of
 * all this.
 */
import { CircleCheck, FileDown } from "lucide-react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { accountDisplayLabel } from "../../../core/accounts/rules";
import { isDemoActive } from "../../../core/portfolio/demo/demoGuards";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { Button } from "../../../ui/Button";
import { DialogFrame } from "../../../ui/DialogFrame";
import { DisabledReason } from "../../../ui/DisabledReason";
import { Notice } from "../../../ui/Notice";
import { Spinner } from "../../../ui/Spinner";
import { untoldSharesText } from "../../journal/questions/untoldSharesText";
import { DemoLockedDialog } from "../DemoLockedDialog";
import { ColumnMappingEditor } from "./ColumnMappingEditor";
import { FileStep } from "./FileStep";
import { ForecastNotices } from "./ForecastNotices";
import { summaryOf } from "./finished";
import { ImportPreview } from "./ImportPreview";
import { SpinoffDesignationPanel } from "./SpinoffDesignationPanel";
import { SymbolProposals } from "./SymbolProposals";
import { needsSplitRatio } from "./splitRatios";
import { DistributionCard, TargetAccountCard } from "./TargetCards";
import { UnknownWordsNotice } from "./UnknownWordsNotice";
import { UntoldSplitsNotice } from "./UntoldSplitsNotice";
import {
  type BrokerImport,
  type BrokerImportOptions,
  understoodCount,
  useBrokerImport,
} from "./useBrokerImport";

const TEXTS = "txDialogs.importBroker";

/**
 * Everything but onClose is an option of the import itself and goes on to the hook unchanged.
 */
interface ImportBrokerDialogProps extends BrokerImportOptions {
  onClose: () => void;
}

/** Turns a broker's file into journal entries, or into positions, of one account or of several. */
export function ImportBrokerDialog({ onClose, ...options }: ImportBrokerDialogProps) {
  const { t } = useTranslation();
  const isDemo = isDemoActive();
  // Hooks must run on every render, so this one is called before the return for the demo. It then
  // gets no options, so neither a received file nor a default account reaches it.
  const run = useBrokerImport(isDemo ? {} : options);
  const { step, opened } = run;
  // Open is constant: the dialog is closed by its parent no longer rendering it.
  const frame = {
    open: true,
    size: "lg" as const,
    onClose,
    "data-testid": "import-broker",
  };

  if (isDemo) return <DemoLockedDialog onClose={onClose} />;
  // The step alone is not enough, since the preview and its footer read the opened file.
  const isPreview = step === "preview" && opened !== null;
  return (
    <DialogFrame
      {...frame}
      title={t(`${TEXTS}.header.title`)}
      description={step === "file" ? t(`${TEXTS}.header.description`) : undefined}
      busy={step === "importing"}
      footer={isPreview ? <PreviewActions run={run} /> : undefined}
    >
      {step === "file" && (
        <FileStep error={run.error} onFile={run.parseSelectedFile} onClose={onClose} />
      )}
      {step === "parsing" && <Waiting text={t(`${TEXTS}.parsing.loading`)} detail={run.fileName} />}
      {isPreview && <Preview run={run} />}
      {step === "importing" && <Waiting text={t(`${TEXTS}.importing.loading`)} />}
      {step === "done" && <Done run={run} />}
    </DialogFrame>
  );
}

/**
 * The status role lets screen readers announce the wait when it appears. The detail, such as a
 * long file name, is cut to one line.
 */
function Waiting({ text, detail }: { text: string; detail?: string }) {
  return (
    <div role="status" className="flex flex-col items-center gap-3 py-12 text-center">
      <Spinner size="lg" />
      <p>{text}</p>
      {detail && <p className="max-w-full truncate text-sm text-muted">{detail}</p>}
    </div>
  );
}

function Preview({ run }: { run: BrokerImport }) {
  const { t } = useTranslation();
  const { opened, preview, isForeign, designations, designate } = run;
  // Narrows both values for the code below. The caller has tested the opened file but not the
  // preview.
  if (!opened || !preview) return null;
  const { importer, overview, name } = opened;
  return (
    <div className="space-y-4">
      {isForeign ? (
        <Notice tone="warning">{t("brokerImport.noSecurities")}</Notice>
      ) : (
        <ImportPreview result={preview} fileName={name} importer={importer} />
      )}
      {overview.unreadTables.length > 0 && <UnreadTablesNotice names={overview.unreadTables} />}
      <SpinoffDesignationPanel
        scissions={preview.meta?.scissionsAReaffecter ?? []}
        choix={designations}
        onChoisir={designate}
        onAnnuler={(id) => designate(id, null)}
      />
      <UnknownWordsNotice
        words={preview.meta?.unknownWords ?? []}
        meanings={opened.meanings}
        onExplain={run.explainWord}
      />
      {importer.isForAnyBroker && overview.columns.length > 0 && (
        <ColumnMappingEditor
          opened={opened}
          isForeign={isForeign}
          count={understoodCount(preview)}
          onChange={run.changeMapping}
        />
      )}
      {!isForeign && <Destination run={run} />}
      {run.error && <Notice tone="error">{run.error}</Notice>}
    </div>
  );
}

/** Where the file's content goes, and what it meets there. */
function Destination({ run }: { run: BrokerImport }) {
  const { t } = useTranslation();
  // Missing until the securities have been looked up. The target can be chosen in the meantime,
  // while the forecasts and the untold splits wait for it.
  const { market } = run;
  return (
    <>
      <SplitNotice run={run} />
      <SymbolProposals proposals={market?.proposals ?? []} onChoose={run.chooseSymbol} />
      {run.isDistributed ? <DistributionCard run={run} /> : <TargetAccountCard run={run} />}
      {market ? (
        <>
          <UntoldSplitsNotice splits={run.splits} />
          <ForecastNotices run={run} />
          {run.untold.length > 0 && <Notice tone="warning">{untoldSharesText(run.untold)}</Notice>}
        </>
      ) : (
        <Notice withoutIcon>{t(`${TEXTS}.enrichment.securities`)}</Notice>
      )}
    </>
  );
}

const NAMED_TABLES = 5;

function UnreadTablesNotice({ names }: { names: readonly string[] }) {
  const { t } = useTranslation();
  // With seven tables, the first five are named and followed by an ellipsis, while the count still
  // says seven.
  const named = names.slice(0, NAMED_TABLES).join(", ") + (names.length > NAMED_TABLES ? "…" : "");
  return (
    <Notice tone="warning">
      {t(`${TEXTS}.unreadTables`, { count: names.length, names: named })}
    </Notice>
  );
}

/**
 * Covers the whole life of the split lookup: running, nothing to look up, nothing found, all
 * found, or some found.
 */
function SplitNotice({ run: { preview, market } }: { run: BrokerImport }) {
  const { t } = useTranslation();
  if (!market) {
    // The lookup is announced only if some transaction needs a ratio, so other files show no
    // notice about splits here.
    const isOfSplits = preview?.transactions.some(needsSplitRatio);
    return isOfSplits ? <Notice withoutIcon>{t(`${TEXTS}.enrichment.running`)}</Notice> : null;
  }
  const { enrichedCount, attemptedCount, failedTickers } = market.splits;
  // Has to come before the test on enrichedCount, which is 0 here as well and would warn of splits
  // not found when none were looked for.
  if (attemptedCount === 0) return null;
  if (enrichedCount === 0) {
    return (
      <Notice tone="warning">
        {t(`${TEXTS}.enrichment.notFoundAll`, { count: attemptedCount })}
      </Notice>
    );
  }
  // With 4 looked up and 3 found, the title counts 3 and the body counts 1 missing. At most three
  // tickers are named, and a fourth turns into the ellipsis. When all are found, the body is
  // empty.
  return (
    <Notice
      tone="success"
      withoutIcon
      title={t(`${TEXTS}.enrichment.filled`, { count: enrichedCount })}
    >
      {attemptedCount > enrichedCount &&
        t(`${TEXTS}.enrichment.notFoundSome`, {
          count: attemptedCount - enrichedCount,
          tickers: failedTickers.slice(0, 3).join(", "),
          ellipsis: failedTickers.length > 3 ? "…" : "",
        })}
    </Notice>
  );
}

function PreviewActions({ run }: { run: BrokerImport }) {
  const { t } = useTranslation();
  const { preview, isDistributed, isForeign, targetStatus } = run;
  if (!preview) return null;
  // A file spread over several accounts has no single target, so the target's status does not
  // count for it.
  const isBlocked = !isDistributed && targetStatus === "blocked";
  // Completes the translation key of the import button, as in importPositions, so the two values
  // must match the keys' endings.
  const kind = preview.kind === "positions_snapshot" ? "Positions" : "Transactions";
  // The import button reads readAgain only when an import is allowed and would bring 0 new
  // records. While it is disabled it keeps its import label, even with a count of 0. A file
  // without securities has no such button, which leaves choosing another one.
  return (
    <>
      <Button variant="ghost" className="mr-auto" onClick={run.chooseAnother}>
        {t(`${TEXTS}.preview.chooseAnother`)}
      </Button>
      {isBlocked && (
        <DisabledReason id="import-blocked">{t(`${TEXTS}.preview.blockedTooltip`)}</DisabledReason>
      )}
      {!isForeign && (
        <Button
          variant="primary"
          disabled={!run.canImport}
          aria-describedby={isBlocked ? "import-blocked" : undefined}
          onClick={run.importFile}
        >
          <FileDown aria-hidden size={16} />
          {run.importCount > 0 || !run.canImport
            ? t(`${TEXTS}.preview.import${kind}`, { count: run.importCount })
            : t(`${TEXTS}.preview.readAgain`)}
        </Button>
      )}
    </>
  );
}

function Done({ run: { preview, finished } }: { run: BrokerImport }) {
  const { t } = useTranslation();
  // Subscribed to rather than read once, so the names follow the accounts as they are after the
  // import.
  const accounts = useStore(portfolioStore, (state) => state.accounts);
  if (!preview || !finished) return null;
  // Messages with row 0 are not tied to a line and are left out of the count.
  const warnings = preview.warnings.filter(({ row }) => row !== 0).length;
  // The names come in the order of the portfolio's accounts, not in that of accountIds. An id
  // without an account is passed over.
  const filled = accounts.filter(({ id }) => finished.accountIds.includes(id));
  return (
    <div role="status" className="flex flex-col items-center gap-3 py-8 text-center">
      <CircleCheck aria-hidden size={40} className="text-gain" />
      <p className="text-lg font-semibold">{t(`${TEXTS}.done.title`)}</p>
      <p>{summaryOf(finished)}</p>
      <p className="font-medium">{filled.map(accountDisplayLabel).join(" · ")}</p>
      {finished.untold.length > 0 && (
        <Notice tone="warning" className="text-left">
          {untoldSharesText(finished.untold)}
        </Notice>
      )}
      {warnings > 0 && (
        <p className="text-sm text-muted">{t(`${TEXTS}.done.warnings`, { count: warnings })}</p>
      )}
      {finished.preservedCount > 0 && (
        <p className="text-sm text-muted">
          {t(`${TEXTS}.done.preservedEdits`, { count: finished.preservedCount })}
        </p>
      )}
    </div>
  );
}
