/*
 * Turns what an account holds by hand into opening entries for the journal, at the moment other
 * entries are about to be added to it. `openingBefore` picks the lines that must enter, has
 * `purchaseOf` make one buy of each, and has `moneyOf` work out the cash and contributions that go
 * with those buys. Both the entries and the lines behind them are returned; nothing is stored
 * here. Rates may be fetched on the way, so the call can take time, and it throws when a line that
 * has to enter has no rate.
 */
import { i18n } from "../../i18n/i18n";
import type { Account } from "../accounts/records";
import {
  findAccount,
  hasKnownContributions,
  positionAccountId,
  positionsOfAccount,
} from "../accounts/rules";
import { buildBuy, handKeptIds } from "../journal/manualEntries";
import { moneyEntries } from "../journal/opening";
import type { TradeEntry, Transaction } from "../journal/records";
import { fetchRateOfDay } from "../market/rateOfDay";
import type { FxRates } from "../market/records";
import { eurRateOf } from "../reference/currencies";
import { isSameSecurity } from "../reference/sameSecurity";
import { handKeptSharesBefore, linesKeptByHand } from "../valuation/handKeptShares";
import type { MarketSymbols } from "../valuation/lineMatching";
import { costOfLines } from "../valuation/valuation";
import type { Position } from "./records";

interface Portfolio {
  positions: readonly Position[];
  accounts: readonly Account[];
  fxRates: FxRates | null;
  marketSymbols: MarketSymbols;
}

/** What enters the journal of what was kept by hand, and the lines that it stands for. */
export interface AccountOpening {
  /**
   * Account by account, the money entries stand before the buys that they pay for.
   */
  entries: Transaction[];
  /**
   * Keyed by the `Position` objects that were passed in, so a copy of a line finds nothing here.
   */
  lines: ReadonlyMap<Position, TradeEntry>;
}

/** Metal in coins and bars, and what the user values himself, stay outside of the journal. */
export function belongsInJournal({ type, valorisationManuelle }: Position): boolean {
  return type !== "METAL" && type !== "SCPI" && valorisationManuelle !== true;
}

/**
 * The day on which the line's quantity was true: a `createdAt` of "2024-03-05T10:00:00.000Z" gives
 * "2024-03-05".
 */
const dayOfLine = ({ asOf, createdAt }: Position, today: string) =>
  asOf ?? createdAt?.slice(0, 10) ?? today;

/**
 * What must be in the journal before these entries are. With its first one an account's whole
 * state enters; later only shares that were still kept by hand, once the journal counts them.
 */
export async function openingBefore(
  added: readonly Transaction[],
  journal: readonly Transaction[],
  { positions: lines, accounts, fxRates, marketSymbols }: Portfolio,
  today: string,
): Promise<AccountOpening> {
  const holdings = { lines, journal, accounts, marketSymbols };
  const begun = new Set(journal.map(({ accountId }) => accountId));
  const concerned = handKeptSharesBefore(added, holdings);
  const entering = new Map(concerned.map(({ line, entry }) => [line, entry]));
  // An account begins when the journal has no entry of it yet. An archived one doesn't, while an
  // id that no account bears does.
  const beginning = [...new Set(added.map(({ accountId }) => accountId))].filter(
    (accountId) => !begun.has(accountId) && !findAccount(accounts, accountId)?.archivedAt,
  );
  const keptLines = beginning.length > 0 ? linesKeptByHand(holdings) : [];

  const purchases = new Map<Position, TradeEntry>();
  // Without a rate, a line that an added entry calls for stops everything. Any other line is left
  // out, and its cost then counts as held outside of the journal.
  const enter = async (line: Position, like?: Transaction) => {
    const purchase = await purchaseOf(line, like, fxRates, dayOfLine(line, today));
    if (purchase) purchases.set(line, purchase);
    else if (like) throw new Error(i18n.t("manualTx.handKeptNoRate", { devise: line.devise }));
  };
  // These go first, with the entry that calls for them, because that entry decides their account,
  // ticker and currency. The loop below passes over them.
  for (const [line, like] of entering) await enter(line, like);
  for (const accountId of beginning) {
    const held = positionsOfAccount(keptLines, accountId).filter(({ quantite }) => quantite > 0);
    const counted = held.filter(belongsInJournal);
    for (const line of held) {
      // The journal would also count for a second line of the security, though that is valued by hand.
      const isCounted = counted.some((other) => other === line || isSameSecurity(other, line));
      if (!entering.has(line) && isCounted) await enter(line);
    }
  }

  const accountIds = new Set([...purchases.values()].map(({ accountId }) => accountId));
  // A beginning account gets its money entries even when no line of it became a buy.
  const entries = [...new Set([...beginning, ...accountIds])].flatMap((accountId) => {
    const shares = [...purchases.values()].filter((entry) => entry.accountId === accountId);
    const isBeginning = beginning.includes(accountId);
    const outside = positionsOfAccount(keptLines, accountId).filter((line) => !purchases.has(line));
    // Without the account, `moneyOf` starts from no cash and puts in just what the shares cost, so
    // an account already in the journal keeps its cash balance.
    const account = isBeginning ? findAccount(accounts, accountId) : undefined;
    return [
      ...moneyOf(accountId, account, shares, costOfLines(outside, fxRates), today),
      ...shares,
    ];
  });
  return { entries, lines: purchases };
}

