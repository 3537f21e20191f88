/*
 * Records contributions to portfolio lines, as journal entries or as changes to the stored
 * figures, depending on contributionModeOf. recordVersements first checks and converts each form,
 * then hands the journal part, the portfolio part and the answer to an instalment to a single
 * changeTogether call. On that path, the form's amount is already in the line's currency when
 * entriesOf or withVersement receives it, with the euro amount beside it. changeTotals takes the
 * same two routes from the current facts, with placeholder amounts where needed, to learn whether
 * the accounts would look different, and stores nothing.
 */
import { findAccount, positionAccountId } from "../../core/accounts/rules";
import { roundCents } from "../../core/format/numbers";
import { amountToText } from "../../core/format/parseAmount";
import { type Refusal, refuse } from "../../core/format/refusal";
import { buildBuyWithDeposit } from "../../core/journal/manualEntries";
import { PART_OF_ALL } from "../../core/journal/reading/told";
import type { JournalEntry } from "../../core/journal/records";
import { byId } from "../../core/journal/storedJournal";
import { fetchRateOfDay } from "../../core/market/rateOfDay";
import { withAccount, withField } from "../../core/portfolio/accounts/changedAccounts";
import { withAddedContribution } from "../../core/portfolio/accounts/contributions";
import { enteringInJournal } from "../../core/portfolio/entering/enteringInJournal";
import { withMoneyMoved } from "../../core/portfolio/entering/moneyMoved";
import type { Figures } from "../../core/portfolio/entering/typedCorrections";
import type { Facts } from "../../core/portfolio/facts";
import { currentFacts } from "../../core/portfolio/journal";
import { findLine, positionKey } from "../../core/portfolio/lines/lines";
import { isOneSum } from "../../core/portfolio/lines/playSaid";
import { withSaid } from "../../core/portfolio/lines/saidOfLine";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import type { LinePayment, Position } from "../../core/portfolio/records";
import { changeTogether } from "../../core/storage/changeTogether";
import { i18n } from "../../i18n/i18n";
import { positiveAmount, type VersementForm, validateVersement } from "./contribution";
import { type DueInstalment, isAnswered, recordInstalment } from "./schedule";
import { showTheSame } from "./showTheSame";
import { contributionModeOf, dayOfContributions, dayTypedSince, needsPrice } from "./typedSince";

export interface LineVersement {
  line: Position;
  form: VersementForm;
}

const NO_RATE = "versement.validation.noRate";

/** The contribution as its line keeps it. */
function paymentOf(
  line: Position,
  form: VersementForm,
): { ok: true; payment: LinePayment } | Refusal {
  // Units are worked out only where a price is needed; otherwise the amount alone is validated.
  const mode = needsPrice(line, form) ? "parts" : "valeurGlobale";
  const valid = validateVersement(form, mode);
  if (!valid.ok) return valid;
  const { montant, prixPart, parts } = valid.versement;
  // With 0 parts, both parts and prixPart are left out, so the payment carries its amount alone.
  const bought = parts > 0 && { parts, prixPart };
  return { ok: true, payment: { date: form.date, montant, ...bought, ...besideTyped(line, form) } };
}

/** How it lies to what was typed since, as the user says. */
function besideTyped(line: Position, { date, isIncluded }: VersementForm) {
  const part = isOneSum(line) ? PART_OF_ALL : undefined;
  // An included payment is marked as part of the whole only on a line kept as one sum; on a line
  // in units it gets no mark. A payment that isn't included names the last day on which something
  // was typed since.
  const onTopOf = isIncluded ? part : dayTypedSince(line, date);
  return onTopOf === undefined ? {} : { onTopOf };
}

