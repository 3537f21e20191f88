import type { Account } from "../../core/accounts/records";
import { parseAmount } from "../../core/format/parseAmount";
import { computeFifoState } from "../../core/journal/engine";
import type { Transaction } from "../../core/journal/records";
import { type PeaEligibility, peaEligibility } from "../../core/reference/peaEligibility";
import type { ManualTxForm } from "../form/manualTxForm";

/** What the instrument information said of the chosen security. */
export interface PickedSecurity {
  exchange?: string | undefined;
  kind?: "ETF" | "ACTION" | undefined;
}

const GUARDED_TYPES = ["BUY", "SELL", "DIVIDEND", "DIVIDEND_DRIP"];

/** True where the guard has nothing to say. */
export function peaStatus(
  form: ManualTxForm,
  account: Account | undefined,
  picked: PickedSecurity,
): PeaEligibility {
  const isGuarded = account?.type === "pea" && GUARDED_TYPES.includes(form.type);
  if (!isGuarded || !form.ticker.trim()) return true;
  return peaEligibility({
    devise: form.deviseInstrument,
    bourse: picked.exchange,
    type: picked.kind,
  });
}

export interface Oversell {
  sold: number;
  held: number;
}

const ROUNDING = 1e-6;

/** A sale of more than is held would make a gain out of nothing, and a wrong tax return. */
export function findOversell(
  form: ManualTxForm,
  journal: Iterable<Transaction>,
  editedId?: string,
): Oversell | null {
  const { type, accountId, ticker } = form;
  const sold = parseAmount(form.quantity);
  if (type !== "SELL" || !accountId || !ticker.trim() || sold === null) return null;
  const others = [...journal].filter((entry) => entry.id !== editedId);
  const held = computeFifoState(others, accountId, ticker).totalQuantity;
  return sold > held + ROUNDING ? { sold, held } : null;
}
