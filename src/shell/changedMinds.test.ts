/*
 * Plays out seeded stories of a broker who cancels and rebooks his own rows, and checks that the
 * application ends with the figures the whole story implies. The seed fixes the bookings, the
 * files they are cut into and what the user does between two files. Bookings are plain objects
 * linked to one another by reference, and each broker turns them into rows of his own format.
 * After the last file, what the application shows is compared with a truth computed from the
 * bookings and the user's changes alone.
 */
import { afterEach, describe, expect, test, vi } from "vitest";
import { sum } from "../core/format/numbers";
import { isDividend, isTrade } from "../core/journal/families";
import type { DividendEntry, TradeEntry } from "../core/journal/records";
import { transactionStore } from "../core/journal/transactionStore";
import { editedEntry } from "../features/journal/form/editedEntry";
import { transactionToFormState } from "../features/journal/form/manualTxForm";
import {
  degiro,
  fortuneo,
  ISIN,
  ibkr,
  saxo,
  statement,
  tradeRepublic,
} from "../testing/correctingBrokers";
import { currentHoldings } from "../testing/holdings";
import { figuresOf } from "../testing/importedFiles";
import { pick, type Random, randomOf, shuffled } from "../testing/random";
import {
  enter,
  readFile,
  remove,
  startWithEmptyAccount,
  typeFigures,
} from "../testing/tellApplication";
import { buy, dividend, type Security, sell } from "../testing/trueHistory";
import { enterForms, formsOfDividend, formsOfTrade, type TypedForm } from "../testing/typedForms";

/*
 * A broker changes his mind: month after month he cancels some of what he has told, corrects it or books it
 * anew. His files come in any order, in pieces that overlap and whole. In between the user notes, corrects and
 * deletes rows, and types operations himself, or what he holds. What the broker said last must count, or what
 * the user has made of that.
 */

vi.mock(import("../core/market/marketData"), async (importOriginal) => {
  const { knownMarket } = await import("../testing/knownMarket");
  return { ...(await importOriginal()), ...knownMarket };
});
afterEach(() => vi.useRealTimers());

type Kind = "trade" | "dividend";

/**
 * What the broker tells in one row. Shares sold are less than none, and a dividend has none; the amount is what
 * the account receives.
 */
interface Booking {
  id: string;
  kind: Kind;
  /** The day of the operation, and that of the booking. */
  day: string;
  bookedOn: string;
  /**
   * The month in which the broker tells it, counted from 0. Files are cut by it, so a cancellation
   * told in month 2 of a purchase of month 1 stands in the file of month 2, even where its row
   * shows the old day.
   */
  month: number;
  quantity: number;
  amountEur: number;
  /**
   * The very object this booking cancels. The figures beside it stay those of the cancelled
   * booking; signed and sharesOf turn them when a row is written.
   */
  takesBack?: Booking;
  /** What it was before. */
  former?: Booking;
}

interface Broker {
  file: (rows: readonly string[]) => string;
  /** Under the day of the operation stands also what is booked later. */
  keepsDay?: true;
  /** Two equal rows of two files may be one: nobody can tell. */
  hasNoReferences?: true;
  rows: Partial<Record<Kind, (booking: Booking) => string>>;
}

/**
 * Compares no day. As the prices are fixed, the amount of a trade also settles its quantity: -200
 * is 4 bought, 240 is 4 sold.
 */
const isAlike = (one: Booking, other: Booking) =>
  one.kind === other.kind && one.amountEur === other.amountEur;

const isAlikeRow = (one: Booking, other: Booking) =>
  isAlike(one, other) && Boolean(one.takesBack) === Boolean(other.takesBack);

/**
 * Follows the corrections back: if A became B and B became C, then C is made of A as well as of B.
 * It compares by identity, so bookings must be handed on as they are, not copied.
 */
const isMadeOf = ({ former }: Booking, one: Booking): boolean =>
  former !== undefined && (former === one || isMadeOf(former, one));

const signed = ({ amountEur, takesBack }: Booking) => (takesBack ? -amountEur : amountEur);

