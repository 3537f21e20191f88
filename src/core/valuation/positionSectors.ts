import { normalizeTicker } from "../format/text";
import type { InstrumentType, Position } from "../portfolio/records";
import { builtinSectorOf, UNCATEGORIZED_SECTOR_ID } from "../reference/sectors";

export const FUND_SECTOR_ID = "etf_diversifie";

const SECTORS_BY_TYPE: Partial<Record<InstrumentType, string>> = {
  SCPI: "immobilier_scpi",
  ETF: FUND_SECTOR_ID,
};

function realSector(sectorId: string | undefined): string | undefined {
  return sectorId && sectorId !== UNCATEGORIZED_SECTOR_ID ? sectorId : undefined;
}

export type CompleteSector = <Line extends Position>(line: Line) => Line;

/**
 * Gives a line without a real sector that of another line of the security, else the
 * discovered, the built-in or its type's one. A complete line stays the very same.
 */
export function sectorCompleter(
  storedLines: readonly Position[],
  tickerSectors: Readonly<Record<string, string>>,
): CompleteSector {
  const sectorsOfLines = new Map<string, string>();
  for (const { ticker, secteur } of storedLines) {
    const sectorId = realSector(secteur);
    const security = normalizeTicker(ticker);
    if (sectorId && !sectorsOfLines.has(security)) sectorsOfLines.set(security, sectorId);
  }
  return (line) => {
    if (realSector(line.secteur)) return line;
    const secteur =
      sectorsOfLines.get(normalizeTicker(line.ticker)) ??
      realSector(tickerSectors[line.ticker]) ??
      builtinSectorOf(line.ticker) ??
      SECTORS_BY_TYPE[line.type] ??
      UNCATEGORIZED_SECTOR_ID;
    return line.secteur === secteur ? line : { ...line, secteur };
  };
}
