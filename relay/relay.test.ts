/*
 * Starts a real relay on a free local port, with its files in a temporary folder, and speaks to it
 * over HTTP. Some tests call the route functions directly instead, where they need a fresh start
 * of the storage or another clock. The tests share files and run in order: those on documents that
 * change together build on what the earlier ones left. The sample routes get a fixed time, so
 * their answers don't depend on the day of the run.
 */
import { existsSync, mkdtempSync, readdirSync, writeFileSync } from "node:fs";
import { request, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { sampleRoutes } from "./sample/routes";
import { withSecret } from "./secret";
import { createRelay } from "./server";
import { storageRoutes } from "./storage";

const folder = mkdtempSync(join(tmpdir(), "relay-"));
const pages = join(folder, "pages");
const documents = join(folder, "documents");
const NOW = new Date("2026-12-21T10:00:00.000Z");
let relay: Server;
/**
 * Known only once the relay listens; `call` reads it at each request.
 */
let port = 0;

beforeAll(async () => {
  const { mkdirSync } = await import("node:fs");
  mkdirSync(join(pages, "assets"), { recursive: true });
  writeFileSync(join(pages, "index.html"), '<script nonce="__CSP_NONCE__">start()</script>');
  // Lies one level above the pages, as the target of the request that tries to climb out of them.
  writeFileSync(join(folder, "secret.txt"), "not a page");
  // Two routes serve these tests alone: one behind the secret, and one whose bigint JSON can't
  // express.
  relay = createRelay({
    pages,
    routes: {
      ...storageRoutes(documents),
      ...sampleRoutes(() => NOW),
      ...withSecret("the shell's", { "GET /kept": () => "the user's" }),
      "GET /unwritable": () => ({ count: 1n }),
    },
  });
  // Port 0 lets the system choose a free one, so the number has to be read from the relay
  // afterwards.
  await new Promise<void>((resolve) => relay.listen(0, "127.0.0.1", resolve));
  port = (relay.address() as AddressInfo).port;
});

afterAll(() => relay.close());

interface Reply {
  status: number;
  headers: Record<string, string | string[] | undefined>;
  text: string;
}

/**
 * Uses Node's own request because tests must set the Host header and send paths such as "/..%2F"
 * exactly as written.
 */
function call(
  path: string,
  { method = "GET", headers = {}, body }: { method?: string; headers?: object; body?: string } = {},
): Promise<Reply> {
  return new Promise((resolve, reject) => {
    // The given headers come last and so replace the defaults: that is how a test poses as another
    // host or sends another content type.
    const options = {
      host: "127.0.0.1",
      port,
      path,
      method,
      headers: {
        host: `localhost:${port}`,
        ...(body === undefined ? {} : { "content-type": "application/json" }),
        ...headers,
      },
    };
    const sent = request(options, (response) => {
      let text = "";
      response.on("data", (chunk) => {
        text += chunk;
      });
      // Any status resolves, refusals included; only a broken connection rejects.
      response.on("end", () =>
        resolve({ status: response.statusCode ?? 0, headers: response.headers, text }),
      );
    });
    sent.on("error", reject);
    sent.end(body);
  });
}

test("a document comes back as it was sent, and leaves no draft behind", async () => {
  // A document that was never saved reads as null, not as a 404.
  expect((await call("/api/storage/portfolio")).text).toBe("null");
  const body = JSON.stringify({ positions: [{ nom: "L’Oréal" }] });
  await call("/api/storage/portfolio", { method: "POST", body });
  expect((await call("/api/storage/portfolio")).text).toBe(body);
  await call("/api/storage/settings", { method: "POST", body: '"kvnv1:aa:bb"' });
  expect((await call("/api/storage/settings")).text).toBe('"kvnv1:aa:bb"');
  // The exact list proves that no draft stays beside the documents.
  expect(readdirSync(documents).sort()).toEqual(["portfolio.json", "settings.json"]);
  // A file that isn't valid JSON comes back as a JSON string holding its raw text, so its content
  // isn't lost.
  writeFileSync(join(documents, "settings.json"), '{"langue":');
  expect((await call("/api/storage/settings")).text).toBe(JSON.stringify('{"langue":'));
  await call("/api/storage/portfolio", { method: "DELETE" });
  expect((await call("/api/storage/portfolio")).text).toBe("null");
});

describe("documents that change together", () => {
  // Apart from the relay's own documents. The first test's saves create this folder, and the next
  // test writes straight into it.
  const kept = join(folder, "kept");
  const files = () => readdirSync(kept).sort();
  // Builds new routes unless given some, which stands for a new start of the relay. The cast
  // allows a request with only the fields that the handler reads.
  const read = (key: string, routes = storageRoutes(kept)) =>
    routes["GET /storage/:key"]?.({ params: { key } } as never);

  test("are all written and all removed by one request", async () => {
    const put = (body: unknown) => storageRoutes(kept)["POST /storage"]?.({ body } as never);
    await put({ portfolio: { a: 1 }, transactions: [1] });
    // Null removes a document, while an empty list is a value and gets its file.
    await put({ portfolio: { a: 2 }, transactions: null, usage: [] });
    expect(files()).toEqual(["portfolio.json", "usage.json"]);
    expect(await read("portfolio")).toEqual({ a: 2 });
    // One unknown key refuses the whole request: `usage` keeps its empty list, although its own
    // part was valid.
    await expect(put({ usage: [1], "../secret": 1 })).rejects.toThrow("inconnu");
    expect(await read("usage")).toEqual([]);
  });

  test("are finished at the next start once they were noted, and forgotten before", async () => {
    writeFileSync(join(kept, "portfolio.json.1.tmp"), '{"a":3}');
    writeFileSync(join(kept, "usage.json.2.tmp"), "[9]");
    // The note of a change cut off halfway: `portfolio` has its draft waiting, the draft of
    // `wealth_items` is already gone, and `usage` is to be removed.
    const change = { portfolio: "portfolio.json.1.tmp", wealth_items: "gone.tmp", usage: null };
    writeFileSync(join(kept, "change.json"), JSON.stringify(change));
    expect(await read("portfolio")).toEqual({ a: 3 });
    // The noted draft became the document; the note itself and the draft that it doesn't name are
    // gone.
    expect(files()).toEqual(["portfolio.json"]);
    // A draft without a note belongs to a change that was never settled, so the earlier value
    // stands.
    writeFileSync(join(kept, "portfolio.json.3.tmp"), '{"a":');
    expect(await read("portfolio")).toEqual({ a: 3 });
    expect(files()).toEqual(["portfolio.json"]);
  });

  test("a save that fails leaves no draft behind", async () => {
    const save = (body: unknown) =>
      storageRoutes(kept)["POST /storage/:key"]?.({ params: { key: "usage" }, body } as never);
    const before = files();
    // JSON can't express a bigint, so the save fails while its text is being made.
    await expect(save({ unwritable: 1n })).rejects.toThrow();
    expect(files()).toEqual(before);
  });

  test("two saves of one moment leave the later one", async () => {
    // One set of routes for all the saves, since their order is kept among calls to the same
    // routes.
    const routes = storageRoutes(kept);
    const save = (body: unknown) =>
      routes["POST /storage/:key"]?.({ params: { key: "usage" }, body } as never);
    // All twenty start before any is awaited; the last one started, 19, has to win.
    await Promise.all(Array.from({ length: 20 }, (_, rank) => save([rank])));
    expect(await read("usage", routes)).toEqual([19]);
    expect(files()).toEqual(["portfolio.json", "usage.json"]);
  });
});

// Each row gives a name, a path, extra headers and the expected status. "%ff" isn't valid UTF-8,
// and 508 stands for a loop.
test.each([
  ["a key that is no document", "/api/storage/..%2Fsecret", {}, 404],
  ["another host name that points here", "/api/quotes/fx", { host: "evil.example:80" }, 403],
  ["the page of another site", "/api/quotes/fx", { origin: "https://evil.example" }, 403],
  ["an unknown instrument", "/api/quotes/history/NOPE", {}, 404],
  ["an address that can't be read", "/%ff", {}, 400],
  ["an answer that can't be written", "/api/unwritable", {}, 500],
  ["its own call, made through an address that the user typed", "/", { "x-kvn-relay": "1" }, 508],
  ["the desktop's documents without the shell's secret", "/api/kept", {}, 403],
  ["them with a wrong one", "/api/kept", { "x-kvn-desktop-secret": "guess" }, 403],
])("refuses %s", async (_name, path, headers, status) => {
  const reply = await call(path, { headers });
  expect(reply.status).toBe(status);
  // Refusals are JSON with a single `error` text, whatever their cause.
  expect(JSON.parse(reply.text)).toEqual({ error: expect.any(String) });
});

test("the shell's own page reads the desktop's documents", async () => {
  const headers = { "x-kvn-desktop-secret": "the shell's" };
  expect((await call("/api/kept", { headers })).text).toBe('"the user\'s"');
});

test("an empty request leaves a document as it is", async () => {
  // Sets a known value first, so that the last reading can tell an untouched document from an
  // emptied one.
  await call("/api/storage/usage", { method: "POST", body: "[1]" });
  expect((await call("/api/storage/usage", { method: "POST", body: "" })).status).toBe(400);
  expect((await call("/api/storage/usage")).text).toBe("[1]");
  await call("/api/storage/usage", { method: "DELETE" });
});

test("a form of another site can't write a document", async () => {
  // A browser sends a form as plain text to another site without asking first, which it doesn't do
  // for JSON. The content type is therefore what refuses it.
  const headers = { "content-type": "text/plain" };
  const reply = await call("/api/storage/portfolio", { method: "POST", headers, body: "{}" });
  expect(reply.status).toBe(415);
});

test("serves the start page with a nonce of its own, and nothing outside the pages", async () => {
  const first = await call("/");
  const nonce = /nonce="([^"]+)"/.exec(first.text)?.[1];
  expect(first.headers["content-security-policy"]).toContain(`'nonce-${nonce}'`);
  // The nonce is all that can differ between the two pages.
  expect((await call("/")).text).not.toBe(first.text);
  // Other ways to write the page's address: an encoded letter, capitals that some disks ignore, a
  // step up from a folder, a doubled slash.
  for (const spelling of [
    "/%69ndex.html",
    "/INDEX.html",
    "/assets/..%2findex.html",
    "//index.html",
  ]) {
    const { headers, text } = await call(spelling);
    // Whether a spelling finds the page may depend on the disk; if it does, the policy must come
    // with it.
    if (text.includes("start()")) expect(headers).toHaveProperty("content-security-policy");
  }
  expect((await call("/..%2Fsecret.txt")).text).not.toContain("not a page");
});