const sharesOf = ({ quantity, takesBack }: Booking) => (takesBack ? -quantity : quantity);
const PRICES = { bought: 50, sold: 60 };
/**
 * Takes the quantity as booked, not the turned one of sharesOf: a cancelled sale of 4 would
 * otherwise pass for a purchase and be priced at 50 instead of 60.
 */
const priceOf = ({ quantity }: Pick<Booking, "quantity">) =>
  quantity > 0 ? PRICES.bought : PRICES.sold;

const BROKERS: Record<string, Broker> = {
  "Interactive Brokers": {
    file: ibkr.file,
    keepsDay: true,
    hasNoReferences: true,
    rows: {
      trade: (booking) => {
        const code = booking.takesBack ? "Ca" : "O";
        return ibkr.trade(booking.day, sharesOf(booking), code, priceOf(booking));
      },
      dividend: (booking) => ibkr.dividend(booking.day, signed(booking)),
    },
  },
  "Trade Republic": {
    file: tradeRepublic.file,
    rows: {
      trade: (booking) => {
        const { id, bookedOn, quantity, takesBack } = booking;
        // The word follows the original direction while the figures are turned: a cancelled
        // purchase of 4 gives BUY_CANCELLED, -4, 50 and 200.
        const type = `${quantity > 0 ? "BUY" : "SELL"}${takesBack ? "_CANCELLED" : ""}`;
        const figures = [type, sharesOf(booking), priceOf(booking), signed(booking)];
        return tradeRepublic.row(id, bookedOn, figures);
      },
      dividend: (booking) => {
        const { id, bookedOn, day } = booking;
        return tradeRepublic.row(id, bookedOn, ["DIVIDEND", "", "", signed(booking)], day);
      },
    },
  },
  "Trade Republic's older export": {
    file: statement.file,
    keepsDay: true,
    hasNoReferences: true,
    rows: { dividend: (booking) => statement.dividend(booking.day, signed(booking)) },
  },
  Saxo: {
    file: saxo.file,
    keepsDay: true,
    rows: {
      trade: (booking) => {
        const { id, day, quantity, takesBack } = booking;
        const type = takesBack ? "Correction de l'opération" : "Opération";
        const verb = quantity > 0 ? "Acheter" : "Vendre";
        // Buying 4 gives "Acheter 4 @ 50,00 EUR", and taking it back "Cancel -4 @ 50,00 EUR". The
        // cents are fixed text, so the prices must stay whole numbers.
        const event = `${takesBack ? "Cancel" : verb} ${sharesOf(booking)} @ ${priceOf(booking)},00 EUR`;
        return saxo.row(day, type, event, signed(booking), id);
      },
    },
  },
  Fortuneo: {
    file: fortuneo.file,
    rows: {
      trade: (booking) => {
        const { bookedOn, quantity, takesBack } = booking;
        const kind = `${takesBack ? "ANNUL. " : ""}${quantity > 0 ? "Achat" : "Vente"} Comptant`;
        return fortuneo.row(kind, bookedOn, Math.abs(quantity), signed(booking));
      },
    },
  },
  DEGIRO: {
    file: degiro.file,
    rows: {
      dividend: (booking) =>
        degiro.row(booking.bookedOn, "Dividende", signed(booking), booking.day),
    },
  },
};

/**
 * Month 0 is February 2025. Both numbers are padded, so that days compared as text fall in the
 * order of time.
 */
const dayOf = (month: number, day: number) =>
  `2025-${String(month + 2).padStart(2, "0")}-${String(day).padStart(2, "0")}`;

