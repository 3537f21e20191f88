const collator = new Intl.Collator("fr");

/** The one order of texts: of names on screen and of ids in the journal. */
export function compareText(a: string, b: string): number {
  return collator.compare(a, b);
}

const naturalCollator = new Intl.Collator("fr", { numeric: true });

/** As people count: "Fonds 2" comes before "Fonds 10". */
export function compareNaturally(a: string, b: string): number {
  return naturalCollator.compare(a, b);
}

export function withoutAccents(text: string): string {
  return text.normalize("NFD").replace(/[\u0300-\u036f]/g, "");
}

/** For searches: "Étain " and "etain" are the same. */
export function foldText(text: string): string {
  return withoutAccents(text).toLowerCase().trim();
}

/** The names of months are small letters in French, also where a title begins with one. */
export function capitalized(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1);
}

/** What identifies a security across exchanges: "MC.PA" and "mc" are the same. */
export function normalizeTicker(ticker: string | null | undefined): string {
  const text = (ticker ?? "").trim().toLowerCase();
  const dot = text.indexOf(".");
  return dot < 0 ? text : text.slice(0, dot);
}