/** The same as entries of the journal: the money that came in, and one second later what it bought. */
function entriesOf({ line, form, amountEur, eurRate }: Paid): JournalEntry[] {
  const { ticker, isin, isListed, devise, libelle, nom } = line;
  const valid = validateVersement(form, contributionModeOf(line));
  // The result is a bare list with no room for a refusal, so callers have to validate the form
  // beforehand.
  if (!valid.ok) throw new Error(valid.error);
  const { deposit, buy } = buildBuyWithDeposit({
    accountId: positionAccountId(line),
    date: form.date,
    ticker,
    isin,
    isListed,
    instrumentName: libelle || nom,
    quantity: valid.versement.parts,
    priceLocal: valid.versement.prixPart,
    deviseInstrument: devise,
    fxRate: eurRate,
    paidEur: amountEur,
  });
  // Worked out once for both entries, so that the deposit and the purchase say the same about what
  // was typed since.
  const beside = besideTyped(line, form);
  return [
    { ...deposit, ...beside, date: `${form.date}T23:59:38.000Z` },
    { ...buy, ...beside },
  ];
}

const isToldInJournal = (line: Position) =>
  ["journal", "valeurAuJournal"].includes(contributionModeOf(line));

/**
 * A contribution after conversion: amountEur is what was paid, in euros, while the form's montant
 * is in the line's currency.
 */
interface Paid extends LineVersement {
  amountEur: number;
  /** EUR value of one unit of the line's currency on that day. */
  eurRate: number;
}

/** What was paid in another currency buys as much of the line's as it was worth on its day. */
export async function inCurrencyOfLine({ line, form }: LineVersement): Promise<Paid | Refusal> {
  // A form that names no currency was paid in that of the line.
  const { devise = line.devise, date } = form;
  const [paidRate, eurRate] = await Promise.all([
    fetchRateOfDay(devise, date),
    fetchRateOfDay(line.devise, date),
  ]);
  // If both rates are missing, the refusal names the currency of the payment.
  const missing = paidRate === null ? devise : line.devise;
  if (paidRate === null || eurRate === null) return refuse(NO_RATE, { devise: missing });
  const amount = positiveAmount(form.montant) ?? 0;
  const amountEur = roundCents(amount * paidRate);
  // 100 paid at a rate of 0.90 is 90 EUR; for a line whose currency stands at 1.20, montant
  // becomes 75. In the line's own currency the typed text stays as it is, which avoids a needless
  // rounding.
  const inLine =
    devise === line.devise ? {} : { montant: amountToText(roundCents(amountEur / eurRate)) };
  return { line, form: { ...form, ...inLine }, amountEur, eurRate };
}

interface Answered {
  accountId: string;
  instalment: DueInstalment;
}

/** Records contributions, and the instalment that they answer: all of it or nothing. */
export async function recordVersements(
  versements: readonly LineVersement[],
  answered?: Answered,
): Promise<{ ok: true } | Refusal> {
  const entries: JournalEntry[] = [];
  const byHand: Paid[] = [];
  // Nothing is written inside this loop, so a refusal for the third contribution leaves the first
  // two unrecorded as well.
  for (const versement of versements) {
    const { line, form } = versement;
    const checked = paymentOf(line, form);
    if (!checked.ok) return checked;
    const paid = await inCurrencyOfLine(versement);
    // Only a refusal has the key "ok"; a converted contribution doesn't.
    if ("ok" in paid) return paid;
    if (isToldInJournal(line)) entries.push(...entriesOf(paid));
    else byHand.push(paid);
  }
  // Starts from the state it is given, not from one read earlier. The reduce passes each result on
  // to the next contribution, so two payments into the same line both count.
  const recording = portfolioStore.changing((state) => {
    // Journal entries alone leave these stored figures as they are.
    if (byHand.length === 0 && !answered) return null;
    const { positions, accounts, liquidites, apportsNets } = byHand.reduce(withVersement, state);
    return {
      positions,
      liquidites,
      apportsNets,
      accounts: answered ? withAnswer(accounts, answered) : accounts,
    };
  });
  const entering = entries.length > 0 ? await enteringInJournal(entries) : [];
  try {
    // The check for an existing answer belongs to the same group as the writes, so that its error
    // calls off the contributions too.
    await changeTogether([
      ...(answered ? [stoppingIfAnswered(answered)] : []),
      ...entering,
      recording,
    ]);
  } catch (error) {
    // An instalment answered elsewhere still ends in success: its answer exists, and recording
    // these contributions again would count them twice. Other errors go on to the caller.
    if (!(error instanceof AnsweredMeanwhile)) throw error;
  }
  return { ok: true };
}

