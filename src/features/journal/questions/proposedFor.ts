/*
 * Turns a question into the first values of the transaction form, and words a split's ratio for
 * display. Only what the question knows is set, so the form keeps its own values for the rest.
 */
import type { Question } from "../../../core/journal/questions";
import type { MarketSplit } from "../../../core/journal/untoldSplits";
import { i18n } from "../../../i18n/i18n";
import type { ManualTxForm } from "../form/formFields";

/** What the question tells of the entry that will answer it. */
export function proposedFor({ accountId, day, security, split }: Question): Partial<ManualTxForm> {
  // Without a security the ticker is empty and the optional fields are left out, not set to
  // undefined, which would overwrite the form's values when spread. From 1 to 10 gives SPLIT, from
  // 10 to 1 REVERSE_SPLIT.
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

const SHARES = "txDialogs.addTransaction.split";

/** "1 old share → 10 new shares" */
export const ratioText = ({ from, to }: Pick<MarketSplit, "from" | "to">) =>
  [
    i18n.t(`${SHARES}.oldShares`, { count: from }),
    i18n.t(`${SHARES}.newShares`, { count: to }),
  ].join(" → ");
