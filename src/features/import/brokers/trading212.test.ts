/*
 * Runs CSV texts through the import and compares what the account then shows with figures worked
 * out by hand. ROWS is one year of an account, and SHOWN is what must come of it, so a change to
 * one row means working out SHOWN again. The first two tests share both, once as a single file and
 * once in pieces; the last brings rows of its own.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { figuresOf, importFileText, startWithAccount } from "../../../testing/importedFiles";

// The two rows with a total in dollars depend on this: the deposit of 300.00 counts as 150 euros,
// the purchase of 200.00 as 100.
vi.mock("../../../core/market/rateOfDay", () => ({ fetchRateOfDay: async () => 0.5 }));

const ACCOUNT = "cto-default";

/* Euros and dollars side by side. Where the file tells no rate, a dollar is worth half a euro here. */
const HEADER =
  "Action,Time (UTC),ISIN,Ticker,Name,Notes,ID,No. of shares,Price / share,Currency (Price / share),Exchange rate,Total,Currency (Total),Withholding tax,Currency (Withholding tax)";
const EXM = 'US0000000001,EXM,"Exemple Corp"';
const OLD = 'FR0000000002,OLD,"Ancienne SA"';
const NEW = 'FR0000000003,NEW,"Nouvelle SA"';
const ROWS = `Deposit,2026-01-02 08:00:00+00:00,,,,,D1,,,,,2000.00,EUR,,
Market buy,2026-01-05 15:00:00+00:00,${EXM},,E1,4.0000000000,500.0000000000,USD,1.25000000,1600.00,EUR,,
Stock split open,2026-06-10 07:00:00+00:00,${EXM},,EOF3,40.0000000000,50.0000000000,USD,1.25000000,1600.00,EUR,,
Stock split close,2026-06-10 07:00:01+00:00,${EXM},,EOF2,4.0000000000,500.0000000000,USD,1.25000000,1600.00,EUR,,
Market sell,2026-06-15 15:00:00+00:00,${EXM},,E4,10.0000000000,60.0000000000,USD,1.20000000,500.00,EUR,,
Deposit,2026-06-20 08:00:00+00:00,,,,,D2,,,,,300.00,USD,,
Market buy,2026-06-21 15:00:00+00:00,US0000000004,ABC,"Abece Inc",,E5,10.0000000000,20.0000000000,USD,1.00000000,200.00,USD,,
Market buy,2026-07-01 09:00:00+00:00,${OLD},,E6,5.0000000000,100.0000000000,EUR,1.00000000,500.00,EUR,,
Market sell,2026-08-03 07:00:00+00:00,${OLD},,E7,5.0000000000,0E-10,EUR,1.00000000,0.00,EUR,,
Stock distribution,2026-08-03 07:00:04+00:00,${NEW},,E8,10.0000000000,0E-10,EUR,1.00000000,0.00,EUR,,
Market sell,2026-09-01 09:00:00+00:00,${NEW},,E9,4.0000000000,60.0000000000,EUR,1.00000000,240.00,EUR,,
Dividend (Dividend),2026-09-02 10:00:00+00:00,${EXM},,,30.0000000000,0.170000,USD,Not available,4.59,EUR,0.90,USD
Dividend (Return of capital),2026-09-03 10:00:00+00:00,${EXM},,,30.0000000000,0.500000,USD,Not available,13.50,EUR,,
Transfer in,2026-09-04 10:00:00+00:00,FR0000000005,TRF,"Venue SA",,E10,3.0000000000,,,,,,,
Card debit,2026-09-05 10:00:00+00:00,,,,,C1,,,,,-20.00,EUR,,
Spending cashback,2026-09-05 11:00:00+00:00,,,,,C2,,,,,0.50,EUR,,
Custom stock distribution,2026-09-06 10:00:00+00:00,US0000000006,EXM.RST,"Exemple Rights",,E11,3.0000000000,0E-10,USD,,0.00,EUR,,
Dividend adjustment,2026-09-07 10:00:00+00:00,,,,"Exemple Corp - Dividend FX conversion",id-3,,,,,0.02,EUR,,`;

/**
 * EXM: 4 shares bought for 1,600 become 40, the sale of 10 takes 400 of that cost, and the 13.50
 * of capital paid back brings 1,200 down to 1,186.50. The 5 old shares that cost 500 become 10 new
 * ones, of which 6 are left at 300.
 */
const SHOWN = {
  shares: {
    EXM: [30, 1186.5],
    ABC: [10, 100],
    FR0000000003: [6, 300],
    FR0000000005: [3, "unknown"],
  },
  // 2,000 - 1,600 + 500 + 150 - 100 - 500 + 240 + 4.59 + 13.50 - 20 + 0.50 + 0.02
  cashEur: 688.61,
  // 500 - 400 and 240 - 200; 5.10 dollars are 4.59 euros, so the tax of 0.90 is 0.81.
  boxes: { "3VG": 140, "2DC": 5.4, "2AB": 0.81 },
  doubts: [],
};

beforeEach(() => startWithAccount(ACCOUNT));

test("a year of an account shows what it held and earned", async () => {
  const { warnings } = await importFileText(`${HEADER}\n${ROWS}`, ACCOUNT);
  expect(figuresOf(ACCOUNT, 2026)).toEqual(SHOWN);
  // "Custom stock distribution" matches no known action, so its row is passed over with a warning
  // and its 3 shares are missing from SHOWN.
  expect(warnings.flatMap(({ about }) => about?.ticker ?? [])).toEqual(["EXM.RST"]);
});

test("each half of a split may stand in another file", async () => {
  const rows = ROWS.split("\n");
  // The later part comes first, so the closing half of the split is imported before the opening
  // one and before the purchase. The whole file then follows, and its repeated rows must change
  // nothing.
  for (const part of [rows.slice(3), rows.slice(0, 3), rows]) {
    await importFileText([HEADER, ...part].join("\n"), ACCOUNT);
  }
  expect(figuresOf(ACCOUNT, 2026)).toEqual(SHOWN);
});

test("shares that came for nothing cost what those beside them do, or nobody knows", async () => {
  const given = (name: string, id: string) =>
    `Stock distribution,2026-08-03 07:00:04+00:00,${name},,${id},10.0000000000,0E-10,EUR,,0.00,EUR,,`;
  const bought = `Market buy,2026-07-01 09:00:00+00:00,${OLD},,E6,10.0000000000,10.0000000000,EUR,,100.00,EUR,,`;
  await importFileText([HEADER, bought, given(OLD, "E7"), given(NEW, "E8")].join("\n"), ACCOUNT);
  // 10 bought for 100 and 10 given make 20 that still cost 100; the other security has no purchase
  // beside it.
  expect(figuresOf(ACCOUNT, 2026).shares).toEqual({
    FR0000000002: [20, 100],
    FR0000000003: [10, "unknown"],
  });
});
