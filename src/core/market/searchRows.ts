import { resolveExchange } from "../reference/exchanges";
import type { SearchResult } from "./records";

/** Countries of the European Economic Area, whose companies a PEA may hold. */
const PEA_ZONE_COUNTRIES: ReadonlySet<string> = new Set(
  "FR NL BE PT IT ES DE AT IE LU GR SE FI DK NO IS PL CZ HU RO BG HR SK SI EE LV LT MT CY LI".split(
    " ",
  ),
);

/** French markets first, then the rest of the PEA zone, then all others. */
export function sortPreferPea(rows: readonly SearchResult[], preferPEA: boolean): SearchResult[] {
  if (!preferPEA) return [...rows];
  const priority = (row: SearchResult) => {
    const country = resolveExchange(row)?.countryCode;
    if (country === "FR") return 2;
    return country && PEA_ZONE_COUNTRIES.has(country) ? 1 : 0;
  };
  return rows.toSorted((a, b) => priority(b) - priority(a));
}

/** A fund that the finance data service files under an identifier of its own, such as "0P0000XYZ1.F". */
export function isFundIdTicker(row: Pick<SearchResult, "ticker" | "type">): boolean {
  return (
    /^0P[A-Z0-9]{8}(\.[A-Z]+)?$/i.test(row.ticker?.trim() ?? "") &&
    row.type?.trim().toUpperCase() === "MUTUALFUND"
  );
}
