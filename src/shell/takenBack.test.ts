import { afterEach, describe, expect, test, vi } from "vitest";
import { isDividend, isTrade } from "../core/journal/families";
import type { Transaction } from "../core/journal/records";
import { transactionStore } from "../core/journal/transactionStore";
import { editedEntry } from "../features/journal/form/editedEntry";
import { transactionToFormState } from "../features/journal/form/manualTxForm";
import { interactiveBrokers } from "../testing/brokerFiles/interactiveBrokers";
import { currentHoldings } from "../testing/holdings";
import { figuresOf } from "../testing/importedFiles";
import { enter, readFile, remove, startWithEmptyAccount } from "../testing/tellApplication";

/*
 * A broker takes back in a later file what an earlier one has told, and may tell it anew. In whatever order
 * and pieces the files are read, what he says last counts.
 */

vi.mock(import("../core/market/marketData"), async (importOriginal) => {
  const { knownMarket } = await import("../testing/knownMarket");
  return { ...(await importOriginal()), ...knownMarket };
});
afterEach(() => vi.useRealTimers());

const ISIN = "IE00000000E1";

/** The table's rows under the header; the newest stands first where the broker has it so. */
const fileOf =
  (header: string, isNewestFirst = false) =>
  (rows: readonly string[]) =>
    [header, ...(isNewestFirst ? rows.toReversed() : rows)].join("\n");

const IBKR = fileOf(
  `${interactiveBrokers.header}\nFinancial Instrument Information,Data,Stocks,EXM,EXAMPLE,1,${ISIN}`,
);
const ibkrDividend = (amount: number) =>
  `Dividends,Data,EUR,2025-03-14,EXM(${ISIN}) Cash Dividend EUR 0.10 per Share (Ordinary Dividend),${amount}`;
const ibkrTax = (amount: number) =>
  `Withholding Tax,Data,EUR,2025-03-14,EXM(${ISIN}) Cash Dividend EUR 0.10 per Share - US Tax,${amount},`;
const ibkrTrade = (quantity: number, code = "O", price = 50) =>
  `Trades,Data,Order,Stocks,EUR,EXM,"2025-03-14, 10:00:00",${quantity},${price},${price},${-quantity * price},0,0,0,0,${code}`;

const TRADE_REPUBLIC = fileOf(
  "datetime,date,account_type,category,type,asset_class,name,symbol,shares,price,amount,fee,tax,currency,original_amount,original_currency,fx_rate,description,transaction_id,counterparty_name,counterparty_iban,payment_reference,mcc_code",
);
/** `told`: the day of the first payment, where the row names that one. */
const trRow = (id: string, day: string, [type, ...figures]: (string | number)[], told = day) => {
  const category = type === "DIVIDEND" ? "CASH" : "TRADING";
  const [shares = "", price = "", amount = "", tax = ""] = figures;
  return `${day}T09:00:00.000Z,${told},DEFAULT,${category},${type},STOCK,Example,${ISIN},${shares},${price},${amount},,${tax},EUR,,,,,${id},,,,`;
};

const STATEMENT = fileOf("Date,Type,ISIN,Name,Shares,Price,Amount,Fee,Tax,Currency,Note,Status");
const statementDividend = (amount: number) =>
  `2025-03-14,Dividend,${ISIN},Example,,,${amount},,,EUR,,Executed`;

const SAXO = fileOf(
  "ID client;Compte ID;Date d'opération;Date de valeur;Type;Événement;Montant comptabilisé;Taux de change;Ordre ID;Code ISIN de l'instrument;Devise de l'instrument;Symbole;Instrument",
  true,
);
const saxoRow = (type: string, event: string, amount: number, order: string) =>
  `1;1EUR;2025-03-14;2025-03-14;${type};${event};${amount};1;${order};${ISIN};EUR;EXM:xpar;Example`;

const FORTUNEO = fileOf(
  "libellé;Opération;Place;Date;Qté;Prix d'éxé;Montant brut;Courtage/Prélèvement;Montant net;Devise;",
  true,
);
const fortuneoRow = (operation: string, day: string, quantity: number, amount: number) =>
  `EXEMPLE;${operation};Euronext;${day}/2025;${quantity};50.0;${amount};0.0;${amount};EUR;`;