/** Month by month: what is new, and what becomes of that of the month before. */
function bookingsOf(random: Random, broker: Broker, months: number): Booking[] {
  const { rows, keepsDay, hasNoReferences } = broker;
  const kinds = Object.keys(rows) as Kind[];
  const all: Booking[] = [];
  // The length is read before the push, so the first id is 1001. The id stands after the spread to
  // replace the one copied from a former booking.
  const add = (booking: Omit<Booking, "id">) =>
    all.push({ ...booking, id: String(1001 + all.length) });
  const newFigures = (kind: Kind) => {
    if (kind === "dividend") return { quantity: 0, amountEur: pick(random, [10, 12, 15]) };
    const quantity = pick(random, [4, 6, 10, -4, -6]);
    return { quantity, amountEur: -quantity * priceOf({ quantity }) };
  };
  if (rows.trade) {
    // There are always enough to sell.
    const day = dayOf(0, 1);
    // No other booking has 100 shares, and the code below knows this purchase by that number.
    add({ kind: "trade", day, bookedOn: day, month: 0, quantity: 100, amountEur: -5000 });
  }
  for (let month = 0; month < months; month += 1) {
    for (let count = random(3); count >= 0; count -= 1) {
      const kind = pick(random, kinds);
      const day = dayOf(month, 3 + 3 * random(3));
      add({ kind, day, bookedOn: day, month, ...newFigures(kind) });
    }
    const isCancelled = (one: Booking) => all.some(({ takesBack }) => takesBack === one);
    // The list is taken before the loop, so a correction made below isn't corrected again in the
    // same month, but may be in the next. Rows of the current month count too: a purchase of the
    // 3rd can be cancelled on the 20th.
    const earlier = all.filter((one) => one.month >= month - 1 && !one.takesBack);
    for (const former of earlier) {
      if (former.quantity === 100 || random(3) > 0 || isCancelled(former)) continue;
      const ofDay = all.filter((one) => one.day === former.day && one.month < month);
      // Without references, a row equal to one of the same day in an earlier file can't be told
      // from a second reading of it. Such rows are kept out of the story, or its expected figures
      // would be ambiguous.
      const isTold = (booking: Booking) =>
        hasNoReferences && ofDay.some((one) => one !== former && isAlikeRow(one, booking));
      if (isTold({ ...former, takesBack: former })) continue;
      const bookedOn = dayOf(month, 20);
      const booked = { ...former, bookedOn, month };
      add({ ...booked, takesBack: former });
      if (random(3) === 0) continue;
      const other = { ...former, ...newFigures(former.kind) };
      // Where new figures would be taken for a row already told, the old ones are booked again
      // unchanged.
      const { quantity, amountEur } = random(2) === 0 || isTold(other) ? former : other;
      // Where the file dates a trade by its booking, that day is all a reader learns, so it
      // becomes the day of the operation for a trade booked anew. A dividend keeps its day, which
      // its row states in each format.
      const isOfOldDay = keepsDay || former.kind === "dividend";
      add({ ...booked, quantity, amountEur, day: isOfOldDay ? former.day : bookedOn, former });
    }
  }
  return all;
}

type Months = readonly [first: number, last: number];

function textOf(
  { file, rows, keepsDay }: Broker,
  bookings: readonly Booking[],
  [first, last]: Months,
) {
  const dayInFile = ({ day, bookedOn }: Booking) => (keepsDay ? day : bookedOn);
  // Sorting is stable, so rows of one day stay in the order of booking, and a cancellation comes
  // after what it cancels.
  const told = bookings
    .filter(({ month }) => month >= first && month <= last)
    .toSorted((a, b) => (dayInFile(a) < dayInFile(b) ? -1 : Number(dayInFile(a) > dayInFile(b))));
  return file(told.map((booking) => rows[booking.kind]?.(booking) ?? ""));
}

/** Together they tell all, and some are read twice. */
function filesOf(random: Random, months: number): Months[] {
  const whole: Months = [0, months - 1];
  // With four months and a cut of 1, the pieces are 0 to 1 and 2 to 3, or 0 to 2 and 1 to 3 with
  // an overlap, or 0 to 1 and then the whole.
  const cut = random(months - 1);
  const pieces: Months[] = pick(random, [
    Array.from({ length: months }, (_, month): Months => [month, month]),
    [
      [0, cut],
      [cut + 1, months - 1],
    ],
    [
      [0, cut + 1],
      [cut, months - 1],
    ],
    [[0, cut], whole],
  ]);
  const ordered = random(2) === 0 ? pieces : shuffled(random, pieces);
  const end = pick(random, [[], [whole], [pick(random, pieces)]]);
  return [...ordered, ...end];
}

