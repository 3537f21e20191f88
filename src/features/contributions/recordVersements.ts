import { withAccount, withAmounts, withField } from "../../core/accounts/changedAccounts";
import { findAccount, hasKnownContributions, positionAccountId } from "../../core/accounts/rules";
import { roundCents } from "../../core/format/numbers";
import type { Refusal } from "../../core/format/refusal";
import { accountHasTicker, entriesOf } from "../../core/journal/engine";
import type { Transaction } from "../../core/journal/records";
import { transactionStore } from "../../core/journal/transactionStore";
import { enteringInJournal } from "../../core/portfolio/enteringInJournal";
import { dayTypedAfter, figuresKeptByHand } from "../../core/portfolio/keptByHand";
import { findLine, withChanges } from "../../core/portfolio/lines";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import type { Position } from "../../core/portfolio/records";
import type { PortfolioState } from "../../core/portfolio/state";
import { changeTogether } from "../../core/storage/changeTogether";
import { convertToEur } from "../../core/valuation/valuation";
import { i18n } from "../../i18n/i18n";
import {
  buildVersementTransactions,
  type ContributionMode,
  contributionMode,
  positiveAmount,
  type VersementForm,
  versementPositionUpdates,
} from "./contribution";
import { type DueInstalment, recordInstalment } from "./schedule";

export interface LineVersement {
  line: Position;
  form: VersementForm;
}

type Portfolio = Pick<
  PortfolioState,
  "positions" | "accounts" | "liquidites" | "apportsNets" | "fxRates"
>;

export function contributionModeOf(line: Position): ContributionMode {
  const journal = transactionStore.getState().transactions.values();
  return contributionMode(line, accountHasTicker(journal, positionAccountId(line), line.ticker));
}

/** The day on which the user typed figures of the line's account that may hold a contribution already. */
export function dayTypedAfterVersement(line: Position, date: string): string | undefined {
  const { positions: lines, accounts } = portfolioStore.getState();
  const journal = entriesOf(transactionStore.getState().transactions);
  const figures =
    contributionModeOf(line) === "journal"
      ? figuresKeptByHand(positionAccountId(line), { journal, lines, accounts })
      : line.asOf
        ? [{ day: line.asOf }]
        : [];
  return dayTypedAfter({ day: date, security: line }, figures);
}

/** Records contributions, and the instalment that they answer: all of it or nothing. */
export async function recordVersements(
  versements: readonly LineVersement[],
  answered?: { accountId: string; instalment: DueInstalment },
): Promise<{ ok: true } | Refusal> {
  const entries: Transaction[] = [];
  const byHand: LineVersement[] = [];
  for (const versement of versements) {
    const { line, form } = versement;
    const isInJournal = contributionModeOf(line) === "journal";
    const checked = isInJournal
      ? buildVersementTransactions(securityOf(line), form)
      : versementPositionUpdates(line, form);
    if (!checked.ok) return checked;
    const typedAfter = dayTypedAfterVersement(line, form.date);
    const onTop = typedAfter && !form.isIncluded ? { onTopOf: typedAfter } : {};
    if ("transactions" in checked) {
      entries.push(...checked.transactions.map((entry) => ({ ...entry, ...onTop })));
    } else if (!form.isIncluded) byHand.push(versement);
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
  const { ticker, isin, devise, libelle, nom } = line;
  return { ticker, nom: libelle || nom, isin, devise, accountId: positionAccountId(line) };
}

/**
 * What was typed on one day, with a contribution of another: of today it says nothing. Else the
 * next instalment that waits for an answer would pass for a part of it.
 */
const dayWith = (typedOn: string | undefined, { date }: VersementForm) =>
  typedOn && typedOn > date ? typedOn : date;

/** The portfolio after a contribution to a line that the journal doesn't follow. */
function withVersement(portfolio: Portfolio, { line, form }: LineVersement): Portfolio {
  const accountId = positionAccountId(line);
  const stored = findLine(portfolio.positions, { ...line, compteId: accountId });
  if (!stored) throw new Error(i18n.t("versementsProgrammes.confirm.missing"));
  const changed = versementPositionUpdates(stored, form);
  if (!changed.ok) throw new Error(changed.error);
  const updates = { ...changed.updates, asOf: dayWith(stored.asOf, form) };
  const positions = portfolio.positions.map((other) =>
    other === stored ? withChanges(stored, updates) : other,
  );
  return { ...withContribution(portfolio, accountId, form, line.devise), positions };
}

/**
 * Without a journal the user says himself what he has paid in: were a contribution missing
 * there, it would pass for a gain, and be taxed as one. Where he said nothing it stays unknown.
 */
function withContribution(
  portfolio: Portfolio,
  accountId: string,
  form: VersementForm,
  currency: string,
): Portfolio {
  const account = findAccount(portfolio.accounts, accountId);
  if (!account || !hasKnownContributions(account)) return portfolio;
  const amount = positiveAmount(form.montant) ?? 0;
  const amountEur = convertToEur(amount, currency, portfolio.fxRates);
  const apportsNets = roundCents(account.apportsNets + amountEur);
  const apportsNetsAsOf = dayWith(account.apportsNetsAsOf, form);
  const changed = withAmounts(portfolio, accountId, { apportsNets });
  const accounts = withAccount(changed.accounts, accountId, (paid) => ({
    ...paid,
    apportsNetsAsOf,
  }));
  return { ...portfolio, ...changed, accounts };
}

function withAnswer(
  accounts: Portfolio["accounts"],
  { accountId, instalment }: { accountId: string; instalment: DueInstalment },
): Portfolio["accounts"] {
  return withAccount(accounts, accountId, (account) => {
    const records = recordInstalment(account.echeancesVersement, instalment, "confirmee");
    return withField(account, "echeancesVersement", records);
  });
}
