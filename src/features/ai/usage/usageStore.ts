/*
 * Keeps the log of AI requests in a stored document. Reading sorts the stored entries into usable
 * records and unreadable ones, and writing joins them again, so entries that this code can't use
 * survive a save. trackUsage prices a request and appends it, and reset starts the count afresh.
 */
import { createDocumentStore } from "../../../core/storage/documentStore";
import { hasFields, readRecords } from "../../../core/storage/storedRecords";
import { isRecord } from "../../../core/storage/storedValues";
import { estimateUsageCostUsd, type UsageRecord } from "./usage";

/**
 * Beyond this, each new record pushes out the oldest one.
 */
const MAX_RECORDS = 1000;

interface UsageData {
  /** Oldest first. */
  records: UsageRecord[];
  /** From when the records count. */
  resetDate: string | null;
  /**
   * Entries that failed the isUsage check, kept as they were found.
   */
  unreadable: readonly unknown[];
}

interface UsageActions {
  trackUsage: (
    model: string,
    inputTokens: number,
    outputTokens: number,
    operation: string,
    provider?: string,
  ) => Promise<void>;
  reset: () => Promise<void>;
}

const isUsage = hasFields<UsageRecord>({
  date: "text",
  model: "text",
  inputTokens: "amount",
  outputTokens: "amount",
  costUSD: "amount",
});

/** The tokens that the user's AI requests have cost, as far as this device knows. */
export const usageStore = createDocumentStore<UsageData, UsageActions>({
  key: "usage",
  name: "usageStore",
  empty: () => ({ records: [], resetDate: null, unreadable: [] }),
  read: (stored) => {
    // A stored value that isn't a record leaves both fields undefined, and resetDate then becomes
    // null.
    const { records: list, resetDate } = isRecord(stored) ? stored : {};
    const { records, unreadable } = readRecords(list, isUsage, "usageStore");
    return {
      data: {
        records,
        resetDate: typeof resetDate === "string" ? resetDate : null,
        unreadable,
      },
    };
  },
  // Unreadable entries go first and don't count towards MAX_RECORDS, which trackUsage applies to
  // the usable records alone.
  write: ({ records, resetDate, unreadable }) => ({
    records: [...unreadable, ...records],
    resetDate,
  }),
  actions: ({ change }) => ({
    trackUsage: async (model, inputTokens, outputTokens, operation, provider) => {
      if (inputTokens === 0 && outputTokens === 0) return;
      const record: UsageRecord = {
        date: new Date().toISOString(),
        model,
        ...(provider && { provider }),
        inputTokens,
        outputTokens,
        operation,
        costUSD: estimateUsageCostUsd(model, inputTokens, outputTokens),
      };
      // The first record tracked while resetDate is null also sets it, so the count begins with
      // that record's own time.
      await change(({ records, resetDate }) => ({
        records: [...records, record].slice(-MAX_RECORDS),
        resetDate: resetDate ?? record.date,
      }));
    },
    // Clears the unreadable entries as well; otherwise the next write would bring them back.
    reset: () =>
      change(() => ({ records: [], resetDate: new Date().toISOString(), unreadable: [] })),
  }),
});
