/*
 * Plays random months of one account and compares the application with a model after each act. The
 * story separates what the user really holds (`held`), what the application was told (`known`) and
 * the payments he has yet to enter (`open`). Acts change the story and, where the user would tell
 * it, the real stores; `takeIn` brings `known` up to date when a list is taken in. Then `shown`
 * reads the stores, `expected` the story, and both must agree. Two fixed tests follow, on cash and
 * on purchases in the journal.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { transactionStore } from "../core/journal/transactionStore";
import { deriveAccountsFromJournal } from "../core/portfolio/accounts/derivedAccounts";
import { currentFacts } from "../core/portfolio/journal";
import { positionKey } from "../core/portfolio/lines/lines";
import { portfolioStore } from "../core/portfolio/portfolioStore";
import type { Position } from "../core/portfolio/records";
import type { ConfirmFields } from "../core/requests/dialogs";
import { deriveEffectivePositions } from "../core/valuation/effectivePositions";
import { recordVersements } from "../features/contributions/recordVersements";
import { dayTypedSince } from "../features/contributions/typedSince";
import { importLists } from "../features/import/ai/importLists";
import { listsOf, proposeRows } from "../features/import/ai/proposedRows";
import { importForAccount } from "../features/import/dialog/accountImport";
import { commitImport } from "../features/import/dialog/commitImport";
import { searchMarket } from "../features/import/dialog/searchMarket";
import { readImportFile } from "../features/import/files/readImportFile";
import {
  type AccountList,
  forecastList,
  type ListChoices,
} from "../features/import/lists/forecastList";
import { runImport } from "../features/import/registry";
import { deletePosition } from "../features/positions/deletePosition";
import { account } from "../testing/accounts";
import { setDay } from "../testing/clock";
import { buy, cash } from "../testing/entries";
import { currentHoldings } from "../testing/holdings";
import { pick, type Random, randomOf } from "../testing/random";
import { enter, startWithEmptyAccount } from "../testing/tellApplication";

/*
 * A contract whose insurer lists its funds: each month the user reads the list. Between two of them he pays
 * in, switches from one fund to another and types what he has paid in. Whatever he does in whatever order,
 * each fund shows what the last list says with the payments since, and only what was paid in counts as such.
 */

vi.mock(import("../core/market/marketData"), async (importOriginal) => {
  const { knownMarket } = await import("../testing/knownMarket");
  const searchTickers = async (query: string) => {
    // Only one ISIN finds a listing. Any other search fails, so the remaining funds must be
    // followed from list to list without a quoted ticker.
    if (query !== "IE0000000018") throw new Error("Nobody lists it");
    const listing = {
      ticker: "WRLD.PA",
      nom: "World",
      exchange: "PAR",
      type: "ETF",
      industry: null,
    };
    const rewrites = [{ reason: "isin_to_yahoo", from: query, to: listing.ticker }];
    return { query, results: [listing], rewrites };
  };
  // The search stands last, so it wins over whatever the two modules before it bring under that
  // name.
  return { ...(await importOriginal()), ...knownMarket, searchTickers };
});
vi.mock(import("../core/requests/dialogs"), async (importOriginal) => ({
  ...(await importOriginal()),
  openAlert: async () => true,
  // Every question is answered with yes, and its checkbox, where it has one, is unticked.
  openConfirm: async ({ onCheckbox }: ConfirmFields) => {
    onCheckbox?.(false);
    return true;
  },
}));

beforeEach(() => {
  vi.spyOn(console, "warn").mockReturnValue();
});
afterEach(() => vi.useRealTimers());

const { getState } = portfolioStore;
/**
 * Index 0 is 2026-01-01; larger indexes run on over the ends of months.
 */
const dayAt = (index: number) => new Date(Date.UTC(2026, 0, 1 + index)).toISOString().slice(0, 10);

interface Fund {
  name: string;
  category: string;
  isin: string;
  /** Held as one sum: what it is worth, and no units. */
  isSum?: true;
}

