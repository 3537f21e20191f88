/*
 * Holds the state of an import by AI: files are sorted into pictures and documents, sent as up to
 * two requests, turned into a proposal of rows that the user can edit, and then saved as lists.
 * Adding files fills the state that the analysis reads, the analysis fills the proposal that
 * saving reads, and a forecast is derived from the proposal, the choices and the journal's facts.
 * Analysis and saving both report through the one error text, so each clears it before its real
 * work starts.
 */
import { useMemo, useState } from "react";
import { useStore } from "zustand";
import { envelopeOfAccountType, findAccount } from "../../../core/accounts/rules";
import { messageOf } from "../../../core/format/messageOf";
import { useFacts } from "../../../core/portfolio/journal";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { i18n } from "../../../i18n/i18n";
import { RelayError } from "../../../platform/relayClient";
import { useLatestRun } from "../../../ui/useLatestRun";
import { useSubmitOnce } from "../../../ui/useSubmitOnce";
import {
  type AiImportAnswer,
  analyzePortfolioFromImages,
  analyzePortfolioFromText,
} from "../../ai/client";
import { missingKeyMessage, useAiConfig } from "../../ai/config";
import { translateAiError } from "../../ai/errors";
import { forecastList, type ListChoices } from "../lists/forecastList";
import { extractPortfolioText } from "./documents";
import { importLists } from "./importLists";
import {
  type BrokerFileHint,
  findBrokerFile,
  type ImageItem,
  type Progress,
  prepareFiles,
} from "./intake";
import { AI_IMPORT_MAX_IMAGES } from "./pictures";
import { type AiImportRow, listsOf, notesOf, type ProposedRows, proposeRows } from "./proposedRows";

const TEXTS = "imageImport";

interface Proposal extends ProposedRows {
  notes: string;
}

