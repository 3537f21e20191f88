/*
 * Plays a made-up year of Trade Republic rows through the import and checks shares, cash,
 * contributions and gains. Short lines are expanded into full CSV rows, then cut into files by
 * day. The expected figures are the same for each cut and order, so operations whose rows land in
 * different files must still find each other, and rows read twice must count once.
 */
import { afterEach, expect, test, vi } from "vitest";
import { figuresOf } from "../../../testing/importedFiles";
import { expectShown, readFile, startWithEmptyAccount } from "../../../testing/tellApplication";

/*
 * A year as Trade Republic's customers get it, with figures that were worked out by hand.
 */

vi.mock(import("../../../core/market/marketData"), async (importOriginal) => {
  // The helper is loaded inside the factory because vi.mock is moved above the imports. Only what
  // the known market defines is replaced; the rest of the module stays real.
  const { knownMarket } = await import("../../../testing/knownMarket");
  return { ...(await importOriginal()), ...knownMarket };
});
// Gives the real clock back, so that a faked time cannot reach the next case.
afterEach(() => vi.useRealTimers());

/**
 * The cells built by the row helper must follow this order: 23 columns, with transaction_id as the
 * nineteenth.
 */
const HEADER =
  "datetime,date,account_type,category,type,asset_class,name,symbol,shares,price,amount,fee,tax,currency,original_amount,original_currency,fx_rate,description,transaction_id,counterparty_name,counterparty_iban,payment_reference,mcc_code";

/** "2025-01-10 TRADING BUY Alpha:US0000000001 4 100 -400 -1 0", with "-" for an empty field. */
function row(text: string): string {
  const [moment = "", category, type, security = "", ...figures] = text.split(/ +/);
  // An hour is written only where the order within a day matters; other rows are at 09:00.
  const [day = "", hour = "09:00"] = moment.split("T");
  const [name = "", symbol = ""] = security.replace(/^-$/, "").split(":");
  // Figures at the end of a line may be left out: they become undefined here and empty cells
  // below.
  const [shares, price, amount, fee, tax] = figures.map((figure) => figure.replace(/^-$/, ""));
  // The id comes from the line itself, so a row has the same one in whichever file it stands.
  // Signs and points are dropped, so two lines must differ in more than those.
  const id = text.replaceAll(/\W+/g, "");
  const told = [category, type, "STOCK", name, symbol, shares, price, amount, fee, tax, "EUR"];
  const cells = [`${day}T${hour}:00.000Z`, day, "DEFAULT", ...told, "", "", "", "", id];
  return [...cells, "", "", "", ""].map((cell) => `"${cell ?? ""}"`).join(",");
}

/**
 * Some operations take two rows: 10 Gamma leave for 5 Delta, and 20 Kappa of one ISIN for 2 of
 * another. A cancelled row repeats the figures with opposite signs; the bonus issue and the
 * spin-off are then booked again an hour later.
 */