const FUNDS: readonly Fund[] = [
  { name: "Actions Monde Durable", category: "Actions internationales", isin: "LU0000000018" },
  { name: "World ETF", category: "Actions internationales", isin: "IE0000000018" },
  { name: "Immobilier Europe", category: "Immobilier", isin: "" },
  { name: "Fonds Euro Sécurité", category: "Fonds en euros", isin: "", isSum: true },
];

interface Held {
  /**
   * For a sum this is only the model's way to let it grow with a price; the application is told
   * one unit.
   */
  units: number;
  /**
   * The cost of the whole holding, not of one unit.
   */
  costEur: number;
  /** The day of the list that said so. */
  listedOn?: number;
}

interface Story {
  day: number;
  /** Of one unit; a sum grows without one. */
  prices: Map<Fund, number>;
  /**
   * The truth, which moves with every payment and switch, whether or not the application hears of
   * it.
   */
  held: Map<Fund, Held>;
  /** What the application was told of each fund. */
  known: Map<Fund, Held>;
  /** Payments that the user hasn't entered yet. */
  open: { fund: Fund; eur: number; price: number; day: number }[];
  /**
   * Undefined until a figure was typed or given in answer to a list; until then entered payments
   * don't build one up.
   */
  paidInEur: number | undefined;
  /** What he would say, were he asked. */
  reallyPaidInEur: number;
  /**
   * The cash that the application should show, which differs from the contributions in that
   * entered payments into a fund leave it alone.
   */
  cashEur: number;
}

const worthOf = ({ prices, held }: Story, fund: Fund) =>
  (held.get(fund)?.units ?? 0) * (prices.get(fund) ?? 0);

/**
 * At a price of 50, 1,000 euros add 20 units, and the cost grows by the same 1,000.
 */
function buyFund(story: Story, fund: Fund, eur: number): void {
  const { units, costEur } = story.held.get(fund) ?? { units: 0, costEur: 0 };
  const bought = eur / (story.prices.get(fund) ?? 1);
  story.held.set(fund, { units: units + bought, costEur: costEur + eur });
}

function sellFund(story: Story, fund: Fund, part: number): number {
  const { units, costEur } = story.held.get(fund) ?? { units: 0, costEur: 0 };
  // Taken before the holding changes. Selling 0.2 of 100 units at 50 returns 1,000 and leaves 80
  // units with 80% of the cost.
  const eur = worthOf(story, fund) * part;
  // A fund sold out leaves the map, so the next list doesn't name it at all.
  if (part === 1) story.held.delete(fund);
  else story.held.set(fund, { units: units * (1 - part), costEur: costEur * (1 - part) });
  return eur;
}

/**
 * Writes 12.5 as 12,500000, with the decimal comma that the reader of the list has to cope with.
 */
const french = (amount: number) => amount.toFixed(6).replace(".", ",");

/** The prices may be some days old, but the value of a sum isn't. */
function listOf(story: Story, pricedOn: number): File {
  const header =
    "N° Contrat;Date;Nom du support;Catégorie;ISIN;Nbre de parts;Dernière cotation;Somme en Compte;Plus ou Moins Value;Prix de Revient Moyen";
  // Turns 2026-02-01 into 01/02/2026.
  const writtenDay = (day: number) => dayAt(day).split("-").toReversed().join("/");
  const rows = Array.from(story.held, ([fund, { units, costEur }]) => {
    const value = worthOf(story, fund);
    const ofUnits = [units, story.prices.get(fund) ?? 0].map(french);
    const figures = [french(value), french(value - costEur), french(costEur / units)];
    const date = writtenDay(fund.isSum ? story.day : pricedOn);
    const about = ["C1", date, fund.name, fund.category, fund.isin];
    // A sum leaves the columns for units and price blank, so its value has to come from the amount
    // column.
    return [...about, ...(fund.isSum ? ["", ""] : ofUnits), ...figures].join(";");
  });
  return new File([[header, ...rows].join("\n")], "supports.csv");
}

