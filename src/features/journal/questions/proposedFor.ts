import { formatQuantity } from "../../../core/format/numbers";
import type { Question } from "../../../core/journal/questions";
import type { ManualTxForm } from "../form/manualTxForm";

/** What the question tells of the entry that will answer it. */
export function proposedFor({ accountId, day, security, split }: Question): Partial<ManualTxForm> {
  const { ticker = "", isin, name, devise, isListed } = security ?? {};
  return {
    accountId,
    date: day,
    ticker,
    ...(isin && { isin }),
    ...(name && { instrumentName: name }),
    ...(devise && { deviseInstrument: devise }),
    ...(isListed && { listedTicker: ticker }),
    ...(split && {
      type: split.to > split.from ? "SPLIT" : "REVERSE_SPLIT",
      ratioFrom: String(split.from),
      ratioTo: String(split.to),
      splitDay: split.day,
    }),
  };
}

/** For the texts that name a split. */
export const splitValues = ({ split }: Question) =>
  split ? { from: formatQuantity(split.from), to: formatQuantity(split.to) } : {};