/** Nothing when the worth of its currency isn't known. */
async function purchaseOf(
  line: Position,
  like: Transaction | undefined,
  fxRates: FxRates | null,
  day: string,
): Promise<TradeEntry | undefined> {
  const told = like && "deviseInstrument" in like ? like : undefined;
  const currency = told?.deviseInstrument ?? line.devise;
  const costEur = line.prixRevient > 0 ? line.prixRevientEurHistorique : undefined;
  // 100 USD a share that were 90 EUR on purchase give 0.9, which goes before any fetched rate.
  const rateOfCost = costEur && costEur / line.prixRevient;
  const boughtOn = line.dateAchat && line.dateAchat < day ? line.dateAchat.slice(0, 10) : undefined;
  // The first rate known wins: that of the cost, that of the day, that of the added entry if it is
  // in this currency, then the current ones.
  const rateOf = async (devise: string) =>
    (devise === line.devise ? rateOfCost : undefined) ??
    (await fetchRateOfDay(devise, boughtOn ?? day)) ??
    (devise === told?.deviseInstrument ? told.fxRate : null) ??
    eurRateOf(devise, fxRates);
  const fxRate = await rateOf(currency);
  const lineRate = currency === line.devise ? fxRate : await rateOf(line.devise);
  if (!fxRate || !lineRate) return undefined;
  // The cost is carried over through euros: 100 USD at 0.9, for an entry in GBP at 1.2, become 75
  // GBP.
  const purchase = buildBuy(
    {
      accountId: like?.accountId ?? positionAccountId(line),
      date: day,
      ticker: like && "ticker" in like && like.ticker ? like.ticker : line.ticker,
      isin: line.isin,
      instrumentName: line.nom,
      quantity: line.quantite,
      priceLocal: (line.prixRevient * lineRate) / fxRate,
      deviseInstrument: currency,
      fxRate,
    },
    handKeptIds(),
  );
  const isRateOfDay = currency !== "EUR" && !rateOfCost && !boughtOn;
  // A line of 2024-06-10 bought on 2023-03-01 is dated by the purchase, while `opening.shares`
  // keeps 2024-06-10.
  return {
    ...purchase,
    date: `${boughtOn ?? day}T00:00:00.000Z`,
    notes: i18n.t("manualTx.handKeptNote"),
    opening: { shares: day, ...(isRateOfDay && { isRateOfDay }) },
  };
}

/** Where nobody typed what was paid in, it was what the account has and holds. */
function moneyOf(
  accountId: string,
  account: Account | undefined,
  shares: readonly TradeEntry[],
  outsideEur: number,
  today: string,
): Transaction[] {
  // Buys have negative amounts, hence the minus: -300 and -200 make a cost of 500.
  const costEur = shares.reduce((sum, { amountEur }) => sum - amountEur, 0);
  const { liquidites = 0, apportsNets = 0, liquiditesAsOf, apportsNetsAsOf } = account ?? {};
  const isContributionTyped = account !== undefined && hasKnownContributions(account);
  const shareDays = shares.map(({ opening }) => opening?.shares ?? today).sort();
  const cash = liquiditesAsOf ?? apportsNetsAsOf ?? shareDays.at(-1) ?? today;
  const contributions = isContributionTyped ? (apportsNetsAsOf ?? cash) : undefined;
  // Typed contributions of 1000 with 200 held outside leave 800 for the journal. Untyped ones are
  // the cash plus the cost: 50 and 500 make 550.
  const money = {
    cashEur: liquidites,
    contributionsEur: isContributionTyped ? apportsNets - outsideEur : liquidites + costEur,
  };
  // ISO days sort as text. The earliest one is taken so that the money is there before the first
  // purchase.
  const days = [cash, contributions ?? cash, ...shares.map(({ date }) => date.slice(0, 10))].sort();
  return moneyEntries(money, costEur, {
    accountId,
    day: days[0] ?? today,
    opening: account ? { cash, ...(contributions && { contributions }) } : {},
    notes: i18n.t(`manualTx.${account ? "handKeptCashNote" : "handKeptNote"}`),
    isKeptEmpty: liquiditesAsOf !== undefined || apportsNetsAsOf !== undefined,
  });
}
