/*
 * Writes random booking histories as the CSV files of several brokers, reads them into an empty
 * account and compares what the account then shows with figures worked out from the bookings
 * themselves. A broker's entry turns one booking into rows, filesOf cuts the history into files
 * that may overlap and shuffles them, and shown gathers the result. One seeded generator drives
 * the history and the cutting, so a failing seed can be run again. The account has to be emptied
 * before each seed, or histories would mix.
 */
import { afterEach, expect, test, vi } from "vitest";
import { addDays } from "../core/format/calendar";
import { roundCents, sum } from "../core/format/numbers";
import { isDividend } from "../core/journal/families";
import {
  type Booking,
  bookedHistory,
  figuresOfBookings,
  type Habits,
} from "../testing/bookedHistories";
import { currentHoldings } from "../testing/holdings";
import { figuresOf } from "../testing/importedFiles";
import { pick, type Random, randomOf, shuffled } from "../testing/random";
import { readFile, startWithEmptyAccount } from "../testing/tellApplication";

/*
 * Random histories of brokers who change their mind, in files that may begin and end anywhere, in any order.
 */

vi.mock(import("../core/market/marketData"), async (importOriginal) => {
  // Imported inside the factory because vi.mock is hoisted above the file's imports. The spread
  // order matters too: known market exports replace the real ones of the same name, and the others
  // stay real.
  const { knownMarket } = await import("../testing/knownMarket");
  return { ...(await importOriginal()), ...knownMarket };
});
afterEach(() => vi.useRealTimers());

/**
 * The Habits part goes to bookedHistory; the rest shapes the file. rowsOf gives a list because a
 * booking may take two rows, one or none. It must answer each kind its broker lists, since a kind
 * it passes over would be missing from the files while the comparison still runs over all
 * bookings.
 */
interface Broker extends Habits {
  header: string;
  isNewestFirst?: true;
  /** `last`: the day until which the file tells. */
  rowsOf: (booking: Booking, last: string, all: readonly Booking[]) => string[];
}

/**
 * Depends on the name alone, so files that repeat a booking agree on the security. AB is padded to
 * AB00 and gives FR00000AB001, twelve characters. Names alike in their first four characters would
 * share an ISIN, and the last digit is a fixed 1, not a computed check digit.
 */
const isinOf = (name: string) =>
  `FR00000${name.padEnd(4, "0").slice(0, 4)}1`.replace(/[^A-Z0-9]/g, "0");
/**
 * 2025-03-04 becomes 04/03/2025 here and 04-03-2025 below.
 */
const slashed = (day: string) => day.split("-").reverse().join("/");
const dashed = (day: string) => day.split("-").reverse().join("-");

