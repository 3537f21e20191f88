export type VixZone = "calm" | "normal" | "stress" | "panic";

/** How nervous a level of the volatility index reads. */
export function classifyVix(level: number | null | undefined): VixZone | undefined {
  if (level === null || level === undefined || Number.isNaN(level)) return undefined;
  if (level < 15) return "calm";
  if (level < 20) return "normal";
  return level <= 30 ? "stress" : "panic";
}
