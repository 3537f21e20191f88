import { APP_VERSION } from "../../platform/product";
import { redact } from "./redact";

export { redact, registerSecretsReader } from "./redact";

type ErrorSource = "application" | "global" | "rendu";

export interface ErrorJournalEntry {
  at: string;
  version: string;
  source: ErrorSource;
  route: string;
  nom: string;
  message: string;
  contexte: string | null;
  stack: string | null;
}

interface RecordOptions {
  source?: ErrorSource;
  /** What was being done. */
  contexte?: string;
}

const JOURNAL_KEY = "kvn:journal_erreurs_v1";
const ERROR_JOURNAL_MAX = 12;
const STACK_MAX = 3000;

export function toError(value: unknown): Error {
  return value instanceof Error ? value : new Error(String(value));
}

/** Keeps the error on this device for the user's own report. Never fails. */
export function recordError(
  value: unknown,
  { source = "application", contexte }: RecordOptions = {},
): void {
  try {
    const error = toError(value);
    const entry: ErrorJournalEntry = {
      at: new Date().toISOString(),
      version: APP_VERSION,
      source,
      route: currentRoute(),
      nom: redact(error.name) || "Error",
      message: redact(error.message),
      contexte: redact(contexte) || null,
      stack: truncateErrorStack(error.stack),
    };
    const entries = [entry, ...readErrorJournal()].slice(0, ERROR_JOURNAL_MAX);
    localStorage.setItem(JOURNAL_KEY, JSON.stringify(entries));
  } catch {
    // An error that can't be noted must not cause another one.
  }
}

export function readErrorJournal(): ErrorJournalEntry[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(JOURNAL_KEY) ?? "[]");
    return Array.isArray(stored) ? stored.filter(isEntry) : [];
  } catch {
    return [];
  }
}

function isEntry(value: unknown): value is ErrorJournalEntry {
  if (typeof value !== "object" || value === null) return false;
  const { at, message } = value as Record<string, unknown>;
  return typeof at === "string" && typeof message === "string";
}

export function clearErrorJournal(): void {
  try {
    localStorage.removeItem(JOURNAL_KEY);
  } catch {
    // A refused storage holds no journal either.
  }
}

function truncateErrorStack(stack: string | null | undefined): string | null {
  if (!stack) return null;
  const redacted = redact(stack);
  return redacted.length > STACK_MAX ? `${redacted.slice(0, STACK_MAX)}…` : redacted;
}

function currentRoute(): string {
  if (typeof window === "undefined") return "";
  const { pathname, search, hash } = window.location;
  return pathname + search + hash;
}

/** The journal as text, to paste into a message. */
export function formatErrorJournal(entries = readErrorJournal()): string {
  if (entries.length === 0) return "";
  const browser = globalThis.navigator?.userAgent;
  const lines = [
    `KVN ${APP_VERSION}`,
    ...(browser ? [browser] : []),
    `${entries.length} erreur(s) enregistrée(s)`,
    "",
  ];
  for (const [index, entry] of entries.entries()) {
    lines.push(`--- ${index + 1}/${entries.length} · ${entry.at} · ${entry.source}`);
    if (entry.contexte) lines.push(`Contexte : ${entry.contexte}`);
    lines.push(`Route : ${entry.route || "(inconnue)"}`, `${entry.nom} : ${entry.message}`);
    if (entry.stack) lines.push("", entry.stack);
  }
  return lines.join("\n");
}