const BROKERS: Record<string, Broker> = {
  fortuneo: {
    header:
      "libellé;Opération;Place;Date;Qté;Prix d'éxé;Montant brut;Courtage/Prélèvement;Montant net;Devise;",
    isNewestFirst: true,
    kinds: ["trade", "trade", "trade", "cancelled", "exchange", "dividend", "dividendBack"],
    rowsOf(one) {
      // The amounts come in the order price, gross, tax, net. The quantity loses its sign, so
      // direction is told by the operation's words and the signed amounts. Quantities must be
      // whole, as .0 is appended, and amounts are rounded to one decimal.
      const row = (name: string, operation: string, quantity: number, amounts: number[]) => {
        const [price, gross, tax, net] = amounts.map((amount) => amount.toFixed(1));
        return `${name};${operation};Euronext;${slashed(one.day)};${Math.abs(quantity)}.0;${price};${gross};${tax};${net};EUR;`;
      };
      if (one.kind === "trade" || one.kind === "cancelled") {
        const { name, quantity, priceEur } = one.trade;
        // Buying 5 at 20 gives -100 and its cancellation 100. The quantity of a cancelled booking
        // is still that of the order, so the wording below names the order's own direction after
        // ANNUL.
        const amount = -quantity * priceEur * (one.kind === "trade" ? 1 : -1);
        const operation = quantity > 0 ? "Achat Comptant" : "Vente comptant";
        const told = one.kind === "trade" ? operation : `ANNUL. ${operation}`;
        return [row(name, told, quantity, [priceEur, amount, 0, amount])];
      }
      // Both sides carry the same words, no amounts and an unsigned quantity, so no column says
      // which share went and which came.
      if (one.kind === "exchange") {
        const told = "OST de mutation - Echange automatique";
        const rows = [one.went, one.came].map((side) =>
          row(side.name, told, side.quantity, [0, 0, 0, 0]),
        );
        // Odd ids swap the two sides, so both orders occur. Reversing a file turns the bookings
        // round but not the rows within one, so this order survives it.
        return one.id % 2 === 0 ? rows : rows.toReversed();
      }
      if (one.kind !== "dividend" && one.kind !== "dividendBack") return [];
      const { name, grossEur, taxEur } = one.dividend;
      // With 100 gross and 30 of tax the row tells 100, -30 and 70; taken back, it tells -100, 30
      // and -70. The quantity of 10 is a filler, not taken from the booking.
      const sign = one.kind === "dividend" ? 1 : -1;
      const told = `${sign > 0 ? "" : "ANNUL. "}Encaissement coupons intérêt/dividende`;
      return [
        row(name, told, 10, [0, sign * grossEur, -sign * taxEur, sign * (grossEur - taxEur)]),
      ];
    },
  },
  swissquote: {
    header:
      "Date;Order #;Transaction;Symbol;Name;ISIN;Quantity;Unit price;Costs;Accrued Interest;Net Amount;Balance;Currency",
    isNewestFirst: true,
    kinds: ["trade", "trade", "cancelled", "dividend"],
    rowsOf(one, last, all) {
      const row = (
        order: number,
        type: string,
        name: string,
        [quantity = 0, price = 0, costs = 0, net = 0],
      ) =>
        `${dashed(one.day)} 09:00:00;${10_000_000 + order};${type};${name};${name} SA;${isinOf(name)};${Math.abs(quantity)}.0;${price.toFixed(2)};${costs.toFixed(2)};0.00;${net.toFixed(2)};0;EUR`;
      if (one.kind === "trade") {
        const { name, quantity, priceEur } = one.trade;
        // A trade reads as reversed only if its cancellation falls within the days of this file.
        // The same order can therefore be a Buy in a file that ends earlier and a Purchase
        // (Reversed) in a later one, under the same order number.
        const isBack = all.some(
          (other) => other.kind === "cancelled" && other.tradeId === one.id && other.day <= last,
        );
        const type =
          quantity > 0
            ? isBack
              ? "Purchase (Reversed)"
              : "Buy"
            : isBack
              ? "Sale (Reversed)"
              : "Sell";
        return [row(one.id, type, name, [quantity, priceEur, 0, -quantity * priceEur])];
      }
      if (one.kind === "cancelled") {
        const { name, quantity, priceEur } = one.trade;
        const type = `Reversal (${quantity > 0 ? "Purchase" : "Sale"})`;
        // Takes the order number of the trade it cancels, not its own id, which ties the two rows
        // together. The net amount is the trade's with the sign turned.
        return [row(one.tradeId, type, name, [quantity, priceEur, 0, quantity * priceEur])];
      }
      if (one.kind !== "dividend") return [];
      const { name, grossEur, taxEur } = one.dividend;
      // The tax stands in the costs column: 100 gross with 30 of tax is a price of 100.00, costs
      // of 30.00 and a net amount of 70.00.
      return [row(one.id, "Dividend", name, [1, grossEur, taxEur, grossEur - taxEur])];
    },
  },
  saxo: {
    header:
      "ID client;Compte ID;Date d'opération;Date de valeur;Type;Événement;Montant comptabilisé;Taux de change;Ordre ID;Code ISIN de l'instrument;Devise de l'instrument;Symbole;Instrument",
    isNewestFirst: true,
    hasNoTaxes: true,
    kinds: [
      "trade",
      "trade",
      "trade",
      "cancelled",
      "merger",
      "merger",
      "sent",
      "dividend",
      "dividendBack",
    ],
    rowsOf(one) {
      // Rows of corporate actions leave the order number blank. The others use the booking's own
      // id, so a cancellation has another number than its trade.
      const row = (type: string, event: string, amount: number, name: string, hasOrder = true) =>
        `1;1EUR;${one.day};${one.day};${type};${event};${amount};1;${hasOrder ? 7000 + one.id : ""};${isinOf(name)};EUR;${name}:xpar;${name} SA`;
      if (one.kind === "trade") {
        const { name, quantity, priceEur } = one.trade;
        const word = quantity > 0 ? "Acheter" : "Vendre";
        // A sale keeps its minus, as in Vendre -5 @ 20,00 EUR with an amount of 100. The ,00 is
        // fixed text, so prices must be whole euros.
        return [
          row("Opération", `${word} ${quantity} @ ${priceEur},00 EUR`, -quantity * priceEur, name),
        ];
      }
      if (one.kind === "cancelled") {
        const { name, quantity, priceEur } = one.trade;
        // Cancelling a purchase of 5 at 20 reads Cancel -5 @ 20,00 EUR with 100 coming back. Name,
        // quantity, price and amount are all that point to the trade.
        return [
          row(
            "Correction de l'opération",
            `Cancel ${-quantity} @ ${priceEur},00 EUR`,
            quantity * priceEur,
            name,
          ),
        ];
      }
      if (one.kind === "sent") {
        const { name, quantity } = one.shares;
        // The minus is part of the text, so the quantity sent must be positive. The price is a
        // fixed 10,00 and no cash moves.
        return [row("Opération", `Transfert sortant -${quantity} @ 10,00 EUR`, 0, name)];
      }
      // Tells the cash paid and the name, but not how many shares were given up.
      if (one.kind === "merger")
        return [row("Opération sur titres", "Fusion", one.paidEur, one.name, false)];
      if (one.kind !== "dividend" && one.kind !== "dividendBack") return [];
      const { name, grossEur, taxEur } = one.dividend;
      const sign = one.kind === "dividend" ? 1 : -1;
      const told = `Dividende en espèces${sign > 0 ? "" : " - Contre-passation"}`;
      return [row("Opération sur titres", told, sign * (grossEur - taxEur), name, false)];
    },
  },
  interactiveBrokers: {
    header: `Statement,Header,Field Name,Field Value
Trades,Header,DataDiscriminator,Asset Category,Currency,Symbol,Date/Time,Quantity,T. Price,C. Price,Proceeds,Comm/Fee,Basis,Realized P/L,MTM P/L,Code
Dividends,Header,Currency,Date,Description,Amount
Withholding Tax,Header,Currency,Date,Description,Amount,Code`,
    hasOneTax: true,
    kinds: ["trade", "dividend", "dividendBack", "tax", "tax"],
    rowsOf(one) {
      if (one.kind === "trade") {
        const { name, quantity, priceEur } = one.trade;
        return [
          `Trades,Data,Order,Stocks,EUR,${name},"${one.day}, 10:00:00",${quantity},${priceEur},${priceEur},${-quantity * priceEur},0,0,0,0,O`,
        ];
      }
      // Lets through dividends, their reversals and separate tax bookings, which all carry the
      // dividend they belong to. Their rows are dated by paidOn, while filesOf chooses them by the
      // day of booking, so a file can tell a date outside its own range.
      if (!("dividend" in one)) return [];
      const { name, paidOn, grossEur, taxEur } = one.dividend;
      const told = `EUR,${paidOn},${name}(${isinOf(name)}) Cash Dividend EUR 0.10 per Share`;
      // Tax held back is negative and tax given back positive. Without tax there is no row at all;
      // -0 counts as 0 here.
      const taxRow = (amount: number) =>
        amount === 0 ? [] : [`Withholding Tax,Data,${told} - US Tax,${amount},`];
      if (one.kind === "tax") return taxRow(-one.taxEur);
      const sign = one.kind === "dividend" ? 1 : -1;
      return [
        `Dividends,Data,${told} (Ordinary Dividend),${sign * grossEur}`,
        ...taxRow(-sign * taxEur),
      ];
    },
  },
  tradeRepublic: {
    header:
      "datetime,date,account_type,category,type,asset_class,name,symbol,shares,price,amount,fee,tax,currency,original_amount,original_currency,fx_rate,description,transaction_id,counterparty_name,counterparty_iban,payment_reference,mcc_code",
    kinds: ["trade", "trade", "cancelled", "sent", "dividend", "dividendBack"],
    rowsOf(one) {
      // Figures left out stay blank. The timestamp keeps the day of booking even where the date
      // column is given another day, as for dividends.
      const row = (type: string, name: string, figures: (number | string)[], day = one.day) => {
        const [shares = "", price = "", amount = "", tax = ""] = figures;
        return `${one.day}T09:00:00.000Z,${day},DEFAULT,X,${type},STOCK,${name},${isinOf(name)},${shares},${price},${amount},,${tax},EUR,,,,,i${one.id},,,,`;
      };
      if (one.kind === "trade" || one.kind === "cancelled") {
        const { name, quantity, priceEur } = one.trade;
        const type = `${quantity > 0 ? "BUY" : "SELL"}${one.kind === "trade" ? "" : "_CANCELLED"}`;
        // A cancelled purchase of 5 at 20 tells -5 shares and an amount of 100.
        const shares = one.kind === "trade" ? quantity : -quantity;
        return [row(type, name, [shares, priceEur, -shares * priceEur])];
      }
      if (one.kind === "sent")
        return [row("FREE_RECEIPT", one.shares.name, [-one.shares.quantity])];
      if (one.kind !== "dividend" && one.kind !== "dividendBack") return [];
      const { name, grossEur, taxEur, paidOn } = one.dividend;
      const sign = one.kind === "dividend" ? 1 : -1;
      // Without tax the product is 0 or -0, and the column stays blank instead of showing a zero.
      return [row("DIVIDEND", name, ["", "", sign * grossEur, -sign * taxEur || ""], paidOn)];
    },
  },
  degiro: {
    header: "Date,Heure,Date de,Produit,Code ISIN,Description,FX,Mouvements,,Solde,,ID Ordre",
    isNewestFirst: true,
    kinds: ["dividend", "dividendBack", "tax", "tax"],
    rowsOf(one) {
      if (!("dividend" in one)) return [];
      const { name, paidOn, grossEur, taxEur } = one.dividend;
      // The amount is quoted because its decimal comma would otherwise split the column. The first
      // date is the day of booking, the third column the day of payment.
      const row = (told: string, amount: number) =>
        amount === 0
          ? []
          : [
              `${dashed(one.day)},07:10,${dashed(paidOn)},${name} SA,${isinOf(name)},${told},,EUR,"${amount.toFixed(2).replace(".", ",")}",EUR,"0,00",`,
            ];
      if (one.kind === "tax") return row("Impôts sur dividende", -one.taxEur);
      const sign = one.kind === "dividend" ? 1 : -1;
      return [...row("Dividende", sign * grossEur), ...row("Impôts sur dividende", -sign * taxEur)];
    },
  },
};