type Touch = "noted" | "corrected" | "deleted";

/** Other figures than any of the broker's. */
const CORRECTED = {
  trade: { quantity: 7, amountEur: -350 },
  dividend: { quantity: 0, amountEur: 13 },
};

interface Touched {
  booking: Booking;
  how: Touch;
}

/** Neither it nor what became of it can be taken for another one. The first purchase stays as it is. */
const isClear = (one: Booking, bookings: readonly Booking[]) =>
  one.quantity !== 100 &&
  !one.takesBack &&
  !bookings.some(
    (other) => other !== one && !other.takesBack && isAlike(other, one) && !isMadeOf(other, one),
  );

async function touchRow(
  random: Random,
  told: readonly Booking[],
  bookings: readonly Booking[],
): Promise<Touched | undefined> {
  // Looks only at the files read so far. A cancellation still to come may hit a row the user has
  // touched, which is one of the cases to be tested.
  const isTakenBack = (one: Booking) => told.some(({ takesBack }) => takesBack === one);
  const clear = told.filter(
    (one) =>
      isClear(one, bookings) &&
      !isTakenBack(one) &&
      told.filter((other) => isAlike(other, one)).length === 1,
  );
  if (clear.length === 0) return undefined;
  const booking = pick(random, clear);
  const rows = currentHoldings().journal.filter(
    (entry): entry is TradeEntry | DividendEntry =>
      (isTrade(entry) || isDividend(entry)) && entry.amountEur === booking.amountEur,
  );
  const [row] = rows;
  const stored = row && transactionStore.getState().getById(row.id);
  if (!stored || rows.length > 1) return undefined;
  // A sale is noted where another row would be corrected, since the corrected trade is a purchase
  // of 7.
  const how = pick(random, [
    "noted",
    booking.quantity < 0 ? "noted" : "corrected",
    "deleted",
  ] as const);
  if (how === "deleted") await remove(row);
  else {
    const form = transactionToFormState(row);
    const { quantity, amountEur } = CORRECTED[booking.kind];
    // The form takes the total of a purchase without its sign, so -350 is typed as 350. A dividend
    // has its amount in two fields, and both change together.
    const other = isTrade(row)
      ? { quantity: String(quantity), amountEur: String(-amountEur) }
      : { amountEur: String(amountEur), amountLocal: String(amountEur) };
    const changed = how === "noted" ? { notes: "Vu" } : other;
    await enter(editedEntry(stored, { ...form, ...changed }, row));
  }
  return { booking, how };
}

const EXAMPLE: Security = {
  name: "EXAMPLE",
  legalForm: "",
  isin: ISIN,
  symbol: "EXM.PA",
  place: "XPAR",
  currency: "EUR",
};

function formsOfBooking(booking: Booking): TypedForm[] {
  const { kind, day, quantity, amountEur } = booking;
  if (kind === "dividend") return formsOfDividend(dividend(day, EXAMPLE, amountEur));
  const order = quantity > 0 ? buy : sell;
  return formsOfTrade(order(day, EXAMPLE, [Math.abs(quantity), priceOf(booking)]));
}

/** What no file has told yet, or the broker has booked anew since. */
async function typeOperation(
  random: Random,
  told: ReadonlySet<Booking>,
  bookings: readonly Booking[],
): Promise<Booking | undefined> {
  const clear = bookings.filter((one) => !told.has(one) && !one.former && isClear(one, bookings));
  if (clear.length === 0) return undefined;
  const booking = pick(random, clear);
  // Files may come out of order, so a correction can be told before its original. The user then
  // types an operation that the broker has already replaced.
  const isToldAnew = [...told].some((one) => isMadeOf(one, booking));
  await enterForms(pick(random, formsOfBooking(booking)), booking.day, isToldAnew);
  return booking;
}

