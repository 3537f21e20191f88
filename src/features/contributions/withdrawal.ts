import type { Account } from "../../core/accounts/records";
import { findAccount, positionAccountId, positionsOfAccount } from "../../core/accounts/rules";
import { amountToText, parseAmount } from "../../core/format/parseAmount";
import { type Refusal, refuse } from "../../core/format/refusal";
import { withAddedContribution } from "../../core/portfolio/accounts/contributions";
import { findLine, hasShares, positionKey } from "../../core/portfolio/lines/lines";
import { isOneSum } from "../../core/portfolio/lines/playSaid";
import { dayOfValue, withSaid } from "../../core/portfolio/lines/saidOfLine";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import type { LinePayment, Position } from "../../core/portfolio/records";
import { changeTogether } from "../../core/storage/changeTogether";
import { i18n } from "../../i18n/i18n";
import { positiveAmount } from "./contribution";
import { inCurrencyOfLine } from "./recordVersements";
import { contributionModeOf, dayOfContributions } from "./typedSince";

const CONTRACTS = ["av", "per", "pee"];

/**
 * The funds that a withdrawal may come out of. The user values them himself: in the journal alone it
 * would leave them as they are, and be taken off once more with their next value.
 */
export function fundsToWithdrawFrom(
  account: Pick<Account, "id" | "type"> | undefined,
  positions: readonly Position[],
): Position[] {
  if (!account || !CONTRACTS.includes(account.type)) return [];
  return positionsOfAccount(positions, account.id).filter(
    (line) =>
      line.valorisationManuelle === true &&
      line.type !== "METAL" &&
      hasShares(line) &&
      contributionModeOf(line) !== "journal",
  );
}

export interface Withdrawal {
  /** In euros, as typed. */
  montant: string;
  /** "YYYY-MM-DD" */
  date: string;
}

/** The day of a value that the user has typed since: what was taken out before is no part of it. */
export function valuedSince(line: Position, date: string): string | undefined {
  const day = dayOfValue(line);
  return day && date < day ? day : undefined;
}

/** Takes money out of a fund, and out of what was paid into its account. */
export async function recordWithdrawal(
  line: Position,
  { montant: typed, date }: Withdrawal,
): Promise<{ ok: true } | Refusal> {
  const amount = amountToText(Math.abs(parseAmount(typed) ?? 0));
  const form = { montant: amount, devise: "EUR", prixPart: "", date };
  const paid = await inCurrencyOfLine({ line, form });
  if ("ok" in paid) return paid;
  const montant = positiveAmount(paid.form.montant) ?? 0;
  const { coursManuel: price = 0, quantite } = line;
  if (!valuedSince(line, date) && montant > price * quantite + 0.005) {
    return refuse("versement.validation.withdrawalTooHigh");
  }
  const units = isOneSum(line) || price <= 0 ? {} : { parts: -montant / price };
  const payment: LinePayment = { date, montant: -montant, ...units };
  const accountId = positionAccountId(line);
  const recording = portfolioStore.changing((state) => {
    const stored = findLine(state.positions, { ...line, compteId: accountId });
    if (!stored) throw new Error(i18n.t("accountErrors.positionGone"));
    const positions = state.positions.map((other) =>
      other === stored ? withSaid(stored, payment) : other,
    );
    // Contributions that were typed since hold it already, as does the value of the fund.
    const isHeld = dayOfContributions(findAccount(state.accounts, accountId)) > date;
    const less = { date, montantEur: -paid.amountEur, ligne: positionKey(stored) };
    return { positions, ...(isHeld ? {} : withAddedContribution(state, accountId, less)) };
  });
  await changeTogether([recording]);
  return { ok: true };
}