/** Pictures are read with more or fewer words each month. */
const fundOf = ({ nom }: Pick<Position, "nom">) =>
  FUNDS.find(({ name }) => nom.toLowerCase().startsWith(name.toLowerCase()));

/**
 * Finds the stored line by the start of its name in any case, because an import may have stored
 * another spelling.
 */
const lineOf = (fund: Fund) => getState().positions.find((line) => fundOf(line) === fund);

/** What a model makes of a picture: figures with their units, and symbols as it remembers them. */
function picturesOf(story: Story, random: Random): AccountList {
  const positions = Array.from(story.held, ([fund, { units, costEur }]) => {
    const isQuoted = fund.name === "World ETF";
    const [quantity, price] = fund.isSum
      ? [1, worthOf(story, fund)]
      : [units, story.prices.get(fund) ?? 0];
    // The ticker may be right, shortened, different or absent, and the name comes in three
    // spellings. All of them begin with the fund's name, which is how `fundOf` still knows it.
    return {
      ticker: isQuoted ? pick(random, ["WRLD.PA", "WRLD", "EWLD.PA", null]) : null,
      nom: pick(random, [fund.name, fund.name.toUpperCase(), `${fund.name} C`]),
      quantite: `${french(quantity)} parts`,
      prixRevient: `${french(costEur / quantity)} €`,
      cours: price,
      devise: "EUR",
      compte: "CTO",
    };
  });
  const { accounts } = getState();
  const [account] = accounts;
  if (!account) throw new Error("There is no account");
  const { rows } = proposeRows([{ success: true, positions }], accounts, account);
  // There is one account, so its rows make one list.
  const [list] = listsOf(rows, { accounts, customSectors: [] });
  if (!list) throw new Error("There is no list");
  return list;
}

/** The user reads the preview, answers as it was, and deletes what he has sold. */
async function takeIn(
  story: Story,
  list: AccountList,
  listedOn: number,
  commit: (choices: ListChoices) => Promise<unknown>,
): Promise<void> {
  // A first forecast without answers shows which stored lines the list doesn't clearly name. The
  // answers for them go into a second forecast, and the same answers are committed.
  const { unnamed } = forecastList(list, {}, currentFacts());
  const same = new Map(
    unnamed.map(({ stored, candidates }) => {
      // Answers with the candidate that belongs to the same fund, whatever its spelling. Where
      // there is none, the stored line gets no ticker.
      const meant = candidates.find(({ line }) => fundOf(line) === fundOf(stored));
      return [positionKey(stored), meant?.given.ticker ?? ""];
    }),
  );
  const { toldByJournal, miscounted, notListed, contributions, spentEur, cashEur } = forecastList(
    list,
    { same },
    currentFacts(),
  );
  // Funds that the forecast sets apart as told by the journal or miscounted keep their old figures
  // in `known`.
  const left = [...toldByJournal, ...miscounted.map(({ line }) => line)].map(fundOf);
  // Chosen before the commit, while the forecast still describes the stored lines. A fund that is
  // missing from the list but still held isn't deleted.
  const gone = [...notListed, ...unnamed.map(({ stored }) => stored)]
    .map(fundOf)
    .filter((fund) => fund && !story.held.has(fund));
  // The user answers with everything he has really paid in. That covers the open payments, so they
  // must not be entered again later.
  if (contributions) {
    story.paidInEur = story.reallyPaidInEur;
    story.open = [];
  }
  // Asked where the money came from, he says what has changed: by then it holds all that he paid in.
  const isAsked = spentEur !== undefined && story.paidInEur !== undefined && story.day % 2 === 0;
  if (isAsked && story.paidInEur !== undefined) {
    // The open payments are in the total he gives, so they leave the list of those still to enter.
    story.paidInEur += story.open.reduce((sum, { eur }) => sum + eur, 0);
    story.open = [];
    if (cashEur !== undefined) story.cashEur = story.day * 3;
  }
  // Each answer is given only where the forecast led to the question; otherwise the field stays
  // undefined.
  await commit({
    same,
    paidIn: contributions || isAsked ? `${story.paidInEur}` : undefined,
    cash: isAsked && cashEur !== undefined ? `${story.cashEur}` : undefined,
  });
  for (const fund of FUNDS) {
    const held = story.held.get(fund);
    if (left.includes(fund)) continue;
    // The day of the list is kept, as it decides whether a payment entered later is already in
    // these figures.
    if (held) story.known.set(fund, { ...held, listedOn });
    else story.known.delete(fund);
  }
  // Runs after the commit on the lines as they are then, and removes what the user has sold out.
  for (const line of deriveEffectivePositions(currentHoldings())) {
    if (gone.includes(fundOf(line))) await deletePosition(line, String, async () => {});
  }
}

