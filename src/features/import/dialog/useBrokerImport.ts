import { useEffect, useMemo, useRef, useState } from "react";
import { useStore } from "zustand";
import { messageOf } from "../../../core/format/messageOf";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import {
  type PeaEligibilitySummary,
  summarizePeaEligibility,
} from "../../../core/reference/peaEligibility";
import { i18n } from "../../../i18n/i18n";
import { afterPaint } from "../../../ui/afterPaint";
import { useLatestRun } from "../../../ui/useLatestRun";
import { readImportFile } from "../files/readImportFile";
import type { BrokerImporter, ColumnMapping, ImportedFile, ParseResult } from "../records";
import { detectImporter, runImport } from "../registry";
import { type Committed, commitImportForAccount, quoteImported } from "./commitImport";
import {
  type Distribution,
  filterFileBySourceAccount,
  initialDistribution,
  isDistributionComplete,
  listSourceAccounts,
  NOT_IMPORTED,
  refuseRowsWithoutAccount,
  type SourceAccount,
  validateDistributionRow,
} from "./distribution";
import { recallColumnMapping, rememberColumnMapping, withRole } from "./mappingMemory";
import { applySpinoffDesignation, type Designations, type SpinoffChoice } from "./spinoffs";
import { enrichSplitRatios, needsSplitRatio, type SplitEnrichmentResult } from "./splitRatios";
import { suggestTargetAccount, targetAccountStatus } from "./targetAccount";

const TEXTS = "txDialogs.importBroker";
const PREVIEW_ACCOUNT = "__placeholder__";

/** A file that was read and understood, and what it would bring. */
export interface OpenedFile {
  name: string;
  file: ImportedFile;
  importer: BrokerImporter;
  result: ParseResult;
  /** Of the generic importer alone. */
  mapping: ColumnMapping;
  isMappingRecalled: boolean;
  /** Two or more when the file covers several accounts of the broker. */
  sources: SourceAccount[];
}

type ImportStep = "file" | "parsing" | "preview" | "importing" | "done";
export type SplitSearch = "running" | Omit<SplitEnrichmentResult, "transactions"> | undefined;

export function importableCount({ kind, positions = [], transactions }: ParseResult): number {
  return kind === "positions_snapshot" ? positions.length : transactions.length;
}

/** Lets the page show what is about to happen before a long reading holds it. */
const whenPainted = () => new Promise<void>((resolve) => afterPaint(resolve));

async function openFile(chosen: File): Promise<OpenedFile> {
  const file = await readImportFile(chosen);
  const [sheet] = file.sheets;
  if (!sheet || sheet.rows.length === 0) throw new Refusal("emptyFile");
  const importer = detectImporter(file);
  if (!importer) throw new Refusal("unrecognizedFormat");
  await whenPainted();

  const isGeneric = importer.id === "generic";
  const recalled = isGeneric ? recallColumnMapping(sheet.columns) : undefined;
  const result = importer.parse(file, PREVIEW_ACCOUNT, recalled && { columnMapping: recalled });
  const sources = listSourceAccounts(file);
  return {
    ...{ name: chosen.name, file, importer, sources },
    result: sources.length > 1 ? refuseRowsWithoutAccount(file, result) : result,
    mapping: recalled ?? (isGeneric ? result.meta?.columnMapping : undefined) ?? {},
    isMappingRecalled: recalled !== undefined,
  };
}

/** Told in its own words; any other failure comes from the reading of the file. */
class Refusal extends Error {
  constructor(name: "emptyFile" | "unrecognizedFormat") {
    super(i18n.t(`${TEXTS}.error.${name}`));
  }
}

function readingFailure(failure: unknown): string {
  if (failure instanceof Refusal) return failure.message;
  const message = messageOf(failure);
  return message
    ? i18n.t(`${TEXTS}.error.readFailed`, { message })
    : i18n.t(`${TEXTS}.error.readUnknown`);
}

export interface BrokerImportOptions {
  defaultAccountId?: string | undefined;
  receivedFile?: File | undefined;
  onImported?: ((committed: Committed) => void) | undefined;
}

