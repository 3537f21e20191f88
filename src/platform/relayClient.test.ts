/*
 * Checks what the relay client sends and how it reports failures, with fetch replaced so that no
 * request goes out. answerWith installs a stub that gives a chosen answer, and a table of failures
 * runs through the same post. The timeout test brings its own stub, which settles only when
 * aborted. The stubs are global, so they are removed after each test.
 */
import { afterEach, expect, test, vi } from "vitest";
import { isRequestTimeout, RelayError, relay } from "./relayClient";

afterEach(() => vi.unstubAllGlobals());

function answerWith(answer: () => Response | Promise<Response>) {
  const fetched = vi.fn(async (_url: string, _request: RequestInit) => answer());
  vi.stubGlobal("fetch", fetched);
  return fetched;
}

test("a request leaves out the parameters that have no value", async () => {
  const fetched = answerWith(() => new Response('{"ok":true}'));
  // Both undefined and the empty string are dropped. In what remains, the space becomes "+" and
  // the "&" becomes "%26", so it can't start another parameter.
  const query = { q: "l'oréal & co", kind: undefined, page: "" };
  expect(await relay.get("/search", { query })).toEqual({ ok: true });
  expect(fetched.mock.calls[0]?.[0]).toBe("/api/search?q=l%27or%C3%A9al+%26+co");
});

test.each([
  {
    name: "a refusal gives the relay's own reason and its headers",
    answer: () =>
      new Response('{"error":"trop"}', { status: 429, headers: { "Retry-After": "9" } }),
    error: { message: "trop", status: 429, headers: { "retry-after": "9" } },
  },
  {
    name: "one without a reason names the status",
    answer: () => new Response("<html>", { status: 502 }),
    error: { message: "Le serveur KVN a répondu 502 (/ai).", status: 502 },
  },
  {
    name: "a page in the place of an answer isn't taken for one",
    answer: () => new Response("<html>"),
    error: { message: "Le serveur KVN a donné une réponse illisible (/ai).", status: 200 },
  },
  {
    name: "no connection",
    answer: () => Promise.reject(new TypeError("Failed to fetch")),
    error: { message: "Le serveur KVN n'est pas joignable (/ai).", failure: "network", status: 0 },
  },
])("$name, and never what was sent", async ({ answer, error }) => {
  answerWith(answer);
  // The catch turns the rejection into a value. A post that wrongly succeeded would give its
  // answer here and fail the next check.
  const raised = await relay.post("/ai", { apiKey: "my-secret-key" }).catch((reason) => reason);
  expect(raised).toBeInstanceOf(RelayError);
  expect(raised).toMatchObject({ path: "/ai", ...error });
  // An error's message and stack aren't enumerable, so stringify would skip them unless their
  // names are listed.
  expect(JSON.stringify(raised, Object.getOwnPropertyNames(raised))).not.toContain("secret");
});

test("a relay that doesn't answer in time", async () => {
  vi.stubGlobal(
    "fetch",
    (_url: string, { signal }: RequestInit) =>
      new Promise((_resolve, reject) =>
        signal?.addEventListener("abort", () => reject(signal.reason)),
      ),
  );
  const raised = await relay.get("/health", { timeoutMs: 5 }).catch((reason) => reason);
  expect(isRequestTimeout(raised)).toBe(true);
});