function shown() {
  const { shares, cashEur, boxes } = figuresOf("cto", 2025);
  // Names are dropped, so the order has to come from the figures: cost first, then quantity. A
  // cost that is no number makes the first difference NaN, which falls through to the quantity.
  const held = Object.values(shares).sort(
    ([one = 0, a = 0], [other, b]) => Number(a) - Number(b) || one - other,
  );
  const taxes = currentHoldings().journal.map((entry) =>
    isDividend(entry) ? (entry.withholdingTaxEur ?? 0) : 0,
  );
  // gainEur is a matcher on the received side, which toEqual honours on either side. With one
  // digit of precision a difference must stay below 0.05: 12.34 passes for 12.30, 12.40 does not.
  return {
    shares: held,
    cashEur,
    // Two ways of rounding.
    gainEur: expect.closeTo((boxes["3VG"] ?? 0) - (boxes["3VH"] ?? 0), 1),
    dividendsEur: boxes["2DC"] ?? 0,
    taxEur: roundCents(sum(taxes)),
  };
}

/** Together they tell all, and some of it twice. */
function filesOf(random: Random, broker: Broker, bookings: readonly Booking[]): string[] {
  const days = bookings.map(({ day }) => day);
  // Takes the bookings to be sorted oldest first and not empty; the test makes no files for an
  // empty history.
  const [start = "", end = ""] = [days[0], days.at(-1)];
  const [cut = "", other = ""] = [pick(random, days), pick(random, days)];
  // Both ends are included, and ISO days compare rightly as text. A range that ends before it
  // begins, or holds no rows, gives no file rather than a bare header.
  const fileOf = (first: string, last: string) => {
    const ofFile = bookings.filter(({ day }) => first <= day && day <= last);
    const rows = ofFile.map((one) => broker.rowsOf(one, last, bookings));
    const lines = (broker.isNewestFirst ? rows.toReversed() : rows).flat();
    return lines.length > 0 ? [[broker.header, ...lines].join("\n")] : [];
  };
  const whole = fileOf(start, end);
  // The second piece starts a day after the cut, so each booking is in exactly one piece. With
  // days 3, 5 and 9 and a cut at 5, they tell 3 to 5 and 6 to 9.
  const pieces = [...fileOf(start, cut), ...fileOf(addDays(cut, 1), end)];
  // The first choice covers the whole history either way; the other two can only repeat it. A file
  // from cut to other may begin inside the first piece, and is absent if other lies earlier.
  return shuffled(random, [
    ...(random(3) === 0 ? whole : pieces),
    ...(random(2) === 0 ? whole : []),
    ...(random(2) === 0 ? [...pieces, ...fileOf(cut, other)] : []),
  ]);
}

const SEEDS = Array.from({ length: 15 }, (_, index) => index + 1);

test.each(Object.entries(BROKERS))("%s", async (_, broker) => {
  for (const seed of SEEDS) {
    // History, cuts and shuffling draw from this generator in turn, so one more or one fewer draw
    // changes what a seed stands for.
    const random = randomOf(seed);
    const bookings = bookedHistory(random, broker, 3 + random(7));
    const files = bookings.length > 0 ? filesOf(random, broker, bookings) : [];
    await startWithEmptyAccount();
    // One at a time, since each file has to meet the journal the previous ones left.
    for (const file of files) await readFile(file);
    expect(shown(), [`seed ${seed}`, ...files].join("\n\n")).toEqual(figuresOfBookings(bookings));
  }
});