export function useBrokerImport({
  defaultAccountId,
  receivedFile,
  onImported,
}: BrokerImportOptions) {
  const accounts = useStore(portfolioStore, (state) => state.accounts);
  const [step, setStep] = useState<ImportStep>("file");
  const [fileName, setFileName] = useState("");
  const [error, setError] = useState<string | null>(null);
  const [opened, setOpened] = useState<OpenedFile | null>(null);
  const [splitSearch, setSplitSearch] = useState<SplitSearch>();
  const [targetId, setTargetId] = useState("");
  const [distribution, setDistribution] = useState<Distribution>(new Map());
  const [designations, setDesignations] = useState<Designations>(new Map());
  const [committed, setCommitted] = useState<Committed | null>(null);
  const startRun = useLatestRun();

  const isDistributed = (opened?.sources.length ?? 0) > 1;
  const eligibility = useMemo(
    () => summarizePeaEligibility(opened?.result.transactions ?? []),
    [opened?.result],
  );
  const file = opened?.file;
  const sources = opened?.sources;
  const eligibilityBySource = useMemo(() => {
    if (!file || !sources || sources.length < 2) return new Map<string, PeaEligibilitySummary>();
    return new Map(
      sources.map(({ id }) => {
        const { transactions } = runImport(filterFileBySourceAccount(file, id), PREVIEW_ACCOUNT);
        return [id, summarizePeaEligibility(transactions)];
      }),
    );
  }, [file, sources]);

  const changeResult = (change: (result: ParseResult) => ParseResult) =>
    setOpened((current) => current && { ...current, result: change(current.result) });

  async function searchSplits({ result }: OpenedFile, isLatest: () => boolean): Promise<void> {
    if (!result.transactions.some(needsSplitRatio)) return;
    setSplitSearch("running");
    const { transactions, ...counts } = await enrichSplitRatios(result.transactions);
    if (!isLatest()) return; // another file is open by now
    const ratios = new Map(transactions.map((entry) => [entry.id, entry]));
    changeResult((current) => ({
      ...current,
      transactions: current.transactions.map((entry) =>
        needsSplitRatio(entry) ? (ratios.get(entry.id) ?? entry) : entry,
      ),
    }));
    setSplitSearch(counts);
  }

  async function parseSelectedFile(chosen: File): Promise<void> {
    const isLatest = startRun();
    setStep("parsing");
    setFileName(chosen.name);
    setError(null);
    setSplitSearch(undefined);
    setDesignations(new Map());
    try {
      const read = await openFile(chosen);
      if (!isLatest()) return;
      setOpened(read);
      setDistribution(initialDistribution(read.sources, accounts));
      const found = summarizePeaEligibility(read.result.transactions);
      setTargetId(suggestTargetAccount(accounts, found, defaultAccountId) ?? "");
      setStep("preview");
      void searchSplits(read, isLatest);
    } catch (failure) {
      if (!isLatest()) return;
      setError(readingFailure(failure));
      setStep("file");
    }
  }

  const takenFile = useRef<File>(undefined);
  useEffect(() => {
    if (!receivedFile || takenFile.current === receivedFile) return;
    takenFile.current = receivedFile;
    void parseSelectedFile(receivedFile);
  });

  function changeMapping(role: string, column: string): void {
    if (!opened) return;
    const mapping = withRole(opened.mapping, role, column);
    const result = runImport(opened.file, PREVIEW_ACCOUNT, { columnMapping: mapping });
    setOpened({ ...opened, mapping, result, isMappingRecalled: false });
  }

  function designate(transactionId: string, choice: SpinoffChoice | null): void {
    setDesignations((current) => {
      const next = new Map(current);
      if (choice) next.set(transactionId, choice);
      else next.delete(transactionId);
      return next;
    });
    if (!choice) return;
    changeResult((result) => ({
      ...result,
      transactions: applySpinoffDesignation(result.transactions, transactionId, choice),
    }));
  }

  const accountOf = (id: string | undefined) => accounts.find((account) => account.id === id);
  const refusalOf = (source: SourceAccount) =>
    validateDistributionRow(
      source,
      accountOf(distribution.get(source.id)),
      eligibilityBySource.get(source.id),
    );
  const isDistributionValid =
    isDistributionComplete(distribution) && !opened?.sources.some((source) => refusalOf(source));
  const targetStatus = targetAccountStatus(accountOf(targetId), eligibility);
  const hasTarget = isDistributed ? isDistributionValid : targetId && targetStatus !== "blocked";
  const canImport = Boolean(opened && importableCount(opened.result) > 0 && hasTarget);

  async function commitImport(): Promise<void> {
    if (!opened || !canImport) return;
    const isGeneric = opened.importer.id === "generic";
    const choices = {
      ...{ designations, isDistributed },
      columnMapping: isGeneric ? opened.mapping : undefined,
      scissions: opened.result.meta?.scissionsAReaffecter ?? [],
    };
    const parts = isDistributed
      ? [...distribution]
          .filter(([, accountId]) => accountId !== NOT_IMPORTED)
          .map(
            ([id, accountId]) => [filterFileBySourceAccount(opened.file, id), accountId] as const,
          )
      : [[opened.file, targetId] as const];
    setStep("importing");
    setError(null);
    const total: Committed = { count: 0, preservedCount: 0, kind: opened.result.kind };
    try {
      await whenPainted();
      for (const [part, accountId] of parts) {
        const { count, preservedCount, kind } = await commitImportForAccount(
          part,
          accountId,
          choices,
        );
        total.count += count;
        total.preservedCount += preservedCount;
        total.kind = kind;
      }
    } catch (failure) {
      setError(messageOf(failure) || i18n.t(`${TEXTS}.error.importFailed`));
      setStep("preview");
      return;
    }
    if (isGeneric) rememberColumnMapping(opened.file.sheets[0]?.columns ?? [], opened.mapping);
    setCommitted(total);
    setStep("done");
    onImported?.(total);
    void quoteImported();
  }

  return {
    ...{ step, fileName, error, opened, splitSearch, accounts, committed },
    ...{ isDistributed, distribution, isDistributionValid, refusalOf },
    ...{ eligibility, targetId, targetStatus, setTargetId, canImport, designations },
    ...{ parseSelectedFile, changeMapping, designate, commitImport },
    setDestination: (sourceId: string, accountId: string) =>
      setDistribution((current) => new Map(current).set(sourceId, accountId)),
    chooseAnother: () => {
      setError(null);
      setStep("file");
    },
  };
}

export type BrokerImport = ReturnType<typeof useBrokerImport>;
