const collator = new Intl.Collator("fr");

/** The one order of texts: of names on screen and of ids in the journal. */
export function compareText(a: string, b: string): number {
  return collator.compare(a, b);
}

/** What identifies a security across exchanges: "MC.PA" and "mc" are the same. */
export function normalizeTicker(ticker: string | null | undefined): string {
  const text = (ticker ?? "").trim().toLowerCase();
  const dot = text.indexOf(".");
  return dot < 0 ? text : text.slice(0, dot);
}
