/** Texts are Markdown of one line: bold, italics, code and links. Titles and headings are plain. */
export type PrivacyBlock =
  | { kind: "p"; text: string }
  | { kind: "ul"; items: readonly string[] }
  | { kind: "table"; headers: readonly string[]; rows: readonly (readonly string[])[] }
  | { kind: "note"; tone: "info" | "warn"; text: string };

interface PrivacySection {
  id: string;
  title: string;
  body: readonly PrivacyBlock[];
}

export interface PrivacyPolicy {
  intro: string;
  tldr: readonly string[];
  sections: readonly PrivacySection[];
}

export const PRIVACY_LAST_UPDATE = "2026-08-26";
/** The first version to which this policy applies. */
export const PRIVACY_MIN_VERSION = "3.7.0";