test("sends the browser to the one name under which it keeps its data", async () => {
  const reply = await call("/", { headers: { host: `127.0.0.1:${port}` } });
  expect(reply.headers.location).toBe(`http://localhost:${port}/`);
});

test("sample prices stay the same from day to day", async () => {
  const history = async (now: string) => {
    // Called directly, because the relay's own sample routes have their clock fixed at NOW.
    const routes = sampleRoutes(() => new Date(now));
    const answer = (await routes["GET /quotes/history/:symbol"]?.({
      params: { symbol: "TTE.PA" },
      query: new URLSearchParams({ period: "10y" }),
    } as never)) as { history: { date: string; prix: number }[] };
    return answer.history;
  };
  const today = await history("2026-12-21T10:00:00.000Z");
  const later = await history("2027-02-15T10:00:00.000Z");
  // Ten years hold about 2,600 weekdays.
  expect(today.length).toBeGreaterThan(2500);
  // The later history begins about eight weeks after the other, in February 2017. Comparing from
  // June keeps to days that both cover.
  const shared = later.filter((point) => point.date >= "2017-06-01" && point.date <= "2026-12-21");
  expect(shared).toEqual(today.filter((point) => point.date >= "2017-06-01"));
});

test("quotes, rates and searches fit together", async () => {
  const quotes = JSON.parse((await call("/api/quotes?tickers=TTE.PA,NVDA,NOPE")).text);
  // The unknown symbol is left out without failing the request.
  expect(Object.keys(quotes.quotes)).toEqual(["TTE.PA", "NVDA"]);
  expect(quotes.fxRates.USD).toBeGreaterThan(0.6);
  // Typed in small letters; the rewrite reports it in capitals.
  const byIsin = JSON.parse((await call("/api/quotes/search?q=fr0000120271")).text);
  expect(byIsin.results[0].ticker).toBe("TTE.PA");
  expect(byIsin.rewrites[0]).toMatchObject({ reason: "isin_to_yahoo", from: "FR0000120271" });
  // Found without the accent and the apostrophe of the name.
  const byName = JSON.parse((await call("/api/quotes/search?q=oreal")).text);
  expect(byName.results.map((row: { ticker: string }) => row.ticker)).toEqual(["OR.PA"]);
});

