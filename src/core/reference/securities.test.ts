/*
 * Checks how groupSecurities sorts names into securities. Each case gives lists of names, one list
 * for each security expected, and sometimes the market's symbols. The lists are flattened, grouped
 * in several orders, and every pair of names is then compared with the lists they came from. A
 * case thus fails both when one security is split and when two are merged.
 */
import { expect, test } from "vitest";
import { groupSecurities, type SecurityName } from "./securities";

/**
 * The ISIN stands in the place of the ticker, and isinOf reads it from there.
 */
const BNP = { ticker: "FR0000131104", name: "BNP Paribas" };
const ML_PARIS = { ticker: "ML", name: "Michelin", devise: "EUR" };
/**
 * A bare symbol paid in euros: it joins TTE.PA by the currency of that suffix, and not the listed
 * American TTE.
 */
const TTE = { ticker: "TTE", devise: "EUR" };
/**
 * The last day under the old ISIN is 2024-05-03, the change 2024-06-03 and the first day under the
 * new one 2024-07-01. The change lies between them, so two ISINs with the same symbol may be
 * joined.
 */
const before = { days: ["2023-01-02", "2024-05-03"], changedOn: ["2024-06-03"] } as const;
const after = { days: ["2024-07-01", "2025-01-02"] } as const;

/** Names in one list are one security. */
test.each<[string, SecurityName[][], Record<string, string>?]>([
  [
    "a company and its fund",
    [[BNP], [{ ticker: "FR0011550185", name: "BNP Paribas Easy S&P 500" }]],
  ],
  ["a company by its name alone", [[BNP, { ticker: "BNP PARIBAS", name: "BNP PARIBAS SA" }]]],
  [
    "two companies that are both an Inc.",
    [[{ ticker: "HPQ", name: "HP Inc" }], [{ ticker: "AAPL", name: "Apple Inc" }]],
  ],
  [
    "a symbol of two markets",
    [
      [ML_PARIS, { ticker: "ML.PA", devise: "EUR" }],
      [{ ticker: "ML", name: "MoneyLion", devise: "USD" }],
    ],
  ],
  [
    "a bare symbol in euros",
    [
      [TTE, { ticker: "TTE.PA" }],
      [{ ticker: "TTE", isListed: true, isin: "US89151E1091", devise: "EUR" }],
    ],
  ],
  [
    "one that two markets have in euros",
    [[{ ticker: "SAN", devise: "EUR" }], [{ ticker: "SAN.PA" }], [{ ticker: "SAN.MC" }]],
  ],
  [
    "a share of New York, and a company of Paris with its symbol",
    [
      [
        { ticker: "EL", name: "Estee Lauder", devise: "EUR" },
        { ticker: "EL", name: "The Estée Lauder Companies Inc.", isListed: true },
      ],
      [{ ticker: "EL.PA", name: "EssilorLuxottica", devise: "EUR" }],
    ],
  ],
  [
    "one symbol of the market, whatever it is called and paid in",
    [
      [
        { ticker: "TSM", name: "Taiwan Semiconductor", devise: "USD" },
        { ticker: "US8740391003", name: "TSMC (ADR)", devise: "EUR" },
      ],
    ],
    { US8740391003: "TSM" },
  ],
  [
    "a former symbol whose ISIN the market lists under another",
    [
      [
        { ticker: "GSZ.PA", isin: "FR0010208488", name: "Engie SA" },
        { ticker: "ENGI", name: "Engie", devise: "EUR" },
      ],
    ],
    { FR0010208488: "ENGI.PA" },
  ],
  [
    "two shares of one company",
    [
      [{ ticker: "GOOG", name: "Alphabet Inc" }],
      [{ ticker: "GOOGL", name: "Alphabet Inc" }],
      [{ ticker: "US02079K1079", name: "Alphabet" }],
    ],
  ],
  [
    "the symbol that the user has confirmed",
    [[{ ticker: "LVMH MOET" }, { ticker: "MC.PA" }]],
    { "LVMH MOET": "MC.PA" },
  ],
  [
    "an ISIN whose symbol the market knows",
    [[{ ticker: "FR0000121014" }, { ticker: "MC.PA" }]],
    { FR0000121014: "MC.PA" },
  ],
  [
    "one with a new ISIN after its split",
    [
      [
        { ticker: "AF.PA", isin: "FR0000031122", ...before },
        { ticker: "AF.PA", isin: "FR001400J770", ...after },
      ],
    ],
  ],
  [
    "a symbol that another company has taken over",
    [
      [{ ticker: "X.PA", isin: "FR0000000001", days: ["2020-01-02", "2021-01-02"] }],
      [
        { ticker: "X.PA", isin: "FR0000000002", ...after },
        { ticker: "X.PA", days: ["2025-03-03", "2025-03-03"] },
      ],
    ],
  ],
  [
    "two funds that a house names by their fees",
    [[{ ticker: "LU0000000001", name: "Monde C" }], [{ ticker: "LU0000000002", name: "Monde C" }]],
  ],
])("%s", (_name, securities, marketSymbols = {}) => {
  // Each name keeps the number of its list, which is the expected answer.
  const names = securities.flatMap((list, security) => list.map((named) => ({ named, security })));
  // As written, reversed, and with the first name moved to the end: the grouping must not depend
  // on the order of its input.
  for (const order of [names, names.toReversed(), [...names.slice(1), ...names.slice(0, 1)]]) {
    const groups = groupSecurities(
      order.map(({ named }) => named),
      marketSymbols,
    );
    // The answer follows the order of the input, so an index into groups belongs to this order and
    // not to names.
    const found = order.map(({ security }, index) => ({ security, group: groups[index] }));
    for (const one of found) {
      for (const other of found) {
        // Only whether two names share a group is compared, since the group numbers themselves
        // have no meaning and may differ from one order to the next.
        expect(one.group === other.group).toBe(one.security === other.security);
      }
    }
  }
});
