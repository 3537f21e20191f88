import type { RateSeries } from "../../src/core/market/marketSnapshot";
import { answerText } from "../answerText";
import type { Closes } from "../markets/routes";

const TIMEOUT_MS = 6_000;
const YEARS = 6;

export interface RateRegisters {
  /** The economic data of the Federal Reserve Bank of St. Louis. */
  fred: string;
  /** The policy rates that central banks report to the Bank for International Settlements. */
  bis: string;
}

export const RATE_REGISTERS: RateRegisters = {
  fred: "https://fred.stlouisfed.org/graph/fredgraph.csv",
  bis: "https://stats.bis.org/api/v1/data/BIS,WS_CBPOL,1.0",
};

const SOURCES: Record<RateSeries, { register: keyof RateRegisters; id: string }> = {
  fed_funds_upper: { register: "fred", id: "DFEDTARU" },
  fed_funds_lower: { register: "fred", id: "DFEDTARL" },
  ecb_deposit: { register: "fred", id: "ECBDFR" },
  boe_bank_rate: { register: "bis", id: "D.GB" },
  boj_policy: { register: "bis", id: "D.JP" },
  snb_policy: { register: "bis", id: "D.CH" },
  bund_10y: { register: "fred", id: "IRLTLT01DEM156N" },
  oat_10y: { register: "fred", id: "IRLTLT01FRM156N" },
};

/** A rate of the last years from the banks' own registers. Raises when nothing can be read. */
export async function readRateSeries(
  series: RateSeries,
  registers: RateRegisters,
): Promise<Closes> {
  const { register, id } = SOURCES[series];
  const firstDay = `${new Date().getFullYear() - YEARS}-01-01`;
  const address =
    register === "fred"
      ? `${registers.fred}?id=${id}&cosd=${firstDay}`
      : `${registers.bis}/${id}/all?startPeriod=${firstDay}&detail=dataonly&format=csv`;
  const answer = await fetch(address, { signal: AbortSignal.timeout(TIMEOUT_MS) });
  const closes = answer.ok ? readObservations(await answerText(answer)) : [];
  if (closes.length === 0) throw new Error(`no value, status ${answer.status}`);
  return closes;
}

/**
 * A table with one observation a line. Its day and value stand first and last where there are
 * but two columns, else under the names that statistical offices share.
 */
function readObservations(csv: string): Closes {
  const [header = [], ...rows] = csv.split(/\r?\n/).map(cellsOf);
  const dayColumn = Math.max(header.indexOf("TIME_PERIOD"), 0);
  const valueColumn = header.includes("OBS_VALUE") ? header.indexOf("OBS_VALUE") : 1;
  return rows
    .flatMap((cells) => {
      const date = cells[dayColumn] ?? "";
      const value = cells[valueColumn]?.trim();
      // A day without a value has a point, "NaN" or nothing in its place.
      const close = value ? Number(value) : Number.NaN;
      const isRead = /^\d{4}-\d{2}-\d{2}$/.test(date) && Number.isFinite(close);
      return isRead ? [{ date, close }] : [];
    })
    .sort((a, b) => a.date.localeCompare(b.date));
}

function cellsOf(line: string): string[] {
  const cells = line.matchAll(/(?:^|,)(?:"((?:[^"]|"")*)"|([^",]*))/g);
  return [...cells].map(([, quoted, bare = ""]) => quoted?.replaceAll('""', '"') ?? bare);
}
