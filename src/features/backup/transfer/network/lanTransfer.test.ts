/*
 * Runs both ends of the local-network transfer against a stubbed `fetch`, so nothing reaches a
 * network. Each test puts its own function in `answer`; the stub logs method and URL in `asked`,
 * awaits that answer and wraps whatever isn't a `Response` as JSON. `asked`, `attempt` and the
 * globals are renewed before each test, but `answer` keeps its last value, so a test sets it
 * before its first request. Failures are recognised by the error code that begins their message.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { installLocalStorage } from "../../../../testing/browserStorage";
import type { BackupFile } from "../../backupFile";
import {
  closeLanSession,
  fetchReceivedPacket,
  openReceiveSession,
  openSendSession,
  waitForPeer,
} from "./hostSession";
import { generateLanSecrets, serializePairingCode } from "./pairingCode";
import { pullFromHost, pushToHost } from "./peerTransfer";
import { openBackupPacket, sealBackupPacket } from "./sealedPacket";

const { token, key } = generateLanSecrets();
const codeText = serializePairingCode({ v: 1, h: "10.0.0.5", p: 49_200, t: token, k: key });
const MEGABYTE = new Uint8Array(1024 * 1024);
const backup: BackupFile = { version: 3, exported: "2026-12-23T08:00:00.000Z", scope: "full" };
/**
 * One object answers both the request for the hosts and the one that opens the session, so a test
 * needn't tell the two apart.
 */
const session = {
  success: true,
  hosts: [{ address: "10.0.0.5" }],
  port: 49_200,
  expiresAt: Date.now() + 90_000,
};

type Answer = (url: string, request: RequestInit) => unknown;
let answer: Answer = () => ({});
let asked: string[] = [];
let attempt = new AbortController();

beforeEach(() => {
  installLocalStorage();
  vi.stubGlobal("location", { href: "http://localhost:4517/" });
  asked = [];
  attempt = new AbortController();
  vi.stubGlobal("fetch", async (url: string, request: RequestInit) => {
    // Logged before the answer is worked out, so an answer can read from `asked.length` which
    // request it is serving.
    asked.push(`${request.method} ${url}`);
    const given = await answer(url, request);
    // An answer of `undefined` becomes a 200 with an empty body, which is enough for `pushToHost`:
    // it looks at the status alone.
    return given instanceof Response ? given : new Response(JSON.stringify(given));
  });
});