/** From pictures and documents to the positions that the user has checked. */
export function useImageImport() {
  const { apiKey } = useAiConfig();
  const accounts = useStore(portfolioStore, (state) => state.accounts);
  // Archived accounts take no part: they can't be the standard account, and a row that points to
  // one counts as gone when saving.
  const active = accounts.filter(({ archivedAt }) => !archivedAt);
  const [images, setImages] = useState<readonly ImageItem[]>([]);
  const [documents, setDocuments] = useState<readonly File[]>([]);
  // Undefined until the user picks an account; the account really used is worked out below, so a
  // stale id does no harm.
  const [chosenAccountId, setAccountId] = useState<string>();
  const [hint, setHint] = useState<BrokerFileHint | null>(null);
  const [proposal, setProposal] = useState<Proposal | null>(null);
  // Keyed by account id, and apart from the proposal, since a choice concerns an account's whole
  // list and not one row.
  const [choices, setChoices] = useState<ReadonlyMap<string, ListChoices>>(new Map());
  const [importedCount, setImportedCount] = useState<number | null>(null);
  const [error, setError] = useState("");
  const [progress, setProgress] = useState<Progress | null>(null);
  const startRun = useLatestRun();

  // The chosen account wins while it is still active, then the first of type "cto", then the first
  // active one. It is undefined when no account is active, which the analysis checks for.
  const standard =
    active.find(({ id }) => id === chosenAccountId) ??
    active.find(({ type }) => type === "cto") ??
    active[0];

  // Prepares new files and adds them to those already held. Any failure ends as a message, and the
  // progress display is cleared either way.
  async function addImportFiles(files: readonly File[]): Promise<void> {
    setError("");
    try {
      const prepared = await prepareFiles(files, images.length, setProgress);
      // A complaint doesn't stop the import: the files that could be prepared are still added
      // below.
      setError(prepared.complaint);
      // The updater form works on the newest list, as the preparation took time and pictures may
      // have been added or removed meanwhile. The cut at the maximum is therefore made here again,
      // and it is the earlier pictures that stay.
      setImages((held) => [...held, ...prepared.images].slice(0, AI_IMPORT_MAX_IMAGES));
      setDocuments((held) => [...held, ...prepared.documents]);
      const found = await findBrokerFile(prepared.documents);
      // The search covers the newly added documents, so finding nothing must not wipe a hint that
      // came from an earlier one.
      if (found) setHint(found);
    } catch (failure) {
      setError(messageOf(failure, "") || "Erreur lors du chargement des fichiers");
    } finally {
      setProgress(null);
    }
  }

  // Sends the documents as one text and the pictures as one batch, then makes a single proposal of
  // whatever succeeded. With nothing to send it returns in silence; a missing key or account is
  // told before any request is made.
  const analysis = useSubmitOnce(async () => {
    if (images.length + documents.length === 0) return;
    if (!apiKey) return setError(missingKeyMessage());
    if (!standard) return setError(i18n.t(`${TEXTS}.errNoDefaultAccount`));
    // Taken before the first wait, so that a run overtaken by a later one can be recognised when
    // its answers arrive.
    const isLatest = startRun();
    setError("");
    const defaultCompte = envelopeOfAccountType(standard.type);
    try {
      // Extraction comes first and is awaited; if it throws, the pictures aren't sent either and
      // the catch below tells why.
      const text = documents.length > 0 ? await extractPortfolioText(documents) : "";
      const requests: Promise<AiImportAnswer>[] = [];
      if (documents.length > 0) requests.push(analyzePortfolioFromText({ text, defaultCompte }));
      if (images.length > 0) {
        const pictures = images.map(({ result }) => result.dataUrl);
        requests.push(analyzePortfolioFromImages({ images: pictures, defaultCompte }));
      }
      // An answer with success false doesn't reject, so one half may fail and the other still
      // count. A request that throws rejects the whole and leads to the catch.
      const answers = await Promise.all(requests);
      if (!isLatest()) return;
      const failed = answers.find(({ success }) => !success);
      // When several answers failed, the first one's reason is used, with a general text in case
      // it has none.
      const reason = translateAiError(failed?.error) || i18n.t(`${TEXTS}.errAnalysisFailed`);
      // The list can't be empty here, because the guard at the top demands at least one file;
      // otherwise "every" would be true for no answers at all.
      if (answers.every(({ success }) => !success)) return setError(reason);
      const found = proposeRows(answers, active, standard);
      const notes = notesOf(answers);
      // Stays empty when all was read. If the text failed and the pictures gave rows, it says that
      // part of the import is missing and why.
      const missing = failed ? i18n.t(`${TEXTS}.errPartUnread`, { reason }) : "";
      if (found.rows.length > 0) {
        setProposal({ ...found, notes });
        // Choices were made for the previous proposal's lists and must not carry over to the new
        // rows.
        setChoices(new Map());
        setError(missing);
      } else {
        const nothing = i18n.t(`${TEXTS}.errNothingFound`);
        // Without rows no proposal opens, so the notes, which are otherwise shown with it, are
        // joined to the message here.
        setError([nothing, notes, missing].filter(Boolean).join(" "));
      }
    } catch (failure) {
      // The failure of an overtaken run must not overwrite what the newer one shows.
      if (!isLatest()) return;
      const reason = messageOf(failure, "") || "Erreur d'analyse";
      // Relay errors go through the translation; others, such as a document that can't be
      // extracted, keep their own message.
      setError(failure instanceof RelayError ? translateAiError(reason) : reason);
    }
  });

  /** All of them or, when the write fails, none: nothing is doubled by trying again. */
  const saving = useSubmitOnce(async () => {
    // The optional chaining also catches a missing proposal: undefined is negated to true, and
    // below this check the proposal is known to exist.
    if (!proposal?.rows.some(({ selected }) => selected)) {
      return setError(i18n.t(`${TEXTS}.errSelectAtLeastOne`));
    }
    setError("");
    // Another window may have deleted one of them.
    const isGone = ({ accountId }: AiImportRow) => !findAccount(active, accountId);
    if (proposal.rows.some((row) => row.selected && isGone(row))) {
      return setError(i18n.t("accountErrors.accountNotFound"));
    }
    // Read at the moment of saving rather than subscribed to, since nothing that is rendered here
    // depends on it.
    const { customSectors } = portfolioStore.getState();
    const lists = listsOf(proposal.rows, { accounts: active, customSectors });
    try {
      // The count is set after the write has succeeded, so a null count means that nothing has
      // been imported yet.
      setImportedCount(await importLists(lists, choices));
    } catch (failure) {
      setError(messageOf(failure, "") || "Erreur d'import");
    }
  });

  const facts = useFacts();
  /** What the pictures make of each account, as the preview of a file says it. */
  const forecasts = useMemo(() => {
    // Taken from the same facts that the forecast is computed with, so accounts and journal belong
    // to one state.
    const accountsLeft = facts.accounts.filter(({ archivedAt }) => !archivedAt);
    const lists = listsOf(proposal?.rows ?? [], { accounts: accountsLeft, customSectors: [] });
    return lists.map((list) => {
      const { accountId } = list;
      // An account without choices gets an empty object, the same as having chosen nothing.
      return { accountId, list: forecastList(list, choices.get(accountId) ?? {}, facts) };
    });
  }, [proposal, choices, facts]);

  return {
    images,
    documents,
    progress,
    hint,
    proposal,
    choices,
    forecasts,
    importedCount,
    error,
    active,
    standard,
    hasKey: apiKey !== "",
    addImportFiles,
    setAccountId,
    runAiAnalysis: analysis.submit,
    isAnalysing: analysis.busy,
    importSelectedPositions: saving.submit,
    isSaving: saving.busy,
    removeImage: (id: string) => setImages((held) => held.filter((image) => image.id !== id)),
    clearImages: () => setImages([]),
    // Files are compared by identity, so of two with the same name the one clicked goes. The hint
    // outlives single removals and goes with the last document.
    removeDocument: (file: File) => {
      const left = documents.filter((held) => held !== file);
      setDocuments(left);
      if (left.length === 0) setHint(null);
    },
    clearDocuments: () => {
      setDocuments([]);
      setHint(null);
    },
    dropHint: () => setHint(null),
    // A new Map is needed because React compares by reference and would ignore a change made in
    // place. The change is laid over the account's earlier choices, so altering one leaves the
    // others.
    changeChoices: (accountId: string, change: ListChoices) =>
      setChoices((current) =>
        new Map(current).set(accountId, { ...current.get(accountId), ...change }),
      ),
    // Pictures and documents stay, so the user can add to them and analyse again.
    backToFiles: () => {
      setProposal(null);
      setError("");
    },
    // With no proposal the updater returns null unchanged, so a late edit can't bring one back. An
    // unknown id changes no row.
    changeRow: (id: string, change: Partial<AiImportRow>) =>
      setProposal(
        (current) =>
          current && {
            ...current,
            rows: current.rows.map((row) => (row.id === id ? { ...row, ...change } : row)),
          },
      ),
  };
}

/**
 * Derived from the hook, so a component that takes the result as a prop follows any change to what
 * is returned.
 */
export type ImageImport = ReturnType<typeof useImageImport>;