type Act = (story: Story, random: Random) => Promise<unknown>;
/**
 * An act answers with this when it can't take place; it is then neither counted nor compared.
 */
const NOTHING = "nothing";

async function enterPayment(story: Story, paid: Story["open"][number]): Promise<unknown> {
  const { fund, eur, price, day } = paid;
  const line = lineOf(fund);
  const known = story.known.get(fund);
  // The payment stays open as long as the application doesn't know the fund; a later list may
  // bring it.
  if (!line || !known) return NOTHING;
  const date = dayAt(day);
  const isIncluded = dayTypedSince(line, date) !== undefined;
  const form = { montant: `${eur}`, prixPart: fund.isSum ? "" : `${price}`, date, isIncluded };
  expect(await recordVersements([{ line, form }])).toEqual({ ok: true });
  story.open = story.open.filter((one) => one !== paid);
  // With a list of day 20, a payment of day 18 is already in its figures and changes only the
  // contributions; one of day 21 adds its units and cost as well.
  if (day > (known.listedOn ?? -1)) {
    // A sum gains no units, only cost.
    const units = known.units + (fund.isSum ? 0 : eur / price);
    story.known.set(fund, { ...known, units, costEur: known.costEur + eur });
  }
  if (story.paidInEur !== undefined) story.paidInEur += eur;
  return undefined;
}

/**
 * Once there are entries, the acts that type cash or contributions stand aside.
 */
const hasJournal = () => transactionStore.getState().transactions.size > 0;

