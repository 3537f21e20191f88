/*
 * Checks what users read and type: figures, dates, amounts, CSV cells, links and failure messages.
 * The expected texts depend on two shared settings, the interface language and the format
 * override, so every test starts in French and drops the override afterwards. A test that needs
 * English switches by itself before it formats anything.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { i18n, switchLanguage } from "../../i18n/i18n";
import { RelayError } from "../../platform/relayClient";
import { csvLine, spreadsheetText } from "./csv";
import { formatDate, formatRelativeTime } from "./dates";
import { safeExternalLink } from "./links";
import { setFormatLocaleOverride } from "./locale";
import { messageOf } from "./messageOf";
import {
  formatCurrency,
  formatCurrencyCompact,
  formatNumber,
  formatPercent,
  formatPrice,
  formatQuantity,
  withSign,
} from "./numbers";
import { amountToText, parseAmount } from "./parseAmount";
import { normalizeTicker } from "./text";

beforeEach(() => switchLanguage("fr"));
// The override outranks the language and lives in a module variable, so it would carry over into
// the next test.
afterEach(() => setFormatLocaleOverride(null));

/**
 * French formats put no-break spaces between groups and before signs; \s matches those too, so the
 * expected texts can be typed with ordinary spaces.
 */
const plain = (text: string) => text.replace(/\s/g, " ");

test("one format for the whole interface: the user's choice, else that of the language", async () => {
  expect(plain(formatCurrency(1234.5))).toBe("1 234,50 €");
  await switchLanguage("en");
  expect(formatCurrency(1234.5)).toBe("€1,234.50");
  expect(formatDate("2026-03-05")).toBe("5 Mar 2026");
  // The minimum of decimals has to drop to 0 along with the maximum: Intl refuses a minimum above
  // it, and the fallback would then write "1,234.50 EUR".
  expect(formatCurrency(1234.5, "EUR", 0)).toBe("€1,235");
  setFormatLocaleOverride("en-US");
  expect(formatDate("2026-03-05")).toBe("Mar 5, 2026");
});

test("a day is the same day west of Greenwich", () => {
  vi.stubEnv("TZ", "America/Los_Angeles");
  // Shows that the stubbed zone is in force: midnight UTC is still 4 March there. Otherwise the
  // next line would prove nothing.
  expect(new Date("2026-03-05").getDate()).toBe(4);
  expect(formatDate("2026-03-05")).toBe("5 mars 2026");
  vi.unstubAllEnvs();
});

test("a figure that isn't there is a dash, and an odd currency never stops a screen", () => {
  const missing = [Number.NaN, null, undefined, "12" as never];
  expect(missing.map((value) => formatNumber(value))).toEqual(["—", "—", "—", "—"]);
  expect(formatDate("")).toBe("—");
  expect(formatDate("someday")).toBe("someday");
  // Intl throws on a malformed currency code, and the amount is then written as a plain number
  // followed by that code. A null currency counts as EUR.
  expect(plain(formatCurrency(5, "GB pence"))).toBe("5,00 GB pence");
  expect(plain(formatCurrencyCompact(5, "??"))).toBe("5 ??");
  expect(plain(formatCurrency(5, null))).toBe("5,00 €");
});

test("no unit can be taken for another one", () => {
  // From 999.5e9 on, French amounts are counted in thousands of "Md": 2.95e12 / 1e9 gives 2 950,
  // put in place of the 1 in "1 Md $US". 999.4e9 stays below that limit and takes the ordinary
  // compact form.
  const capitalisations = [2.95e12, 999.4e9, -1e12];
  expect(capitalisations.map((value) => plain(formatCurrencyCompact(value, "USD")))).toEqual([
    "2 950 Md $US",
    "999,4 Md $US",
    "-1 000 Md $US",
  ]);
});

test("the price of a share keeps the decimals in which it moves", () => {
  // From 10 upwards two decimals are the most, below that at least four are allowed. For 0.0000123
  // the logarithm rounds down to -5, so 2 + 5 = 7 decimals keep all its digits.
  const prices = [1234.5, 7.245, 8, 0.0345, 0.0000123, 0, null];
  expect(prices.map((price) => plain(formatPrice(price, "EUR")))).toEqual([
    "1 234,50 €",
    "7,245 €",
    "8,00 €",
    "0,0345 €",
    "0,0000123 €",
    "0,00 €",
    "—",
  ]);
});

test("percentages carry their sign, quantities only the decimals they need", () => {
  // The arrow function matters: passed directly, formatPercent would get the index from map as its
  // `signed` argument.
  expect([1.5, 0, -0.001, -2].map((value) => plain(formatPercent(value)))).toEqual([
    "+1,50 %",
    "0,00 %",
    "0,00 %",
    "-2,00 %",
  ]);
  // 0.001 is positive, but its text "0,00 €" holds no digit from 1 to 9, so it gets no plus.
  expect([0.4, 0.001, -0.001, -0.4].map((value) => plain(withSign(value, formatCurrency)))).toEqual(
    ["+0,40 €", "0,00 €", "0,00 €", "-0,40 €"],
  );
  expect([3, 0.123456].map(formatQuantity)).toEqual(["3", "0,1235"]);
});

