import type { Account } from "../../core/accounts/records";
import { findAccount, hasKnownContributions, positionAccountId } from "../../core/accounts/rules";
import { latestDay } from "../../core/format/calendar";
import { roundCents } from "../../core/format/numbers";
import { amountToText } from "../../core/format/parseAmount";
import { type Refusal, refuse } from "../../core/format/refusal";
import { accountHasTicker } from "../../core/journal/engine";
import type { JournalEntry } from "../../core/journal/records";
import { fetchRateOfDay } from "../../core/market/rateOfDay";
import { withAccount, withField } from "../../core/portfolio/accounts/changedAccounts";
import { enteringInJournal } from "../../core/portfolio/enteringInJournal";
import { currentEntries } from "../../core/portfolio/journal";
import { figuresKeptByHand } from "../../core/portfolio/keptByHand";
import { findLine } from "../../core/portfolio/lines";
import { withAddedContribution } from "../../core/portfolio/payments";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import type { LinePayment, Position } from "../../core/portfolio/records";
import { figuresPaidInto, withSaid } from "../../core/portfolio/saidOfLine";
import type { Figures } from "../../core/portfolio/typedCorrections";
import { eurRateOf } from "../../core/reference/currencies";
import { isSameSecurity } from "../../core/reference/securities";
import { changeTogether } from "../../core/storage/changeTogether";
import { i18n } from "../../i18n/i18n";
import {
  buildVersementTransactions,
  type ContributionMode,
  contributionMode,
  positiveAmount,
  unitsForAmount,
  type VersementForm,
  validateVersement,
} from "./contribution";
import { type DueInstalment, isAnswered, recordInstalment } from "./schedule";

export interface LineVersement {
  line: Position;
  form: VersementForm;
}

const NO_RATE = "versement.validation.noRate";

export function contributionModeOf(line: Position): ContributionMode {
  return contributionMode(line, accountHasTicker(currentEntries(), positionAccountId(line), line));
}

/** The days on which the figures were typed that a contribution to the line changes. */
function daysTyped(line: Position): string[] {
  const portfolio = portfolioStore.getState();
  const accountId = positionAccountId(line);
  if (contributionModeOf(line) === "journal") {
    return figuresKeptByHand(accountId, portfolio)
      .filter(({ security }) => !security || isSameSecurity(security, { ...line, name: line.nom }))
      .map(({ day }) => day);
  }
  return [
    ...figuresPaidInto(line).map(({ day }) => day),
    dayOfContributions(line, findAccount(portfolio.accounts, accountId)),
  ];
}

/** Nobody typed those of an account that counts the line's cost among them by itself. */
function dayOfContributions({ isPaidOnTop }: Position, account: Account | undefined): string {
  return (
    (!isPaidOnTop && account && hasKnownContributions(account) && account.apportsNetsAsOf) || ""
  );
}

/** The last day on which the user typed figures that may hold a contribution already. */
export const dayTypedAfterVersement = (line: Position, date: string) =>
  latestDay(daysTyped(line).filter((day) => date !== "" && day > date));

/** Whether all that it would change was typed afterwards: then the totals stay. */
export const isAllTypedAfter = (line: Position, date: string) =>
  daysTyped(line).every((day) => day === "" || day > date);

/** Whether the line itself was typed afterwards: what a unit cost then changes nothing. */
export const isLineTypedAfter = (line: Position, date: string) =>
  contributionModeOf(line) !== "journal" && figuresPaidInto(line).every(({ day }) => day > date);

/** The contribution as its line keeps it. */
function paymentOf(
  line: Position,
  form: VersementForm,
): { ok: true; payment: LinePayment } | Refusal {
  const { date, isIncluded = false } = form;
  const isPriced = unitsForAmount(form.montant, form.prixPart) !== undefined;
  const isPriceNeeded = isPriced || !(isIncluded && isLineTypedAfter(line, date));
  const mode = isPriceNeeded ? contributionMode(line, false) : "valeurGlobale";
  const valid = validateVersement(form, mode);
  if (!valid.ok) return valid;
  const { montant, prixPart, parts } = valid.versement;
  const onTopOf = isIncluded
    ? undefined
    : latestDay(
        figuresPaidInto(line)
          .map(({ day }) => day)
          .filter((day) => day > date),
      );
  const bought = parts > 0 && { parts, prixPart };
  return { ok: true, payment: { date, montant, ...bought, ...(onTopOf && { onTopOf }) } };
}

