import type { Account } from "../../core/accounts/records";
import {
  findAccount,
  isContract,
  positionAccountId,
  positionsOfAccount,
} from "../../core/accounts/rules";
import { roundCents } from "../../core/format/numbers";
import { amountToText, parseAmount } from "../../core/format/parseAmount";
import { type Refusal, refuse } from "../../core/format/refusal";
import { dateOfManualEntry, manualTransactionId } from "../../core/journal/manualEntries";
import type { CashEntry, TradeEntry } from "../../core/journal/records";
import { withAddedContribution } from "../../core/portfolio/accounts/contributions";
import { enteringInJournal } from "../../core/portfolio/entering/enteringInJournal";
import { findLine, positionKey } from "../../core/portfolio/lines/lines";
import { isOneSum } from "../../core/portfolio/lines/playSaid";
import { dayOfValue, withSaid } from "../../core/portfolio/lines/saidOfLine";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import type { LinePayment, Position } from "../../core/portfolio/records";
import { changeTogether } from "../../core/storage/changeTogether";
import type { ValuedPosition } from "../../core/valuation/valuation";
import { positiveAmount } from "./contribution";
import { inCurrencyOfLine } from "./recordVersements";
import { contributionModeOf, dayOfContributions } from "./typedSince";

/** The funds of a contract that hold anything: a withdrawal may come out of each. */
export function fundsOfContract(
  account: Pick<Account, "id" | "type"> | undefined,
  positions: readonly ValuedPosition[],
): ValuedPosition[] {
  if (!account || !isContract(account)) return [];
  return positionsOfAccount(positions, account.id).filter(
    ({ type, valeurTotaleEUR }) => type !== "METAL" && roundCents(valeurTotaleEUR) > 0,
  );
}

export interface MoneyOfFund {
  /** In euros, as typed. */
  montant: string;
  /** What a unit of the fund was worth; unused for one that is followed as one sum. */
  prixPart?: string;
  /** "YYYY-MM-DD" */
  date: string;
}

/** The day of a figure that the user has typed since: what was taken out before is no part of it. */
export function valuedSince(line: Position, date: string): string | undefined {
  const day = isOneSum(line) ? dayOfValue(line) : line.asOf;
  return day && date < day ? day : undefined;
}

export const FUND_WORTH_LESS = "versement.validation.fundWorthLess";

/** Whether so much can't have come out of it on that day; in its own currency. */
export const isWorthLess = (line: Position, amount: number, date: string, price?: number) =>
  !valuedSince(line, date) && amount > (price ?? line.coursManuel ?? 0) * line.quantite + 0.005;

/** Of a fund whose units the journal counts. */
function soldAndPaidOut(
  { ticker, isin, isListed, nom, devise, ...line }: Position,
  date: string,
  { amountEur, parts, price }: Record<"amountEur" | "parts" | "price", number>,
): [TradeEntry, CashEntry] {
  const accountId = positionAccountId(line);
  const base = { date: dateOfManualEntry(date), accountId, source: "manual" as const };
  const sale: TradeEntry = {
    ...base,
    id: manualTransactionId("SELL"),
    type: "SELL",
    ticker,
    ...(isin && { isin }),
    ...(isListed && { isListed }),
    instrumentName: nom,
    quantity: parts,
    priceLocal: price,
    deviseInstrument: devise,
    fxRate: amountEur / (parts * price),
    amountEur,
  };
  const id = manualTransactionId("CASH_WITHDRAWAL");
  return [sale, { ...base, id, type: "CASH_WITHDRAWAL", amountEur: -amountEur }];
}

/** Takes money out of a fund, and out of what was paid into its account. */
export async function recordWithdrawal(
  line: Position,
  { montant: typed, prixPart = "", date }: MoneyOfFund,
): Promise<{ ok: true } | Refusal> {
  const amount = amountToText(Math.abs(parseAmount(typed) ?? 0));
  const form = { montant: amount, devise: "EUR", prixPart: "", date };
  const paid = await inCurrencyOfLine({ line, form });
  if ("ok" in paid) return paid;
  const { amountEur } = paid;
  const montant = positiveAmount(paid.form.montant) ?? 0;
  const price = positiveAmount(prixPart) ?? line.coursManuel ?? 0;
  if (isWorthLess(line, montant, date, price)) return refuse(FUND_WORTH_LESS);
  const parts = isOneSum(line) || price <= 0 ? 0 : montant / price;
  if (contributionModeOf(line) === "journal") {
    const entries = soldAndPaidOut(line, date, { amountEur, parts, price });
    await changeTogether(await enteringInJournal(entries));
    return { ok: true };
  }
  const payment: LinePayment = { date, montant: -montant, ...(parts > 0 && { parts: -parts }) };
  const accountId = positionAccountId(line);
  const recording = portfolioStore.changing((state) => {
    const stored = findLine(state.positions, { ...line, compteId: accountId });
    if (!stored) return null;
    const positions = state.positions.map((other) =>
      other === stored ? withSaid(stored, payment) : other,
    );
    // Contributions that were typed since hold it already, as does the value of the fund.
    const isHeld = dayOfContributions(findAccount(state.accounts, accountId)) > date;
    const less = { date, montantEur: -amountEur, ligne: positionKey(stored) };
    return { positions, ...(isHeld ? {} : withAddedContribution(state, accountId, less)) };
  });
  await changeTogether([recording]);
  return { ok: true };
}
