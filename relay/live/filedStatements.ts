import { withTimeout } from "../../src/core/format/async";
import {
  type Fields,
  fieldsOf,
  listOf,
  numberOf,
  textOf,
} from "../../src/core/market/serviceValues";
import type { PublishedStatements } from "../quotes/statements";
import type { RegisterHosts } from "./filings";
import type { ReadRegister } from "./filingsRegister";
import type { Remember } from "./memoryCache";

const DAY_MS = 86_400_000;
/** The page waits 25 seconds; a register that is slower is known the next time. */
const ANSWER_MS = 15_000;
/** More bars than these can't be told apart. */
const QUARTERS_SHOWN = 20;
/** These tell which years are a company's own: other reports also give the twelve months before them. */
const YEARLY_FORMS = /^(10-K|20-F|40-F)/;

/** Names of one figure in the order in which they are believed; those at the end are international. */
const ITEMS = {
  revenue: ["Revenues", "RevenuesNetOfInterestExpense"],
  /** A bank may file its revenue in two parts alone. */
  netInterest: ["InterestIncomeExpenseNet"],
  otherThanInterest: ["NoninterestIncome"],
  /** Of a bank, these are its fees alone. */
  sales: [
    "RevenueFromContractWithCustomerExcludingAssessedTax",
    "RevenueFromContractWithCustomerIncludingAssessedTax",
    "SalesRevenueNet",
    "SalesRevenueGoodsNet",
    "Revenue",
    "RevenueFromContractsWithCustomers",
  ],
  operatingIncome: ["OperatingIncomeLoss", "ProfitLossFromOperatingActivities"],
  netIncome: ["NetIncomeLoss", "ProfitLossAttributableToOwnersOfParent", "ProfitLoss"],
  totalAssets: ["Assets"],
  totalLiabilities: ["Liabilities"],
  /** With what others hold of its subsidiaries. */
  wholeEquity: [
    "StockholdersEquityIncludingPortionAttributableToNoncontrollingInterest",
    "Equity",
    "StockholdersEquity",
  ],
  equity: ["StockholdersEquity", "EquityAttributableToOwnersOfParent", "Equity"],
  operatingCashFlow: [
    "NetCashProvidedByUsedInOperatingActivities",
    "NetCashProvidedByUsedInOperatingActivitiesContinuingOperations",
    "CashFlowsFromUsedInOperatingActivities",
  ],
  investment: [
    "PaymentsToAcquirePropertyPlantAndEquipment",
    "PaymentsToAcquireProductiveAssets",
    "PurchaseOfPropertyPlantAndEquipmentClassifiedAsInvestingActivities",
  ],
} as const;

/** By last day. */
type Figures = ReadonlyMap<string, number>;

interface FiledFact {
  /** A balance has none. */
  start: string | null;
  end: string;
  value: number;
  /** A yearly report gives it too, then or later. */
  isInYearlyReport: boolean;
}

interface FiledStatementsSettings {
  register: RegisterHosts;
  readRegister: ReadRegister;
  remember: Remember;
}

/** What companies listed in the United States have filed themselves, over all their years there. */
export function createFiledStatements({
  register,
  readRegister,
  remember,
}: FiledStatementsSettings) {
  const companyNumbers = () =>
    remember("listed companies", 24 * 3_600_000, async () => {
      const list = JSON.parse(await readRegister(`${register.texts}/files/company_tickers.json`));
      const rows = Object.values(fieldsOf(list)).map(fieldsOf);
      return new Map(rows.map(({ ticker, cik_str }) => [textOf(ticker), numberOf(cik_str)]));
    });

  const factsOf = (number: number) =>
    remember(`facts ${number}`, 12 * 3_600_000, async () => {
      const name = `CIK${String(number).padStart(10, "0")}`;
      const address = `${register.lists}/api/xbrl/companyfacts/${name}.json`;
      const { facts } = fieldsOf(JSON.parse(await readRegister(address)));
      return readFiledStatements(facts);
    });

  return async (symbol: string, period: string): Promise<PublishedStatements | null> => {
    if (!/^[A-Z]+(-[A-Z])?$/.test(symbol)) return null; // listed elsewhere
    const read = async () => {
      const number = (await companyNumbers()).get(symbol);
      return number ? factsOf(number) : null;
    };
    const filed = await withTimeout(read(), ANSWER_MS);
    return filed && { ...filed[period === "quarterly" ? "quarterly" : "annual"], ticker: symbol };
  };
}

type Filed = Omit<PublishedStatements, "ticker">;