function truthOf(bookings: readonly Booking[], touched: readonly Touched[]) {
  const alive = bookings.flatMap((booking) => {
    const how = touched.find((one) => one.booking === booking && one.how !== "noted")?.how;
    // A cancellation of a touched row is told after the touch, as touchRow passes over rows
    // already cancelled. It therefore outweighs what the user has corrected.
    const isGone = how === "deleted" || bookings.some(({ takesBack }) => takesBack === booking);
    if (booking.takesBack || isGone) return [];
    return how ? { ...booking, ...CORRECTED[booking.kind] } : booking;
  });
  // Each share sold gains 10, so a sale of 6 adds 60. Every purchase costs 50 a share, so it
  // doesn't matter which shares are sold.
  const sold = alive.filter(({ quantity }) => quantity < 0);
  return {
    shares: sum(alive.map(({ quantity }) => quantity)),
    cashEur: sum(alive.map(({ amountEur }) => amountEur)),
    dividendsEur: sum(alive.filter(({ kind }) => kind === "dividend").map((one) => one.amountEur)),
    gainsEur: sum(sold.map(({ quantity }) => -quantity * (PRICES.sold - PRICES.bought))),
  };
}

function shown() {
  const { shares, cashEur, boxes } = figuresOf("cto", 2025);
  const [[quantity, costEur] = [0, 0]] = Object.values(shares);
  expect(costEur).toBe(Number(quantity) * 50);
  return {
    shares: quantity,
    cashEur,
    dividendsEur: boxes["2DC"] ?? 0,
    gainsEur: boxes["3VG"] ?? 0,
  };
}

const nameOf = ({ id, kind, amountEur, day, takesBack }: Booking) =>
  `${id} ${takesBack ? `takes back ${takesBack.id}` : `${kind} of ${amountEur} €, ${day}`}`;

async function tellHistory(broker: Broker, seed: number): Promise<void> {
  // The whole story draws from this one generator. A draw added, removed or moved changes those
  // after it, and with them the story behind a seed.
  const random = randomOf(seed);
  const months = 2 + random(3);
  const bookings = bookingsOf(random, broker, months);
  const files = filesOf(random, months);
  const isTouched = random(2) === 0;
  const story: string[] = [];
  const touched: Touched[] = [];
  const told = new Set<Booking>();
  const typed = new Set<Booking>();
  // May equal the number of files, and then no holdings are typed. Nor are they in a story with
  // touched rows, as the figures typed come from the bookings alone.
  const listedBefore = isTouched ? -1 : random(files.length + 1);
  await startWithEmptyAccount();
  for (const [place, [first, last]] of files.entries()) {
    const own =
      random(2) === 0
        ? await typeOperation(random, new Set([...told, ...typed]), bookings)
        : undefined;
    if (own) {
      typed.add(own);
      story.push(`typed: ${nameOf(own)}`);
    }
    if (place === listedBefore) {
      // These are the figures after all files, typed under a day later than any booking. The files
      // read afterwards must explain them, not add to them.
      const { shares, cashEur } = truthOf(bookings, []);
      const held = new Map(shares ? [[EXAMPLE, { quantity: shares, costEur: shares * 50 }]] : []);
      await typeFigures(
        { shares: held, cashEur, contributionsEur: 0, gains: new Map() },
        "2025-08-20",
      );
      story.push(`typed: ${shares} shares held`);
    }
    await readFile(textOf(broker, bookings, [first, last]));
    const ofFile = bookings.filter(({ month }) => month >= first && month <= last);
    for (const booking of ofFile) told.add(booking);
    story.push(`file: ${ofFile.map(nameOf).join(", ")}`);
    const one =
      isTouched && random(2) === 0 ? await touchRow(random, [...told], bookings) : undefined;
    if (!one) continue;
    touched.push(one);
    story.push(`${one.how}: ${nameOf(one.booking)}`);
  }
  expect(shown(), story.join("\n")).toEqual(truthOf(bookings, touched));
}

const SEEDS = Array.from({ length: 20 }, (_, index) => index + 1);

describe.each(Object.entries(BROKERS))("%s changes his mind", (_name, broker) => {
  test.each(SEEDS)("seed %i", (seed) => tellHistory(broker, seed));
});