const DEGIRO = fileOf(
  "Date,Heure,Date de,Produit,Code ISIN,Description,FX,Mouvements,,Solde,,ID Ordre",
  true,
);
const degiroRow = (day: string, description: string, amount: number) =>
  `${day}-2025,09:00,14-03-2025,EXAMPLE,${ISIN},${description},,EUR,"${String(amount).replace(".", ",")}",EUR,"0,00",`;

interface Story {
  name: string;
  file: (rows: readonly string[]) => string;
  /** What each file tells. */
  first: string[];
  second: string[];
  shares?: [quantity: number, costEur: number];
  cashEur: number;
  dividendsEur?: number;
  /** The first row isn't the one that is taken back. */
  isOfLaterRow?: true;
}

const paid = { cashEur: -500, shares: [10, 500] as [number, number] };

const STORIES: Story[] = [
  {
    name: "Interactive Brokers: a dividend is booked anew with its old date",
    file: IBKR,
    first: [ibkrDividend(10)],
    second: [ibkrDividend(-10), ibkrDividend(10)],
    cashEur: 10,
    dividendsEur: 10,
  },
  {
    name: "Interactive Brokers: it is more now, and taxed",
    file: IBKR,
    first: [ibkrDividend(10), ibkrTax(-1.5)],
    second: [ibkrDividend(-10), ibkrDividend(12), ibkrTax(1.5), ibkrTax(-1.8)],
    cashEur: 10.2,
    dividendsEur: 12,
  },
  {
    name: "Interactive Brokers: a purchase is cancelled",
    file: IBKR,
    first: [ibkrTrade(10), ibkrTrade(4, "O", 51)],
    second: [ibkrTrade(-10, "Ca")],
    shares: [4, 204],
    cashEur: -204,
  },
  {
    name: "Interactive Brokers: a purchase is cancelled and booked anew",
    file: IBKR,
    first: [ibkrTrade(10)],
    second: [ibkrTrade(-10, "Ca"), ibkrTrade(10)],
    ...paid,
  },
  {
    name: "Trade Republic: a dividend is booked anew",
    file: TRADE_REPUBLIC,
    first: [trRow("a", "2025-03-14", ["DIVIDEND", "", "", 10])],
    second: [
      trRow("b", "2025-09-01", ["DIVIDEND", "", "", -10], "2025-03-14"),
      trRow("c", "2025-09-01", ["DIVIDEND", "", "", 10], "2025-03-14"),
    ],
    cashEur: 10,
    dividendsEur: 10,
  },
  {
    name: "Trade Republic: a dividend is booked anew on its day",
    file: TRADE_REPUBLIC,
    first: [trRow("a", "2025-03-14", ["DIVIDEND", "", "", 10, -1.5])],
    second: [
      trRow("b", "2025-03-14", ["DIVIDEND", "", "", -10, 1.5]),
      trRow("c", "2025-03-14", ["DIVIDEND", "", "", 10, -1.5]),
    ],
    cashEur: 8.5,
    dividendsEur: 10,
  },
  {
    name: "Trade Republic: a purchase is cancelled and made anew",
    file: TRADE_REPUBLIC,
    first: [trRow("a", "2025-03-14", ["BUY", 10, 50, -500])],
    second: [
      trRow("b", "2025-03-17", ["BUY_CANCELLED", -10, 50, 500]),
      trRow("c", "2025-03-17", ["BUY", 10, 50, -500]),
    ],
    ...paid,
  },
  {
    name: "Trade Republic's older export: a dividend is booked anew with its old date",
    file: STATEMENT,
    first: [statementDividend(10)],
    second: [statementDividend(-10), statementDividend(10)],
    cashEur: 10,
    dividendsEur: 10,
  },
  {
    name: "Saxo: a purchase is cancelled and booked anew on its old trade day",
    file: SAXO,
    first: [saxoRow("Opération", "Acheter 10 @ 50,00 EUR", -500, "77")],
    second: [
      saxoRow("Correction de l'opération", "Cancel -10 @ 50,00 EUR", 500, "78"),
      saxoRow("Opération", "Acheter 10 @ 50,00 EUR", -500, "79"),
    ],
    ...paid,
  },
  {
    name: "Fortuneo: a purchase is taken back",
    file: FORTUNEO,
    first: [
      fortuneoRow("Achat Comptant", "14/03", 4, -204),
      fortuneoRow("Achat Comptant", "14/03", 10, -500),
    ],
    second: [fortuneoRow("ANNUL. Achat Comptant", "17/03", 10, 500)],
    shares: [4, 204],
    cashEur: -204,
  },
  {
    name: "Fortuneo: a purchase is taken back and made anew",
    file: FORTUNEO,
    first: [fortuneoRow("Achat Comptant", "14/03", 10, -500)],
    second: [
      fortuneoRow("ANNUL. Achat Comptant", "17/03", 10, 500),
      fortuneoRow("Achat Comptant", "17/03", 10, -500),
    ],
    ...paid,
  },
  {
    name: "DEGIRO: a dividend's late tax is given back and charged anew",
    file: DEGIRO,
    first: [degiroRow("14-03", "Dividende", 10), degiroRow("02-05", "Impôts sur dividende", -1.5)],
    second: [
      degiroRow("02-09", "Impôts sur dividende", 1.5),
      degiroRow("03-09", "Impôts sur dividende", -1.5),
    ],
    cashEur: 8.5,
    dividendsEur: 10,
    isOfLaterRow: true,
  },
];