// Each unit is rounded from the one before: 59.6 seconds become 60 and so 1 minute, 90 minutes
// become 2 hours, and 155 hours become 6 days. The first instant lies six seconds ahead of `now`.
test.each([
  ["2026-12-22T12:00:06Z", "utils.relativeTime.now", {}],
  ["2026-12-22T11:59:00.4Z", "utils.relativeTime.minutes", { n: 1 }],
  ["2026-12-22T10:30:00Z", "utils.relativeTime.hours", { n: 2 }],
  ["2026-12-16T01:00:00Z", "utils.relativeTime.days", { n: 6 }],
])("%s reads %s", (instant, key, values) => {
  const now = new Date("2026-12-22T12:00:00Z");
  expect(formatRelativeTime(instant, now)).toBe(i18n.t(key, values));
});

describe("typed amounts", () => {
  // Read as a French user types, so a lone comma is a decimal mark and "1,234" is little more than
  // one. With two kinds of marks the last one is decimal and the part before it must be grouped in
  // threes, which "12.34,567" isn't. Four hundred nines overflow to Infinity, which is refused.
  test.each([
    ["1 234,56", 1234.56],
    ["1234.56", 1234.56],
    ["10\u00a0250", 10_250],
    ["1\u202f234,5", 1234.5],
    ["1.234,56", 1234.56],
    ["1,234.56", 1234.56],
    ["1.234.567", 1_234_567],
    ["1'250.50", 1250.5],
    ["1\u2019250\u2019000", 1_250_000],
    ["12'50", null],
    ["-12,5", -12.5],
    ["\u221212,5", -12.5],
    [",5", 0.5],
    ["1,234", 1.234],
    ["0", 0],
    ["", null],
    ["12 €", null],
    ["1,2,3", null],
    ["12.34,567.8", null],
    ["1e5", null],
    ["12-5", null],
    [".", null],
    ["9".repeat(400), null],
  ])("%j is %s", (text, amount) => {
    expect(parseAmount(text)).toBe(amount);
  });

  test.each(["fr", "en"] as const)(
    "what a field shows in %s is read as it was",
    async (language) => {
      await switchLanguage(language);
      // 1.234 and 1234 would be mixed up if a field showed the wrong mark or grouped its
      // thousands. 1e-7 has to be written out as 0.0000001, since the reader refuses exponents.
      for (const amount of [1.234, 1234, -0.5, 1e-7, 1_234_567.891]) {
        expect(parseAmount(amountToText(amount))).toBe(amount);
      }
    },
  );

  test("an English reader groups thousands with a comma", async () => {
    await switchLanguage("en");
    expect(parseAmount("1,234")).toBe(1234);
    // No group of thousands begins with a zero, and in the next case two digits after the comma
    // make no group; both commas stay decimal.
    expect(parseAmount("0,125")).toBe(0.125);
    expect(parseAmount("1,23")).toBe(1.23);
  });
});

// The apostrophe goes after any opening quotes, right before the sign. In the last case the minus
// follows a space, not a separator, so the text stays as it is.
test.each([
  ["Fonds;=HYPERLINK(1)", "Fonds;'=HYPERLINK(1)"],
  ['a,"=1+1\t@b\n+c', `a,"'=1+1\t'@b\n'+c`],
  ["\t=1+1", "\t'=1+1"],
  ["Bons 4,5 % - part A, B;C", "Bons 4,5 % - part A, B;C"],
])("%j is no formula after any separator", (text, safe) => {
  expect(spreadsheetText(text)).toBe(safe);
});

test("no text of a CSV runs as a formula, and numbers stay numbers", () => {
  // "-12.50" and "-1 234,5" pass as plain numbers and keep their bare minus; "-a" doesn't.
  expect(csvLine(["=HYPERLINK(1)", "-12.50", "-1 234,5", "@home", 'L"Oréal', "-a"], ";")).toBe(
    `"'=HYPERLINK(1)";"-12.50";"-1 234,5";"'@home";"L""Oréal";"'-a"`,
  );
});

test("only web pages are opened from outside data", () => {
  expect(safeExternalLink("https://example.org/a")).toBe("https://example.org/a");
  // The first two parse as addresses but have another protocol, "nonsense" makes URL throw, and
  // null is turned away before parsing.
  expect(["javascript:alert(1)", "file:///etc", "nonsense", null].map(safeExternalLink)).toEqual(
    Array(4).fill(undefined),
  );
});

test("a security is the same on every exchange", () => {
  expect([" Air.PA ", "air", null].map(normalizeTicker)).toEqual(["air", "air", ""]);
});

// The full device is known by the error's name, the dead and the slow server by the kind of
// failure. A refusal keeps its own message.
test.each([
  ["a full device", new DOMException("Failed to execute 'setItem'", "QuotaExceededError"), /full/],
  ["a dead server", new RelayError("pas joignable (/quotes)", "/quotes", "network"), /reached/],
  ["a slow server", new RelayError("pas répondu (/quotes)", "/quotes", "timeout"), /in time/],
  ["a refusal", new RelayError("Unknown ticker", "/quotes", "status", 404), /^Unknown ticker$/],
])("%s is told in the user's language, without a programmer's words", async (_, error, told) => {
  await switchLanguage("en");
  expect(messageOf(error)).toMatch(told);
  expect(messageOf(error)).not.toMatch(/setItem|pas |quotes/);
});
