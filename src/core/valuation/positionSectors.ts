/*
 * Builds a lookup that gives a line its sector id. Stored lines with a real sector are indexed
 * once by normalized ticker, and the returned function then tries one source after another until
 * the uncategorized id, so it answers with a string even for an unknown security.
 */
import { normalizeTicker } from "../format/text";
import type { InstrumentType, Position } from "../portfolio/records";
import { CRYPTO_SECTOR_ID } from "../reference/cryptos";
import { METAL_SECTOR_ID } from "../reference/metals";
import { builtinSectorOf, UNCATEGORIZED_SECTOR_ID } from "../reference/sectors";
import { findSecurity, type SecurityTickers, valueOfSecurity } from "../reference/securities";

export const FUND_SECTOR_ID = "etf_diversifie";

const SECTORS_BY_TYPE: Partial<Record<InstrumentType, string>> = {
  SCPI: "immobilier_scpi",
  ETF: FUND_SECTOR_ID,
  CRYPTO: CRYPTO_SECTOR_ID,
  METAL: METAL_SECTOR_ID,
};

/**
 * An empty, missing or uncategorized id becomes undefined, which lets the ?? chain go on to the
 * next source.
 */
export function realSector(sectorId: string | undefined): string | undefined {
  return sectorId && sectorId !== UNCATEGORIZED_SECTOR_ID ? sectorId : undefined;
}

type SectorOf = (line: SecurityTickers & Pick<Position, "devise" | "type" | "secteur">) => string;

/**
 * The sector of a line: its own, else that of another line of the security, else the
 * discovered, the built-in or its type's one.
 */
export function sectorFinder(
  storedLines: readonly Position[],
  tickerSectors: Readonly<Record<string, string>>,
): SectorOf {
  const linesByRoot = new Map<string, Position[]>();
  for (const line of storedLines) {
    // An uncategorized line left in the index could be found first and would end the chain before
    // the discovered and built-in sectors were tried.
    if (!realSector(line.secteur)) continue;
    const root = normalizeTicker(line.ticker);
    linesByRoot.set(root, [...(linesByRoot.get(root) ?? []), line]);
  }
  return ({ ticker, otherTickers, devise, type, secteur }) =>
    realSector(secteur) ??
    findSecurity(linesByRoot.get(normalizeTicker(ticker)) ?? [], { ticker, devise })?.secteur ??
    realSector(valueOfSecurity(tickerSectors, { ticker, otherTickers })) ??
    builtinSectorOf(ticker) ??
    SECTORS_BY_TYPE[type] ??
    UNCATEGORIZED_SECTOR_ID;
}
