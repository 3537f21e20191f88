import { afterEach, beforeEach, expect, test } from "vitest";
import { installLocalStorage } from "../../testing/browserStorage";
import { buildBugReport, buildBugReportMailto } from "./bugReport";
import {
  formatErrorJournal,
  readErrorJournal,
  recordError,
  redact,
  registerSecretsReader,
} from "./errorJournal";

const KEY = "kvn:journal_erreurs_v1";
let local = installLocalStorage();

beforeEach(() => {
  local = installLocalStorage();
});
afterEach(() => registerSecretsReader(() => []));

const LONG = "Ab1_".repeat(8);

test.each([
  ["anthropic", `sk-ant-api03-${LONG}`],
  ["groq", `gsk_${"a1B2".repeat(8)}`],
  ["openai", `sk-proj-${LONG}`],
  ["cerebras", `csk-${LONG}`],
  ["google", `AIza${LONG}`],
  ["google's second form", `AQ.${LONG}`],
  ["perplexity", `pplx-${LONG}`],
  ["xai", `xai-${LONG}`],
  ["openrouter", `sk-or-v1-${LONG}`],
  ["deepseek", `sk-${"0a1b".repeat(8)}`],
])("a key of %s never reaches the journal", (_provider, key) => {
  recordError(new Error(`refused: ${key}.`), { contexte: key });
  expect(local.getItem(KEY)).not.toContain(key.slice(-12));
  expect(readErrorJournal()[0]?.message).toBe("refused: [REDACTED_API_KEY].");
});

test("the user's own keys and his folder's name go too, whatever their shape", () => {
  registerSecretsReader(() => ["oddly shaped secret", ""]);
  expect(redact("with oddly shaped secret at C:\\Users\\Marie\\app.js, /home/marie/x.js:3")).toBe(
    "with [REDACTED_API_KEY] at C:\\Users\\[USER]\\app.js, /home/[USER]/x.js:3",
  );
});

test.each([
  [String.raw`at C:\Users\Marie Dupont\app.js:3`, String.raw`at C:\Users\[USER]\app.js:3`],
  [String.raw`{"path":"C:\\Users\\Marie\\app"}`, String.raw`{"path":"C:\\Users\\[USER]\\app"}`],
  ["(file:///Users/marie/a.js) then /tmp/x", "(file:///Users/[USER]/a.js) then /tmp/x"],
])("%s hides who it was", (text, redacted) => expect(redact(text)).toBe(redacted));

test("the journal keeps the twelve newest and survives damage and a full device", () => {
  local.setItem(KEY, "{broken");
  for (let rank = 1; rank <= 13; rank += 1) recordError(`error ${rank}`);
  const messages = readErrorJournal().map((entry) => entry.message);
  expect([messages.length, messages[0], messages.at(-1)]).toEqual([12, "error 13", "error 2"]);
  local.isFull = true;
  expect(() => recordError("one more")).not.toThrow();
});

test("the export tells what a helper needs, one entry after the other", () => {
  const entry = { at: "2026-12-03T10:15:30.123Z", version: "4.3.0", source: "global" } as const;
  const base = { ...entry, route: "", nom: "Error", message: "oops", contexte: null, stack: null };
  const [, ...lines] = formatErrorJournal([base]).split("\n").slice(-4);
  expect(lines).toEqual([
    "--- 1/1 · 2026-12-03T10:15:30.123Z · global",
    "Route : (inconnue)",
    "Error : oops",
  ]);
  expect(formatErrorJournal([])).toBe("");
});

test("a bug report carries no key, in its subject neither", () => {
  const key = `gsk_${"a1B2".repeat(8)}`;
  const error = new TypeError(`é & ${key}`);
  error.name = `Refused ${key}`;
  const { subject, body } = buildBugReport(error, { componentStack: `at ${key}` });
  expect(subject + body).not.toContain(key.slice(0, 12));
  const mail = buildBugReportMailto(error);
  expect(mail).toContain("%C3%A9%20%26%20");
  expect(mail).not.toContain(key.slice(0, 12));
});
