/*
 * Turns the foreign amounts of a parsed file into euros. withRatesOfDay picks out the entries that
 * carry amountsIn, asks the market once per currency and day, then settles a rate entry by entry:
 * eurRate first, then givenRate in the direction that fits, then the market's. An entry left
 * without a rate keeps its figures under its own currency, and notices of both outcomes go ahead
 * of the file's own warnings.
 */
import { fetchRateOfDay } from "../../../core/market/rateOfDay";
import { i18n } from "../../../i18n/i18n";
import type { ImportedTransaction, ImportMessage, ParseResult } from "../records";

const AMOUNTS = [
  "amountEur",
  "feeEur",
  "valueEur",
  "withholdingTaxEur",
  "socialTaxEur",
  "advancedIncomeTaxEur",
  "fxRate",
] as const;

/** The entry in EUR. */
function converted(entry: ImportedTransaction, rate: number): ImportedTransaction {
  // The three fields go once they are used: an entry without amountsIn is passed over, so a second
  // run cannot multiply it again.
  const { amountsIn = "EUR", givenRate: _, eurRate: __, ...told } = entry;
  const amounts = told as Partial<Record<(typeof AMOUNTS)[number], number>>;
  // fxRate is scaled with the amounts: 0.9 at a rate of 0.5 becomes 0.45, so it leads from the
  // instrument's currency to euros. Absent fields stay absent.
  const inEur = Object.fromEntries(
    AMOUNTS.flatMap((name) => (amounts[name] === undefined ? [] : [[name, amounts[name] * rate]])),
  );
  const isNamed = "deviseInstrument" in told && told.deviseInstrument !== undefined;
  const currency = !isNamed && { deviseInstrument: amountsIn, fxRate: rate };
  return { ...told, ...inEur, ...currency } as ImportedTransaction;
}

/** Without any rate the amounts stay, in a currency of their own that says so. */
function unconverted(entry: ImportedTransaction): ImportedTransaction {
  const marked = converted(entry, 1);
  // With no instrument currency named, converted has already set amountsIn and a rate of 1.
  // Otherwise the local figures move into amountsIn here: a priceLocal of 100 at 0.5 becomes 50 at
  // 1.
  if (!("fxRate" in marked) || marked.fxRate === 1) return marked;
  const { fxRate = 1 } = marked;
  const price = "priceLocal" in marked && { priceLocal: marked.priceLocal * fxRate };
  const local = "amountLocal" in marked && { amountLocal: marked.amountLocal * fxRate };
  const currency = { deviseInstrument: entry.amountsIn, fxRate: 1 };
  return { ...marked, ...price, ...local, ...currency } as ImportedTransaction;
}

function noticeOf(entries: readonly ImportedTransaction[], name: string): ImportMessage[] {
  if (entries.length === 0) return [];
  const currencies = [...new Set(entries.map(({ amountsIn }) => amountsIn))].sort().join(", ");
  const values = { count: entries.length, currencies };
  return [{ row: 0, reason: i18n.t(`brokerImport.rates.${name}`, values) }];
}

/** Of the others a unit is worth less. */
const WORTH_MORE_THAN_A_EURO = ["GBP", "CHF"];

/** Files give a rate one way or the other: the market's says which it is. */
function rateOfFile(given: number, currency: string, ofMarket: number | null): number {
  const usual = WORTH_MORE_THAN_A_EURO.includes(currency) ? 100 : 0.01;
  // Logarithms make twice and half equally far. With 1.25 given for USD and no market rate, 0.8
  // lies nearer to 0.01 than 1.25 does, so 0.8 is taken.
  const distance = (rate: number) => Math.abs(Math.log(rate / (ofMarket || usual)));
  return distance(given) <= distance(1 / given) ? given : 1 / given;
}

/** Gives foreign amounts the file's own exchange rate, or else that of their day. */
export async function withRatesOfDay(result: ParseResult): Promise<ParseResult> {
  const foreign = result.transactions.filter(({ amountsIn }) => amountsIn);
  if (foreign.length === 0) return result;
  const keyOf = ({ amountsIn = "", date }: ImportedTransaction) =>
    `${amountsIn} ${date.slice(0, 10)}`;
  const rates = new Map<string, number | null>();
  await Promise.all(
    [...new Set(foreign.map(keyOf))].map(async (key) => {
      const [currency = "", day = ""] = key.split(" ");
      rates.set(key, await fetchRateOfDay(currency, day));
    }),
  );
  const rateOf = (entry: ImportedTransaction) => {
    const { givenRate = 0, eurRate, amountsIn = "" } = entry;
    if (eurRate) return eurRate;
    const ofMarket = rates.get(keyOf(entry)) ?? null;
    return givenRate > 0 ? rateOfFile(givenRate, amountsIn, ofMarket) : ofMarket;
  };
  return {
    ...result,
    transactions: result.transactions.map((entry) => {
      if (!entry.amountsIn) return entry;
      const rate = rateOf(entry);
      // A rate of null or 0 counts as none.
      return rate ? converted(entry, rate) : unconverted(entry);
    }),
    warnings: [
      ...noticeOf(
        foreign.filter((entry) => !rateOf(entry)),
        "missing",
      ),
      ...noticeOf(
        foreign.filter((entry) => !entry.givenRate && !entry.eurRate && rateOf(entry)),
        "ofDay",
      ),
      ...result.warnings,
    ],
  };
}
