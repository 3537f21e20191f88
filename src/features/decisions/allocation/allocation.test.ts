/*
 * Checks the figures behind the allocation tab without rendering it: the split into parts and the
 * gaps to a target, the reading and storing of targets, and the grouping of positions by security
 * with its tax hints. Positions come from one helper that sets their worth directly, so the
 * expected percentages can be worked out by hand.
 */
import { describe, expect, test } from "vitest";
import type { Account } from "../../../core/accounts/records";
import { type ValuedPosition, valuePosition } from "../../../core/valuation/valuation";
import { position } from "../../../testing/positions";
import { compareToTarget, computeAllocation } from "./allocationMaths";
import { computeConcentration, trimOrderAdvice } from "./concentration";
import { readTargets, sumOfTargets, withTargets } from "./targets";

/**
 * The order of the spreads matters: fields can replace the gain of 0, but the worth comes last and
 * wins over both the valuation and fields.
 */
const worth = (valeurTotaleEUR: number, fields: Partial<ValuedPosition> = {}): ValuedPosition => ({
  ...valuePosition(position(fields), undefined, null),
  plusValueEUR: 0,
  ...fields,
  valeurTotaleEUR,
});

describe("the allocation", () => {
  // The three positive values add up to 100, so each euro is one percent. The negative and the NaN
  // must drop out before the total is taken, or all the shares would be wrong.
  const rows = computeAllocation(
    [
      worth(60, { type: "ETF" }),
      worth(10, { type: "METAL" }),
      worth(30),
      worth(-5),
      worth(Number.NaN),
    ],
    "classeActif",
  );

  test("counts what is worth something, largest part first", () => {
    expect(rows).toMatchObject([
      { key: "ETF", pct: 60 },
      { key: "ACTION", pct: 30 },
      { key: "METAL", pct: 10 },
    ]);
    // With nothing worth anything the result is an empty list, not parts with a share of 0/0.
    expect(computeAllocation([worth(0)], "secteur")).toEqual([]);
  });

  test.each([
    ["autre", "FONDS"],
    ["fonds_euro", "OBLIGATION"],
    ["fonds_actions", "ACTION"],
  ])("a holding that no market quotes, of the sector %s, is in the class %s", (secteur, key) => {
    // The manual ticker is what lets the sector decide the class here.
    const line = worth(10, { ticker: "manual:1", secteur });
    expect(computeAllocation([line], "classeActif")).toMatchObject([{ key }]);
  });

  test("a share that is known by its ISIN alone is no fund, unless the market says so", () => {
    // The first stays a share although its ticker is an ISIN. The other two are funds, one by its
    // market kind and one by its manual valuation, and add up to 5 + 2 = 7.
    const lines = [
      worth(10, { ticker: "FR0000120271" }),
      worth(5, { ticker: "FR0000000005", marketKind: "MUTUALFUND" }),
      worth(2, { ticker: "FR0000000006", valorisationManuelle: true }),
    ];
    expect(computeAllocation(lines, "classeActif")).toMatchObject([
      { key: "ACTION", valueEUR: 10 },
      { key: "FONDS", valueEUR: 7 },
    ]);
  });

  test("is compared with the target in points and in euros, the largest gap first", () => {
    // OBLIGATION is aimed at but not held: 0 - 20 = -20 points, and 20% of 1,000 € is 200 €. METAL
    // has no target and counts as 0, so it is 10 points over. A gap of 4 points is still on
    // target. The order goes by size without sign: 20, 10, 4, 0.
    const gaps = compareToTarget(rows, { ETF: 56, ACTION: 30, OBLIGATION: 20 }, 1000);
    expect(gaps).toMatchObject([
      { key: "OBLIGATION", currentPct: 0, deltaEUR: -200, status: "under" },
      { key: "METAL", targetPct: 0, deltaPct: 10, status: "over" },
      { key: "ETF", deltaPct: 4, status: "on-target" },
      { key: "ACTION", deltaPct: 0, status: "on-target" },
    ]);
  });
});