const ACTS: Record<string, Act> = {
  "the list is read": async (story, random) => {
    if (story.held.size === 0) return NOTHING;
    // The prices may be up to three days older than the list, while a sum bears the list's own
    // day.
    const file = await readImportFile(listOf(story, story.day - random(4)));
    // Kept before the clock moves on, because the figures are those of the day on which the list
    // was written.
    const listedOn = story.day;
    // Nothing happens until it is read.
    story.day += random(3);
    setDay(dayAt(story.day));
    const { parts } = await searchMarket([{ result: runImport(file, "cto") }], dayAt(listedOn));
    const [part] = parts;
    const [account] = getState().accounts;
    if (!part || !account) throw new Error("There is no list, or no account");
    const list = importForAccount(part, account, new Map(), transactionStore.getState());
    // The choices of `takeIn` are spread last, so they win over the defaults given here.
    await takeIn(story, list, listedOn, (choices) =>
      commitImport([list], () => ({ typed: "typed", figures: "included", ...choices })),
    );
    return undefined;
  },
  "pictures are read": async (story, random) => {
    if (story.held.size === 0) return NOTHING;
    const list = picturesOf(story, random);
    await takeIn(story, list, story.day, (choices) =>
      importLists([list], new Map([["cto", choices]])),
    );
    return undefined;
  },
  "money is paid in": async (story, random) => {
    const fund = pick(random, FUNDS);
    const eur = 100 + random(900);
    buyFund(story, fund, eur);
    story.reallyPaidInEur += eur;
    // Price and day are kept with the payment, since the fund's price has moved by the time it is
    // entered.
    story.open.push({ fund, eur, price: story.prices.get(fund) ?? 1, day: story.day });
    return undefined;
  },
  "a payment is entered": async (story) => {
    // The oldest open payment is entered first.
    const [paid] = story.open;
    return paid ? enterPayment(story, paid) : NOTHING;
  },
  "money moves to another fund": async (story, random) => {
    if (story.held.size === 0) return NOTHING;
    const from = pick(random, [...story.held.keys()]);
    const to = pick(
      random,
      FUNDS.filter((fund) => fund !== from),
    );
    // The sale is worked out before the purchase, as an argument of it. The contributions stay as
    // they are, and the application learns of the switch only from the next list.
    buyFund(story, to, sellFund(story, from, pick(random, [0.2, 0.5, 1])));
    // Nobody enters the purchase of shares once a sale that he doesn't enter has taken some of them.
    story.open = story.open.filter(({ fund }) => fund !== from);
    return undefined;
  },
  "the contributions are typed": async (story, random) => {
    if (hasJournal()) return NOTHING;
    // They hold what was paid in until then.
    story.open = [];
    // The typed figure need not match what was really paid in; the application must show it as
    // typed.
    const eur = 1000 + random(9000);
    await getState().setAccountApportsNets("cto", eur);
    story.paidInEur = eur;
    return undefined;
  },
  "the cash is typed": async (story, random) => {
    if (hasJournal()) return NOTHING;
    // About half of the time the amount is zero, so cash that is typed as 0 is covered too.
    story.cashEur = random(2) * random(900);
    await getState().setAccountLiquidites("cto", story.cashEur);
    return undefined;
  },
  "a deposit is entered": async (story, random) => {
    if (random(3) > 0) return NOTHING;
    const eur = 50 + random(500);
    // Dated late in the day, after whatever else the user did on it.
    await enter(
      cash("CASH_DEPOSIT", eur, { accountId: "cto", date: `${dayAt(story.day)}T23:59:39.000Z` }),
    );
    // A deposit adds to known contributions and to the cash, while a payment into a fund leaves
    // the cash alone.
    if (story.paidInEur !== undefined) story.paidInEur += eur;
    story.cashEur += eur;
    story.reallyPaidInEur += eur;
    return undefined;
  },
};

function shown(): unknown {
  const holdings = currentHoldings();
  const [account] = deriveAccountsFromJournal(holdings);
  // The unit cost is multiplied out, so it compares with the total cost that the story keeps.
  const lines = deriveEffectivePositions(holdings).map((line: Position) => [
    fundOf(line)?.name,
    line.quantite,
    line.quantite * line.prixRevient,
  ]);
  return {
    lines: lines.toSorted(([one], [other]) => `${one}`.localeCompare(`${other}`)),
    cashEur: account?.liquidites,
    paidInEur: account?.apportsNets,
  };
}

/**
 * The lines are sorted by name as in `shown`, so their order doesn't matter. Amounts may differ by
 * less than 0.05.
 */
function expected({ known, cashEur, paidInEur }: Story): unknown {
  const near = (amount: number) => expect.closeTo(amount, 1);
  return {
    lines: Array.from(known, ([{ name, isSum }, { units, costEur }]) => [
      name,
      near(isSum ? 1 : units),
      near(costEur),
    ]).toSorted(([one], [other]) => `${one}`.localeCompare(`${other}`)),
    cashEur: near(cashEur),
    // Where nobody has typed it, a list that changes it asks.
    paidInEur: paidInEur === undefined ? expect.anything() : near(paidInEur),
  };
}

