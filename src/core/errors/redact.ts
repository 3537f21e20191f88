const KEY_CHARACTERS = "[A-Za-z0-9_-]{20,}";

/** The shapes in which the AI providers publish their keys. */
const API_KEY_PATTERNS = [
  new RegExp(`sk-ant-(?:[a-z]+\\d+-)?${KEY_CHARACTERS}`, "g"),
  /gsk_[A-Za-z0-9]{20,}/g,
  new RegExp(`sk-proj-${KEY_CHARACTERS}`, "g"),
  new RegExp(`csk-${KEY_CHARACTERS}`, "g"),
  new RegExp(`AIza${KEY_CHARACTERS}`, "g"),
  new RegExp(`\\bAQ\\.${KEY_CHARACTERS}`, "g"),
  new RegExp(`pplx-${KEY_CHARACTERS}`, "g"),
  new RegExp(`xai-${KEY_CHARACTERS}`, "g"),
  new RegExp(`sk-or-(?:[a-z]\\d+-)?${KEY_CHARACTERS}`, "g"),
  /sk-[0-9a-f]{32,}/g,
];

const MARK = "[REDACTED_API_KEY]";
const SHORTEST_SECRET = 8; // a shorter text would blank out ordinary words

let readSecrets: () => readonly string[] = () => [];

/** Whoever holds the user's keys tells how to read them; this module imports no store. */
export function registerSecretsReader(reader: () => readonly string[]): void {
  readSecrets = reader;
}

function currentSecrets(): readonly string[] {
  try {
    return readSecrets().filter((secret) => secret.length >= SHORTEST_SECRET);
  } catch {
    return []; // reporting an error must never fail
  }
}

/** Takes out the user's own keys, and everything else that is shaped like one. */
function redactApiKeys(text: string | null | undefined): string {
  if (!text) return "";
  const withoutOwnKeys = currentSecrets().reduce(
    (redacted, secret) => redacted.replaceAll(secret, MARK),
    text,
  );
  return API_KEY_PATTERNS.reduce(
    (redacted, shape) => redacted.replace(shape, MARK),
    withoutOwnKeys,
  );
}

/**
 * The folder named after the user, as it stands in the stacks of the desktop shell. On Windows
 * it may hold blanks ("Marie Dupont"), and in quoted texts its backslashes are doubled.
 */
const USER_FOLDER = /([\\/](?:Users|home)[\\/]+)(?:[^\\/:\r\n]+(?=\\)|[^\\/\s:)]+)/g;

/** For everything that is kept, shown or handed on. */
export function redact(text: string | null | undefined): string {
  return redactApiKeys(text).replace(USER_FOLDER, "$1[USER]");
}
