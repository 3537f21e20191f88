/*
 * Runs the lookups on the real table, so a row that is changed or moved can fail here. A known
 * exchange code wins over the suffix, and the suffix over the guess for bare tickers.
 */
import { describe, expect, test } from "vitest";
import { exchangeFromTickerSuffix, resolveExchange, tickerCurrencyFromSuffix } from "./exchanges";

describe("the market shown beside an instrument", () => {
  // "XYZ" is no known code, so the suffix decides; "TYO" keeps its own name although another row
  // stands for ".T".
  test.each([
    [{ exchange: " par " }, "FR", "Euronext Paris", "exchange"],
    [{ exchange: "XYZ", ticker: "MC.PA" }, "FR", "Euronext Paris", "tickerSuffix"],
    [{ ticker: "7203.T" }, "JP", "Tokyo Stock Exchange (TSE)", "tickerSuffix"],
    [{ exchange: "TYO" }, "JP", "Tokyo Stock Exchange", "exchange"],
    [{ ticker: "aapl" }, "US", "NYSE / Nasdaq (États-Unis)", "tickerSuffix"],
  ])("%j is %s, %s", (instrument, countryCode, fullName, resolvedFrom) => {
    expect(resolveExchange(instrument)).toMatchObject({ countryCode, fullName, resolvedFrom });
  });

  test.each(["BRK.B", ".PA", "", "BTC-USD", "manual:1b9d6bcd"])("%j tells none", (ticker) => {
    expect(resolveExchange({ exchange: null, ticker })).toBeUndefined();
  });

  test("carries the flag of its country", () => {
    expect(resolveExchange({ ticker: "MC.PA" })?.flag).toBe("🇫🇷");
  });
});

// An undefined group beside a currency is a row whose group is null. The ISIN has no dot and would
// pass for an American ticker if listingOf didn't rule it out first.
test.each([
  ["AAPL", "NYSE", "USD"],
  ["SHOP.TO", "TSX", "CAD"],
  [" vow3.de ", "EURONEXT", "EUR"],
  ["VOD.L", "LSE", "GBP"],
  ["601899.SS", undefined, "CNY"],
  ["7203.T", undefined, "JPY"],
  ["OMV.VI", "EURONEXT", "EUR"],
  ["PKO.WA", "EURONEXT", "PLN"],
  ["BRK.B", undefined, undefined],
  ["FR0000120271", undefined, undefined],
  ["manual:1b9d6bcd-bbfd", undefined, undefined],
  ["", undefined, undefined],
])("ticker %j belongs to %s and trades in %s", (ticker, group, currency) => {
  expect(exchangeFromTickerSuffix(ticker)).toBe(group);
  expect(tickerCurrencyFromSuffix(ticker)).toBe(currency);
});