describe("the targets", () => {
  test("are percentages; any other text sets none", () => {
    // A decimal comma is read, and zero is a valid target; numbers outside 0 to 100 and blanks are
    // left out.
    const texts = { ACTION: "12,5", ETF: "150", CRYPTO: "-5", SCPI: " ", OBLIGATION: "0" };
    expect(readTargets(texts)).toEqual({ ACTION: 12.5, OBLIGATION: 0 });
    // The "x" adds nothing, so the sum is 70 + 29.6; toBeCloseTo allows for floating-point error.
    expect(sumOfTargets({ ACTION: "70", ETF: "29,6", SCPI: "x" })).toBeCloseTo(99.6);
  });

  test("leave nothing behind when the last one is removed", () => {
    const both = { classeActif: { ETF: 60 }, secteur: { or: 10 } };
    // The dimension's key goes with its last target, and the whole object with its last dimension.
    const one = withTargets(both, "secteur", {});
    expect(one).toEqual({ classeActif: { ETF: 60 } });
    expect(withTargets(one, "classeActif", {})).toBeUndefined();
  });
});

describe("the concentration", () => {
  const accounts = [
    { id: "pea-1", type: "pea" },
    { id: "cto-1", type: "cto" },
    { id: "av-1", type: "av" },
    { id: "metal-1", type: "metaux" },
  ] as Account[];
  const inPea = { compte: "PEA", compteId: "pea-1" } as const;
  const inCto = { compte: "CTO", compteId: "cto-1" } as const;

  test("is that of a security, whatever accounts and exchanges it lies in", () => {
    // The total is 100. "AI.PA" and "ai" join at 20 + 10 = 30, so neither case nor exchange suffix
    // separates them. MC.PA, at exactly 25%, isn't listed: a share must exceed the threshold. The
    // line without a ticker still counts, by itself.
    const lines = [
      worth(20, { ...inPea, ticker: "AI.PA" }),
      worth(10, { ...inCto, ticker: "ai" }),
      worth(25, { ...inCto, ticker: "MC.PA" }),
      worth(45, { ...inCto, ticker: "" }),
    ];
    expect(computeConcentration(lines, accounts, 25)).toMatchObject([
      { pct: 45 },
      { ticker: "AI.PA", valueEUR: 30, lines: 2 },
    ]);
  });

  test("a security counts once, by whatever ticker each account knows it", () => {
    const isin = "FR0000120271";
    // The first line ties the ISIN to TTE.PA through its market symbol, and the third carries the
    // same ISIN, so all three join although their names differ. The line takes the market ticker,
    // not the ISIN.
    const lines = [
      worth(10, { ...inPea, ticker: isin, nom: "TotalEnergies", marketSymbol: "TTE.PA" }),
      worth(10, { ...inCto, ticker: "TTE.PA", nom: "Total" }),
      worth(10, { ...inCto, ticker: "TOTB.F", nom: "TOTALENERGIES SE", isin }),
    ];
    expect(computeConcentration(lines, accounts)).toMatchObject([
      { ticker: "TTE.PA", valueEUR: 30, lines: 3 },
    ]);
  });

  // The last two rows name a PEA or a CTO in compte, but compteId leads to an account of another
  // type, and that type decides. A gain of exactly 0, the helper's default, falls under
  // "cto-gain".
  test.each([
    ["pea-first", [worth(60, inPea), worth(40, inCto)]],
    ["pea-only", [worth(60, inPea)]],
    ["cto-loss", [worth(60, { ...inCto, plusValueEUR: -1 })]],
    ["cto-gain", [worth(60, inCto)]],
    // Life insurance and gold have taxes of their own.
    [undefined, [worth(60, { compte: "PEA", compteId: "av-1" })]],
    [undefined, [worth(60, { compte: "CTO", compteId: "metal-1" })]],
  ])("hints at the tax: %s", (advice, lines) => {
    const [line] = computeConcentration(lines, accounts);
    expect(trimOrderAdvice(line?.fiscal ?? [])).toBe(advice);
  });
});
