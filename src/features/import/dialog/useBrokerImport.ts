import { useCallback, useEffect, useMemo, useRef, useState } from "react";
import { useStore } from "zustand";
import { messageOf } from "../../../core/format/messageOf";
import { summarizePeaEligibility } from "../../../core/journal/peaSummary";
import type { TypedChoice } from "../../../core/journal/typedDecision";
import type { KeptChoice } from "../../../core/portfolio/enteringInJournal";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { i18n } from "../../../i18n/i18n";
import { useLatestRun } from "../../../ui/useLatestRun";
import { genericImporter } from "../generic/genericImporter";
import { type FileOverview, type ImportTasks, PREVIEW_ACCOUNT } from "../reader/importTasks";
import type { SourceAccount } from "../reader/sourceAccounts";
import { type ImportReader, startImportReader } from "../reader/startImportReader";
import type { BrokerImporter, ColumnMapping, ParseResult } from "../records";
import { brokerImporters } from "../registry";
import { type Committed, commitImportForAccount, quoteImported } from "./commitImport";
import {
  type Distribution,
  initialDistribution,
  isDistributionComplete,
  NOT_IMPORTED,
  validateDistributionRow,
} from "./distribution";
import { recallColumnMapping, rememberColumnMapping, withRole } from "./mappingMemory";
import { withRatesOfDay } from "./ratesOfDay";
import { applySpinoffDesignation, type Designations, type SpinoffChoice } from "./spinoffs";
import { enrichSplitRatios, needsSplitRatio, type SplitEnrichmentResult } from "./splitRatios";
import { suggestTargetAccount, targetAccountStatus } from "./targetAccount";
import { useSymbolProposals } from "./useSymbolProposals";
import { type ImportPart, useTypedOverlap } from "./useTypedOverlap";

const TEXTS = "txDialogs.importBroker";

/** A file that was read and understood, and what it would bring. */
export interface OpenedFile {
  name: string;
  overview: FileOverview;
  importer: BrokerImporter;
  result: ParseResult;
  /** Of the generic importer alone. */
  mapping: ColumnMapping;
  isMappingRecalled: boolean;
}

type ImportStep = "file" | "parsing" | "preview" | "importing" | "done";
export type EnrichmentState = "running" | Omit<SplitEnrichmentResult, "transactions"> | undefined;

export function importableCount({ kind, positions = [], transactions }: ParseResult): number {
  return kind === "positions_snapshot" ? positions.length : transactions.length;
}

type Tasks = Pick<ImportTasks, "open" | "parse">;