afterEach(() => {
  // Done here rather than in the tests, so that a failing one doesn't leave its frozen clock to
  // the next.
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test("what goes to the host opens with the code's key alone", async () => {
  let sent = new Uint8Array();
  answer = (_, { body }) => {
    sent = body as typeof sent;
  };
  await pushToHost(codeText, "full", attempt.signal);
  expect(await openBackupPacket(sent, key)).toMatchObject({ version: 3, scope: "full" });
  // The container is still well formed, so it is the decryption that fails: the code is `bad-key`,
  // not `bad-packet`.
  await expect(openBackupPacket(sent, generateLanSecrets().key)).rejects.toThrow(/^bad-key/);
});

test.each([
  { name: "a used code", answer: () => new Response("", { status: 409 }), error: "already-used" },
  { name: "an old code", answer: () => new Response("", { status: 401 }), error: "unauthorized" },
  { name: "the other direction", answer: () => new Response("", { status: 405 }), error: "wrong-" },
  {
    name: "a strange host",
    // 404 isn't among the refusals that `callHost` knows, so it falls back to `unknown` and keeps
    // the status as the detail: "unknown: HTTP 404".
    answer: () => new Response("", { status: 404 }),
    error: "unknown: HTTP",
  },
  { name: "an empty answer", answer: () => new Response(""), error: "bad-packet" },
  { name: "another page", answer: () => new Response("<html>"), error: "bad-packet" },
  {
    name: "a backup without end",
    // This stream never closes: it hands over another megabyte whenever it is asked. Only the
    // count in `packetLimit` can end the reading.
    answer: () => new Response(new ReadableStream({ pull: (it) => it.enqueue(MEGABYTE) })),
    error: "too-large",
  },
  {
    name: "no connection",
    answer: () => Promise.reject(new TypeError("failed")),
    error: "refused",
  },
  {
    name: "a backup of a version to come",
    // The cast gets a version 4 past the type. The key is right and the packet decrypts, so the
    // refusal comes from `validateBackup`.
    answer: async () => new Response(await sealBackupPacket({ ...backup, version: 4 as 3 }, key)),
    error: "bad-packet",
  },
])("$name ends a transfer with its own reason", async ({ answer: given, error }) => {
  answer = given;
  await expect(pullFromHost(codeText, attempt.signal)).rejects.toThrow(new RegExp(`^${error}`));
});

test("a host that stays silent is given up after eight seconds, and no redirection is followed", async () => {
  // Must come before the pull starts, or the timer in `lanFetch` would run on the real clock.
  vi.useFakeTimers();
  let redirect: RequestInit["redirect"];
  answer = (_, { signal, ...request }) => {
    redirect = request.redirect;
    // Settles through the signal alone, as a real `fetch` does when the host says nothing.
    return new Promise((_resolve, reject) => {
      signal?.addEventListener("abort", () => reject(signal.reason));
    });
  };
  // The expectation is attached before the clock moves, so the rejection already has a handler
  // when it comes. A pull carries no packet, so its limit is 8,000 + 0 / 500 = 8,000 ms.
  const pull = expect(pullFromHost(codeText, attempt.signal)).rejects.toThrow(/^timeout/);
  await vi.advanceTimersByTimeAsync(8_000);
  await pull;
  expect(redirect).toBe("error");
});

test("an attempt that is given up while it opens is closed before the next one opens", async () => {
  // Will hold the resolver of the first POST's answer, so that the test decides when that session
  // opens.
  let open = (_answer: unknown) => {};
  const opened = new Promise((resolve) => {
    open = resolve;
  });
  answer = (_, { method }) => (method === "POST" ? opened : session);
  void openReceiveSession(attempt.signal);
  // The POST has to be on its way before the abort; given up earlier, the attempt would have
  // nothing to close.
  await vi.waitFor(() => expect(asked).toContain("POST /api/transfer/session"));
  attempt.abort();
  const closing = closeLanSession();
  // Starts while the first POST is still unanswered, which is the overlap under test: its own POST
  // has to wait for the DELETE.
  const next = openReceiveSession(new AbortController().signal);
  open(session);
  await Promise.all([closing, next]);
  expect(asked.filter((request) => request.endsWith("/session"))).toEqual([
    "POST /api/transfer/session",
    "DELETE /api/transfer/session",
    "POST /api/transfer/session",
  ]);
});

test("one that is given up while the backup is sealed never opens", async () => {
  answer = () => session;
  const opening = openSendSession("full", attempt.signal);
  attempt.abort();
  await expect(opening).rejects.toThrow();
  // The hosts had already been asked for when the abort came. What counts is that no POST follows.
  expect(asked).toEqual(["GET /api/transfer/hosts"]);
});

test.each([
  { name: "without a network", given: { ...session, horsReseau: true }, error: "no-network" },
  { name: "when the relay fails", given: new Response("", { status: 500 }), error: "listener-" },
])("$name nothing opens", async ({ given, error }) => {
  answer = () => given;
  await expect(openReceiveSession(attempt.signal)).rejects.toThrow(new RegExp(`^${error}`));
});

const WAITING = { actif: true };
const CLOSED = { actif: false };
// A closed status with neither a reason nor a packet doesn't end the wait at once: the "expired"
// row needs a second one.
test.each([
  { name: "taken", statuses: [WAITING, { actif: false, motifFin: "termine" }], asked: 2 },
  { name: "brought", statuses: [WAITING, { ...CLOSED, paquetDisponible: true }], asked: 2 },
  { name: "expired", statuses: [WAITING, CLOSED, CLOSED], asked: 3 },
  // The other device came in time and is still sending.
  { name: "brought", statuses: [WAITING, WAITING, WAITING, { paquetDisponible: true }], asked: 4 },
])(
  "a wait of five seconds ends as $name after $asked answers",
  async ({ name, statuses, asked: count }) => {
    vi.useFakeTimers();
    // The current request is already in `asked`, hence the minus one: the first request gets
    // `statuses[0]`.
    answer = () => statuses[asked.length - 1];
    const end = waitForPeer({ expiresAt: Date.now() + 5_000 }, attempt.signal);
    // Runs well past the expiry at five seconds, so a poll that went on after the outcome would
    // show in the count.
    await vi.advanceTimersByTimeAsync(10_000);
    expect(await end).toBe(name);
    expect(asked).toHaveLength(count);
  },
);

test("the host opens what another device has brought", async () => {
  const packet = Buffer.from(await sealBackupPacket(backup, key)).toString("base64");
  answer = () => ({ success: true, packet });
  expect(await fetchReceivedPacket(key)).toEqual(backup);
  // An answer without a packet is refused as `bad-packet`, like one that can't be read.
  answer = () => ({ success: false });
  await expect(fetchReceivedPacket(key)).rejects.toThrow(/^bad-packet/);
});
