/*
 * Finds the metal behind a mining sector and measures its latest close against earlier closes and
 * averages. The caller supplies the reading of prices, and the history must come oldest first.
 * What the history is too short to tell becomes null, while the rest is still given.
 */
import type { MetalUnderlying } from "../../src/core/market/marketSeries";
import type { PriceHistoryPoint } from "../../src/core/market/records";

type Metal = Pick<MetalUnderlying, "type" | "label" | "emoji"> & { ticker: string; unit: string };

function future(label: string, emoji: string, ticker: string, unit: string): Metal {
  return { type: "spot", label, emoji, ticker, unit };
}

function proxy(label: string, emoji: string, ticker: string): Metal {
  return { type: "proxy_etf", label, emoji, ticker, unit: "USD" };
}

/** By mining sector. The pages translate these very labels. */
const METALS = new Map([
  ["or", future("Or (Gold Futures, COMEX)", "🥇", "GC=F", "USD/oz")],
  ["argent", future("Argent (Silver Futures, COMEX)", "⚪", "SI=F", "USD/oz")],
  ["cuivre", future("Cuivre (Copper Futures, COMEX)", "🥉", "HG=F", "USD/lb")],
  ["uranium", proxy("Uranium (Global X Uranium ETF, proxy)", "⚛️", "URA")],
  [
    "terres_rares",
    proxy("Terres rares (VanEck Rare Earth/Strategic Metals ETF, proxy)", "🔩", "REMX"),
  ],
  ["materiaux", proxy("Matériaux (Invesco DB Base Metals Fund, proxy)", "🧪", "DBB")],
]);

const DAY_MS = 86_400_000;

/**
 * Null without a reference, and for a reference of 0, which can't be divided by. 110 against 100
 * gives about 10.
 */
function percentAbove(price: number, reference: number | undefined): number | null {
  return reference ? (price / reference - 1) * 100 : null;
}

/** Null for a sector without a metal, and while its prices can't be read. */
export async function readSectorMetal(
  sector: string,
  readYear: (symbol: string) => Promise<readonly PriceHistoryPoint[]>,
): Promise<MetalUnderlying | null> {
  const metal = METALS.get(sector);
  // An unknown sector reads nothing: its empty history leads to the null below.
  const history = metal ? await readYear(metal.ticker) : [];
  const last = history.at(-1);
  if (!metal || !last) return null;
  // Counts calendar days back from the last close, not from today. When that day had no trading,
  // the nearest earlier close serves: a Sunday falls back to Friday.
  const closeBefore = (days: number) => {
    const day = new Date(Date.parse(last.date) - days * DAY_MS).toISOString().slice(0, 10);
    return history.findLast(({ date }) => date <= day)?.prix;
  };
  // Counts closes, not calendar days. `slice` returns fewer when the history is short, and the
  // length check then gives undefined rather than an average over less.
  const average = (days: number) => {
    const closes = history.slice(-days).map(({ prix }) => prix);
    return closes.length === days ? closes.reduce((sum, prix) => sum + prix, 0) / days : undefined;
  };
  return {
    ...metal,
    asOf: last.date,
    spot: last.prix,
    var7j: percentAbove(last.prix, closeBefore(7)),
    var30j: percentAbove(last.prix, closeBefore(30)),
    vsMA50Pct: percentAbove(last.prix, average(50)),
    vsMA200Pct: percentAbove(last.prix, average(200)),
  };
}