/** Another window has recorded the instalment already. */
class AnsweredMeanwhile extends Error {}

const stoppingIfAnswered = ({ accountId, instalment }: Answered) =>
  portfolioStore.changing(({ accounts }) => {
    // Read from the state at the time of the change, since the screen may have been opened before
    // the other answer. An instalment recorded in part doesn't count as answered.
    const records = findAccount(accounts, accountId)?.echeancesVersement;
    if (isAnswered(records, instalment)) throw new AnsweredMeanwhile();
    return null;
  });

/**
 * The portfolio after a contribution to a line that the journal doesn't follow. What the user typed of
 * the account's contributions answers for itself: it may hold the payment where the line doesn't.
 */
function withVersement(portfolio: Figures, { line, form, amountEur, eurRate }: Paid): Figures {
  const accountId = positionAccountId(line);
  // Looked up afresh, because the line in the form may predate an earlier contribution of the same
  // batch.
  const stored = findLine(portfolio.positions, { ...line, compteId: accountId });
  if (!stored) throw new Error(i18n.t("versementsProgrammes.confirm.missing"));
  const paid = paymentOf(stored, form);
  if (!paid.ok) throw new Error(paid.error);
  // A line in euros needs no rate; for others the payment keeps the one of its day.
  const ownRate = stored.devise !== "EUR" && { eurRate };
  const paidFor = withSaid(stored, { ...paid.payment, ...ownRate });
  // Compared by reference: findLine has to return the very element of this list, or no line would
  // be replaced.
  const positions = portfolio.positions.map((other) => (other === stored ? paidFor : other));
  const { date, isIncluded = false } = form;
  const paidInDay = dayOfContributions(findAccount(portfolio.accounts, accountId));
  const payment = { date, montantEur: amountEur, ligne: positionKey(stored) };
  // The account's total is left alone only if the user says the payment is included and that total
  // was typed for a later day. Typed for 2024-03-10, it holds an included payment of 2024-03-05,
  // but one of 2024-03-10 is added. Without a known day the text is empty, sorts before any date,
  // and the payment is added.
  const contributions =
    isIncluded && paidInDay > date ? {} : withAddedContribution(portfolio, accountId, payment);
  return { ...portfolio, ...contributions, positions };
}

function withAnswer(
  accounts: Figures["accounts"],
  { accountId, instalment }: Answered,
): Figures["accounts"] {
  return withAccount(accounts, accountId, (account) => {
    // Replaces an earlier record of the same instalment, a partial one included.
    const records = recordInstalment(account.echeancesVersement, instalment, "confirmee");
    return withField(account, "echeancesVersement", records);
  });
}

/** Whether the accounts would show anything else after these contributions. */
export function changeTotals(versements: readonly LineVersement[]): boolean {
  const facts = currentFacts();
  let after: Facts = facts;
  for (const { line, form } of versements) {
    // What is still to be typed doesn't matter here.
    const montant = positiveAmount(form.montant) ? form.montant : "1";
    // Only whether something changes matters, not by how much, so 1 stands in for a missing price.
    const prixPart = positiveAmount(form.prixPart) ? form.prixPart : "1";
    const typed = { ...form, montant, prixPart };
    // A fixed amount and rate spare fetching real ones, which keeps this function synchronous.
    const paid = { line, form: typed, amountEur: 1, eurRate: 1 };
    if (isToldInJournal(line)) {
      const news = entriesOf(paid);
      // Each round builds on the last, so the comparison at the end sees all contributions
      // together.
      after = {
        ...after,
        transactions: byId([...after.transactions.values(), ...news]),
        positions: withMoneyMoved(after.positions, news),
      };
    } else after = { ...after, ...withVersement(after, paid) };
  }
  // One account that differs is enough.
  return versements.some(({ line }) => !showTheSame(facts, after, positionAccountId(line)));
}
