/*
 * Holds the state of the import dialog and derives from it what each account would get. A chosen
 * or received file is read, shown at the preview step, then looked up on the market. Only with
 * that answer are there imports, and from them follow the forecasts, the missing splits and
 * whether the import may start. Confirming hands those same imports to the commit. Reading,
 * reading again and importing share one `startRun`: the one begun last makes the others drop what
 * they still had to show.
 */
import { useEffect, useMemo, useRef, useState } from "react";
import { useStore } from "zustand";
import { findAccount } from "../../../core/accounts/rules";
import { messageOf } from "../../../core/format/messageOf";
import { summarizePeaEligibility } from "../../../core/journal/peaSummary";
import { transactionStore } from "../../../core/journal/transactionStore";
import { withoutUntoldSplits } from "../../../core/portfolio/holdings/untoldHoldings";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { i18n } from "../../../i18n/i18n";
import { useLatestRun } from "../../../ui/useLatestRun";
import { isReadable } from "../lists/forecastList";
import type { SourceAccount } from "../reader/sourceAccounts";
import type { ParseResult } from "../records";
import { type ImportChoices, importForAccount } from "./accountImport";
import { type Committed, commitImport, quoteImported } from "./commitImport";
import {
  amongAccounts,
  type Distribution,
  isDistributionComplete,
  isEnvelopeMismatch,
  validateDistributionRow,
} from "./distribution";
import { joinParts, readParts } from "./fileParts";
import type { Finished } from "./finished";
import {
  isMappingSufficient,
  rememberColumnMapping,
  rememberMeanings,
  withRole,
} from "./mappingMemory";
import { type OpenedFile, openFile, readingFailure } from "./openFile";
import { agreedSymbols } from "./proposedSymbols";
import { type MarketAnswer, searchMarket } from "./searchMarket";
import { type Designations, type SpinoffChoice, withDesignations } from "./spinoffs";
import { targetAccountStatus } from "./targetAccount";
import { useFileOfAccounts } from "./useFileOfAccounts";
import { type ChoicesOfAccounts, choicesFor, useForecasts } from "./useForecasts";
import { useImportReader } from "./useImportReader";
import { useSplitsToAdd } from "./useSplitsToAdd";

type ImportStep = "file" | "parsing" | "preview" | "importing" | "done";

/**
 * A snapshot is counted by its positions alone: without a list of them it counts 0, whatever its
 * transactions hold.
 */
export function importableCount({ kind, positions = [], transactions }: ParseResult): number {
  return kind === "positions_snapshot" ? positions.length : transactions.length;
}

/** With rows that have all they need, but for what a word means or whether an order was executed. */
export function understoodCount(result: ParseResult): number {
  const { unknownWords = [], ordersLeftOut = 0 } = result.meta ?? {};
  // With no transactions, two unknown words and one order left out, this gives 3. The table then
  // isn't taken for a foreign one, though nothing can be imported from it yet.
  return importableCount(result) + unknownWords.length + ordersLeftOut;
}

export interface BrokerImportOptions {
  defaultAccountId?: string | undefined;
  receivedFile?: File | undefined;
  onImported?: ((finished: Finished) => void) | undefined;
}