async function openFile(reader: Tasks, chosen: File): Promise<OpenedFile> {
  const overview = await reader.open(chosen);
  if (overview.rowCount === 0) throw new Refusal("emptyFile");
  // The user can name the columns of any table, all the more of one that nobody understands.
  const isTable = overview.columns.length > 1;
  const importer =
    brokerImporters.find(({ id }) => id === overview.importerId) ??
    (isTable ? genericImporter : undefined);
  if (!importer) throw new Refusal("unrecognizedFormat");

  const isGeneric = importer.id === "generic";
  const isGuessed = overview.importerId !== undefined;
  const recalled = isGeneric ? recallColumnMapping(overview.columns) : undefined;
  const result = await withRatesOfDay(
    await reader.parse(PREVIEW_ACCOUNT, {
      columnMapping: recalled ?? (isGuessed ? undefined : {}),
    }),
  );
  return {
    name: chosen.name,
    overview,
    importer,
    result,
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

const NO_PARTS: readonly ImportPart[] = [];

export interface BrokerImportOptions {
  defaultAccountId?: string | undefined;
  receivedFile?: File | undefined;
  onImported?: ((committed: Committed) => void) | undefined;
}

/** What an import brought, and into which accounts. */
interface Finished extends Committed {
  accountIds: string[];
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
  const [splitSearch, setSplitSearch] = useState<EnrichmentState>();
  const [targetId, setTargetId] = useState("");
  const [distribution, setDistribution] = useState<Distribution>(new Map());
  const [designations, setDesignations] = useState<Designations>(new Map());
  const [typedChoice, setTypedChoice] = useState<TypedChoice>("typed");
  const [keptChoice, setKeptChoice] = useState<KeptChoice>("included");
  const [committed, setCommitted] = useState<Finished | null>(null);
  const startRun = useLatestRun();
  const reader = useReader();

  const parse: ImportTasks["parse"] = async (...args) =>
    withRatesOfDay(await reader.current().parse(...args));

  const sources = opened?.overview.sources ?? [];
  const isDistributed = sources.length > 0;
  const eligibility = useMemo(
    () => summarizePeaEligibility(opened?.result.transactions ?? []),
    [opened?.result],
  );

  const symbols = useSymbolProposals(opened?.result);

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
    setTypedChoice("typed");
    setKeptChoice("included");
    try {
      const read = await openFile(reader.start(), chosen);
      if (!isLatest()) return;
      setOpened(read);
      setDistribution(initialDistribution(read.overview.sources, accounts));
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

  /** The preview follows once the file was parsed anew. */
  async function changeMapping(role: string, column: string): Promise<void> {
    if (!opened) return;
    const isLatest = startRun();
    const mapping = withRole(opened.mapping, role, column);
    setOpened({ ...opened, mapping, isMappingRecalled: false });
    setError(null);
    try {
      const result = await parse(PREVIEW_ACCOUNT, { columnMapping: mapping });
      if (isLatest()) changeResult(() => result);
    } catch (failure) {
      if (isLatest()) setError(readingFailure(failure));
    }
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
      opened?.overview.peaEligibilityBySource.get(source.id),
    );
  const isDistributionValid =
    isDistributionComplete(distribution) && !sources.some((source) => refusalOf(source));
  const targetStatus = targetAccountStatus(accountOf(targetId), eligibility);
  const hasTarget = isDistributed ? isDistributionValid : targetId && targetStatus !== "blocked";
  const columnMapping = opened?.importer.id === "generic" ? opened.mapping : undefined;
  const overview = opened?.overview;
  const parts = useMemo((): readonly ImportPart[] => {
    if (!overview) return NO_PARTS;
    const destinations: [sourceId: string | undefined, accountId: string][] =
      overview.sources.length > 0 ? [...distribution] : [[undefined, targetId]];
    return destinations
      .filter(([, accountId]) => accountId && accountId !== NOT_IMPORTED)
      .map(([sourceId, accountId]) => ({ accountId, request: { columnMapping, sourceId } }));
  }, [overview, distribution, targetId, columnMapping]);
  const typedOverlap = useTypedOverlap(step === "preview" ? parts : NO_PARTS, (part) =>
    parse(part.accountId, part.request),
  );
  const isReady = hasTarget && typedOverlap !== undefined;
  const canImport = Boolean(opened && importableCount(opened.result) > 0 && isReady);

  async function commitImport(): Promise<void> {
    if (!opened || !canImport) return;
    const scissions = opened.result.meta?.scissionsAReaffecter ?? [];
    const choices = { designations, scissions, typed: typedChoice, kept: keptChoice };
    const isLatest = startRun();
    setStep("importing");
    setError(null);
    const { kind } = opened.result;
    const total: Committed = { count: 0, preservedCount: 0, kind, knownByIsin: [] };
    const importAll = async () => {
      for (const { accountId, request } of parts) {
        const result = await parse(accountId, request);
        const part = await commitImportForAccount(result, accountId, choices);
        total.count += part.count;
        total.preservedCount += part.preservedCount;
        total.kind = part.kind;
        total.knownByIsin.push(...part.knownByIsin);
      }
    };
    try {
      await reader.keepFor(importAll());
    } catch (failure) {
      if (!isLatest()) return;
      setError(messageOf(failure) || i18n.t(`${TEXTS}.error.importFailed`));
      setStep("preview");
      return;
    }
    if (columnMapping) rememberColumnMapping(opened.overview.columns, opened.mapping);
    void quoteImported(total, symbols.proposals);
    if (!isLatest()) return; // a received file has taken the dialog's place
    setCommitted({ ...total, accountIds: parts.map(({ accountId }) => accountId) });
    setStep("done");
    onImported?.(total);
  }

  return {
    step,
    fileName,
    error,
    opened,
    splitSearch,
    symbols,
    accounts,
    committed,
    isDistributed,
    distribution,
    isDistributionValid,
    refusalOf,
    eligibility,
    targetId,
    targetStatus,
    setTargetId,
    canImport,
    designations,
    typedOverlap,
    typedChoice,
    setTypedChoice,
    keptChoice,
    setKeptChoice,
    parseSelectedFile,
    changeMapping,
    designate,
    commitImport,
    setDestination: (sourceId: string, accountId: string) =>
      setDistribution((current) => new Map(current).set(sourceId, accountId)),
    chooseAnother: () => {
      setError(null);
      setStep("file");
    },
  };
}

export type BrokerImport = ReturnType<typeof useBrokerImport>;

/** One reader at a time: a file chosen during a long reading ends it. */
function useReader() {
  const running = useRef<ImportReader>(null);
  const lastImport = useRef<Promise<unknown>>(Promise.resolve());
  /** An import that has begun is carried through, whatever takes the dialog's place. */
  const close = useCallback(() => {
    const ended = running.current;
    running.current = null;
    void lastImport.current.finally(() => ended?.close());
  }, []);
  useEffect(() => close, [close]);
  const start = () => {
    close();
    const started = startImportReader();
    running.current = started;
    return started;
  };
  return {
    start,
    current: () => running.current ?? start(),
    keepFor: <Result>(job: Promise<Result>) => {
      lastImport.current = job.catch(() => {});
      return job;
    },
  };
}
