/*
 * Prints cash, contributions and shares after each of two snapshots of the same account, for
 * comparison by eye; nothing is asserted, so only a thrown error fails it. The loops cross funds
 * priced by hand or quoted, contributions and cash typed or not, and a deposit at four places in
 * time. Each of the 32 cases starts from an empty account and prints two lines, "1" and "2".
 */
import { afterEach, beforeEach, test, vi } from "vitest";
import { portfolioStore } from "../core/portfolio/portfolioStore";
import type { Position } from "../core/portfolio/records";
import { deriveAccountsFromJournal } from "../core/portfolio/accounts/derivedAccounts";
import { deriveEffectivePositions } from "../core/valuation/effectivePositions";
import { setDay } from "../testing/clock";
import { currentHoldings } from "../testing/holdings";
import { cash } from "../testing/entries";
import { position } from "../testing/positions";
import { enter, startWithEmptyAccount } from "../testing/tellApplication";
vi.mock(import("../core/market/marketData"), async (o) => {
  const { knownMarket } = await import("../testing/knownMarket");
  return { ...(await o()), ...knownMarket };
});
beforeEach(() => startWithEmptyAccount());
afterEach(() => vi.useRealTimers());
const { getState } = portfolioStore;
const show = (what: string) => {
  const h = currentHoldings();
  const [a] = deriveAccountsFromJournal(h);
  console.log(what, "cash", a?.liquidites, "paidIn", a?.apportsNets, a?.apportsNetsAsOf, deriveEffectivePositions(h).map((l) => `${l.nom} ${l.quantite} x ${l.prixRevient}`).join("; "));
};
const read = async (rows: Position[]) => getState().addSnapshot(rows.map((r) => ({ given: r, line: r })));
/**
 * A fund priced by hand carries its own price and a `manual:` ticker; the other gets a `.PA`
 * ticker and no price of its own.
 */
const fund = (name: string, quantite: number, prix: number, hand: boolean) =>
  position({ ticker: hand ? `manual:${name}` : name + ".PA", nom: name, quantite, prixRevient: prix, compte: "CTO", compteId: "cto", ...(hand && { valorisationManuelle: true, coursManuel: prix }) });
test("x", async () => {
  for (const hand of [true, false])
    for (const typed of [true, false])
      for (const cashTyped of [false, true])
      for (const journal of ["none", "before", "between", "after"]) {
        await startWithEmptyAccount();
        const label = `${hand ? "hand" : "quoted"} ${typed ? "typed" : "untyped"} ${cashTyped ? "cash 0 typed" : ""} journal ${journal}: `;
        const dep = (d: string) => enter(cash("CASH_DEPOSIT", 100, { accountId: "cto", date: `${d}T23:59:39.000Z` }));
        setDay("2026-01-01");
        if (journal === "before") await dep("2026-01-01");
        await read([fund("A", 150, 100, hand)]);
        // The 150 shares at 100 come to 15000; a deposit made before adds its 100, to the
        // contributions here and to the cash below.
        if (typed) await getState().setAccountApportsNets("cto", journal === "before" ? 15100 : 15000);
        if (cashTyped) await getState().setAccountLiquidites("cto", journal === "before" ? 100 : 0);
        if (journal === "between") await dep("2026-01-20");
        show(label + "1");
        setDay("2026-02-01");
        // Part of A has become B at the same total: 120 × 100 + 30 × 100 is still 15000, so the
        // second line shows whether that is taken for new money.
        await read([fund("A", 120, 100, hand), fund("B", 30, 100, hand)]);
        if (journal === "after") await dep("2026-02-20");
        show(label + "2");
      }
});
