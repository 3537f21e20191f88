/*
 * Brings stored lines, accounts and sector choices from older forms to the current one. The
 * functions are independent steps that change nothing in place: they return copies of what they
 * repair. A repaired record no longer meets the condition of its step, so a second pass leaves it
 * alone.
 */
import type { Account } from "../../accounts/records";
import { positionAccountId } from "../../accounts/rules";
import { newId } from "../../format/newId";
import { isMetalTicker } from "../../reference/metals";
import { UNCATEGORIZED_SECTOR_ID } from "../../reference/sectors";
import type { Position } from "../records";

// Each migration gives back the very line that needs no change: the load then knows
// whether there is anything to write.

export function migrateCompteId(lines: readonly Position[]): Position[] {
  // An empty compteId counts as missing too.
  return lines.map((line) =>
    line.compteId ? line : { ...line, compteId: positionAccountId(line) },
  );
}

const PENCE_CURRENCIES = ["GBp", "GBX"];

/**
 * Leaves null, texts and non-finite numbers as they are, so a missing stop-loss doesn't turn into
 * 0.
 */
function toPounds<Price>(pence: Price): Price | number {
  return typeof pence === "number" && Number.isFinite(pence) ? pence / 100 : pence;
}

export function migratePenceToGbp(lines: readonly Position[]): Position[] {
  return lines.map((line) => {
    // The match is case-sensitive, as GBp is pence and GBP pounds. Changing the currency together
    // with the prices keeps 1234 pence, once 12.34 pounds, from being divided again.
    if (!PENCE_CURRENCIES.includes(line.devise)) return line;
    return {
      ...line,
      devise: "GBP",
      prixRevient: toPounds(line.prixRevient),
      stopLoss: toPounds(line.stopLoss),
      ...(line.coursManuel !== undefined && { coursManuel: toPounds(line.coursManuel) }),
    };
  });
}

export function migrateEtfType(lines: readonly Position[]): Position[] {
  return lines.map((line) =>
    line.secteur === "etf_diversifie" && line.type !== "ETF" ? { ...line, type: "ETF" } : line,
  );
}

/**
 * Ensures the prefix without doubling it, whether or not newId has put it there.
 */
export function newMetalId(): string {
  const id = newId("metal");
  return id.startsWith("metal-") ? id : `metal-${id}`;
}

/**
 * A new id differs at each call, so it stays the same across starts only once it has been stored.
 */
export function migrateMetalIds(lines: readonly Position[]): Position[] {
  return lines.map((line) =>
    isMetalTicker(line.ticker) && !line.id ? { ...line, id: newMetalId() } : line,
  );
}

/** Forgets the tickers without a real sector, so that the discovery asks for them again. */
export function dropAutreSectorOverrides(
  tickerSectors: Record<string, string>,
): Record<string, string> {
  const sectors = Object.entries(tickerSectors);
  const known = sectors.filter(([, sectorId]) => sectorId !== UNCATEGORIZED_SECTOR_ID);
  return known.length < sectors.length ? Object.fromEntries(known) : tickerSectors;
}

// What was stored before the days were was true when this version first read it.

export function withMissingLineDays(lines: readonly Position[], today: string): Position[] {
  return lines.map((line) => {
    if (line.asOf) return line;
    // A price typed by hand is as old as its own date, cut to the day: 2025-03-02T08:00 gives
    // 2025-03-02. Other lines get today.
    const readOn = line.valorisationManuelle ? line.coursManuelDate?.slice(0, 10) : undefined;
    return { ...line, asOf: readOn ?? today };
  });
}

/**
 * Pairs each amount with the field for its day.
 */
const AMOUNT_DAYS = [
  ["liquidites", "liquiditesAsOf"],
  ["apportsNets", "apportsNetsAsOf"],
] as const;

export function withMissingAmountDays(accounts: readonly Account[], today: string): Account[] {
  return accounts.map((account) => {
    // An amount of 0 needs no day, and a day already there is kept. With 1200 in cash and no
    // contributions, only liquiditesAsOf is added.
    const missing = AMOUNT_DAYS.filter(([amount, day]) => account[amount] !== 0 && !account[day]);
    const days = Object.fromEntries(missing.map(([, day]) => [day, today]));
    return missing.length > 0 ? { ...account, ...days } : account;
  });
}