// The system lists the open files on Linux only.
test.runIf(existsSync("/proc/self/fd"))(
  "a reader who leaves in the middle closes his file",
  async () => {
    const { port: ownPort } = relay.address() as AddressInfo;
    // Eight megabytes, so that the sending is still under way when the reader leaves after the
    // first piece.
    writeFileSync(join(pages, "assets", "large.bin"), Buffer.alloc(8 * 1024 * 1024));
    const openFiles = () => readdirSync("/proc/self/fd").length;
    const leave = () =>
      new Promise<void>((resolve, reject) => {
        const headers = { host: `localhost:${ownPort}` };
        const path = "/assets/large.bin";
        const sent = request({ host: "127.0.0.1", port: ownPort, path, headers }, (response) => {
          response.once("data", () => response.destroy());
          // Comes after the response was destroyed as well, so each visit ends before the next
          // begins.
          response.on("close", resolve);
          // Leaving early can raise an error on the response, and without a listener it would fail
          // the run.
          response.on("error", () => {});
        });
        sent.on("error", reject);
        sent.end();
      });
    const before = openFiles();
    for (let count = 0; count < 30; count += 1) await leave();
    // Thirty files left open would go well past the margin of 10, which leaves room for sockets.
    // Polling gives the relay time to notice the last departures.
    await expect.poll(openFiles).toBeLessThan(before + 10);
  },
);
