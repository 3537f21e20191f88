import { normalizeTicker } from "../format/text";
import type { InstrumentType, Position } from "../portfolio/records";
import { builtinSectorOf, UNCATEGORIZED_SECTOR_ID } from "../reference/sectors";

export const FUND_SECTOR_ID = "etf_diversifie";

const SECTORS_BY_TYPE: Partial<Record<InstrumentType, string>> = {
  SCPI: "immobilier_scpi",
  ETF: FUND_SECTOR_ID,
};

export function realSector(sectorId: string | undefined): string | undefined {
  return sectorId && sectorId !== UNCATEGORIZED_SECTOR_ID ? sectorId : undefined;
}

export type SectorOf = (line: Pick<Position, "ticker" | "type" | "secteur">) => string;

/**
 * The sector of a line: its own, else that of another line of the security, else the
 * discovered, the built-in or its type's one.
 */
export function sectorFinder(
  storedLines: readonly Position[],
  tickerSectors: Readonly<Record<string, string>>,
): SectorOf {
  const sectorsOfLines = new Map<string, string>();
  for (const { ticker, secteur } of storedLines) {
    const sectorId = realSector(secteur);
    if (!sectorId) continue;
    const security = normalizeTicker(ticker);
    if (!sectorsOfLines.has(security)) sectorsOfLines.set(security, sectorId);
  }
  return ({ ticker, type, secteur }) =>
    realSector(secteur) ??
    sectorsOfLines.get(normalizeTicker(ticker)) ??
    realSector(tickerSectors[ticker]) ??
    builtinSectorOf(ticker) ??
    SECTORS_BY_TYPE[type] ??
    UNCATEGORIZED_SECTOR_ID;
}