export function readFiledStatements(facts: unknown): Record<"annual" | "quarterly", Filed> {
  const taxonomies = ["us-gaap", "ifrs-full"].map((name) => fieldsOf(fieldsOf(facts)[name]));
  const devise = currencyOf(taxonomies);
  const read = (item: keyof typeof ITEMS, valuesOf: (facts: FiledFact[]) => Figures) => {
    const figures = new Map<string, number>();
    for (const name of ITEMS[item]) {
      const filed = taxonomies.flatMap((taxonomy) => filedFacts(taxonomy[name], devise));
      for (const [end, value] of valuesOf(filed)) if (!figures.has(end)) figures.set(end, value);
    }
    return figures;
  };

  const statementsBy = (flowsOf: typeof yearlyFlows, periodsShown: number): Filed => {
    const ofBank = sum(read("netInterest", flowsOf), read("otherThanInterest", flowsOf));
    const revenue = new Map([...read("sales", flowsOf), ...ofBank, ...read("revenue", flowsOf)]);
    const operatingIncome = read("operatingIncome", flowsOf);
    const netIncome = read("netIncome", flowsOf);
    const cashFlow = read("operatingCashFlow", flowsOf);
    const investment = read("investment", flowsOf);
    const assets = read("totalAssets", balances);
    const liabilities = read("totalLiabilities", balances);
    const equity = read("equity", balances);
    const wholeEquity = read("wholeEquity", balances);
    const ends = [...new Set([...revenue.keys(), ...netIncome.keys()])].sort().slice(-periodsShown);
    const rowsWith = <Row>(known: readonly Figures[], rowOf: (date: string) => Row) =>
      ends.filter((date) => known.some((figures) => figures.has(date))).map(rowOf);
    const at = (figures: Figures, date: string) => figures.get(date) ?? null;
    return {
      resultat: rowsWith([revenue, operatingIncome, netIncome], (date) => ({
        date,
        revenue: at(revenue, date),
        operatingIncome: at(operatingIncome, date),
        netIncome: at(netIncome, date),
      })),
      bilan: rowsWith([assets, liabilities, equity], (date) => ({
        date,
        totalAssets: at(assets, date),
        // Many companies file the sum of both sides alone.
        totalLiabilities: at(liabilities, date) ?? difference(assets, wholeEquity, date),
        equity: at(equity, date),
      })),
      tresorerie: rowsWith([cashFlow], (date) => ({
        date,
        operatingCashFlow: at(cashFlow, date),
        freeCashFlow: difference(cashFlow, investment, date),
      })),
      devise,
      source: "edgar",
    };
  };
  return {
    annual: statementsBy(yearlyFlows, Number.POSITIVE_INFINITY),
    quarterly: statementsBy(quarterlyFlows, QUARTERS_SHOWN),
  };
}

function sum(one: Figures, other: Figures): Figures {
  const both = [...one].filter(([date]) => other.has(date));
  return new Map(both.map(([date, value]) => [date, value + (other.get(date) ?? 0)]));
}

function difference(from: Figures, less: Figures, date: string): number | null {
  const [whole, part] = [from.get(date), less.get(date)];
  return whole === undefined || part === undefined ? null : whole - part;
}

/** The currency of the latest balance: a company may have changed it. */
function currencyOf(taxonomies: readonly Fields[]): string {
  const units = taxonomies.flatMap((taxonomy) =>
    Object.entries(fieldsOf(fieldsOf(taxonomy.Assets).units)),
  );
  const lastEnd = (rows: unknown) => textOf(fieldsOf(listOf(rows).at(-1)).end) ?? "";
  return units.toSorted((a, b) => lastEnd(b[1]).localeCompare(lastEnd(a[1])))[0]?.[0] ?? "";
}

/** Each figure as it was first published, whatever was said of it in later years. */
function filedFacts(item: unknown, currency: string): FiledFact[] {
  const rows = listOf(fieldsOf(fieldsOf(item).units)[currency]).map(fieldsOf);
  const filedOn = (row: Fields) => textOf(row.filed) ?? "";
  const first = new Map<string, FiledFact>();
  for (const row of rows.toSorted((a, b) => filedOn(a).localeCompare(filedOn(b)))) {
    const [start, end, value] = [textOf(row.start), textOf(row.end), numberOf(row.val)];
    const span = `${start} ${end}`;
    if (!end || value === null) continue;
    const fact = first.get(span) ?? { start, end, value, isInYearlyReport: false };
    fact.isInYearlyReport ||= YEARLY_FORMS.test(textOf(row.form) ?? "");
    first.set(span, fact);
  }
  return [...first.values()];
}

const daysBetween = (from: string, to: string) => (Date.parse(to) - Date.parse(from)) / DAY_MS;
const lastsAYear = (days: number) => days > 340 && days < 390; // some count in whole weeks
const lastsAQuarter = (days: number) => days > 75 && days < 105;

function balances(facts: readonly FiledFact[]): Figures {
  return new Map(facts.filter(({ start }) => !start).map(({ end, value }) => [end, value]));
}

function yearlyFlows(facts: readonly FiledFact[]): Figures {
  const yearly = facts.filter(
    ({ start, end, isInYearlyReport }) =>
      start && lastsAYear(daysBetween(start, end)) && isInYearlyReport,
  );
  return new Map(yearly.map(({ end, value }) => [end, value]));
}

/** The last quarter of a year and most cash flows are only filed as part of a longer time. */
function quarterlyFlows(facts: readonly FiledFact[]): Figures {
  const figures = new Map<string, number>();
  for (const whole of facts) {
    const earlier = facts.find(
      (part) =>
        whole.start &&
        part.start === whole.start &&
        lastsAQuarter(daysBetween(part.end, whole.end)),
    );
    if (earlier) figures.set(whole.end, whole.value - earlier.value);
  }
  for (const { start, end, value } of facts) {
    if (start && lastsAQuarter(daysBetween(start, end))) figures.set(end, value);
  }
  return figures;
}
