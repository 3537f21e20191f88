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
import { rateOfLine } from "../../core/portfolio/lineCosts";
import {
  findLine,
  type PositionChanges,
  positionKey,
  withChanges,
} from "../../core/portfolio/lines";
import {
  daysOfLine,
  isOneSum,
  withAddedContribution,
  withLinePayment,
} from "../../core/portfolio/payments";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import type { Position } from "../../core/portfolio/records";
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
  type VersementForm,
  validateVersement,
  versementPositionUpdates,
} from "./contribution";
import { type DueInstalment, recordInstalment } from "./schedule";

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
  const { cost, value } = daysOfLine(line);
  return [cost, value, dayOfContributions(findAccount(portfolio.accounts, accountId))];
}

const dayOfContributions = (account: Account | undefined) =>
  (account && hasKnownContributions(account) && account.apportsNetsAsOf) || "";

/** The last day on which the user typed figures that may hold a contribution already. */
export const dayTypedAfterVersement = (line: Position, date: string) =>
  latestDay(daysTyped(line).filter((day) => date !== "" && day > date));

/** Whether the value of a line that the journal doesn't follow was typed afterwards. */
export const isLineTypedAfter = (line: Position, date: string) =>
  contributionModeOf(line) !== "journal" && daysOfLine(line).value > date;

/** What a contribution makes of a line; nothing where its units were typed since, and hold it. */
function updatesOf(line: Position, form: VersementForm) {
  const isHeld = form.isIncluded === true && !isOneSum(line) && (line.asOf ?? "") > form.date;
  if (!isHeld) return versementPositionUpdates(line, form);
  const valid = validateVersement(form, "valeurGlobale");
  return valid.ok ? { ok: true as const, updates: {} as PositionChanges } : valid;
}

/** Whether all that it would change was typed afterwards: then the totals stay. */
export const isAllTypedAfter = (line: Position, date: string) =>
  daysTyped(line).every((day) => day === "" || day > date);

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
  const inLine = devise === line.devise ? {} : { montant: amountToText(amountEur / eurRate) };
  return { line, form: { ...form, ...inLine }, amountEur, eurRate };
}

/** Records contributions, and the instalment that they answer: all of it or nothing. */
export async function recordVersements(
  versements: readonly LineVersement[],
  answered?: { accountId: string; instalment: DueInstalment },
): Promise<{ ok: true } | Refusal> {
  const entries: JournalEntry[] = [];
  const byHand: Paid[] = [];
  for (const versement of versements) {
    const { line, form } = versement;
    const isInJournal = contributionModeOf(line) === "journal";
    const checked = isInJournal
      ? buildVersementTransactions(securityOf(line), form)
      : updatesOf(line, form);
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
  await changeTogether([
    ...(entries.length > 0 ? await enteringInJournal(entries) : []),
    portfolioStore.changingDated((state) => {
      if (byHand.length === 0 && !answered) return null;
      const { positions, accounts, liquidites, apportsNets } = byHand.reduce(withVersement, state);
      return {
        positions,
        liquidites,
        apportsNets,
        accounts: answered ? withAnswer(accounts, answered) : accounts,
      };
    }),
  ]);
  return { ok: true };
}

function securityOf(line: Position) {
  const { ticker, isin, isListed, devise, libelle, nom } = line;
  const accountId = positionAccountId(line);
  return { ticker, nom: libelle || nom, isin, isListed, devise, accountId };
}

/**
 * The portfolio after a contribution to a line that the journal doesn't follow. Each figure answers
 * for itself: one that was typed later may hold it already, and the user has said whether it does.
 */
function withVersement(portfolio: Figures, { line, form, amountEur, eurRate }: Paid): Figures {
  const accountId = positionAccountId(line);
  const stored = findLine(portfolio.positions, { ...line, compteId: accountId });
  if (!stored) throw new Error(i18n.t("versementsProgrammes.confirm.missing"));
  const changed = updatesOf(stored, form);
  if (!changed.ok) throw new Error(changed.error);
  const { date, isIncluded = false } = form;
  const isOnTopOf = (day: string) => !isIncluded || day <= date;
  const days = daysOfLine(stored);
  const { quantite, prixRevient, ...value } = changed.updates;
  const montant = positiveAmount(form.montant) ?? 0;
  const units = quantite === undefined ? {} : { parts: quantite - stored.quantite };
  const bought = withLinePayment(stored, { date, montant, ...units });
  const paidFor = withChanges(bought, {
    ...(isOnTopOf(days.cost) && {
      ...(quantite !== undefined && { quantite }),
      ...(prixRevient !== undefined && { prixRevient }),
      eurRate: rateWith(stored, montant, eurRate),
    }),
    ...(isOnTopOf(days.value) && value),
  });
  const positions = portfolio.positions.map((other) => (other === stored ? paidFor : other));
  const account = findAccount(portfolio.accounts, accountId);
  const contributions = isOnTopOf(dayOfContributions(account))
    ? withAddedContribution(portfolio, accountId, {
        date,
        montantEur: amountEur,
        ligne: positionKey(stored),
      })
    : {};
  return { ...portfolio, ...contributions, positions };
}

/** The rate at which the line's whole cost was paid, as long as all of it is known. */
function rateWith(line: Position, montant: number, eurRate: number): number | undefined {
  const formerRate = rateOfLine(line);
  if (line.devise === "EUR" || formerRate === undefined) return undefined;
  const formerCost = line.quantite * line.prixRevient;
  return (formerCost * formerRate + montant * eurRate) / (formerCost + montant);
}

function withAnswer(
  accounts: Figures["accounts"],
  { accountId, instalment }: { accountId: string; instalment: DueInstalment },
): Figures["accounts"] {
  return withAccount(accounts, accountId, (account) => {
    const records = recordInstalment(account.echeancesVersement, instalment, "confirmee");
    return withField(account, "echeancesVersement", records);
  });
}