interface Paid extends LineVersement {
  amountEur: number;
  /** EUR value of one unit of the line's currency on that day. */
  eurRate: number;
}

/** What was paid in another currency buys as much of the line's as it was worth on its day. */
async function inCurrencyOfLine({ line, form }: LineVersement): Promise<Paid | Refusal> {
  const { fxRates } = portfolioStore.getState();
  const { devise = line.devise, date } = form;
  const rateOf = async (currency: string) =>
    (await fetchRateOfDay(currency, date)) ?? eurRateOf(currency, fxRates);
  const [paidRate, eurRate] = await Promise.all([rateOf(devise), rateOf(line.devise)]);
  const missing = paidRate === null ? devise : line.devise;
  if (paidRate === null || eurRate === null) return refuse(NO_RATE, { devise: missing });
  const amount = positiveAmount(form.montant) ?? 0;
  const amountEur = roundCents(amount * paidRate);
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
  for (const versement of versements) {
    const { line, form } = versement;
    const isInJournal = contributionModeOf(line) === "journal";
    const checked = isInJournal
      ? buildVersementTransactions(securityOf(line), form)
      : paymentOf(line, form);
    if (!checked.ok) return checked;
    if ("transactions" in checked) {
      const typedAfter = dayTypedAfterVersement(line, form.date);
      const onTop = typedAfter && !form.isIncluded ? { onTopOf: typedAfter } : {};
      entries.push(...checked.transactions.map((entry) => ({ ...entry, ...onTop })));
    } else {
      const paid = await inCurrencyOfLine(versement);
      if ("ok" in paid) return paid;
      byHand.push(paid);
    }
  }
  const recording = portfolioStore.changingDated((state) => {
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
    await changeTogether([
      ...(answered ? [stoppingIfAnswered(answered)] : []),
      ...entering,
      recording,
    ]);
  } catch (error) {
    if (!(error instanceof AnsweredMeanwhile)) throw error;
  }
  return { ok: true };
}

/** Another window has recorded the instalment already. */
class AnsweredMeanwhile extends Error {}

const stoppingIfAnswered = ({ accountId, instalment }: Answered) =>
  portfolioStore.changingDated(({ accounts }) => {
    const records = findAccount(accounts, accountId)?.echeancesVersement;
    if (isAnswered(records, instalment)) throw new AnsweredMeanwhile();
    return null;
  });

function securityOf(line: Position) {
  const { ticker, isin, isListed, devise, libelle, nom } = line;
  const accountId = positionAccountId(line);
  return { ticker, nom: libelle || nom, isin, isListed, devise, accountId };
}

/**
 * The portfolio after a contribution to a line that the journal doesn't follow. What the user typed of
 * the account's contributions answers for itself: it may hold the payment where the line doesn't.
 */
function withVersement(portfolio: Figures, { line, form, amountEur, eurRate }: Paid): Figures {
  const accountId = positionAccountId(line);
  const stored = findLine(portfolio.positions, { ...line, compteId: accountId });
  if (!stored) throw new Error(i18n.t("versementsProgrammes.confirm.missing"));
  const paid = paymentOf(stored, form);
  if (!paid.ok) throw new Error(paid.error);
  const ownRate = stored.devise !== "EUR" && { eurRate };
  const paidFor = withSaid(stored, { ...paid.payment, ...ownRate });
  const positions = portfolio.positions.map((other) => (other === stored ? paidFor : other));
  const { date, isIncluded = false } = form;
  const paidInDay = dayOfContributions(stored, findAccount(portfolio.accounts, accountId));
  const isHeld = isIncluded && paidInDay > date;
  const contributions =
    stored.isPaidOnTop || isHeld
      ? {}
      : withAddedContribution(portfolio, accountId, { date, montantEur: amountEur });
  return { ...portfolio, ...contributions, positions };
}

function withAnswer(
  accounts: Figures["accounts"],
  { accountId, instalment }: Answered,
): Figures["accounts"] {
  return withAccount(accounts, accountId, (account) => {
    const records = recordInstalment(account.echeancesVersement, instalment, "confirmee");
    return withField(account, "echeancesVersement", records);
  });
}