const YEAR = `
2025-01-02 CASH CUSTOMER_INBOUND - - - 10000
2025-01-06 CASH IPO_SUBSCRIPTION Alpha:US0000000001 - - -500 -1
2025-01-08 CASH IPO_SUBSCRIPTION Alpha:US0000000001 - - 100
2025-01-10 TRADING BUY Alpha:US0000000001 4 100
2025-01-13 TRADING BUY Beta:FR0000000002 10 30 -300 -1
2025-01-14 TRADING BUY Gamma:US0000000003 10 100 -1000
2025-01-15 TRADING BUY Zeta:US0000000006 10 371.2 -3712
2025-01-16 TRADING BUY Eta:US0000000007 10 20 -200
2025-01-17 TRADING BUY Bond:FR0000000008 100 0.95 -95
2025-01-20 TRADING BUY Certificate:DE0000000009 10 5 -50
2025-01-21 TRADING BUY Iota:US0000000010 2 40 -80 -1
2025-01-22 TRADING BUY_CANCELLED Iota:US0000000010 -2 40 80 1
2025-01-23 TRADING BUY Kappa:US0000000011 20 20 -400
2025-02-03 CORPORATE_ACTION BONUS_ISSUE Beta:FR0000000002 10
2025-02-04 CORPORATE_ACTION BONUS_ISSUE_CANCELLED Beta:FR0000000002 -10
2025-02-04T10:00 CORPORATE_ACTION BONUS_ISSUE Beta:FR0000000002 10
2025-03-03 TRADING SELL Beta:FR0000000002 -5 20 100
2025-03-11 CORPORATE_ACTION REVERSE_SPLIT Beta:FR0000000002 -10
2025-03-11 CORPORATE_ACTION REVERSE_SPLIT Kappa:US0000000011 -20
2025-03-11 CORPORATE_ACTION REVERSE_SPLIT Kappa:US0000000012 2
2025-04-01 CORPORATE_ACTION MERGER Delta:US0000000004 5
2025-04-01 CORPORATE_ACTION MERGER Gamma:US0000000003 -10
2025-04-07 CORPORATE_ACTION SPIN_OFF Epsilon:US0000000005 1
2025-04-08 CORPORATE_ACTION SPIN_OFF_CANCELLED Epsilon:US0000000005 -1
2025-04-08T10:00 CORPORATE_ACTION SPIN_OFF Epsilon:US0000000005 1
2025-05-05 TRADING SELL Delta:US0000000004 -2 250 500
2025-05-06 TRADING SELL Delta:US0000000004 -1 300 300
2025-05-07 TRADING SELL_CANCELLED Delta:US0000000004 1 300 -300
2025-05-12 CORPORATE_ACTION CAPITAL_INCR_CASH Rights:US0000000013 5
2025-05-26 CORPORATE_ACTION RIGHTS Rights:US0000000013 -5
2025-05-26 CORPORATE_ACTION RIGHTS Lambda:US0000000014 1
2025-05-26 CASH EXCHANGE Lambda:US0000000014 - - -15
2025-06-02 TRADING SELL Alpha:US0000000001 -4 110 440 -1
2025-07-01 CORPORATE_ACTION LIQUIDATION Zeta:US0000000006 -10
2025-07-21 CASH LIQUIDATION_PROCEEDS Zeta:US0000000006 - - 4650
2025-07-22 CORPORATE_ACTION WORTHLESS Eta:US0000000007 -10
2025-08-01 CASH DIVIDEND Delta:US0000000004 3 - 9 - -1.35
2025-08-04 CASH DIVIDEND Plc:GB0000000015 3 - 10 - -3
2025-09-01 CASH DIVIDEND Delta:US0000000004 3 - -9 - 1.35
2025-09-01 CASH DIVIDEND Delta:US0000000004 3 - 8 - -1.20
2025-09-01 CASH DIVIDEND Delta:US0000000004 3 - 1 - -0.15
2025-09-02 CASH DIVIDEND_EQUIVALENT_PAYMENT Beta:FR0000000002 5 - 5.75
2025-10-01 CORPORATE_ACTION REDEMPTION Bond:FR0000000008 -100
2025-10-03 CASH FINAL_MATURITY Bond:FR0000000008 100 - 100
2025-10-06 CORPORATE_ACTION WARRANT_EXERCISE Certificate:DE0000000009 -10
2025-10-27 CASH TILG Certificate:DE0000000009 - - 20
2025-11-03 CASH CARD_TRANSACTION Café - - -4.20
2025-11-04 CASH GIFT - - - -20
2025-11-05 CASH PAYMENT - - - 50
2025-11-06 CASH EARNINGS - - - - - -0.40
`
  .trim()
  .split("\n")
  .map(row);

/**
 * Contributions are the 10,000 paid in, less 4.20 by card and 20 given away, plus 50 received:
 * 10,025.80. The cash lacks the 15 paid for Lambda, which would otherwise make it 9,680.80.
 */
const FIGURES = {
  shares: [
    [1, 0], // Epsilon, whose cost nobody tells
    [1, 0], // Lambda, neither
    [5, 220], // Beta: 301 for 20, of which 15 are left (225.75) and become 5; 5.75 were paid back
    [2, 400], // Kappa, with its new ISIN
    [3, 600], // Delta: 1,000 for Gamma, of which 3 in 5 are left
  ],
  // The price of the new shares for rights is left out, and asked for.
  cashEur: 9695.8,
  contributionsEur: 10_025.8,
  // Alpha 439 − 401, Beta 100 − 75.25, Delta 500 − 400, Zeta 4,650 − 3,712, the bond, the certificate
  gains: [38, 24.75, 100, 938, 5, -30],
} as const;

const file = (rows: readonly string[]) => [HEADER, ...rows].join("\n");

/**
 * The first character of a row is a quotation mark, so the day stands at 1 to 11. Days written
 * year first compare correctly as text.
 */
const until = (day: string) => file(YEAR.filter((one) => one.slice(1, 11) < day));
const since = (day: string) => file(YEAR.filter((one) => one.slice(1, 11) >= day));

// Each cut falls inside an operation: between a subscription and its refund, a sale and its
// cancellation, or shares that leave and the money for them. The later half is read first. The
// last file overlaps both but lacks the first two rows, so the refund of 8 January comes once more
// without its payment.
test.each<[string, string[]]>([
  ["in one file", [file(YEAR)]],
  ["newest first, and read twice", [file(YEAR.toReversed()), file(YEAR)]],
  ...["01-07", "01-09", "02-04", "04-08", "05-07", "07-10", "09-01", "10-02", "10-10"].map(
    (day): [string, string[]] => [
      `in two files, cut on ${day}, and then in one`,
      [since(`2025-${day}`), until(`2025-${day}`), since("2025-01-08")],
    ],
  ),
])("a year of Trade Republic ends right %s", async (_name, files) => {
  await startWithEmptyAccount();
  for (const text of files) await readFile(text);
  expectShown(FIGURES, "");
  // The gains above add up to 1,075.75. The dividends are 9 + 10 - 9 + 8 + 1 = 19. The 1.35 is the
  // tax on Delta alone, 1.35 - 1.35 + 1.20 + 0.15; the 3 withheld on Plc are not in it.
  expect(figuresOf("cto", 2025)).toMatchObject({
    boxes: { "3VG": 1075.75, "2DC": 19, "2AB": 1.35 },
    shares: { US0000000005: [1, "unknown"], US0000000014: [1, "unknown"] },
    doubts: ["gone"], // Eta, which became worthless
  });
});