export function useBrokerImport({
  defaultAccountId,
  receivedFile,
  onImported,
}: BrokerImportOptions) {
  const accounts = useStore(portfolioStore, (state) => state.accounts);
  const journal = useStore(transactionStore);
  const [step, setStep] = useState<ImportStep>("file");
  const [fileName, setFileName] = useState("");
  const [error, setError] = useState<string | null>(null);
  const [opened, setOpened] = useState<OpenedFile | null>(null);
  /** Nothing while it is asked. */
  const [market, setMarket] = useState<MarketAnswer | null>(null);
  /** Nothing as long as the user takes what is proposed. */
  const [chosenTargetId, setTargetId] = useState<string>();
  // Holds the user's own picks by source id. They are laid over the proposal, so a source he
  // hasn't touched still follows it.
  const [chosenDistribution, setDistribution] = useState<Distribution>(new Map());
  const [designations, setDesignations] = useState<Designations>(new Map());
  const [choices, setChoices] = useState<ChoicesOfAccounts>(new Map());
  const [finished, setFinished] = useState<Finished | null>(null);
  const startRun = useLatestRun();
  const reader = useImportReader();

  // The preview opens before the market has answered, and `imports` stays undefined until then. A
  // failed search rejects into the caller's catch: a first reading goes back to the file step, a
  // repeated one stays where it is.
  async function show(read: OpenedFile, isLatest: () => boolean): Promise<void> {
    setOpened(read);
    setStep("preview");
    const answer = await searchMarket(read.parts, read.madeOn);
    if (isLatest()) setMarket(answer); // else another file is open by now
  }

  async function parseSelectedFile(chosen: File): Promise<void> {
    // Taken before the first await, so that a file chosen meanwhile makes this reading outdated.
    // The answers given for the earlier file are cleared below, as their ids and sources belong to
    // it.
    const isLatest = startRun();
    setStep("parsing");
    setFileName(chosen.name);
    setError(null);
    setMarket(null);
    setDesignations(new Map());
    setChoices(new Map());
    setTargetId(undefined);
    setDistribution(new Map());
    try {
      const read = await openFile(reader.start(), chosen);
      if (!isLatest()) return;
      await show(read, isLatest);
    } catch (failure) {
      // Without this check, the failure of a reading that was overtaken would throw the newer file
      // back to the file step.
      if (!isLatest()) return;
      setError(readingFailure(failure));
      setStep("file");
    }
  }

  // The effect has no dependency list and so runs after every render. Remembering the File object
  // keeps it from being parsed again each time; another object is parsed even if it has the same
  // name.
  const takenFile = useRef<File>(undefined);
  useEffect(() => {
    if (!receivedFile || takenFile.current === receivedFile) return;
    takenFile.current = receivedFile;
    void parseSelectedFile(receivedFile);
  });

  /** The preview follows once the file was parsed anew. */
  async function readAgain(file: OpenedFile): Promise<void> {
    const isLatest = startRun();
    // Set before the parts are read, so that the new mapping or meaning shows at once. Until the
    // reading ends, the parts are still those of the old one.
    setOpened(file);
    setMarket(null);
    setError(null);
    const { mapping: columnMapping, meanings } = file;
    try {
      const options = { columnMapping, meanings };
      // Goes on with the running reader, where a newly chosen file starts another.
      const parts = await readParts(reader.current(), file.overview, options);
      if (isLatest()) await show({ ...file, parts }, isLatest);
    } catch (failure) {
      // The step isn't changed: the user stays where he can correct the columns or the word that
      // caused the failure.
      if (isLatest()) setError(readingFailure(failure));
    }
  }

  async function changeMapping(role: string, column: string): Promise<void> {
    if (!opened) return;
    const mapping = withRole(opened.mapping, role, column);
    await readAgain({ ...opened, mapping, isMappingRecalled: false, isMappedByHand: true });
  }

  async function explainWord(word: string, meaning: string): Promise<void> {
    if (!opened) return;
    // Takes the word out first, so an empty meaning forgets it and any other replaces the earlier
    // one.
    const { [word]: _, ...others } = opened.meanings ?? {};
    await readAgain({ ...opened, meanings: meaning ? { ...others, [word]: meaning } : others });
  }

  function designate(transactionId: string, choice: SpinoffChoice | null): void {
    setDesignations((current) => {
      // A copy, because the memos of the preview and the imports compare the map by identity and
      // would miss a change made in place.
      const next = new Map(current);
      if (choice) next.set(transactionId, choice);
      else next.delete(transactionId);
      return next;
    });
  }

  // A new market object renews `symbols`, and with it the forecasts. While the market is being
  // asked there is nothing to choose from, and null stays null.
  const chooseSymbol = (ticker: string, chosen: string | undefined) =>
    setMarket((current) => {
      const proposals = current?.proposals.map((proposal) =>
        proposal.ticker === ticker ? { ...proposal, chosen } : proposal,
      );
      return current && proposals ? { ...current, proposals } : current;
    });

  const preview = useMemo(() => {
    const result = opened && joinParts(opened);
    return (
      result && { ...result, transactions: withDesignations(result.transactions, designations) }
    );
  }, [opened, designations]);
  const eligibility = useMemo(
    () => summarizePeaEligibility(preview?.transactions ?? []),
    [preview],
  );

  // What was agreed is spread last: if both name a symbol for the same ticker, the agreed one
  // counts.
  const symbols = useMemo(() => {
    const [found, agreed] = [market?.found, agreedSymbols(market?.proposals ?? [])];
    return {
      symbols: { ...found?.symbols, ...agreed.symbols },
      kinds: { ...found?.kinds, ...agreed.kinds },
    };
  }, [market]);
  // The market's parts take the place of the file's own as soon as they are there.
  const parts = market?.parts ?? opened?.parts;
  const { known, proposed } = useFileOfAccounts(opened, parts, symbols.symbols, defaultAccountId);

  /** A table in which nobody has found securities yet. Its rows tell more once its columns are named. */
  const isForeign =
    opened?.importer.isForAnyBroker === true &&
    preview !== null &&
    understoodCount(preview) === 0 &&
    !(opened.isMappedByHand && isMappingSufficient(opened.mapping));
  const sources = opened?.overview.sources ?? [];
  const isDistributed = sources.length > 1;
  // Later pairs win: with s1 to A and s2 to B proposed, and s2 to C chosen, the result is s1 to A
  // and s2 to C.
  const distribution = useMemo(
    () => amongAccounts(new Map([...proposed.distribution, ...chosenDistribution]), accounts),
    [proposed, chosenDistribution, accounts],
  );
  const eligibilityBySource = useMemo(
    () =>
      new Map(
        opened?.parts.map(({ sourceId, result }) => [
          sourceId,
          summarizePeaEligibility(result.transactions),
        ]),
      ),
    [opened],
  );
  const refusalOf = (source: SourceAccount) =>
    validateDistributionRow(
      source,
      findAccount(accounts, distribution.get(source.id)),
      eligibilityBySource.get(source.id),
    );
  const isDistributionValid =
    isDistributionComplete(distribution) && !sources.some((source) => refusalOf(source));
  // The user's choice goes before the proposal. If no account has the chosen id, there is no
  // target; the proposal doesn't step in for it.
  const target = findAccount(accounts, chosenTargetId ?? proposed.target);
  const targetId = target?.id ?? "";
  const targetStatus = targetAccountStatus(target, eligibility);
  // Undefined for a distributed file, whose sources `refusalOf` checks one by one, and for a file
  // that names no source. The envelope isn't compared here in either case.
  const [onlySource] = isDistributed ? [] : sources;
  const isOtherEnvelope = onlySource !== undefined && isEnvelopeMismatch(onlySource, target);
  const isTargetValid = target !== undefined && targetStatus !== "blocked" && !isOtherEnvelope;
  const hasTarget = isDistributed ? isDistributionValid : isTargetValid;

  /** What each account gets; nothing while the market is asked. */
  const imports = useMemo(
    () =>
      market?.parts.flatMap((part) => {
        // A part without a source goes to the single target, any other where the distribution
        // sends its source. If that finds no account, the part is left out.
        const id = part.sourceId === undefined ? targetId : distribution.get(part.sourceId);
        const account = findAccount(accounts, id);
        return account ? [importForAccount(part, account, designations, journal)] : [];
      }),
    [market, targetId, distribution, designations, accounts, journal],
  );
  // These three build on each other: the missing splits are sought in the forecast journals, and
  // the untold holdings need the missing splits.
  const forecasts = useForecasts(imports, choices, symbols.symbols);
  const splits = useSplitsToAdd(forecasts, symbols.symbols);
  const untold = withoutUntoldSplits(
    forecasts.flatMap((forecast) => forecast.untold),
    splits.missing,
  );

  const newCount = forecasts.reduce((sum, forecast) => sum + forecast.newCount, 0);
  // Before there are imports, the whole file is counted. A file of 40 rows, 30 of them known to
  // the account, shows 40 at first and 10 once the forecast is there.
  const importCount = imports?.length ? newCount : preview ? importableCount(preview) : 0;
  // Rows that are known may be read better than before.
  const canImport = Boolean(
    hasTarget &&
      forecasts.some(({ takenCount }) => takenCount > 0) &&
      [...choices.values()].every(isReadable),
  );

  async function importFile(): Promise<void> {
    if (!opened || !preview || !imports || !canImport) return;
    const isLatest = startRun();
    setStep("importing");
    setError(null);
    let committed: Committed;
    try {
      // The account may know the same securities by other names.
      await portfolioStore.getState().keepMarketSymbols(symbols);
      const choicesOf = (accountId: string) => choicesFor(choices, accountId);
      // The chosen splits are built before `commitImport` is called, so if that fails the commit
      // doesn't begin.
      committed = await commitImport(imports, choicesOf, await splits.enteringChosen());
    } catch (failure) {
      if (!isLatest()) return;
      setError(messageOf(failure) || i18n.t("txDialogs.importBroker.error.importFailed"));
      // The opened file, the imports and the choices are untouched, so the user can try again from
      // the preview.
      setStep("preview");
      return;
    }
    // Reached only after a successful commit, so a mapping that led to a failed import isn't
    // remembered.
    if (opened.importer.isForAnyBroker) {
      rememberColumnMapping(opened.overview.columns, opened.mapping);
      rememberMeanings(opened.overview.columns, opened.meanings ?? {});
    }
    // Not awaited: the dialog is done without waiting for quotes.
    void quoteImported(committed);
    if (!isLatest()) return; // a received file has taken the dialog's place
    const accountIds = imports.map(({ accountId }) => accountId);
    // `preview`, `imports` and `untold` are those of the render in which the import was started,
    // so the outcome tells what the user had before him when he confirmed.
    const outcome = { ...committed, kind: preview.kind, accountIds, untold };
    setFinished(outcome);
    setStep("done");
    onImported?.(outcome);
  }

  return {
    step,
    fileName,
    error,
    opened,
    preview,
    isForeign,
    market,
    accounts,
    finished,
    isDistributed,
    distribution,
    isDistributionValid,
    refusalOf,
    parts: parts ?? [],
    known,
    eligibility,
    targetId,
    targetStatus,
    onlySource,
    isOtherEnvelope,
    setTargetId,
    forecasts,
    untold,
    splits,
    importCount,
    canImport,
    designations,
    choices,
    // The change is partial, and the rest comes from what the account has so far or from the first
    // choices. Changing only `figures` for an account not yet in the map leaves `typed` at
    // "typed".
    changeChoices: (accountId: string, change: Partial<ImportChoices>) =>
      setChoices((current) =>
        new Map(current).set(accountId, { ...choicesFor(current, accountId), ...change }),
      ),
    parseSelectedFile,
    changeMapping,
    explainWord,
    chooseSymbol,
    designate,
    importFile,
    setDestination: (sourceId: string, accountId: string) =>
      setDistribution((current) => new Map(current).set(sourceId, accountId)),
    // The opened file and the answers stay in state; `parseSelectedFile` clears the answers when
    // the next file is taken.
    chooseAnother: () => {
      setError(null);
      setStep("file");
    },
  };
}

export type BrokerImport = ReturnType<typeof useBrokerImport>;
