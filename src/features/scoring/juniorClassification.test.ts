/*
 * Checks which positions count as juniors, and which badges the cash and analyst figures lead to.
 * The classification rows pair a partial position with partial fundamentals or null, so each row
 * isolates one rule: sector, instrument type, market cap, price or revenue. A separate case swaps
 * in custom thresholds. The badge tables run the same figures with and without the junior flag to
 * show where that flag moves a bound or changes a hint.
 */
import { describe, expect, it } from "vitest";
import { DEFAULT_JUNIOR_THRESHOLDS } from "../../core/settings/expert";
import { company, share } from "../../testing/companies";
import { analystCoverageBucket, debtCoverageBucket } from "./coverageBadges";
import { classifyJunior } from "./juniorClassification";

describe("who is a junior", () => {
  // Too large for the tech and health cap limit, so these figures can make a junior only through
  // the low revenue.
  const young = { marketCap: 3e9, totalRevenue: 50e6 };
  it.each([
    [
      "the sector of juniors, whatever the size",
      { secteur: "juniors_tech" },
      { marketCap: 9e9 },
      true,
    ],
    ["a fund of that sector too", { secteur: "juniors_tech", type: "ETF" }, {}, true],
    ["any other fund isn't", { type: "ETF", coursActuel: 2 }, { marketCap: 1e6 }, false],
    ["a gram of silver isn't a company", { type: "METAL", coursActuel: 1.2 }, null, false],
    ["a large biotech that sells little", { secteur: "sante" }, young, true],
    ["an oil company with the same figures isn't", { secteur: "energie" }, young, false],
    ["a tech company below its own limit", { secteur: "robotique" }, { marketCap: 999e6 }, true],
    ["exactly the limit isn't", { secteur: "or" }, { marketCap: 500e6 }, false],
    ["the quote's market cap stands in", { marketCap: 10e6 }, { marketCap: null }, true],
    ["without market cap, a price below 5", { coursActuel: 4.99 }, null, true],
    ["5 isn't", { coursActuel: 5 }, null, false],
    ["nor is a share without price", { coursActuel: 0 }, null, false],
  ] as const)("%s", (_name, position, figures, isJunior) => {
    // A null row stays null instead of becoming an empty company, so the price rule is reached
    // without any fundamentals.
    expect(classifyJunior(share(position), figures && company(figures))).toEqual({ isJunior });
  });

  it("follows the user's thresholds", () => {
    // A revenue cap of 0 switches the revenue rule off. The market cap of 3e9 then decides alone,
    // and the same biotech is no junior.
    const thresholds = { ...DEFAULT_JUNIOR_THRESHOLDS, juniorRevenueCapUsd: 0 };
    const verdict = classifyJunior(share({ secteur: "sante" }), company(young), thresholds);
    expect(verdict.isJunior).toBe(false);
  });
});

describe("badges", () => {
  it.each([
    [5, 0, false, "Aucune dette"],
    [0, 0, false, undefined],
    [null, 10, false, undefined],
    [10, 10, true, "Trésorerie de 0,3 à 1× la dette"],
    [10, 10, false, "Trésorerie de 0,5 à 1,5× la dette"],
    [4, 10, true, "Trésorerie de 0,3 à 1× la dette"],
    [4, 10, false, "Trésorerie < 0,5× la dette"],
  ])("cash %s for a debt of %s, junior %s: %s", (cash, debt, isJunior, label) => {
    // Cash of 4 for a debt of 10 covers 0.4 of it: above the junior bound of 0.3, but below the
    // 0.5 asked of other companies. Without a badge the label reads as undefined.
    expect(debtCoverageBucket(cash, debt, isJunior)?.label).toBe(label);
  });

  it.each([
    [null, true, undefined, undefined],
    [0, true, "Aucune couverture", /Aucun analyste/],
    [1, false, "1 analyste", /très limitée/],
    [3, true, "3 analystes", /normale pour une small-cap/],
    [3, false, "3 analystes", /modérée/],
    [10, false, "10 analystes", /large/],
  ])("%s analysts, junior %s: %s", (count, isJunior, label, hint) => {
    const badge = analystCoverageBucket(count, isJunior);
    expect(badge?.label).toBe(label);
    if (hint) expect(badge?.hint).toMatch(hint);
  });
});