async function tell(seed: number): Promise<void> {
  await startWithEmptyAccount();
  const random = randomOf(seed);
  const story: Story = {
    day: 0,
    prices: new Map(FUNDS.map((fund) => [fund, 10 + random(90)])),
    held: new Map(),
    known: new Map(),
    open: [],
    paidInEur: undefined,
    reallyPaidInEur: 0,
    cashEur: 0,
  };
  // About half of the funds are held from the start, but `known` stays empty: the application
  // learns of them from the first list.
  for (const fund of FUNDS) {
    if (random(2) === 0) continue;
    const eur = 1000 + random(5000);
    buyFund(story, fund, eur);
    story.reallyPaidInEur += eur;
  }
  const told: string[] = [];
  // Counts only acts that took place. The loop ends because money can be paid in at any time, and
  // the clock moves on for skipped acts too.
  while (told.length < 14) {
    story.day += 1 + random(9);
    setDay(dayAt(story.day));
    for (const [fund, price] of story.prices) {
      // Units move between -5% and +6% each round, a sum grows by 0.1%.
      story.prices.set(fund, price * (fund.isSum ? 1.001 : 0.95 + random(12) / 100));
    }
    const act = pick(random, Object.keys(ACTS));
    if ((await ACTS[act]?.(story, random)) === NOTHING) continue;
    told.push(`${dayAt(story.day)} ${act}`);
    // Compared after each act and not just at the end, so the last line of the message names the
    // act that broke it.
    expect(shown(), `seed ${seed}\n${told.join("\n")}`).toEqual(expected(story));
  }
}

test("funds show what the last list says, and contributions what was paid in", async () => {
  // The seeds run one after another in one test, each from an empty account.
  for (let seed = 1; seed <= 40; seed += 1) await tell(seed);
});

test("shares that the cash has bought are no gain, once the user has said what is left of it", async () => {
  await startWithEmptyAccount();
  setDay("2026-02-02");
  await getState().setAccountLiquidites("cto", 1200);
  await getState().setAccountApportsNets("cto", 10_000);
  const read = async (quantite: number, choices: ListChoices) => {
    const line = { ticker: "TTE.PA", nom: "Total", quantite, prixRevient: 50, devise: "EUR" };
    const { accounts } = getState();
    const { rows } = proposeRows([{ success: true, positions: [line] }], accounts, account("cto"));
    const lists = listsOf(rows, { accounts, customSectors: [] });
    await importLists(lists, new Map([["cto", choices]]));
  };
  await read(30, {});
  setDay("2026-05-10");
  await enter(cash("CASH_DEPOSIT", 2000, { accountId: "cto", date: "2026-05-10T12:00:00.000Z" }));
  setDay("2026-07-02");
  // The answer is typed with a space between the thousands, and must be read as 1640.
  await read(60, { cash: "1 640" });
  // The contributions are the 10,000 typed plus the 2,000 deposited; the 30 additional shares add
  // nothing to them.
  expect(shown()).toMatchObject({ cashEur: 1640, paidInEur: 12_000 });
});

test("the next list tells what a fund is worth whose purchases the journal tells", async () => {
  await startWithEmptyAccount();
  const read = (units: number, cours: number) => {
    const fund = { nom: "Flexible", quantite: units, prixRevient: 50, cours, devise: "EUR" };
    const { accounts } = getState();
    const { rows } = proposeRows([{ success: true, positions: [fund] }], accounts, account("cto"));
    return importLists(listsOf(rows, { accounts, customSectors: [] }), new Map());
  };
  setDay("2026-02-02");
  await read(40, 55);
  setDay("2026-03-10");
  // The list gave the fund no ticker, so the purchase uses the one under which the line was
  // stored.
  const [{ ticker = "" } = {}] = getState().positions;
  const purchase = { accountId: "cto", ticker, instrumentName: "Flexible", date: "2026-03-10" };
  await enter(buy(10, 58, purchase));
  setDay("2026-04-01");
  expect(await read(50, 60)).toBe(1);
  const [line] = deriveEffectivePositions(currentHoldings());
  // The 40 listed units and the 10 bought make the 50 of the new list, so they must not be added
  // again; the price is the list's 60 and not the 58 of the purchase.
  expect(line).toMatchObject({ quantite: 50, coursManuel: 60 });
});