/** 1 and 2: the two files. 0: one that tells all. */
const ORDERS = [
  "12",
  "21",
  "120",
  "210",
  "012",
  "021",
  "1122",
  "2211",
  "1212",
  "2121",
  "00",
  "102",
  "201",
];

function shown() {
  const { shares, cashEur, boxes } = figuresOf("cto", 2025);
  return { shares: Object.values(shares), cashEur, dividendsEur: boxes["2DC"] ?? 0 };
}

const expected = ({
  shares,
  cashEur,
  dividendsEur = 0,
}: Pick<Story, "shares" | "cashEur" | "dividendsEur">) => ({
  shares: shares ? [shares] : [],
  cashEur,
  dividendsEur,
});

const textOf = ({ file, first, second }: Story, number: string) =>
  file([...(number === "2" ? [] : first), ...(number === "1" ? [] : second)]);

test.each(STORIES)("$name", async (story) => {
  for (const order of ORDERS) {
    await startWithEmptyAccount();
    for (const number of order) await readFile(textOf(story, number));
    expect({ order, ...shown() }).toEqual({ order, ...expected(story) });
  }
});

const firstRow = (): Transaction | undefined =>
  currentHoldings().journal.find((entry) => isTrade(entry) || isDividend(entry));

async function edit(row: Transaction | undefined, field: "notes" | "amount") {
  const stored = row && transactionStore.getState().getById(row.id);
  if (!stored || !row) return;
  const form = transactionToFormState(row);
  const wrong = isTrade(row)
    ? { quantity: "7", amountEur: "350" }
    : { amountEur: "12", amountLocal: "12" };
  await enter(
    editedEntry(stored, { ...form, ...(field === "notes" ? { notes: "Vu" } : wrong) }, row),
  );
}

describe("the user has touched the row before it is taken back", () => {
  test.each(STORIES)("$name", async (story) => {
    for (const order of ["2", "22", "02", "20", "121"]) {
      for (const touch of ["notes", "amount"] as const) {
        if (touch === "amount" && story.isOfLaterRow) continue;
        await startWithEmptyAccount();
        await readFile(textOf(story, "1"));
        await edit(firstRow(), touch);
        for (const number of order) await readFile(textOf(story, number));
        expect({ order, touch, ...shown() }).toEqual({ order, touch, ...expected(story) });
      }
    }
  });
});

test.each(STORIES.filter(({ isOfLaterRow }) => !isOfLaterRow))(
  "what the user has deleted is taken back once: $name",
  async (story) => {
    for (const order of ["2", "22", "02", "20", "121"]) {
      await startWithEmptyAccount();
      await readFile(textOf(story, "1"));
      const row = firstRow();
      if (row) await remove(row);
      for (const number of order) await readFile(textOf(story, number));
      expect({ order, ...shown() }).toEqual({ order, ...expected(story) });
    }
  },
);
